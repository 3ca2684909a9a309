// A text that names a row of a table: commands, pages, phases. Literals are looked up when
// compiling.
//
//   inline constexpr std::string_view PHASES[] = {"go", "work", "back"};
//   Name<PHASES> phase = "work";                  // "wrok" does not compile
//   Name<PHASES> phase = Name<PHASES>::find(…);   // of a text that arrives as data: empty for
//   others
#pragma once

#include <string_view>

namespace kelbrin {

void no_row_has_this_name();  // only the compiler ever says so

template <const auto& TABLE>
class Name {
 public:
  constexpr Name() = default;
  consteval Name(const char* literal) : text_(find(literal).text_) {
    if (text_.empty()) no_row_has_this_name();
  }
  // Holds the table's own text, so it never dangles.
  static constexpr Name find(std::string_view text) {
    Name found;
    for (const std::string_view row : TABLE) {
      if (row == text) found.text_ = row;
    }
    return found;
  }

  constexpr operator std::string_view() const { return text_; }
  constexpr bool empty() const { return text_.empty(); }
  constexpr bool operator==(const Name&) const = default;

 private:
  std::string_view text_;
};

}  // namespace kelbrin
