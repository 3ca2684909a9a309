// Every effect of a duel at once and on repeat, side by side on a real battlefield: for judging
// looks at each fire level and with each tank. "--shots=FOLDER" saves a row of pictures and ends
// the program.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "battle/duel_screen.h"

namespace kelbrin {

class Button;
class Segmented;

class FxGallery : public Element {
 public:
  static constexpr std::string_view SCENE = "probes/fx_gallery/fx_gallery";

  FxGallery();
  std::string_view kind() const override { return "FxGallery"; }

  // Begins anew with another kind of tank; "": the player's own.
  void show_tank(const std::string& kind);
  void level(int level);
  // 0: behind the own tank; 1: everything; 2 and more: one spot.
  void look(int view);
  size_t spots() const { return spots_.size(); }

 protected:
  void on_ready() override;
  void on_fixed_step(double seconds) override;
  void on_frame(double seconds) override;

 private:
  class Labels;
  class NewBoom;
  // One thing that is shown.
  struct Spot {
    std::string label;
    double every = 0;  // seconds between two showings; 0: it is shown once
    std::function<void(Spot&)> show = {};
    bool tank = false;
    std::string effect = {};  // that runs on the tank
    bool wreck = false;

    Vec2 at = {};  // on the map as it is shown
    double next = 0;
    DuelTankView* view = nullptr;
    Weak<Element> fire = {};  // of the wreck
  };

  void build_controls();
  void lay_out();
  std::vector<Spot> exhibits();
  double big_blast_width() const;
  std::vector<Vec2> free_places(size_t count) const;
  void apply_level();
  void burn_out(Spot& spot);
  void paint_ground(const Spot& spot, std::string_view element);
  void place_camera();
  Vec2 ground(const Spot& spot) const;
  Task<> save_pictures(std::string folder);

  DuelScreen* duel_ = nullptr;
  std::vector<Spot> spots_;
  std::string tank_;
  int level_ = 3, view_ = 1;
  bool shooting_ = true;
  Segmented* tanks_ = nullptr;
  Button* view_name_ = nullptr;
  Weak<NewBoom> new_boom_;
};

void add_fx_gallery();

}  // namespace kelbrin
