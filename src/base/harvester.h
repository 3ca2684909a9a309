// The ore truck of a refinery: drives to the ore, digs, brings it home, and starts again. The
// refinery produces by the rules of the game whatever its truck does.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/driver.h"
#include "engine/element.h"
#include "terrain/cell_map.h"

namespace kelbrin {

class Sprite;

class BaseHarvester : public Element {
 public:
  // `index` counts the refineries, so that their trucks go to different places.
  BaseHarvester(const std::shared_ptr<IsoV2Traffic>& traffic, std::string_view slot_id, int index);
  std::string_view kind() const override { return "BaseHarvester"; }

  // Is there a picture of it?
  static bool art_ready();
  static std::vector<std::string> texture_paths();
  // The seat beside a plot that is nearest to the ore and has a way to it.
  static Vec2 dock_of(const IsoV2Nav& ways, std::string_view slot_id);
  // Seats from which trucks dig.
  static std::vector<Vec2> ore_cells(const IsoV2Nav& ways);

  enum class State : uint8_t { TO_ORE, MINE, TO_DOCK, UNLOAD, IDLE };
  State state() const { return state_; }
  bool full() const { return full_; }
  const std::string& slot() const { return slot_; }
  const IsoV2Driver& driver() const { return driver_; }

  Signal<> mining_started, unloaded;

 protected:
  void on_frame(double seconds) override;

 private:
  void go_to_ore();
  void go_to_dock();
  void work(State state, double seconds);
  void arrive();
  void raise(std::string_view effect, double ahead, double height);
  void settle_effect();
  void show();
  double load() const;  // how full it is, from 0 to 1

  std::string slot_;
  Vec2 dock_;
  std::vector<Vec2> targets_;
  IsoV2Driver driver_;
  size_t next_target_;
  State state_ = State::IDLE;
  bool full_ = false;
  double left_ = 0;  // seconds of digging or unloading
  double drum_ = 0;  // seconds that it has dug
  Element* body_;    // stands on the ground, tilted as that is
  Sprite* shadow_;
  Sprite* truck_;
  Sprite* load_;  // the loaded truck, as far up as it is full
  Sprite* drum_sprite_;
  Weak<Element> effect_;
};

}  // namespace kelbrin
