// The player's tank on the field of the base: drives where the player taps.
#pragma once

#include <memory>

#include "base/driver.h"
#include "engine/element.h"
#include "fields/vehicle_art.h"

namespace kelbrin {

class Sprite;

class IsoV2TankView : public Element {
 public:
  static constexpr std::string_view ASSET = "tank_heavy";

  IsoV2TankView(std::shared_ptr<IsoV2Traffic> traffic, Vec2 start);
  std::string_view kind() const override { return "IsoV2TankView"; }

  const IsoV2Driver& driver() const { return driver_; }
  void put(Vec2 place, std::optional<double> heading = {});
  // Sends it to a point of the map, or as near as it can get; false when there is no way at all.
  bool order(Vec2 target);
  // The same for a tap; a point outside the map means nothing.
  bool tap(Vec2 surface_point) { return surface_point.x >= 0 && order(surface_point); }
  // Buildings came or went: it leaves a plot on which it stands, and looks for its way anew.
  void nav_changed();

 protected:
  void on_frame(double seconds) override;

 private:
  void show();

  IsoV2Driver driver_;
  std::shared_ptr<const IsoV2VehicleArt> art_;
  Element* goal_;
  Element* footprint_;
  Element* body_;  // stands on the ground, tilted as that is
  Sprite* shadow_;
  Sprite* hull_;
  Sprite* turret_;
};

}  // namespace kelbrin
