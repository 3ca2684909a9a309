#include "shell/alarm_lamp.h"

#include <algorithm>
#include <cmath>

#include "core/text.h"
#include "game/i18n.h"
#include "game/remote_settings.h"
#include "game/time_text.h"
#include "kit/popups.h"
#include "kit/ui_kit.h"
#include "shell/client.h"
#include "shell/hud_rail.h"

namespace kelbrin {

namespace {

using Rgb = std::array<float, 3>;

struct Colors {
  float recolor;
  Rgb dome;
  // What follows is only seen while there is an alarm.
  Rgb hot, beams, fill_top, fill_bottom, rim_light, rim_side, sheen;
};
// By state.
constexpr Colors LOOKS[] = {
    {1, {0.26f, 0.32f, 0.5f}, {}, {}, {}, {}, {}, {}, {}},
    {0,
     {1, 1, 1},
     {1, 0.62f, 0.36f},
     {1, 0.14f, 0.08f},
     {0.5f, 0.07f, 0.11f},
     {0.22f, 0.02f, 0.05f},
     {0.93f, 0.52f, 0.55f},
     {0.4f, 0.1f, 0.13f},
     {0.55f, 0.16f, 0.2f}},
    {1,
     {0.3f, 0.45f, 1},
     {0.7f, 0.8f, 1},
     {0.18f, 0.32f, 1},
     {0.1f, 0.18f, 0.58f},
     {0.03f, 0.06f, 0.26f},
     {0.56f, 0.66f, 1},
     {0.1f, 0.15f, 0.4f},
     {0.16f, 0.26f, 0.7f}},
};
constexpr Color DANGER_EDGE{1, 0.12f, 0.06f}, CALL_EDGE{0.16f, 0.3f, 1};
constexpr int EDGE = 96;  // width of the glow

bool is_call(const AlarmEntry& entry) {
  return !entry.call.empty() || entry.quiet;
}

void set(const MaterialRef& material, std::string_view name, const Rgb& color) {
  if (material) material->set(name, color);
}
void set(const MaterialRef& material, std::string_view name, float value) {
  if (material) material->set(name, value);
}

}  // namespace

AlarmLamp::AlarmLamp(RailButton* button) : button_(button) {
  look("AlertHint")->pointer(Pointer::IGNORE)->visible(false);
  text_ = add(UiKit::label({}, 22, UiKit::TEXT, true))->name("AlarmText");
  text_->ellipsis()->most_lines(3);
  button->on_press([this] { acknowledge(); });
  build_beacon();
}

// From below: glass, beams, lamp, caption.
void AlarmLamp::build_beacon() {
  constexpr double BEAMS = 300;
  dome_ = Material::load("ui/alarm_dome");
  beam_light_ = Material::load("ui/alarm_beams");
  glass_ = Material::load("ui/alarm_glass");
  const auto sheet = [this](const MaterialRef& material, int place) {
    auto made = std::make_unique<Picture>(Texture::white());
    made->picture_fit(PictureFit::STRETCH)->material(material)->pointer(Pointer::IGNORE);
    return button_->add(std::move(made), place)->visible(false);
  };
  plate_ = sheet(glass_, 0)->fill();
  beams_ = sheet(beam_light_, 1)->pin(CENTRE, {BEAMS, BEAMS});
  button_->picture()->material(dome_);
  apply(State::CALM);
}

// White, opaque at the border and clear where it ends inside; only its frame is drawn.
std::unique_ptr<NinePatch> AlarmLamp::edge_glow() {
  constexpr int SIDE = 2 * EDGE + 2;
  const auto near_edge = [](int at) {
    const double away = std::min(at, SIDE - 1 - at) / double(EDGE);
    return std::pow(std::max(1 - away, 0.0), 1.6);
  };
  Pixels pixels(SIDE, SIDE);
  for (int y = 0; y < SIDE; ++y) {
    for (int x = 0; x < SIDE; ++x) {
      const double glow = 1 - (1 - near_edge(x)) * (1 - near_edge(y));
      pixels.set(x, y, {255, 255, 255, static_cast<uint8_t>(std::lround(glow * 255))});
    }
  }
  auto frame = std::make_unique<NinePatch>(Texture::from_pixels(pixels), Edges::all(EDGE), false);
  frame->fill()->pointer(Pointer::IGNORE)->visible(false);
  frame->material(Material::load("ui/alarm_edge"));
  return frame;
}

void AlarmLamp::show_alerts(const std::vector<AlarmEntry>& entries) {
  current_.clear();
  const AlarmEntry* first = nullptr;
  bool spins = false, fresh_are_calls = true, all_are_calls = true;
  for (const AlarmEntry& entry : entries) {
    current_.insert(entry.key);
    all_are_calls &= is_call(entry);
    if (seen_.contains(entry.key)) continue;
    if (!first) first = &entry;
    spins |= !entry.quiet;
    fresh_are_calls &= is_call(entry);
  }
  std::erase_if(seen_, [this](const std::string& key) { return !current_.contains(key); });

  apply(entries.empty() ? State::CALM : all_are_calls ? State::CALL : State::DANGER);
  spin(spins);
  if (edge_) {
    const double glow = remote_settings().get_float("alarm_glow", ALARM_GLOW);
    edge_->tint((fresh_are_calls ? CALL_EDGE : DANGER_EDGE).with_opacity(float(clamp01(glow))));
  }
  // What comes back later, like a friend's next challenge, is news again.
  if (!current_.contains(hint_.key)) hint_ = {}, hint_left_ = 0;
  if (first && first->key != hint_.key) {
    hint_ = *first;
    hint_left_ = HINT_SEC;
  }
  frame_steps(hint_left_ > 0 || visible());
}

void AlarmLamp::acknowledge() {
  seen_.insert(current_.begin(), current_.end());
  spin(false);
  hint_left_ = 0;
}

void AlarmLamp::apply(State state) {
  state_ = state;
  const Colors& look = LOOKS[size_t(state)];
  set(dome_, "recolor", look.recolor);
  set(dome_, "tint", look.dome);
  plate_->visible(glass_ && state != State::CALM);
  if (state == State::CALM) return;
  set(dome_, "hot", look.hot);
  set(beam_light_, "hot", look.hot);
  set(beam_light_, "tint", look.beams);
  set(glass_, "fill_top", look.fill_top);
  set(glass_, "fill_bottom", look.fill_bottom);
  set(glass_, "rim_light", look.rim_light);
  set(glass_, "rim_side", look.rim_side);
  set(glass_, "sheen_color", look.sheen);
}

void AlarmLamp::spin(bool on) {
  spinning_ = on;
  set(dome_, "spin", on ? 1 : 0);
  set(glass_, "pulse", on ? 1 : 0);
  beams_->visible(beam_light_ && on);
  if (edge_) edge_->visible(on);
}

// Below the splash, a page or a window the hint waits until it can be read.
void AlarmLamp::on_frame(double seconds) {
  const bool on_screen = !UiCover::hides(*button_);
  if (on_screen) hint_left_ -= seconds;
  visible(on_screen && hint_left_ > 0);
  if (hint_left_ <= 0) return void(frame_steps(false));
  if (visible()) write_hint();
}

// As near to its lamp as the room allows.
void AlarmLamp::write_hint() {
  constexpr double MOST_WIDTH = 472;
  constexpr size_t MOST_TEXT = 200;
  std::string text = harmless(hint_.text.shown(), MOST_TEXT);
  if (hint_.end > 0) text += " · " + clock_text(std::max(hint_.end - game().now(), 0.0));
  text_->text(text);
  const double width = std::min({natural_width(), room_.w, MOST_WIDTH});
  const double height = least_height(width);
  const double beside = button_->view_rect().centre().y - height / 2;
  place({room_.right() - width,
         std::clamp(beside, room_.y, std::max(room_.y, room_.bottom() - height)), width, height});
}

}  // namespace kelbrin
