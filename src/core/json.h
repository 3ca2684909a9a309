// JSON both ways. Reading keeps the order of members and gives every number as a real; writing uses
// the shortest text that reads back as the same number.
#pragma once

#include <string>
#include <string_view>

#include "core/failure.h"
#include "core/value.h"

namespace kelbrin {

// A broken or too deep text gives no value at all, and a reason with its place.
Result<Value> parse_json(std::string_view text);
// The dictionary of a text whose top level is one; anything else counts as broken.
Result<Dict> parse_json_dict(std::string_view text);

// Compact without indent; not-a-number and infinities become null.
std::string to_json(const Value& value, int indent = 0);

// The same record, kept as its text until somebody looks into it. For what is stored and sent again
// and again but seldom read: it takes a quarter of the memory, and writing it is copying.
Value sealed(const Value& record);
bool is_sealed(const Value& record);

}  // namespace kelbrin
