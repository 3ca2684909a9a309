// What the server keeps beside the players' games, record by record. Times are on the games' clock,
// in seconds.
#pragma once

#include "core/record.h"
#include "game/wire.h"

namespace kelbrin {

// ── Players ─────────────────────────────────────────────────────────────────────────────────────

struct Account : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},
      {"name", TEXT},  // as `shown_name` writes it
      // Of people. Neither password nor session key can be read from the file.
      {"salt", TEXT},
      {"hash", TEXT},    // of the password, by scrypt
      {"cost", NUMBER},  // of that hash
      {"keys", LIST},    // digests of the session keys, the newest last
      {"key", TEXT},     // only in older files: the one that there was
      {"home", TEXT},    // the household from which he was last here
      {"year", NUMBER},  // of birth, like the next two
      {"month", NUMBER},
      {"day", NUMBER},
      {"gender", TEXT},  // "m", "f" or "-"
      {"device", TEXT},
      {"os", TEXT},
      {"seen", NUMBER},  // left the game
      {"banned", FLAG},
      // Of all.
      {"bot", NUMBER},  // of a computer general
      {"joined", NUMBER},
      {"cell", LIST},  // home: x, y
      {"site", TEXT},  // of the world map, where the home is one
  };
};

// ── Chats ───────────────────────────────────────────────────────────────────────────────────────

// Of an alliance, a group or a pair of players, by channel id.
struct ChannelRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"title", TEXT},    // of groups
      {"owner", TEXT},    // of groups
      {"members", LIST},  // of groups
      {"msgs", LIST, Wire::ChatLine::MEMBERS},
      {"last", NUMBER},  // id of the newest line
      {"read", MAP},     // player → the last line that he has read
  };
};

// What a player and the game admins write each other, by player.
struct SupportRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"msgs", LIST, Wire::SupportLine::MEMBERS},
      {"unread", NUMBER},  // by the admins
  };
};

struct CallRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},       // a number that counts up
      {"from", TEXT},     // player
      {"role", TEXT},     // "admin" or the alliance's tag
      {"text", TEXT},     // what he calls
      {"at", NUMBER},     // when he called
      {"total", NUMBER},  // players it went to
      {"acks", LIST},     // names of those who have answered
      {"open", LIST},     // ids of the others
  };
};

// All that is not a record by itself.
struct ChatRecord : Record {
  static constexpr Member MEMBERS[] = {
      {"world", LIST, Wire::ChatLine::MEMBERS},
      {"world_last", NUMBER},  // id of the newest line
      {"group_last", NUMBER},  // number of the newest group
      {"calls", LIST, CallRecord::MEMBERS},
      {"call_last", NUMBER},
      {"support", MAP},  // only in older files
  };
};

}  // namespace kelbrin
