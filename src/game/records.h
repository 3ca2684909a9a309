// What a saved game holds, record by record. Times are on the game clock, in seconds.
#pragma once

#include "core/record.h"

namespace kelbrin {

// ── Player ──────────────────────────────────────────────────────────────────────────────────────

// ── Base ────────────────────────────────────────────────────────────────────────────────────────

// ── Army and heroes ─────────────────────────────────────────────────────────────────────────────

// ── Quests, events, shop ────────────────────────────────────────────────────────────────────────

// ── Fights ──────────────────────────────────────────────────────────────────────────────────────

struct BattleSide : Record {
  static constexpr Member MEMBERS[] = {
      {"troops", MAP},   // troop → count
      {"heroes", LIST},  // ids
      {"levels", MAP},   // hero → [level, stars]
      {"bonus", MAP},    // key → fraction
      {"boss", MAP},     // atk, def, hp
  };
};

struct BattleReport : Record {
  static constexpr Member MEMBERS[] = {
      {"title", TEXT},         // a message
      {"title_key", TEXT},     // its id
      {"title_args", LIST},    // its arguments
      {"win", FLAG},           // the attacker's
      {"mine", MAP},           // the squad as it came: troop → count
      {"enemy", MAP},          // the other side's troops
      {"heroes", LIST},        // of the squad
      {"allies", NUMBER},      // power of a rally's others
      {"a_losses", MAP},       // of the attacker
      {"b_losses", MAP},       // of the defender
      {"a_left", MAP},         // the attacker's survivors
      {"b_left", MAP},         // the defender's
      {"damage_a", NUMBER},    // done by the attacker
      {"damage_b", NUMBER},    // done by the defender
      {"rounds", LIST},        // for the replay
      {"last_round", NUMBER},  // how many there were
      {"plunder", MAP},        // taken from the base in a raid
      {"zapped", MAP},         // troops that the storm towers knocked out
  };
};

// ── Marches ─────────────────────────────────────────────────────────────────────────────────────

// A squad of the player on the world map.
struct March : Record {
  static constexpr Member MEMBERS[] = {
      {"id", NUMBER},
      {"kind", TEXT},  // "field", "camp", "base" or "rally"
      {"site", TEXT},
      {"phase", TEXT},    // "go", "work" or "back"
      {"rally", NUMBER},  // on marches of that kind
      {"troops", MAP},
      {"hurt", MAP},  // for the hospital at home
      {"heroes", LIST},
      {"tank", TEXT},
      {"loot", MAP},
      {"win", FLAG},      // after its fight
      {"units", NUMBER},  // on other players' marches, whose troops nobody is told
      {"depart", NUMBER},
      {"arrive", NUMBER},
      {"travel", NUMBER},  // seconds of one way
      {"back", NUMBER},    // when it is home, in that phase
      // While it gathers.
      {"work_start", NUMBER},
      {"work_end", NUMBER},
      {"rate", NUMBER},  // an hour
      {"cap", NUMBER},   // what it takes home at the end
  };
};

// The squad that gathers at a field.
struct FieldHolder : Record {
  static constexpr Member MEMBERS[] = {
      {"who", TEXT},   // player, empty offline
      {"id", NUMBER},  // of the march
      {"ally", TEXT},  // number of the alliance, empty without one
      {"side", RECORD, BattleSide::MEMBERS},
      {"until", NUMBER},
  };
};

// What a driven-off squad will find.
struct Eviction : Record {
  static constexpr Member MEMBERS[] = {
      {"losses", MAP},
      {"by", TEXT},  // name of the player
  };
};

// One for all players of a server. Everything by site.
struct World : Record {
  static constexpr Member MEMBERS[] = {
      {"fields", MAP},  // what is left
      {"refill", MAP},  // when an empty field is full again
      {"camps", MAP},   // when a beaten camp is back
      {"bases", MAP},   // when a beaten base loses its shield
      {"holders", MAP, FieldHolder::MEMBERS},
      {"evicted", MAP, Eviction::MEMBERS},  // by player and march: "p7:3"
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

// The alliance's, shared by its members.
struct GuildRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"rallies", LIST, Rally::MEMBERS},
      {"rally_log", LIST, RallyLogEntry::MEMBERS},  // newest first
      {"rally_next", NUMBER},                       // 0: not scheduled
      {"rally_id", NUMBER},                         // the last one given
  };
};

// The player's part in it.
struct Membership : Record {
  static constexpr Member MEMBERS[] = {
      {"rally_marches", MAP},  // rally → the player's march in it
      {"rally_seen", NUMBER},  // newest one told in the news
  };
};

// ── Letters and news ────────────────────────────────────────────────────────────────────────────

}  // namespace kelbrin
