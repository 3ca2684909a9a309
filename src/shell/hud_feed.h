// Keeps the HUD in step with the player's game and the server: what has changed, what waits behind
// its buttons, what must be told. It looks at everything once a second too, as some things fall due
// without anybody saying so.
#pragma once

#include <string>
#include <string_view>

#include "core/task.h"
#include "engine/element.h"

namespace kelbrin {

class AlarmLamp;
class ChatBar;
class HudChrome;
class HudHeader;
class MarchPanel;
class NewsBanner;
class QuestPanel;
class QuestStrip;

class HudFeed : public Element {
 public:
  struct Parts {
    HudHeader* header;
    QuestStrip* strip;
    QuestPanel* quests;
    ChatBar* chat;
    MarchPanel* drawer;
    AlarmLamp* lamp;
    NewsBanner* news;
  };
  HudFeed(HudChrome& hud, const Parts& parts) : hud_(hud), parts_(parts) {}
  std::string_view kind() const override { return "HudFeed"; }

 protected:
  void on_ready() override;

 private:
  Task<> tick();
  void tell_of_newer_game();
  void hear(std::string_view topic);
  void refresh_all();
  void refresh_quests();
  void refresh_notices();
  void refresh_alarms();
  void refresh_chat();
  void show_awaited();

  HudChrome& hud_;
  const Parts parts_;
  int newer_game_shown_ = 0;  // seconds in full view
  std::string player_;        // whose news are shown
};

}  // namespace kelbrin
