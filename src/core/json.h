// JSON both ways. Reading keeps the order of members and gives every number as a real; writing uses
// the shortest text that reads back as the same number.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/value.h"

namespace kelbrin {

struct JsonError {
  size_t position = 0;  // in bytes
  std::string reason;
  std::string text() const;  // "reason at byte N"
};

// A broken or too deep text gives no value at all and one error.
std::optional<Value> parse_json(std::string_view text, JsonError* error = nullptr);
// The dictionary of a text whose top level is one; anything else counts as broken.
std::optional<Dict> parse_json_dict(std::string_view text, JsonError* error = nullptr);

// Compact without indent; not-a-number and infinities become null.
std::string to_json(const Value& value, int indent = 0);

}  // namespace kelbrin
