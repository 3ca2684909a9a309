#include "devtools/plateau_showcase.h"

#include <algorithm>

#include "core/command_line.h"
#include "core/format.h"
#include "core/log.h"
#include "core/projection.h"
#include "core/text.h"
#include "engine/app.h"
#include "engine/layer.h"
#include "engine/waits.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "shell/game_shell.h"

namespace kelbrin {

namespace {

constexpr Cell ORIGIN{86, -100};
// Squares of 2 × 2 cells, see `IsoV2PlateauTier`.
constexpr const char* MASK[] = {
    "...............................................",
    "......XXXXXXX..............XXXXXXX.............",
    ".....XXXXXXXXX............XXXXXXXXX............",
    "....XXXXXXXXXXX..........XXXXXXXXXXX...........",
    "...XXXXXXXXXXXXX........XXXXXXXXXXXXX..........",
    "..XXXXXXXXXXXXXXX......XXXXXXXXXXXXXXX.........",
    ".XXXXXXXXXXXXXXXXX....XXXXXXXXXXXXXXXXX........",
    ".XXXXXXXXXXXXXXXXX....XXXXXXXXXXXXXXXXX........",
    ".XXXXXXXXXXXXXXXXX....XXXXXXXXXXXXXXXXX........",
    ".XXXXXXXXXXXXXXXXX....XXXXXXXXXXXXXXXXX........",
    ".XXXXXXXXXXXXXXXXX....XXXXXXXXXXXXXXXXX........",
    ".XXXXXXXXXXXXXXXXX....XXXXXXXXXXXXXXXXX........",
    ".XXXXXXXXXXXXXXXXX....XXXXXXXXXXXXXXXXX........",
    "..XXXXXXXXXXXXXXX......XXXXXXXXXXXXXXX.........",
    "...XXXXXXXXXXXXX........XXXXXXXXXXXXX..........",
    "....XXXXXXXXXXX..........XXXXXXXXXXX...........",
    ".....XXXXXXXXX............XXXXXXXXX............",
    "......XXXXXXX..............XXXXXXX.............",
    "...............................................",
    "...............................................",
    "...............................................",
    ".XXXXX.............XXXXX....XXXXX...XXXXXXXXXXX",
    "XXXXXXX..XXnnnXX..XXXXXX....XXXXXX..XXXXXXXXXXX",
    "XXXXXXX..XXnnnXX..XXXXee....wwXXXX..XXXXsssXXXX",
    "XXXXXXX..XXXXXXX..XXXXee....wwXXXX..XXXXsssXXXX",
    "XXsssXX..XXXXXXX..XXXXee....wwXXXX..XX.......XX",
    "XXsssXX..XXXXXXX..XXXXXX....XXXXXX..XX.......XX",
    "..........XXXXX....XXXXX....XXXXX...XX.......XX",
    "....................................XX.......XX",
    "....................................XXXXXXXXXXX",
    ".XXXXX.....NNN.....XXX........XXX...XXXXXXXXXXX",
    "XXXXXXX....NNN....XXXXX......XXXXX.............",
    "XXXXXXX...XXXXX...XXXXXEE..WWXXXXX.............",
    "XXXXXXX..XXXXXXX..XXXXXEE..WWXXXXX.............",
    ".XXXXX...XXXXXXX..XXXXXEE..WWXXXXX.............",
    "..SSS....XXXXXXX..XXXXX......XXXXX.............",
    "..SSS.....XXXXX....XXX........XXX..............",
    "...............................................",
    "...............................................",
    "..XXX......XXX....XXX......XX...XX.............",
    "..XXX.....XXXXX...XXX......XX...XX.............",
    "XXXXXXX..XXXXXXX..XXX......XX...XX.............",
    "XXXXXXX..XXXXXXX..XXXXXXX..XXXXXXX.............",
    "XXXXXXX..XXXXXXX..XXXXXXX..XXXXXXX.............",
    "..XXX.....XXXXX...XXXXXXX......................",
    "..XXX......XXX.................................",
};

// "x,y" and more numbers.
std::vector<double> numbers(std::string_view name) {
  std::vector<double> found;
  for (const std::string& word : split(command_line().first_value(name), ',')) {
    if (!word.empty()) found.push_back(read_real(word));
  }
  return found;
}

}  // namespace

Rect PlateauShowcase::world_bounds() {
  constexpr double AROUND = 4;  // cells
  const Vec2 low{ORIGIN.x - AROUND, ORIGIN.y - AROUND};
  const Vec2 high{ORIGIN.x + 2 * 47 + AROUND, ORIGIN.y + 2 * double(std::size(MASK)) + AROUND};
  const double left = IsoV2Math::project({low.x, high.y}).x, top = IsoV2Math::project(low).y;
  const double right = IsoV2Math::project({high.x, low.y}).x, foot = IsoV2Math::project(high).y;
  return {left, top, right - left, foot - top};
}

PlateauShowcase::PlateauShowcase()
    : IsoWorld(
          PLAYED,
          {std::make_shared<Scenery>(std::make_shared<const IsoV2Terrain>(
              IsoV2MapData::read().with_plateau({ORIGIN, {std::begin(MASK), std::end(MASK)}})))}) {}

void PlateauShowcase::on_ready() {
  IsoWorld::on_ready();
  camera_->set_pan_bounds(world_bounds(), false);
  camera_->position(world_bounds().centre());
  const std::string shot = command_line().first_value("shot");
  if (shot.empty()) {
    add_controls();
  } else {
    start(save_picture(shot));
  }
}

void PlateauShowcase::add_controls() {
  const auto back = [this] { tree()->stage().change(GameShell::SCENE); };
  auto* layer = add<Layer>(UiLayers::HUD);
  layer->add(UiKit::button("‹ Назад в игру", UiKit::DARK, {260, 88}, 30))
      ->name("Back")
      ->place({20, 40, 260, 88})
      ->on_press(back);
  layer->add(UiKit::label("Витрина плато: двигай пальцем, щипок — масштаб", 24))
      ->outline(3, {0, 0, 0})
      ->place({24, 140, 0, 0});
  tree()->back_requested.connect(*layer, back);
}

Task<> PlateauShowcase::save_picture(std::string path) {
  if (const auto at = numbers("at"); at.size() >= 2) {
    camera_->position(IsoV2Math::project({at[0], at[1]}));
  }
  if (const auto zoom = numbers("zoom"); !zoom.empty()) camera_->set_zoom(zoom[0]);
  if (const auto tank = numbers("tank"); tank.size() >= 2 && units()) {
    units()->put({tank[0], tank[1]},
                 tank.size() > 2 ? std::optional(tank[2] * PI / 180) : std::nullopt);
  }
  co_await seconds(1.2);
  co_await frame_drawn();
  App& app = *App::current();
  const bool saved = app.save_picture(path);

  size_t pieces = 0;
  std::vector<std::string> ends;
  for (const IsoObject& object : scenery_->objects) pieces += object.is_edge();
  const IsoV2PlateauTier& tier = *scenery_->terrain->plateau.tier(1);
  for (const RampEndGroup& end : tier.ends()) ends.push_back(end.key);
  std::ranges::sort(ends);
  log_info("showcase", fill("plateau showcase: loops %d, pieces %d, ends [%s], shot %s",
                            {tier.loops().size(), pieces, kelbrin::join(ends, ", "),
                             saved ? "saved" : "FAILED"}));
  app.quit(saved ? 0 : 1);
}

}  // namespace kelbrin
