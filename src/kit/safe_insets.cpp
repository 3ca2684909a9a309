// What the device takes of the view.
#include "kit/safe_insets.h"

#include <algorithm>
#include <cstdlib>

#include "core/command_line.h"
#include "engine/device.h"
#include "engine/tree.h"

#ifdef __EMSCRIPTEN__
#include <emscripten.h>
#endif

namespace kelbrin {

Edges SafeInsets::margins(const Tree* tree) {
  if (!tree) return {};
  const std::string notch = command_line().first_value("notch");
  if (const float top = std::strtof(notch.c_str(), nullptr); top > 0 && std::isfinite(top)) {
    return {0, top, 0, 0};
  }
  const Rect window = device().window(), safe = device().safe_area();
  const Vec2 view = tree->view_size();
  if (window.empty() || view.x <= 0 || view.y <= 0) return {};
  const double across = view.x / window.w, down = view.y / window.h;
  const auto margin = [](double pixels, double scale) {
    return static_cast<float>(std::max(pixels, 0.0) * scale);
  };
  return {margin(safe.x - window.x, across), margin(safe.y - window.y, down),
          margin(window.right() - safe.right(), across),
          margin(window.bottom() - safe.bottom(), down)};
}

Edges SafeInsets::margins() {
  return margins(Tree::running() ? &Tree::current() : nullptr);
}

double UiKit::keyboard_height(double view_height) {
#ifdef __EMSCRIPTEN__
  // Only the page knows which share of it is covered.
  return view_height *
         EM_ASM_DOUBLE({ return window.kelbrinKeyboard ? window.kelbrinKeyboard() : 0; });
#else
  if (!device().has_screen_keyboard()) return -1;
  return device().keyboard_height() * view_height / std::max(device().screen_height(), 1.0);
#endif
}

}  // namespace kelbrin
