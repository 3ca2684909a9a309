// The duel: two tanks on a battlefield, the own one driven at once, everything else as the host
// tells it. Without a host's duel it plays a demo fight on this device, against a foe that stands
// still.
//
// Simulation and host count in cells of the host's map; the player of side 1 looks at it turned by
// half a turn. What is shown goes through `show_point` and `show_angle`.
#pragma once

#include <memory>
#include <optional>

#include "battle/duel_controls.h"
#include "battle/duel_demo.h"
#include "battle/duel_tank_view.h"
#include "battle/world3d_field.h"
#include "duel/duel_prediction.h"
#include "duel/duel_sim.h"
#include "duel/duel_snapshot.h"
#include "online/net.h"

namespace kelbrin {

class DuelScreen : public ChainedElement<DuelScreen> {
 public:
  static constexpr std::string_view SCENE = Net::DUEL_SCENE;

  // With the duel that waits in `net()`, unless a demo fight is asked for.
  explicit DuelScreen(DuelDemo demo);
  std::string_view kind() const override { return "DuelScreen"; }
  static Resources resources();

  bool is_demo() const { return is_demo_; }
  int side() const { return side_; }
  DuelSim& sim() { return *sim_; }
  const DuelTankState& own() const { return own_->tank; }
  World3dField& field() { return *field_; }
  DuelControls* controls() { return controls_; }
  bool over() const { return over_; }

  Vec2 show_point(Vec2 point) const { return side_ == 1 ? sim_->mirror_point(point) : point; }
  double show_angle(double angle) const {
    return side_ == 1 ? DuelSim::mirror_angle(angle) : angle;
  }

 protected:
  void on_ready() override;
  void on_leave() override;
  void on_fixed_step(double seconds) override;
  void on_frame(double seconds) override;

 private:
  void build_controls();
  void connect_net();
  Task<> announce();

  // The fixed step.
  DuelInput read_input();
  void step_demo(const DuelInput& input, double seconds);
  void send_pose(double seconds);
  void ask_shot();

  void take(const DuelSnapshot& state, DuelPrediction::Source source);
  void take_stages();

  // Each frame.
  DuelBody foe_as_seen() const;
  void follow_foe(double share);
  void place_tanks();
  Vec2 camera_goal() const;
  // A way on the screen as one on the map, of the same length.
  Vec2 on_map(Vec2 way) const;

  void end(int winner, std::string_view why);
  void leave();
  Task<> go_back(double after);

  // The scripted run that takes a picture.
  Task<> play_script();
  void save_picture();

  DuelDemo demo_;
  bool is_demo_;
  int side_ = 0;
  int64_t match_ = -1;
  std::unique_ptr<DuelSim> sim_;
  std::optional<DuelPrediction> own_;
  DuelTankState foe_;                  // as the host reported it last
  std::optional<SentPose> foe_shown_;  // on its way there

  World3dField* field_ = nullptr;
  std::array<DuelTankView*, 2> views_ = {};  // by side
  DuelControls* controls_ = nullptr;
  Vec2 glide_;  // what is left to be shown of the foe's pushing, cells

  bool shot_asked_ = false;
  double since_sent_ = 0;
  bool over_ = false, leaving_ = false;
};

// Registers the scene and its controls.
void add_battle_scenes();

}  // namespace kelbrin
