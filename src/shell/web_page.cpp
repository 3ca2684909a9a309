#include "shell/web_page.h"

#ifdef __EMSCRIPTEN__
#include <emscripten.h>

#include "core/format.h"
#include "engine/control.h"
#include "engine/tree.h"
#endif

namespace kelbrin {

#ifdef __EMSCRIPTEN__

// Inside the coming frame, as with a phone's own back key: all sources of a back action share its
// number.
extern "C" EMSCRIPTEN_KEEPALIVE void kelbrin_back() {
  if (!Tree::running()) return;
  Tree& tree = Tree::current();
  tree.later(tree.root(), [&tree] { tree.back_requested(); });
}

// Where checks of the page tap: the middle of a control, or the place of something on a field, in
// shares of the view. An empty text when it is not on the screen.
extern "C" EMSCRIPTEN_KEEPALIVE const char* kelbrin_place(const char* name) {
  static std::string place;
  place.clear();
  if (!Tree::running()) return "";
  Tree& tree = Tree::current();
  for (const Element* element : tree.root().all_below<Element>()) {
    if (!element->is_named(name) || !element->seen()) continue;
    const auto* control = element->as<Control>();
    const auto* standing = dynamic_cast<const HasFoot*>(element);
    const Vec2 at = control ? control->view_rect().centre()
                            : element->to_view(standing ? standing->foot() : Vec2{});
    place = fill("%.4f %.4f", {at.x / tree.view_size().x, at.y / tree.view_size().y});
    break;
  }
  return place.c_str();
}

void WebPage::ready() {
  EM_ASM({
    window.kelbrinBack = Module._kelbrin_back;
    if (window.kelbrinReady) window.kelbrinReady();
  });
}

void WebPage::speak(std::string_view language) {
  EM_ASM({ PageWords.speak(UTF8ToString($0, $1)); }, language.data(), language.size());
}

void WebPage::leave() {
  EM_ASM({
    if (window.kelbrinLeave) window.kelbrinLeave();
  });
}

#else

void WebPage::ready() {}
void WebPage::speak(std::string_view) {}
void WebPage::leave() {}

#endif

}  // namespace kelbrin
