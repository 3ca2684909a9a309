// Choosing between the forms for mouse and for fingers.
#include "kit/platform_variant.h"

#include <string>

#include "core/build_facts.h"
#include "core/page.h"
#include "engine/scenes.h"
#include "engine/tree.h"

namespace kelbrin::PlatformVariant {

namespace {
constexpr std::string_view PC = "pc", MOBILE = "mobile";
}  // namespace

std::string_view pick(bool desktop_browser, bool browser, bool desktop, const CommandLine& line) {
  if (line.has("touch") || line.has("shot")) return MOBILE;
  if (line.has("desk") || desktop_browser || (desktop && !browser)) return PC;
  return MOBILE;
}

std::string_view folder() {
  // A mouse may come and go; a form that is in use stays.
  static const bool desktop_browser = page_is_for_mouse();
  return pick(desktop_browser, BROWSER_BUILD, DESKTOP_BUILD, command_line());
}

std::unique_ptr<Element> make(std::string_view module, std::string_view file) {
  std::string path(module);
  path.append("/").append(folder()).append("/").append(file);
  if (!scenes().exists(path)) return nullptr;
  // The form for fingers reads touches, which a desktop has to make from the mouse.
  if (folder() == MOBILE && DESKTOP_BUILD && Tree::running()) {
    Tree::current().input().mouse_touches(true);
  }
  return scenes().build(path);
}

}  // namespace kelbrin::PlatformVariant
