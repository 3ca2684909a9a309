// The other players and their marches.
#include "online/other_players.h"

#include <algorithm>

#include "core/format.h"
#include "core/log.h"
#include "game/game.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/guild_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/world_map.h"
#include "online/session.h"

namespace kelbrin {

const MessageRow<OtherPlayers> OtherPlayers::MESSAGES[] = {
    on<&OtherPlayers::on_welcome>,
    on<&OtherPlayers::on_player>,
    on<&OtherPlayers::on_player_gone>,
    on<&OtherPlayers::on_marches>,
};

bool OtherPlayers::on_message(const View<>& message) {
  return hand_out(MESSAGES, *this, message);
}

void OtherPlayers::store_player(const View<OtherPlayer>& entry) {
  const std::string id = entry.text("id");
  if (id.empty()) return;
  if (const std::string site = entry.text("site"); !site.empty() && game_)
    game_->claim_site(site, id);
  if (id == session_.my_id()) return;
  const View<OtherPlayer> before = players[id];
  looks_changed_ |= !(before["name"] == entry["name"] && before["avatar"] == entry["avatar"]);
  players.set(id, entry);
}

View<FieldHolder> OtherPlayers::holder_of(const GameCore& core, std::string_view field) const {
  const auto work_there = [field](const Value& squads) {
    return std::ranges::any_of(squads.list(), [field](const Value& squad) {
      const View<March> march(squad.dict());
      return march.view("site") == field && MarchRules::phase(march) == "work";
    });
  };
  const View<FieldHolder> recorded = MarchRules::other_at(core, field);
  const std::string_view who = recorded.view("who");
  if (!recorded.empty() && (!marches.has(who) || work_there(marches[who]))) return recorded;
  for (const auto& [id, squads] : marches) {
    if (!work_there(squads)) continue;
    const bool ally = GuildRules::rank(AllianceRules::guild(core), id) > 0;
    return Edit<FieldHolder>{
        {"who", id}, {"ally", ally ? std::to_string(AllianceRules::index(core)) : std::string()}};
  }
  return {};
}

void OtherPlayers::on_player(const View<Wire::Player>& message) {
  store_player(message.record<OtherPlayer>("p"));
  changed_ = true;
}

void OtherPlayers::on_player_gone(const View<Wire::PlayerGone>& message) {
  players.remove(message.view("id"));
  marches.remove(message.view("id"));
  changed_ = true;
}

void OtherPlayers::on_marches(const View<Wire::Marches>& message) {
  const std::string owner = message.text("owner");
  if (owner == session_.my_id()) return;
  const Views<> list = message.list("list");
  marches.set(owner, list);
  log_info("net", fill("марши игрока %s: %d", {owner, list.size()}));
  changed_ = true;
}

void OtherPlayers::on_welcome(const View<Wire::Welcome>& welcome) {
  players.clear();
  if (game_) game_->forget_claims();
  for (const auto entry : welcome.records<OtherPlayer>("players")) store_player(entry);
  marches = welcome["marches"].dict().copy();
  marches.remove(session_.my_id());
  const Views<> cell = welcome.record<Wire::Home>("you").list("cell");
  if (!game_ || cell.size() != 2) return;
  const auto inside = [](const Value& v) {
    return static_cast<int>(std::clamp<int64_t>(v.whole(), 0, WorldMap::SIZE - 1));
  };
  game_->set_home({inside(cell[0]), inside(cell[1])});
}

void OtherPlayers::frame(double seconds) {
  constexpr double REST = 0.2;
  rest_ -= seconds;
  if (rest_ > 0 || !(changed_ || looks_changed_)) return;
  rest_ = REST;
  if (std::exchange(looks_changed_, false)) looks_changed.raise();
  if (std::exchange(changed_, false)) changed.raise();
}

int64_t OtherPlayers::avatar_of(std::string_view player) const {
  return players[player].whole("avatar");
}
// The name of a computer player is written with what marks him, and stays.
std::string OtherPlayers::name_of(std::string_view player, const std::string& written) const {
  const View<OtherPlayer> known = players[player];
  return known.flag("bot") ? written : known.text("name", written);
}

double OtherPlayers::game_time(double server_time) const {
  return (game_ ? game_->now() : 0) + (server_time - session_.server_now());
}

}  // namespace kelbrin
