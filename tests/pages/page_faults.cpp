#include "page_faults.h"

#include <algorithm>
#include <set>

#include "engine/button.h"
#include "engine/label.h"
#include "engine/scroll_area.h"
#include "engine/text_field.h"
#include "engine/tree.h"

namespace kelbrin {
namespace {

constexpr double SLACK = 1.5;  // units that nobody sees

class Search {
 public:
  explicit Search(const Control& page) : page_(page), view_(page.tree()->view_size()) {}

  std::vector<std::string> run() {
    for (const Control* one : page_.all_below<Control>()) {
      if (!one->seen() || one->opacity() <= 0) continue;
      if (const auto* label = one->as<Label>()) check_text(*label);
      if (const auto* button = one->as<Button>()) check_caption(*button);
      if (const auto* field = one->as<TextField>()) check_placeholder(*field);
      const bool matters = one->is(Kind::LABEL) || one->is(Kind::BUTTON) ||
                           one->is(Kind::TEXT_FIELD) || one->is(Kind::SLIDER) || one->as<Link>();
      if (matters) check_place(*one);
      if (const auto* area = one->as<ScrollArea>()) check_area(*area);
    }
    return std::move(faults_);
  }

 private:
  void add(std::string fault) {
    if (std::ranges::find(faults_, fault) == faults_.end()) faults_.push_back(std::move(fault));
  }

  // ── Texts ─────────────────────────────────────────────────────────────────────────────────────

  // Words that are wider than the room for the text. Wrapping breaks them, all else cuts them.
  bool check_words(std::string_view text, const TextStyle& style, double room) {
    bool whole = true;
    for (size_t begin = 0; begin < text.size();) {
      const size_t end = std::min(text.find_first_of(" \n", begin), text.size());
      const std::string_view word = text.substr(begin, end - begin);
      if (text_size(word, style).x > room + SLACK) {
        add("a word does not fit: \"" + std::string(word) + "\"");
        whole = false;
      }
      begin = end + 1;
    }
    return whole;
  }

  void check_text(const Label& label) {
    const std::string text(label.text().shown());
    const Box* box = label.look_box("panel");
    const double room = label.size().x - (box ? box->margin_size().x : 0);
    if (text.empty()) return;
    // A label that wraps gets higher when it gets narrow, and its words may get smaller.
    const bool wraps = label.least_height(1) > label.least_height(1e4) + SLACK;
    TextStyle style = label.text_style();
    if (wraps) style.size *= 0.75f;
    if (!check_words(text, style, room)) return;
    if ((!wraps && text_size(text, style).x > room + SLACK) ||
        label.least_height(label.size().x) > label.size().y + SLACK) {
      add("a text is cut: \"" + text + "\"");
    }
  }

  void check_caption(const Button& button) {
    const std::string text(button.text().shown());
    if (text.empty()) return;
    const Box* box = button.look_box("normal");
    double room = button.size().x - (box ? box->margin_size().x : 0);
    const bool beside =
        button.icon_side() == Button::Icon::LEFT || button.icon_side() == Button::Icon::RIGHT;
    if (const Rect icon = button.icon_rect(); beside && !icon.empty()) room -= icon.w;
    if (!check_words(text, button.text_style(), room)) return;
    const bool wraps = button.least_height(1) > button.least_height(1e4) + SLACK;
    if (!wraps && button.caption_width() > room + SLACK) add("a caption is cut: \"" + text + "\"");
  }

  void check_placeholder(const TextField& field) {
    const std::string text(field.placeholder().shown());
    const Box* box = field.look_box("normal");
    const double room = field.size().x - (box ? box->margin_size().x : 0);
    if (text_size(text, field.text_style()).x > room + SLACK) {
      add("a placeholder is cut: \"" + text + "\"");
    }
  }

  // ── Places ────────────────────────────────────────────────────────────────────────────────────

  static std::string name_of(const Control& control) {
    std::string text;
    if (const auto* label = control.as<Label>()) text = label->text().shown();
    if (const auto* button = control.as<Button>()) text = button->text().shown();
    for (const Label* label : control.all_below<Label>()) {
      if (text.empty()) text = label->text().shown();
    }
    return std::string(control.kind()) + " \"" + text + "\"";
  }

  // Inside the view, and inside whatever cuts off what sticks out. What scrolls can be fetched.
  void check_place(const Control& control) {
    const Rect place = control.view_rect();
    bool across = true, down = true;
    bool in_card = control.is(Kind::LABEL);  // badges hang on its edge
    const auto check = [&](const Rect& room, const char* where) {
      const bool out =
          (across && (place.x < room.x - SLACK || place.right() > room.right() + SLACK)) ||
          (down && (place.y < room.y - SLACK || place.bottom() > room.bottom() + SLACK));
      if (out) add(name_of(control) + " reaches out of " + where);
    };
    for (const Element *inner = &control, *outer; inner != &page_; inner = outer) {
      outer = inner->parent();
      if (!inner->is(Kind::CONTROL) || !outer->is(Kind::CONTROL)) continue;
      const auto& around = static_cast<const Control&>(*outer);
      in_card &= static_cast<const Control&>(*inner).is_laid_out();
      if (const auto* area = around.as<ScrollArea>()) {
        across &= area->x_scroll() == Scroll::OFF;
        down &= area->y_scroll() == Scroll::OFF;
      }
      if (around.clips()) check(around.view_rect(), "what is shown");
      const bool ground = around.is(Kind::PANEL) || around.is(Kind::BUTTON);
      if (ground && in_card) check(around.view_rect(), "its card");
    }
    check({0, 0, view_.x, view_.y}, "the view");
  }

  // ── Lists ─────────────────────────────────────────────────────────────────────────────────────

  void check_area(const ScrollArea& area) {
    constexpr double FEW = 12;
    constexpr int ROWS = 3;
    const double hidden = area.y_bar().room();
    if (area.y_scroll() == Scroll::OFF || hidden <= 0 || !area.content()) return;
    if (hidden <= FEW) add("scrolls by " + std::to_string(int(std::ceil(hidden))) + " units only");
    for (const Container* list : area.all_below<Container>()) {
      const double rows = height_of_rows(*list, ROWS);
      if (rows > area.size().y + SLACK) {
        add("room for less than three rows: " + std::to_string(int(rows)) + " in " +
            std::to_string(int(area.size().y)));
      }
    }
  }

  // What the lowest rows of a list take together; 0 for whatever is no list: that has many of one
  // kind, each lower than a card.
  static double height_of_rows(const Container& list, int count) {
    constexpr double CARD = 170;
    std::set<double> tops;
    double bottom = 0;
    size_t entries = 0;
    for (const Element* child : list.children()) {
      const auto* one = child->as<Control>();
      if (!one || !one->is_laid_out()) continue;
      if (one->kind() != static_cast<const Control*>(list.children().front())->kind()) return 0;
      if (!one->is(Kind::BUTTON) && !one->is(Kind::PANEL)) return 0;
      if (one->size().y > CARD) return 0;
      tops.insert(one->position().y);
      bottom = one->rect().bottom();
      ++entries;
    }
    if (entries < 4 || tops.size() < size_t(count)) return 0;
    return bottom - *std::prev(tops.end(), count);
  }

  const Control& page_;
  const Vec2 view_;
  std::vector<std::string> faults_;
};

}  // namespace

std::vector<std::string> page_faults(const Control& page) {
  return Search(page).run();
}

}  // namespace kelbrin
