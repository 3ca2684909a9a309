// Reading ZIP archives from outside, entry by entry, with limits against hostile ones.
#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "core/failure.h"

namespace kelbrin {

struct ZipLimits {
  int64_t entries = 2000;
  int64_t unpacked_bytes = 256 << 20;
  bool skip_unsafe = false;  // leaves out what may not be unpacked instead of refusing the archive
};

// Hands over every plain file in the order of the archive; a failure of the visitor ends it. Names
// that could leave a folder, links and encrypted entries are refused.
Failure read_zip(std::string_view archive,
                 const std::function<Failure(std::string_view name, std::string_view bytes)>& visit,
                 ZipLimits limits = {});

}  // namespace kelbrin
