// What the file of a server holds after some months: grown games with full mailboxes, alliances and
// full chats.
#pragma once

#include <cstdlib>
#include <string>
#include <vector>

#include "core/digest.h"
#include "core/json.h"
#include "core/random.h"
#include "core/text.h"
#include "game/dev_states.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/guild_rules.h"
#include "game/rules/mail_rules.h"
#include "server/storage.h"

namespace kelbrin {

constexpr int OF_ONE_ALLIANCE = 40, OF_ONE_GROUP = 20;

inline std::string id_of(int player) {
  return "p" + std::to_string(player);
}

inline List full_chat(int first, int people) {
  List lines;
  for (int i = 1; i <= 100; ++i) {
    const int from = first + i % people;
    lines.add(
        Dict{{"id", i},
             {"from", id_of(from)},
             {"name", "Player" + std::to_string(from)},
             {"text", "We meet at the oil field in the north, bring tanks " + std::to_string(i)},
             {"at", 1'700'000'000 + i}});
  }
  return lines;
}

inline std::vector<Storage::Record> months_of_play(int people) {
  std::vector<Storage::Record> records;
  Random random;
  Dict guilds;
  for (int i = 0; i < people; ++i) {
    GameCore core;
    core.who = id_of(i);
    core.state = DevStates::mid_game();
    core.section<Profile>("profile").set("name", "Player" + std::to_string(i));
    core.add_res("diamonds", 1e6);
    for (size_t letter = 0; letter < MailRules::MAX_MAIL; ++letter) {
      Dict report;
      for (int round = 0; round < 12; ++round) {
        report.set("round_" + std::to_string(round),
                   Dict{{"inf_1", random.below(400)}, {"power", random.unit()}});
      }
      MailRules::send(core, "Victory: Raider camp Lv. 4"_t, "Loot travels home with the squad."_t,
                      {}, "report", report);
    }
    const std::string key = std::to_string(100 + i / OF_ONE_ALLIANCE);
    const bool founds = i % OF_ONE_ALLIANCE == 0;
    const GuildOperation operation = founds ? GuildRules::create : GuildRules::apply;
    const CommandResult joined = operation({EditMap<Guild>(guilds), core.who, core,
                                            founds ? Dict{{"name", "Wolves " + key}, {"tag", key}}
                                                   : Dict{{"index", read_whole(key)}}});
    if (!joined) std::abort();
    core.state.set("guild", guilds[key]);
    AllianceRules::enter(core, read_whole(key));
    core.state.remove("guild");
    core.state.remove("world");
    records.push_back({"state", core.who, to_json(core.state)});
    records.push_back({"account", core.who,
                       to_json(Dict{{"id", core.who},
                                    {"name", core.section<Profile>("profile")["name"]},
                                    {"key", sha256("key" + core.who)},
                                    {"joined", i}})});
  }
  for (auto [key, guild] : guilds) {
    records.push_back({"guild", std::string(key), to_json(guild)});
    const int first = static_cast<int>(read_whole(key) - 100) * OF_ONE_ALLIANCE;
    for (const char* kind : {"ally:", "notice:", "officers:"}) {
      const View<> channel{{"msgs", full_chat(first, OF_ONE_ALLIANCE)}, {"last", 100}};
      records.push_back({"channel", kind + std::string(key), to_json(channel)});
    }
  }
  for (int group = 0; group < people / 4; ++group) {
    const int first = group * 4 % (people - OF_ONE_GROUP);
    List members;
    for (int i = 0; i < OF_ONE_GROUP; ++i) members.add(id_of(first + i));
    const View<> channel{{"title", "Group"},
                         {"owner", members[0]},
                         {"members", members},
                         {"msgs", full_chat(first, OF_ONE_GROUP)},
                         {"last", 100}};
    records.push_back({"channel", "group:" + std::to_string(group + 1), to_json(channel)});
  }
  return records;
}

}  // namespace kelbrin
