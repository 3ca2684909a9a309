// Overlay layers.
#include "engine/layer.h"

#include "engine/tree.h"

namespace kelbrin {

Layer::Layer(int number) : number_(number) {
  add_kind(Kind::LAYER);
}

Layer* Layer::number(int number) {
  number_ = number;
  if (tree()) tree()->order_layers();
  return this;
}

}  // namespace kelbrin
