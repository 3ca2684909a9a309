#include "pages/battle_view.h"

#include <algorithm>
#include <cmath>

#include "core/digest.h"
#include "engine/animation.h"
#include "engine/tree.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/troops.h"
#include "game/i18n.h"
#include "kit/safe_insets.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "kit/view_shape.h"
#include "pages/replay_ground.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr double SHOT_LIFE = 0.22, BLAST_LIFE = 0.5;  // seconds
constexpr Color ENEMY_TINT{0.72f, 0.62f, 0.56f};

int64_t sum(const View<>& counts) {
  int64_t all = 0;
  for (const auto& [troop, count] : counts) all += count.whole();
  return all;
}

}  // namespace

BattleView::BattleView(const View<BattleReport>& report, std::string title, const View<>& reward)
    : report_(report),
      rounds_(report.records<BattleRound>("rounds")),
      title_(std::move(title)),
      reward_(reward),
      ours_(report.dict("mine"), false),
      theirs_(report.dict("enemy"), true),
      tank_(IsoV2VehicleArt::named("tank_heavy")),
      random_(random_seed()) {
  layer_ = add<Layer>(UiLayers::HUD_MODAL);
  layer_
      ->add<Drawing>([this](Canvas& canvas, Vec2 size) {
        draw_replay_ground(canvas, size, ours_.anchor(size), theirs_.anchor(size));
      })
      ->fill();
  field_ = layer_->add<Drawing>([this](Canvas& canvas, Vec2 size) { draw(canvas, size); });
  field_->fill()->pointer(Pointer::STOP);
}

void BattleView::on_ready() {
  const auto line = [&](int size, const Color& color) {
    Label* made = field_->add(label({}, size, color, true));
    made->font(Font::bold());
    return made->align(TextAlign::CENTRE)->outline(6, Chrome::PAGE.with_opacity(0.7f));
  };
  heading_ = line(30, TEXT);
  heading_->text(title_);
  calls_ = line(28, GOLD);
  skip_ = field_->add(button("Skip"_t, DARK, {180, BUTTON_H}))->on_press([this] { finish(); });
  tree()->view_resized.connect(this, &BattleView::fit);
  fit();
  frame_steps(true);
}

// Where there is little height the title stands between the bars, and the calls in the corner where
// nobody fights.
void BattleView::fit() {
  constexpr double GAP = 16, CALLS_H = 110;
  const Vec2 view = tree()->view_size();
  const Edges safe = SafeInsets::margins(tree());
  const double left = PAD + safe.left, width = view.x - left - PAD - safe.right;
  if (is_tall(view)) {
    heading_->place({left, safe.top + 30, width, 40});
    calls_->place({left, safe.top + 74, width, CALLS_H});
  } else {
    const Rect ours = bar(view, ours_), theirs = bar(view, theirs_);
    heading_->place({ours.right() + GAP, safe.top + 14, theirs.x - ours.right() - 2 * GAP, 50});
    calls_->place({left, ours.bottom() + GAP, width * 0.46, CALLS_H});
  }
  skip_->pin(BOTTOM_RIGHT, {180, BUTTON_H}, {-PAD - safe.right, -PAD - safe.bottom});
}

// How much power an army has left: near it, or in the upper corner on its side.
Rect BattleView::bar(Vec2 view, const ReplayArmy& army) const {
  constexpr double WIDTH = 260, HEIGHT = 16, TOP = 44;
  const Vec2 near = army.anchor(view) + Vec2{-WIDTH / 2, army.enemy() ? -225.0 : 175.0};
  if (is_tall(view)) return {near.x, near.y, WIDTH, HEIGHT};
  const Edges safe = SafeInsets::margins(tree());
  const double width = std::min(WIDTH, view.x * 0.25);
  return {army.enemy() ? view.x - PAD - safe.right - width : PAD + safe.left, TOP + safe.top, width,
          HEIGHT};
}

// ── Playing ─────────────────────────────────────────────────────────────────────────────────────

void BattleView::on_frame(double seconds) {
  // The counts hold, fall, and hold again until the next round.
  constexpr double FALL_FROM = 0.45, FALL = 0.4;
  if (field_->size().x <= 0) return;  // not laid out yet: nobody has a place
  time_ += seconds;
  const auto round = static_cast<int64_t>(time_ / ROUND);
  if (round >= static_cast<int64_t>(rounds_.size())) return finish();
  if (round != round_) begin_round(round);
  const double share = std::clamp((time_ / ROUND - double(round) - FALL_FROM) / FALL, 0.0, 1.0);
  const View<BattleRound> counts = rounds_[round];
  ours_.show(counts.dict("a"), share);
  theirs_.show(counts.dict("b"), share);
  move_effects(seconds);
  field_->redraw();
}

void BattleView::begin_round(int64_t round) {
  round_ = round;
  if (round > 0) {
    const View<BattleRound> last = rounds_[round - 1];
    ours_.begin_round(last.dict("a"));
    theirs_.begin_round(last.dict("b"));
  }
  heading_->text(I18n::fmt("%s · round %d / %d"_t, {title_, round + 1, rounds_.size()}));
  std::string calls;
  for (const View<BattleEvent> event : rounds_[round].records<BattleEvent>("events")) {
    const std::string skill = tr(MessageId::from_data(event.view("skill")));
    calls += (calls.empty() ? "" : "\n") + Heroes::name_of(event.view("hero")) + ": " + skill + "!";
  }
  calls_->text(calls)->opacity(1);
  spawn_shots(ours_, theirs_);
  spawn_shots(theirs_, ours_);
}

void BattleView::spawn_shots(const ReplayArmy& from, const ReplayArmy& at) {
  constexpr double SPREAD = 14;
  const Vec2 view = field_->size();
  const std::vector<Vec2> targets = at.front(view);
  for (const ReplayArmy::Unit& unit : from.units()) {
    for (int i = 0; i < unit.figures(); ++i) {
      const Vec2 off{random_.between(-SPREAD, SPREAD), random_.between(-SPREAD, 0)};
      const Vec2 target = targets[random_.below(std::ssize(targets))] + off;
      shots_.push_back(
          {from.place(view, unit, i), target, -random_.between(0, 0.35), SHOT_LIFE, unit.cls});
    }
  }
}

void BattleView::move_effects(double seconds) {
  constexpr double AFTER = 0.05, CALL_FADE = 0.6;
  for (Shot& shot : shots_) {
    shot.age += seconds;
    if (shot.age < shot.life || std::exchange(shot.hit, true)) continue;
    blasts_.push_back({shot.to, shot.cls == "inf" ? 18.0 : 30.0});
  }
  std::erase_if(shots_, [](const Shot& shot) { return shot.age > shot.life + AFTER; });
  for (Blast& blast : blasts_) blast.age += seconds;
  std::erase_if(blasts_, [](const Blast& blast) { return blast.age >= BLAST_LIFE; });
  calls_->opacity(std::max(calls_->opacity() - CALL_FADE * seconds, 0.0));
}

// ── The end ─────────────────────────────────────────────────────────────────────────────────────

void BattleView::finish() {
  if (std::exchange(done_, true)) return;
  frame_steps(false);
  skip_->visible(false);
  shots_.clear();
  blasts_.clear();
  if (!rounds_.empty()) {
    const View<BattleRound> last = rounds_[static_cast<int64_t>(rounds_.size()) - 1];
    ours_.begin_round(last.dict("a"));
    theirs_.begin_round(last.dict("b"));
  }
  heading_->text(title_);
  calls_->text({});
  field_->redraw();
  show_result();
}

void BattleView::show_result() {
  constexpr double WIDTH = 560, TILE = 88;
  constexpr Color WON{1, 0.82f, 0.3f};
  const bool win = report_.flag("win");
  Panel* panel = field_->add<Centre>()->fill()->add<Panel>()->look("ModalPanel");
  panel->least({WIDTH, 0})->pointer(Pointer::STOP);
  Column* rows = panel->add<Column>()->gap(GAP);
  rows->add(label(win ? "VICTORY"_t : "DEFEAT"_t, 52, win ? WON : LACK))
      ->font(Font::bold())
      ->align(TextAlign::CENTRE);
  const std::string losses = Chrome::grouped_number(sum(report_.dict("a_losses")));
  rows->add(label(report_.flag("drill") ? Text("Practice battle: troops are back in the ranks"_t)
                                        : Text(I18n::fmt("Losses: %s"_t, {losses})),
                  22, DIM, true))
      ->align(TextAlign::CENTRE);
  if (!reward_.empty()) rows->add(tiles_flow(reward_, TILE))->align(Fit::CENTRE);
  rows->add(button("Next"_t, LIGHT, {0, 86}, 30))->on_press([this] { finished(); });

  later([panel] { panel->pivot(panel->size() / 2); });
  animate(panel)
      .to(opacity_of(panel), 1, 0.25)
      .from(0)
      .to(scale_of(panel), 1, 0.35, Curve::BACK_OUT)
      .from(0.9);
}

// ── Drawing ─────────────────────────────────────────────────────────────────────────────────────

void BattleView::draw(Canvas& canvas, Vec2 size) {
  for (const ReplayArmy* army : {&theirs_, &ours_}) {
    canvas.ellipse(army->anchor(size), {200, 100}, {0, 0, 0, 0.18f});
  }
  draw_armies(canvas, size);
  for (const Shot& shot : shots_) draw_shot(canvas, shot);
  for (const Blast& blast : blasts_) {
    const double k = blast.age / BLAST_LIFE;
    const auto rest = static_cast<float>(1 - k);
    canvas.disc(blast.at, blast.size * (0.5 + k), {1, 0.6f, 0.2f, 0.7f * rest});
    canvas.disc(blast.at, blast.size * 0.5 * rest, {1, 0.95f, 0.7f, rest});
    canvas.ring(blast.at, blast.size * (0.8 + 1.4 * k), {0.3f, 0.28f, 0.25f, 0.5f * rest}, 3);
  }
  for (const ReplayArmy* army : {&theirs_, &ours_}) draw_power(canvas, size, *army);
}

// Whoever stands lower covers those behind him.
void BattleView::draw_armies(Canvas& canvas, Vec2 size) const {
  struct Figure {
    Vec2 at;
    const ReplayArmy* army;
    std::string_view troop;
  };
  std::vector<Figure> figures;
  for (const ReplayArmy* army : {&theirs_, &ours_}) {
    for (const ReplayArmy::Unit& unit : army->units()) {
      for (int i = 0; i < unit.figures(); ++i) {
        figures.push_back({army->place(size, unit, i), army, unit.troop});
      }
    }
  }
  std::ranges::stable_sort(figures, {}, [](const Figure& figure) { return figure.at.y; });
  for (const Figure& figure : figures) draw_figure(canvas, *figure.army, figure.troop, figure.at);
}

void BattleView::draw_figure(Canvas& canvas, const ReplayArmy& army, std::string_view troop,
                             Vec2 at) const {
  constexpr double TANK_ZOOM = 0.85, CAMEO = 80, ABOVE = 0.85;  // share above the point
  const Color tint = army.enemy() ? ENEMY_TINT : Color{};
  if (Troops::class_of(troop) == "tank" && tank_ && tank_->is_ready()) {
    // Both look at the other side.
    const int step = tank_->steps() * (army.enemy() ? 1 : 3) / 4;
    tank_->draw_whole(canvas, step, at, TANK_ZOOM, tint);
    return;
  }
  canvas.ellipse(at, {CAMEO * 0.3, CAMEO * 0.12}, {0, 0, 0, 0.3f});
  const double side = army.enemy() ? -1 : 1;  // mirrored
  canvas.picture(Texture::load(Troops::icon_path(troop)),
                 Rect{at.x - side * CAMEO / 2, at.y - CAMEO * ABOVE, side * CAMEO, CAMEO}, tint);
}

void BattleView::draw_shot(Canvas& canvas, const Shot& shot) const {
  constexpr double TAIL = 0.25, ARC = 60, FLASH = 10;
  if (shot.age < 0) return;
  const bool shell = shot.cls == "art";
  const double k = std::clamp(shot.age / shot.life, 0.0, 1.0);
  const auto point = [&](double way) {
    const double lift = shell ? std::sin(way * PI) * ARC : 0;
    return shot.from.lerp(shot.to, way) - Vec2{0, lift};
  };
  const Color color = shell ? Color{1, 0.5f, 0.2f} : Color{1, 0.85f, 0.4f};
  canvas.segment(point(std::max(0.0, k - TAIL)), point(k), color, shot.cls == "inf" ? 1.5 : 3);
  const Vec2 flash = (shot.to - shot.from).normalized() * FLASH;
  canvas.segment(shot.from, shot.from + flash, {1, 0.95f, 0.7f, static_cast<float>(1 - k)}, 5);
}

void BattleView::draw_power(Canvas& canvas, Vec2 size, const ReplayArmy& army) const {
  constexpr double EDGE = 2;
  constexpr Color OURS{0.3f, 0.8f, 0.35f}, THEIRS{0.85f, 0.25f, 0.2f};
  const Rect whole = bar(size, army);
  canvas.rect(whole, {0, 0, 0, 0.6f});
  Rect left = whole.grown(-EDGE);
  left.w *= army.power_share();
  canvas.rect(left, army.enemy() ? THEIRS : OURS);
  const std::string power = Chrome::grouped_number(to_whole(army.power()));
  canvas.text_line(I18n::fmt(army.enemy() ? "Enemy: %s"_t : "Us: %s"_t, {power}),
                   whole.position() - Vec2{0, 8}, {.size = 20, .outline = 3}, {}, TextAlign::LEFT,
                   0, {0.02f, 0.05f, 0.1f});
}

}  // namespace kelbrin
