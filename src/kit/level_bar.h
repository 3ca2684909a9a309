// A level beside the way to the next one.
#pragma once

#include "engine/containers.h"

namespace kelbrin {

class LevelBar : public Row {
 public:
  LevelBar();
  LevelBar(int64_t level, int64_t value, int64_t need, int64_t top_level) : LevelBar() {
    show_level(level, value, need, top_level);
  }
  std::string_view kind() const override { return "LevelBar"; }
  // Full, with "Max", at the top level.
  void show_level(int64_t level, int64_t value, int64_t need, int64_t top_level);
};

}  // namespace kelbrin
