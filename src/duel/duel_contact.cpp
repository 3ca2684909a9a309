/*
 * Finds where two tank hulls overlap and how far each gives way. The touch test reduces both hulls
 * to a core segment with a radius and yields a direction and a depth, from which the braking of a
 * step and the pushing clear are worked out. Nothing is stored between calls.
 */
#include "duel/duel_contact.h"

#include <algorithm>

namespace kelbrin::DuelContact {

namespace {

struct Capsule {
  Vec2 a, b;
  double radius;
};
// Half sizes of 1.0 and 0.6 give a core reaching 0.4 each way and a radius of 0.6. A hull no
// longer than wide becomes a circle.
Capsule capsule(const DuelTank& kind, const DuelBody& body, Vec2 shift) {
  const Vec2 half = kind.half();
  const Vec2 core = Vec2::from_angle(body.heading) * std::max(half.x - half.y, 0.0),
             centre = body.pos + shift;
  return {centre - core, centre + core, half.y};
}

}  // namespace

Touch touch(const DuelTables& tables, const DuelBody& a, const DuelBody& b, Vec2 shift) {
  const DuelTank &kind_a = tables.tanks[a.kind], &kind_b = tables.tanks[b.kind];
  const Vec2 half_a = kind_a.half(), half_b = kind_b.half();
  const double reach = std::max(half_a.x, half_a.y) + std::max(half_b.x, half_b.y);
  const Vec2 between = b.pos - (a.pos + shift);
  if (between.length_squared() >= reach * reach) return {};

  const Capsule first = capsule(kind_a, a, shift), second = capsule(kind_b, b, {});
  const SegmentPair nearest = nearest_between_segments(first.a, first.b, second.a, second.b);
  const Vec2 gap = nearest.on_second - nearest.on_first;
  const double depth = first.radius + second.radius - gap.length();
  if (depth <= 0) return {};
  if (gap.length_squared() > 0.000001) return {gap.normalized(), depth};
  // Crossing cores leave no gap to take a direction from, so the centres give it, or a's heading
  // when even those coincide.
  return {between == Vec2{} ? Vec2::from_angle(a.heading) : between.normalized(), depth};
}

double share(const DuelTables& tables, int kind_a, int kind_b) {
  const double a = tables.tanks[kind_a].weight, b = tables.tanks[kind_b].weight;
  return a / (a + b);
}

Vec2 braked(const DuelTables& tables, const DuelBody& tank, const DuelBody& foe, Vec2 step) {
  if (!foe.alive) return step;
  const Touch contact = touch(tables, tank, foe, step);
  const double into = step.dot(contact.normal);
  if (!contact || into <= 0) return step;
  // Only the part of the step that runs into the foe shrinks: weights 30 and 10 keep three
  // quarters of it, and sliding past stays whole.
  return step - contact.normal * (into * (1 - share(tables, tank.kind, foe.kind)));
}

Vec2 out_of(const DuelTables& tables, const DuelBody& tank, const DuelBody& foe) {
  const Touch contact = touch(tables, tank, foe);
  return foe.pos + contact.normal * contact.depth;
}

}  // namespace kelbrin::DuelContact
