// What games save and tell is what records.h declares: bots play, and every member of their records
// is looked up in its table.
#include <algorithm>
#include <map>

#include <gtest/gtest.h>

#include "core/json.h"
#include "game/dev_states.h"
#include "game/rules/arena_rules.h"
#include "game/rules/bot_brain.h"
#include "game/rules/war_rules.h"
#include "game/rules/world_map.h"
#include "player.h"

namespace kelbrin {
namespace {

constexpr double DAY = 86400;
constexpr double STEP = 600;

bool fits(const Value& value, Record::Kind kind) {
  switch (kind) {
    case Record::FLAG:
      return value.kind() == Value::Kind::FLAG;
    case Record::NUMBER:
      return value.is_number();
    case Record::TEXT:
      return value.is_text();
    case Record::LIST:
      return value.is_list();
    case Record::MAP:
    case Record::RECORD:
      return value.is_dict();
    case Record::ANY:
      return true;
  }
  return false;
}

// Collects what no table declares, or declares as another kind: its place → an example.
class Walk {
 public:
  void record(const std::string& place, const View<>& record, std::span<const Member> members) {
    for (auto [name, value] : record) {
      const std::string here = place + "." + std::string(name);
      const auto member = std::ranges::find(members, name, &Member::stored);
      if (member == members.end() || !fits(value, member->kind)) {
        found.emplace(here, to_json(value).substr(0, 80));
      } else if (!member->inside.members.empty()) {
        inside(here, value, *member);
      }
    }
  }

  std::map<std::string, std::string> found;

 private:
  void inside(const std::string& place, const Value& value, const Member& member) {
    if (member.kind == Record::RECORD) return record(place, value.dict(), member.inside.members);
    for (const Value& one : value.list()) record(place, one.dict(), member.inside.members);
    for (auto [id, one] : value.dict()) record(place, one.dict(), member.inside.members);
  }
};

void use_everything(Player& player) {
  GameCore& core = player.core;
  core.add_res("diamonds", 5000);
  core.add_item("boost_gather", 1);
  core.add_item("shield_8h", 1);
  for (const char* item : {"boost_gather", "shield_8h"}) player.run("use_item", {{"item", item}});
  player.run("conquest_fight");
  player.run("conquest_collect");
  player.run("recruit", {{"mode", "basic"}});
  player.run("recruit", {{"mode", "elite"}});
  player.run("purchase", {{"product", "d_2600"}});
  player.run("merchant_refresh");
  player.run("merchant_buy", {{"index", 0}});
  player.run("vip_chest");
  player.run("tip_seen", {{"id", "hq"}});
  player.run("rename", {{"name", "Somebody"}});
  player.run("arena_tank", {{"tank", "heavy"}});
  ArenaRules::settle(core, true, 100, 1);
  WarRules::launch(core, STEP);
}

TEST(Records, hold_only_what_their_tables_declare) {
  Walk walk;
  for (const bool live : {false, true}) {
    Player player;
    GameCore& core = player.core;
    core.state = DevStates::mid_game();
    core.shared_world = live;
    if (live) core.who = "p1";
    BotBrain::make(core, 3, 0);
    for (double time = 0; time < 6 * DAY; time += STEP) {
      player.wait(STEP);
      BotBrain::play(core);
      if (modulo(to_whole(time), to_whole(DAY)) == 0) use_everything(player);
      walk.record("game", core.state, SavedGame::MEMBERS);
      for (const View<>& item : std::exchange(core.news, {})) {
        walk.record("news", item, NewsItem::MEMBERS);
      }
    }
  }
  for (const auto& [place, example] : walk.found) ADD_FAILURE() << place << ": " << example;
}

}  // namespace
}  // namespace kelbrin
