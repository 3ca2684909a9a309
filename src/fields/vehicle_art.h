// Vehicles of the maps as prepared pictures: a shadow, a hull and a turret, seen from so many sides
// and on every kind of slope.
//
//   const auto tank = IsoV2VehicleArt::named("tank_heavy");
//   const int step = tank->yaw_step(heading);
//   tank->show(*hull, tank->frame(IsoV2VehicleArt::BODY, step));
//   tank->show(*turret, tank->frame(IsoV2VehicleArt::TURRET, aim), tank->mount_offset(step));
#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/projection.h"
#include "draw/texture.h"

namespace kelbrin {

class Canvas;
class Sprite;

class IsoV2VehicleArt {
 public:
  enum Part : uint8_t { SHADOW, BODY, TURRET, PARTS };
  struct Frame {
    TextureRef sheet;
    Rect region;       // of the sheet, in px
    Vec2 pivot;        // of the region: stands on the vehicle's point of the ground
    double scale = 1;  // field px of a px
  };

  // Null when there is no sound description. All who ask for a vehicle share its sheets.
  static std::shared_ptr<const IsoV2VehicleArt> named(std::string_view vehicle);
  // The sheets, to load them ahead.
  static std::vector<std::string> texture_paths(std::string_view vehicle);

  // Are hull and turret there?
  bool is_ready() const { return parts_[BODY].sheet && parts_[TURRET].sheet; }
  int steps() const { return steps_; }
  int frame_count(Part part) const { return int(parts_[part].frames.size()); }
  // The picture for a heading on the map: 0 looks along x, headings grow towards y.
  int yaw_step(double heading) const;
  Frame frame(Part part, int step, Slope slope = Slope::FLAT) const;
  // Where the turret's point lies from the hull's, for the hull's step, in field px.
  Vec2 mount_offset(int hull_step, Slope slope = Slope::FLAT) const;

  // The frame on a sprite, its pivot at a point of the parent; `zoom` 1 is the size on the map.
  void show(Sprite& sprite, const Frame& frame, Vec2 at = {}, double zoom = 1) const;
  void draw(Canvas& canvas, const Frame& frame, Vec2 at, double zoom = 1,
            const Color& tint = {}) const;
  // All parts, looking the way of a step.
  void draw_whole(Canvas& canvas, int step, Vec2 at, double zoom = 1, const Color& tint = {}) const;

 private:
  struct Sheet {
    TextureRef sheet;
    std::vector<std::array<double, 6>> frames;  // x, y, w, h, pivot
    double scale = 1;                           // field px of a px
  };
  int row_of(Slope slope) const;

  int steps_ = 32;
  std::vector<int> slopes_;
  Sheet parts_[PARTS];
  std::map<std::pair<int, int>, Vec2> mounts_;  // by slope and step
};

}  // namespace kelbrin
