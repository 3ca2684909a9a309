// The duel: two tanks on a battlefield, the own one driven at once, everything else as the host
// tells it. Without a host's duel it plays a demo fight on this device, against a foe that stands
// still.
//
// Simulation and host count in cells of the host's map; what is shown goes through `DuelSeat`.
#pragma once

#include <map>
#include <memory>
#include <optional>

#include "battle/duel_demo.h"
#include "battle/duel_dev_lines.h"
#include "battle/duel_hud.h"
#include "battle/duel_show.h"
#include "battle/duel_tank_view.h"
#include "battle/fight_fps.h"
#include "battle/world3d_field.h"
#include "core/page.h"
#include "duel/duel_prediction.h"
#include "duel/duel_sim.h"
#include "duel/duel_snapshot.h"
#include "duel/duel_track.h"
#include "online/net.h"

namespace kelbrin {

class DuelScreen : public Element {
 public:
  static constexpr std::string_view SCENE = Net::DUEL_SCENE;

  // With the duel that waits in `net()`, unless a demo fight is asked for.
  explicit DuelScreen(DuelDemo demo);
  std::string_view kind() const override { return "DuelScreen"; }
  static Resources resources();

  bool is_demo() const { return is_demo_; }
  const DuelSeat& seat() const { return seat_; }
  DuelSim& sim() { return *sim_; }
  const DuelTankState& own() const { return own_->tank; }
  const DuelTankState& foe() const { return foe_; }  // as the host reported it last
  DuelTankState foe_as_seen() const;
  World3dField& field() { return *field_; }
  const DuelDemo& demo() const { return demo_; }
  DuelHud& hud() { return *hud_; }
  DuelControls* controls() { return hud_->controls(); }
  DuelShow& show() { return *show_; }
  DuelFx& fx() { return show_->fx(); }
  bool over() const { return over_; }

  // What the player's thumb asks for: granted when the weapon is ready.
  void ask_shot();
  void end(int winner, std::string_view why);
  // Seconds that the fight has lasted.
  void clock(double seconds) { clock_ = seconds; }

 protected:
  void on_ready() override;
  void on_leave() override;
  void on_fixed_step(double seconds) override;
  void on_frame(double seconds) override;

 private:
  void build_hud();
  void connect_net();
  Task<> announce();

  // The fixed step.
  bool is_cut_off() const;
  DuelInput read_input();
  void step_demo(const DuelInput& input, double seconds);
  void send_pose(double seconds);
  bool take_shot();

  void take(const DuelSnapshot& state, DuelPrediction::Source source);
  void take_deaths();

  // Each frame.
  DuelTankState own_as_seen() const;
  std::array<DuelTankState, 2> tanks_as_seen() const;  // by side
  void follow_clock(double host);
  void take_foe(const DuelSnapshot& state);
  void follow_foe(double share);
  void place_tanks();
  void shake(double seconds);
  void feed_hud(double seconds);
  void tell(const DuelPrediction::Change& change);
  bool is_news(int effect);
  void tell(std::span<const DuelEvent> events);
  Vec2 camera_goal() const;
  // A way on the screen as one on the map, of the same length.
  Vec2 on_map(Vec2 way) const;

  Task<> show_end(bool won, std::string why);
  Task<> watch_link();
  DuelEndPanel::Menu end_menu(std::string_view why) const;
  void fight_again();
  void take_vote(bool yes);
  void leave();
  Task<> go_back();

  void add_dev_tools();
  DuelDevLines::View dev_view() const;

  // Held for the whole fight: the first blast must not wait for its picture.
  const LoadingRef files_ = Loader::load(resources());
  const OwnNetwork network_;
  DuelDemo demo_;
  bool is_demo_;
  int64_t match_ = -1;
  const std::shared_ptr<const Content> content_ = Modules::content();  // when it began
  std::unique_ptr<DuelSim> sim_;
  DuelSeat seat_;
  std::optional<DuelPrediction> own_;
  SentPose own_before_;     // the last fixed step
  double between_ = 1;      // how far the frame lies between that pose and the tank's
  double host_turret_ = 0;  // of the own tank
  DuelTankState foe_;
  DuelTrack foe_track_;
  std::optional<SentPose> foe_shown_;  // on its way to where the track has it

  World3dField* field_ = nullptr;
  std::array<DuelTankView*, 2> views_ = {};  // by side
  std::unique_ptr<DuelShow> show_;
  DuelEventsSeen events_;
  std::array<bool, 2> burnt_ = {};  // whose death has been shown, by side
  DuelHud* hud_ = nullptr;
  DuelAimMark* aim_ = nullptr;
  FightFps* fps_ = nullptr;
  Vec2 glide_;  // what is left to be shown of the foe's pushing, cells

  bool shot_asked_ = false;
  double since_sent_ = 0;
  bool running_ = false;        // by the host's last word
  double quiet_for_ = 0;        // seconds since then
  double clock_ = 0;            // of the fight, seconds
  std::map<int, double> told_;  // when the player was last told of a harmful effect
  bool ready_ = true;           // the own weapon, a frame ago
  Random random_{4};
  bool over_ = false, leaving_ = false;
};

// Registers the scene and its controls.
void add_battle_scenes();

}  // namespace kelbrin
