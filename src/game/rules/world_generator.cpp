#include "game/rules/world_generator.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "core/hashes.h"
#include "game/catalogue/resources.h"

namespace kelbrin::WorldGenerator {

namespace {

// The generals live on rings around the middle.
struct Ring {
  double radius;  // cells
  int bases;
};
constexpr Ring FLAT_RINGS[] = {{13, 4}, {22, 5}, {32, 6}, {43, 7}, {54, 8}};
// The outer ones suit a larger map: only what fits on this one stands.
constexpr Ring RELIEF_RINGS[] = {{13, 4},  {22, 5},   {31, 6},   {40, 6},   {52, 8},  {66, 10},
                                 {82, 12}, {100, 14}, {120, 16}, {142, 18}, {166, 20}};
struct Layout {
  std::span<const Ring> rings;
  double reach;  // levels grow over this distance from the middle
  // So many fields or camps are tried in every square of this side.
  int spread, tries;
};
constexpr Layout FLAT{FLAT_RINGS, 58, 12, 1}, RELIEF{RELIEF_RINGS, 170, 8, 2};
constexpr int BASE_ATTEMPTS = 10;
constexpr double FIELD_SHARE = 0.55;
constexpr int HOME_RADIUS = 7;
constexpr double HIGHEST = 1.5, HIGHEST_RIDGE = 1.2;  // levels

class Placer {
 public:
  Placer(const Layout& layout, const WorldRelief& relief)
      : layout_(layout), relief_(relief), taken_(WorldMap::SIZE * WorldMap::SIZE) {
    take(WorldMap::HOME, HOME_RADIUS);
  }

  bool place(WorldSite::Kind kind, Cell cell) {
    const int radius = WorldMap::radius(kind);
    const int least = radius + 2, most = WorldMap::SIZE - radius - 3;
    if (cell.x < least || cell.y < least || cell.x > most || cell.y > most) return false;
    if (!free(cell, radius) || !buildable(cell, radius)) return false;
    take(cell, radius);

    const auto number = static_cast<int64_t>(sites_.size());
    WorldSite site{"s" + std::to_string(number), cell, kind};
    set_content(site, number);
    sites_.push_back(std::move(site));
    return true;
  }

  std::vector<WorldSite> sites() && { return std::move(sites_); }

 private:
  bool free(Cell cell, int radius) const {
    for (int y = cell.y - radius; y <= cell.y + radius; ++y) {
      for (int x = cell.x - radius; x <= cell.x + radius; ++x) {
        if (taken_[y * WorldMap::SIZE + x]) return false;
      }
    }
    return true;
  }
  bool buildable(Cell cell, int radius) const {
    const Vec2 centre = cell.centre();
    return relief_.water(centre) <= -radius - 1.5 && relief_.road(centre) >= radius + 0.5 &&
           relief_.height(centre) <= HIGHEST && relief_.ridge(centre) <= HIGHEST_RIDGE;
  }
  void take(Cell cell, int radius) {
    for (int y = cell.y - radius; y <= cell.y + radius; ++y) {
      for (int x = cell.x - radius; x <= cell.x + radius; ++x)
        taken_[y * WorldMap::SIZE + x] = true;
    }
  }
  void set_content(WorldSite& site, int64_t number) const {
    const Cell away = site.cell - WorldMap::HOME;
    const double distance = std::hypot(away.x, away.y);
    const double tier = std::pow(std::clamp((distance - 8) / layout_.reach, 0.0, 1.0), 1.25);
    switch (site.kind) {
      case WorldSite::Kind::BASE:
        site.general = number;
        site.level =
            std::clamp<int64_t>(to_whole(3 + 25 * tier + 2 * world_unit(number, 3)), 3, 30);
        break;
      case WorldSite::Kind::FIELD:
        site.res = Res::MINED[world_hash(number, 5) % 3];
        site.level = std::clamp<int64_t>(
            1 + to_whole(std::max(0.0, 5.6 * tier + 1.2 * world_unit(number, 9) - 0.5)), 1, 6);
        break;
      case WorldSite::Kind::CAMP:
        site.level = std::clamp<int64_t>(
            1 + to_whole(std::max(0.0, 27 * tier + 3 * world_unit(number, 11) - 1.5)), 1, 30);
        break;
    }
  }

  const Layout& layout_;
  const WorldRelief& relief_;
  std::vector<bool> taken_;
  std::vector<WorldSite> sites_;
};

void place_bases(Placer& placer, const Layout& layout) {
  for (int ring = 0; ring < static_cast<int>(layout.rings.size()); ++ring) {
    const auto [radius, bases] = layout.rings[ring];
    for (int i = 0; i < bases; ++i) {
      for (int attempt = 0; attempt < BASE_ATTEMPTS; ++attempt) {
        const double angle = TAU * (i + 0.35 * ring + 0.13 * attempt) / bases +
                             0.4 * world_unit(31 * ring + i, attempt);
        const double distance = radius + 3 * (world_unit(i, 7 * ring + attempt) - 0.5);
        const Cell cell{
            WorldMap::HOME.x + static_cast<int>(std::round(std::cos(angle) * distance)),
            WorldMap::HOME.y + static_cast<int>(std::round(std::sin(angle) * distance))};
        if (placer.place(WorldSite::Kind::BASE, cell)) break;
      }
    }
  }
}

void place_fields_and_camps(Placer& placer, const Layout& layout) {
  const int spread = layout.spread, squares = WorldMap::SIZE / spread;
  const auto within = [spread](int square, int64_t hash) {
    return square * spread + 1 + static_cast<int>(hash % (spread - 2));
  };
  for (int gy = 0; gy < squares; ++gy) {
    for (int gx = 0; gx < squares; ++gx) {
      for (int k = 0; k < layout.tries; ++k) {
        const bool field = world_unit(7 * gx + k, 13 * gy) < FIELD_SHARE;
        placer.place(
            field ? WorldSite::Kind::FIELD : WorldSite::Kind::CAMP,
            {within(gx, world_hash(31 * gx + k, gy)), within(gy, world_hash(gx, 17 * gy + k))});
      }
    }
  }
}

}  // namespace

std::vector<WorldSite> place_sites(bool flat, const WorldRelief& relief) {
  const Layout& layout = flat ? FLAT : RELIEF;
  Placer placer(layout, relief);
  place_bases(placer, layout);
  place_fields_and_camps(placer, layout);
  return std::move(placer).sites();
}

}  // namespace kelbrin::WorldGenerator
