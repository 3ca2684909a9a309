// What the fields of the base have in common, whatever their ground: layers for things, the
// player's buildings, trucks and tank, signs, and a camera.
//
// Its layers, by name: "Ground" (what lies flat), "Objects" (sorted by depth; "Buildings" inside
// dissolves into the same order), "Overlays" (signs above everything), "BaseView" (what stands on
// the plots) and "Camera".
#pragma once

#include "base/base_view.h"
#include "base/tank_view.h"
#include "engine/element.h"
#include "fields/field_camera.h"
#include "shell/field_protocol.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

class BaseField : public Element, public KeepsView, public MapHost {
 public:
  FieldCamera& camera() { return *camera_; }
  // The player's tank; null until the field is in place.
  IsoV2TankView* units() const { return tank_; }
  // The map point under a point of the canvas; (-1, -1) where there is none.
  virtual Vec2 surface_at(Vec2 canvas_point) const = 0;

  const SceneryRef& scenery() const override { return scenery_; }
  const IsoV2Layout::BuiltSlots& built_slots() const override { return built_; }
  bool blocked_visible() const override;
  // Buildings came or went.
  void set_built_slots(IsoV2Layout::BuiltSlots built);

  FieldState save_state() const override;
  // What another kind of base has left says nothing here.
  void restore_state(const FieldState& state) override;

 protected:
  explicit BaseField(SceneryRef scenery,
                     std::unique_ptr<Element> ground = std::make_unique<Element>(),
                     std::unique_ptr<Element> objects = std::make_unique<Element>());
  void on_ready() override;
  void on_leave() override;
  // Once ground and camera are in place.
  void populate(Vec2 tank_start);

  // Everything that shows what developers have switched on.
  void redraw_all();

  SceneryRef scenery_;
  std::shared_ptr<IsoV2Traffic> traffic_;  // made with the first vehicle, unless a warm-up has it
  Element* ground_;
  BaseView* view_;
  FieldCamera* camera_;
  IsoV2TankView* tank_ = nullptr;

 private:
  void tap(Vec2 point);

  IsoV2Layout::BuiltSlots built_;
};

}  // namespace kelbrin
