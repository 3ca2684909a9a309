#include "terrain/grid_plateau.h"

#include <algorithm>
#include <limits>
#include <ranges>

#include "terrain/grid_water.h"
#include "terrain/terrain.h"

namespace kelbrin::IsoV2GridPlateau {

namespace {

constexpr std::string_view LAYERS[LEVELS] = {"plateau", "plateau2", "plateau3"};

std::vector<IsoV2PlateauTier> all;

}  // namespace

GridLayer built_in() {
  return {{57, 53},
          {
              "....XXnnnnX....",
              "..XXXXnnnnXXX..",
              ".XXXXXXXXXXXXX.",
              ".XXXXXXXXXXXXX.",
              "XXXXXXXXXXXXXXX",
              "wwXXXXXXXXXXXXX",
              "wwXXXXXXXXXXXXX",
              "wwXXXXXXXXXXXee",
              "wwXXXXXXXXXXXee",
              "XXXXXXXXXXXXXee",
              ".XXXXXXXXXXXXee",
              ".XXXXXXXXXXXXXX",
              "..XXXXXssssXX..",
              "....XXXssssX...",
          }};
}

namespace {

void build(GridLayer first, std::vector<GridLayer> upper) {
  std::vector<IsoV2PlateauTier> made;
  made.emplace_back(1, std::move(first));
  for (GridLayer& layer : upper) made.emplace_back(int(made.size()) + 1, std::move(layer));
  all = std::move(made);
}

}  // namespace

void read_map() {
  std::vector<GridLayer> upper;
  for (int i = 1; i < LEVELS; ++i) {
    const GridLayer* layer = IsoV2MapData::grid(LAYERS[i]);
    if (!layer) break;
    upper.push_back(*layer);
  }
  const GridLayer* first = IsoV2MapData::grid(LAYERS[0]);
  build(first ? *first : all.empty() ? built_in() : all.front().layer(), std::move(upper));
  if (const GridLayer* ridge = IsoV2MapData::grid("ridge")) {
    all.emplace_back(int(all.size()) + 1, *ridge, true);
  }
}

void use(GridLayer first, std::vector<GridLayer> upper) {
  build(std::move(first), std::move(upper));
  IsoV2Terrain::changed();
}

const std::vector<IsoV2PlateauTier>& tiers() {
  if (all.empty()) read_map();
  return all;
}

const IsoV2PlateauTier* tier(int level) {
  return level < 1 || level > int(tiers().size()) ? nullptr : &all[size_t(level) - 1];
}

double max_height() {
  return HEIGHT * double(std::ranges::count(tiers(), false, &IsoV2PlateauTier::flat));
}

bool on_top(Vec2 point) {
  return std::ranges::any_of(tiers(), [point](const auto& tier) { return tier.on_top(point); });
}

bool on_ramp(Vec2 point) {
  return std::ranges::any_of(tiers(), [point](const auto& tier) { return tier.on_ramp(point); });
}

bool covers(Vec2 point) {
  return std::ranges::any_of(tiers(), [point](const auto& tier) { return tier.covers(point); });
}

double height(Vec2 point) {
  for (const IsoV2PlateauTier& tier : std::views::reverse(tiers())) {
    if (tier.covers(point)) return tier.height(point);
  }
  return 0;
}

double distance(Vec2 point) {
  double nearest = std::numeric_limits<double>::infinity();
  for (const IsoV2PlateauTier& tier : tiers()) {
    const double distance = tier.distance(point);
    if (std::abs(distance) < std::abs(nearest)) nearest = distance;
  }
  return nearest;
}

bool blocks(Vec2 point) {
  return std::ranges::any_of(tiers(), [point](const auto& tier) { return tier.blocks(point); });
}

bool wet(Vec2 origin) {
  for (int y = -1; y <= 2; ++y) {
    for (int x = -1; x <= 2; ++x) {
      const Vec2 centre = origin + Vec2{x + 0.5, y + 0.5};
      if (IsoV2GridWater::water_depth(centre) > -0.5) return true;
    }
  }
  return false;
}

}  // namespace kelbrin::IsoV2GridPlateau
