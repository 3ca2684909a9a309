// Rewards that were just granted, one window after another.
#pragma once

#include <deque>
#include <string>

#include "engine/animation.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "game/amounts.h"

namespace kelbrin {

class RewardPopup : public Control {
 public:
  RewardPopup();
  std::string_view kind() const override { return "RewardPopup"; }
  void show_reward(Text title, const RewardBundle& items);

 protected:
  void on_ready() override;

 private:
  void next();
  void fill_tiles(const RewardBundle& items);
  void appear();

  Control* frame_;  // grows as one: rays and window
  Panel* card_;
  Label* title_;
  Flow* tiles_;
  Animation rise_;
  struct Waiting {
    Text title;
    RewardBundle items;
  };
  std::deque<Waiting> waiting_;
};

}  // namespace kelbrin
