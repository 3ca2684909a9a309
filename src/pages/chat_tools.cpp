// What the chat page does beyond reading and writing: groups, menus, and the game admin's tools.
#include <algorithm>

#include "core/text.h"
#include "game/i18n.h"
#include "kit/modal_card.h"
#include "online/chat_ids.h"
#include "pages/admin_player_card.h"
#include "pages/chat_page.h"
#include "pages/chat_talks.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

bool is_group(std::string_view channel) {
  return ChatIds::kind_of(channel) == ChatIds::GROUP;
}

std::string world_target(const std::string& player) {
  return "world:p:" + player;
}

}  // namespace

// ── Groups ──────────────────────────────────────────────────────────────────────────────────────

void ChatPage::pick_players(const std::string& channel) {
  picking_ = Picking{channel, {}};
  keep_draft();
  search_->text("");
  say_->field()->text("");
  refresh();
}

void ChatPage::show_picking() {
  const bool fresh = picking_->channel.empty();
  const auto& ids = picking_->ids;
  show_head({.letters = "+"}, I18n::text(fresh ? "New group"_t : "Add players"_t),
            I18n::fmt("Picked: %d · tap players, then the arrow"_t, {ids.size()}));
  show_say(net().connected(), "[Group]"_t,
           fresh ? "Group name (optional)"_t : "Tap the arrow to add"_t);
  std::vector<TileRow> rows = ChatTalks::players(search_->text(), picking_->channel);
  for (TileRow& row : rows) {
    if (std::ranges::find(ids, row.id) != ids.end()) row.value = "✓";
  }
  show_rows(rows, "No player with this name."_t);
}

void ChatPage::toggle_player(const std::string& id) {
  if (std::erase(picking_->ids, id) == 0) picking_->ids.push_back(id);
  refresh();
}

void ChatPage::finish_picking(const std::string& title) {
  if (picking_->ids.empty()) return game().notice(I18n::text("Pick at least one player"_t));
  List ids;
  for (const std::string& id : picking_->ids) ids.add(id);
  const std::string& channel = picking_->channel;
  if (channel.empty()) {
    if (!net().chat.chat_group_new(title, ids)) return;
    awaits_group_ = true;
    known_groups_.clear();
    for (const auto& [id, entry] : net().chat.chats) {
      if (is_group(id)) known_groups_.emplace(id);
    }
  } else if (!net().chat.chat_group_add(channel, ids)) {
    return;
  }
  picking_.reset();
  search_->text("");
  say_->field()->text("");
  refresh();
}

// The group that the player has asked for opens as soon as it is there; one that he is no longer in
// closes.
void ChatPage::follow_groups() {
  const ViewMap<Wire::Channel>& chats = net().chat.chats;
  for (const auto& [id, entry] : chats) {
    const std::string group(id);
    if (!awaits_group_ || !is_group(id) || known_groups_.contains(group)) continue;
    // Others may add him to theirs meanwhile.
    if (entry.view("owner") != net().my_id()) continue;
    awaits_group_ = false;
    return open_talk(group, ChatTalks::title_of(group), group);
  }
  if (talk_ && is_group(talk_->channel) && !chats.has(talk_->channel)) {
    picking_.reset();
    close_talk();
  }
}

void ChatPage::rename_group() {
  renaming_ = true;
  keep_draft();
  say_->field()->text(talk_->name)->take_focus();
  refresh();
}

void ChatPage::leave_group() {
  ModalCard::ask(this, "Leave group?"_t, talk_->name, "Leave"_t, [this, channel = talk_->channel] {
    const bool left = net().chat.chat_group_leave(channel);
    if (left && talk_ && talk_->channel == channel) close_talk();
  });
}

// ── Menus ───────────────────────────────────────────────────────────────────────────────────────

bool ChatPage::is_support_thread() const {
  return net().session.admin && talk_ && talk_->channel.empty() && talk_->id != ChatTalks::ADMIN;
}

std::vector<DropMenu::Entry> ChatPage::talk_entries() {
  if (!talk_ || picking_) return {};
  std::vector<DropMenu::Entry> entries;
  if (is_group(talk_->channel)) {
    const View<Wire::Channel> group = net().chat.chats[talk_->channel];
    if (!ChatIds::GROUP_EDIT_OWNER_ONLY || group.view("owner") == net().my_id()) {
      entries.push_back({"Rename"_t, [this] { rename_group(); }});
      entries.push_back({"Add players"_t, [this] { pick_players(talk_->channel); }});
    }
    entries.push_back({"Leave"_t, [this] { leave_group(); }});
    return entries;
  }
  entries.push_back({"Profile"_t, [this] { show_profile(); }});
  if (net().session.admin && talk_->id != ChatTalks::ADMIN) {
    const bool banned = banned_.contains(talk_->id);
    entries.push_back({"Find base"_t, [this] { goto_requested(world_target(talk_->id)); }});
    entries.push_back({banned ? "Unban"_t : "Ban"_t, [this, banned] { ask_ban(!banned); }});
  }
  return entries;
}

std::vector<DropMenu::Entry> ChatPage::say_entries() {
  if (!is_support_thread()) return {};
  return {{"ALERT"_t, [this] { send_alert(); }, trimmed(say_->field()->text()).empty()}};
}

void ChatPage::show_profile() {
  const std::string& id = talk_->id;
  const bool support = id == ChatTalks::ADMIN;
  if (net().session.admin && !support) {
    net().chat.admin_cmd("card", id);
    return;
  }
  auto* card = add<ModalCard>();
  card->closed.connect(*card, [card] { card->free(); });
  card->show_card({.title = harmless(talk_->name),
                   .texture = ChatTalks::face_of(id, talk_->name),
                   .body = support ? Text("The game admin: questions, bugs and ideas."_t)
                                   : Text(ChatTalks::about(id))});
}

// ── The game admin's tools ──────────────────────────────────────────────────────────────────────

void ChatPage::ask_ban(bool ban) {
  ModalCard::ask(this, ban ? "Ban player?"_t : "Unban player?"_t, harmless(talk_->name),
                 ban ? "Ban"_t : "Unban"_t,
                 [ban, id = talk_->id] { net().chat.admin_cmd(ban ? "ban" : "unban", id); });
}

void ChatPage::send_alert() {
  const std::string text = trimmed(say_->field()->text());
  if (text.empty() || !talk_) return;
  if (net().chat.call_send(text, talk_->id)) begin_next_line();
}

void ChatPage::hear_admin_reply(const std::string& command, const std::string& player,
                                const View<Wire::AdminResult>& result) {
  const bool bans = command == "ban" || command == "unban";
  // An open card of the player tells about bans itself.
  const bool told = bans && !all_below<AdminPlayerCard>().empty();
  if (!result.flag("ok")) {
    if ((bans && !told) || command == "card") {
      game().notice(I18n::show(result, I18n::ERROR_FIELDS, "Didn't work"_t));
    }
  } else if (command == "players") {
    banned_.clear();
    for (const View<Wire::PlayerRow> row : result.records<Wire::PlayerRow>("players")) {
      if (row.flag("banned")) banned_.insert(row.text("id"));
    }
    refresh();
  } else if (bans) {
    if (!told) {
      const MessageId done = command == "ban" ? "banned"_t : "unbanned"_t;
      const std::string who = net().others.name_of(player, talk_ ? talk_->name : player);
      game().notice(harmless(who) + " " + I18n::text(done));
    }
    net().chat.admin_cmd("players");
  } else if (command == "card") {
    const auto record = result.record<Wire::PlayerCard>("player");
    AdminPlayerCard* card = AdminPlayerCard::open(*this, record);
    card->write_requested.connect(
        *this, [this, name = record.text("name")](const std::string& id) { open_talk(id, name); });
    card->find_requested.connect(
        *this, [this](const std::string& id) { goto_requested(world_target(id)); });
  }
}

}  // namespace kelbrin
