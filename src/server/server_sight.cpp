// What players see of each other, and what follows a welcome.
#include <algorithm>
#include <set>

#include "core/clock.h"
#include "core/json.h"
#include "game/rules/base_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/world_map.h"
#include "server/game_server.h"

namespace kelbrin {

namespace {

// How strong an alliance is changes with every soldier; who it is and whom it takes does not.
bool are_alike(const ViewMap<AllianceRow>& some, const ViewMap<AllianceRow>& others) {
  static constexpr MemberName<AllianceRow> TOLD[] = {"name",   "tag",    "open",
                                                     "people", "leader", "apps"};
  return some.size() == others.size() && std::ranges::all_of(some.keys(), [&](const auto& key) {
           return std::ranges::all_of(TOLD,
                                      [one = some[key], other = others[key]](const auto member) {
                                        return one[member] == other[member];
                                      });
         });
}

}  // namespace

Edit<OtherPlayer> GameServer::entry_of(Player& player) {
  const View<Profile> profile = player.core.section<Profile>("profile");
  return {{"id", player.id},
          {"name", profile["name"]},
          {"cell", List{player.core.home_cell.x, player.core.home_cell.y}},
          {"site", player.account.text("site")},
          {"hq", BaseRules::hq(player.core)},
          {"avatar", profile.whole("avatar")},
          {"bot", player.bot},
          {"online", player.link != 0 || player.bot}};
}

List GameServer::marches_of(Player& player) {
  static constexpr MemberName<March> SHOWN[] = {"id",     "kind",   "site",   "phase",
                                                "depart", "arrive", "travel", "back"};
  List list;
  for (const View<March> march : MarchRules::marches(player.core)) {
    int64_t units = 0;
    for (auto [troop, count] : march.dict("troops")) units += count.whole();
    Edit<March> shown{};
    for (const MemberName<March> member : SHOWN) {
      if (march.has(member)) shown.set(member, march[member]);
    }
    shown.set("units", units);
    list.add(shown);
  }
  return list;
}

// Tells the others when something public has changed.
void GameServer::show(Player& player) {
  const Value entry = sealed(entry_of(player));
  if (to_json(entry) != to_json(player.shown)) {
    player.shown = entry;
    player.member = {};
    tell_others(player, Wire::make<Wire::Player>({{"p", entry}}));
  }
  if (const Value marches = marches_of(player); !(marches == player.shown_marches)) {
    player.shown_marches = marches;
    tell_others(player, Wire::make<Wire::Marches>({{"owner", player.id}, {"list", marches}}));
  }
}

// A whole state is long, and somebody fights somewhere all the time: it goes at once to those who
// live near what has changed or have a squad on its way there, and to the others with their next
// one.
void GameServer::show_world(const View<World>& before) {
  static constexpr MemberName<World, Record::MAP> BY_SITE[] = {"fields", "refill", "camps", "bases",
                                                               "holders"};
  const View<World> world = world_;
  std::set<std::string> changed;
  for (const auto member : BY_SITE) {
    const View<> was = before.dict(member), is = world.dict(member);
    for (const auto& [site, value] : is) {
      if (!(value == was[site])) changed.emplace(site);
    }
    for (const auto& [site, value] : was) {
      if (!is.has(site)) changed.emplace(site);
    }
  }
  constexpr double NEAR = FAR_SECONDS / WorldMap::SECONDS_PER_CELL;
  const bool all =
      !(world["balance"] == before["balance"]) ||
      !are_alike(world.map<AllianceRow>("alliances"), before.map<AllianceRow>("alliances"));
  for (const auto& [link, player] : sessions_) {
    const auto sees = [player](const std::string& id) {
      const WorldSite* site = WorldMap::site(id);
      return site && (site->cell.centre().distance(player->core.home_cell.centre()) <= NEAR ||
                      std::ranges::any_of(player->shown_marches.list(), [&id](const Value& march) {
                        return View<March>(march.dict()).view("site") == id;
                      }));
    };
    if (all || std::ranges::any_of(changed, sees)) {
      note(*player, ChangeTopic::WORLD);
    } else if (player->world_changed == 0) {
      player->world_changed = clock().steady();
    }
  }
}

void GameServer::tell_others(const Player& player, const View<>& message) {
  const std::string text = to_json(message);
  for (const auto& [link, other] : sessions_) {
    if (other != &player && !follows(*other, player)) links_.send(link, text);
  }
}

// Does the player still hear of the other one, in the part of the world that follows his welcome?
bool GameServer::follows(const Player& player, const Player& other) {
  return player.told_up_to && other.id > *player.told_up_to &&
         other.core.home_cell.centre().distance(player.core.home_cell.centre()) >=
             player.told_within;
}

const Value& GameServer::shown_entry(Player& player) {
  if (player.shown.is_nothing()) {
    player.shown = sealed(entry_of(player));
    player.shown_marches = marches_of(player);
  }
  return player.shown;
}

const Value& GameServer::member(Player& player) {
  if (player.member.is_nothing()) {
    const View<Profile> profile = player.core.section<Profile>("profile");
    player.member = sealed(Edit<Wire::ChatMember>{
        {"id", player.id}, {"name", profile["name"]}, {"avatar", profile.whole("avatar")}});
  }
  return player.member;
}

// Those who live nearest; of them all a new welcome tells at once.
std::vector<GameServer::Player*> GameServer::neighbours(Player& player) {
  std::vector<std::pair<double, Player*>> all;
  all.reserve(homes_.size());
  for (const auto& [home, other] : homes_)
    all.emplace_back(home.distance(player.core.home_cell.centre()), other);
  player.told_up_to.reset();
  if (all.size() > NEIGHBOURS) {
    std::ranges::nth_element(all, all.begin() + NEIGHBOURS, {}, &std::pair<double, Player*>::first);
    player.told_up_to = "";
    player.told_within = all[NEIGHBOURS].first;
    all.resize(NEIGHBOURS);
  }
  std::vector<Player*> near;
  for (const auto& [away, other] : all) near.push_back(other);
  return near;
}

// Chats and the rest of the world come behind the welcomes: as fast as each link takes them, and as
// there is time in a frame.
void GameServer::follow_up(double now) {
  constexpr double MOST_SECONDS = 0.01;
  constexpr size_t ROOM = 64 << 10;  // bytes under way
  auto next = sessions_.upper_bound(last_followed_);
  for (size_t i = 0; i < sessions_.size() && clock().steady() < now + MOST_SECONDS; ++i, ++next) {
    if (next == sessions_.end()) next = sessions_.begin();
    const auto [link, player] = *next;
    last_followed_ = link;
    const bool waits = !player->greeted || player->told_up_to || chat_.channels.follows(player->id);
    if (waits && links_.unsent(link) <= ROOM) follow_up(link, *player);
  }
}

void GameServer::follow_up(LinkId link, Player& player) {
  constexpr int AT_ONCE = 200;
  if (!std::exchange(player.greeted, true)) return chat_.greet(player.id);
  chat_.channels.follow_up(player.id);
  if (!player.told_up_to) return;
  auto other = players_.upper_bound(*player.told_up_to);
  for (int i = 0; i < AT_ONCE && other != players_.end(); ++i, ++other) {
    const bool known = !follows(player, *other->second);
    player.told_up_to = other->first;
    if (known) continue;
    say<Wire::Player>(link, {{"p", shown_entry(*other->second)}});
    if (const Value& marches = other->second->shown_marches; !marches.list().empty())
      say<Wire::Marches>(link, {{"owner", other->first}, {"list", marches}});
  }
  if (other == players_.end()) player.told_up_to.reset();
}

}  // namespace kelbrin
