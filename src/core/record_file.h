// Binary files of our own for computed data: one dictionary whose texts may hold any bytes. The
// header carries the caller's version, the length and a checksum, so a damaged or old file simply
// reads as none.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/value.h"

namespace kelbrin {

std::string pack_record(const View<>& record, uint32_t version, bool compressed = true);
std::optional<Dict> unpack_record(std::string_view bytes, uint32_t version);

}  // namespace kelbrin
