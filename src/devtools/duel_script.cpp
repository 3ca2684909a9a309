#include "devtools/duel_script.h"

#include <algorithm>
#include <cmath>

#include "core/format.h"
#include "core/log.h"
#include "engine/app.h"
#include "engine/frame_stats.h"
#include "engine/scenes.h"
#include "engine/waits.h"

namespace kelbrin {

namespace {

std::string at_text(Vec2 at) {
  return fill("(%.1f, %.1f)", {at.x, at.y});
}

}  // namespace

void DuelScript::on_ready() {
  if (demo_.burn) burn(*demo_.burn);
  if (!App::current()) return;
  if (!demo_.picture.empty()) start(play());
  if (!demo_.film.empty()) start(film());
}

Task<> DuelScript::play() {
  constexpr double SEGMENT = 1.2, CLIMB = 2.5, AIM = 0.8, LONG_AIM = 1.6, AGAIN = 0.5;  // seconds
  const DuelDemo::Script& script = demo_.script;
  co_await seconds(1);
  DuelControls* controls = duel_.controls();
  const Vec2 view = tree()->view_size();
  const int side = duel_.seat().side;
  DuelSim& sim = duel_.sim();

  for (const double time : script.measure) co_await measure(time);
  if (script.win) {
    constexpr double BOTH_PAUSES = 7.6;
    win();
    co_await seconds(BOTH_PAUSES);
    co_return co_await finish("");
  }
  if (script.target) {
    shoot_at(*script.target);
    co_await seconds(script.fly);
    co_return co_await finish("");
  }
  if (script.die) {
    sim.tanks[side].hp = 0;
    co_await seconds(script.die_time);
  }
  if (!script.drive.empty() && controls) {
    if (script.aim) controls->probe_aim(view * Vec2{0.75, 0.72}, *script.aim);
    for (const Vec2 way : script.drive) {
      controls->probe_drive(way);
      if (duel_.is_demo()) demo_.apply_effects(sim);
      co_await seconds(SEGMENT);
    }
    co_return co_await finish(" на ходу");
  }
  if (script.wait || !controls) {
    co_await seconds(script.wait.value_or(0));
    co_return co_await finish("");
  }
  if (!script.stand) {
    controls->probe_drive({0, -1});
    co_await seconds(CLIMB);
    controls->probe_drive({});
  }
  const Vec2 thumb = view * Vec2{0.6, 0.5};
  controls->probe_aim(thumb, script.aim.value_or(Vec2{0, -80}));
  co_await seconds(script.stand ? LONG_AIM : AIM);
  controls->probe_let_go();
  for (const Vec2 way : script.sweep) {
    co_await seconds(AGAIN);
    controls->probe_aim(thumb, way);
  }
  co_await seconds(script.fly);
  co_await finish("");
}

Task<> DuelScript::finish(std::string about) {
  co_await frame_drawn();
  const bool saved = App::current()->save_picture(demo_.picture);
  const DuelTankState &own = duel_.own(), &foe = duel_.foe();
  log_info("duel", fill("снимок %s%s, свой танк %s, жизнь %d / %d",
                        {demo_.picture, about, at_text(own.pos), own.hp, foe.hp}));
  App::current()->quit(saved ? 0 : 1);
}

// ── What it can be asked for ─────────────────────────────────────────────────────────────────────

// Numbers that fill every row of the end panel.
void DuelScript::win() {
  const int side = duel_.seat().side;
  DuelFightStats &own = duel_.sim().stats[side], &foe = duel_.sim().stats[1 - side];
  own = {.shots = 14, .shells = 17, .hits = 11, .dmg = 100, .taken = 58, .picked = {3, 0, 1, 0}};
  own.by = {{{6, 6, 4, 24}, {5, 5, 3, 36}, {3, 6, 4, 40}}};
  foe = {.shots = 11, .shells = 11, .hits = 5, .dmg = 58, .taken = 100, .picked = {1, 0, 0, 0}};
  foe.by = {{{7, 7, 3, 18}, {4, 4, 2, 24}, {}, {}, {1, 1, 1, 16}}};
  duel_.clock(102);
  duel_.end(side, "hp");
}

void DuelScript::shoot_at(int object) {
  DuelSim& sim = duel_.sim();
  if (object < 0 || size_t(object) >= sim.buildings.size()) return;
  const int side = duel_.seat().side;
  const Rect box = sim.box_of(object).real();
  sim.shells.push_back({.pos = {box.x + 0.5 - 1.5, box.centre().y},
                        .dir = {1, 0},
                        .side = side,
                        .dmg = int(10 * sim.buildings[object].full),
                        .weapon = sim.tables().weapon_id(sim.tanks[side].kind, 1)});
}

void DuelScript::burn(const DuelDemo::Burn& fire) {
  constexpr double THIN = 0.2;  // cells; rows that make up an area
  const DuelTables& tables = duel_.sim().tables();
  const int element = tables.element_slot(fire.element);
  if (element < 0) return;
  const Vec2 own = duel_.seat().point(duel_.own().pos);
  const auto stroke = [&](Vec2 from, Vec2 to, double radius) {
    duel_.fx().burn.paint(from, to, radius, element, fire.level, 1);
  };
  if (fire.radius <= 0) {
    const double size = duel_.sim().map().size;
    for (double y = 0.5; y < size; ++y) stroke({0, y}, {size, y}, THIN);
  } else if (fire.length > 0) {
    stroke(own + Vec2{1.5, 1}, own + Vec2{1.5 + fire.length, 1 - fire.length / 2}, fire.radius);
  } else {
    for (double y = -std::ceil(fire.radius); y <= fire.radius + 1; ++y) {
      const double half = std::sqrt(std::max(0.0, fire.radius * fire.radius - y * y));
      stroke(own + Vec2{-half, y}, own + Vec2{half, y}, THIN);
    }
  }
  const int acid = tables.tank_index("acid");
  if (fire.element != "acid" || acid < 0) return;
  const std::string& cloud = DuelEffects::weapon_look(tables.weapon(acid, fire.level).id).cloud;
  if (cloud.empty()) return;
  duel_.fx().cloud(own, std::max(fire.radius, 1.0), tables.elements[element].at(fire.level).time,
                   acid, cloud);
}

// ── Measuring ────────────────────────────────────────────────────────────────────────────────────

Task<> DuelScript::measure(double time) {
  constexpr int REPAINT = 60;  // frames
  card_time();                 // the first question begins the measuring
  co_await real_seconds(0.5);
  FrameStats stats(*tree());
  const double end = tree()->time().now + time;
  for (int frame = 0; tree()->time().now < end; ++frame) {
    if (demo_.burn && frame % REPAINT == 0) burn(*demo_.burn);
    co_await frame_drawn();
    card_time();
  }
  const FrameStats::Reading now = stats.read();
  log_info("duel", fill("fps %.1f, кадр процессор %.2f мс, видеокарта %.2f мс, горит клеток %d",
                        {now.rate(), 1000 * now.mean.all(), 1000 * card_time(),
                         duel_.fx().burn.burning()}));
}

// The big blast: what one and two of them cost, then how one looks.
Task<> DuelScript::film() {
  constexpr double MOMENTS[] = {0.06, 0.3, 0.6, 1, 1.5, 6};  // seconds after it
  const std::string name = demo_.film.substr(0, demo_.film.rfind('.'));
  co_await seconds(2.5);
  const Vec2 at = duel_.seat().point(duel_.own().pos) - Vec2{2, 2};
  const auto strike = [this](Vec2 where) { duel_.show().big_blast(where); };
  const auto report = [](std::string_view what, FrameStats& stats) {
    const FrameStats::Reading now = stats.read();
    log_info("duel", fill("nuke: %s fps %.1f, худший кадр %.1f мс, отрисовка процессор %.2f мс, "
                          "видеокарта %.2f мс",
                          {what, now.rate(), 1000 * now.worst,
                           1000 * (now.mean.preparing + now.mean.drawing), 1000 * card_time()}));
  };
  card_time();
  FrameStats stats(*tree());
  co_await real_seconds(1.8);
  report("без взрыва", stats);
  strike(at);
  co_await real_seconds(1.8);
  report("один удар", stats);
  co_await real_seconds(0.5);
  stats.read();
  strike(at);
  co_await real_seconds(0.4);
  strike(at + Vec2{1.5, -1});
  co_await real_seconds(1.8);
  report("залп из двух", stats);
  co_await real_seconds(0.5);
  strike(at);
  double age = 0;
  bool saved = true;
  for (size_t i = 0; i < std::size(MOMENTS) && saved; ++i) {
    co_await seconds(MOMENTS[i] - std::exchange(age, MOMENTS[i]));
    co_await frame_drawn();
    saved = App::current()->save_picture(name + "_" + std::to_string(i) + ".png");
  }
  if (saved) log_info("duel", fill("nuke: кадры %s_0…%d", {name, std::size(MOMENTS) - 1}));
  App::current()->quit(saved ? 0 : 1);
}

void add_duel_script() {
  const Scene duel = *scenes().find(DuelScreen::SCENE);
  const auto build = [plain = duel.build] {
    std::unique_ptr<Element> scene = plain();
    auto* duel = scene->as<DuelScreen>();
    const DuelDemo& demo = duel->demo();
    if (!demo.picture.empty() || !demo.film.empty() || demo.burn) duel->add<DuelScript>(*duel);
    return scene;
  };
  scenes().add(std::string(DuelScreen::SCENE), {build, duel.resources});
}

}  // namespace kelbrin
