#include "game/passwords.h"

#include "core/text.h"
#include "game/i18n.h"

namespace kelbrin {

View<> Passwords::problem_msg(std::string_view password) {
  if (character_count(password) >= LEAST) return {};
  return I18n::err("Password: at least 6 characters"_t).record();
}

}  // namespace kelbrin
