#include "base/ore_field.h"

#include <algorithm>

#include "core/projection.h"
#include "engine/animation.h"
#include "engine/sprite.h"
#include "fields/prop_art.h"
#include "terrain/views/objects_view.h"
#include "terrain/views/scenery.h"

namespace kelbrin {

namespace {

constexpr double DRILL_FPS = 12;
constexpr int MOST_FRAMES = 32;
constexpr double DRILL_CLEAR = 1.35, PICK_RADIUS = 1.4;  // cells
constexpr double REGROW = 40, FADE = 0.8;                // seconds

std::string drill_frame(int number) {
  return "drill_gold_f" + std::to_string(number);
}

}  // namespace

BaseFields::BaseFields(Scenery& scenery, Element& ground, Element& objects) : objects_(objects) {
  const IsoV2Terrain& terrain = *scenery.terrain;
  name("Fields");
  Element* layer = ground.add<Element>()->name("Ore")->depth_sorted(true);
  for (const Spot& spot : ore_spots(terrain)) {
    const IsoObject lump =
        IsoV2Objects::cell_object(terrain, "piece", spot.cell, spot.sprite, false);
    Sprite* sprite = layer->add(IsoV2ObjectsView::make_sprite(scenery, lump));
    sprite->position(sprite->position() + IsoV2Math::project(spot.shift));
    ore_.push_back({sprite, spot.cell.centre() + spot.shift});
  }
  for (int i = 0; i < MOST_FRAMES && IsoV2Art::has(drill_frame(i)); ++i) {
    frames_.push_back(IsoV2Art::texture(drill_frame(i)));
  }
  find_drill();
  for (const IsoObject& object : scenery.objects) {
    if (object.kind != "drill" || drill_) continue;
    drill_ = objects.add(IsoV2ObjectsView::make_sprite(scenery, object));
  }
  frame_steps(true);
}

void BaseFields::find_drill() {
  const auto found = std::ranges::find_if(objects_.children(), [](const Element* object) {
    return object->mark("iso_object").view() == "drill";
  });
  if (found != objects_.children().end()) drill_ = (*found)->as<Sprite>();
}

// Dense in the middle, thin towards the edge, and always the same.
std::vector<BaseFields::Spot> BaseFields::ore_spots(const IsoV2Terrain& terrain) {
  std::vector<Spot> spots;
  if (terrain.layout.ore().empty()) return spots;
  const Vec2 drill = terrain.layout.ore().front().centre;
  const Cell size = terrain.size();
  for (int y = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x) {
      const Cell cell{x, y};
      const double depth = -terrain.layout.ore_distance(cell.centre());
      if (depth < 0.1 || cell.centre().distance(drill) <= DRILL_CLEAR) continue;
      const int density = depth > 1.8 ? 3 : depth > 0.8 ? 2 : 1;
      const auto roll = [cell](int64_t salt) { return IsoV2Layout::hash01(cell, salt); };
      if (density == 1 && roll(7) < 0.3) continue;
      std::string sprite =
          "ore_" + std::to_string(density) + "_" + std::to_string(int(roll(8) * 4) % 4);
      if (!IsoV2Art::has(sprite)) continue;
      spots.push_back({cell, std::move(sprite), Vec2{roll(9) - 0.5, roll(10) - 0.5} * 0.3});
    }
  }
  return spots;
}

std::vector<std::string> BaseFields::texture_paths() {
  std::vector<std::string> paths;
  for (const char* group : {"ore", "drill"}) {
    for (const std::string_view name : IsoV2Art::names(group))
      paths.push_back(IsoV2Art::path(name));
  }
  return paths;
}

int BaseFields::collect(Vec2 point) {
  int taken = 0;
  for (Lump& lump : ore_) {
    if (lump.back >= 0 || lump.at.distance(point) > PICK_RADIUS) continue;
    lump.back = clock_ + REGROW;
    animate(lump.sprite).to(opacity_of(lump.sprite), 0, FADE);
    ++taken;
  }
  return taken;
}

void BaseFields::on_frame(double seconds) {
  clock_ += seconds;
  if (!drill_) find_drill();
  if (drill_ && !frames_.empty()) {
    drill_->texture(frames_[size_t(clock_ * DRILL_FPS) % frames_.size()]);
  }
  for (Lump& lump : ore_) {
    if (lump.back < 0 || lump.back > clock_) continue;
    lump.back = -1;
    animate(lump.sprite).to(opacity_of(lump.sprite), 1, FADE);
  }
}

}  // namespace kelbrin
