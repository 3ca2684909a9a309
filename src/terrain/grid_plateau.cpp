#include "terrain/grid_plateau.h"

#include <algorithm>
#include <limits>
#include <ranges>

#include "terrain/plateau_art.h"

namespace kelbrin {

GridLayer IsoV2GridPlateau::built_in() {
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

IsoV2GridPlateau::IsoV2GridPlateau(const IsoV2MapData& map, const IsoV2GridWater& water,
                                   const IsoV2Cubes::Look& look)
    : art_(PlateauArtSet::packaged(look.on)), plain_(look.art_hidden()) {
  const auto add = [&](const GridLayer& layer, bool flat = false) {
    tiers_.emplace_back(int(tiers_.size()) + 1, layer, flat, map, water);
  };
  const GridLayer* first = map.grid("plateau");
  add(first ? *first : built_in());
  for (const std::string_view name : {"plateau2", "plateau3"}) {
    const GridLayer* upper = map.grid(name);
    if (!upper) break;
    add(*upper);
  }
  if (const GridLayer* ridge = map.grid("ridge")) add(*ridge, true);
}

double IsoV2GridPlateau::max_height() const {
  return PlateauCases::HEIGHT * double(std::ranges::count(tiers_, false, &IsoV2PlateauTier::flat));
}

bool IsoV2GridPlateau::on_top(Vec2 point) const {
  return std::ranges::any_of(tiers_, [point](const auto& tier) { return tier.on_top(point); });
}

bool IsoV2GridPlateau::on_ramp(Vec2 point) const {
  return std::ranges::any_of(tiers_, [point](const auto& tier) { return tier.on_ramp(point); });
}

bool IsoV2GridPlateau::covers(Vec2 point) const {
  return std::ranges::any_of(tiers_, [point](const auto& tier) { return tier.covers(point); });
}

double IsoV2GridPlateau::height(Vec2 point) const {
  for (const IsoV2PlateauTier& tier : std::views::reverse(tiers_)) {
    if (tier.covers(point)) return tier.height(point);
  }
  return 0;
}

double IsoV2GridPlateau::distance(Vec2 point) const {
  double nearest = std::numeric_limits<double>::infinity();
  for (const IsoV2PlateauTier& tier : tiers_) {
    const double distance = tier.distance(point);
    if (std::abs(distance) < std::abs(nearest)) nearest = distance;
  }
  return nearest;
}

bool IsoV2GridPlateau::blocks(Vec2 point) const {
  return std::ranges::any_of(tiers_, [point](const auto& tier) { return tier.blocks(point); });
}

}  // namespace kelbrin
