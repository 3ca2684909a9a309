// JSON files read whole. The reason of a failure names the file and what is wrong with it.
#pragma once

#include <string_view>

#include "core/failure.h"
#include "core/files.h"
#include "core/value.h"

namespace kelbrin {

Result<Value> read_json(const Folder& folder, std::string_view path);
// A file whose top level is an object; anything else counts as broken.
Result<Dict> read_json_dict(const Folder& folder, std::string_view path);

}  // namespace kelbrin
