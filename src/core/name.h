// A text that names a row of a table: commands, pages, phases. Literals are looked up when
// compiling.
//
//   inline constexpr std::string_view PHASES[] = {"go", "work", "back"};
//   Name<PHASES> phase = "work";                  // "wrok" does not compile
//   Name<PHASES> phase = Name<PHASES>::find(…);   // a text that arrives as data; empty for others
//   Id<PHASES> phase = march.view("phase");       // the same, but data stays what it is
//
// The rows may be records that convert to their names: then `page->title` reads what stands there.
#pragma once

#include <concepts>
#include <cstddef>
#include <iterator>
#include <string>
#include <string_view>
#include <type_traits>

namespace kelbrin {

void no_row_has_this_name();  // only the compiler ever says so

template <const auto& TABLE>
class Name {
 public:
  using Row = std::remove_cvref_t<decltype(*std::begin(TABLE))>;
  static constexpr const void* NAMES = std::begin(TABLE);

  constexpr Name() = default;
  consteval Name(const char* literal) : row_(find(literal).row_) {
    if (!row_) no_row_has_this_name();
  }
  static constexpr Name find(std::string_view text) {
    Name found;
    for (const Row& row : TABLE) {
      if (std::string_view(row) == text) found.row_ = &row;
    }
    return found;
  }

  constexpr operator std::string_view() const {
    return row_ ? std::string_view(*row_) : std::string_view();
  }
  constexpr bool empty() const { return !row_; }
  constexpr bool operator==(const Name&) const = default;
  // With texts that are data; a literal becomes a name, so that slips do not compile.
  template <class T>
    requires std::same_as<T, std::string> || std::same_as<T, std::string_view>
  constexpr bool operator==(const T& text) const {
    return std::string_view(*this) == text;
  }

  // Not of an empty name.
  constexpr const Row* operator->() const { return row_; }
  constexpr size_t index() const { return static_cast<size_t>(row_ - std::begin(TABLE)); }

 private:
  const Row* row_ = nullptr;
};

// For those who ask about a row: a literal must name one, an id that is data may be any text.
template <const auto& TABLE>
class Id {
 public:
  consteval Id(const char* literal) : text_(Name<TABLE>(literal)) {}
  constexpr Id(Name<TABLE> name) : text_(name) {}
  template <class T>
    requires std::same_as<T, std::string> || std::same_as<T, std::string_view>
  constexpr Id(const T& data) : text_(data) {}

  constexpr operator std::string_view() const { return text_; }
  constexpr bool operator==(Name<TABLE> name) const { return text_ == std::string_view(name); }

 private:
  std::string_view text_;
};

}  // namespace kelbrin
