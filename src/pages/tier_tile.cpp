#include "pages/tier_tile.h"

#include "kit/tile_ground.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {
constexpr double HEIGHT = 136, LOW_HEIGHT = 100, BAND = 28;
constexpr float EDGE = 4;
constexpr Color LOCKED{0.55f, 0.57f, 0.62f};
}  // namespace

TierTile::TierTile(const Look& look) : tint_(look.tint), chosen_(look.chosen) {
  least({0, look.low ? LOW_HEIGHT : HEIGHT})->expand_x();
  if (look.locked) tint(LOCKED);
  const bool painted = Texture::exists(look.icon);
  if (painted) {
    add<Picture>(Texture::load(look.icon))
        ->fill({EDGE, EDGE, EDGE, BAND - 6})
        ->pointer(Pointer::IGNORE);
  }
  auto* numeral = add(UiKit::label(look.numeral, painted ? 19 : 44));
  numeral->font(Font::bold())->outline(2, Chrome::PAGE.with_opacity(0.6f));
  painted ? numeral->pin(TOP_LEFT, {}, {8, 4})
          : numeral->align(TextAlign::CENTRE)->fill({0, 0, 0, BAND});

  auto* note = add(UiKit::label(look.note, 19, look.locked ? UiKit::GOLD : UiKit::TEXT));
  const BoxLook band{.fill = Chrome::PAGE.with_opacity(0.78f), .radius = {0, 0, 7, 7}};
  note->font(Font::bold())
      ->own("panel", std::make_shared<FlatBox>(band, Edges{}))
      ->align(TextAlign::CENTRE)
      ->clipped()
      ->anchors({0, 1, 1, 1})
      ->offsets({EDGE, -BAND - EDGE, -EDGE, -EDGE});
}

void TierTile::on_draw(Canvas& canvas) {
  constexpr float RADIUS = 12;
  constexpr std::array<float, 4> CORNERS = {RADIUS, RADIUS, RADIUS, RADIUS};
  if (chosen_) {
    canvas.box(own_rect(), {.fill = Chrome::GOLD,
                            .radius = CORNERS,
                            .shadow_color = Chrome::GOLD.with_opacity(0.55f),
                            .shadow_size = 12});
  }
  draw_tile_ground(canvas, own_rect(), held_down() ? tint_.darken(0.3f) : tint_, true);
  if (chosen_) {
    canvas.box(own_rect(),
               {.border_color = Chrome::GOLD, .border = Edges::all(EDGE), .radius = CORNERS});
  }
}

}  // namespace kelbrin
