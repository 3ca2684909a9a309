// The ground of the world map, the board that it lies on and the table around. Each part has a
// shader of its own: weak cards pay for all that a shader could do, not for what it does. From afar
// a small picture takes the map's place.
#pragma once

#include <vector>

#include "draw/material.h"
#include "draw/mesh.h"
#include "engine/element.h"
#include "engine/loader.h"
#include "world/pontoon.h"
#include "world/world_level.h"
#include "world/world_look.h"

namespace kelbrin {

class WorldGround : public Element {
 public:
  WorldGround();
  std::string_view kind() const override { return "WorldGround"; }
  // To load ahead.
  static Resources resources();

  // Under these homes, too, which lie between the sites; nobody sees the hidden cells from near.
  // Answers whether the homes are others than before.
  bool pave(std::vector<Cell> homes, const std::vector<Cell>& hidden);
  void set_level(WorldLevel level);
  // The player's own base, whose kerb has a colour of its own.
  void set_home(Vec2 cell);
  // They lie on the water, below the bridges.
  void set_rafts(std::vector<Pontoon> rafts);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  struct Part {
    MaterialRef material;
    MeshRef mesh, distant;
    TextureRef picture;
  };
  Part make_part(const GroundLook::Part& look) const;
  void draw(Canvas& canvas, const Part& part) const;

  std::vector<Part> below_, above_, around_;
  Part sites_, afar_;
  std::vector<Pontoon> rafts_;
  std::vector<Cell> homes_, hidden_;
  WorldLevel level_ = WorldLevel::NEAR;
};

}  // namespace kelbrin
