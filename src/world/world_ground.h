// The ground of the world map, the board that it lies on and the table around. The world is level,
// so few triangles show all of it. Each part has a shader of its own: weak cards pay for all that a
// shader could do, not for what it does. From afar a small picture takes the map's place.
#pragma once

#include <array>
#include <vector>

#include "draw/material.h"
#include "draw/mesh.h"
#include "engine/element.h"
#include "engine/loader.h"

namespace kelbrin {

class WorldGround : public Element {
 public:
  WorldGround();
  std::string_view kind() const override { return "WorldGround"; }
  // To load ahead.
  static Resources resources();

  // Under these homes, too, which lie between the sites.
  // Answers whether they are others than before.
  bool pave(std::vector<Cell> homes);
  void set_far(bool on);
  // The player's own base, whose kerb has a colour of its own.
  void set_home(Vec2 cell);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  enum Part : uint8_t { MEADOW, SITES, TABLE, PARTS };  // in the order of drawing
  std::array<MeshRef, PARTS> meshes_;
  std::array<MaterialRef, PARTS> materials_;
  MeshRef overview_;
  std::vector<Cell> homes_;
  bool far_ = false;
};

}  // namespace kelbrin
