// Everything short-lived that is seen of a fight: shells and their bursts, what lies on the field
// to be picked up, clouds, dust. It holds no rules: the screen tells it what happens, in cells of
// the map as it is shown. Beams and flames have files of their own and are part of it.
#pragma once

#include <string>
#include <vector>

#include "battle/boom.h"
#include "battle/duel_beams.h"
#include "battle/duel_burn.h"
#include "battle/duel_depth.h"
#include "battle/duel_jets.h"
#include "battle/duel_marks.h"
#include "battle/duel_seat.h"
#include "battle/duel_shells.h"
#include "battle/world3d_field.h"
#include "engine/element.h"

namespace kelbrin {

class DuelFx : public Element {
 public:
  DuelFx(World3dField& field, DuelSeat seat);
  std::string_view kind() const override { return "DuelFx"; }
  static Resources resources();

  DuelShells shells;
  struct Item {
    std::string_view kind;
    Vec2 at;
  };
  std::vector<Item> items;

  DuelBeams beams;
  DuelJets jets;
  DuelBurn burn;

  // Kinds are those of the fight's events; the tank is the shooter's kind, or -1; shots leave their
  // gun along `way`.
  void burst(std::string_view kind, Vec2 at, int star = 0, int tank = -1, Vec2 way = {1, -1});
  void death(Vec2 at, int fire_level);
  // The fire on what is left of a tank; it burns until it is freed.
  Smolder* wreck(Vec2 at, int fire_level);
  // A cloud above burning ground: "gas" is thin and wide, any other look thick.
  void cloud(Vec2 at, double radius, double seconds, int tank, std::string_view look);
  // A rock that many cells wide loses a part.
  void rock_break(Vec2 at, double cells);
  // Dust of a building that many cells wide; unknown materials count as the first one.
  static constexpr std::string_view MATERIALS[] = {"stone", "wood", "brick", "concrete"};
  void dust(Vec2 at, double cells, std::string_view material, bool broke);
  // The big blast burns like fire of this level.
  static int big_level();
  // As large as there is open ground for it, at least half that size.
  void crater(Vec2 at, double cells, std::string_view key = {});
  // Ends what lasts only while a fight runs.
  void stop_fight();

  const DuelMarks& marks() const { return *marks_; }
  size_t bursts() const { return bursts_.size(); }

 protected:
  void on_frame(double seconds) override;
  void on_leave() override { depth_.clear(); }

 private:
  using Shell = DuelShells::Shell;
  struct Kind;
  struct Burst {
    const Kind* kind;
    Vec2 at;
    double age = 0;
    int star = 0, tank = -1;
    Vec2 way = {};
    std::string item = {};
    int fire_level = 1;
  };
  struct Kind {
    std::string_view name;
    double life;
    std::optional<Boom::Kind> boom = {};
    double scale = 1;   // of the explosion
    double scorch = 0;  // times the usual mark
    void (DuelFx::*draw)(Canvas&, const Burst&) const = nullptr;
    bool light = false;  // what it draws is light
    double whole_life() const { return boom ? std::max(life, Boom::life(*boom)) : life; }
  };
  static const Kind KINDS[];
  struct Cloud {
    Vec2 at;
    double radius, left, age = 0;
    Color color;
    bool gas;
  };
  struct Dust {
    Vec2 at;
    double size, seed, age = 0;
    int look;
  };

  const DuelWeapon& weapon(int star, int tank) const;
  const DuelWeapon& weapon(const Burst& burst) const;
  double caliber(const Burst& burst) const;
  Vec2 on_ground(Vec2 at) const;
  Vec2 in_air(Vec2 at) const;  // as high as shells fly
  bool is_open(Vec2 at, double radius) const;
  void add_dust(Vec2 at, double size, int look);

  void gather();
  void draw_shell(Canvas& canvas, const Shell& shell) const;
  void draw_glow(Canvas& canvas, const Shell& shell) const;
  void draw_fireball(Canvas& canvas, const Shell& shell, double radius, Color hot,
                     Color cold) const;
  void draw_boom(Canvas& canvas, const Burst& burst) const;
  void draw_item(Canvas& canvas, const Item& item) const;
  void draw_cloud(Canvas& canvas, const Cloud& cloud) const;
  void draw_dust(Canvas& canvas, const Dust& dust) const;
  void draw_shot(Canvas& canvas, const Burst& burst) const;
  void draw_spark(Canvas& canvas, const Burst& burst) const;
  void draw_fade(Canvas& canvas, const Burst& burst) const;
  void draw_acid(Canvas& canvas, const Burst& burst) const;
  void draw_pick(Canvas& canvas, const Burst& burst) const;
  void draw_big_flash(Canvas& canvas, const Burst& burst) const;

  World3dField& field_;
  const DuelSim& sim_;
  DuelMarks* marks_;
  DuelDepth depth_;
  MaterialRef gas_material_;
  std::vector<Burst> bursts_;
  std::vector<Cloud> clouds_;
  std::vector<Dust> dusts_;
  double clock_ = 0;
  Random random_{1};
};

}  // namespace kelbrin
