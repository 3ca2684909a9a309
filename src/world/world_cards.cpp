#include "world/world_cards.h"

#include <algorithm>

#include "core/format.h"
#include "core/text.h"
#include "game/catalogue/bots.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/bonus.h"
#include "game/rules/march_rules.h"
#include "game/rules/stats.h"
#include "game/rules/world_map.h"
#include "game/time_text.h"
#include "kit/ui_items.h"
#include "online/net.h"
#include "world/ground_point.h"
#include "world/world_columns.h"

namespace kelbrin::WorldCards {

namespace {

using UiKit::DIM, UiKit::GOLD, UiKit::LACK, UiKit::OK, UiKit::TEXT;
constexpr Color SHIELDED{0.55f, 0.8f, 1};
constexpr double BASE_LIFT = 4.2;  // levels from the middle of a player's base to its card

CardContent home(const GameCore& core) {
  const int64_t marching = int64_t(MarchRules::marches(core).size());
  return {
      .title = I18n::fmt("Your base · HQ %d"_t, {BaseRules::level(core, "hq")}),
      .lines = {{I18n::fmt("Power: %s"_t, {Stats::power(core)}), GOLD},
                {I18n::fmt("Squads marching: %d of %d"_t, {marching, MarchRules::limit(core)})}},
      .buttons = {{"base", "To base"_t, true}},
      .at = on_ground(WorldRoutes::home_point(core), BASE_LIFT)};
}

CardContent player(const View<OtherPlayer>& entry, bool connected) {
  const bool bot = entry.flag("bot"), online = entry.flag("online");
  const bool there = bot || online, duel = there && connected;
  MessageId offer = there ? "No connection to the server"_t : "Duel — when the player is online"_t;
  if (duel) {
    offer = bot ? "Duel a bot: it drives and shoots like a player"_t : "Tank duel, just for fun"_t;
  }
  CardContent card{.title = I18n::fmt("%s · HQ %d"_t,
                                      {entry.text("name", tr("Player"_t)), entry.whole("hq", 1)}),
                   .lines = {{tr(bot ? "Bot player: plays by itself, by the same rules"_t
                                     : "Real player in the shared world"_t),
                              OK},
                             {tr(online ? "Online"_t : "Offline"_t)},
                             {tr(offer)}},
                   .at = on_ground(WorldRoutes::player_point(entry), BASE_LIFT)};
  if (duel) card.buttons = {{"duel", "Challenge to a duel"_t, true}};
  return card;
}

MessageId phase_text(MarchPhase phase) {
  if (phase == "go") return "Heading to target"_t;
  return phase == "work" ? "Gathering"_t : "Returning"_t;
}

CardContent squad(const GameCore& core, const View<March>& march, double zoom) {
  // View units between the ground and the card: at work its badge stands over the site's plate.
  constexpr double BADGE = 84, PARKED = 140;
  const double rise = WorldRoutes::parked(march) ? PARKED : BADGE;
  const WorldSite* site = WorldMap::site(march.view("site"));
  const Message name = WorldMap::site_name(site, double(Stats::power(core)));
  const MarchPhase phase = MarchRules::phase(march);
  CardContent card{
      .title = I18n::fmt("Squad → %s Lv. %d"_t, {name, site ? site->level : 1}),
      .lines = {{fill("%s · %s", {tr(phase_text(phase)),
                                  clock_text(std::max(WorldRoutes::march_left(core, march), 0.0))}),
                 TEXT},
                {I18n::fmt("Soldiers: %s"_t, {ArmyRules::size_of(march.dict("troops"))})}},
      .at =
          on_ground(WorldRoutes::march_point(core, march)) - Vec2{0, rise / std::max(zoom, 0.05)}};
  if (phase != "back") card.buttons = {{"recall", "Recall squad"_t}};
  return card;
}

// ── Sites ───────────────────────────────────────────────────────────────────────────────────────

bool works_at(const GameCore& core, std::string_view site) {
  for (const View<March> march : MarchRules::marches(core)) {
    if (march.view("site") == site && MarchRules::phase(march) == "work") return true;
  }
  return false;
}

void add_field(CardContent& card, const GameCore& core, const OtherPlayers& others,
               const WorldSite& site) {
  const double left = double(MarchRules::field_left(core, site.id));
  const View<> best = ArmyRules::best_army(core, ArmyRules::march_limit(core));
  const double carry = std::floor(MarchRules::load_of(core, best));
  card.lines = {
      {tr(WorldMap::field_about(site.res)), TEXT},
      {I18n::fmt("Gives: %s · reserve %s"_t,
                 {to_lower(Res::name_of(site.res)), Res::short_text(left)}),
       GOLD},
      {I18n::fmt("Gathering: %s per hour per squad"_t,
                 {Res::short_text(std::floor(MarchRules::gather_rate(core, site)))})},
      {I18n::fmt("Your squad can carry up to %s"_t, {Res::short_text(std::min(carry, left))})}};
  card.buttons = {{"guide", "What's this?"_t}};
  const View<FieldHolder> other = others.holder_of(core, site.id);
  const std::string name = others.players[other.view("who")].text("name", tr("Player"_t));
  if (works_at(core, site.id)) {
    card.lines.push_back({tr("Your squad is already working here"_t), OK});
  } else if (MarchRules::targeted(core, site.id)) {
    card.lines.push_back({tr("Your squad is already heading here"_t), OK});
  } else if (left <= 0) {
    card.lines.push_back({tr("The field is depleted and will recover soon"_t), LACK});
  } else if (MarchRules::is_ally(core, other)) {
    card.lines.push_back({I18n::fmt("%s of your alliance is working here"_t, {name}), OK});
  } else {
    if (!other.empty()) {
      card.lines.push_back({I18n::fmt("%s holds the field and will fight for it"_t, {name}), LACK});
    }
    card.buttons.push_back({"march", "action.Gather"_t, true});
  }
}

void add_camp(CardContent& card, const GameCore& core, const WorldSite& site) {
  const int64_t power = WorldMap::army_power(WorldMap::camp_army(site.level));
  card.lines = {
      {I18n::fmt("Raider power: %s"_t, {power}), LACK},
      {I18n::fmt("Loot: %s"_t, {UiItems::bundle_text(WorldMap::camp_reward(site.level))})}};
  if (!MarchRules::camp_ready(core, site.id)) {
    const double back = core.section<World>("world").dict("camps").num(site.id) - core.now();
    card.lines.push_back(
        {I18n::fmt("Destroyed. Raiders return in %s"_t, {clock_text(std::max(back, 0.0))})});
  } else if (MarchRules::targeted(core, site.id)) {
    card.lines.push_back({tr("Your squad is already heading here"_t), OK});
  } else {
    card.buttons = {{"march", "Attack"_t, true}};
  }
}

void add_base(CardContent& card, const GameCore& core, const WorldSite& site) {
  const int64_t power = WorldMap::army_power(WorldMap::base_army(site.level));
  const BotGeneral general = Bots::general(site.general, double(Stats::power(core)));
  card.lines = {
      {I18n::fmt("Garrison: %s"_t, {power}), LACK},
      {I18n::fmt("Alliance: %s"_t, {Bots::alliance_name(general.alliance)})},
      {I18n::fmt("Raid loot: %s"_t, {UiItems::bundle_text(WorldMap::base_loot(site.level))})}};
  if (const double shield = MarchRules::shield_left(core, site.id); shield > 0) {
    card.lines.push_back({I18n::fmt("Shielded for %s more"_t, {clock_text(shield)}), SHIELDED});
  } else if (MarchRules::targeted(core, site.id)) {
    card.lines.push_back({tr("Your squad is already heading here"_t), OK});
  } else {
    card.buttons = {{"march", "Raid"_t, true}};
  }
}

CardContent place(const GameCore& core, const OtherPlayers& others, const WorldSite& site) {
  CardContent card{
      .title = I18n::fmt("%s · Lv. %d"_t,
                         {WorldMap::site_name(&site, double(Stats::power(core))), site.level})};
  double lift = 2;
  switch (site.kind) {
    case WorldSite::Kind::FIELD:
      add_field(card, core, others, site);
      break;
    case WorldSite::Kind::CAMP:
      add_camp(card, core, site);
      lift = 2.2 + 0.4 * double(site.level / 10);
      break;
    case WorldSite::Kind::BASE:
      add_base(card, core, site);
      lift = 3.6;
      break;
  }
  const double travel =
      WorldMap::travel_seconds(core.home_cell, site.cell, Bonus::value(core, "march_speed"));
  card.lines.push_back({I18n::fmt("Travel: %s"_t, {clock_text(travel)})});
  card.at = on_ground(site.cell.centre(), lift);
  return card;
}

}  // namespace

View<March> march_of(const GameCore& core, std::string_view key) {
  for (const View<March> march : MarchRules::marches(core)) {
    if (std::string(WorldKeys::MARCH) + std::to_string(march.whole("id")) == key) return march;
  }
  return {};
}

CardContent describe(std::string_view key, const GameCore& core, const Net& net, double zoom) {
  if (key == WorldKeys::HOME) return home(core);
  if (WorldKeys::is_player(key)) {
    const View<OtherPlayer> entry = net.others.players[key.substr(WorldKeys::PLAYER.size())];
    return entry.empty() ? CardContent{} : player(entry, net.connected());
  }
  if (WorldKeys::is_march(key)) {
    const View<March> march = march_of(core, key);
    return march.empty() ? CardContent{} : squad(core, march, zoom);
  }
  const WorldSite* site = WorldMap::site(key);
  return site ? place(core, net.others, *site) : CardContent{};
}

}  // namespace kelbrin::WorldCards
