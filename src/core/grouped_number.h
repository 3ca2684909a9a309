// Numbers as people read them.
#pragma once

#include <cstdint>
#include <string>

namespace kelbrin {

// "1 234 567"
std::string grouped_number(int64_t value);

}  // namespace kelbrin
