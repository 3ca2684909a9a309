#include "world/world_buildings.h"

#include "core/projection.h"
#include "engine/sprite.h"
#include "fields/building_art.h"
#include "fields/building_part.h"
#include "game/catalogue/buildings.h"

namespace kelbrin::WorldBuildings {

bool moves(std::string_view type) {
  return type == "derrick" || type == "radar";
}

PictureUse use_at(double scale) {
  return scale <= 0.5 ? PictureUse::SMALL : PictureUse::TAPPED;
}

void add(Element& group, std::string_view type, int tier, double scale, Vec2 place, Vec2 rise,
         bool own) {
  const BuildingArt::Body body = BuildingArt::body(type, tier, use_at(scale));
  if (!body.texture) return;
  const auto [width, height] = Buildings::size_of(type);
  Element* holder = group.add<Element>()->position(place)->scale(scale);
  const Vec2 corner = IsoV2Math::project(Vec2{-width / 2.0, -height / 2.0}) + rise / scale -
                      body.anchor * BuildingArt::SCALE;
  holder->add<Sprite>(body.texture)->centred(false)->position(corner)->scale(BuildingArt::SCALE);
  if (moves(type)) {
    for (const BuildingArt::Part* part : BuildingArt::parts(type, tier)) {
      holder->add<BuildingPart>(*part, corner);
    }
  }
  if (own) return;
  for (const BuildingArt::Part* flag : BuildingArt::foreign(type, tier)) {
    holder->add<BuildingPart>(*flag, corner);
  }
}

}  // namespace kelbrin::WorldBuildings
