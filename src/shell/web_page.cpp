#include "shell/web_page.h"

#ifdef __EMSCRIPTEN__
#include <emscripten.h>
#endif

namespace kelbrin {

#ifdef __EMSCRIPTEN__

namespace {
std::function<void()> back_call;
}

extern "C" EMSCRIPTEN_KEEPALIVE void kelbrin_back() {
  if (back_call) back_call();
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
