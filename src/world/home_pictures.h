// Bases of other players as one picture each, instead of a dozen. All of them share a texture, so
// that a thousand bases are a few draw calls; and where they stand in front of each other, only
// what is seen of each is painted.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "draw/texture.h"
#include "engine/element.h"
#include "game/catalogue/buildings.h"

namespace kelbrin {

class Sprite;

// The pictures lie in tiles of a quarter of a cell, and so do the bases on level ground: what
// covers what is then a question of whole tiles.
struct HomeSheet {
  static constexpr int COLUMNS = 24, ROWS = 36;
  using Tiles = std::array<uint32_t, ROWS>;  // a bit for each column
  struct Look {
    Tiles shown{}, opaque{};
    Rect moving;  // the frames of what turns, in px of the texture
  };
  TextureRef texture;
  std::array<Look, Buildings::TIER_FROM.size()> looks;
};

class HomePicture : public Element {
 public:
  HomePicture(std::shared_ptr<const HomeSheet> sheet, int tier, Vec2 place, Vec2 rise);
  std::string_view kind() const override { return "HomePicture"; }

  // Is there anything of it at a point of the field?
  bool covers(Vec2 field_point) const;
  void turn(bool on);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  friend class HomePictures;
  const HomeSheet::Look& look() const { return sheet_->looks[size_t(tier_)]; }
  void show(const HomeSheet::Tiles& seen);

  std::shared_ptr<const HomeSheet> sheet_;
  int tier_;
  Vec2 corner_;  // from its position
  HomeSheet::Tiles seen_{};
  Sprite* moving_ = nullptr;
};

class HomePictures {
 public:
  // Px of the pictures for one of the field: seen larger, they would be blurred.
  static constexpr double DENSITY = 2;

  // Null while the pictures of buildings are on their way, and where none can be made.
  HomePicture* add(Element& group, int tier, Vec2 place, Vec2 rise);
  // These are all that are shown. Answers the cells of level ground that they cover.
  static std::vector<Cell> hide_covered(const std::vector<HomePicture*>& homes);

 private:
  bool paint();

  std::shared_ptr<const HomeSheet> sheet_;
  bool readable_ = true;
};

}  // namespace kelbrin
