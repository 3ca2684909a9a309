/*
 * Shows lasting fires as two children: a plain element that holds the soot effects, and one that
 * draws all tongues in a single mesh. burn() replaces the spots of both, and strength() then fades
 * both together, the tongues through their material and the smoke through its tint.
 */
#include "battle/smolder.h"

#include "draw/canvas.h"
#include "fields/base_fx.h"

namespace kelbrin {

class Smolder::Tongues : public Element {
 public:
  Tongues(float kind, int level) : kind_(kind), level_(Flames::level_share(level)) {
    // A copy, because the strength is set on it; the shared material would change other fires as
    // well.
    if (const MaterialRef fire = Flames::standing(ELEMENT)) own_material(fire->copy());
  }
  void burn(std::vector<FireSpot> spots) {
    spots_ = std::move(spots);
    redraw();
  }
  void strength(float strength) {
    if (own_material()) own_material()->set("strength", strength);
  }

 protected:
  void on_draw(Canvas& canvas) override {
    Triangles quads;
    const FxShown& shown = Flames::standing_shown(ELEMENT, kind_);
    for (size_t i = 0; i < spots_.size(); ++i) {
      // Phases differ by 0.31 from spot to spot, 0.17, 0.48, 0.79, and every second tongue is
      // mirrored, so neighbours do not flicker alike.
      Flames::add_frame(quads, shown, Flames::standing_on(spots_[i].at, spots_[i].size),
                        Flames::tongue(0.31 * double(i) + 0.17, level_, kind_), 0, i % 2 == 1);
    }
    canvas.triangles(quads, Texture::white());
  }

 private:
  static constexpr std::string_view ELEMENT = "fire";
  float kind_, level_;
  std::vector<FireSpot> spots_;
};

Smolder::Smolder(const Look& look, int level)
    : look_(look), smoke_(add<Element>()), tongues_(add<Tongues>(look.flame, level)) {}

void Smolder::burn(std::vector<FireSpot> spots, double least_smoke, bool tongues) {
  constexpr double USUAL = 55;  // px, of a spot whose smoke keeps its size
  smoke_->clear();
  for (const FireSpot& spot : spots) {
    if (spot.size < least_smoke) continue;
    // With a smoke factor of 1, a spot of 110 px gets smoke of twice the size, starting 22 px
    // above it.
    smoke_->add(BaseFx::make("soot", spot.at - Vec2{0, 0.2 * spot.size}))
        ->scale(look_.smoke * spot.size / USUAL);
  }
  // Comes after the smoke, as it moves the spots away. Without tongues an empty list puts out the
  // old ones.
  tongues_->burn(tongues ? std::move(spots) : std::vector<FireSpot>());
}

void Smolder::strength(double strength) {
  const auto share = float(clamp01(strength));
  tongues_->strength(share);
  smoke_->tint(Color{}.with_opacity(share));
  visible(share > 0);
}

}  // namespace kelbrin
