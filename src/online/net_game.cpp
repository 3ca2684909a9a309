// Commands and their answers, the player's state, and the other players of the shared world.
#include <algorithm>

#include "core/clock.h"
#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "core/text_id.h"
#include "game/change_topic.h"
#include "game/game.h"
#include "game/i18n.h"
#include "game/remote_settings.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/world_map.h"
#include "online/net.h"

namespace kelbrin {

Net::Flight& Net::post(std::string_view command, const Dict& args, bool wait) {
  const int64_t id = ++last_request_;
  flights_.push_back({id, args.flag("quiet"), wait, 0, {}});
  start_silence();
  send({{"t", "act"}, {"cmd", command}, {"args", args}, {"rid", id}});
  return flights_.back();
}

void Net::send_act(std::string_view command, const Dict& args) {
  post(command, args, false);
}

Task<CommandResult> Net::request(std::string command, Dict args) {
  Answer<CommandResult> answer = post(command, args, true).answer;
  co_return co_await answer;
}

void Net::expire_requests(double seconds) {
  std::vector<Answer<CommandResult>> late;
  for (Flight& flight : flights_) {
    if (flight.wait && (flight.waited += seconds) >= ANSWER_SECONDS) late.push_back(flight.answer);
  }
  if (late.empty()) return;
  std::erase_if(flights_, [](const Flight& flight) {
    return flight.wait && flight.waited >= ANSWER_SECONDS;
  });
  for (const auto& answer : late)
    answer.give(CommandResult::refused("The server did not respond"_t));
}

void Net::fail_flights() {
  for (const Flight& flight : std::exchange(flights_, {})) {
    if (flight.wait) {
      flight.answer.give(
          CommandResult::refused("Connection dropped — the action may not have arrived"_t));
    }
  }
}

void Net::on_result(const Dict& message) {
  const int64_t id = message.whole("rid");
  const auto place = std::find_if(flights_.begin(), flights_.end(),
                                  [id](const Flight& flight) { return flight.id == id; });
  if (place == flights_.end()) return;
  const Flight flight = *place;
  flights_.erase(place);
  const CommandResult result(message.dict("result"));
  if (flight.wait) {
    flight.answer.give(result);
  } else if (!result.ok() && !flight.quiet) {
    show_notice(I18n::show(result.record(), I18n::ERROR_FIELDS,
                           I18n::text("The server rejected the action"_t)));
  }
}

void Net::on_state(const Dict& message) {
  if (!game_) return;
  game_->apply_server({message.dict("state"), message.list("topics"), message.list("notices"),
                       message.list("rewards"), message.list("news"), message.list("notice_keys")});
  if (demo_ && message.list("topics").contains(ChangeTopic::WORLD)) {
    log_info("net", fill("общий мир: разбито лагерей %d",
                         {game_->core.section("world").dict("camps").size()}));
  }
}

void Net::on_settings(const Dict& message) {
  remote_settings().store(message["v"]);
}

void Net::store_player(const Dict& entry) {
  const std::string id = entry.text("id");
  if (id.empty()) return;
  if (const std::string site = entry.text("site"); !site.empty() && game_)
    game_->core.claimed.set(site, id);
  if (id == my_id()) return;
  const int64_t avatar = avatar_of(id);
  players.set(id, entry);
  if (avatar != avatar_of(id)) {
    world_chat_changed.raise();
    admin_chat_changed.raise();
  }
}

void Net::on_player(const Dict& message) {
  store_player(message.dict("p"));
  changed.raise();
}

void Net::on_player_gone(const Dict& message) {
  players.remove(message.view("id"));
  changed.raise();
}

void Net::on_marches(const Dict& message) {
  const std::string owner = message.text("owner");
  if (owner == my_id()) return;
  const List list = message.list("list");
  marches.set(owner, list);
  log_info("net", fill("марши игрока %s: %d", {owner, list.size()}));
  changed.raise();
}

void Net::take_world(const Dict& welcome) {
  players = Dict();
  if (game_) game_->core.claimed = Dict();
  for (const Value& entry : welcome.list("players")) store_player(entry.dict());
  marches = welcome.dict("marches");
  marches.remove(my_id());
  if (!game_) return;
  const List cell = welcome.dict("you").list("cell");
  if (cell.size() == 2) {
    const auto inside = [](const Value& v) {
      return static_cast<int>(std::clamp<int64_t>(v.whole(), 0, WorldMap::SIZE - 1));
    };
    game_->core.home_cell = {inside(cell[0]), inside(cell[1])};
  }
  if (welcome["state"].is_dict())
    game_->apply_server({welcome.dict("state"), List{ChangeTopic::ALL}, {}, {}, {}, {}});
}

int64_t Net::avatar_of(std::string_view player) const {
  return players.dict(player).whole("avatar");
}
double Net::server_now() const {
  return clock().unix_time() + clock_offset_;
}
double Net::game_time(double server_time) const {
  return (game_ ? game_->now() : 0) + (server_time - server_now());
}

// Shows on a live server that commands arrive and change the shared world.
Task<> Net::demonstrate() {
  const auto preset = co_await request("dev_preset", {{"preset", "mid"}});
  log_info("net", "пробный прогресс: " + to_json(preset.record()));
  if (!game_) co_return;
  GameCore& core = game_->core;
  const WorldSite* camp = nullptr;
  for (const WorldSite& site : WorldMap::sites()) {
    const Vec2 away = (site.cell - core.home_cell).centre() - Cell{}.centre();
    if (site.kind == WorldSite::Kind::CAMP && site.level <= 10 && away.length() <= 30 &&
        !WorldMap::claimed(core, site)) {
      camp = &site;
      break;
    }
  }
  if (!camp) co_return;
  const Dict troops = ArmyRules::best_army(core, ArmyRules::march_limit(core));
  const auto march = co_await request("march", {{"site", camp->id}, {"troops", troops}});
  log_info("net", fill("пробный марш на лагерь %s ур. %d: %s, штаб %d",
                       {camp->id, camp->level, to_json(march.record()), BaseRules::hq(core)}));
  co_await waits_.seconds(1);
  const auto finish = co_await request("dev_finish", {});
  log_info("net", "пробный бой: " + to_json(finish.record()));
}

}  // namespace kelbrin
