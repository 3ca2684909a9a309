#include "terrain/views/lake_maps.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "core/hashes.h"
#include "core/json_file.h"
#include "core/projection.h"
#include "draw/pixels.h"
#include "fields/prop_art.h"
#include "terrain/views/scenery.h"

namespace kelbrin::IsoV2Shore {

namespace {

constexpr double RES = 4;     // px of a cell in the maps of distances
constexpr double COARSE = 2;  // cells of a letter in the map file

Cell size_of(const Rect& place, double px_per_cell) {
  return {int(place.w * px_per_cell), int(place.h * px_per_cell)};
}

Vec2 real(Cell cell) {
  return {double(cell.x), double(cell.y)};
}

uint8_t byte(double share) {
  return uint8_t(std::lround(clamp01(share) * 255));
}

Value key_of(const Rect& place) {
  return List{place.x, place.y, place.w, place.h};
}

// Points on a segment, both ends too, at least so many to a cell.
template <class Call>
void walk(const CliffSegment& segment, double per_cell, Call call) {
  const int steps = std::max(1, int(segment.a.distance(segment.b) * per_cell));
  for (int i = 0; i <= steps; ++i) call(segment.a.lerp(segment.b, double(i) / steps));
}

// ── Bed ──────────────────────────────────────────────────────────────────────────────────────────

struct BedSet {
  static constexpr std::string_view FOLDER = "iso_v2/art/water_bed/";

  std::map<std::string, std::vector<std::string>, std::less<>> files;  // by kind
  double scale = 1;
  Vec2 anchor;

  BedSet() {
    const View<> set =
        read_json_dict(packaged_files(), std::string(FOLDER) + "set.json").value_or(Dict());
    scale = std::clamp(set.num("scale", 1), 0.01, 8.0);
    const Views<> at = set.list("anchor");
    anchor = {at[0].num(), at[1].num()};
    for (const auto& [kind, names] : set.dict("pieces")) {
      for (const Value& name : names.list()) files[std::string(kind)].push_back(name.text());
    }
  }
};

}  // namespace

// Half as many px as the field has: more would not be seen through the waves.
std::optional<PlacedPicture> bake_bed(const IsoV2Terrain& terrain, const Rect& place) {
  constexpr double DENSITY = 0.5;
  const BedSet set;
  if (set.files.empty()) return std::nullopt;
  const Vec2 x = place.position(), y = place.end();
  const Vec2 low{IsoV2Math::project({x.x, y.y}).x, IsoV2Math::project(x).y},
      high{IsoV2Math::project({y.x, x.y}).x, IsoV2Math::project(y).y};
  const Vec2 size{std::ceil(high.x - low.x), std::ceil(high.y - low.y)};
  const double scale = set.scale * DENSITY;
  Pixels bed(int(std::ceil(size.x * DENSITY)), int(std::ceil(size.y * DENSITY)));
  std::map<std::string, Pixels> pieces;
  for (const IsoV2GridWater::ShoreCorner& shore : terrain.water.corners()) {
    const auto found = set.files.find("bed_" + shore.quarters);
    if (found == set.files.end()) continue;
    const std::string& file =
        found->second[number_hash(shore.corner.x, shore.corner.y) % found->second.size()];
    const auto [piece, fresh] = pieces.try_emplace(file);
    if (fresh) {
      if (const auto whole = Pixels::load(std::string(BedSet::FOLDER) + file)) {
        piece->second = whole->scaled(int(std::lround(whole->width() * scale)),
                                      int(std::lround(whole->height() * scale)), Scaling::LANCZOS);
      }
    }
    const Vec2 at =
        (IsoV2Math::project(real(terrain.water.corner_point(shore.corner))) - low) * DENSITY -
        set.anchor * scale;
    bed.blend(piece->second, int(std::lround(at.x)), int(std::lround(at.y)));
  }
  return PlacedPicture{Texture::from_pixels(bed), low, size};
}

// ── Beach ────────────────────────────────────────────────────────────────────────────────────────

TextureRef beach_map(const IsoV2Terrain& terrain, const Rect& place) {
  const GridLayer* beach = terrain.map.grid("beach");
  if (!beach) return nullptr;
  const auto width_of = [](char letter) {
    constexpr double NARROW = 0.5, WIDE = 2.6, NORMAL = 1.1;
    return letter == 'n' ? NARROW : letter == 'w' ? WIDE : letter == 'g' ? 0 : NORMAL;
  };
  const Cell size{int(std::ceil(place.w / COARSE)), int(std::ceil(place.h / COARSE))};
  std::vector<uint8_t> map;
  for (int y = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x) {
      const Vec2 point = place.position() + Vec2{x + 0.5, y + 0.5} * COARSE;
      map.push_back(byte(width_of(beach->under(point)) / BEACH_MAX));
    }
  }
  return Texture::from_data(TexelFormat::R8, size.x, size.y, map.data());
}

// ── Distances ────────────────────────────────────────────────────────────────────────────────────

std::vector<float> seed_distances(std::span<const Vec2> seeds, const Rect& place, Cell size,
                                  double px_per_cell) {
  constexpr Vec2 FAR{1e5, 1e5};
  std::vector<Vec2> nearest(size_t(size.x) * size_t(size.y), FAR);
  const auto index = [&size](int x, int y) { return size_t(y) * size_t(size.x) + size_t(x); };
  const auto inside = [&size](int x, int y) {
    return x >= 0 && y >= 0 && x < size.x && y < size.y;
  };
  for (const Vec2 seed : seeds) {
    const Vec2 at = (seed - place.position()) * px_per_cell;
    const Cell px = Cell::of(at);
    if (inside(px.x, px.y)) nearest[index(px.x, px.y)] = at;
  }
  // Every px asks those that were answered before it: once from the top, once from the bottom.
  const auto ask = [&](int x, int y, int back) {
    const Vec2 centre = Cell{x, y}.centre();
    Vec2& own = nearest[index(x, y)];
    double least = (own - centre).length_squared();
    for (const Cell step : {Cell{-1, 0}, Cell{0, -1}, Cell{-1, -1}, Cell{1, -1}}) {
      const int i = x + back * step.x, j = y + back * step.y;
      if (!inside(i, j)) continue;
      const Vec2 other = nearest[index(i, j)];
      const double distance = (other - centre).length_squared();
      if (distance < least) {
        least = distance;
        own = other;
      }
    }
  };
  for (int y = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x) ask(x, y, 1);
  }
  for (int y = size.y - 1; y >= 0; --y) {
    for (int x = size.x - 1; x >= 0; --x) ask(x, y, -1);
  }
  std::vector<float> distances;
  distances.reserve(nearest.size());
  for (int y = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x) {
      distances.push_back(float(nearest[index(x, y)].distance(Cell{x, y}.centre())));
    }
  }
  return distances;
}

namespace {

// Middles of the stones that stand in the water, a little behind their feet.
std::vector<Vec2> island_cores(const IsoV2Layout& layout) {
  std::vector<Vec2> cores;
  for (const IsoV2Layout::ShoreProp& prop : layout.shore_props()) {
    if (!prop.wet) continue;
    const IsoV2Art::Prop* art = IsoV2Art::find(prop.sprite);
    const Vec2 size = art ? Vec2{double(art->footprint.x), double(art->footprint.y)} : Vec2{1, 1};
    const Vec2 foot = real(prop.cell) + size - Vec2{0.5, 0.5};
    const Vec2 middle = foot - size * 0.3;
    const double radius = std::max(size.x / 2 - 0.5, 0.0);
    const int reach = int(std::ceil(radius * RES));
    for (int y = -reach; y <= reach; ++y) {
      for (int x = -reach; x <= reach; ++x) {
        const Vec2 offset = Vec2{double(x), double(y)} / RES;
        if (offset.length() <= radius) cores.push_back(middle + offset);
      }
    }
  }
  return cores;
}

// Water passes between stems and pebbles: they raise no ring.
bool parts_water(const IsoObject& object) {
  const IsoV2Art::Prop* art = IsoV2Art::find(object.name);
  return art && art->kind != "reed" && art->kind != "pebbles";
}

// Where something rises from the lake: things on level ground, and the cliffs above its shore.
std::vector<Vec2> waterlines(Scenery& scenery, const LakeField& lake) {
  constexpr double THING = -0.3, CLIFF = 0.2;  // cells of water that it needs there
  std::vector<Vec2> points;
  for (const IsoObject& object : scenery.objects) {
    if (lake.level > 0) break;
    if (!scenery.waterline.touches_water(object) || !parts_water(object)) continue;
    for (const Vec2 point : scenery.waterline.contact_points(object)) {
      if (lake.depth_at(point) > THING) points.push_back(point);
    }
  }
  if (const IsoV2PlateauTier* above = scenery.terrain->plateau.tier(lake.level + 1)) {
    for (const CliffSegment& segment : above->cliff_segments()) {
      walk(segment, RES, [&](Vec2 point) {
        if (lake.depth_at(point) > CLIFF) points.push_back(point);
      });
    }
  }
  return points;
}

}  // namespace

TextureRef islands(Scenery& scenery, const LakeField& lake) {
  const Pixels map = scenery.bakes.image({"islands", 2, List{key_of(lake.place), lake.level}}, [&] {
    const Cell size = size_of(lake.place, RES);
    const auto cores = seed_distances(island_cores(scenery.terrain->layout), lake.place, size, RES),
               lines = seed_distances(waterlines(scenery, lake), lake.place, size, RES);
    Pixels made(size.x, size.y);
    for (int y = 0, i = 0; y < size.y; ++y) {
      for (int x = 0; x < size.x; ++x, ++i) {
        const auto near = [i](const auto& all) {
          return byte(all[size_t(i)] / RES / ISLAND_RANGE);
        };
        made.set(x, y, {near(cores), near(lines), 0, 255});
      }
    }
    return made;
  });
  return Texture::from_data(map);
}

TextureRef plateau_map(const Scenery& scenery, const Rect& place) {
  const Pixels map = scenery.bakes.image({"plateau", 1, key_of(place)}, [&] {
    constexpr double NEAR = 1.5;  // cells from the line within which the exact outline counts
    constexpr int SOFT = 4;
    const IsoV2GridPlateau& plateau = scenery.terrain->plateau;
    const IsoV2PlateauTier* tier = plateau.tier(1);
    std::vector<Vec2> seeds;
    if (tier) {
      for (const CliffSegment& segment : tier->cliff_segments()) {
        walk(segment, 2 * RES, [&seeds](Vec2 point) { seeds.push_back(point); });
      }
    }
    const Cell size = size_of(place, RES);
    const std::vector<float> distances = seed_distances(seeds, place, size, RES);
    Pixels made(size.x, size.y);
    for (int y = 0, i = 0; y < size.y; ++y) {
      for (int x = 0; x < size.x; ++x, ++i) {
        const Vec2 point = place.position() + Cell{x, y}.centre() / RES;
        const double d = distances[size_t(i)] / RES;
        const bool inside =
            d < NEAR ? plateau.on_top(point) : tier && tier->high(tier->cell_at(point));
        const uint8_t grey = byte(0.5 + (inside ? d : -d) / (2 * PLATEAU_RANGE));
        made.set(x, y, {grey, grey, grey, 255});
      }
    }
    return made.scaled(std::max(1, size.x / SOFT), std::max(1, size.y / SOFT))
        .scaled(size.x, size.y, Scaling::CUBIC);
  });
  return Texture::from_data(map);
}

}  // namespace kelbrin::IsoV2Shore
