#include "core/grouped_number.h"

namespace kelbrin {

std::string grouped_number(int64_t value) {
  const std::string plain = std::to_string(value);
  const size_t first = value < 0 ? 1 : 0;
  std::string text;
  for (size_t i = 0; i < plain.size(); ++i) {
    if (i > first && (plain.size() - i) % 3 == 0) text += ' ';
    text += plain[i];
  }
  return text;
}

}  // namespace kelbrin
