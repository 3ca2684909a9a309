// First-time hints: cards that explain what the player meets for the first time. They wait for each
// other, and for a moment at which nothing else lies over what they speak of. Nobody sees one
// twice.
#pragma once

#include <deque>
#include <set>
#include <string>
#include <string_view>

#include "core/task.h"
#include "engine/element.h"

namespace kelbrin {

class HudChrome;
class ModalCard;

class HudHints : public Element {
 public:
  explicit HudHints(HudChrome& hud);
  std::string_view kind() const override { return "HudHints"; }

  // The player meets the matter of that hint. Does nothing while the HUD's hints are switched off,
  // for an unknown hint and for one that was seen.
  void ask(std::string_view id);

 private:
  Task<> show_all();
  void show_next();
  bool is_news(const std::string& id) const;
  bool can_show(std::string_view id) const;
  void closed();
  Task<> tell_seen(std::string id);

  HudChrome& hud_;
  ModalCard* card_;
  std::deque<std::string> waiting_;
  bool looking_ = false;        // for a moment to show them
  std::string shown_;           // on the card
  std::set<std::string> read_;  // also those of which the game does not know yet
};

}  // namespace kelbrin
