#include "world/home_pictures.h"

#include <algorithm>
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
#include "world/world_buildings.h"

namespace kelbrin {

namespace {

constexpr int COLUMNS = HomeSheet::COLUMNS, ROWS = HomeSheet::ROWS;
constexpr Vec2 TILE = IsoV2Math::HALF_CELL / 2;
// From the middle of a base to the corner of its picture, in field px.
constexpr Vec2 CORNER{-12 * TILE.x, -22 * TILE.y};
constexpr Vec2 SIZE{COLUMNS * TILE.x, ROWS * TILE.y};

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

// Which tiles of the picture at `left` show anything, and which are opaque all over. Smaller levels
// of the texture mix in what lies beside a tile.
void find_tiles(HomeSheet::Look& look, const Pixels& sheet, int left) {
  constexpr int ACROSS = int(TILE.x * HomePictures::DENSITY),
                DOWN = int(TILE.y * HomePictures::DENSITY), BESIDE = 4;
  for (int row = 0; row < ROWS; ++row) {
    for (int column = 0; column < COLUMNS; ++column) {
      bool any = false, all = true;
      for (int y = row * DOWN - BESIDE; y < (row + 1) * DOWN + BESIDE; ++y) {
        for (int x = column * ACROSS - BESIDE; x < (column + 1) * ACROSS + BESIDE; ++x) {
          const bool inside = x >= 0 && y >= 0 && x < COLUMNS * ACROSS && y < ROWS * DOWN;
          const uint8_t opacity = inside ? sheet.at(left + x, y).a : 0;
          any |= opacity > 0;
          all &= opacity == 255;
        }
      }
      look.shown[size_t(row)] |= uint32_t(any) << column;
      look.opaque[size_t(row)] |= uint32_t(all) << column;
    }
  }
}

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

HomePicture::HomePicture(std::shared_ptr<const HomeSheet> sheet, int tier, Vec2 place, Vec2 rise)
    : sheet_(std::move(sheet)), tier_(tier), corner_(CORNER + rise) {
  position(place);
  seen_ = look().shown;
  const BuildingArt::Part* part = scanner(tier);
  if (!part) return;
  const auto [width, height] = Buildings::size_of(RADAR.type);
  const Vec2 body =
      IsoV2Math::project(Vec2{-width / 2.0, -height / 2.0}) -
      BuildingArt::body(RADAR.type, tier, WorldBuildings::use_at(RADAR.scale)).anchor *
          BuildingArt::SCALE;
  moving_ = add<Element>()
                ->position(IsoV2Math::project(RADAR.at) + rise)
                ->scale(RADAR.scale)
                ->add<BuildingPart>(*part, body);
  moving_->texture(sheet_->texture)->region(look().moving)->scale(1 / RADAR.scale);
}

bool HomePicture::covers(Vec2 field_point) const {
  const Vec2 at = field_point - position() - corner_;
  return Rect{0, 0, SIZE.x, SIZE.y}.contains(at) &&
         sheet_->texture->opaque_at(at + Vec2{tier_ * SIZE.x, 0});
}

void HomePicture::turn(bool on) {
  if (moving_) moving_->frame_steps(on);
}

void HomePicture::show(const HomeSheet::Tiles& seen) {
  if (moving_) {
    const Vec2 at =
        in_tiles(moving_->transform_to(*this) * moving_->drawn_rect().centre() - corner_);
    moving_->visible(seen[size_t(at.y)] >> int(at.x) & 1);
  }
  if (seen == seen_) return;
  seen_ = seen;
  redraw();
}

// Neighbouring tiles as one rectangle: rows first, then equal rows below each other.
void HomePicture::on_draw(Canvas& canvas) {
  struct Run {
    int from, to, top, bottom;
  };
  std::vector<Run> open;
  const auto draw = [&](const Run& run) {
    const Rect tiles{run.from * TILE.x, run.top * TILE.y, (run.to - run.from) * TILE.x,
                     (run.bottom - run.top) * TILE.y};
    canvas.picture(sheet_->texture, tiles.moved(corner_), tiles.moved({tier_ * SIZE.x, 0}));
  };
  for (int row = 0; row <= ROWS; ++row) {
    std::vector<Run> next;
    for (int column = 0; row < ROWS && column < COLUMNS; ++column) {
      if (!(seen_[size_t(row)] >> column & 1)) continue;
      if (next.empty() || next.back().to != column) next.push_back({column, column, row, row + 1});
      next.back().to = column + 1;
    }
    for (const Run& run : open) {
      const auto same = std::ranges::find_if(
          next, [&run](const Run& below) { return below.from == run.from && below.to == run.to; });
      if (same == next.end()) {
        draw(run);
      } else {
        same->top = run.top;
      }
    }
    open = std::move(next);
  }
}

// ── All of them ─────────────────────────────────────────────────────────────────────────────────

HomePicture* HomePictures::add(Element& group, int tier, Vec2 place, Vec2 rise) {
  if (!sheet_ && !paint()) return nullptr;
  return group.add<HomePicture>(sheet_, tier, place, rise);
}

bool HomePictures::paint() {
  if (!gl::context() || !readable_) return false;
  Element bases;
  auto sheet = std::make_shared<HomeSheet>();
  const int tiers = int(sheet->looks.size());
  double height = SIZE.y;
  for (int tier = 0; tier < tiers; ++tier) {
    const Vec2 corner{tier * SIZE.x, 0};
    auto* base = bases.add<Element>()->position(corner - CORNER)->depth_sorted(true);
    for (const auto& [type, scale, at] : WorldBuildings::PLAYERS_BASE) {
      WorldBuildings::add(*base, type, tier, scale, IsoV2Math::project(at), {}, false);
    }
    const BuildingArt::Part* part = scanner(tier);
    if (!part) continue;
    const double scale = BuildingArt::SCALE * part->scale * RADAR.scale;
    const auto* frames = bases.add<Sprite>(BuildingArt::texture(part->file))
                             ->centred(false)
                             ->position(corner + Vec2{0, SIZE.y})
                             ->scale(scale);
    const Vec2 size = frames->picture_size() * scale;
    sheet->looks[size_t(tier)].moving = {corner.x, SIZE.y, size.x, size.y};
    height = std::max(height, SIZE.y + std::ceil(size.y));
  }
  for (const Sprite* sprite : bases.all_below<Sprite>()) {
    if (!sprite->texture() || is_coming(*sprite->texture())) return false;
  }
  App& app = *App::current();
  const Pixels picture = app.painter().picture(
      bases, {0, 0, tiers * SIZE.x, height}, DENSITY,
      [](const Element& element) { return !element.frame_steps(); }, app.screen().renderer());
  sheet->texture = Texture::from_pixels(picture, float(DENSITY));
  for (int tier = 0; tier < tiers; ++tier) {
    find_tiles(sheet->looks[size_t(tier)], picture, int(tier * SIZE.x * DENSITY));
  }
  // Some browsers hide from the page what its card has painted.
  readable_ = std::ranges::all_of(sheet->looks, [](const HomeSheet::Look& look) {
    return std::ranges::any_of(look.opaque, std::identity()) && !look.shown.front();
  });
  if (readable_) sheet_ = std::move(sheet);
  return readable_;
}

// From the front to the back. On hills a base may lie between two rows of tiles: it covers and is
// covered only where both are.
std::vector<Cell> HomePictures::hide_covered(const std::vector<HomePicture*>& homes) {
  constexpr Vec2 ORIGIN{300, 80};  // of the field, in tiles
  struct Home {
    HomePicture* picture;
    double depth;
    int column, row;
    bool between;
  };
  std::vector<Home> sorted;
  for (HomePicture* picture : homes) {
    const Vec2 corner = in_tiles(picture->position() + picture->corner_) + ORIGIN;
    // Nobody lives beyond the map, whatever others say.
    if (!Covered::FIELD.contains(corner)) continue;
    const int row = int(corner.y + 1e-6);
    sorted.push_back(
        {picture, picture->position().y, int(std::lround(corner.x)), row, corner.y - row > 1e-3});
  }
  std::ranges::sort(sorted, std::greater(), &Home::depth);
  Covered covered;
  for (size_t first = 0, end = 0; first < sorted.size(); first = end) {
    // Of those in one row none is surely in front.
    while (end < sorted.size() && sorted[end].depth == sorted[first].depth) ++end;
    const std::span same(sorted.data() + first, end - first);
    for (const Home& home : same) {
      HomeSheet::Tiles seen = home.picture->look().shown;
      for (int row = 0; row < ROWS; ++row) {
        seen[size_t(row)] &= ~(covered.at(home.column, home.row + row) &
                               covered.at(home.column, home.row + row + home.between));
      }
      home.picture->show(seen);
    }
    for (const Home& home : same) {
      const HomeSheet::Tiles& opaque = home.picture->look().opaque;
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
