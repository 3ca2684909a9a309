// The drawer at the left edge: what to look at next, at home or on the world map. It opens by
// itself when a squad sets out.
#pragma once

#include <set>
#include <string>
#include <string_view>

#include "engine/animation.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/scroll_area.h"

namespace kelbrin {

class Refresh;
class Segmented;

class MarchPanel : public Control {
 public:
  static constexpr std::string_view PAGE_BASE = "base", PAGE_WORLD = "world";
  static constexpr double SLIDE_SEC = 0.22;

  MarchPanel();
  std::string_view kind() const override { return "MarchPanel"; }
  void fit(Vec2 view, const Edges& safe);

  void set_open(bool open);
  bool is_open() const { return open_; }
  bool covers(const Rect& room) const;
  // The list of the base or that of the world.
  void show_page(std::string_view page);
  const std::string& page() const { return page_; }
  // Once a second, and when squads or work change.
  void refresh();

  Signal<const std::string&> goto_requested;
  Signal<> changed;  // it may cover another part of the view

 protected:
  void on_ready() override;

 private:
  void fit_body();
  void place_now();
  void look_for_new_squads();
  void list_rows();

  Rect room_, handle_room_;  // of the body, from the edge of the view; of the handle while closed
  Panel* body_;
  Control* cover_;    // where the body comes to rest: fields make way while it still slides
  Margins* content_;  // keeps away from what the device takes
  Segmented* pages_;
  ScrollArea* scroll_;
  Column* list_;
  Label* empty_;
  Button* handle_;
  Control* count_;  // carries the number of squads
  Refresh* refresh_;
  Animation slide_;
  std::string page_{PAGE_BASE};
  bool open_ = false;
  bool knows_squads_ = false;
  std::set<int64_t> squads_;
};

}  // namespace kelbrin
