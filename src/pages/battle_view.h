// Replays a fight as a short skirmish and then shows how it ended, over everything else:
//
//   replay_ = add<BattleView>(report, "Stage 14", reward);
//   replay_->finished.connect(*this, [this] { close_replay(); });
#pragma once

#include "core/random.h"
#include "engine/label.h"
#include "engine/layer.h"
#include "engine/picture.h"
#include "fields/vehicle_art.h"
#include "game/records.h"
#include "pages/replay_army.h"

namespace kelbrin {

class BattleView : public Element {
 public:
  static constexpr double ROUND = 1.25;  // seconds

  BattleView(const View<BattleReport>& report, std::string title, const View<>& reward = {});
  std::string_view kind() const override { return "BattleView"; }

  Signal<> finished;  // by the button of the result

 protected:
  void on_ready() override;
  void on_frame(double seconds) override;

 private:
  struct Shot {
    Vec2 from, to;
    double age, life;
    std::string_view cls;
    bool hit = false;
  };
  struct Blast {
    Vec2 at;
    double size, age = 0;
  };

  void fit();
  Rect bar(Vec2 view, const ReplayArmy& army) const;
  void begin_round(int64_t round);
  void spawn_shots(const ReplayArmy& from, const ReplayArmy& at);
  void move_effects(double seconds);
  void finish();
  void show_result();

  void draw(Canvas& canvas, Vec2 size);
  void draw_armies(Canvas& canvas, Vec2 size) const;
  void draw_figure(Canvas& canvas, const ReplayArmy& army, std::string_view troop, Vec2 at) const;
  void draw_shot(Canvas& canvas, const Shot& shot) const;
  void draw_power(Canvas& canvas, Vec2 size, const ReplayArmy& army) const;

  const View<BattleReport> report_;
  const Views<BattleRound> rounds_;
  const std::string title_;
  const View<> reward_;
  ReplayArmy ours_, theirs_;
  std::shared_ptr<const IsoV2VehicleArt> tank_;

  double time_ = 0;
  int64_t round_ = -1;  // that is shown
  bool done_ = false;
  std::vector<Shot> shots_;
  std::vector<Blast> blasts_;
  Random random_;

  Layer* layer_;
  Control* field_;
  Label* heading_;
  Label* calls_;
  Control* skip_;
};

}  // namespace kelbrin
