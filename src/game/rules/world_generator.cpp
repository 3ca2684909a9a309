#include "game/rules/world_generator.h"

#include <algorithm>
#include <cmath>

#include "core/hashes.h"
#include "game/catalogue/resources.h"

namespace kelbrin::WorldGenerator {

namespace {

// The generals live on rings around the middle.
struct Ring {
  double radius;  // cells
  int bases;
};
constexpr Ring RINGS[] = {{13, 4}, {22, 5}, {32, 6}, {43, 7}, {54, 8}};
constexpr int BASE_ATTEMPTS = 10;
// One field or camp is tried in every square of this side.
constexpr int SPREAD = 12;
constexpr double FIELD_SHARE = 0.55;
// Levels grow over this distance from the middle.
constexpr double REACH = 58;
constexpr int HOME_RADIUS = 7;

class Placer {
 public:
  Placer() : taken_(WorldMap::SIZE * WorldMap::SIZE) { take(WorldMap::HOME, HOME_RADIUS); }

  bool place(WorldSite::Kind kind, Cell cell) {
    const int radius = WorldMap::radius(kind);
    const int least = radius + 2, most = WorldMap::SIZE - radius - 3;
    if (cell.x < least || cell.y < least || cell.x > most || cell.y > most) return false;
    if (!free(cell, radius)) return false;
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
  void take(Cell cell, int radius) {
    for (int y = cell.y - radius; y <= cell.y + radius; ++y) {
      for (int x = cell.x - radius; x <= cell.x + radius; ++x)
        taken_[y * WorldMap::SIZE + x] = true;
    }
  }
  static void set_content(WorldSite& site, int64_t number) {
    const Cell away = site.cell - WorldMap::HOME;
    const double distance = std::hypot(away.x, away.y);
    const double tier = std::pow(std::clamp((distance - 8) / REACH, 0.0, 1.0), 1.25);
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

  std::vector<bool> taken_;
  std::vector<WorldSite> sites_;
};

void place_bases(Placer& placer) {
  for (int ring = 0; ring < static_cast<int>(std::size(RINGS)); ++ring) {
    const auto [radius, bases] = RINGS[ring];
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

void place_fields_and_camps(Placer& placer) {
  for (int gy = 0; gy < WorldMap::SIZE / SPREAD; ++gy) {
    for (int gx = 0; gx < WorldMap::SIZE / SPREAD; ++gx) {
      const Cell cell{gx * SPREAD + 1 + static_cast<int>(world_hash(31 * gx, gy) % (SPREAD - 2)),
                      gy * SPREAD + 1 + static_cast<int>(world_hash(gx, 17 * gy) % (SPREAD - 2))};
      const bool field = world_unit(7 * gx, 13 * gy) < FIELD_SHARE;
      placer.place(field ? WorldSite::Kind::FIELD : WorldSite::Kind::CAMP, cell);
    }
  }
}

}  // namespace

std::vector<WorldSite> place_sites() {
  Placer placer;
  place_bases(placer);
  place_fields_and_camps(placer);
  return std::move(placer).sites();
}

}  // namespace kelbrin::WorldGenerator
