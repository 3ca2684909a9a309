// What a saved game holds, record by record. Times are on the game clock, in seconds.
#pragma once

#include "core/record.h"

namespace kelbrin {

// clang-format off: one member a line

// ── Player ──────────────────────────────────────────────────────────────────────────────────────

struct Profile : Record {
  static constexpr Member MEMBERS[] = {
      {"name", TEXT},
      {"avatar", NUMBER},      // 0: by the name, else a place in the list of faces
      {"renamed", FLAG},       // the first change of the name is free
      {"created", NUMBER},     // when the game began
      {"vip_points", NUMBER},
      {"vip_day", NUMBER},     // game day of the last VIP chest
      {"arena_tank", TEXT},    // kind that fights duels
      {"skin_march", TEXT},    // look of the columns on the world map
  };
};

// Stronger production, camouflage, a second builder …, by what it helps.
struct Boost : Record {
  static constexpr Member MEMBERS[] = {
      {"pct", NUMBER},  // as a fraction
      {"end", NUMBER},
  };
};

// ── Base ────────────────────────────────────────────────────────────────────────────────────────

struct Plot : Record {
  static constexpr Member MEMBERS[] = {
      {"level", NUMBER},
      {"since", NUMBER},  // when it was collected from
  };
};

// What takes its time: a build, a training batch, the healing of the wounded, a research.
struct Job : Record {
  static constexpr Member MEMBERS[] = {
      {"slot", TEXT},     // of a build: the plot
      {"node", TEXT},     // of a research
      {"to", NUMBER},     // the level that a build or a research ends with
      {"troop", TEXT},    // of a training
      {"count", NUMBER},  // of a training
      {"troops", MAP},    // of the healing: troop → count
      {"start", NUMBER},
      {"end", NUMBER},
      {"total", NUMBER},  // seconds, without what has sped it up
      {"helps", NUMBER},  // of a build: by allies
  };
};

struct ResearchRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"levels", MAP},                   // node → level
      {"active", RECORD, Job::MEMBERS},
  };
};

// ── Army and heroes ─────────────────────────────────────────────────────────────────────────────

struct HeroRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"level", NUMBER},
      {"xp", NUMBER},     // towards the next level
      {"stars", NUMBER},
  };
};

struct RecruitRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"normal", NUMBER},   // heroes and items drawn so far
      {"elite", NUMBER},
      {"free_at", NUMBER},  // when the next one costs nothing
  };
};

// ── Quests, events, shop ────────────────────────────────────────────────────────────────────────

// What the player has reached in the latest run of an event.
struct EventRun : Record {
  static constexpr Member MEMBERS[] = {
      {"day", NUMBER},     // the first game day of the run; of the login streak the latest one
      {"points", NUMBER},
      {"claimed", LIST},   // places of the goals
      // Of the login streak.
      {"streak", NUMBER},       // days in a row
      {"claimed_day", NUMBER},
  };
};

struct QuestRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"main", NUMBER},  // place in the chain
  };
};

struct DailyRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"day", NUMBER},    // game day of all that follows
      {"counters", MAP},  // of actions
      {"claimed", LIST},  // missions
      {"chests", LIST},   // places of the opened ones
  };
};

struct MerchantStock : Record {
  static constexpr Member MEMBERS[] = {
      {"period", NUMBER},     // eight hours of game time, counted
      {"seed", NUMBER},       // of the offers; read by no rule
      {"bought", LIST},       // places of the offers
      {"refreshes", NUMBER},
  };
};

struct ShopRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"bought", MAP},                               // product → times
      {"daily_day", NUMBER},                         // game day of the next one
      {"daily_count", MAP},                          // bundle → times
      {"merchant", RECORD, MerchantStock::MEMBERS},
  };
};

// ── Fights ──────────────────────────────────────────────────────────────────────────────────────

struct BossStats : Record {
  static constexpr Member MEMBERS[] = {
      {"atk", NUMBER},
      {"def", NUMBER},
      {"hp", NUMBER},
  };
};

// One of the two armies in a battle.
struct BattleSide : Record {
  static constexpr Member MEMBERS[] = {
      {"troops", MAP},   // troop → count
      {"heroes", LIST},  // ids
      {"levels", MAP},   // hero → [level, stars]
      // key → fraction: inf_, tank_, art_ and all_ with atk, def and hp, and atk_all
      {"bonus", MAP},
      {"boss", RECORD, BossStats::MEMBERS},  // where one fights
  };
};

// A hero's skill at work.
struct BattleEvent : Record {
  static constexpr Member MEMBERS[] = {
      {"side", TEXT},   // "a" or "b"
      {"hero", TEXT},
      {"skill", TEXT},  // its name, a message
      {"kind", TEXT},   // "extra_hit", "backline" or "shield"
  };
};

struct BattleRound : Record {
  static constexpr Member MEMBERS[] = {
      {"round", NUMBER},                       // from 1
      {"a", MAP},                              // troop → count after it
      {"b", MAP},
      {"events", LIST, BattleEvent::MEMBERS},
  };
};

// Side a attacks, side b defends.
struct BattleReport : Record {
  static constexpr Member MEMBERS[] = {
      {"win", FLAG},                           // the attacker's
      {"rounds", LIST, BattleRound::MEMBERS},
      {"last_round", NUMBER},                  // how many there were
      {"a_losses", MAP},                       // troop → count
      {"b_losses", MAP},
      {"a_left", MAP},
      {"b_left", MAP},
      {"damage_a", NUMBER},                    // done by that side
      {"damage_b", NUMBER},
      // Added by the rules that had them fight.
      {"title", TEXT},       // a message
      {"title_key", TEXT},
      {"title_args", LIST},
      {"mine", MAP},         // the player's troops, as they came
      {"enemy", MAP},        // the other side's
      {"heroes", LIST},      // the player's
      {"allies", NUMBER},    // power of a rally's others
      {"plunder", MAP},      // taken from the base in a raid
      {"zapped", MAP},       // raiders that the storm towers knocked out
      {"stage", NUMBER},     // of the conquest
      {"drill", FLAG},       // nobody is lost
      {"reward", MAP},       // for the stage
  };
};

// A squad that marches on the player's base.
struct Raid : Record {
  static constexpr Member MEMBERS[] = {
      {"id", NUMBER},      // counts up
      {"site", TEXT},      // the general's base
      {"level", NUMBER},   // of the site
      {"troops", MAP},
      {"bonus", MAP},      // as in BattleSide
      {"depart", NUMBER},
      {"arrive", NUMBER},
  };
};

struct War : Record {
  static constexpr Member MEMBERS[] = {
      {"attacks", LIST, Raid::MEMBERS},  // on their way
      {"seq", NUMBER},                   // the last id given
      {"next", NUMBER},                  // when one is sent; missing when none is planned
  };
};

struct Conquest : Record {
  static constexpr Member MEMBERS[] = {
      {"stage", NUMBER},       // the next one to fight
      {"loot_since", NUMBER},  // trophies pile up from then on
  };
};

struct Arena : Record {
  static constexpr Member MEMBERS[] = {
      {"stars", NUMBER},
      {"wins", NUMBER},
      {"losses", NUMBER},
      {"bot", NUMBER},         // next one of the ladder
      {"open", FLAG},          // the ladder is behind the player
      {"tries_day", NUMBER},   // game day of the tries used
      {"tries_used", NUMBER},
  };
};

// ── Marches ─────────────────────────────────────────────────────────────────────────────────────

inline constexpr std::string_view MARCH_PHASES[] = {"go", "work", "back"};
using MarchPhase = Name<MARCH_PHASES>;
inline constexpr std::string_view MARCH_KINDS[] = {"field", "camp", "base", "rally"};
using MarchKind = Name<MARCH_KINDS>;

// A squad of the player on the world map.
struct March : Record {
  static constexpr Member MEMBERS[] = {
      {"id", NUMBER},
      {"kind", TEXT, MARCH_KINDS},
      {"site", TEXT},
      {"phase", TEXT, MARCH_PHASES},
      {"rally", NUMBER},   // on marches of that kind
      {"troops", MAP},
      {"hurt", MAP},       // for the hospital at home
      {"heroes", LIST},
      {"tank", TEXT},
      {"loot", MAP},
      {"win", FLAG},       // after its fight
      {"units", NUMBER},   // on other players' marches, whose troops nobody is told
      {"depart", NUMBER},
      {"arrive", NUMBER},
      {"travel", NUMBER},  // seconds of one way
      {"back", NUMBER},    // when it is home, in that phase
      // While it gathers.
      {"work_start", NUMBER},
      {"work_end", NUMBER},
      {"res", TEXT},           // what it gathers: another world has other fields
      {"rate", NUMBER},        // an hour
      {"cap", NUMBER},         // what it takes home at the end
  };
};

// The squad that gathers at a field.
struct FieldHolder : Record {
  static constexpr Member MEMBERS[] = {
      {"who", TEXT},                          // player, empty offline
      {"id", NUMBER},                         // of the march
      {"ally", TEXT},                         // number of the alliance, empty without one
      {"side", RECORD, BattleSide::MEMBERS},
      {"until", NUMBER},
  };
};

// What a driven-off squad will find.
struct Eviction : Record {
  static constexpr Member MEMBERS[] = {
      {"losses", MAP},
      {"by", TEXT},     // name of the player
  };
};

// Another player of the server.
struct OtherPlayer : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},
      {"name", TEXT},
      {"cell", LIST},      // x and y of the base on the map
      {"site", TEXT},      // that the base takes
      {"hq", NUMBER},      // level
      {"avatar", NUMBER},
      {"bot", FLAG},
      {"online", FLAG},
  };
};

// An alliance as everybody sees it.
struct AllianceRow : Record {
  static constexpr Member MEMBERS[] = {
      {"name", TEXT},
      {"tag", TEXT},
      {"open", FLAG},      // anybody may join
      {"people", NUMBER},  // members
      {"power", NUMBER},   // of all of them
      {"leader", TEXT},    // name
      {"apps", LIST},      // players who wait for an answer
  };
};

// One for all players of a server. Everything by site, if not said otherwise.
struct World : Record {
  static constexpr Member MEMBERS[] = {
      {"fields", MAP},                           // what is left
      {"refill", MAP},                           // when an empty field is full again
      {"camps", MAP},                            // when a beaten camp is back
      {"bases", MAP},                            // when a beaten base loses its shield
      {"holders", MAP, FieldHolder::MEMBERS},
      {"evicted", MAP, Eviction::MEMBERS},       // by player and march: "p7:3"
      {"alliances", MAP, AllianceRow::MEMBERS},  // by alliance
      {"balance", MAP},                          // numbers of duels that an administrator changed
  };
};

// ── Alliances ───────────────────────────────────────────────────────────────────────────────────

// A joint attack: gathers, marches, fights.
struct Rally : Record {
  static constexpr Member MEMBERS[] = {
      {"id", NUMBER},      // counts up
      {"leader", TEXT},    // name
      {"site", TEXT},      // target
      {"level", NUMBER},   // of the site
      {"start", NUMBER},   // called
      {"launch", NUMBER},  // marches
      {"arrive", NUMBER},  // fights
      {"power", NUMBER},   // of the simulated allies
      {"in", NUMBER},      // squads of players
      {"with", LIST},      // their names
      {"win", FLAG},       // once one of them has fought: whether any has won
  };
};

struct RallyLogEntry : Record {
  static constexpr Member MEMBERS[] = {
      {"site", TEXT},     // target
      {"level", NUMBER},  // of the site
      {"leader", TEXT},   // name
      {"win", FLAG},      // was it destroyed?
      {"with", LIST},     // names of the players in it
      {"time", NUMBER},   // of the fight
  };
};

struct GuildInfo : Record {
  static constexpr Member MEMBERS[] = {
      {"name", TEXT},
      {"tag", TEXT},
      {"open", FLAG},       // anybody may join
      {"leader", TEXT},
      {"created", NUMBER},
  };
};

struct GuildMember : Record {
  static constexpr Member MEMBERS[] = {
      {"rank", NUMBER},  // 1 to 5
      // Brought up to date by the server.
      {"name", TEXT},
      {"power", NUMBER},
      {"online", FLAG},
      {"bot", FLAG},
  };
};

// Somebody who asks to join.
struct GuildApplication : Record {
  static constexpr Member MEMBERS[] = {
      {"name", TEXT},
      {"power", NUMBER},
      {"hq", NUMBER},     // level
      {"at", NUMBER},
  };
};

struct GuildTech : Record {
  static constexpr Member MEMBERS[] = {
      {"level", NUMBER},
      {"xp", NUMBER},     // towards the next one
  };
};

// A member's request to speed up a job.
struct HelpRequest : Record {
  static constexpr Member MEMBERS[] = {
      {"left", NUMBER},  // helps it can still get
      {"got", NUMBER},
      // Offline, where simulated allies help.
      {"next", NUMBER},  // when the next one does
      // Among players.
      {"owner", TEXT},    // player
      {"name", TEXT},     // the player's
      {"timer", TEXT},    // of the job
      {"what", TEXT},     // its name
      {"total", NUMBER},  // seconds of the whole job
      {"fresh", NUMBER},  // helps that are not used yet
      {"by", LIST},       // players who helped
      {"names", LIST},    // theirs, the newest ones
  };
};

// A chest that a purchase brought to all other members.
struct GuildGift : Record {
  static constexpr Member MEMBERS[] = {
      {"n", NUMBER},   // counts up
      {"kind", TEXT},  // item
      {"from", TEXT},  // name
      {"by", TEXT},    // player
  };
};

// What the members of an alliance share. Offline it has only one.
struct Guild : Record {
  static constexpr Member MEMBERS[] = {
      {"v", NUMBER},
      {"info", RECORD, GuildInfo::MEMBERS},         // of one that players made
      {"people", MAP, GuildMember::MEMBERS},
      {"apps", MAP, GuildApplication::MEMBERS},
      {"level", NUMBER},
      {"xp", NUMBER},                               // towards the next level
      {"tech", MAP, GuildTech::MEMBERS},
      {"help", MAP, HelpRequest::MEMBERS},          // by player and timer: "p7:build:hq"
      {"gifts", LIST, GuildGift::MEMBERS},
      {"gift_n", NUMBER},                           // the last one given
      {"rallies", LIST, Rally::MEMBERS},
      {"rally_log", LIST, RallyLogEntry::MEMBERS},  // newest first
      {"rally_next", NUMBER},                       // 0: not scheduled
      {"rally_id", NUMBER},                         // the last one given
  };
};

struct AllianceGift : Record {
  static constexpr Member MEMBERS[] = {
      {"id", NUMBER},
      {"kind", TEXT},  // item
      {"from", TEXT},  // name
  };
};

// The player's part in an alliance. What a member has earned stays after leaving.
struct Membership : Record {
  static constexpr Member MEMBERS[] = {
      {"id", NUMBER},                           // of the alliance; missing outside one
      {"joined", NUMBER},
      {"welcomed", FLAG},                       // the first present was given
      {"points", NUMBER},                       // to spend in the alliance's store
      {"donates", NUMBER},
      {"donate_day", NUMBER},                   // game day of these donations
      {"helps_today", NUMBER},
      {"helps_day", NUMBER},
      {"requests", MAP, HelpRequest::MEMBERS},  // offline, by timer
      {"others", NUMBER},                       // simulated requests that wait for help
      {"others_at", NUMBER},                    // when the last one came
      {"gifts", LIST, AllianceGift::MEMBERS},   // not opened yet
      {"gift_at", NUMBER},                      // when the last simulated one came
      {"gift_seen", NUMBER},                    // number of the last one taken over
      {"rally_marches", MAP},                   // rally → the player's march in it
      {"rally_seen", NUMBER},                   // newest one told in the news
  };
};

// ── Letters and news ────────────────────────────────────────────────────────────────────────────

struct Letter : Record {
  static constexpr Member MEMBERS[] = {
      {"id", NUMBER},
      {"kind", TEXT},                             // "system" or "report"
      {"time", NUMBER},
      {"read", FLAG},
      {"attach", MAP},                            // a reward
      {"claimed", FLAG},
      {"archived", FLAG},
      {"title", TEXT},                            // a message, as is the body
      {"title_key", TEXT},
      {"title_args", LIST},
      {"body", TEXT},
      {"body_key", TEXT},
      {"body_args", LIST},
      {"report", RECORD, BattleReport::MEMBERS},
  };
};

// What a player has just been given, on its way to him; not saved.
struct GivenReward : Record {
  static constexpr Member MEMBERS[] = {
      {"items", MAP},
      {"title", TEXT},       // a message
      {"title_key", TEXT},
      {"title_args", LIST},
  };
};

// Shown for some seconds and not saved.
struct NewsItem : Record {
  static constexpr Member MEMBERS[] = {
      {"kind", TEXT},        // "gather", "win", "loss", "home", "info" or "attack"
      {"title", TEXT},       // a message, as is the text
      {"title_key", TEXT},
      {"title_args", LIST},
      {"text", TEXT},
      {"key", TEXT},
      {"args", LIST},
      {"icon", TEXT},        // file
      {"target", TEXT},      // what a tap opens
      {"loot", MAP},
      {"until", NUMBER},     // from then on it is no news any more
  };
};

// ── The whole game ──────────────────────────────────────────────────────────────────────────────

// How a computer player plays.
struct BotPlan : Record {
  static constexpr Member MEMBERS[] = {
      {"n", NUMBER},         // its number
      {"alliance", NUMBER},  // which it will join
      {"next", NUMBER},      // when it looks at its game again
      {"shift", NUMBER},     // hours by which its day is moved
  };
};

// Which sections a saved game has. GameCore::section, list and map give them out.
struct SavedGame : Record {
  static constexpr Member MEMBERS[] = {
      {"v", NUMBER},           // format, GameCore::VERSION
      {"clock", NUMBER},       // game time
      {"saved_unix", NUMBER},  // system time of the last save
      {"rng", NUMBER},         // state of the generator behind every roll

      {"profile", RECORD, Profile::MEMBERS},
      {"res", MAP},                           // resource → amount
      {"items", MAP},                         // item → count
      {"boosts", MAP, Boost::MEMBERS},        // bonus → what adds to it for a while
      {"counters", MAP},                      // what was done → how often, ever
      {"tips", MAP},

      {"slots", MAP, Plot::MEMBERS},                  // where a building stands → the building
      {"builds", LIST, Job::MEMBERS},
      {"research", RECORD, ResearchRecord::MEMBERS},

      {"troops", MAP},                              // troop → count at home
      {"wounded", MAP},
      {"training", MAP, Job::MEMBERS},              // building → what it trains
      {"healing", RECORD, Job::MEMBERS},
      {"heroes", MAP, HeroRecord::MEMBERS},
      {"squad", LIST},                              // ids of heroes
      {"recruit", RECORD, RecruitRecord::MEMBERS},

      {"quests", RECORD, QuestRecord::MEMBERS},
      {"daily", RECORD, DailyRecord::MEMBERS},
      {"events", MAP, EventRun::MEMBERS},
      {"shop", RECORD, ShopRecord::MEMBERS},

      {"marches", LIST, March::MEMBERS},
      {"march_seq", NUMBER},                    // the last id given
      {"world", RECORD, World::MEMBERS},
      {"world_v", NUMBER},                      // WorldMap::version()
      {"war", RECORD, War::MEMBERS},
      {"conquest", RECORD, Conquest::MEMBERS},
      {"arena", RECORD, Arena::MEMBERS},

      {"alliance", RECORD, Membership::MEMBERS},
      {"guild", RECORD, Guild::MEMBERS},

      {"mail", LIST, Letter::MEMBERS},    // newest first
      {"mail_seq", NUMBER},               // the last id given
      {"bot", RECORD, BotPlan::MEMBERS},  // of computer players only
  };
};

// clang-format on

}  // namespace kelbrin
