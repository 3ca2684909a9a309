// Styles every control that anybody adds anywhere, by its kind, look and place, so that screens
// need not: touch sizes inside windows, glass behind the plates of overlay pages, plain cards
// inside cards, notes for loose texts, scroll areas that reach the edges of their page.
//
// A service of the running tree; it writes the kit's sizes into the theme when it enters.
#pragma once

#include <vector>

#include "engine/picture.h"

namespace kelbrin {

class ScrollArea;

// The frosted glass behind a plate: always its first child, named "GlassBaked". Follows the
// developer switch `show_glass`.
class GlassBacking : public Control {
 public:
  static constexpr std::string_view NAME = "GlassBaked";
  GlassBacking(MaterialRef glass, TextureRef grain);
  std::string_view kind() const override { return "GlassBacking"; }

 protected:
  void on_enter() override;
  void on_leave() override;
  void on_draw(Canvas& canvas) override;

 private:
  TextureRef grain_;
};

class UiRules : public Element {
 public:
  UiRules();
  std::string_view kind() const override { return "UiRules"; }
  // The one of the running tree; null when there is none.
  static UiRules* find();

  // Styles all that has been added. By itself at the end of each frame; whoever measures new
  // controls before that asks for it.
  void style_added();

 protected:
  void on_enter() override;

 private:
  enum class Rule : uint8_t { BUTTON, PLATE, TEXT, SCROLL_EDGE };
  struct Waiting {
    Weak<Control> control;
    Rule rule;
  };
  void added(Element& element);
  void wait(Control& control, Rule rule);

  void touch(Control& button);
  void glass(Control& plate);
  void loose_text(Control& label);
  void scroll_edge(ScrollArea& area);

  std::vector<Waiting> waiting_;
  // Held for all pages to come.
  MaterialRef glass_, red_glass_;
  TextureRef grain_;
};

}  // namespace kelbrin
