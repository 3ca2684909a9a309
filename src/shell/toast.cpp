#include "shell/toast.h"

#include "core/text.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "kit/view_shape.h"
#include "shell/hud_layout.h"

namespace kelbrin {

Toast::Toast() : Layer(UiLayers::HUD_MODAL) {
  constexpr int MOST_LINES = 4;
  visible(false);
  card_ = add<Panel>()->look("Toast")->pointer(Pointer::IGNORE);
  text_ = card_->add(UiKit::label({}, 22))->name("ToastText")->align(TextAlign::CENTRE);
  text_->most_lines(MOST_LINES);
}

void Toast::show(std::string_view text, double seconds) {
  constexpr size_t MOST_TEXT = 300;
  constexpr double MOST_WIDTH = 560;
  const std::string shown = harmless(text, MOST_TEXT);
  if (shown.empty()) return;
  text_->wrap(false)->ellipsis(false)->least({0, 0})->text(shown);
  if (text_->least_width() > MOST_WIDTH) text_->wrap()->ellipsis()->least({MOST_WIDTH, 0});
  fade_.stop();
  // Shown anew, it lies above whatever has opened meanwhile.
  visible(false)->visible(true);
  card_->opacity(1);
  fade_ =
      animate(this).to(opacity_of(card_), 0, FADE).delay(seconds).then([this] { visible(false); });
}

void Toast::fit(Vec2 view, const Edges& safe, bool on_page) {
  place_hud_part(on_page ? HudPart::PAGE_TOAST : HudPart::TOAST, card_, view, safe);
  // Low views have it begin above the quest strip, beside the buttons under a building.
  const bool low = view_shape(view) != ViewShape::UPRIGHT;
  card_->growth({low ? 0 : 0.5, low && on_page ? 0.0 : 1.0});
}

}  // namespace kelbrin
