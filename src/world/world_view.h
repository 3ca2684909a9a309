// The field of the shared world: a board of open country with sites, bases and squads on it. What
// the player taps is chosen; its card says what a decision needs and starts it.
#pragma once

#include <string>
#include <string_view>

#include "engine/element.h"
#include "engine/loader.h"
#include "fields/field_camera.h"
#include "shell/field_protocol.h"
#include "world/route_layer.h"
#include "world/world_cards.h"
#include "world/world_sites.h"

namespace kelbrin {

class WorldGround;
class WorldIcons;
class WorldMarks;

class WorldView : public Element, public KeepsView, public AsksHud, public FindsPlace {
 public:
  static constexpr std::string_view SCENE = "world/world_view";

  WorldView();
  std::string_view kind() const override { return "WorldView"; }
  FieldCamera& camera() { return *camera_; }
  static Resources resources();

  FieldState save_state() const override;
  void restore_state(const FieldState& state) override;

  // What a tap at a point of the field means, by key (world_cards.h); empty: nothing.
  std::string pick(Vec2 point) const;
  void select(std::string_view key, bool move_camera = true);
  const std::string& selected() const { return selected_; }
  // Chooses it and brings it into view.
  void focus(std::string_view key) override;
  const WorldPopup& card() const { return *card_; }

 protected:
  void on_enter() override;
  void on_ready() override;
  void on_frame(double seconds) override;

 private:
  void hear(std::string topic);
  void refresh();
  void follow_camera();
  void set_level(WorldLevel level);

  void tap(Vec2 point);
  void open_card();
  void keep_card();
  Rect home_sign() const;
  Vec2 point_of(std::string_view key) const;
  // The lower end of what the card tells of, or of its mark. In field px.
  Vec2 card_foot() const;
  // How far below the middle of the view the anchor of a card belongs, in view units.
  double card_drop(double zoom) const;
  void stand_card();
  void act(std::string action);
  Task<> recall(int64_t march);

  FieldCamera* camera_;
  WorldGround* ground_;
  WorldMarks* marks_;
  WorldIcons* icons_;
  RouteLayer* routes_;
  WorldSites* sites_;
  WorldPopup* card_;

  std::string selected_;
  bool selection_seen_ = false;  // since it was chosen
  Vec2 card_at_;                 // in field px
  WorldLevel level_ = WorldLevel::NEAR;
  double zoom_ = -1, card_age_ = 0;
  Rect seen_;
};

// Registers the fields of this folder.
void add_world_scenes();

}  // namespace kelbrin
