// What the messages between clients and the game server are called, for both sides. Each message is
// the text of one JSON object that names its kind in "t".
#pragma once

#include <string_view>

namespace kelbrin::MessageKind {

// ── Session. First what the client says, then the server. ───────────────────────────────────────
inline constexpr std::string_view HELLO = "hello";
inline constexpr std::string_view LOGIN = "login";  // and its answer
inline constexpr std::string_view SET_PASSWORD = "set_password";
inline constexpr std::string_view PING = "ping";
inline constexpr std::string_view REGISTER = "register";
inline constexpr std::string_view PASSWORD = "password";
inline constexpr std::string_view WELCOME = "welcome";
inline constexpr std::string_view PONG = "pong";
inline constexpr std::string_view DENIED = "denied";

// ── The player's game and the shared world ──────────────────────────────────────────────────────
inline constexpr std::string_view ACT = "act";
inline constexpr std::string_view RESULT = "result";
inline constexpr std::string_view STATE = "state";
inline constexpr std::string_view SETTINGS = "settings";
inline constexpr std::string_view PLAYER = "player";
inline constexpr std::string_view PLAYER_GONE = "player_gone";
inline constexpr std::string_view MARCHES = "marches";

// ── Chats, support, moderation, urgent calls ────────────────────────────────────────────────────
inline constexpr std::string_view CHAT_WORLD = "chat_world";
inline constexpr std::string_view CHAT_SAY = "chat_say";
inline constexpr std::string_view CHAT_READ = "chat_read";
inline constexpr std::string_view CHAT_SYNC = "chat_sync";
inline constexpr std::string_view CHAT_GROUP_NEW = "chat_group_new";
inline constexpr std::string_view CHAT_GROUP_RENAME = "chat_group_rename";
inline constexpr std::string_view CHAT_GROUP_ADD = "chat_group_add";
inline constexpr std::string_view CHAT_GROUP_LEAVE = "chat_group_leave";
inline constexpr std::string_view CHAT_ADMIN = "chat_admin";
inline constexpr std::string_view CHAT_ADMIN_READ = "chat_admin_read";
inline constexpr std::string_view ADMIN = "admin";
inline constexpr std::string_view CALL = "call";
inline constexpr std::string_view CALL_ACK = "call_ack";
inline constexpr std::string_view WORLD_CHAT = "world_chat";
inline constexpr std::string_view WORLD_CHAT_ADD = "world_chat_add";
inline constexpr std::string_view WORLD_CHAT_SLOW = "world_chat_slow";
inline constexpr std::string_view CHAT_LIST = "chat_list";
inline constexpr std::string_view CHAT_CHAN = "chat_chan";
inline constexpr std::string_view CHAT_GONE = "chat_gone";
inline constexpr std::string_view CHAT_ADD = "chat_add";
inline constexpr std::string_view CHAT_ERROR = "chat_error";
inline constexpr std::string_view ADMIN_CHAT = "admin_chat";
inline constexpr std::string_view ADMIN_CHAT_ALL = "admin_chat_all";
inline constexpr std::string_view ADMIN_REPLY = "admin_reply";
inline constexpr std::string_view CALLS = "calls";
inline constexpr std::string_view CALL_STATUS = "call_status";
inline constexpr std::string_view CALL_RESULT = "call_result";

// ── Arena and duels ─────────────────────────────────────────────────────────────────────────────
inline constexpr std::string_view ARENA_TOP = "arena_top";  // and its answer
inline constexpr std::string_view ARENA_FIND = "arena_find";
inline constexpr std::string_view ARENA_CANCEL = "arena_cancel";
inline constexpr std::string_view DUEL_CALL = "duel_call";
inline constexpr std::string_view DUEL_ANSWER = "duel_answer";
inline constexpr std::string_view DUEL_INPUT = "duel_input";
inline constexpr std::string_view DUEL_READY = "duel_ready";
inline constexpr std::string_view DUEL_NOTE = "duel_note";
inline constexpr std::string_view DUEL_LEAVE = "duel_leave";
inline constexpr std::string_view DUEL_AGAIN = "duel_again";  // both ways
inline constexpr std::string_view ARENA_WAIT = "arena_wait";
inline constexpr std::string_view ARENA_CANCELLED = "arena_cancelled";
inline constexpr std::string_view DUEL_INVITE = "duel_invite";
inline constexpr std::string_view DUEL_DECLINED = "duel_declined";
inline constexpr std::string_view DUEL_START = "duel_start";
inline constexpr std::string_view DUEL_STATE = "duel_state";
inline constexpr std::string_view DUEL_WAIT = "duel_wait";
inline constexpr std::string_view DUEL_END = "duel_end";

// Positions of a duel soon grow old: these may be lost, doubled and overtaken, and never wait.
constexpr bool is_fast(std::string_view kind) {
  return kind == DUEL_INPUT || kind == DUEL_STATE;
}

}  // namespace kelbrin::MessageKind
