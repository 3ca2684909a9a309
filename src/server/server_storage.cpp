// Loading and saving. All that changed since the last time goes in together: loot here and stock
// there belong together.
#include "core/clock.h"
#include "core/json.h"
#include "core/log.h"
#include "game/commands.h"
#include "game/rules/guild_rules.h"
#include "game/rules/march_rules.h"
#include "server/game_server.h"

namespace kelbrin {

namespace {
constexpr std::string_view ACCOUNT = "account", STATE = "state", GUILD = "guild",
                           CHANNEL = "channel", SHARED = "shared";
}

Failure GameServer::load() {
  Failure fault;
  // After a fault nothing more is read: who is missing in memory would begin anew.
  const auto read = [&](std::string_view kind, const auto& take) {
    if (fault) return;
    fault = storage_.load(kind, [&](const std::string& id, std::string_view text) {
      const Result<Dict> record = parse_json_dict(text);
      if (record) take(id, *record);
      return record.failure();
    });
  };
  read(SHARED, [this](const std::string& id, const Dict& record) {
    if (id == "world") world_ = record;
    if (id == "chat") chat_.load(record);
  });
  read(CHANNEL,
       [this](const std::string& id, const Dict& record) { chat_.load_channel(id, record); });
  read(GUILD, [this](const std::string& key, const Dict& record) { guilds_.set(key, record); });
  read(ACCOUNT,
       [this](const std::string& id, const Dict& record) { accounts_.records.set(id, record); });
  read(STATE, [this](const std::string& id, const Dict& record) {
    auto player = std::make_unique<Player>();
    player->id = id;
    player->account = accounts_.records.own_dict(id);
    player->bot = player->account.has("bot");
    player->core.who = id;
    player->core.shared_world = true;
    player->core.state = record;
    players_[id] = std::move(player);
  });
  if (fault) return fault;
  // Account and game are always saved together.
  for (auto [id, account] : accounts_.records) {
    const std::string name(id);
    if (!find(name)) return "record state " + name + " is missing";
    if (account.dict().empty()) return "record account " + name + " is missing";
  }
  // A map of another version starts afresh, and all marches are home.
  bool older = false;
  for (const auto& [id, player] : players_) older |= MarchRules::migrate_world(player->core);
  if (older) world_ = Dict{{"balance", world_["balance"]}};
  for (const auto& [id, player] : players_) {
    place_home(*player);
    attach_shared(*player);
  }
  if (world_.has("balance")) arena_->set_numbers(world_.dict("balance"));
  return {};
}

bool GameServer::save() {
  std::vector<Storage::Record> records;
  std::vector<Player*> written;
  for (const auto& [id, player] : players_) {
    if (!player->unsaved && player->core.dirty.empty()) continue;
    written.push_back(player.get());
    records.push_back({ACCOUNT, id, to_json(player->account)});
    // What all share is stored once.
    Dict state = player->core.state.copy();
    state.remove("world");
    if (!GuildRules::find(guilds_, id).empty()) state.remove("guild");
    records.push_back({STATE, id, to_json(state)});
  }
  refresh_guilds();
  if (shared_world_.unsaved) records.push_back({SHARED, "world", shared_world_.text});
  for (const auto& [key, guild] : shared_guilds_) {
    if (guild.unsaved) records.push_back({GUILD, key, guild.text});
  }
  for (const std::string& id : chat_.unsaved_channels) {
    const bool exists = chat_.channels().has(id);
    records.push_back({CHANNEL, id, exists ? to_json(chat_.channels()[id]) : std::string()});
  }
  if (chat_.unsaved) records.push_back({SHARED, "chat", to_json(chat_.record())});
  if (const Failure failure = storage_.save(records)) {
    log_error("server", "nothing could be saved: " + failure.reason());
    return false;
  }
  for (Player* player : written) player->unsaved = false;
  shared_world_.unsaved = chat_.unsaved = false;
  chat_.unsaved_channels.clear();
  for (auto& [key, guild] : shared_guilds_) guild.unsaved = false;
  std::erase_if(shared_guilds_, [](const auto& guild) { return guild.second.text.empty(); });
  return true;
}

}  // namespace kelbrin
