// Turns the battles button into a beacon: dim while all is calm, red while somebody marches on the
// base, blue for urgent calls and duels. What the player has not answered yet makes it spin and the
// edges of the screen glow. The element itself is the bubble with the newest alarm's text.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "engine/containers.h"
#include "engine/label.h"
#include "engine/picture.h"
#include "game/rules/war_alerts.h"

namespace kelbrin {

class RailButton;

class AlarmLamp : public Panel {
 public:
  static constexpr double HINT_SEC = 5, ALARM_GLOW = 0.85;
  enum class State : uint8_t { CALM, DANGER, CALL };

  explicit AlarmLamp(RailButton* button);
  std::string_view kind() const override { return "AlarmLamp"; }
  // To be laid beneath everything else that covers the view.
  static std::unique_ptr<NinePatch> edge_glow();
  void edge(NinePatch* glow) { edge_ = glow; }

  // Where the bubble may lie.
  void fit(const Rect& room) { room_ = room; }
  // The alarms that there are now; again and again.
  void show_alerts(const std::vector<AlarmEntry>& entries);
  // The player has seen all of them.
  void acknowledge();
  State state() const { return state_; }
  bool spinning() const { return spinning_; }

 protected:
  void on_frame(double seconds) override;

 private:
  void build_beacon();
  void apply(State state);
  void spin(bool on);
  void write_hint();

  RailButton* button_;
  MaterialRef dome_, beam_light_, glass_;
  Picture *beams_, *plate_;
  NinePatch* edge_ = nullptr;
  Label* text_;
  Rect room_;

  std::set<std::string> seen_, current_;
  AlarmEntry hint_;
  double hint_left_ = 0;
  State state_ = State::CALM;
  bool spinning_ = false;
};

}  // namespace kelbrin
