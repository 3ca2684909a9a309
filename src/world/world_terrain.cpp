#include "world/world_terrain.h"

#include <algorithm>
#include <cmath>

#include "core/hashes.h"
#include "game/rules/world_map.h"
#include "world/baked_pictures.h"

namespace kelbrin::WorldTerrain {

namespace {

constexpr int SIZE = WorldMap::SIZE, CORNERS = SIZE + 1;
constexpr double EDGE_RANGE = 3;  // half the width of a zone's soft edge, in cells
constexpr double PAD_BASE = 2.3, PAD_HOME = 3.3;

uint8_t zone(double distance) {
  return uint8_t(std::lround(clamp01((EDGE_RANGE - distance) / (2 * EDGE_RANGE)) * 255));
}

// Distances from every corner of a cell to the nearest edge of one kind of ground, negative inside.
class Zones {
 public:
  double at(int x, int y) const { return distances_[size_t(y) * CORNERS + x]; }

  // A disc with an uneven edge.
  void add_disc(Vec2 centre, double radius, double wobble) {
    const double phase = 1.3 * centre.x + 2.1 * centre.y;
    visit(centre, radius + wobble, [&](Vec2 from_centre) {
      const double angle = std::atan2(from_centre.y, from_centre.x);
      const double edge =
          radius + wobble * (0.6 * std::sin(3 * angle + phase) + 0.4 * std::sin(5 * angle - phase));
      return from_centre.length() - edge;
    });
  }
  void add_square(Vec2 centre, double half) {
    visit(centre, half, [half](Vec2 from_centre) {
      const Vec2 past{std::abs(from_centre.x) - half, std::abs(from_centre.y) - half};
      return Vec2{std::max(past.x, 0.0), std::max(past.y, 0.0)}.length() +
             std::min(std::max(past.x, past.y), 0.0);
    });
  }

 private:
  // Only corners near enough to be touched.
  template <class Distance>
  void visit(Vec2 centre, double reach, Distance distance) {
    const double far = reach + EDGE_RANGE;
    const auto limit = [](double place) { return int(std::clamp(place, 0.0, double(SIZE))); };
    for (int y = limit(std::floor(centre.y - far)); y <= limit(std::ceil(centre.y + far)); ++y) {
      for (int x = limit(std::floor(centre.x - far)); x <= limit(std::ceil(centre.x + far)); ++x) {
        double& here = distances_[size_t(y) * CORNERS + x];
        here = std::min(here, distance(Vec2{double(x), double(y)} - centre));
      }
    }
  }
  std::vector<double> distances_ = std::vector<double>(size_t(CORNERS) * CORNERS, EDGE_RANGE);
};

struct Grounds {
  Zones dirt, ore, oil, pad;
};

Grounds lay_grounds() {
  Grounds grounds;
  for (const WorldSite& site : WorldMap::sites()) {
    const Vec2 centre = site.cell.centre();
    switch (site.kind) {
      case WorldSite::Kind::FIELD:
        if (site.res == "gold") {
          grounds.ore.add_disc(centre, 1.9, 0.25);
        } else if (site.res == "oil") {
          grounds.oil.add_disc(centre, 1.5, 0.2);
        } else {
          grounds.dirt.add_disc(centre, 1.7, 0.3);
        }
        break;
      case WorldSite::Kind::CAMP:
        grounds.dirt.add_disc(centre, 1.9 + 0.25 * double(std::min<int64_t>(2, site.level / 10)),
                              0.3);
        break;
      case WorldSite::Kind::BASE:
        grounds.pad.add_square(centre, PAD_BASE);
        break;
    }
  }
  grounds.pad.add_square(WorldMap::HOME.centre(), PAD_HOME);
  return grounds;
}

const Grounds& grounds() {
  static PerWorld<Grounds> laid;
  return laid.get(lay_grounds);
}

class Noise {
 public:
  // Four values from 0 to 1, with spots of so many cells: as a shader reads the repeating picture.
  Color at(Vec2 point, double cells) const {
    const Vec2 place = point * (picture_.width() / (16 * cells)) - Vec2{0.5, 0.5};
    const double left = std::floor(place.x), top = std::floor(place.y);
    const auto across = float(place.x - left), down = float(place.y - top);
    const auto texel = [&](double x, double y) {
      return picture_.color(int(modulo(int64_t(x), picture_.width())),
                            int(modulo(int64_t(y), picture_.height())));
    };
    return texel(left, top)
        .mix(texel(left + 1, top), across)
        .mix(texel(left, top + 1).mix(texel(left + 1, top + 1), across), down);
  }

 private:
  Pixels picture_ = Pixels::load(NOISE).value_or(Pixels(1, 1));
};

// Writes the texels at the corners of these cells.
void write_site_map(Pixels& map, const Grounds& grounds, const CellRect& cells) {
  static const Noise noise;
  const CellRect corners = cells.grown(1).clipped({0, 0, CORNERS, CORNERS});
  corners.each([&](Cell at) {
    const double ore = grounds.ore.at(at.x, at.y), oil = grounds.oil.at(at.x, at.y),
                 pad = grounds.pad.at(at.x, at.y);
    // Paving lies in an uneven apron of earth.
    const double apron = 0.4 + 0.55 * noise.at({double(at.x), double(at.y)}, 1.7).g;
    const double earth =
        std::min({grounds.dirt.at(at.x, at.y), ore - 0.1, oil - 0.25, pad - apron});
    map.set(at.x, at.y, {zone(ore), zone(oil), zone(pad), zone(earth)});
  });
}

bool is_covered(const Pixels& map, Cell cell) {
  static const uint8_t LEAST = zone(0.8);  // worn earth with its ragged rim ends there
  const auto reached = [&](int right, int down) {
    return map.at(cell.x + right, cell.y + down).a > LEAST;
  };
  return reached(0, 0) || reached(1, 0) || reached(0, 1) || reached(1, 1);
}

// All of it lies well within paving or worn earth.
bool is_solid(const Pixels& map, Cell cell) {
  static const uint8_t PAVED = zone(-0.05), WORN = zone(-0.5);  // behind its ragged rim
  const std::array corners{map.at(cell.x, cell.y), map.at(cell.x + 1, cell.y),
                           map.at(cell.x, cell.y + 1), map.at(cell.x + 1, cell.y + 1)};
  return std::ranges::all_of(corners, [](Texel at) { return at.b > PAVED; }) ||
         std::ranges::all_of(corners, [](Texel at) { return at.a > WORN; });
}

// Broad patches of uneven outline.
Pixels make_meadow_map() {
  constexpr int STEPS = 2;  // texels a cell
  const Noise noise;
  Pixels map(SIZE * STEPS, SIZE * STEPS);
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      const Vec2 point = Vec2{x + 0.5, y + 0.5} / STEPS;
      const Color bend = noise.at(point, 3.7);
      const Vec2 bent = point + Vec2{bend.r, bend.g} * 3;
      const Color large = noise.at(bent, 12), small = noise.at(bent, 5);
      map.set_color(x, y,
                    {0.7f * large.r + 0.3f * small.r,
                     0.6f * float(meadow(point)) + 0.75f * large.g + 0.25f * small.g,
                     noise.at(point, 5.3).b});
    }
  }
  return map;
}

}  // namespace

SiteGround site_ground(const std::vector<Cell>& homes) {
  static constexpr CellRect MAP{0, 0, SIZE, SIZE};
  static PerWorld<Pixels> unsettled;
  Pixels map = unsettled.get([] {
    Pixels all(CORNERS, CORNERS);
    write_site_map(all, grounds(), MAP);
    return all;
  });
  if (!homes.empty()) {
    Grounds settled = grounds();
    for (const Cell home : homes) settled.pad.add_square(home.centre(), PAD_BASE);
    constexpr int REACH = int(PAD_BASE + EDGE_RANGE) + 1, AROUND = 2 * REACH + 1;
    if (homes.size() * AROUND * AROUND > SIZE * SIZE) {
      write_site_map(map, settled, MAP);  // many homes lie close together
    } else {
      for (const Cell home : homes)
        write_site_map(map, settled, CellRect{home.x, home.y, 1, 1}.grown(REACH));
    }
  }
  SiteGround ground{Texture::from_data(map), {}};
  MAP.each([&](Cell cell) {
    if (is_covered(map, cell)) ground.cells.push_back(cell);
    if (is_solid(map, cell)) ground.solid.push_back(cell);
  });
  return ground;
}

Pixels meadow_picture() {
  return baked_picture(MEADOW, make_meadow_map);
}

const TextureRef& meadow_map() {
  static PerWorld<TextureRef> made;
  return made.get([] { return Texture::from_data(meadow_picture()); });
}

Pixels overview() {
  constexpr Color GRASS{0.36f, 0.52f, 0.22f}, DRY{0.6f, 0.58f, 0.3f}, DIRT{0.55f, 0.44f, 0.3f},
      PAVING{0.62f, 0.62f, 0.6f}, GOLD{0.85f, 0.68f, 0.22f}, OIL{0.12f, 0.11f, 0.1f};
  constexpr double MOST_ORE = 0.8;
  Pixels picture(SIZE, SIZE);
  for (int y = 0; y < SIZE; ++y) {
    for (int x = 0; x < SIZE; ++x) {
      // Full from 1.5 cells inside.
      const auto amount = [x, y](const Zones& zones) { return clamp01(-zones.at(x, y) / 1.5); };
      picture.set_color(x, y,
                        GRASS.mix(DRY, float(meadow(Cell{x, y}.centre())))
                            .mix(DIRT, float(amount(grounds().dirt)))
                            .mix(PAVING, float(amount(grounds().pad)))
                            .mix(GOLD, float(std::min(amount(grounds().ore), MOST_ORE)))
                            .mix(OIL, float(std::min(amount(grounds().oil), MOST_ORE))));
    }
  }
  return picture;
}

double meadow(Vec2 point) {
  const double value = 0.5 +
                       0.3 * std::sin(0.037 * point.x + 0.9) * std::sin(0.043 * point.y + 2.3) +
                       0.2 * std::sin(0.029 * (point.x - point.y) + 1.4);
  return clamp01((value - 0.6) * 3);
}

}  // namespace kelbrin::WorldTerrain
