// The player's four resources: what is in stock, what the base makes, what waits there and what
// raids cannot take.
#pragma once

#include <string>
#include <string_view>

#include "engine/containers.h"
#include "game/catalogue/pages.h"

namespace kelbrin {

class Button;
class Refresh;
class ScrollArea;

class ResourcePanel : public Control {
 public:
  ResourcePanel();
  std::string_view kind() const override { return "ResourcePanel"; }

  // Picks out one resource, or none.
  void open(std::string_view focus = {});
  void close() { visible(false); }

  Signal<PageName, View<PageParams>> page_requested;

 protected:
  void on_ready() override;

 private:
  void fit();
  void refill();
  void add_row(std::string_view resource, double waiting);

  std::string focus_;
  Refresh* refresh_;
  Panel* card_;
  ScrollArea* scroll_;
  Grid* rows_;
  Button* collect_;
};

}  // namespace kelbrin
