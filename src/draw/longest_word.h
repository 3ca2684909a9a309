// For layouts that never tear a word apart.
#pragma once

#include "draw/text_layout.h"

namespace kelbrin {

// Width of the longest part of a text that wrapping should leave whole: a word with the numbers and
// signs that belong to it.
float longest_word(std::string_view text, const TextStyle& style);

}  // namespace kelbrin
