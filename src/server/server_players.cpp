// The players' games: homes, rules steps, commands, alliances.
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
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/bot_brain.h"
#include "game/rules/guild_rules.h"
#include "game/rules/mail_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/stats.h"
#include "game/rules/world_map.h"
#include "game/unread_news.h"
#include "server/game_server.h"

namespace kelbrin {

namespace {
constexpr size_t MOST_ARGUMENT = 100;  // characters of one text in a command
}  // namespace

GameServer::Player* GameServer::find(std::string_view id) {
  const auto place = players_.find(id);
  return place == players_.end() ? nullptr : place->second.get();
}

// A new game for an account without one.
GameServer::Player& GameServer::make_player(Edit<Account> account) {
  const std::string id = account.text("id");
  auto made = std::make_unique<Player>();
  Player& player = *made;
  players_[id] = std::move(made);
  turns_.clear();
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
  player.core.section<Profile>("profile").set("name", account["name"]);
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
    if (accounts_.find_name(name).empty()) return name;
  }
}

// The first one lives where offline games have their base, the next on generals' sites from there
// outwards, and later ones between all sites.
void GameServer::choose_home(Player& player) {
  const auto settle = [&player](Cell cell, std::string_view site = {}) {
    player.account.set("site", site);
    player.account.set("cell", List{cell.x, cell.y});
  };
  const Views<> first{WorldMap::HOME.x, WorldMap::HOME.y};
  const bool first_is_free = std::ranges::none_of(
      players_, [&](const auto& entry) { return entry.second->account.list("cell") == first; });
  if (first_is_free && !player.bot) return settle(WorldMap::HOME);

  const WorldSite* nearest = nullptr;
  for (const WorldSite& site : WorldMap::sites()) {
    if (site.kind != WorldSite::Kind::BASE || claimed_.has(site.id)) continue;
    const auto away = [](const WorldSite& s) {
      return s.cell.centre().distance(WorldMap::HOME.centre());
    };
    if (!nearest || away(site) < away(*nearest)) nearest = &site;
  }
  if (nearest) return settle(nearest->cell, nearest->id);
  settle(free_ground_->best());
}

void GameServer::place_home(Player& player) {
  if (!free_ground_) free_ground_.emplace();
  if (!player.account.has("cell")) choose_home(player);
  const Views<> cell = player.account.list("cell");
  player.core.home_cell = {static_cast<int>(cell[0].whole()), static_cast<int>(cell[1].whole())};
  free_ground_->take(player.core.home_cell);
  homes_.emplace_back(player.core.home_cell.centre(), &player);
  if (const std::string site = player.account.text("site"); !site.empty())
    claimed_.set(site, player.id);
  player.core.claimed = claimed_;
}

// All states hold the very same world, all members the very same guild.
void GameServer::attach_shared(Player& player) {
  Edit<SavedGame>& state = player.core.state;
  MarchRules::migrate_world(player.core);
  state.set("world", world_);
  const std::string key = guild_of(player);
  if (!key.empty()) {
    state.set("guild", guilds_.own(key));
  } else if (state.record<Guild>("guild").has("people")) {
    // A record of its own, never an emptied shared one.
    state.set("guild", Dict());
  }
}

// ── Steps ───────────────────────────────────────────────────────────────────────────────────────

const std::vector<GameServer::Player*>& GameServer::in_turn() {
  if (!turns_.empty()) return turns_;
  for (const auto& [id, player] : players_) player->guild.clear();
  for (auto [key, guild] : guilds_) {
    const size_t first = turns_.size();
    for (auto [id, person] : guild.dict("people")) {
      Player* member = find(id);
      if (!member) continue;
      member->guild = key;
      turns_.push_back(member);
    }
    std::stable_sort(turns_.begin() + static_cast<std::ptrdiff_t>(first), turns_.end(),
                     [&](const Player* a, const Player* b) {
                       return GuildRules::rank(guild, a->id) > GuildRules::rank(guild, b->id);
                     });
  }
  for (const auto& [id, player] : players_) {
    if (player->guild.empty()) turns_.push_back(player.get());
  }
  return turns_;
}

const std::string& GameServer::guild_of(const Player& player) {
  in_turn();
  return player.guild;
}

void GameServer::step(Player& player) {
  player.core.advance(time() - player.core.now());
  GameCommands::tick(player.core);
}

void GameServer::step_everybody() {
  std::vector<Player*> changed;
  for (Player* player : in_turn()) {
    step(*player);
    if (take_changes(*player)) changed.push_back(player);
  }
  bring_back_camps();
  refresh_guilds();
  for (Player* player : changed) {
    player->changed = player->link != 0;
    if (!player->link) push_state(*player);
    show(*player);
  }
}

bool GameServer::Shared::takes(std::string& now) {
  if (now == text) return false;
  std::swap(text, now);
  return unsaved = true;
}

void GameServer::note(Player& player, std::string_view topic) {
  if (!player.link) return;
  if (std::find(player.topics.begin(), player.topics.end(), topic) == player.topics.end())
    player.topics.emplace_back(topic);
}

void GameServer::check_world() {
  std::string text = to_json(world_);
  if (shared_world_.takes(text)) show_world(parse_json_dict(text).value_or(Dict()));
}

void GameServer::check_guild(const std::string& key) {
  if (key.empty()) return;
  std::string text = guilds_.has(key) ? to_json(guilds_[key]) : std::string();
  if (!shared_guilds_[key].takes(text)) return;
  for (auto [id, person] : guilds_[key].dict("people")) {
    if (Player* member = find(id)) note(*member, ChangeTopic::ALLIANCE);
  }
}

bool GameServer::take_changes(Player& player) {
  GameCore& core = player.core;
  if (core.dirty.empty() && core.notices.empty() && core.rewards.empty() && core.news.empty())
    return false;
  changed_games_ += !std::exchange(player.unsaved, true);
  if (!guild_of(player).empty()) grown_.insert(&player);
  if (std::ranges::any_of(core.dirty, [](const std::string& topic) {
        return topic == ChangeTopic::MAIL || topic == ChangeTopic::ALL;
      }))
    seal_letters(player);
  for (const std::string& topic : std::exchange(core.dirty, {})) note(player, topic);
  return true;
}

// They are most of a grown game, and only their player reads them.
void GameServer::seal_letters(Player& player) {
  for (Value& letter : player.core.state.own_list("mail")) letter = sealed(letter);
}

void GameServer::settle_changes(Player& player) {
  if (!take_changes(player)) return;
  check_guild(guild_of(player));
  check_world();
  push_state(player);
  show(player);
}

void GameServer::push_state(Player& player) {
  GameCore& core = player.core;
  player.changed = false;
  if (std::exchange(player.world_changed, 0) > 0) note(player, ChangeTopic::WORLD);
  List topics, notices, keys, rewards, news;
  for (const std::string& topic : std::exchange(player.topics, {})) topics.add(topic);
  for (const Value& notice : std::exchange(core.notices, {})) {
    notices.add(notice.is_dict() ? notice.dict()["text"] : notice);
    keys.add(notice.is_dict() ? notice : Value());
  }
  for (const RewardEntry& reward : std::exchange(core.rewards, {})) {
    Edit<GivenReward> record{{"items", reward.items}};
    reward.title.write(record, I18n::TITLE_FIELDS);
    rewards.add(record);
  }
  if (!player.link) return keep_news(player);
  for (const View<>& item : std::exchange(core.news, {})) news.add(item);
  player.pushed = clock().steady();
  say<Wire::State>(player.link, {{"state", core.state},
                                 {"topics", topics},
                                 {"notices", notices},
                                 {"notice_keys", keys},
                                 {"rewards", rewards},
                                 {"news", news}});
}

// Whoever is away reads them when he comes back.
void GameServer::keep_news(Player& player) {
  std::vector<View<>> news = std::exchange(player.core.news, {});
  if (player.bot) return;
  std::ranges::move(news, std::back_inserter(player.missed));
  UnreadNews::thin_out(player.missed, player.core.now());
}

// Whole states are long: each frame sends as many as it has time for, and goes on from there.
void GameServer::push_others(double now) {
  constexpr double MOST_SECONDS = 0.005, CROWD = 100;
  constexpr double SHARE = 0.2;  // of the time that a player has been quiet
  const double shortest = OTHERS_SECONDS * std::max(1.0, static_cast<double>(online()) / CROWD);
  auto next = sessions_.upper_bound(last_pushed_);
  for (size_t i = 0; i < sessions_.size() && clock().steady() < now + MOST_SECONDS; ++i, ++next) {
    if (next == sessions_.end()) next = sessions_.begin();
    last_pushed_ = next->first;
    Player& player = *next->second;
    // What others have changed comes together after a while.
    const double pause = std::max(shortest, std::min(SHARE * (now - player.asked), QUIET_SECONDS));
    if (player.changed || (!player.topics.empty() && now - player.pushed >= pause) ||
        (player.world_changed > 0 && now - player.world_changed >= FAR_SECONDS))
      push_state(player);
  }
}

// ── Commands ────────────────────────────────────────────────────────────────────────────────────

void GameServer::on_act(Player& player, const View<Wire::Act>& message) {
  // Names of players and alliances are among them, and everybody sees those.
  Dict args = message["args"].dict().copy();
  for (const std::string& field : args.keys()) {
    if (args[field].is_text()) args.set(field, harmless(args.view(field), MOST_ARGUMENT));
  }
  const CommandResult result = run_command(player, message.text("cmd"), args);
  step(player);  // a job that is due is done before the answer
  settle_changes(player);
  // A page that waited for the answer finds the new state.
  say<Wire::Result>(player.link, {{"rid", message["rid"]}, {"result", result.record()}});
}

CommandResult GameServer::run_command(Player& player, const std::string& command,
                                      const View<CommandArgs>& args) {
  GameCore& core = player.core;
  core.advance(time() - core.now());
  if (const GuildOperation operation = GameCommands::guild_operation(command)) {
    return manage_guild(player, operation, args);
  }
  if (command == "dev_balance") {
    if (!DEBUG_BUILD || !core.admin) return {};
    const std::string problem = tune_duels(args["balance"].dict());
    if (!problem.empty()) return CommandResult(Dict{{"ok", false}, {"error", problem}});
    return CommandResult::done({{"count", DuelBalance::count_of(arena_->numbers())}});
  }
  if (command == "rename") {
    const std::string_view name = args.view("name");
    // An admin's right hangs on the name: nobody takes it on or leaves it to others.
    if (accounts_.is_admin_name(name) || accounts_.is_admin_name(player.account.view("name")))
      return CommandResult::refused("You are not allowed to do this"_t);
    if (const MessageId problem = accounts_.name_problem(name, player.id); !problem.empty())
      return CommandResult::refused(problem);
  }
  const CommandResult result = GameCommands::run(core, command, args);
  if (!result) return result;
  if (command == "rename") accounts_.rename(player.account, args.view("name"));
  if (command == "dev_preset") {
    attach_shared(player);
    // The ready-made game brings a membership of its own.
    const std::string key = guild_of(player);
    if (key.empty()) {
      AllianceRules::leave(core);
    } else {
      AllianceRules::enter(core, read_whole(key));
    }
  }
  return result;
}

std::string GameServer::tune_duels(const View<>& changes) {
  std::string problem = DuelBalance::problem(changes);
  if (!problem.empty()) return problem;
  arena_->set_numbers(changes);
  world_.set("balance", arena_->numbers());
  check_world();
  return {};
}

CommandResult GameServer::manage_guild(Player& player, GuildOperation operation,
                                       const View<CommandArgs>& args) {
  const std::string target = args.text("id");
  const std::string before = guild_of(player);
  Player* other = find(target);
  const std::string target_before = other ? guild_of(*other) : std::string();
  const auto people = [&] { return to_json(guilds_[before].dict("people")); };
  const std::string people_before = people();
  const CommandResult result = operation({guilds_, player.id, player.core, args});
  if (!result) return result;
  const auto moved = [&](const Player* who, const std::string& from) {
    return who && GuildRules::find(guilds_, who->id) != from;
  };
  if (moved(&player, before) || moved(other, target_before) || people() != people_before)
    turns_.clear();

  follow_guild(player, before, {});
  player.core.touch(ChangeTopic::ALLIANCE);
  if (other && other != &player) {
    follow_guild(*other, target_before, "You were removed from the alliance."_t);
    if (operation == GuildRules::reject) {
      MailRules::send(other->core, {"Alliance %s"_t, {AllianceRules::alliance_name(player.core)}},
                      "Your application was declined."_t);
    }
    other->core.touch(ChangeTopic::ALLIANCE);
  }
  grown_.insert(&player);
  if (other) grown_.insert(other);
  world_.set("alliances", GuildRules::summary(guilds_));
  check_guild(before);
  refresh_guilds();
  // Only now the record says who he is, and how many are left.
  if (other && other != &player) settle_changes(*other);
  if (!before.empty() && !guilds_.has(before)) chat_.channels.forget_guild(before);
  const std::string after = guild_of(player);
  chat_.channels.sync_guild(after.empty() ? before : after);
  // Who has left hears of it as well.
  if (after.empty()) chat_.channels.sync(player.id);
  if (other && guild_of(*other).empty()) chat_.channels.sync(target);
  return result;
}

// Brings the player's own part in line with the alliances after one has changed.
void GameServer::follow_guild(Player& player, const std::string& before, MessageId why_out) {
  const std::string now = GuildRules::find(guilds_, player.id);
  if (now == before) return;
  // Still attached to the old one: leaving clears the rallies and the help board.
  if (now.empty()) return AllianceRules::leave(player.core, why_out);
  player.core.state.set("guild", guilds_.own(now));
  AllianceRules::enter(player.core, read_whole(now));
}

// The public numbers of members who have changed, and the list of alliances that every client
// shows.
void GameServer::refresh_guilds() {
  std::set<std::string> changed;
  for (Player* member : std::exchange(grown_, {})) {
    const std::string& key = guild_of(*member);
    if (!guilds_[key].dict("people").has(member->id)) continue;
    Edit<GuildMember> row = guilds_.own(key).own_map<GuildMember>("people").own(member->id);
    const View<> before = row.copy();
    row.set("name", member->core.section<Profile>("profile")["name"]);
    row.set("power", Stats::power(member->core));
    row.set("online", member->link != 0 || member->bot);
    row.set("bot", member->bot);
    if (!(row == before)) changed.insert(key);
  }
  if (!changed.empty()) world_.set("alliances", GuildRules::summary(guilds_));
  for (const std::string& key : changed) check_guild(key);
  check_world();
}

// Only a few weak camps lie near a beginner, and all players of a server want them.
void GameServer::bring_back_camps() {
  constexpr size_t HANDFUL = 5;
  constexpr int64_t WEAK = 5;
  constexpr double WEAK_RESPAWN = 60;
  if (accounts_.size() <= HANDFUL) return;
  Dict camps = world_.own_dict("camps");
  const double now = time();
  for (const std::string& id : camps.keys()) {
    const WorldSite* site = WorldMap::site(id);
    const double back = camps.num(id);
    if (!site || back <= now) {
      camps.remove(id);
    } else if (site->level < WEAK && back > now + WEAK_RESPAWN) {
      camps.set(id, now + WEAK_RESPAWN);  // the map counts down to it
    }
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

ChatWorld GameServer::chat_world() {
  return {
      .send = [this](const std::string& id, const View<>& message) { return send_to(id, message); },
      .send_to_all = [this](const View<>& message) { send_to_all(message); },
      .now = [this] { return time(); },
      .name_of =
          [this](std::string_view id) {
            Player* player = find(id);
            return player ? player->core.section<Profile>("profile").text("name") : std::string();
          },
      .member =
          [this](std::string_view id) {
            Player* player = find(id);
            return player ? member(*player)
                          : Value(Edit<Wire::ChatMember>{{"id", id}, {"name", ""}, {"avatar", 0}});
          },
      .is_admin =
          [this](std::string_view id) {
            const Player* player = find(id);
            return player && player->core.admin;
          },
      .is_online =
          [this](std::string_view id) {
            const Player* player = find(id);
            return player && player->link != 0;
          },
      .admins =
          [this] {
            std::vector<std::string> ids;
            for (const auto& [id, player] : players_) {
              if (player->core.admin && player->link) ids.push_back(id);
            }
            return ids;
          },
      .guild_of =
          [this](std::string_view id) {
            const Player* player = find(id);
            return player ? guild_of(*player) : std::string();
          },
      .guild = [this](std::string_view key) { return guilds_[key]; },
  };
}

ServerArena::World GameServer::arena_world() {
  return {
      .send = [this](const std::string& id, const View<>& message) { return send_to(id, message); },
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
      .is_here =
          [this](const std::string& id) {
            const Player* player = find(id);
            return player && player->link != 0;
          },
  };
}

}  // namespace kelbrin
