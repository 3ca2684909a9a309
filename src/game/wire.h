// What the messages between clients and the game server hold, kind by kind, for both sides. Moments
// are Unix times of the server. An "error" travels as I18n::show reads it.
//
//   say<Wire::Say>(…, {{"c", channel}, {"text", text}});
//   void on_say(…, const View<Wire::Say>& message);
#pragma once

#include <string_view>

#include "core/record.h"
#include "game/command_names.h"
#include "game/message_kinds.h"
#include "game/records.h"

namespace kelbrin::Wire {

// Each message names its kind in "t"; those of one kind that go both ways have a record each way.
template <const std::string_view& NAME>
struct Message : Record {
  static constexpr std::string_view KIND = NAME;
};

template <class M>
using Fields = std::initializer_list<typename Edit<M>::Item>;

// The message with these fields.
template <class M>
Edit<M> make(Fields<M> fields) {
  Dict message{{"t", M::KIND}};
  for (const auto& field : fields) message.set(field.name, field.value);
  return message;
}

// clang-format off: one member a line

// ── Session: what the client says ───────────────────────────────────────────────────────────────

struct SignUp : Record {
  static constexpr Member MEMBERS[] = {
      {"name", TEXT},
      {"year", NUMBER},    // of birth
      {"month", NUMBER},   // may be missing, like the day
      {"day", NUMBER},
      {"gender", TEXT},    // "m", "f" or "-"
      {"password", TEXT},
  };
};

struct Hello : Message<MessageKind::HELLO> {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},                      // of the player
      {"key", TEXT},
      {"device", TEXT},
      {"os", TEXT},
      {"reg", RECORD, SignUp::MEMBERS},  // only to sign up
  };
};

struct Login : Message<MessageKind::LOGIN> {
  static constexpr Member MEMBERS[] = {
      {"name", TEXT},
      {"password", TEXT},
  };
};

struct SetPassword : Message<MessageKind::SET_PASSWORD> {
  static constexpr Member MEMBERS[] = {
      {"password", TEXT},
  };
};

struct Ping : Message<MessageKind::PING> {
  static constexpr Member MEMBERS[] = {
      {"rtt", NUMBER},    // ms, -1 until measured; only from browsers
      {"touched", FLAG},  // the player is there and wants to see what is true now
  };
};

// ── and the server ──────────────────────────────────────────────────────────────────────────────

// Somebody has to sign in or up.
struct Register : Message<MessageKind::REGISTER> {
  static constexpr Member MEMBERS[] = {
      {"error", TEXT},
      {"error_key", TEXT},
      {"error_args", LIST},
  };
};

struct LoginAnswer : Message<MessageKind::LOGIN> {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},          // missing when refused
      {"waits", FLAG},       // the answer is still to come, and the error says why
      {"key", TEXT},
      {"error", TEXT},
      {"error_key", TEXT},
      {"error_args", LIST},
  };
};

struct PasswordAnswer : Message<MessageKind::PASSWORD> {
  static constexpr Member MEMBERS[] = {
      {"error", TEXT},
      {"error_key", TEXT},
      {"error_args", LIST},
      {"ok", FLAG},
  };
};

struct Pong : Message<MessageKind::PONG> {
  static constexpr Member MEMBERS[] = {
      {"now", NUMBER},
  };
};

struct Denied : Message<MessageKind::DENIED> {
  static constexpr Member MEMBERS[] = {
      {"why", TEXT},  // "replaced", "key", "banned" or another reason
  };
};

// ── The player's game and the shared world ──────────────────────────────────────────────────────

struct Home : Record {
  static constexpr Member MEMBERS[] = {
      {"cell", LIST},
  };
};

struct Welcome : Message<MessageKind::WELCOME> {
  static constexpr Member MEMBERS[] = {
      {"key", TEXT},                            // empty: the known one goes on
      {"admin", FLAG},
      {"now", NUMBER},
      {"settings", MAP},
      {"duel", FLAG},                           // one of his still runs
      {"players", LIST, OtherPlayer::MEMBERS},  // the nearest; the others follow as "player"
      {"marches", MAP},                         // of these, by player
      {"you", RECORD, Home::MEMBERS},
      {"state", RECORD, SavedGame::MEMBERS},    // the whole game
  };
};

struct Act : Message<MessageKind::ACT> {
  static constexpr Member MEMBERS[] = {
      {"cmd", TEXT},
      {"args", RECORD, CommandArgs::MEMBERS},
      {"rid", NUMBER},                         // of this request
  };
};

struct Result : Message<MessageKind::RESULT> {
  static constexpr Member MEMBERS[] = {
      {"rid", NUMBER},
      {"result", MAP},  // a CommandResult
  };
};

struct State : Message<MessageKind::STATE> {
  static constexpr Member MEMBERS[] = {
      {"state", RECORD, SavedGame::MEMBERS},  // the whole game
      {"topics", LIST},
      {"notices", LIST},
      {"notice_keys", LIST},                  // beside the notices: a message, or nothing
      {"rewards", LIST, GivenReward::MEMBERS},
      {"news", LIST, NewsItem::MEMBERS},
  };
};

struct Settings : Message<MessageKind::SETTINGS> {
  static constexpr Member MEMBERS[] = {
      {"v", MAP},
  };
};

struct Player : Message<MessageKind::PLAYER> {
  static constexpr Member MEMBERS[] = {
      {"p", RECORD, OtherPlayer::MEMBERS},
  };
};

struct PlayerGone : Message<MessageKind::PLAYER_GONE> {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},
  };
};

struct Marches : Message<MessageKind::MARCHES> {
  static constexpr Member MEMBERS[] = {
      {"owner", TEXT},
      {"list", LIST},   // marches without their troops
  };
};

// ── Chats, support, moderation, urgent calls: records ───────────────────────────────────────────

struct ChatLine : Record {
  static constexpr Member MEMBERS[] = {
      {"id", NUMBER},  // counts up in its channel
      {"from", TEXT},  // player
      {"name", TEXT},  // his, when he wrote it
      {"text", TEXT},
      {"at", NUMBER},
  };
};

struct ChatMember : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},
      {"name", TEXT},
      {"avatar", NUMBER},
  };
};

struct Channel : Record {
  static constexpr Member MEMBERS[] = {
      {"c", TEXT},                             // its id
      {"title", TEXT},                         // of groups
      {"owner", TEXT},                         // of groups
      {"members", LIST, ChatMember::MEMBERS},
      {"msgs", LIST, ChatLine::MEMBERS},       // oldest first
      {"read", NUMBER},                        // the last line that this player has read
      {"write", FLAG},                         // may he?
  };
};

struct SupportLine : Record {
  static constexpr Member MEMBERS[] = {
      {"from", TEXT},  // "admin" or the player
      {"text", TEXT},
      {"at", NUMBER},
  };
};

struct SupportThread : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},                          // player
      {"name", TEXT},
      {"msgs", LIST, SupportLine::MEMBERS},
      {"unread", NUMBER},                    // lines of the player
      {"online", FLAG},
  };
};

// What an admin sees about a player.
struct PlayerCard : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},
      {"name", TEXT},
      {"admin", FLAG},
      {"online", FLAG},
      {"seen", NUMBER},     // left the game
      {"banned", FLAG},
      {"device", TEXT},     // and its system
      {"born", NUMBER},     // year
      {"gender", TEXT},     // "m", "f" or "-"
      {"joined", NUMBER},
      {"hq", NUMBER},       // level
      {"power", NUMBER},
      {"troops", NUMBER},   // at home
      {"alliance", TEXT},   // name, empty without one
      {"buildings", LIST},
      {"birthday", TEXT},   // "2001-12-31", where it is known
      {"gold", NUMBER},
      {"steel", NUMBER},
      {"oil", NUMBER},
      {"diamonds", NUMBER},
  };
};

// A row of the list that tells an admin who is banned.
struct PlayerRow : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},
      {"name", TEXT},
      {"banned", FLAG},
  };
};

// A CommandResult.
struct AdminResult : Record {
  static constexpr Member MEMBERS[] = {
      {"ok", FLAG},
      {"error", TEXT},
      {"error_key", TEXT},
      {"error_args", LIST},
      {"players", LIST, PlayerRow::MEMBERS},    // of "players"
      {"player", RECORD, PlayerCard::MEMBERS},  // of "card"
  };
};

struct OpenCall : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},    // to answer it
      {"role", TEXT},  // "admin" or the alliance's tag
      {"name", TEXT},  // who calls
      {"text", TEXT},  // what he calls
      {"at", NUMBER},  // when he called
  };
};

struct OwnCall : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},
      {"text", TEXT},
      {"total", NUMBER},  // players it went to
      {"acks", LIST},     // names of those who have answered
  };
};

// ── What the client says ────────────────────────────────────────────────────────────────────────

struct SayWorld : Message<MessageKind::CHAT_WORLD> {
  static constexpr Member MEMBERS[] = {
      {"text", TEXT},
  };
};

struct Say : Message<MessageKind::CHAT_SAY> {
  static constexpr Member MEMBERS[] = {
      {"c", TEXT},
      {"text", TEXT},
  };
};

struct Read : Message<MessageKind::CHAT_READ> {
  static constexpr Member MEMBERS[] = {
      {"c", TEXT},
      {"id", NUMBER},  // up to this line
  };
};

struct Sync : Message<MessageKind::CHAT_SYNC> {};

struct GroupNew : Message<MessageKind::CHAT_GROUP_NEW> {
  static constexpr Member MEMBERS[] = {
      {"title", TEXT},
      {"ids", LIST},    // players
  };
};

struct GroupRename : Message<MessageKind::CHAT_GROUP_RENAME> {
  static constexpr Member MEMBERS[] = {
      {"c", TEXT},
      {"title", TEXT},
  };
};

struct GroupAdd : Message<MessageKind::CHAT_GROUP_ADD> {
  static constexpr Member MEMBERS[] = {
      {"c", TEXT},
      {"ids", LIST},  // players
  };
};

struct GroupLeave : Message<MessageKind::CHAT_GROUP_LEAVE> {
  static constexpr Member MEMBERS[] = {
      {"c", TEXT},
  };
};

struct SaySupport : Message<MessageKind::CHAT_ADMIN> {
  static constexpr Member MEMBERS[] = {
      {"text", TEXT},
      {"to", TEXT},    // player; only from an admin
  };
};

struct ReadSupport : Message<MessageKind::CHAT_ADMIN_READ> {
  static constexpr Member MEMBERS[] = {
      {"with", TEXT},  // player
  };
};

struct Admin : Message<MessageKind::ADMIN> {
  static constexpr Member MEMBERS[] = {
      {"cmd", TEXT},  // "players", "card", "ban" or "unban"
      {"id", TEXT},   // player
  };
};

struct Call : Message<MessageKind::CALL> {
  static constexpr Member MEMBERS[] = {
      {"text", TEXT},
      {"to", TEXT},        // player
      {"alliance", FLAG},
  };
};

struct CallAck : Message<MessageKind::CALL_ACK> {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},
  };
};

// ── and the server ──────────────────────────────────────────────────────────────────────────────

struct WorldChat : Message<MessageKind::WORLD_CHAT> {
  static constexpr Member MEMBERS[] = {
      {"msgs", LIST, ChatLine::MEMBERS},
  };
};

struct WorldChatAdd : Message<MessageKind::WORLD_CHAT_ADD> {
  static constexpr Member MEMBERS[] = {
      {"m", RECORD, ChatLine::MEMBERS},
  };
};

struct WorldChatSlow : Message<MessageKind::WORLD_CHAT_SLOW> {};

// All channels of the player; long ones follow whole, as "chat_chan".
struct ChatList : Message<MessageKind::CHAT_LIST> {
  static constexpr Member MEMBERS[] = {
      {"chans", LIST, Channel::MEMBERS},
  };
};

struct ChatChannel : Message<MessageKind::CHAT_CHAN> {
  static constexpr Member MEMBERS[] = {
      {"ch", RECORD, Channel::MEMBERS},
  };
};

struct ChatGone : Message<MessageKind::CHAT_GONE> {
  static constexpr Member MEMBERS[] = {
      {"c", TEXT},
  };
};

struct ChatAdd : Message<MessageKind::CHAT_ADD> {
  static constexpr Member MEMBERS[] = {
      {"c", TEXT},
      {"m", RECORD, ChatLine::MEMBERS},
  };
};

struct ChatError : Message<MessageKind::CHAT_ERROR> {
  static constexpr Member MEMBERS[] = {
      {"error", TEXT},
      {"error_key", TEXT},
      {"error_args", LIST},
      {"line", FLAG},        // it was said, not done to a group
  };
};

struct SupportChat : Message<MessageKind::ADMIN_CHAT> {
  static constexpr Member MEMBERS[] = {
      {"msgs", LIST, SupportLine::MEMBERS},
  };
};

struct SupportThreads : Message<MessageKind::ADMIN_CHAT_ALL> {
  static constexpr Member MEMBERS[] = {
      {"threads", LIST, SupportThread::MEMBERS},
  };
};

struct AdminReply : Message<MessageKind::ADMIN_REPLY> {
  static constexpr Member MEMBERS[] = {
      {"cmd", TEXT},
      {"id", TEXT},
      {"r", RECORD, AdminResult::MEMBERS},
  };
};

struct Calls : Message<MessageKind::CALLS> {
  static constexpr Member MEMBERS[] = {
      {"list", LIST, OpenCall::MEMBERS},
  };
};

struct CallStatus : Message<MessageKind::CALL_STATUS> {
  static constexpr Member MEMBERS[] = {
      {"list", LIST, OwnCall::MEMBERS},
  };
};

struct CallResult : Message<MessageKind::CALL_RESULT> {
  static constexpr Member MEMBERS[] = {
      {"ok", FLAG},
      {"error", TEXT},
      {"error_key", TEXT},
      {"error_args", LIST},
  };
};

// ── Arena and duels: what the client says ───────────────────────────────────────────────────────

struct ArenaAsk : Message<MessageKind::ARENA_TOP> {};

struct ArenaFind : Message<MessageKind::ARENA_FIND> {
  static constexpr Member MEMBERS[] = {
      {"tank", TEXT},
  };
};

struct ArenaCancel : Message<MessageKind::ARENA_CANCEL> {};

struct DuelCall : Message<MessageKind::DUEL_CALL> {
  static constexpr Member MEMBERS[] = {
      {"to", TEXT},    // player or "bot_…"
      {"tank", TEXT},
  };
};

struct DuelAnswer : Message<MessageKind::DUEL_ANSWER> {
  static constexpr Member MEMBERS[] = {
      {"from", TEXT},  // the challenger
      {"yes", FLAG},
      {"tank", TEXT},
  };
};

struct DuelInput : Message<MessageKind::DUEL_INPUT> {
  static constexpr Member MEMBERS[] = {
      {"n", NUMBER},   // counts up
      {"p", LIST},     // position in cells
      {"h", NUMBER},   // heading of the hull
      {"tu", NUMBER},  // and of the turret
      {"f", FLAG},     // fires
      {"fc", NUMBER},  // shots so far
      {"l", NUMBER},   // seconds by which the foe is shown late
      {"pg", NUMBER},  // round trip in ms, -1 until measured
      {"s", LIST},     // how far the tank was pushed so far
  };
};

struct DuelReady : Message<MessageKind::DUEL_READY> {
  static constexpr Member MEMBERS[] = {
      {"match", NUMBER},
  };
};

struct DuelNote : Message<MessageKind::DUEL_NOTE> {
  static constexpr Member MEMBERS[] = {
      {"text", TEXT},
  };
};

struct DuelLeave : Message<MessageKind::DUEL_LEAVE> {};

// Both ways: the vote for another duel.
struct DuelAgain : Message<MessageKind::DUEL_AGAIN> {
  static constexpr Member MEMBERS[] = {
      {"yes", FLAG},
  };
};

// ── and the server ──────────────────────────────────────────────────────────────────────────────

struct ArenaRow : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},
      {"name", TEXT},
      {"stars", NUMBER},
      {"rank", NUMBER},
      {"tank", TEXT},
  };
};

struct ArenaTop : Message<MessageKind::ARENA_TOP> {
  static constexpr Member MEMBERS[] = {
      {"rows", LIST, ArenaRow::MEMBERS},
      {"me", RECORD, ArenaRow::MEMBERS},
      {"waiting", FLAG},                  // for an opponent
      {"ladder", FLAG},                   // still on the ladder of bots
      {"tries", NUMBER},                  // left today
      {"bot", NUMBER},                    // the next one of the ladder
      {"players", NUMBER},                // how many there are
  };
};

struct ArenaWait : Message<MessageKind::ARENA_WAIT> {};
struct ArenaCancelled : Message<MessageKind::ARENA_CANCELLED> {};

struct DuelInvite : Message<MessageKind::DUEL_INVITE> {
  static constexpr Member MEMBERS[] = {
      {"from", TEXT},
      {"name", TEXT},
  };
};

struct DuelDeclined : Message<MessageKind::DUEL_DECLINED> {
  static constexpr Member MEMBERS[] = {
      {"by", TEXT},   // the other side
      {"why", TEXT},  // a message id
  };
};

struct DuelFoe : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},    // player or "bot_…"
      {"name", TEXT},
  };
};

// The state of a fight. Its lists hold rows of plain numbers; what is missing is as it was at first.
struct DuelSnapshot : Record {
  static constexpr Member MEMBERS[] = {
      {"tanks", LIST},   // of both sides
      {"shells", LIST},
      {"ev", LIST},      // events of the last steps
      {"win", NUMBER},   // side, -1 while the duel runs
      {"items", LIST},
      {"go", NUMBER},    // seconds until it begins
      {"time", NUMBER},  // for how long it has run, seconds
      {"st", LIST},      // object, stage, object, stage, …
      {"bf", LIST},      // objects on fire
      {"sh", LIST},      // how far both tanks were pushed: x, y, x, y
      // Added by the match host.
      {"ack", LIST},     // the newest input of each side
      {"ping", LIST},    // of each side, ms
      {"n", NUMBER},     // counts up
      {"e0", NUMBER},    // number of the first event
  };
};

struct DuelStart : Message<MessageKind::DUEL_START> {
  static constexpr Member MEMBERS[] = {
      {"match", NUMBER},
      {"side", NUMBER},                   // 0 or 1
      {"map", TEXT},
      {"grid", NUMBER},                   // its signature
      {"foe", RECORD, DuelFoe::MEMBERS},
      {"tanks", LIST},                    // of both sides
      {"state", RECORD, DuelSnapshot::MEMBERS},
      {"ranked", FLAG},
      {"balance", MAP},                   // changes of the duels' numbers
  };
};

struct DuelState : Message<MessageKind::DUEL_STATE> {
  static constexpr Member MEMBERS[] = {
      {"match", NUMBER},
      {"state", RECORD, DuelSnapshot::MEMBERS},
  };
};

struct DuelWait : Message<MessageKind::DUEL_WAIT> {
  static constexpr Member MEMBERS[] = {
      {"match", NUMBER},
      {"side", NUMBER},   // that is away, -1 when none
      {"left", NUMBER},   // seconds
  };
};

struct DuelEnd : Message<MessageKind::DUEL_END> {
  static constexpr Member MEMBERS[] = {
      {"match", NUMBER},
      {"winner", NUMBER},  // side
      {"why", TEXT},       // "hp", "left", "gone" or "noshow"
      {"stats", LIST},     // of both sides
      {"time", NUMBER},    // seconds
      {"arena", NUMBER},   // this player's change of stars
      {"again", FLAG},     // may he ask for another one?
  };
};

// clang-format on

}  // namespace kelbrin::Wire
