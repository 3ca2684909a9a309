#include "battle/duel_marks.h"

#include <algorithm>
#include <cmath>

#include "core/projection.h"
#include "draw/canvas.h"
#include "duel/world3d_layer.h"

namespace kelbrin {

DuelMarks::DuelMarks() : sheet_(Texture::load(World3dLayer::SHEET)) {}

void DuelMarks::add_crater(Vec2 at, double cells, std::string_view key) {
  if (cells <= 0 || (!key.empty() && !keys_.emplace(key).second)) return;
  if (craters_.size() == MOST_CRATERS) craters_.erase(craters_.begin());
  craters_.push_back({at, cells});
  redraw();
}

void DuelMarks::add_scorch(Vec2 at, double radius) {
  if (scorches_.size() == MOST_SCORCHES) scorches_.erase(scorches_.begin());
  scorches_.push_back({at, radius});
  frame_steps(true);
  redraw();
}

void DuelMarks::on_frame(double seconds) {
  for (Scorch& scorch : scorches_) scorch.age += seconds;
  std::erase_if(scorches_, [](const Scorch& scorch) { return scorch.age >= SCORCH_LIFE; });
  frame_steps(!scorches_.empty());
  redraw();
}

void DuelMarks::on_draw(Canvas& canvas) {
  const AtlasFrame* frame = World3dLayer::atlas().find("crater");
  if (sheet_ && frame && frame->drawable) {
    // Measured from the middle of its footprint.
    const double foot = frame->width();
    const Vec2 corner = frame->offset - IsoV2Math::project({foot / 2, foot / 2});
    for (const Crater& crater : craters_) {
      const double k = crater.cells / foot;
      const Vec2 at = crater.at + corner * k, size = frame->region.size() * k;
      canvas.picture(sheet_, {at.x, at.y, size.x, size.y}, frame->region);
    }
  }
  constexpr Color SOOT{0.06f, 0.05f, 0.04f};
  constexpr int POINTS = 16;
  constexpr double FADE = 2;  // its last seconds
  for (const Scorch& scorch : scorches_) {
    const double left = clamp01((SCORCH_LIFE - scorch.age) / FADE);
    for (const auto& [share, strength, bumps] : {std::array{1.0, 0.28, 0.18}, {0.6, 0.48, 0.0}}) {
      std::array<Vec2, POINTS> ring;
      for (int i = 0; i < POINTS; ++i) {
        const double angle = TAU * i / POINTS;
        const double radius =
            scorch.radius * share * (1 + bumps * std::sin(3 * angle + scorch.at.x));
        ring[i] = scorch.at + Vec2::from_angle(angle) * Vec2{1, 0.5} * radius;
      }
      canvas.polygon(ring, SOOT.with_opacity(float(strength * left)));
    }
  }
}

}  // namespace kelbrin
