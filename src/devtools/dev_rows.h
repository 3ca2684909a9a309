// The rows that the tabs of the developer sheet are made of: a tab is a table of them. Each row
// reads its value where the game reads it, and writes it there.
//
//   {DevSlider{"Прочность", 30, 300, 1, 0, base, get, set}, DevToggle{"Живая вода", get, set}}
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "engine/containers.h"

namespace kelbrin {

// A text that stays as it is, or is asked for again whenever the rows are refreshed.
class DevText {
 public:
  template <class T>
    requires std::is_convertible_v<T, std::string>
  DevText(const T& text) : text_(text) {}
  template <class F>
    requires std::is_invocable_r_v<std::string, F>
  DevText(F ask) : ask_(std::move(ask)) {}
  std::string operator()() const { return ask_ ? ask_() : text_; }

 private:
  std::string text_;
  std::function<std::string()> ask_;
};

// The ids of hints are those of `dev_hint`; a row without a text there has no sign for it.
struct DevGroup {
  std::string title;
  std::string hint = {};
};
struct DevNote {
  DevText text;
  bool target = false;  // in the colour of captions: what the rows below are about
};
struct DevToggle {
  std::string title;
  std::function<bool()> get;
  std::function<void(bool)> set;
  std::string hint = {};
};
struct DevChoice {
  std::vector<std::pair<std::string, double>> options;
  std::function<double()> get;
  std::function<void(double)> set;
};
struct DevSlider {
  std::string title;
  double least, greatest, step;
  int decimals;
  std::function<double()> base, get;
  std::function<void(double)> set;
  std::string hint = {};
};
struct DevColor {
  std::string title;
  std::function<Color()> base, get;
  std::function<void(const Color&)> set;
  std::string hint = {};
  float greatest = 1;  // of each channel
  bool open = false;   // its channels show at once, not only after a press on the colour
};
struct DevButton {
  DevText title;
  std::function<void()> act;
  bool destructive = false;
  std::string warning = {};  // acts only at a second press, after this warning
};
// Whatever no table can say.
struct DevBlock {
  std::function<void(Column& column)> build;
};
using DevRow =
    std::variant<DevGroup, DevNote, DevToggle, DevChoice, DevSlider, DevColor, DevButton, DevBlock>;

namespace DevLook {
inline constexpr Color TEXT{0.91f, 0.93f, 0.96f}, MUTED{0.53f, 0.59f, 0.66f};
inline constexpr Color CHANGED{1, 0.7f, 0.36f};  // differs from its default
inline constexpr Color GROUP{0.95f, 0.76f, 0.31f}, LINE{0.15f, 0.2f, 0.26f};
inline constexpr double PAD_X = 24, ROW_Y = 12, GAP = 12, INFO_SIZE = 28;
}  // namespace DevLook

// What a hint says; empty for an unknown id.
std::string_view dev_hint(std::string_view id);

class DevList : public Column {
 public:
  explicit DevList(const std::vector<DevRow>& rows);
  std::string_view kind() const override { return "DevList"; }
  // Has every row read its value anew.
  void refresh();

  // By the developer; true when other rows may show something else now.
  Signal<bool> changed;
  Signal<Control*, std::string_view> hint_asked;  // the sign, and what it is to say

 private:
  std::vector<std::function<void()>> refreshers_;
};

}  // namespace kelbrin
