// Showing chats, and sending to the one on show.
#include "pages/chat_page.h"

#include <algorithm>

#include "core/text.h"
#include "game/i18n.h"
#include "kit/page_parts.h"
#include "kit/view_shape.h"
#include "online/chat_ids.h"
#include "pages/chat_talks.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr std::string_view WORLD = "world", ALLIANCE = "alliance", PRIVATE = "private";
constexpr std::string_view NEW_GROUP = "new_group";
constexpr double END_SLACK = 40;  // so near to the end the page follows new lines

struct ChatKind {
  std::string_view id;
  MessageId tag, title, note, locked;
};
constexpr ChatKind KINDS[] = {
    {ChatIds::ALLIANCE, "[Alliance]"_t, "Alliance chat"_t,
     "Every member of your alliance reads it."_t, "Join an alliance to chat with its members."_t},
    {ChatIds::NOTICE, "[Notice]"_t, "Alliance notices"_t,
     "R4 and R5 post here, every member reads."_t, "Join an alliance to read its notices."_t},
    {ChatIds::OFFICERS, "[R4/R5]"_t, "R4 and R5"_t, "Only the leader and officers see it."_t,
     "Only R4 and R5 of an alliance see this chat."_t},
    {ChatIds::PRIVATE, "[Private]"_t, {}, "Only the two of you see it."_t, {}},
    {ChatIds::GROUP, "[Group]"_t, {}, "Every member of the group reads it."_t, {}},
};
const ChatKind& kind_row(std::string_view id) {
  const auto* found = std::ranges::find(KINDS, id, &ChatKind::id);
  return found == std::end(KINDS) ? KINDS[0] : *found;
}

constexpr MessageId OFFLINE = "No connection to the server."_t;
constexpr MessageId NO_LINES = "No messages — write first."_t;

ChatBoard& board() {
  return Client::get().chat_board;
}

}  // namespace

Text ChatPage::info_text() const {
  return "World chat is shared by every general on the server. Tap a face or a name to open a "
         "private chat, tap a message to mention its author with @name."_t;
}

// ── Building ────────────────────────────────────────────────────────────────────────────────────

void ChatPage::on_ready() {
  // Built once instead of being filled again and again: what changes is kept by the parts
  // themselves, so that no row is made twice.
  player_ = net().my_id();
  body_ = add<PageBody>([] {});
  build();
  refresh_ = add<Refresh>([this] { show(); });
  menu_ = add<DropMenu>(std::vector<Control*>{dots_, say_->more()});

  tabs_->set_items({{std::string(WORLD), "World"_t},
                    {std::string(ALLIANCE), "Alliance"_t},
                    {std::string(PRIVATE), "Private"_t}});
  tabs_->select(first_tab());
  set_filters();
  connect_controls();
  connect_chats();
  fit();
  online_ = net().connected();
  if (online_) net().chat.chat_sync();
  if (net().session.admin) net().chat.admin_cmd("players");
  show();
}

void ChatPage::build() {
  constexpr double LEAST_TABS = 400, LEAST_ROW = 340;
  constexpr int MOST_ROWS = 3;  // beside each other
  Column* head = body_->head();
  choice_ = head->add<Spread>(LEAST_TABS);
  tabs_ = choice_->add<TabStrip>();
  filter_ = choice_->add<Segmented>();
  build_talk_bar();
  search_ = head->add<TextField>()->name("Search")->placeholder("Find player"_t);
  search_->least({0, CONTROL_H});

  Column* column = body_->column()->expand_y();
  body_->area()->content()->expand_y();
  push_ = column->add<Spacer>();
  log_ = column->add<ChatLog>();
  rows_ = column->add<RowList>(LEAST_ROW, MOST_ROWS);
  say_ = body_->foot()->add<SayBar>();
}

void ChatPage::build_talk_bar() {
  talk_bar_ = body_->head()->add<Panel>()->look("CardPanel");
  talk_room_ = talk_bar_->add<Margins>();
  Row* bar = talk_room_->add(row(16));
  face_ = bar->add<TileIcon>()->cover_art(true)->fit_y(Fit::CENTRE);
  Column* texts = bar->add<Column>()->gap(2)->align(Fit::CENTRE)->expand_x();
  name_ = texts->add(label({}, 24))->font(Font::bold())->ellipsis()->shrinks();
  note_ = texts->add(label({}, 19, DIM, true));
  dots_ = bar->add(icon_button("ui/icons/dots.svg"))->name("Dots");
}

void ChatPage::connect_controls() {
  tabs_->selected.connect(*this, [this](const std::string& tab) {
    set_filters();
    if (tab == PRIVATE && net().session.admin) net().chat.admin_cmd("players");
    refresh();
  });
  filter_->selected.connect(*this, [this](const std::string&) {
    search_->text("");
    refresh();
  });
  search_->text_changed.connect(*this, [this](const std::string&) { refresh(); });
  search_->submitted.connect(*this, [this](const std::string&) { search_->drop_focus(); });
  rows_->picked.connect(this, &ChatPage::row_picked);
  log_->author_opened.connect(
      *this, [this](const std::string& id, const std::string& name) { open_talk(id, name); });
  log_->author_picked.connect(*this, [this](const std::string& name) {
    if (!talk_ && !name.empty() && say_->seen()) say_->mention(name);
  });
  say_->sent.connect(this, &ChatPage::send);
  say_->field()->text_changed.connect(*this, [this](const std::string&) { keep_draft(); });
  say_->emoji_toggled.connect(*this, [this] {
    menu_->close();
    refresh();
  });
  dots_->on_press([this] { menu_->toggle(*dots_, talk_entries()); });
  say_->more()->on_press([this] { menu_->toggle(*say_->more(), say_entries()); });

  squeezed.connect(*this, [this](bool on) {
    squeezed_ = on;
    show();
  });
  tree()->view_resized.connect(this, &ChatPage::fit);

  // Keyboard and emoji take room away: the newest lines stay in view.
  ScrollArea* area = body_->area();
  area->y_bar().value_changed.connect(
      *this, [this, area](double value) { at_end_ = value >= area->y_bar().room() - END_SLACK; });
  area->resized.connect(*this, [this, area] {
    if (at_end_ && log_->visible()) area->scroll_to_end();
  });
}

void ChatPage::connect_chats() {
  Chats& chat = net().chat;
  chat.world_chat_changed.connect(*this, [this] { shows(WORLD) ? refresh() : show_badges(); });
  chat.admin_chat_changed.connect(*this,
                                  [this] { shows(PRIVATE) || talk_ ? refresh() : show_badges(); });
  chat.chats_changed.connect(*this, [this] {
    follow_groups();
    shows(WORLD) ? show_badges() : refresh();
  });
  chat.admin_reply.connect(*this, [this](const std::string& command, const std::string& player,
                                         const View<Wire::AdminResult>& result) {
    hear_admin_reply(command, player, result);
  });
  board().came_back.connect(*this, [this](const std::string& place) {
    keep_draft();
    if (place == writes_to_) show_draft();
  });
  net().others.looks_changed.connect(*this, [this] { refresh(); });
  net().changed.connect(*this, [this] {
    if (std::exchange(online_, net().connected()) == online_) return;
    refresh();
  });
}

// Where somebody has written; a mention in the world chat comes first.
std::string ChatPage::first_tab() const {
  const std::string asked = params.text("tab");
  if (!asked.empty()) return asked == ALLIANCE || asked == PRIVATE ? asked : std::string(WORLD);
  if (!net().connected() || board().has_mention()) return std::string(WORLD);
  if (board().has_admin_unread() || board().has_chat_unread({ChatIds::PRIVATE, ChatIds::GROUP})) {
    return std::string(PRIVATE);
  }
  return std::string(board().has_chat_unread() ? ALLIANCE : WORLD);
}

void ChatPage::set_filters() {
  std::vector<Option> options;
  if (tabs_->current() == ALLIANCE) {
    options = {{std::string(ChatIds::ALLIANCE), "Chat"_t},
               {std::string(ChatIds::NOTICE), "Notices"_t},
               {std::string(ChatIds::OFFICERS), "R4 and R5"_t}};
  } else if (tabs_->current() == PRIVATE) {
    options = {{"all", "All"_t}, {"private", "Private"_t}, {"group", "Group"_t}};
  }
  filter_->set_items(std::move(options));
}

std::string ChatPage::alliance_channel() const {
  for (const auto& [id, channel] : net().chat.chats) {
    if (ChatIds::kind_of(id) == filter_->current()) return std::string(id);
  }
  return {};
}

// ── Showing ─────────────────────────────────────────────────────────────────────────────────────

void ChatPage::show() {
  keep_draft();
  const std::string& tab = tabs_->current();
  const bool talks = talk_ || picking_;
  // Where a keyboard or emoji leave little room, it belongs to what is read.
  const bool crowded = squeezed_ || (say_->shows_emoji() && is_low(tree()->view_size()));
  choice_->visible(!talks && !crowded);
  filter_->visible(tab != WORLD);
  talk_bar_->visible(talks && !crowded);
  dots_->visible(!picking_);
  search_->visible((picking_ || (shows(PRIVATE) && filter_->current() != "group")) &&
                   !(crowded && say_->field()->is_edited()));
  body_->fit();
  say_->more()->visible(is_support_thread());

  const std::string view = tab + "/" + filter_->current() + "/" + (talk_ ? talk_->id : "") +
                           (picking_ ? "/picking" : "");
  const bool turned = std::exchange(view_, view) != view;
  if (turned) at_end_ = true;
  // Old lines go when new ones come. Whoever reads further up shall not notice.
  const Weak<const Control> read(log_->visible() && !at_end_ ? log_->newest() : nullptr);
  body_->area()->hold([read] { return read.get(); }, [this] { show_view(); });
  if (log_->visible() && at_end_) {
    body_->area()->scroll_to_end();
  } else if (turned) {
    body_->area()->scroll_to({});
  }
  show_badges();
}

void ChatPage::show_view() {
  if (picking_) return show_picking();
  if (talk_) return talk_->channel.empty() ? show_support() : show_talk();
  if (tabs_->current() == WORLD) return show_world();
  tabs_->current() == ALLIANCE ? show_alliance() : show_talks();
}

void ChatPage::show_world() {
  const bool available = net().connected() || !net().chat.world_chat.empty();
  show_say(available, "[World]"_t);
  show_lines(board().world(), available ? "Nobody has spoken here yet — say hi!"_t : OFFLINE,
             {"World chat"_t,
              "Every general on the server reads it. Tap a face to write privately, a message to "
              "mention its author."_t});
  board().seen_world();
}

void ChatPage::show_alliance() {
  const ChatKind& kind = kind_row(filter_->current());
  const std::string channel = alliance_channel();
  if (channel.empty()) return show_rows({}, net().connected() ? kind.locked : OFFLINE);
  show_say(net().connected() && net().chat.chats[channel].flag("write"), kind.tag);
  show_lines(board().channel(channel), "No messages yet."_t, {kind.title, kind.note});
  net().chat.chat_read(channel);
}

void ChatPage::show_talks() {
  if (!net().connected()) return show_rows({}, OFFLINE);
  const bool searches = !trimmed(search_->text()).empty();
  std::vector<TileRow> rows = ChatTalks::talks(filter_->current(), search_->text(), banned_);
  if (filter_->current() == "group" && !searches) {
    rows.insert(rows.begin(), {.id = std::string(NEW_GROUP),
                               .title = "New group"_t,
                               .letters = "+",
                               .note = "Chat with several players at once"_t,
                               .value = "+"});
  }
  show_rows(rows, searches ? "No player with this name."_t
                           : "No messages yet. Find a player by name above."_t);
}

void ChatPage::show_talk() {
  const std::string& channel = talk_->channel;
  const ChatKind& kind = kind_row(ChatIds::kind_of(channel));
  const bool known = net().chat.chats.has(channel);
  const View<Wire::Channel> entry = net().chat.chats[channel];
  if (known) talk_->name = ChatTalks::title_of(channel);
  const size_t members = entry.list("members").size();
  Text note = kind.note;
  if (members > 0) note = I18n::fmt("%d players · %s"_t, {members, I18n::text(kind.note)});
  show_head({.texture = ChatTalks::face_of(ChatTalks::partner_of(channel), talk_->name)},
            talk_->name, note);
  const bool writes = net().connected() && entry.flag("write", true);
  renaming_ ? show_say(writes, "[Name]"_t, "New group name"_t) : show_say(writes, kind.tag);
  show_lines(board().channel(channel), NO_LINES);
  net().chat.chat_read(channel);
}

// The player's own thread with the game admin, or for him the one with a player.
void ChatPage::show_support() {
  const bool own = talk_->id == ChatTalks::ADMIN;
  const View<Wire::SupportThread> thread =
      own ? View<Wire::SupportThread>() : ChatTalks::support_thread(talk_->id);
  if (!own) talk_->name = net().others.name_of(talk_->id, talk_->name);
  const int64_t face = ChatTalks::avatar_of(talk_->id);
  show_head({.texture = Chrome::avatar(talk_->name, face)}, talk_->name,
            own ? "Only you and the game admin see it."_t : "Private chat with this player."_t);
  show_say(net().connected(), "[Private]"_t, own ? "Message to the admin"_t : "Tap to type"_t);

  std::vector<ChatLine> lines;
  for (const View<Wire::SupportLine> row :
       own ? net().chat.admin_chat : thread.records<Wire::SupportLine>("msgs")) {
    ChatLine line{.id = "talk." + talk_->id + "." + std::to_string(lines.size())};
    line.mine = (row.view("from") == "admin") == net().session.admin;
    line.author = line.mine ? board().me() : talk_->name;
    line.text = row.text("text");
    line.avatar = line.mine ? 0 : face;
    line.at = row.num("at");
    lines.push_back(std::move(line));
  }
  show_lines(lines, NO_LINES);
  if (own) board().seen_admin();
  if (thread.whole("unread") > 0) net().chat.admin_chat_read(talk_->id);
}

void ChatPage::show_lines(const std::vector<ChatLine>& lines, const Text& empty_text,
                          const ChatLog::Intro& intro) {
  push_->visible(true);
  log_->visible(true);
  rows_->visible(false);
  log_->set_lines(lines, empty_text, intro);
}

void ChatPage::show_rows(const std::vector<TileRow>& rows, const Text& empty_text) {
  push_->visible(false);
  log_->visible(false);
  rows_->visible(true);
  rows_->leads_on(!picking_)->set_rows(rows, empty_text);
  if (!picking_) show_say(false);
}

void ChatPage::show_head(TileRow face, const std::string& name, const Text& note) {
  face_->set_item(face);
  name_->text(harmless(name));
  note_->text(note);
}

void ChatPage::show_say(bool on, const Text& tag, const Text& placeholder) {
  if (on) {
    say_->set_place(tag, placeholder);
  } else {
    say_->show_emoji(false);
  }
  say_->visible(on);
  body_->with_foot(on);
}

void ChatPage::fit() {
  const bool low = is_low(tree()->view_size());
  const double face = low ? 48 : 64;
  face_->least({face, face});
  const float across = 16, down = low ? 6 : 12;
  talk_room_->margins({across, down, across, down});
  refresh();
}

void ChatPage::show_badges() {
  const auto dot = [this](std::string_view tab, bool on) { tabs_->set_badge(tab, on ? -1 : 0); };
  dot(WORLD, board().has_mention());
  dot(ALLIANCE, board().has_chat_unread({ChatIds::ALLIANCE, ChatIds::NOTICE, ChatIds::OFFICERS}));
  dot(PRIVATE,
      board().has_admin_unread() || board().has_chat_unread({ChatIds::PRIVATE, ChatIds::GROUP}));
}

// ── Taps ────────────────────────────────────────────────────────────────────────────────────────

void ChatPage::row_picked(const std::string& id) {
  if (picking_) return toggle_player(id);
  if (id == NEW_GROUP) return pick_players({});
  if (net().chat.chats.has(id)) {
    const std::string partner = ChatTalks::partner_of(id);
    return open_talk(partner.empty() ? id : partner, ChatTalks::title_of(id), id);
  }
  if (id == ChatTalks::ADMIN) return open_talk(id, I18n::text("Admin"_t));
  const View<Wire::SupportThread> thread = ChatTalks::support_thread(id);
  const std::string general = I18n::text("General"_t);
  open_talk(id, thread.empty() ? net().others.players[id].text("name", general)
                               : thread.text("name", general));
}

void ChatPage::open_talk(const std::string& id, const std::string& name, std::string channel) {
  if (id.empty() || id == net().my_id()) return;
  if (channel.empty() && net().chat.chats.has(id)) channel = id;
  // A private channel may not exist yet: the first line makes it.
  if (channel.empty() && !net().session.admin && id != ChatTalks::ADMIN) {
    channel = net().chat.chat_dm_id(id);
  }
  menu_->close();  // its entries were for the talk before
  talk_ = Talk{id, name, std::move(channel)};
  picking_.reset();
  renaming_ = false;
  say_->show_emoji(false);
  // The server sends an admin the whole thread that he reads, and the newest lines of the others.
  if (is_support_thread()) net().chat.admin_chat_read(id);
  refresh();
}

void ChatPage::close_talk() {
  talk_.reset();
  renaming_ = false;
  menu_->close();
  refresh();
}

void ChatPage::send() {
  if (keep_draft()) return;  // what was written belongs to another talk
  TextField* field = say_->field();
  const std::string text = trimmed(harmless(field->text()));
  if (text.empty() && !picking_) return;
  if (picking_) return finish_picking(text);

  Chats& chat = net().chat;
  const std::string to = place();
  bool sent = false;
  if (to.empty()) return;
  if (renaming_) {
    sent = chat.chat_group_rename(to, text);
  } else if (to == Chats::WORLD) {
    sent = chat.world_chat_send(text);
  } else if (talk_ && talk_->channel.empty()) {
    sent = chat.admin_chat_send(text, to == Chats::ADMIN ? std::string() : to);
  } else {
    sent = chat.chat_say(to, text);
  }
  if (!sent) return;  // the text stays until it can go
  renaming_ = false;
  begin_next_line();
  at_end_ = true;
  refresh();
}

std::string ChatPage::place() const {
  if (talk_) return talk_->channel.empty() ? talk_->id : talk_->channel;
  if (shows(ALLIANCE)) return alliance_channel();
  return shows(WORLD) ? std::string(Chats::WORLD) : std::string();
}

// What is half typed stays with its talk. True when another one is on show now.
bool ChatPage::keep_draft() {
  if (net().my_id() != player_) return false;  // he was signed out, and somebody else may come
  const std::string now = picking_ || renaming_ ? std::string() : place();
  if (!writes_to_.empty()) board().keep_draft(writes_to_, say_->field()->text());
  if (std::exchange(writes_to_, now) == now) return false;
  show_draft();
  return true;
}

void ChatPage::begin_next_line() {
  say_->field()->text("");
  keep_draft();
  show_draft();
}

void ChatPage::show_draft() {
  const bool names = writes_to_.empty();
  say_->field()
      ->greatest_length(names ? Chats::MOST_TITLE : Chats::MOST_TEXT)
      ->text(names ? std::string() : board().draft(writes_to_));
}

bool ChatPage::go_back() {
  if (menu_->is_open()) {
    menu_->close();
  } else if (say_->shows_emoji()) {
    say_->show_emoji(false);
  } else if (renaming_ || picking_) {
    renaming_ = false;
    picking_.reset();
    search_->text("");
    say_->field()->text("");
    refresh();
  } else if (talk_) {
    close_talk();
  } else if (tabs_->current() != WORLD) {
    tabs_->select(std::string(WORLD));
  } else {
    return false;
  }
  return true;
}

}  // namespace kelbrin
