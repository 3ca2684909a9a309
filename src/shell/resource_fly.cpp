#include "shell/resource_fly.h"

#include <algorithm>
#include <random>

#include "engine/animation.h"
#include "engine/picture.h"
#include "game/catalogue/resources.h"

namespace kelbrin {

void fly_resource(Control* host, std::string_view resource, int64_t amount, Vec2 from,
                  Control* to) {
  constexpr double SIDE = 56, WAIT = 0.05, RISE = 0.18, FLY = 0.5;
  constexpr int64_t FOR_ONE_MORE = 2000;
  static std::minstd_rand dice(1);
  const auto around = [](double reach) {
    return std::uniform_real_distribution<double>(-reach, reach)(dice);
  };
  const TextureRef texture = Texture::load(Res::icon(resource));
  const Vec2 end = to->view_rect().centre() - Vec2{40, 0};
  const int count = static_cast<int>(std::clamp<int64_t>(3 + amount / FOR_ONE_MORE, 3, 8));
  for (int i = 0; i < count; ++i) {
    auto* icon = host->add<Picture>(texture, SIDE)->pointer(Pointer::IGNORE)->laid_out(false);
    const Vec2 start = from + Vec2{around(40), around(30)} - Vec2{SIDE, SIDE} / 2;
    icon->place({start.x, start.y, SIDE, SIDE})->pivot({SIDE / 2, SIDE / 2});
    animate(icon)
        .to(y_of(icon), start.y - 40, RISE, Curve::QUADRATIC_OUT)
        .delay(WAIT * i)
        .next()
        .to(x_of(icon), end.x - SIDE / 2, FLY, Curve::CUBIC_IN)
        .to(y_of(icon), end.y - SIDE / 2, FLY, Curve::CUBIC_IN)
        .to(scale_of(icon), 0.6, FLY)
        .then([icon] { icon->free(); });
  }

  constexpr double ARRIVES = 0.6, SWELL = 0.08, SETTLE = 0.18;
  to->pivot(to->size() / 2);
  animate(to).to(scale_of(to), 1.25, SWELL).delay(ARRIVES).next().to(scale_of(to), 1, SETTLE);
}

}  // namespace kelbrin
