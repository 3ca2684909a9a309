#include "shell/web_page.h"

#ifdef __EMSCRIPTEN__
#include <emscripten.h>

#include "core/format.h"
#include "engine/control.h"
#include "engine/tree.h"
#endif

namespace kelbrin {

#ifdef __EMSCRIPTEN__

namespace {
std::function<void()> back_call;
}

extern "C" EMSCRIPTEN_KEEPALIVE void kelbrin_back() {
  if (back_call) back_call();
}

// Where checks of the page tap: the middle of a control in shares of the view, or an empty text
// when it is not on the screen.
extern "C" EMSCRIPTEN_KEEPALIVE const char* kelbrin_place(const char* name) {
  static std::string place;
  place.clear();
  if (!Tree::running()) return "";
  const Tree& tree = Tree::current();
  for (const Control* control : Tree::current().root().all_below<Control>()) {
    if (!control->is_named(name) || !control->seen()) continue;
    const Vec2 at = control->view_rect().centre();
    place = fill("%.4f %.4f", {at.x / tree.view_size().x, at.y / tree.view_size().y});
    break;
  }
  return place.c_str();
}

void WebPage::ready() {
  EM_ASM({
    if (window.kelbrinReady) window.kelbrinReady();
  });
}

void WebPage::leave() {
  EM_ASM({
    if (window.kelbrinLeave) window.kelbrinLeave();
  });
}

void WebPage::on_back(std::function<void()> call) {
  back_call = std::move(call);
  if (back_call) {
    EM_ASM({ window.kelbrinBack = Module._kelbrin_back; });
  } else {
    EM_ASM({ window.kelbrinBack = null; });
  }
}

#else

void WebPage::ready() {}
void WebPage::leave() {}
void WebPage::on_back(std::function<void()>) {}

#endif

}  // namespace kelbrin
