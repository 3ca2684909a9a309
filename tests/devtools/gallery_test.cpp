// The gallery of a duel's effects: everything finds its place, at every level and with every tank.
#include "battle/battle_screen.h"
#include "devtools/fx_gallery.h"

namespace kelbrin {
namespace {

TEST_F(Battle, the_gallery_shows_every_effect) {
  open(1560, 720);
  duel->free();
  auto* gallery = app->tree().root().add<FxGallery>();
  EXPECT_GT(gallery->spots(), 25u);
  pass(7);
  play(0.01);
  save("fx_gallery");
  for (const TankKind& kind : Tanks::kinds()) {
    gallery->show_tank(kind.id);
    gallery->level(5);
    pass(1);
    gallery->look(3);
    pass(1);
  }
  play(0.01);
  save("fx_gallery_spot");
  gallery->look(0);
  pass(0.1);
  duel = gallery->all_below<DuelScreen>().front();
  EXPECT_EQ(duel->field().camera().zoom(), duel->demo().zoom) << "the own tank as in a fight";
}

}  // namespace
}  // namespace kelbrin
