// The players' games: rules steps, commands, alliances, and what others see of them.
#include <algorithm>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/json.h"
#include "core/message_id.h"
#include "core/text.h"
#include "duel/duel_balance.h"
#include "game/catalogue/bots.h"
#include "game/change_topic.h"
#include "game/commands.h"
#include "game/i18n.h"
#include "game/message_kinds.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/bot_brain.h"
#include "game/rules/guild_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/stats.h"
#include "game/rules/world_map.h"
#include "server/game_server.h"

namespace kelbrin {

namespace {
constexpr size_t MOST_ARGUMENT = 100;  // characters of one text in a command
}

GameServer::Player* GameServer::find(const std::string& id) {
  const auto place = players_.find(id);
  return place == players_.end() ? nullptr : place->second.get();
}

// A new game for an account without one.
GameServer::Player& GameServer::make_player(Dict account) {
  const std::string id = account.text("id");
  auto made = std::make_unique<Player>();
  Player& player = *made;
  players_[id] = std::move(made);
  player.id = id;
  player.account = account;
  player.bot = account.has("bot");
  player.core.who = id;
  player.core.shared_world = true;
  player.core.state = GameCommands::new_state();
  player.core.state.set("clock", time());
  GameCommands::start_new(player.core);
  if (player.bot) {
    const int64_t number = account.whole("bot");
    BotBrain::make(player.core, number, number % 10);
  }
  player.core.section("profile").set("name", account["name"]);
  place_home(player);
  attach_shared(player);
  player.unsaved = true;
  return player;
}

// The callsign of its number, or the next one that nobody has.
std::string GameServer::bot_name(int64_t number) const {
  const auto count = static_cast<int64_t>(Bots::CALLSIGNS.size());
  // Earlier rounds have taken the plain ones.
  for (int64_t i = (number - 1) / count * count;; ++i) {
    std::string name(Bots::CALLSIGNS[static_cast<size_t>((number - 1 + i) % count)]);
    if (i >= count) name += "-" + std::to_string(1 + i / count);
    if (!accounts_.name_taken(name)) return name;
  }
}

// Generals' sites are where players settle; later ones camp between the sites.
void GameServer::place_home(Player& player) {
  if (camps_.empty()) {
    constexpr int EDGE = 6;  // cells that stay empty at the map's border
    for (int y = EDGE; y < WorldMap::SIZE - EDGE; y += 2) {
      for (int x = EDGE; x < WorldMap::SIZE - EDGE; x += 2) camps_.push_back({{x, y}});
    }
    for (const WorldSite& site : WorldMap::sites()) crowd_camps(site.cell);
  }
  if (!player.account.has("cell")) {
    std::string site;
    Cell cell = WorldMap::HOME;
    const WorldSite* free_site = nullptr;
    for (const WorldSite& candidate : WorldMap::sites()) {
      if (candidate.kind != WorldSite::Kind::BASE || claimed_.has(candidate.id)) continue;
      const auto away = [](const WorldSite& s) {
        return s.cell.centre().distance(WorldMap::HOME.centre());
      };
      if (!free_site || away(candidate) < away(*free_site)) free_site = &candidate;
    }
    if (free_site) {
      site = free_site->id;
      cell = free_site->cell;
    } else {
      cell = std::ranges::max_element(camps_, {}, &Camp::room)->cell;
    }
    player.account.set("site", site);
    player.account.set("cell", List{cell.x, cell.y});
  }
  const List cell = player.account.list("cell");
  player.core.home_cell = {static_cast<int>(cell[0].whole()), static_cast<int>(cell[1].whole())};
  crowd_camps(player.core.home_cell);
  if (const std::string site = player.account.text("site"); !site.empty())
    claimed_.set(site, player.id);
  player.core.claimed = claimed_;
}

void GameServer::crowd_camps(Cell cell) {
  for (Camp& camp : camps_)
    camp.room = std::min(camp.room, camp.cell.centre().distance(cell.centre()));
}

// All states hold the very same world, all members the very same guild.
void GameServer::attach_shared(Player& player) {
  Dict& state = player.core.state;
  MarchRules::migrate_world(player.core);
  state.set("world", world_);
  const std::string key = GuildRules::find(guilds_, player.id);
  if (!key.empty()) {
    state.set("guild", guilds_[key]);
  } else if (state.dict("guild").has("people")) {
    // A record of its own, never an emptied shared one.
    state.set("guild", Dict());
  }
}

// ── Steps ───────────────────────────────────────────────────────────────────────────────────────

std::vector<GameServer::Player*> GameServer::in_turn() {
  std::vector<Player*> order;
  for (auto [key, guild] : guilds_) {
    const size_t first = order.size();
    for (auto [id, person] : guild.dict().dict("people")) {
      if (Player* member = find(std::string(id))) order.push_back(member);
    }
    std::stable_sort(order.begin() + static_cast<std::ptrdiff_t>(first), order.end(),
                     [&](Player* a, Player* b) {
                       return GuildRules::rank(guild, a->id) > GuildRules::rank(guild, b->id);
                     });
  }
  for (const auto& [id, player] : players_) {
    if (GuildRules::find(guilds_, id).empty()) order.push_back(player.get());
  }
  return order;
}

void GameServer::step(Player& player) {
  player.core.advance(time() - player.core.now());
  GameCommands::tick(player.core);
}

void GameServer::step_everybody() {
  for (Player* player : in_turn()) {
    step(*player);
    settle_changes(*player);
  }
  bring_back_camps();
  refresh_guilds();
}

bool GameServer::Shared::takes(std::string now) {
  if (now == text) return false;
  text = std::move(now);
  return unsaved = true;
}

void GameServer::note(Player& player, std::string_view topic) {
  if (!player.link) return;
  if (std::find(player.topics.begin(), player.topics.end(), topic) == player.topics.end())
    player.topics.emplace_back(topic);
}

void GameServer::check_world() {
  if (!shared_world_.takes(to_json(world_))) return;
  for (const auto& [id, player] : players_) note(*player, ChangeTopic::WORLD);
}

void GameServer::check_guild(const std::string& key) {
  if (key.empty()) return;
  const bool exists = guilds_.has(key);
  if (!shared_guilds_[key].takes(exists ? to_json(guilds_[key]) : std::string())) return;
  for (auto [id, person] : guilds_.dict(key).dict("people")) {
    if (Player* member = find(std::string(id))) note(*member, ChangeTopic::ALLIANCE);
  }
}

void GameServer::settle_changes(Player& player) {
  GameCore& core = player.core;
  if (core.dirty.empty() && core.notices.empty() && core.rewards.empty() && core.news.empty())
    return;
  player.unsaved = true;
  for (const std::string& topic : std::exchange(core.dirty, {})) note(player, topic);
  check_guild(GuildRules::find(guilds_, player.id));
  check_world();
  push_state(player);
  show(player);
}

void GameServer::push_state(Player& player) {
  GameCore& core = player.core;
  List topics, notices, keys, rewards, news;
  for (const std::string& topic : std::exchange(player.topics, {})) topics.add(topic);
  for (const Value& notice : std::exchange(core.notices, {})) {
    notices.add(notice.is_dict() ? notice.dict()["text"] : notice);
    keys.add(notice.is_dict() ? notice : Value());
  }
  for (const RewardEntry& reward : std::exchange(core.rewards, {})) {
    Dict record{{"items", reward.items}};
    reward.title.write(record, I18n::TITLE_FIELDS);
    rewards.add(record);
  }
  for (const Dict& item : std::exchange(core.news, {})) news.add(item);
  if (!player.link) return;
  player.pushed = clock().steady();
  send(player.link, {{"t", MessageKind::STATE},
                     {"state", core.state},
                     {"topics", topics},
                     {"notices", notices},
                     {"notice_keys", keys},
                     {"rewards", rewards},
                     {"news", news}});
}

// What others have changed is pushed together after a while.
void GameServer::push_others(double now) {
  for (const auto& [link, id] : sessions_) {
    Player& player = *find(id);
    if (!player.topics.empty() && now - player.pushed >= OTHERS_SECONDS) push_state(player);
  }
}

// ── What others see ─────────────────────────────────────────────────────────────────────────────

Dict GameServer::entry_of(Player& player) {
  const Dict profile = player.core.state.dict("profile");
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
  if (const Value entry = entry_of(player); !(entry == player.shown)) {
    player.shown = entry;
    send_to_all({{"t", MessageKind::PLAYER}, {"p", entry}}, player.id);
  }
  if (const Value marches = marches_of(player); !(marches == player.shown_marches)) {
    player.shown_marches = marches;
    send_to_all({{"t", MessageKind::MARCHES}, {"owner", player.id}, {"list", marches}}, player.id);
  }
}

// ── Commands ────────────────────────────────────────────────────────────────────────────────────

void GameServer::on_act(Player& player, const Dict& message) {
  // Names of players and alliances are among them, and everybody sees those.
  Dict args = message.dict("args").copy();
  for (const std::string& field : args.keys()) {
    if (args[field].is_text()) args.set(field, harmless(args.view(field), MOST_ARGUMENT));
  }
  const CommandResult result = run_command(player, message.text("cmd"), args);
  step(player);  // a job that is due is done before the answer
  settle_changes(player);
  // A page that waited for the answer finds the new state.
  send(player.link,
       {{"t", MessageKind::RESULT}, {"rid", message["rid"]}, {"result", result.record()}});
}

CommandResult GameServer::run_command(Player& player, const std::string& command,
                                      const Dict& args) {
  GameCore& core = player.core;
  core.advance(time() - core.now());
  if (const GuildOperation operation = GameCommands::guild_operation(command)) {
    return manage_guild(player, operation, args);
  }
  if (command == "dev_balance") {
    if (!DEBUG_BUILD || !core.admin) return {};
    const Dict changes = args.dict("balance");
    const std::string problem = DuelBalance::problem(changes);
    if (!problem.empty()) return CommandResult(Dict{{"ok", false}, {"error", problem}});
    arena_->set_numbers(changes);
    world_.set("balance", arena_->numbers());
    check_world();
    return CommandResult::done({{"count", DuelBalance::count_of(arena_->numbers())}});
  }
  if (command == "rename") {
    const std::string name = trimmed(args.view("name"));
    if (accounts_.name_taken(name, player.id))
      return CommandResult::refused("This name is taken"_t);
    // An admin's right hangs on the name: nobody takes it on or leaves it to others.
    if (is_admin_name(name) || is_admin_name(player.account.view("name")))
      return CommandResult::refused("not allowed"_t);
  }
  const CommandResult result = GameCommands::run(core, command, args);
  if (!result) return result;
  if (command == "rename") player.account.set("name", core.section("profile")["name"]);
  if (command == "dev_preset") {
    attach_shared(player);
    // The ready-made game brings a membership of its own.
    const std::string key = GuildRules::find(guilds_, player.id);
    if (key.empty()) {
      AllianceRules::leave(core);
    } else {
      AllianceRules::enter(core, read_whole(key));
    }
  }
  return result;
}

CommandResult GameServer::manage_guild(Player& player, GuildOperation operation, const Dict& args) {
  const std::string target = args.text("id");
  const std::string before = GuildRules::find(guilds_, player.id);
  const std::string target_before = GuildRules::find(guilds_, target);
  const CommandResult result = operation({EditMap<Guild>(guilds_), player.id, player.core, args});
  if (!result) return result;

  Player* other = find(target);
  follow_guild(player, before, {});
  if (other && other != &player) {
    follow_guild(*other, target_before, "You were removed from the alliance."_t);
  }
  player.core.touch(ChangeTopic::ALLIANCE);
  if (other && other != &player) {
    other->core.touch(ChangeTopic::ALLIANCE);
    settle_changes(*other);
  }
  refresh_guilds();
  if (!before.empty() && !guilds_.has(before)) chat_.forget_guild(before);
  const std::string after = GuildRules::find(guilds_, player.id);
  chat_.sync_guild(after.empty() ? before : after);
  // Who has left hears of it as well.
  if (after.empty()) chat_.sync(player.id);
  if (other && GuildRules::find(guilds_, target).empty()) chat_.sync(target);
  return result;
}

// Brings the player's own part in line with the alliances after one has changed.
void GameServer::follow_guild(Player& player, const std::string& before, MessageId why_out) {
  const std::string now = GuildRules::find(guilds_, player.id);
  if (now == before) return;
  // Still attached to the old one: leaving clears the rallies and the help board.
  if (now.empty()) return AllianceRules::leave(player.core, why_out);
  player.core.state.set("guild", guilds_[now]);
  AllianceRules::enter(player.core, read_whole(now));
}

// The members' public numbers, and the list of alliances that every client shows.
void GameServer::refresh_guilds() {
  for (auto [key, guild] : guilds_) {
    for (auto [id, person] : guild.dict().dict("people")) {
      Player* member = find(std::string(id));
      if (!member) continue;
      Dict row = person.dict();
      row.set("name", member->core.state.dict("profile")["name"]);
      row.set("power", Stats::power(member->core));
      row.set("online", member->link != 0 || member->bot);
      row.set("bot", member->bot);
    }
  }
  world_.set("alliances", GuildRules::summary(guilds_));
  for (const std::string& key : guilds_.keys()) check_guild(key);
  for (const auto& [key, shared] : shared_guilds_) {
    if (!guilds_.has(key)) check_guild(key);  // dissolved
  }
  check_world();
}

// Only a few weak camps lie near a beginner, and all players of a server want them.
void GameServer::bring_back_camps() {
  constexpr size_t HANDFUL = 5;
  constexpr int64_t WEAK = 5;
  constexpr double WEAK_RESPAWN = 60;
  if (accounts_.records.size() <= HANDFUL) return;
  Dict camps = world_.own_dict("camps");
  const double now = time();
  for (const std::string& id : camps.keys()) {
    const WorldSite* site = WorldMap::site(id);
    const double beaten = camps.num(id) - MarchRules::CAMP_RESPAWN;
    if (!site || (site->level < WEAK && now - beaten >= WEAK_RESPAWN)) camps.remove(id);
  }
}

void GameServer::play_bots() {
  for (const auto& [id, player] : players_) {
    if (player->bot && BotBrain::tick(player->core)) settle_changes(*player);
  }
}

std::vector<std::string> GameServer::people() const {
  std::vector<std::string> ids;
  for (const auto& [id, player] : players_) {
    if (!player->bot) ids.push_back(id);
  }
  return ids;
}

ServerChat::World GameServer::chat_world() {
  return {
      .send = [this](const std::string& id, const Dict& message) { return send_to(id, message); },
      .send_to_all = [this](const Dict& message) { send_to_all(message); },
      .name_of =
          [this](std::string_view id) {
            Player* player = find(std::string(id));
            return player ? player->core.state.dict("profile").text("name") : std::string();
          },
      .avatar_of =
          [this](std::string_view id) {
            Player* player = find(std::string(id));
            return player ? player->core.state.dict("profile").whole("avatar") : int64_t{0};
          },
      .is_admin =
          [this](std::string_view id) {
            const Player* player = find(std::string(id));
            return player && player->core.admin;
          },
      .is_online =
          [this](std::string_view id) {
            const Player* player = find(std::string(id));
            return player && player->link != 0;
          },
      .people = [this] { return people(); },
      .admins =
          [this] {
            std::vector<std::string> ids;
            for (const auto& [id, player] : players_) {
              if (player->core.admin) ids.push_back(id);
            }
            return ids;
          },
      .guild_of = [this](std::string_view id) { return GuildRules::find(guilds_, id); },
      .guild = [this](std::string_view key) { return guilds_.dict(key); },
  };
}

ServerArena::World GameServer::arena_world() {
  return {
      .send = [this](const std::string& id, const Dict& message) { return send_to(id, message); },
      .game_of =
          [this](const std::string& id) {
            Player* player = find(id);
            return player ? &player->core : nullptr;
          },
      .settle = [this](const std::string& id) { settle_changes(*find(id)); },
      .people = [this] { return people(); },
      .rtt_of =
          [this](const std::string& id) {
            const Player* player = find(id);
            return player && player->link ? links_.rtt(player->link) : -1.0;
          },
  };
}

}  // namespace kelbrin
