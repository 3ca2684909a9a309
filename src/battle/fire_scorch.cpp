/*
 * Gives a sprite a scorch material of its own, fills it with the spots, or takes it off when there
 * is nothing to show. Repeated calls reuse the material and overwrite its values.
 */
#include "battle/fire_scorch.h"

#include "core/format.h"
#include "core/log.h"

namespace kelbrin::FireScorch {

namespace {
constexpr std::string_view SHADER = "fx/scorch";
}

void apply(Sprite& sprite, std::span<const FireSpot> spots, double strength, double ember) {
  MaterialRef material = sprite.own_material();
  // A material without a "spots" value serves another purpose, so it is left in place and not
  // replaced.
  if (material && !material->has("spots")) {
    return log_error(
        "battle", fill("FireScorch: у %s свой материал, подгорание не наложить", {sprite.name()}));
  }
  if (spots.empty() || strength <= 0 || !sprite.texture()) {
    sprite.own_material(nullptr);
    return;
  }
  if (spots.size() > MAX_SPOTS) {
    log_error("battle",
              fill("FireScorch: очагов %d, в шейдере место для %d", {spots.size(), MAX_SPOTS}));
    spots = spots.first(MAX_SPOTS);
  }
  if (!material) {
    material = Material::load(SHADER);
    if (!material) return;
    material->set("noise", Flames::noise());
    sprite.own_material(material);
  }
  // Three numbers a spot: the second fills places 3 to 5. The array keeps its full length, with
  // zeros after the last spot; "count" tells how many are real.
  std::vector<float> numbers(MAX_SPOTS * 3);
  for (size_t i = 0; i < spots.size(); ++i) {
    numbers[3 * i] = float(spots[i].at.x);
    numbers[3 * i + 1] = float(spots[i].at.y);
    numbers[3 * i + 2] = float(spots[i].size);
  }
  material->set("spots", numbers);
  material->set("count", float(spots.size()));
  material->set("strength", float(clamp01(strength)));
  material->set("ember", float(clamp01(ember)));
  material->set("corner", sprite.region().position());
  material->set("sheet_size", sprite.texture()->size());
}

}  // namespace kelbrin::FireScorch
