// Filling a level bar.
#include "kit/level_bar.h"

#include "game/i18n.h"
#include "kit/ui_kit.h"

namespace kelbrin {

LevelBar::LevelBar() {
  gap(UiKit::GAP_TIGHT);
}

void LevelBar::show_level(int64_t level, int64_t value, int64_t need, int64_t top_level) {
  clear();
  add(UiKit::label(std::to_string(level), 30, UiKit::GOLD))->font(Font::bold())->look("PageText");
  const bool full = level >= top_level;
  const Text caption = full ? Text("Max"_t) : Text(I18n::fmt("%s / %s"_t, {value, need}));
  const double share = full ? 1 : static_cast<double>(value);
  add(UiKit::progress(share, full ? 1 : static_cast<double>(need), caption))
      ->look("ExpProgress")
      ->expand_x()
      ->fit_y(Fit::CENTRE);
}

}  // namespace kelbrin
