// Questions about the ground under the base: how high it is, whether it is water, who may stand
// there. The painted map answers them while its field is shown, otherwise the generated base world
// with its plateaus, bridges and lake.
#pragma once

#include <atomic>
#include <optional>

#include "core/lock.h"
#include "terrain/cell_map.h"

namespace kelbrin::IsoV2Terrain {

inline constexpr Cell SIZE{160, 160};  // of the generated world

// True takes the generated world, false the painted map.
void use_old_world(bool on);
// The painted map while it is in use, else null.
const IsoV2CellMap* cell_map();
// Grows whenever the ground has become another one.
int version();
void changed();

// Something made of the ground: at the first question, and anew once the ground has changed.
// Several threads may ask at once; the ground changes only while none does.
template <class T>
class Made {
 public:
  const T& get(auto make) {
    if (made_for_.load(std::memory_order_acquire) != version()) {
      const Locked locked(making_);
      if (made_for_.load(std::memory_order_relaxed) != version()) {
        value_ = make();
        made_for_.store(version(), std::memory_order_release);
      }
    }
    return *value_;
  }
  void drop() {
    value_.reset();
    made_for_ = NEVER;
  }

 private:
  static constexpr int NEVER = -1;
  std::optional<T> value_;
  std::atomic<int> made_for_ = NEVER;
  Lock making_;
};

Cell size();
bool contains(Cell cell);
// The largest upright rectangle of the screen inside the generated world.
Rect frame_rect();

bool in_water(Vec2 point);
inline bool is_water(Cell cell) {
  return in_water(cell.centre());
}
// In levels: of a bridge's deck, else of the plateau there.
double height_at(Vec2 point);
// Cliffs do not count here: they close cells of their own. Flying units may be anywhere on the map.
bool walkable(Vec2 point, bool ground_unit = true);

}  // namespace kelbrin::IsoV2Terrain
