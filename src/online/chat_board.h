// The chats as views show them: rows, mentions of the player's name, and what has been seen
// already. The seen marks lie in a small file, for each player apart.
#pragma once

#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "core/owner.h"
#include "core/signal.h"
#include "game/wire.h"

namespace kelbrin {

class Game;
class Net;

struct ChatLine {
  std::string id;  // unique in its list
  std::string from, author, text;
  bool mine = false, mention = false;
  int64_t avatar = 0;
  double at = 0;  // server unix time
};

class ChatBoard : public Owner {
 public:
  ChatBoard(Net& net, Game& game);

  // The player's display name.
  std::string me() const;
  // Under the name that he has now: who mentions him by an old one would not reach him.
  std::string author_of(const View<Wire::ChatLine>& line) const;
  std::vector<ChatLine> world() const;
  std::vector<ChatLine> channel(std::string_view id) const;
  // Of all kinds of channels, or only of the given ones.
  bool has_chat_unread(std::initializer_list<std::string_view> kinds = {}) const;
  // The newest lines for the chat bar, in the player's language: who speaks, and what.
  struct BarLine {
    std::string head, text;
  };
  std::vector<BarLine> latest(size_t count = 2) const;
  // Does the text name somebody behind an "@"?
  static bool mentions(std::string_view text, std::string_view name);
  bool has_mention();
  bool has_admin_unread();
  bool has_new();
  void seen_world();
  void seen_admin();
  // What the player has half typed there (places as in `Chats::returned`) and will find again,
  // behind what came back of his lines: as much of them as goes into one line, the next ones after
  // that is said.
  std::string draft(const std::string& place);
  void keep_draft(const std::string& place, const std::string& text);
  Signal<const std::string&> came_back;  // place

 private:
  void read_marks();
  void save_marks();

  Net& net_;
  Game& game_;
  std::string marks_of_;  // the player whose marks are held
  int64_t world_seen_ = -1;
  double admin_seen_ = -1;
  struct Draft {
    std::vector<std::string> waiting;
    std::string back, typed;
  };
  // By player and place.
  std::map<std::pair<std::string, std::string>, Draft> drafts_;
};

}  // namespace kelbrin
