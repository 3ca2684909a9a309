#include "world/world_sites.h"

#include <algorithm>
#include <array>
#include <unordered_map>
#include <utility>

#include "core/projection.h"
#include "engine/sprite.h"
#include "engine/tree.h"
#include "fields/base_fx.h"
#include "fields/building_art.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/stats.h"
#include "game/rules/world_map.h"
#include "world/ground_point.h"
#include "world/world_art.h"
#include "world/world_buildings.h"
#include "world/world_cards.h"
#include "world/world_columns.h"
#include "world/world_look.h"
#include "world/world_plate.h"

namespace kelbrin {

namespace {

constexpr double BASES_FROM = 0.2, SITES_FROM = 0.42, GENERALS_FROM = 0.36;  // zooms of plates
constexpr double PLAYER_LIFT = 3.8;             // levels from the ground to a plate
constexpr int SITE_RANK = 5, GENERAL_RANK = 4;  // of plates, see `rank_of`
constexpr Color OWN_NAME{0.55f, 0.85f, 1}, PLAYER_NAME{0.6f, 1, 0.6f},
    GENERAL_NAME{1, 0.62f, 0.55f};
constexpr Color DESTROYED{0.45f, 0.42f, 0.4f};

constexpr double GENERALS_HQ = 0.62;
constexpr Vec2 SIDES[] = {{-1.7, -1.7}, {1.9, -1.4}, {-1.4, 1.9}};
struct SideBuilding {
  std::string_view type;
  double scale;
};
// What stands beside a general's headquarters, by his number.
constexpr SideBuilding BASE_LAYOUTS[][3] = {{{"power", 0.5}, {"tesla", 0.55}, {"tesla", 0.55}},
                                            {{"refinery", 0.4}, {"radar", 0.6}, {"tesla", 0.55}},
                                            {{"factory", 0.4}, {"tesla", 0.55}, {"barracks", 0.45}},
                                            {{"steel", 0.5}, {"power", 0.45}, {"tesla", 0.55}}};

constexpr double WIDEST = 260;  // field px that the largest base takes around its middle

// How far from the middle of what is seen a finger may miss it.
struct FingerReach {
  double lift;    // field px from the ground to that middle
  double around;  // view units
};
FingerReach finger_reach(std::string_view key) {
  constexpr double BASE = 0.8 * IsoV2Math::LEVEL_HEIGHT, SITE = 0.4 * IsoV2Math::LEVEL_HEIGHT;
  const WorldSite* site = WorldMap::site(key);
  if (!site) return {BASE, 112};
  return site->kind == WorldSite::Kind::BASE ? FingerReach{BASE, 91} : FingerReach{SITE, 70};
}

// Whose plate comes first, after the player's own.
int rank_of(const View<OtherPlayer>& player, bool ally) {
  if (ally) return 1;
  if (player.flag("bot")) return 4;
  return player.flag("online") ? 2 : 3;
}

constexpr std::string_view ORE[] = {"ore_a", "ore_b", "ore_c"};
constexpr Vec2 HEAPS[] = {{-0.9, -0.4}, {0.3, -1.0}, {0.8, 0.4}, {-0.3, 0.8}, {0.1, 0.0}};
constexpr double DERRICK_SCALE = 0.75;
constexpr int DERRICK_TIERS = 2;  // the largest never stands in the open
constexpr std::string_view CAMPS[] = {"camp_t0", "camp_t1", "camp_t2"};

}  // namespace

WorldSites::WorldSites(Element& plates) : plates_(plates) {
  depth_sorted(true);
  scenery_ = add<WorldScenery>();
  scenery_->name("Scenery");
  add_decor();
}

const WorldPlate* WorldSites::plate(std::string_view key) const {
  const auto found = things_.find(key);
  return found == things_.end() ? nullptr : found->second.plate;
}

// ── In step with the game ───────────────────────────────────────────────────────────────────────

void WorldSites::refresh(const GameCore& core, const ViewMap<OtherPlayer>& players) {
  const auto power = double(Stats::power(core));
  for (const WorldSite& site : WorldMap::sites()) refresh_site(core, site, power);

  const int64_t hq = BaseRules::level(core, "hq");
  refresh_base(WorldKeys::HOME, WorldRoutes::home_point(core), hq, true)
      .plate->setup(std::to_string(hq),
                    core.section<Profile>("profile").text("name", tr("General"_t)), OWN_NAME);

  const ViewMap<GuildMember> allies = AllianceRules::guild(core).map<GuildMember>("people");
  std::vector<std::string> gone;
  for (const auto& [key, thing] : things_) {
    if (WorldKeys::is_player(key) && !players.has(key.substr(WorldKeys::PLAYER.size()))) {
      gone.push_back(key);
    }
  }
  for (const std::string& key : gone) drop(key);
  for (const auto& [id, player] : players) {
    const int64_t level = std::max<int64_t>(player.whole("hq", 1), 1);
    std::string name = player.text("name", tr("Player"_t));
    if (player.flag("bot")) name += tr(" · bot"_t);
    if (!player.flag("online")) name += tr(" · offline"_t);
    Thing& base = refresh_base(std::string(WorldKeys::PLAYER).append(id),
                               WorldRoutes::player_point(player), level, false);
    base.plate->setup(std::to_string(level), std::move(name), PLAYER_NAME);
    base.rank = rank_of(player, allies.has(id));
  }
  show_homes();
  thin_plates();
}

void WorldSites::refresh_site(const GameCore& core, const WorldSite& site, double power) {
  if (WorldMap::hidden(core, site)) return drop(site.id);
  if (!has(site.id)) build_site(site);
  Thing& thing = things_.find(site.id)->second;
  if (site.kind == WorldSite::Kind::CAMP) {
    const bool destroyed = !MarchRules::camp_ready(core, site.id);
    thing.group->tint(destroyed ? DESTROYED : Color{});
    thing.plate->set_dim(destroyed);
  } else if (site.kind == WorldSite::Kind::FIELD) {
    thing.plate->set_dim(MarchRules::field_left(core, site.id) <= 0);
  } else {
    // Generals grow with the player.
    thing.plate->setup(std::to_string(site.level), WorldMap::site_name(&site, power).text(),
                       GENERAL_NAME);
  }
}

// A base of a player, built anew when it has moved or its buildings look different.
WorldSites::Thing& WorldSites::refresh_base(std::string_view key, Vec2 centre, int64_t level,
                                            bool own) {
  const int tier = Buildings::tier(std::max<int64_t>(level, 1));
  if (const auto found = things_.find(key); found != things_.end()) {
    Thing& thing = found->second;
    if (thing.tier == tier && thing.ground == IsoV2Math::project(centre)) return thing;
    drop(key);
  }
  Thing& thing = make(key, centre, plates_.add<WorldPlate>(BASES_FROM, 0), PLAYER_LIFT);
  thing.tier = tier;
  thing.others = !own;
  if (own) build_base(thing);
  return thing;
}

void WorldSites::build_base(Thing& base) {
  base.buildings = base.group->add<Element>()->depth_sorted(true);
  const Vec2 centre = IsoV2Math::unproject(base.ground);
  for (const auto& [type, scale, at] : WorldBuildings::PLAYERS_BASE) {
    add_building(*base.buildings, type, base.tier, scale, centre + at, !base.others);
  }
}

// One picture does for a base of another player. Where there is none, or not yet, its buildings
// stand there one by one.
void WorldSites::show_homes() {
  const auto is_others = [](const auto& entry) { return entry.second.others; };
  const bool painted = std::ranges::any_of(things_, is_others) && home_pictures_.ready();
  for (auto& [key, thing] : things_) {
    if (!thing.others) continue;
    if (painted && !thing.picture) {
      thing.picture = home_pictures_.add(*thing.group, thing.tier, thing.ground);
      homes_changed_ = true;
      if (thing.buildings) std::exchange(thing.buildings, nullptr)->free();
    }
    if (thing.picture) {
      thing.picture->set_near(level_ == WorldLevel::NEAR);
    } else if (!thing.buildings) {
      build_base(thing);
    }
  }
  hide_covered_homes();
}

void WorldSites::hide_covered_homes() {
  if (!std::exchange(homes_changed_, false)) return;
  std::vector<HomePicture*> homes;
  for (const auto& [key, thing] : things_) {
    if (thing.picture) homes.push_back(thing.picture);
  }
  const std::vector<Cell> hidden = HomePictures::hide_covered(homes);
  if (WorldMap::flat()) hidden_ground_ = hidden;
}

WorldSites::Thing& WorldSites::make(std::string_view key, Vec2 centre, WorldPlate* plate,
                                    double lift) {
  Thing& thing = things_[std::string(key)];
  thing = {.group = add<Element>()->name(key)->depth_sorted(true),
           .plate = plate,
           .ground = IsoV2Math::project(centre),
           .rise = on_ground(centre) - IsoV2Math::project(centre)};
  if (plate) {
    plate->position(on_ground(centre, lift));
    plate->set_zoom(zoom_);
  }
  seen_ = {};  // whether it is in view is looked up again
  return thing;
}

void WorldSites::drop(std::string_view key) {
  const auto found = things_.find(key);
  if (found == things_.end()) return;
  found->second.group->free();
  if (found->second.plate) found->second.plate->free();
  homes_changed_ |= found->second.picture != nullptr;
  things_.erase(found);
}

// ── What it looks like ──────────────────────────────────────────────────────────────────────────

void WorldSites::build_site(const WorldSite& site) {
  const Vec2 centre = site.cell.centre();
  const int64_t level = site.level;
  const std::string level_text = std::to_string(level);
  const auto start = [&](double lift, double show_from, double name_from) -> Thing& {
    Thing& thing = make(site.id, centre, plates_.add<WorldPlate>(show_from, name_from), lift);
    thing.rank = site.kind == WorldSite::Kind::BASE ? GENERAL_RANK : SITE_RANK;
    return thing;
  };
  switch (site.kind) {
    case WorldSite::Kind::FIELD: {
      Thing& thing = start(1.2, SITES_FROM, WorldPlate::NEVER);
      thing.plate->setup(level_text, {}, UiKit::TEXT, Texture::load(Res::icon(site.res)));
      if (site.res == Res::GOLD) {
        const size_t heaps = std::min(std::size(HEAPS), size_t(2 + level / 2));
        for (size_t i = 0; i < heaps; ++i) {
          add_prop(*thing.group, ORE[i % std::size(ORE)], centre + HEAPS[i]);
        }
      } else if (site.res == Res::OIL) {
        add_building(*thing.group, "derrick", level < 3 ? 0 : DERRICK_TIERS - 1, DERRICK_SCALE,
                     centre, true);
      } else {
        add_prop(*thing.group, level < 4 ? "scrap_t0" : "scrap_t1", centre);
      }
      break;
    }
    case WorldSite::Kind::CAMP: {
      Thing& thing = start(1.6 + 0.4 * double(level / 10), SITES_FROM, WorldPlate::NEVER);
      thing.plate->setup(level_text);
      add_prop(*thing.group, CAMPS[size_t(Buildings::tier(level))], centre);
      break;
    }
    case WorldSite::Kind::BASE: {
      Thing& thing = start(3.2, BASES_FROM, GENERALS_FROM);
      const int tier = Buildings::tier(level);
      const auto& sides = BASE_LAYOUTS[modulo(site.general, std::size(BASE_LAYOUTS))];
      add_building(*thing.group, "hq", tier, GENERALS_HQ, centre, false);
      for (size_t i = 0; i < std::size(sides); ++i) {
        add_building(*thing.group, sides[i].type, tier, sides[i].scale, centre + SIDES[i], false);
      }
      break;
    }
  }
}

void WorldSites::add_decor() {
  int number = 0;
  for (const WorldDecor& decor : WorldLook::now().decor()) {
    if (scenery_->add(decor)) continue;
    const bool ruin = decor.kind == WorldDecor::Kind::RUIN;
    Thing& thing = make("decor" + std::to_string(number++), decor.point, nullptr, 0);
    add_prop(*thing.group, !ruin ? "wreck" : decor.variant == 0 ? "ruin_a" : "ruin_b", decor.point);
  }
}

void WorldSites::clear_ground(const std::vector<Cell>& homes) {
  constexpr double REACH = 4.5;  // cells from a base's middle to a side of its ground
  std::vector<std::string> gone;
  for (const auto& [key, thing] : things_) {
    if (thing.plate) continue;
    const Vec2 ruin = IsoV2Math::unproject(thing.ground);
    const bool covered = std::ranges::any_of(homes, [&](Cell home) {
      const Vec2 away = ruin - home.centre();
      return std::max(std::abs(away.x), std::abs(away.y)) < REACH;
    });
    if (covered) gone.push_back(key);
  }
  for (const std::string& key : gone) drop(key);
  scenery_->clear_ground(homes);
  seen_ = {};  // what is shown is chosen again
}

// A picture hangs on the ground, but is sorted by its place on the map.
void WorldSites::add_prop(Element& group, std::string_view name, Vec2 centre) {
  const WorldArt::Frame* frame = WorldArt::frame(name);
  if (!frame) return;
  const Vec2 half = Vec2{double(frame->footprint.x), double(frame->footprint.y)} / 2;
  const Vec2 place = IsoV2Math::project(centre), rise = on_ground(centre) - place;
  const Vec2 corner = IsoV2Math::project(-half) + rise - frame->anchor;
  Sprite* picture = group.add<Sprite>(Texture::load(frame->path));
  picture->centred(false)->offset(corner)->position(place);
  for (const WorldArt::Emitter& emitter : frame->emitters) {
    if (auto effect = BaseFx::make(emitter.kind, corner + emitter.at)) {
      effect->visible(level_ == WorldLevel::NEAR);
      effects_.push_back(picture->add(std::move(effect)));
    }
  }
}

void WorldSites::add_building(Element& group, std::string_view type, int tier, double scale,
                              Vec2 centre, bool own) {
  const Vec2 place = IsoV2Math::project(centre);
  WorldBuildings::add(group, type, tier, scale, place, on_ground(centre) - place, own);
}

// ── What is seen ────────────────────────────────────────────────────────────────────────────────

void WorldSites::set_level(WorldLevel level) {
  level_ = level;
  seen_ = {};  // less is shown from further away
  visible(level != WorldLevel::FAR);
  plates_.visible(level != WorldLevel::FAR);
  std::erase_if(effects_, [](const Weak<Element>& effect) { return !effect; });
  for (const Weak<Element>& effect : effects_) effect->visible(level == WorldLevel::NEAR);
  show_homes();
}

void WorldSites::set_zoom(double zoom) {
  zoom_ = zoom;
  for (const auto& [key, thing] : things_) {
    if (thing.plate) thing.plate->set_zoom(zoom);
  }
  thin_plates();
}

// Plates that cover each other tell nothing. Whoever matters less to the player makes room: first
// his name goes, then all of the plate.
void WorldSites::thin_plates() {
  if (zoom_ < BASES_FROM) return;  // none shows
  std::vector<const Thing*> things;
  for (const auto& [key, thing] : things_) {
    if (thing.plate) things.push_back(&thing);
  }
  std::ranges::stable_sort(things, {}, &Thing::rank);
  // Plates by the squares of the view in which they lie, so that each meets only its neighbours.
  constexpr double SQUARE = 512;  // view units, more than any plate takes
  std::unordered_map<uint64_t, std::vector<Rect>> taken;
  const auto square = [](Vec2 at) {
    const Cell cell = Cell::of(at / SQUARE);
    return uint64_t(uint32_t(cell.x)) << 32 | uint32_t(cell.y);
  };
  const auto is_free = [&](const Rect& room) {
    for (const Vec2 step :
         {Vec2{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {0, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}) {
      const auto near = taken.find(square(room.position() + step * SQUARE));
      if (near == taken.end()) continue;
      const auto meets = [&room](const Rect& other) { return other.overlaps(room); };
      if (std::ranges::any_of(near->second, meets)) return false;
    }
    return true;
  };
  for (const Thing* thing : things) {
    using Part = WorldPlate::Part;
    Part shown = Part::NONE;
    for (const Part part : {Part::ALL, Part::LEVEL}) {
      const Rect room = thing->plate->room(part).moved(thing->plate->position() * zoom_);
      if (!is_free(room)) continue;
      taken[square(room.position())].push_back(room);
      shown = part;
      break;
    }
    thing->plate->show(shown);
  }
}

void WorldSites::show_only(const Rect& seen) {
  if (seen == seen_) return;
  seen_ = seen;
  const Rect near = seen.grown(WIDEST);
  for (const auto& [key, thing] : things_) {
    thing.group->visible(near.contains(thing.ground + thing.rise));
  }
  scenery_->show_only(seen, level_);
}

// ── Taps ────────────────────────────────────────────────────────────────────────────────────────

double WorldSites::mark_reach(std::string_view key) {
  constexpr double PLAYERS_BASE = 3.8, BEYOND = 0.3;
  const WorldSite* site = WorldMap::site(key);
  return site ? WorldMap::radius(site->kind) + BEYOND : PLAYERS_BASE;
}

std::string WorldSites::plate_at(Vec2 point) const {
  const WorldPlate* front = nullptr;
  std::string found;
  for (const auto& [key, thing] : things_) {
    const WorldPlate* plate = thing.plate;
    if (!plate || !plate->visible()) continue;
    const Vec2 foot = plate->position();
    if (!plate->room(plate->shown()).contains((point - foot) * zoom_)) continue;
    if (front && foot.y <= front->position().y) continue;
    front = plate;
    found = key;
  }
  return found;
}

std::string WorldSites::thing_at(Vec2 point) const {
  const std::vector<Vec2> grounds = grounds_under(point);
  const auto covers = [&](const std::string& key, const Thing& thing) {
    const double side = 2 * mark_reach(key);
    const Rect marked = Rect::around(IsoV2Math::unproject(thing.ground), {side, side});
    // The mark is painted over the hills before it.
    return std::ranges::any_of(grounds, [&](Vec2 at) { return marked.contains(at); }) ||
           (thing.picture && thing.picture->covers(point)) || sprites_cover(*thing.group, point);
  };
  const Thing* front = nullptr;
  double least = 0;
  std::string found, nearest;
  for (const auto& [key, thing] : things_) {
    if (!thing.plate) continue;
    const Vec2 foot = thing.ground + thing.rise;
    if (Rect::around(foot, Vec2{2, 2} * WIDEST).contains(point) &&
        (!front || thing.ground.y > front->ground.y) && covers(key, thing)) {
      front = &thing;
      found = key;
    }
    const FingerReach reach = finger_reach(key);
    const double away = (foot - Vec2{0, reach.lift}).distance(point) * zoom_;
    if (away > reach.around || (!nearest.empty() && away >= least)) continue;
    nearest = key;
    least = away;
  }
  return front ? found : nearest;
}

Resources WorldSites::resources() {
  Resources files;
  for (const auto& [name, frame] : WorldArt::manifest()) {
    files.emplace_back(frame.path, PictureUse::TAPPED);
  }
  const auto add = [&files](std::string_view type, double scale,
                            int tiers = int(Buildings::TIER_FROM.size())) {
    for (int tier = 0; tier < tiers; ++tier) {
      const std::vector<std::string> pictures = BuildingArt::files(type, tier);
      // The building comes first, then what moves on it.
      const size_t count =
          WorldBuildings::moves(type) ? pictures.size() : std::min<size_t>(pictures.size(), 1);
      for (size_t i = 0; i < count; ++i) {
        files.emplace_back(pictures[i],
                           i == 0 ? WorldBuildings::use_at(scale) : PictureUse::SCALED);
      }
      for (const BuildingArt::Part* flag : BuildingArt::foreign(type, tier)) {
        files.emplace_back(std::string(BuildingArt::DIR) + flag->file);
      }
    }
  };
  add("derrick", DERRICK_SCALE, DERRICK_TIERS);
  for (const auto& piece : WorldBuildings::PLAYERS_BASE) add(piece.type, piece.scale);
  for (const auto& layout : BASE_LAYOUTS) {
    for (const SideBuilding& building : layout) add(building.type, building.scale);
  }
  for (std::string_view resource : Res::MINED) files.emplace_back(Res::icon(resource));
  std::ranges::sort(files);
  files.erase(std::unique(files.begin(), files.end()), files.end());
  return files;
}

}  // namespace kelbrin
