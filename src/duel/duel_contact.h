// How two tanks meet: their hulls are capsules, and who is heavier gives way less.
#pragma once

#include "core/geometry.h"
#include "duel/duel_state.h"

namespace kelbrin::DuelContact {

inline constexpr double PUSH_SLACK = 1.25;  // how fast the push budget refills, in rates
inline constexpr double PUSH_CAP = 0.5;     // seconds of pushing it holds
inline constexpr double STILL = 0.0005;     // smaller motions count as none, cells

struct Touch {
  Vec2 normal;  // from a toward b
  double depth = 0;
  explicit operator bool() const { return depth > 0; }
};
// Overlap of a, moved by a shift, with b.
Touch touch(const DuelTables& tables, const DuelBody& a, const DuelBody& b, Vec2 shift = {});
// The part of a push that a wins against b.
double share(const DuelTables& tables, int kind_a, int kind_b);
// A tank's step, shortened where it would run into a living foe.
Vec2 braked(const DuelTables& tables, const DuelBody& tank, const DuelBody& foe, Vec2 step);
// Where the foe would stand pushed clear of the tank; views keep the shown foe out of the own hull
// with it.
Vec2 out_of(const DuelTables& tables, const DuelBody& tank, const DuelBody& foe);

}  // namespace kelbrin::DuelContact
