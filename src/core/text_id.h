// Marks a text that players read. Its English wording is at the same time its id in the translation
// catalogue:
//   button("Cancel"_t)      I18n::fmt("Build first: %s"_t, …)
// Every such text in the sources carries the mark, also in tables and when it is translated only
// later: the text check finds the ids by it and compares them with the catalogue.
#pragma once

#include <cstddef>
#include <string_view>

namespace kelbrin {

consteval std::string_view operator""_t(const char* text, size_t length) {
  return {text, length};
}

}  // namespace kelbrin
