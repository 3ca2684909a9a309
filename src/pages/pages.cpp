#include "pages/pages.h"

#include <memory>
#include <string>
#include <string_view>

#include "engine/scenes.h"
#include "shell/page.h"

namespace kelbrin {

namespace {

template <class T>
[[maybe_unused]] void add(std::string_view scene) {
  scenes().add(std::string(scene), {[] { return std::make_unique<T>(); }});
}

}  // namespace

void add_pages() {
  // add<MailPage>("screens/mail");
}

}  // namespace kelbrin
