// World chat, support threads and urgent calls.
#include "server/server_chat.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "core/clock.h"
#include "game/command_result.h"
#include "game/i18n.h"
#include "game/rules/guild_rules.h"
#include "server/chat_lines.h"

namespace kelbrin {

const MessageRow<ServerChat, const std::string&> ServerChat::MESSAGES[] = {
    on<&ServerChat::on_world_line>, on<&ServerChat::on_support>,  on<&ServerChat::on_support_read>,
    on<&ServerChat::on_call>,       on<&ServerChat::on_call_ack>,
};

bool ServerChat::on_message(const std::string& player, const View<>& message) {
  const int64_t groups = channels.last_group;
  const bool known =
      hand_out(MESSAGES, *this, message, player) || channels.on_message(player, message);
  unsaved |= channels.last_group != groups;
  return known;
}

void ServerChat::greet(const std::string& player) {
  world_.say<Wire::WorldChat>(player, {{"msgs", world_lines_}});
  channels.sync(player);
  send_support(player);
  threads_changed_ = true;
  send_calls(player);
}

// ── World ───────────────────────────────────────────────────────────────────────────────────────

void ServerChat::on_world_line(const std::string& player, const View<Wire::SayWorld>& message) {
  const std::string text = ChatLines::clean(message.view("text"));
  if (text.empty()) return;
  if (!world_pace_.take(player)) {
    world_.say<Wire::WorldChatSlow>(player, {});
    return;
  }
  const Edit<Wire::ChatLine> line{{"id", ++last_world_line_},
                                  {"from", player},
                                  {"name", world_.name_of(player)},
                                  {"text", text},
                                  {"at", world_.now()}};
  ChatLines::add(world_lines_, line);
  unsaved = true;
  world_.send_to_all(Wire::make<Wire::WorldChatAdd>({{"m", line}}));
}

// ── Support ─────────────────────────────────────────────────────────────────────────────────────

void ServerChat::send_support(const std::string& player) {
  world_.say<Wire::SupportChat>(player, {{"msgs", threads_[player].list("msgs")}});
}

// The one that the admin reads is whole; of the others he needs the newest lines, first of all
// where players wait.
void ServerChat::send_threads(const std::string& admin) {
  struct Thread {
    std::string id;
    View<SupportRecord> record;
    std::tuple<bool, bool, double> rank() const {
      const auto lines = record.records<Wire::SupportLine>("msgs");
      return {reads, record.whole("unread") > 0, lines[-1].num("at")};
    }
    bool reads = false;
  };
  std::vector<Thread> order;
  for (auto [id, record] : threads_)
    order.push_back({std::string(id), record, id == reading_[admin]});
  std::ranges::sort(order, std::greater(), &Thread::rank);
  const size_t share = THREADS_BYTES / std::max<size_t>(order.size(), 1);
  size_t room = THREADS_BYTES;
  List threads;
  for (const Thread& thread : order) {
    const Views<> all = thread.record.list("msgs");
    const size_t wanted = thread.reads ? room : std::max(share, ChatLines::bytes_of(all[-1]));
    const Views<> lines = ChatLines::newest(all, wanted);
    const size_t bytes = ChatLines::bytes_of(lines);
    if (bytes > room) break;
    room -= bytes;
    threads.add(Edit<Wire::SupportThread>{{"id", thread.id},
                                          {"name", world_.name_of(thread.id)},
                                          {"msgs", lines},
                                          {"unread", thread.record.whole("unread")},
                                          {"online", world_.is_online(thread.id)}});
  }
  world_.say<Wire::SupportThreads>(admin, {{"threads", threads}});
}

void ServerChat::tell_admins() {
  if (!std::exchange(threads_changed_, false)) return;
  for (const std::string& admin : world_.admins()) send_threads(admin);
}

void ServerChat::on_support(const std::string& player, const View<Wire::SaySupport>& message) {
  const std::string text = ChatLines::clean(message.view("text")), to = message.text("to");
  const bool from_admin = !to.empty();
  if (text.empty()) return;
  if (from_admin && (!world_.is_admin(player) || world_.name_of(to).empty()))
    return world_.refuse(player, "You are not allowed to do this"_t, true);
  if (!from_admin && !support_pace_.take(player))
    return world_.refuse(player, "Too fast — wait a couple of seconds"_t, true);
  const std::string& owner = from_admin ? to : player;
  Edit<SupportRecord> thread = threads_.own(owner);
  ChatLines::add(thread.own_list("msgs"),
                 Edit<Wire::SupportLine>{{"from", from_admin ? std::string("admin") : player},
                                         {"text", text},
                                         {"at", world_.now()}});
  thread.set("unread", from_admin ? 0 : thread.whole("unread") + 1);
  unsaved_threads.insert(owner);
  send_support(owner);
  threads_changed_ = true;
  if (!from_admin) return;
  reading_[player] = owner;
  tell_admins();
}

void ServerChat::on_support_read(const std::string& player,
                                 const View<Wire::ReadSupport>& message) {
  const std::string with = message.text("with");
  if (!world_.is_admin(player) || !threads_.has(with)) return;
  reading_[player] = with;
  Edit<SupportRecord> thread = threads_.own(with);
  if (thread.whole("unread") > 0) unsaved_threads.insert(with);
  thread.set("unread", 0);
  threads_changed_ = true;
  tell_admins();
}

// ── Urgent calls ────────────────────────────────────────────────────────────────────────────────

void ServerChat::send_calls(const std::string& player) {
  List open, own;
  for (size_t i = calls_.size(); i-- > 0;) {
    const View<CallRecord> call = calls_.at(i);
    if (call.list("open").contains(player)) {
      open.add(Edit<Wire::OpenCall>{{"id", call.text("id")},
                                    {"role", call.text("role")},
                                    {"name", world_.name_of(call.view("from"))},
                                    {"text", call.text("text")},
                                    {"at", call["at"]}});
    }
    if (call.view("from") == player) {
      own.add(Edit<Wire::OwnCall>{{"id", call.text("id")},
                                  {"text", call.text("text")},
                                  {"total", call.whole("total")},
                                  {"acks", call.list("acks")}});
    }
  }
  world_.say<Wire::Calls>(player, {{"list", open}});
  world_.say<Wire::CallStatus>(player, {{"list", own}});
}

// Seconds until he may call this one again; whoever else was called meanwhile does not count.
double ServerChat::call_pause(const std::string& player, const std::string& called) {
  const double now = clock().steady();
  std::erase_if(last_call_at_,
                [now](const auto& entry) { return now - entry.second >= CALL_PAUSE; });
  const auto last = last_call_at_.find({player, called});
  return last == last_call_at_.end() ? 0 : CALL_PAUSE - (now - last->second);
}

void ServerChat::on_call(const std::string& player, const View<Wire::Call>& message) {
  constexpr size_t MOST_TEXT = 160, CALLS_KEPT = 20;
  const auto answer = [&](const CommandResult& result) {
    Dict record = result.record().copy();
    record.set("t", Wire::CallResult::KIND);
    world_.send(player, record);
  };
  const std::string text = ChatLines::clean(message.view("text"), MOST_TEXT);
  const std::string key = world_.guild_of(player);
  const View<Guild> guild = world_.guild(key);
  const bool officer = !key.empty() && GuildRules::rank(guild, player) >= GuildRules::OFFICER;
  const bool admin = world_.is_admin(player), alliance = message.flag("alliance");
  const std::string called = alliance ? std::string() : message.text("to");

  List recipients;
  if (alliance) {
    if (!officer) return answer(I18n::err("Requires rank R%d"_t, {GuildRules::OFFICER}));
    for (auto [member, person] : guild.dict("people")) {
      if (member != player) recipients.add(member);
    }
    if (recipients.empty())
      return answer(CommandResult::refused("There is nobody else in the alliance yet"_t));
  } else if (!admin && !(officer && world_.guild_of(called) == key)) {
    return answer(CommandResult::refused("You are not allowed to do this"_t));
  } else if (world_.name_of(called).empty() || called == player) {
    return answer(CommandResult::refused("No player with this name."_t));
  } else {
    recipients.add(called);
  }
  if (text.empty()) return answer(CommandResult::refused("Write what to say first"_t));
  if (const double pause = call_pause(player, called); pause > 0 && !admin)
    return answer(I18n::err("You can call again in %s"_t, {MessageArg::duration(pause)}));
  for (const Value& id : recipients) last_call_at_[{player, id.text()}] = clock().steady();
  last_call_at_[{player, called}] = clock().steady();

  const Edit<CallRecord> call{
      {"id", std::to_string(++last_call_)},
      {"from", player},
      {"role", admin ? std::string("admin") : "[" + GuildRules::info(guild).text("tag") + "]"},
      {"text", text},
      {"at", world_.now()},
      {"total", recipients.size()},
      {"acks", List()},
      {"open", recipients}};
  ChatLines::add(calls_, call, CALLS_KEPT);
  unsaved = true;
  answer(CommandResult::done());
  for (const Value& id : recipients.copy()) send_calls(id.text());
  send_calls(player);
}

void ServerChat::on_call_ack(const std::string& player, const View<Wire::CallAck>& message) {
  for (Edit<CallRecord> call : Edits<CallRecord>(calls_)) {
    List open = call.own_list("open");
    if (call["id"] != message["id"] || !open.contains(player)) continue;
    open.remove(static_cast<size_t>(open.find(player)));
    call.own_list("acks").add(world_.name_of(player));
    unsaved = true;
    send_calls(player);
    send_calls(call.text("from"));
    return;
  }
}

// ── The common record ───────────────────────────────────────────────────────────────────────────

Dict ServerChat::record() const {
  return Edit<ChatRecord>{{"world", world_lines_},
                          {"world_last", last_world_line_},
                          {"group_last", channels.last_group},
                          {"calls", calls_},
                          {"call_last", last_call_}}
      .copy();
}

void ServerChat::load_thread(const std::string& player, Edit<SupportRecord> record) {
  ChatLines::seal(record.own_list("msgs"));
  threads_.set(player, record);
}

void ServerChat::load(const View<ChatRecord>& record) {
  world_lines_ = record.list("world").copy();
  ChatLines::seal(world_lines_);
  last_world_line_ = record.whole("world_last");
  channels.last_group = record.whole("group_last");
  calls_ = record.list("calls").copy();
  last_call_ = record.whole("call_last");
  for (auto [player, thread] : record.dict("support")) {
    load_thread(std::string(player), thread.dict().copy());
    unsaved_threads.emplace(player);
    unsaved = true;
  }
}

}  // namespace kelbrin
