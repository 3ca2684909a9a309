#include "shell/reward_popup.h"

#include <cmath>
#include <numbers>

#include "engine/tree.h"
#include "game/i18n.h"
#include "kit/popups.h"
#include "kit/tiles.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {

constexpr double WIDTH = 640, FADE = 0.18, GROW = 0.32;

// Beams of light from the middle, brightest near it and fading outward. Both sides of a beam end in
// a narrow ramp: hard edges so close to level would show as steps.
void draw_rays(Canvas& canvas, Vec2 size) {
  constexpr int RAYS = 18;
  constexpr double SHARE = 0.45, TURN = 2 * std::numbers::pi / RAYS;  // of its sector that shines
  constexpr double CORE = 0.16, RAMP = 2.5;                           // of the radius; units
  const Color bright = Chrome::GOLD.with_opacity(0.3f), clear = Chrome::GOLD.with_opacity(0);
  const Vec2 middle = size / 2;
  for (int i = 0; i < RAYS; ++i) {
    const auto way = [&](double share) {
      const double angle = (i + share) * TURN;
      return Vec2{std::cos(angle), std::sin(angle)};
    };
    const Vec2 from = way(0), to = way(SHARE);
    // Lines along the beam, from side to side.
    struct Line {
      Vec2 way, aside;
      Color core;
    };
    const Line lines[] = {{from, Vec2{from.y, -from.x} * RAMP, clear},
                          {from, {}, bright},
                          {to, {}, bright},
                          {to, Vec2{-to.y, to.x} * RAMP, clear}};
    for (int side = 0; side < 3; ++side) {
      const Line &a = lines[side], &b = lines[side + 1];
      const auto at = [&](const Line& line, double share) {
        return middle + line.aside + line.way * (share * middle.x);
      };
      canvas.quad({at(a, 0), at(a, CORE), at(b, CORE), at(b, 0)}, {clear, a.core, b.core, clear});
      canvas.quad({at(a, CORE), at(a, 1), at(b, 1), at(b, CORE)}, {a.core, clear, clear, b.core});
    }
  }
}

}  // namespace

RewardPopup::RewardPopup() {
  constexpr double RAYS = 980;
  using namespace UiKit;
  fill()->name("RewardPopup")->visible(false)->pointer(Pointer::IGNORE);
  add<ColorRect>(Chrome::PAGE.with_opacity(0.62f))->fill()->pointer(Pointer::STOP);
  frame_ = add<Control>()->fill()->pointer(Pointer::IGNORE);
  card_ = frame_->add<Panel>()->look("HudWindow")->pointer(Pointer::STOP);
  card_->pin(CENTRE, {WIDTH, 0});
  card_->add<Drawing>(draw_rays)->laid_out(false)->pin(CENTRE, {RAYS, RAYS}, {0, -20});
  Column* column = card_->add<Margins>(Edges{16, 26, 16, 18})->add<Column>()->gap(GAP);
  title_ = column->add(label({}, 42, Color::rgb(0xFFE9A8), true))->font(Font::bold());
  title_->name("RewardTitle")
      ->outline(6, Chrome::PAGE.with_opacity(0.8f))
      ->align(TextAlign::CENTRE);
  tiles_ = column->add<Flow>()->gaps(14, 14)->align(Fit::CENTRE);
  column->add(button("OK"_t, GOLDEN, {230, BUTTON_H}, 28))
      ->name("RewardOk")
      ->fit_x(Fit::CENTRE)
      ->on_press([this] { next(); });
}

void RewardPopup::on_ready() {
  UiCover::add(this);
  UiBack::add(this, [] {});  // it waits for its OK, and so does what lies unseen behind it
  TapOutside::attach(card_, [this] { next(); });
}

void RewardPopup::show_reward(Text title, const RewardBundle& items) {
  waiting_.push_back({std::move(title), items});
  if (!visible()) next();
}

void RewardPopup::next() {
  if (waiting_.empty()) {
    visible(false);
    return;
  }
  const Waiting entry = std::move(waiting_.front());
  waiting_.pop_front();
  title_->text(entry.title.empty() ? Text("Received"_t) : entry.title);
  fill_tiles(entry.items);
  appear();
}

void RewardPopup::fill_tiles(const RewardBundle& items) {
  constexpr double TILE = 104, FIRST = 0.15, STEP = 0.08;  // seconds
  tiles_->clear();
  double delay = FIRST;
  for (const TileRow& row : UiItems::bundle(items)) {
    auto* tile = tiles_->add<TileIcon>(row, TILE)->opacity(0);
    animate(tile).to(opacity_of(tile), 1, FADE).delay(delay);
    delay += STEP;
  }
}

void RewardPopup::appear() {
  rise_.stop();
  tree()->input().surprise();
  tree()->input().renew();
  visible(true)->opacity(0);
  frame_->pivot(frame_->size() / 2);
  rise_ = animate(this)
              .to(opacity_of(this), 1, FADE, Curve::BACK_OUT)
              .to(scale_of(frame_), 1, GROW, Curve::BACK_OUT)
              .from(0.8);
}

}  // namespace kelbrin
