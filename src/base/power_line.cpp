#include "base/power_line.h"

#include <algorithm>

#include "core/projection.h"
#include "draw/canvas.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

namespace {

// Three wires between two points of the map.
class PowerSpan : public Element {
 public:
  PowerSpan(Vec2 a, Vec2 b, bool from_plant) : a_(a), b_(b), from_plant_(from_plant) {
    position(IsoV2Math::project(a.lerp(b, 0.5)));
  }
  std::string_view kind() const override { return "PowerSpan"; }

 protected:
  void on_draw(Canvas& canvas) override {
    constexpr double TOP = 3.35, ROOF = 2;  // levels at which the wires begin
    constexpr double SAG = 1.8, APART = 0.42;
    constexpr int STEPS = 12;
    constexpr Color WIRE{0.12f, 0.12f, 0.13f, 0.85f};
    const IsoV2Terrain& terrain = terrain_of(*this);
    for (const double side : {-APART, 0.0, APART}) {
      const Vec2 from = a_ + Vec2{0, from_plant_ ? 0 : side}, to = b_ + Vec2{0, side};
      std::vector<Vec2> wire;
      for (int k = 0; k <= STEPS; ++k) {
        const double t = double(k) / STEPS;
        const Vec2 point = from.lerp(to, t);
        const double height = lerp(from_plant_ ? ROOF : TOP, TOP, t) - SAG * t * (1 - t);
        wire.push_back(IsoV2Math::project(point, terrain.height_at(point) + height) - position());
      }
      canvas.stroke(wire, WIRE, 1.4);
    }
  }

 private:
  Vec2 a_, b_;
  bool from_plant_;
};

}  // namespace

PowerLine::PowerLine(Element& field, const IsoV2Terrain& terrain) : field_(field) {
  std::vector<Vec2> points;
  for (const IsoV2Layout::LayoutDecor& decor : terrain.layout.decor()) {
    if (decor.sprite.starts_with("pylon")) points.push_back(decor.cell.centre());
  }
  if (points.empty()) return;
  std::ranges::sort(points, {}, &Vec2::x);
  const CellRect plant = terrain.layout.slot_rect(PLANT);
  points.insert(points.begin(), {plant.right() - 0.5, IsoV2Layout::PYLON_ROW + 0.5});
  Element* objects = field.child("Objects");
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    spans_.push_back(objects->add<PowerSpan>(points[i], points[i + 1], i == 0));
  }
}

void PowerLine::refresh(bool on) {
  if (spans_.empty()) return;
  for (Element* span : spans_) span->visible(on);
  for (const char* layer : {"Objects", "Behind"}) {
    const Element* objects = field_.child(layer);
    if (!objects) continue;
    for (Element* object : objects->children()) {
      if (object->mark("iso_object").view() == "pylon") object->visible(on);
    }
  }
}

}  // namespace kelbrin
