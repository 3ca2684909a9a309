#include "terrain/views/markings_view.h"

#include <algorithm>
#include <array>

#include "core/projection.h"
#include "draw/canvas.h"
#include "kit/dev_mode.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

void IsoV2MarkingsView::on_draw(Canvas& canvas) {
  constexpr Color PAINT{0.93f, 0.9f, 0.78f, 0.85f};
  constexpr double DASH = 0.55, STEP = 1, WIDTH = 0.07;     // cells
  constexpr double END = 0.6, CROSSING = 1.2, PLAZA = 0.6;  // that stay free
  const DevMode* switches = DevMode::find();
  if (!switches || !switches->show_markings()) return;
  const IsoV2Terrain& terrain = terrain_of(*this);
  const IsoV2Layout& layout = terrain.layout;
  for (const CellRect& road : layout.roads()) {
    const bool along_x = road.w >= road.h;
    const Vec2 way = along_x ? Vec2{1, 0} : Vec2{0, 1}, side = Vec2{way.y, way.x} * (WIDTH / 2);
    const Vec2 first =
        road.real().position() + Vec2{along_x ? END : road.w / 2.0, along_x ? road.h / 2.0 : END};
    const double length = std::max(road.w, road.h) - 2 * END;
    for (double at = 0; at < length; at += STEP) {
      const Vec2 from = first + way * at, to = first + way * std::min(at + DASH, length);
      const Vec2 middle = from.lerp(to, 0.5);
      const auto crosses = [&](const CellRect& other) {
        return other != road && other.real().grown(CROSSING).contains(middle);
      };
      const auto in_plaza = [middle](const CellRect& plaza) {
        return plaza.real().grown(PLAZA).contains(middle);
      };
      if (terrain.plateau.covers(middle) != on_plateau_ ||
          std::ranges::any_of(layout.roads(), crosses) ||
          std::ranges::any_of(layout.plazas(), in_plaza)) {
        continue;
      }
      std::array corners{from - side, to - side, to + side, from + side};
      for (Vec2& corner : corners) {
        corner = IsoV2Math::project(corner, terrain.height_at(corner));
      }
      canvas.polygon(corners, PAINT);
    }
  }
}

}  // namespace kelbrin
