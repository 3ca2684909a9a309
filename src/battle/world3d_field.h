// The battlefield: one duel map with everything that stands on it, each object at its stage of
// damage. The map is shown as it is stored; who looks from the other side turns points and object
// numbers first.
//
// Its layers, from the ground up: "Ground", "Decor" (what lies flat), "Ruins", "Plants", "Marks"
// (what a fight leaves on the ground), "Objects" (sorted by depth; "Units" inside dissolves into
// the same order), "Overlays". "Camera" looks at it.
#pragma once

#include <memory>
#include <vector>

#include "battle/smolder.h"
#include "battle/world3d_shadows.h"
#include "duel/duel_map.h"
#include "engine/element.h"
#include "engine/loader.h"
#include "engine/sprite.h"
#include "fields/field_camera.h"

namespace kelbrin {

class World3dField : public Element {
 public:
  // The map also becomes the current one, by which depths are judged.
  explicit World3dField(std::shared_ptr<const DuelMap> map);
  std::string_view kind() const override { return "World3dField"; }
  // To load ahead.
  static Resources resources();

  const DuelMap& map() const { return *map_; }
  Element& marks() { return *marks_; }
  Element& objects() { return *objects_; }
  Element& units() { return *units_; }
  Element& overlays() { return *overlays_; }
  FieldCamera& camera() { return *camera_; }

  // Stage 0 is whole. Bridges and other parts of the ground never change.
  // False when it looks so already.
  bool show_stage(int row, int stage);
  int stage(int row) const;
  // Flames on a building, while it stands and afterwards.
  void set_burning(int row, bool on);
  // It falls, as it looked before its last stage, and burning pieces lie around it for a while.
  void collapse(int row);
  void scatter(int row);
  // Null for a row that is part of the ground.
  const Sprite* sprite(int row) const;

 private:
  struct Row {
    Sprite* sprite = nullptr;
    int stage = 0, stage_before = 0;
    bool burning = false;
    Smolder* fire = nullptr;
  };
  Row* find(int row);
  void place(const PlacedObject& object, int stage, Sprite& sprite);
  void show_fire(int number, Row& row);
  Task<> flare_up(Weak<Smolder> fire);
  Task<> die_down(Weak<Smolder> fire);

  std::shared_ptr<const DuelMap> map_;
  TextureRef sheet_;
  std::unique_ptr<World3dShadows> shadows_;
  Element *ruins_, *marks_, *objects_, *units_, *overlays_;
  FieldCamera* camera_;
  std::vector<Row> rows_;  // by number of the placed object
};

}  // namespace kelbrin
