// Loading and saving. All that changed since the last time goes in together: loot here and stock
// there belong together.
#include "core/clock.h"
#include "core/json.h"
#include "core/log.h"
#include "game/catalogue/tips.h"
#include "game/commands.h"
#include "game/rules/guild_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/rally_rules.h"
#include "server/game_server.h"

namespace kelbrin {

namespace {
constexpr std::string_view ACCOUNT = "account", STATE = "state", GUILD = "guild",
                           CHANNEL = "channel", SUPPORT = "support", SHARED = "shared";

// Without the duels' tuned numbers, which end with the server. Files of older servers hold some.
Edit<World> lasting(const View<World>& world) {
  Edit<World> copy = world.copy();
  copy.remove("balance");
  return copy;
}
}  // namespace

Failure GameServer::load() {
  Failure fault;
  // After a fault nothing more is read: who is missing in memory would begin anew.
  const auto read = [&](std::string_view kind, const auto& take) {
    if (fault) return;
    fault = storage_.load(kind, [&](const std::string& id, std::string_view text) {
      Result<Dict> record = parse_json_dict(text);
      if (record) take(id, *record);
      return record.failure();
    });
  };
  read(SHARED, [this](const std::string& id, Dict record) {
    if (id == "world") world_ = lasting(record);
    if (id == "chat") chat_.load(record);
  });
  read(CHANNEL, [this](const std::string& id, Dict record) { chat_.channels.load(id, record); });
  read(SUPPORT, [this](const std::string& id, Dict record) { chat_.load_thread(id, record); });
  read(GUILD, [this](const std::string& key, const View<>& record) { guilds_.set(key, record); });
  read(ACCOUNT, [this](const std::string&, Dict record) { accounts_.add(record); });
  read(STATE, [this](const std::string& id, Dict record) {
    auto player = std::make_unique<Player>();
    player->id = id;
    player->account = accounts_.own(id);
    player->bot = player->account.has("bot");
    player->core.who = id;
    player->core.shared_world = true;
    player->core.state = record;
    Tips::forget_unknown(player->core);
    seal_letters(*player);
    players_[id] = std::move(player);
  });
  if (fault) return fault;
  // Account and game are always saved together.
  for (auto [id, account] : accounts_.all()) {
    const std::string name(id);
    if (!find(name)) return "record state " + name + " is missing";
    if (account.empty()) return "record account " + name + " is missing";
  }
  // A map of another version starts afresh, all marches are home, and everybody settles anew.
  bool other = false;
  for (const auto& [id, player] : players_) {
    if (!MarchRules::migrate_world(player->core)) continue;
    other = true;
    player->account.remove("cell");
    player->account.remove("site");
  }
  if (other) {
    world_ = Dict();
    for (auto [key, guild] : guilds_) RallyRules::forget(guild);
  }
  for (const auto& [id, player] : players_) {
    place_home(*player);
    attach_shared(*player);
  }
  return {};
}

// All that changed, as it is at this moment.
std::vector<Storage::Record> GameServer::changes() {
  std::vector<Storage::Record> records;
  changed_games_ = 0;
  for (const auto& [id, player] : players_) {
    const bool changed = std::exchange(player->unsaved, false) || !player->core.dirty.empty();
    if (std::exchange(player->account_unsaved, false) || changed)
      records.push_back({ACCOUNT, id, to_json(player->account)});
    if (!changed) continue;
    // What all share is stored once.
    Edit<SavedGame> state = player->core.state.copy();
    state.remove("world");
    if (!guild_of(*player).empty()) state.remove("guild");
    records.push_back({STATE, id, to_json(state)});
  }
  refresh_guilds();
  // Rules change alliances under many topics, or none.
  for (const std::string& key : guilds_.keys()) check_guild(key);
  for (const auto& [key, guild] : shared_guilds_) {
    if (!guilds_.has(key)) check_guild(key);  // dissolved
  }
  if (std::exchange(shared_world_.unsaved, false))
    records.push_back({SHARED, "world", to_json(lasting(world_))});
  for (auto& [key, guild] : shared_guilds_) {
    if (std::exchange(guild.unsaved, false)) records.push_back({GUILD, key, guild.text});
  }
  std::erase_if(shared_guilds_, [](const auto& guild) { return guild.second.text.empty(); });
  const auto add_chats = [&](std::string_view kind, std::set<std::string>& unsaved,
                             const auto& all) {
    for (const std::string& id : std::exchange(unsaved, {}))
      records.push_back({kind, id, all.has(id) ? to_json(all[id]) : std::string()});
  };
  add_chats(CHANNEL, chat_.channels.unsaved, chat_.channels.all());
  add_chats(SUPPORT, chat_.unsaved_threads, chat_.threads());
  if (std::exchange(chat_.unsaved, false))
    records.push_back({SHARED, "chat", to_json(chat_.record())});
  return records;
}

void GameServer::save() {
  if (storage_.busy()) return;  // it is asked again when that has ended
  next_save_ = clock().steady() + save_seconds_;
  std::vector<Storage::Record> records = changes();
  if (records.empty() && await_saving_.empty()) return;
  in_saving_ = std::exchange(await_saving_, {});
  storage_.begin_save(std::move(records));
}

Answer<bool> GameServer::saved() {
  next_save_ = 0;
  return await_saving_.emplace_back();
}

// What did not get into the file is saved again the next time.
bool GameServer::note_saved(const Storage::Saved& saved) {
  for (const Answer<bool>& answer : std::exchange(in_saving_, {})) answer.give(!saved.failure);
  if (!saved.failure) return true;
  log_error("server", "nothing could be saved: " + saved.failure.reason());
  for (const auto& [kind, id, text] : saved.records) {
    if (kind == ACCOUNT) find(id)->account_unsaved = true;
    if (kind == STATE) find(id)->unsaved = true;
    if (kind == GUILD) shared_guilds_[id].unsaved = true;
    if (kind == CHANNEL) chat_.channels.unsaved.insert(id);
    if (kind == SUPPORT) chat_.unsaved_threads.insert(id);
    if (kind == SHARED) (id == "chat" ? chat_.unsaved : shared_world_.unsaved) = true;
  }
  return false;
}

}  // namespace kelbrin
