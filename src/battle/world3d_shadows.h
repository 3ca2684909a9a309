// The shadows of everything that stands on a duel map, composed into one picture of the map seen
// from above. Buildings that break change theirs.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "draw/material.h"
#include "duel/duel_map.h"

namespace kelbrin {

class World3dShadows {
 public:
  static constexpr const char* SHEET = "world3d/shadows.png";
  static constexpr const char* DATA = "world3d/shadows.json";

  explicit World3dShadows(const DuelMap& map);

  // Sets "shadows" and "shadow_rect".
  void bind(Material& material) const;
  void show_stage(int row, int stage);

  const Rect& rect() const { return rect_; }  // of the picture, in cells
  // 0 to 1 at a map point, for tests.
  double at(Vec2 point) const;

 private:
  struct Picture {
    CellRect region;  // on the sheet, px
    Cell offset;      // from the caster's cell
  };
  struct Caster {
    const Picture* picture = nullptr;  // null: no shadow
    Cell at;                           // px of the composed picture
    CellRect box() const;
  };

  void read();
  const Picture* find(const PlacedObject& row, int stage) const;
  void paint(const CellRect& area);

  const DuelMap& map_;
  int px_ = 16;  // of a cell
  std::map<std::string, Picture, std::less<>> pictures_;
  int sheet_width_ = 0, sheet_height_ = 0;
  std::vector<uint8_t> sheet_;   // opacity of the sheet
  std::vector<Caster> casters_;  // the map's rows first, by their numbers
  Rect rect_;
  int width_ = 1, height_ = 1;
  std::vector<uint8_t> shade_;
  TextureRef texture_;
};

}  // namespace kelbrin
