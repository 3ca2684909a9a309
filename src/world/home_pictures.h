// Bases of other players as one picture each, instead of a dozen. All of them share a texture, so
// that a thousand bases are a few draw calls; and where they stand in front of each other, only
// what is seen of each is painted.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "draw/texture.h"
#include "engine/element.h"
#include "game/catalogue/buildings.h"

namespace kelbrin {

class Sprite;

// The pictures lie in tiles of a quarter of a cell, and so do the bases on level ground: what
// covers what is then a question of whole tiles.
struct HomeSheet {
  static constexpr int COLUMNS = 24, ROWS = 40;
  using Tiles = std::array<uint32_t, ROWS>;  // a bit for each column
  struct Look {
    Vec2 corner;    // from the place of what it shows, in field px
    Vec2 on_sheet;  // the same corner, in px of the texture
    Tiles shown{}, opaque{};
  };
  struct Tier {
    Look whole;
    std::map<std::string_view, Look> buildings;  // by type, for bases on uneven ground
    Rect moving;                                 // the frames of what turns, in px of the texture
  };
  TextureRef texture;
  std::array<Tier, Buildings::TIER_FROM.size()> tiers;
};

class HomePicture : public Element {
 public:
  HomePicture(std::shared_ptr<const HomeSheet> sheet, int tier, Vec2 place);
  std::string_view kind() const override { return "HomePicture"; }

  // Is there anything of it at a point of the field?
  bool covers(Vec2 field_point) const;
  // From further away nothing turns, and fewer pieces are painted.
  void set_near(bool near);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  friend class HomePictures;
  // All of the base, or a building of it.
  struct Part {
    const HomeSheet::Look* look;
    Vec2 corner;  // from the element's position
    HomeSheet::Tiles seen;
  };
  void show(Part& part, const HomeSheet::Tiles& seen);

  std::shared_ptr<const HomeSheet> sheet_;
  std::vector<Part> parts_;  // from the back
  Sprite* moving_ = nullptr;
  bool near_ = true;
};

class HomePictures {
 public:
  // Px of the pictures for one of the field: as many as those of the headquarters have.
  static constexpr double DENSITY = 2.5;

  // False while the pictures of buildings are on their way, and where none can be made of them.
  bool ready() { return sheet_ || paint(); }
  // At a place on the level map, in field px. Only when ready.
  HomePicture* add(Element& group, int tier, Vec2 place);
  // These are all that are shown. Answers the cells of level ground that they cover.
  static std::vector<Cell> hide_covered(const std::vector<HomePicture*>& homes);

 private:
  bool paint();

  std::shared_ptr<const HomeSheet> sheet_;
  bool readable_ = true;
};

}  // namespace kelbrin
