// One chat as bubbles: the others' on the left with face and name, the player's own on the right,
// and the time wherever the talk has paused.
//
//   log->set_lines(board.world(), "No messages yet."_t, {"World chat"_t, "Everybody reads it."_t});
//
// Give it the whole chat on every change: rows that are on show stay as they are.
#pragma once

#include <string>
#include <vector>

#include "engine/containers.h"
#include "engine/label.h"
#include "online/chat_board.h"

namespace kelbrin {

class ChatRow;

class ChatLog : public Column {
 public:
  static constexpr double PAUSE = 300;  // seconds without a line, after which a time is shown

  // What a chat is for, above its lines.
  struct Intro {
    Text title, note;
    bool operator==(const Intro&) const = default;
  };

  ChatLog();
  std::string_view kind() const override { return "ChatLog"; }
  void set_lines(const std::vector<ChatLine>& lines, const Text& empty_text = "Empty for now"_t,
                 const Intro& intro = {});
  // The last row; null when there is none.
  const Control* newest() const { return shown_.empty() ? nullptr : shown_.back().row; }
  // Local time, with the day unless it is today.
  static std::string stamp(double unix_time);

  // Taps on somebody else's line: on the message, or on face or name; id and name.
  Signal<const std::string&> author_picked;
  Signal<const std::string&, const std::string&> author_opened;

 protected:
  void on_enter() override;

 private:
  struct Shown {
    ChatLine line;
    Control* mark;  // the time above it, or null
    Control* row;
  };
  size_t outdated(const std::vector<ChatLine>& lines) const;
  void drop_first(size_t count);
  void add_line(const ChatLine& line);
  void fit();
  void hear_taps(ChatRow& row, const ChatLine& line);

  Column* intro_;
  Label* empty_;
  Column* rows_;
  Intro shown_intro_;
  std::vector<Shown> shown_;
  double last_time_ = 0;
  bool low_ = false;  // the view
  Vec2 press_;
};

}  // namespace kelbrin
