#include "world/distant_bases.h"

#include "draw/gl.h"
#include "draw/late_picture.h"
#include "engine/app.h"

namespace kelbrin {

namespace {
constexpr Rect AROUND{-184, -164, 368, 268};  // what a base takes around its middle, in field px
}

bool DistantBases::show(Sprite& sprite, int tier, Element& buildings, Vec2 place, Vec2 rise) {
  if (!painted_[size_t(tier)] && !paint(tier, buildings, place + rise)) return false;
  sprite.texture(texture_)->region({tier * AROUND.w, 0, AROUND.w, AROUND.h});
  sprite.centred(false)->offset(AROUND.position() + rise)->position(place);
  return true;
}

bool DistantBases::paint(int tier, Element& buildings, Vec2 ground) {
  if (!gl::context()) return false;
  for (const Sprite* sprite : buildings.all_below<Sprite>()) {
    if (!sprite->texture() || is_coming(*sprite->texture())) return false;
  }
  App& app = *App::current();
  const Pixels picture = app.painter().picture(
      buildings, AROUND.moved(ground), 1, [](const Element&) { return true; },
      app.screen().renderer());
  if (sheet_.empty()) sheet_ = Pixels(int(AROUND.w) * int(painted_.size()), int(AROUND.h));
  sheet_.copy(picture, tier * int(AROUND.w), 0);
  if (texture_) {
    texture_->repaint(sheet_);
  } else {
    texture_ = Texture::from_pixels(sheet_);
  }
  return painted_[size_t(tier)] = true;
}

}  // namespace kelbrin
