#include "fields/building_part.h"

namespace kelbrin {

BuildingPart::BuildingPart(const BuildingArt::Part& part, Vec2 body_corner)
    : Sprite(BuildingArt::texture(part.file)), part_(part) {
  centred(false);
  sheet(part.columns, (part.count + part.columns - 1) / part.columns);
  scale(BuildingArt::SCALE * part.scale);
  position(body_corner + part.offset * BuildingArt::SCALE);
  // Equal parts of several buildings must not move in step.
  clock_ = double(serial() * 2654435761u % 1000) / 100;
  if (part.count > 1) {
    frame_steps(true);
    steps_when_seen(true);
  }
}

int BuildingPart::frame_at(const BuildingArt::Part& part, double seconds) {
  if (part.count <= 1) return 0;
  const int64_t step = to_whole(seconds * part.fps);
  if (!part.back_and_forth) return int(modulo(step, part.count));
  const int64_t span = 2 * part.count - 2, at = modulo(step, span);
  return int(at < part.count ? at : span - at);
}

void BuildingPart::on_frame(double seconds) {
  clock_ += seconds;
  frame(frame_at(part_, clock_));
}

}  // namespace kelbrin
