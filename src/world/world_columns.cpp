#include "world/world_columns.h"

#include <algorithm>

#include "game/catalogue/march_skins.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/war_rules.h"
#include "game/rules/world_map.h"
#include "online/other_players.h"

namespace kelbrin::WorldRoutes {

namespace {

constexpr Vec2 MUSTER{-7, 5};           // from home to where rallies gather, in cells
constexpr int64_t POWER_PER_UNIT = 60;  // of a rally, whose troops nobody counts

double share(double now, double depart, double arrive) {
  return clamp01((now - depart) / std::max(arrive - depart, 1.0));
}

// When a squad on its way home turned round. A recalled one drives home for as long as it was out,
// but never longer than the whole way takes, which all others need.
double turned_at(double depart, double arrive, double travel, double back) {
  const double recalled = (depart + back) / 2;
  return recalled < arrive && recalled - depart < travel ? recalled : back - travel;
}

// A squad of the player or of somebody else; `clock` turns its times into game time.
template <class Clock>
RouteColumn squad(const View<March>& march, Vec2 base, Vec2 site, double now, Clock clock) {
  const MarchPhase phase = MarchRules::phase(march);
  const double depart = clock(march.num("depart")), arrive = clock(march.num("arrive"));
  if (phase == "back") {
    const double travel = std::max(march.num("travel", 1), 1.0), home = clock(march.num("back"));
    const double turned = turned_at(depart, arrive, travel, home);
    const Vec2 from = base.lerp(site, share(turned, depart, arrive));
    // Until then it stays where it has fought.
    return {.from = from,
            .to = base,
            .at = from.lerp(base, share(now, turned, home)),
            .moving = now >= turned};
  }
  const bool going = phase == "go";
  return {.from = base,
          .to = site,
          .at = going ? base.lerp(site, share(now, depart, arrive)) : site,
          .moving = going,
          .parked = parked(march)};
}

void add_own(const GameCore& core, std::vector<RouteColumn>& columns) {
  for (const View<March> march : MarchRules::marches(core)) {
    RouteColumn column = squad(march, home_point(core), site_point(core, march.view("site")),
                               core.now(), [](double time) { return time; });
    column.color = march_color(march);
    column.skin = MarchSkins::player(core);
    column.units = ArmyRules::size_of(march.dict("troops"));
    column.march = march;
    columns.push_back(std::move(column));
  }
}

void add_raids(const GameCore& core, std::vector<RouteColumn>& columns) {
  for (const View<Raid> raid : WarRules::attacks(core)) {
    const Vec2 from = site_point(core, raid.view("site")), to = home_point(core);
    columns.push_back(
        {.from = from,
         .to = to,
         .at = from.lerp(to, share(core.now(), raid.num("depart"), raid.num("arrive"))),
         .moving = true,
         .color = ENEMY,
         .skin = MarchSkins::RAIDER,
         .units = ArmyRules::size_of(raid.dict("troops"))});
  }
}

void add_others(const GameCore& core, const OtherPlayers& others,
                std::vector<RouteColumn>& columns) {
  for (const auto& [id, marches] : others.marches) {
    const View<OtherPlayer> owner = others.players[id];
    if (owner.empty()) continue;
    for (const View<March> march : Views<March>(marches)) {
      RouteColumn column =
          squad(march, player_point(owner), site_point(core, march.view("site")), core.now(),
                [&others](double time) { return others.game_time(time); });
      column.color = ALLY;
      column.skin = MarchSkins::ALLIANCE;
      column.units = march.whole("units");
      columns.push_back(std::move(column));
    }
  }
}

void add_rallies(const GameCore& core, std::vector<RouteColumn>& columns) {
  if (!AllianceRules::joined(core)) return;
  for (const View<Rally> rally : RallyRules::list(core)) {
    if (RallyRules::gathering(core, rally) || RallyRules::joined(core, rally)) continue;
    const Vec2 from = home_point(core) + MUSTER, to = site_point(core, rally.view("site"));
    columns.push_back(
        {.from = from,
         .to = to,
         .at = from.lerp(to, share(core.now(), rally.num("launch"), rally.num("arrive"))),
         .moving = true,
         .color = ALLY,
         .skin = MarchSkins::ALLIANCE,
         .units = rally.whole("power") / POWER_PER_UNIT});
  }
}

}  // namespace

Vec2 home_point(const GameCore& core) {
  return core.home_cell.centre();
}

Vec2 site_point(const GameCore& core, std::string_view site) {
  const WorldSite* found = WorldMap::site(site);
  return found ? found->cell.centre() : home_point(core);
}

Vec2 player_point(const View<OtherPlayer>& player) {
  const Views<> cell = player.list("cell");
  return Cell::of({cell[0].num(), cell[1].num()}).centre();
}

Vec2 march_point(const GameCore& core, const View<March>& march) {
  return squad(march, home_point(core), site_point(core, march.view("site")), core.now(),
               [](double time) { return time; })
      .at;
}

Color march_color(const View<March>& march) {
  if (MarchRules::phase(march) == "back") return BACK;
  return MarchRules::kind(march) == "field" ? GATHER : ATTACK;
}

double march_left(const GameCore& core, const View<March>& march) {
  const MarchPhase phase = MarchRules::phase(march);
  const double end = phase == "go"     ? march.num("arrive")
                     : phase == "work" ? march.num("work_end")
                                       : march.num("back");
  return end - core.now();
}

bool parked(const View<March>& march) {
  return MarchRules::phase(march) == "work" && MarchRules::kind(march) == "field";
}

std::vector<RouteColumn> columns(const GameCore& core, const OtherPlayers& others) {
  std::vector<RouteColumn> columns;
  add_own(core, columns);
  add_raids(core, columns);
  add_others(core, others, columns);
  add_rallies(core, columns);
  return columns;
}

std::vector<Vec2> convoy_points(const RouteColumn& column) {
  const MarchSkin& skin = MarchSkins::of(column.skin);
  const Vec2 way = column.from == column.to ? Vec2{1, 0} : (column.to - column.from).normalized();
  const double room = column.at.distance(column.from);
  std::vector<Vec2> points(size_t(MarchSkins::vehicles(column.skin, column.units)));
  for (size_t i = 0; i < points.size(); ++i) {
    points[i] = column.at - way * std::min(double(skin.spacing) * double(i), room);
  }
  return points;
}

std::vector<Vec2> shields(const GameCore& core) {
  std::vector<Vec2> centres;
  for (const auto& [id, value] : core.section<World>("world").dict("bases")) {
    const WorldSite* site = WorldMap::site(id);
    if (site && MarchRules::shield_left(core, id) > 0 && !WorldMap::hidden(core, *site)) {
      centres.push_back(site->cell.centre());
    }
  }
  return centres;
}

}  // namespace kelbrin::WorldRoutes
