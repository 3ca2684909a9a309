// One message of a chat: face, name and bubble, the player's own on the other side. A low view has
// room for many when faces are small and the name is the first word of its bubble.
#pragma once

#include "engine/containers.h"
#include "engine/label.h"
#include "kit/tiles.h"

namespace kelbrin {

class ChatRow : public Row {
 public:
  static constexpr double SIDE_GAP = 64;       // kept free beside a bubble
  static constexpr double BUBBLE_LEAST = 120;  // width
  static constexpr Color NAME = Color::rgb(0x8CB8F2);
  enum class Side : uint8_t { THEIRS, MENTION, MINE };

  // Names and messages are shown as they are. An empty name takes no room.
  ChatRow(Side side, const TileRow& face, std::string name, std::string message, bool low = false);
  std::string_view kind() const override { return "ChatRow"; }
  // Lines of others can be tapped, and are about who wrote them.
  PressMark press_mark() const override {
    return author_.empty() ? PressMark() : PressMark([] {}, author_);
  }
  TileIcon* face() const { return face_; }
  Label* name_label() const { return name_; }  // null without a name
  Panel* bubble() const { return bubble_; }

 private:
  std::string author_;  // empty: the player
  TileIcon* face_ = nullptr;
  Label* name_ = nullptr;
  Panel* bubble_ = nullptr;
};

// A mark between messages: a time, a day, something that happened.
std::unique_ptr<Label> chat_mark(std::string text);

}  // namespace kelbrin
