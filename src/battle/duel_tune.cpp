/*
 * Finds the tuning element under the tree's root by name, or adds it there under that name.
 */
#include "battle/duel_tune.h"

#include "engine/tree.h"

namespace kelbrin {

DuelTune& DuelTune::now() {
  constexpr std::string_view NAME = "DuelTune";
  Element& root = Tree::current().root();
  auto* tune = root.child<DuelTune>(NAME);
  return tune ? *tune : *root.add<DuelTune>()->name(NAME);
}

}  // namespace kelbrin
