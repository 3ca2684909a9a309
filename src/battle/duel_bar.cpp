#include "battle/duel_bar.h"

#include <algorithm>
#include <cmath>

#include "core/format.h"
#include "draw/canvas.h"
#include "engine/tree.h"
#include "game/i18n.h"

namespace kelbrin {

namespace {

constexpr double PING_W = 112, GAP = 64, EDGE = 12, ROW = 56, BAR_H = 26;
constexpr double COLUMN = 150;  // of effects
constexpr int SEGMENTS = 10;
constexpr Color GOLD{1, 0.85f, 0.3f};

// Outlined letters in a box from `x`; a width of 0 leaves them where they begin.
struct Line {
  double x, baseline, width;
  float size;
  TextAlign align = TextAlign::LEFT;
  const Font* font = nullptr;
};
void write(Canvas& canvas, std::string_view text, const Line& line, const Color& color) {
  constexpr float OUTLINE = 3;
  canvas.text_line(text, {line.x, line.baseline},
                   {.font = line.font, .size = line.size, .outline = OUTLINE}, color, line.align,
                   float(line.width));
}

std::string stars(int count) {
  std::string text;
  for (int i = 0; i < 5; ++i) text += i < count ? "★" : "☆";
  return text;
}

}  // namespace

DuelBar::DuelBar() {
  pointer(Pointer::IGNORE);
  frame_steps(true);
}

void DuelBar::notice(std::string text) {
  constexpr double SHOWN = 2.2;  // seconds
  notice_ = std::move(text);
  notice_left_ = notice_.empty() ? 0 : SHOWN;
}

void DuelBar::on_frame(double seconds) {
  constexpr double SINK = 2.5, LEAST = 12;  // shares of the loss and hit points, a second
  clock_ += seconds;
  notice_left_ = std::max(0.0, notice_left_ - seconds);
  for (Side* side : {&me, &foe}) {
    const double lost = side->seen_hp - side->hp;
    side->seen_hp = side->hp + std::max(0.0, lost - std::max(SINK * lost, LEAST) * seconds);
  }
  redraw();
}

void DuelBar::on_draw(Canvas& canvas) {
  const double w = size().x, h = size().y, mid = w / 2, top = inset + ROW;
  // Its ground reaches the edges of the view, also where the device takes some of it.
  const double left = -position().x, all = tree()->view_size().x;
  canvas.rect({left, inset, all, h - inset}, {0.02f, 0.03f, 0.05f, 0.72f});
  if (inset > 0) canvas.rect({left, 0, all, inset}, {0.01f, 0.015f, 0.025f, 0.94f});
  canvas.rect({left, h - 2, all, 2}, {1, 1, 1, 0.08f});

  if (show_ping) draw_ping(canvas, {EDGE, inset + 6}, me.ping);
  if (foe.ping >= 0) draw_ping(canvas, {w - EDGE - 102, inset + 6}, foe.ping);
  const double my_name = show_ping ? EDGE + PING_W : EDGE;
  const double foe_end = w - EDGE - (foe.ping >= 0 ? PING_W : 0);
  const Font* bold = &Font::bold();
  write(canvas, me.name, {my_name, inset + 36, mid - GAP - my_name, 24, TextAlign::LEFT, bold},
        DuelColors::ME);
  write(canvas, foe.name, {mid + GAP, inset + 36, foe_end - mid - GAP, 24, TextAlign::RIGHT, bold},
        DuelColors::FOE);

  const double bar = mid - GAP - EDGE;
  draw_hp(canvas, {EDGE, top, bar, BAR_H}, me, DuelColors::ME, false);
  draw_hp(canvas, {mid + GAP, top, bar, BAR_H}, foe, DuelColors::FOE, true);
  const int whole = int(std::clamp(seconds, 0.0, 1e6));
  write(canvas, "VS", {mid - GAP, top + 22, 2 * GAP, 30, TextAlign::CENTRE, bold},
        {1, 0.85f, 0.35f});
  write(canvas, kelbrin::fill("%d:%02d", {whole / 60, whole % 60}),
        {mid - GAP, top + 56, 2 * GAP, 22, TextAlign::CENTRE, bold}, {});
  write(canvas, stars(me.star), {EDGE, top + 56, 0, 20}, GOLD);
  write(canvas, stars(foe.star), {mid + GAP, top + 56, 0, 20}, GOLD);

  draw_effects(canvas, me, mid - COLUMN / 2, -1);
  draw_effects(canvas, foe, mid + GAP, 1);

  if (notice_left_ <= 0) return;
  const auto shown = float(std::min(1.0, notice_left_ / 0.4));
  const auto laid_out = [&](float size) {
    return TextLayout(notice_, {.font = bold, .size = size, .outline = 4},
                      {.width = float(free_width), .align = TextAlign::CENTRE});
  };
  TextLayout layout = laid_out(40);
  if (layout.line_count() > 1) layout = laid_out(30);
  canvas.text(layout, {mid - free_width / 2, h + 70 - layout.ascent()}, {1, 0.9f, 0.35f, shown},
              {0, 0, 0, shown});
}

// One below the clock or the stars. More of them close up in pairs, which stand side by side: all
// keep to the bar.
void DuelBar::draw_effects(Canvas& canvas, const Side& side, double x, int way) const {
  constexpr double LOW = 10, STEP = 18;
  const size_t count = side.effects.size();
  for (size_t i = 0; i < count; ++i) {
    const DuelEffects::Active& effect = side.effects[i];
    const EffectLook& look = DuelEffects::look(effect.id);
    const std::string label(look.label.empty() ? effect.id : look.label.shown());
    const bool upper = i % 2 == 0 && count > 1;
    const double baseline = size().y - (count > 1 ? 3 : LOW) - (upper ? STEP : 0);
    const double left = x + way * COLUMN * double(i / 2);
    write(canvas, I18n::fmt("%s %d s"_t, {label, int(std::ceil(effect.left))}),
          {left, baseline, COLUMN, 18, way < 0 ? TextAlign::CENTRE : TextAlign::LEFT},
          look.color.value_or(Color{}));
  }
}

void DuelBar::draw_hp(Canvas& canvas, const Rect& rect, const Side& side, const Color& color,
                      bool from_right) const {
  // The frame of a bar that is nearly empty beats like an alarm.
  const bool low = fighting && side.hp > 0 && side.hp <= 0.25 * side.most_hp;
  const auto beat = float(low ? 0.5 + 0.5 * std::sin(8 * clock_) : 0);
  const Color frame = Color{0, 0, 0, 0.75f}.mix({1, 0.25f, 0.15f, 1}, beat);
  const double edge = 2 + 2 * beat;
  canvas.rect_outline(rect.grown(edge), frame, edge);
  // Everything lies beside each other: what is painted twice costs a phone twice.
  constexpr double SHINE = 0.35, GAP = 2;
  constexpr Color EMPTY{0.18f, 0.18f, 0.2f}, LOST{0.92f, 0.87f, 0.74f};
  const double step = (rect.w + GAP) / SEGMENTS,
               each = std::max(side.most_hp, 1) / double(SEGMENTS);
  for (int i = 0; i < SEGMENTS; ++i) {
    const int place = from_right ? SEGMENTS - 1 - i : i;
    const Rect slot{rect.x + i * step, rect.y, step - GAP, rect.h};
    if (i > 0) canvas.rect({slot.x - GAP, rect.y, GAP, rect.h}, frame);
    const auto share = [&](double hp) { return clamp01((hp - place * each) / each); };
    const auto paint = [&](double from, double to, const Color& tone, double top = 0,
                           double bottom = 1) {
      canvas.rect({slot.x + slot.w * (from_right ? 1 - to : from), slot.y + slot.h * top,
                   slot.w * (to - from), slot.h * (bottom - top)},
                  tone);
    };
    const double filled = share(side.hp), seen = std::max(share(side.seen_hp), filled);
    paint(0, filled, color.lighten(0.25f), 0, SHINE);
    paint(0, filled, color, SHINE);
    paint(filled, seen, LOST);
    paint(seen, 1, EMPTY);
  }
}

void DuelBar::draw_ping(Canvas& canvas, Vec2 at, int ping) const {
  canvas.rect({at.x, at.y, 102, 44}, {0, 0, 0, 0.45f});
  const int lit = ping < 0 ? 0 : ping < 80 ? 4 : ping < 150 ? 3 : ping < 300 ? 2 : 1;
  const Color color = lit >= 3   ? DuelColors::READY
                      : lit == 2 ? DuelColors::RELOADING
                                 : DuelColors::BAD;
  for (int i = 0; i < 4; ++i) {
    const double height = 8 + 6 * i;
    canvas.rect({at.x + 10 + 9 * i, at.y + 35 - height, 6, height},
                i < lit ? color : Color{1, 1, 1, 0.2f});
  }
  write(canvas, ping < 0 ? "—" : I18n::fmt("%d ms"_t, {std::min(ping, 999)}),
        {at.x + 48, at.y + 29, 0, 18}, {});
}

}  // namespace kelbrin
