// The card of the world map: facts about what is chosen, and what the player can do with it. It
// stands over its anchor and keeps clear of the HUD.
#pragma once

#include <string>
#include <vector>

#include "core/messages.h"
#include "core/signal.h"
#include "engine/containers.h"
#include "kit/tokens.h"

namespace kelbrin {

class Label;

struct CardLine {
  std::string text;
  Color color = UiKit::DIM;
};
struct CardButton {
  std::string_view id;
  MessageId text;
  bool primary = false;
  bool operator==(const CardButton&) const = default;
};
struct CardContent {
  std::string title;  // empty: there is no card
  std::vector<CardLine> lines;
  std::vector<CardButton> buttons;
  Vec2 at;  // the anchor, in field px
};

class WorldPopup : public Panel {
 public:
  static constexpr double WIDTH = 430;

  WorldPopup();
  std::string_view kind() const override { return "WorldPopup"; }

  // Elements that are there already stay, so that a button held down is not lost.
  void open(const CardContent& content);
  void close() { visible(false); }
  // Over or under what lies between these two points of the view.
  void stand_at(Vec2 top, Vec2 foot);

  // What lies free of the HUD in a view of that size.
  static Rect free_room(Vec2 view);

  Signal<std::string> action;  // id of the button

 private:
  static Vec2 clear_of_hud(Vec2 place, Vec2 size, const Rect& room);
  Rect beside_drawer(double top, const Rect& room) const;
  void fill_lines(const std::vector<CardLine>& lines);
  void fill_buttons(const std::vector<CardButton>& buttons);

  Label* title_;
  Column* lines_;
  Row* row_;
  std::vector<CardButton> buttons_;
};

}  // namespace kelbrin
