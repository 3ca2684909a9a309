// Draws what moves across the world: dashed ways, convoys in their dust, shields over bases, and
// above everything that stands on the map the badges of squads with their time left.
#pragma once

#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/element.h"
#include "world/pontoon.h"
#include "world/world_columns.h"
#include "world/world_level.h"

namespace kelbrin {

class Camera;
class IsoV2VehicleArt;
class WorldGround;

class RouteLayer : public Element {
 public:
  // The badges are drawn by a child of `above`.
  RouteLayer(const Camera& camera, Element& above);
  std::string_view kind() const override { return "RouteLayer"; }

  // Vehicles are sorted among these things from now on, and their rafts lie on that ground. Else
  // vehicles lie beneath all things.
  void drive_among(Element& things, WorldGround& ground);
  void set_level(WorldLevel level) { level_ = level; }
  // The sign of the player's base, in view units from the canvas's origin: badges stand beside it.
  void keep_clear(const Rect& sign) { home_sign_ = sign; }

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  class Badges;
  class Vehicle;
  void lay_ways();
  void place_vehicles();
  Vec2 seen_at(Vec2 point, double lift = 0) const;
  void draw_dome(Canvas& canvas, Vec2 centre) const;
  void draw_way(Canvas& canvas, size_t column) const;
  void draw_vehicle(Canvas& canvas, const RouteColumn& column, Vec2 point) const;

  const Camera& camera_;
  Badges* badges_;
  Element* things_ = nullptr;
  WorldGround* ground_ = nullptr;
  std::vector<Vehicle*> among_things_;
  std::map<std::string_view, std::shared_ptr<const IsoV2VehicleArt>> vehicles_;
  std::vector<RouteColumn> columns_;
  // A way in field px, with what every frame needs of it.
  struct Line {
    Line() = default;
    explicit Line(std::vector<Vec2> way);
    std::vector<Vec2> points, sides;  // the sides are one px long
    std::vector<double> lengths;      // from the start to each point
    Rect bounds;
  };
  struct Way {
    Vec2 from, to;  // map points
    Line on_ground, from_afar;
  };
  std::vector<Way> ways_;  // of the columns
  // By squares of the map: the rafts before which ways fade out there.
  std::vector<std::vector<Vec2>> near_rafts_;
  std::vector<Vec2> shields_;
  Rect home_sign_;
  WorldLevel level_ = WorldLevel::NEAR;
  double clock_ = 0;
  double loudness_ = 1;  // of other players' squads
};

}  // namespace kelbrin
