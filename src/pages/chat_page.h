// All chats: the world's, the alliance's, and those with single players, groups and the game admin.
// One of them or a list of them is on show; what the player writes goes there.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "game/wire.h"
#include "kit/drop_menu.h"
#include "kit/lists.h"
#include "kit/page_body.h"
#include "kit/selectors.h"
#include "kit/spread.h"
#include "pages/chat_log.h"
#include "pages/say_bar.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {tab}: "world", "alliance" or "private". Without it the page looks for news.
class ChatPage : public Page {
 public:
  std::string_view kind() const override { return "ChatPage"; }
  Text info_text() const override;
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  // An open conversation. Support threads have no channel.
  struct Talk {
    std::string id;  // of the player or the channel, or "admin"
    std::string name, channel;
  };
  // Players being chosen for a group; one without a channel is still to be made.
  struct Picking {
    std::string channel;
    std::vector<std::string> ids;
  };

  void build();
  void build_talk_bar();
  void connect_controls();
  void connect_chats();
  std::string first_tab() const;
  void set_filters();
  // Where the say bar writes to, as `Chats::returned` names it; empty: nowhere.
  std::string place() const;
  bool shows(std::string_view tab) const { return !talk_ && !picking_ && tabs_->current() == tab; }
  std::string alliance_channel() const;

  bool keep_draft();
  void show_draft();
  void begin_next_line();

  // Showing.
  void refresh() { refresh_->ask(); }
  void show();
  void show_view();
  void show_world();
  void show_alliance();
  void show_talks();
  void show_talk();
  void show_support();
  void show_picking();
  void show_lines(const std::vector<ChatLine>& lines, const Text& empty_text,
                  const ChatLog::Intro& intro = {});
  void show_rows(const std::vector<TileRow>& rows, const Text& empty_text);
  void show_head(TileRow face, const std::string& name, const Text& note);
  void show_say(bool on, const Text& tag = {}, const Text& placeholder = "Tap to type"_t);
  void show_badges();
  void fit();

  // What taps do.
  void row_picked(const std::string& id);
  void open_talk(const std::string& id, const std::string& name, std::string channel = {});
  void close_talk();
  void send();

  // Groups and menus, in chat_tools.cpp.
  void pick_players(const std::string& channel);
  void toggle_player(const std::string& id);
  void finish_picking(const std::string& title);
  void follow_groups();
  void rename_group();
  void leave_group();
  std::vector<DropMenu::Entry> talk_entries();
  std::vector<DropMenu::Entry> say_entries();
  void show_profile();
  void ask_ban(bool ban);
  void send_alert();
  bool is_support_thread() const;  // of a game admin with a player
  void hear_admin_reply(const std::string& command, const std::string& player,
                        const View<Wire::AdminResult>& result);

  PageBody* body_;
  Refresh* refresh_;
  DropMenu* menu_;
  Spread* choice_;  // tabs and filter
  TabStrip* tabs_;
  Segmented* filter_;
  TextField* search_;
  Panel* talk_bar_;
  Margins* talk_room_;
  TileIcon* face_;
  Label* name_;
  Label* note_;
  Button* dots_;
  Spacer* push_;  // keeps few lines at the bottom
  ChatLog* log_;
  RowList* rows_;
  SayBar* say_;

  std::optional<Talk> talk_;
  std::optional<Picking> picking_;
  bool renaming_ = false;
  bool squeezed_ = false;  // by a keyboard in a low view
  std::string player_;     // whose page it is
  std::string writes_to_;  // whose draft is in the text field; empty for names of groups
  std::string view_;       // what was shown last
  bool at_end_ = true;
  bool online_ = false;
  bool awaits_group_ = false;
  std::set<std::string> known_groups_;  // before the awaited one
  std::set<std::string> banned_;        // for game admins
};

}  // namespace kelbrin
