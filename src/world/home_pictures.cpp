#include "world/home_pictures.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>
#include <span>

#include "core/projection.h"
#include "draw/canvas.h"
#include "draw/gl.h"
#include "draw/late_picture.h"
#include "engine/app.h"
#include "engine/sprite.h"
#include "fields/building_art.h"
#include "fields/building_part.h"
#include "game/rules/world_map.h"
#include "world/ground_point.h"
#include "world/world_buildings.h"

namespace kelbrin {

namespace {

constexpr int COLUMNS = HomeSheet::COLUMNS, ROWS = HomeSheet::ROWS;
constexpr Vec2 TILE = IsoV2Math::HALF_CELL / 2;
constexpr Vec2 in_tiles(Vec2 px) {
  return {px.x / TILE.x, px.y / TILE.y};
}

// What turns on a base.
constexpr const WorldBuildings::Piece& RADAR = WorldBuildings::PLAYERS_BASE[4];
static_assert(RADAR.type == "radar");

const BuildingArt::Part* scanner(int tier) {
  const auto parts = BuildingArt::parts(RADAR.type, tier);
  return parts.empty() ? nullptr : parts.front();
}

// Which tiles of a picture of that size show anything, and which are opaque all over. Smaller
// levels of the texture mix in what lies beside a tile.
void find_tiles(HomeSheet::Look& look, const Pixels& sheet, Vec2 size) {
  constexpr double DENSITY = HomePictures::DENSITY;
  constexpr int ACROSS = int(TILE.x * DENSITY), DOWN = int(TILE.y * DENSITY), BESIDE = 5;
  const int left = int(look.on_sheet.x * DENSITY), top = int(look.on_sheet.y * DENSITY);
  const int width = int(size.x * DENSITY), height = int(size.y * DENSITY);
  for (int row = 0; row < height / DOWN; ++row) {
    for (int column = 0; column < width / ACROSS; ++column) {
      bool any = false, all = true;
      // Until the tile is neither clear nor opaque.
      for (int y = row * DOWN - BESIDE; y < (row + 1) * DOWN + BESIDE && (all || !any); ++y) {
        for (int x = column * ACROSS - BESIDE; x < (column + 1) * ACROSS + BESIDE; ++x) {
          const bool inside = x >= 0 && y >= 0 && x < width && y < height;
          const uint8_t opacity = inside ? sheet.at(left + x, top + y).a : 0;
          any |= opacity > 0;
          all &= opacity == 255;
        }
      }
      look.shown[size_t(row)] |= uint32_t(any) << column;
      look.opaque[size_t(row)] |= uint32_t(all) << column;
    }
  }
}

// What all that stands still in it takes, in whole tiles.
Rect tiles_around(const Element& things) {
  Rect taken;
  for (const Sprite* sprite : things.all_below<Sprite>()) {
    if (sprite->frame_steps()) continue;
    taken = taken.united(sprite->canvas_transform().bounds(sprite->drawn_rect()));
  }
  const Vec2 from = in_tiles(taken.position()), to = in_tiles(taken.end());
  const double left = std::floor(from.x), top = std::floor(from.y);
  return {left * TILE.x, top * TILE.y, std::min(std::ceil(to.x) - left, double(COLUMNS)) * TILE.x,
          std::min(std::ceil(to.y) - top, double(ROWS)) * TILE.y};
}

// Places for pictures on a sheet: side by side, then in a new row.
class Rows {
 public:
  static constexpr double WIDTH = 3 * COLUMNS * TILE.x;
  Vec2 place(Vec2 size) {
    if (next_.x + size.x > WIDTH) next_ = {0, end_};
    const auto whole = [](double px) { return 2 * std::ceil(px / 2); };  // texels, too
    end_ = std::max(end_, next_.y + whole(size.y));
    const Vec2 found = next_;
    next_.x += whole(size.x);
    return found;
  }
  double height() const { return end_; }

 private:
  Vec2 next_;
  double end_ = 0;
};

// Which tiles of the field are covered.
class Covered {
 public:
  uint32_t at(int column, int row) const {
    const uint64_t* word = &rows_[size_t(row)][size_t(column / 64)];
    const int shift = column % 64;
    return uint32_t(word[0] >> shift | (shift ? word[1] << (64 - shift) : 0));
  }
  void add(int column, int row, uint32_t tiles) {
    uint64_t* word = &rows_[size_t(row)][size_t(column / 64)];
    const int shift = column % 64;
    word[0] |= uint64_t(tiles) << shift;
    if (shift) word[1] |= uint64_t(tiles) >> (64 - shift);
  }
  // Where the corner of a picture may lie.
  static constexpr Rect FIELD{0, 0, 768, 768};

 private:
  std::vector<std::array<uint64_t, 14>> rows_{size_t(FIELD.h) + ROWS + 1};
};

}  // namespace

// ── One base ────────────────────────────────────────────────────────────────────────────────────

HomePicture::HomePicture(std::shared_ptr<const HomeSheet> sheet, int tier, Vec2 place)
    : sheet_(std::move(sheet)) {
  position(place);
  constexpr double UNSEEN = 2;  // field px
  const HomeSheet::Tier& looks = sheet_->tiers[size_t(tier)];
  const Vec2 middle = IsoV2Math::unproject(place);
  const auto rise = [middle](Vec2 at) {
    return on_ground(middle + at) - IsoV2Math::project(middle + at);
  };
  const auto add_part = [this](const HomeSheet::Look& look, Vec2 at) {
    parts_.push_back({&look, at + look.corner, look.shown});
  };
  const Vec2 risen = rise({});
  const bool level = std::ranges::all_of(WorldBuildings::PLAYERS_BASE, [&](const auto& piece) {
    return std::abs(rise(piece.at).y - risen.y) < UNSEEN;
  });
  if (level || looks.buildings.empty()) {
    add_part(looks.whole, risen);
  } else {
    for (const auto& [type, scale, at] : WorldBuildings::PLAYERS_BASE) {
      add_part(looks.buildings.at(type), IsoV2Math::project(at) + rise(at));
    }
  }
  const BuildingArt::Part* part = scanner(tier);
  if (!part) return;
  const auto [width, height] = Buildings::size_of(RADAR.type);
  const Vec2 body =
      IsoV2Math::project(Vec2{-width / 2.0, -height / 2.0}) -
      BuildingArt::body(RADAR.type, tier, WorldBuildings::use_at(RADAR.scale)).anchor *
          BuildingArt::SCALE;
  moving_ = add<Element>()
                ->position(IsoV2Math::project(RADAR.at) + (level ? risen : rise(RADAR.at)))
                ->scale(RADAR.scale)
                ->add<BuildingPart>(*part, body);
  moving_->texture(sheet_->texture)->region(looks.moving)->scale(1 / RADAR.scale);
}

bool HomePicture::covers(Vec2 field_point) const {
  return std::ranges::any_of(parts_, [&](const Part& part) {
    const Vec2 at = field_point - position() - part.corner, tile = in_tiles(at);
    return Rect{0, 0, COLUMNS, ROWS}.contains(tile) &&
           part.look->shown[size_t(tile.y)] >> int(tile.x) & 1 &&
           sheet_->texture->opaque_at(at + part.look->on_sheet);
  });
}

void HomePicture::set_near(bool near) {
  if (near == near_) return;
  near_ = near;
  if (moving_) moving_->frame_steps(near);
  redraw();
}

void HomePicture::show(Part& part, const HomeSheet::Tiles& seen) {
  if (moving_ && &part == &parts_.back()) {
    const Vec2 at =
        in_tiles(moving_->transform_to(*this) * moving_->drawn_rect().centre() - part.corner);
    moving_->visible(seen[size_t(at.y)] >> int(at.x) & 1);
  }
  if (seen == part.seen) return;
  part.seen = seen;
  redraw();
}

// Rows of tiles make bands, and each band is painted in as many pieces as pay: one more costs as
// much as some tiles that are clear or covered.
void HomePicture::on_draw(Canvas& canvas) {
  const int price = near_ ? 3 : 4;  // of a piece, in tiles
  // Calls with the first column of each piece and the one behind it; answers what all of them cost.
  const auto pieces = [price](uint32_t seen, int rows, auto&& visit) {
    int cost = 0;
    while (seen) {
      const int from = std::countr_zero(seen);
      int to = from;
      while (seen) {
        const int next = std::countr_zero(seen);
        if (to > from && (next - to) * rows > price) break;
        to = next + std::countr_one(seen >> next);
        seen &= ~uint32_t((uint64_t(1) << to) - 1);
      }
      cost += (to - from) * rows + price;
      visit(from, to);
    }
    return cost;
  };
  const auto cost = [&](uint32_t seen, int rows) { return pieces(seen, rows, [](int, int) {}); };
  for (const Part& part : parts_) {
    uint32_t band = 0;
    int top = 0;
    const auto draw = [&](int bottom) {
      pieces(band, bottom - top, [&](int from, int to) {
        const Rect tiles{from * TILE.x, top * TILE.y, (to - from) * TILE.x,
                         (bottom - top) * TILE.y};
        canvas.picture(sheet_->texture, tiles.moved(part.corner), tiles.moved(part.look->on_sheet));
      });
    };
    for (int row = 0; row < ROWS; ++row) {
      const uint32_t seen = part.seen[size_t(row)];
      if (cost(band | seen, row + 1 - top) <= cost(band, row - top) + cost(seen, 1)) {
        band |= seen;
      } else {
        draw(row);
        band = seen;
        top = row;
      }
    }
    draw(ROWS);
  }
}

// ── All of them ─────────────────────────────────────────────────────────────────────────────────

HomePicture* HomePictures::add(Element& group, int tier, Vec2 place) {
  return group.add<HomePicture>(sheet_, tier, place);
}

bool HomePictures::paint() {
  if (!gl::context() || !readable_) return false;
  Element things;
  Rows rows;
  auto sheet = std::make_shared<HomeSheet>();
  std::vector<std::pair<HomeSheet::Look*, Vec2>> sizes;
  const auto place = [&](HomeSheet::Look& look, Element& shown) {
    const Rect taken = tiles_around(shown);
    look.corner = taken.position();
    look.on_sheet = rows.place(taken.size());
    shown.position(look.on_sheet - look.corner);
    sizes.emplace_back(&look, taken.size());
  };
  for (int tier = 0; tier < int(sheet->tiers.size()); ++tier) {
    auto* base = things.add<Element>()->depth_sorted(true);
    for (const auto& [type, scale, at] : WorldBuildings::PLAYERS_BASE) {
      WorldBuildings::add(*base, type, tier, scale, IsoV2Math::project(at), {}, false);
    }
    place(sheet->tiers[size_t(tier)].whole, *base);
  }
  for (int tier = 0; tier < int(sheet->tiers.size()) && !WorldMap::flat(); ++tier) {
    for (const auto& [type, scale, at] : WorldBuildings::PLAYERS_BASE) {
      const auto [look, added] = sheet->tiers[size_t(tier)].buildings.try_emplace(type);
      if (!added) continue;
      auto* building = things.add<Element>();
      WorldBuildings::add(*building, type, tier, scale, {}, {}, false);
      place(look->second, *building);
    }
  }
  for (int tier = 0; tier < int(sheet->tiers.size()); ++tier) {
    const BuildingArt::Part* part = scanner(tier);
    if (!part) continue;
    const double scale = BuildingArt::SCALE * part->scale * RADAR.scale;
    auto* frames = things.add<Sprite>(BuildingArt::texture(part->file))->centred(false);
    const Vec2 size = frames->picture_size() * scale, corner = rows.place(size);
    frames->position(corner)->scale(scale);
    sheet->tiers[size_t(tier)].moving = {corner.x, corner.y, size.x, size.y};
  }
  for (const Sprite* sprite : things.all_below<Sprite>()) {
    if (!sprite->texture() || is_coming(*sprite->texture())) return false;
  }
  App& app = *App::current();
  const Pixels picture = app.painter().picture(
      things, {0, 0, Rows::WIDTH, rows.height()}, DENSITY,
      [](const Element& element) { return !element.frame_steps(); }, app.screen().renderer());
  sheet->texture = Texture::from_pixels(picture, float(DENSITY));
  // Some browsers hide from the page what its card has painted.
  readable_ = picture.at(0, 0).a == 0;
  for (const auto& [look, size] : sizes) {
    find_tiles(*look, picture, size);
    readable_ &= std::ranges::any_of(look->shown, std::identity());
  }
  if (readable_) sheet_ = std::move(sheet);
  return readable_;
}

// From the front to the back. On hills a base may lie between two rows of tiles: it covers and is
// covered only where both are.
std::vector<Cell> HomePictures::hide_covered(const std::vector<HomePicture*>& homes) {
  constexpr Vec2 ORIGIN{300, 80};  // of the field, in tiles
  struct Home {
    HomePicture* picture;
    HomePicture::Part* part;
    double depth;
    int column, row;
    bool between;
  };
  std::vector<Home> sorted;
  for (HomePicture* picture : homes) {
    for (HomePicture::Part& part : picture->parts_) {
      const Vec2 corner = in_tiles(picture->position() + part.corner) + ORIGIN;
      // Nobody lives beyond the map, whatever others say.
      if (!Covered::FIELD.contains(corner)) continue;
      const int row = int(corner.y + 1e-6);
      sorted.push_back({picture, &part, picture->position().y, int(std::lround(corner.x)), row,
                        corner.y - row > 1e-3});
    }
  }
  std::ranges::sort(sorted, std::greater(), &Home::depth);
  Covered covered;
  for (size_t first = 0, end = 0; first < sorted.size(); first = end) {
    // Of those in one row none is surely in front.
    while (end < sorted.size() && sorted[end].depth == sorted[first].depth) ++end;
    const std::span same(sorted.data() + first, end - first);
    for (const Home& home : same) {
      HomeSheet::Tiles seen = home.part->look->shown;
      for (int row = 0; row < ROWS; ++row) {
        seen[size_t(row)] &= ~(covered.at(home.column, home.row + row) &
                               covered.at(home.column, home.row + row + home.between));
      }
      home.picture->show(*home.part, seen);
    }
    for (const Home& home : same) {
      const HomeSheet::Tiles& opaque = home.part->look->opaque;
      for (int row = home.between; row < ROWS; ++row) {
        covered.add(home.column, home.row + row,
                    opaque[size_t(row)] & opaque[size_t(row - home.between)]);
      }
    }
  }
  // A cell's diamond touches all but the corners of four by four tiles.
  constexpr std::array<uint32_t, 4> DIAMOND{0b0110, 0b1111, 0b1111, 0b0110};
  std::vector<Cell> cells;
  for (int y = 0; y < WorldMap::SIZE && !sorted.empty(); ++y) {
    for (int x = 0; x < WorldMap::SIZE; ++x) {
      const Vec2 north = in_tiles(IsoV2Math::project({double(x), double(y)})) + ORIGIN;
      bool hidden = true;
      for (int row = 0; row < 4 && hidden; ++row) {
        const uint32_t touched = DIAMOND[size_t(row)];
        hidden = (covered.at(int(north.x) - 2, int(north.y) + row) & touched) == touched;
      }
      if (hidden) cells.push_back({x, y});
    }
  }
  return cells;
}

}  // namespace kelbrin
