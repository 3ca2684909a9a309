// Sends a squad to a site of the world map, or into a rally of the alliance. The squad that is put
// together here lives only on this page until it leaves.
#pragma once

#include <string>
#include <vector>

#include "game/rules/world_map.h"
#include "kit/amount_row.h"
#include "kit/figures.h"
#include "kit/page_body.h"
#include "kit/view_shape.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {site} or {rally}.
class MarchPage : public Page {
 public:
  Text info_text() const override;

 protected:
  void on_ready() override;

 private:
  bool joins_rally() const { return !rally_.empty(); }
  void pick_squad();
  void keep_present();
  ViewShape shape() const;
  bool is_high() const;
  void fill();

  void show_target(Column* place);
  void show_heroes(Column* place);
  void toggle_hero(const std::string& hero);
  void show_tanks(Column* place);
  void show_troops();
  void show_foot();
  void set_troop(const std::string& troop, int64_t amount, AmountRow& row);

  // What follows from the squad; anew whenever a count changes.
  void update();
  void add_gathering(std::vector<UiKit::PairItem>& items, int64_t idle) const;
  View<FieldHolder> rival() const;
  View<BattleSide> foe() const;
  UiKit::PairItem forecast(bool& loses, int64_t& wounded) const;
  MessageId way_to_win() const;
  Text blocker() const;
  Task<> send();

  const WorldSite* target_ = nullptr;
  View<Rally> rally_;        // empty for a plain march
  Dict troops_;              // troop → count, above 0
  bool own_troops_ = false;  // put together by the player
  std::vector<std::string> heroes_;
  std::string tank_;      // empty: none
  bool blocked_ = false;  // by something else than the squad
  bool sending_ = false;

  PageBody* body_;
  Figures* summary_ = nullptr;
  Label* advice_ = nullptr;  // for a battle that would be lost, or cost lives
  Button* train_ = nullptr;  // leads to where soldiers come from, when that would help
  Button* send_ = nullptr;
};

}  // namespace kelbrin
