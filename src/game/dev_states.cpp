// The developers' preset.
#include "game/dev_states.h"

#include "game/commands.h"

namespace kelbrin {

Dict DevStates::mid_game() {
  Edit<SavedGame> state = GameCommands::new_state();
  const double now = state.num("clock");
  constexpr double HOUR = 3600;

  constexpr std::pair<std::string_view, int64_t> LEVELS[] = {
      {"hq", 12},       {"refinery_1", 12}, {"steel_1", 11}, {"derrick_1", 10}, {"derrick_2", 9},
      {"derrick_3", 8}, {"barracks", 12},   {"factory", 11}, {"artillery", 10}, {"hospital", 10},
      {"recruit", 9},   {"comms", 9},       {"lab", 11},     {"command", 10},   {"depot", 9},
      {"power", 11},    {"radar", 8},       {"tesla_1", 10}, {"tesla_2", 8}};
  Dict slots;
  for (const auto& [slot, level] : LEVELS) {
    slots.set(slot, Edit<Plot>{{"level", level}, {"since", now - 3 * HOUR}});
  }
  const auto hero = [](int level, int stars) {
    return Edit<HeroRecord>{{"level", level}, {"xp", 0}, {"stars", stars}};
  };

  state.set("slots", slots);
  state.set("res",
            Dict{{"gold", 2400000}, {"steel", 1300000}, {"oil", 540000}, {"diamonds", 4320}});
  state.set("troops", Dict{{"inf_4", 1800}, {"tank_4", 1200}, {"art_4", 900}, {"inf_3", 600}});
  state.set("heroes", Dict{{"grach", hero(24, 2)},
                           {"sokol", hero(20, 2)},
                           {"shkval", hero(18, 1)},
                           {"orudin", hero(12, 1)}});
  state.set("squad", List{"shkval", "sokol", "orudin"});
  state.set("conquest", Dict{{"stage", 27}, {"loot_since", now - 5 * HOUR}});
  state.set("quests", Edit<QuestRecord>{{"main", 22}});
  state.own_record<Profile>("profile").set("vip_points", 1600);
  state.set("builds", List{Edit<Job>{{"slot", "hq"},
                                     {"to", 13},
                                     {"start", now - 600},
                                     {"end", now + 5400},
                                     {"total", 6000},
                                     {"helps", 0}}});
  state.set("alliance", Dict{{"id", 0},
                             {"joined", now - 24 * HOUR},
                             {"points", 820},
                             {"gift_at", now},
                             {"others_at", now}});
  return state.handle();
}

}  // namespace kelbrin
