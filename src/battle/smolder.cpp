#include "battle/smolder.h"

#include "draw/canvas.h"

namespace kelbrin {

Smolder::Smolder(const Look& look, int level) : look_(look), level_(Flames::level_share(level)) {
  const MaterialRef fire = Flames::standing("fire");
  if (!fire) return;
  material_ = fire->copy();
  material_->set("smoke_rise", float(look.smoke_rise));
  own_material(material_);
}

void Smolder::burn(std::vector<FireSpot> spots, double least_smoke, bool tongues) {
  spots_ = std::move(spots);
  least_smoke_ = least_smoke;
  tongues_ = tongues;
  redraw();
}

void Smolder::strength(double strength) {
  if (material_) material_->set("strength", float(clamp01(strength)));
  visible(strength > 0);
}

void Smolder::on_draw(Canvas& canvas) {
  constexpr double SMOKE_LIFE = 2.6;  // seconds
  Triangles quads;
  for (size_t i = 0; i < spots_.size(); ++i) {
    const FireSpot& spot = spots_[i];
    if (spot.size < least_smoke_) continue;
    for (int k = 0; k < look_.puffs; ++k) {
      Flames::add_quad(quads, Flames::standing_on(spot.at, spot.size * look_.smoke_size),
                       Flames::smolder(double(k) / look_.puffs + 0.37 * double(i), SMOKE_LIFE),
                       (i + size_t(k)) % 2 == 1);
    }
  }
  for (size_t i = 0; i < spots_.size() && tongues_; ++i) {
    Flames::add_quad(quads, Flames::standing_on(spots_[i].at, spots_[i].size),
                     Flames::tongue(0.31 * double(i) + 0.17, level_, look_.flame), i % 2 == 1);
  }
  canvas.triangles(quads, Texture::white());
}

}  // namespace kelbrin
