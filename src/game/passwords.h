// What a password must be like, the same in every form that asks for one.
#pragma once

#include <string_view>

#include "core/value.h"

namespace kelbrin::Passwords {

inline constexpr size_t LEAST = 6, MOST = 64;  // characters

// The first problem as a message record for I18n::show; empty when the password will do.
View<> problem_msg(std::string_view password);

}  // namespace kelbrin::Passwords
