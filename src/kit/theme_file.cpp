// Reading the theme file: a small language for boxes, and looks that use them.
#include "kit/theme_file.h"

#include <cstdlib>
#include <map>

#include "core/files.h"
#include "core/log.h"
#include "core/text.h"
#include "engine/theme.h"
#include "kit/chrome.h"
#include "kit/kit_style.h"
#include "kit/raised_box.h"
#include "kit/ribbon_box.h"

namespace kelbrin {

namespace {

using Words = std::vector<std::string>;

constexpr std::pair<std::string_view, Color> COLORS[] = {
    {"PAGE", Chrome::PAGE},
    {"PANEL", Chrome::PANEL},
    {"CARD", Chrome::CARD},
    {"CARD_TOP", Chrome::CARD_TOP},
    {"LINE", Chrome::LINE},
    {"LINE_DIM", Chrome::LINE_DIM},
    {"RED", Chrome::RED},
    {"RED_DEEP", Chrome::RED_DEEP},
    {"RED_GLOW", Chrome::RED_GLOW},
    {"RED_EDGE", Chrome::RED_EDGE},
    {"BLUE", Chrome::BLUE},
    {"BLUE_DEEP", Chrome::BLUE_DEEP},
    {"BLUE_EDGE", Chrome::BLUE_EDGE},
    {"AMBER", Chrome::AMBER},
    {"AMBER_EDGE", Chrome::AMBER_EDGE},
    {"GREEN", Chrome::GREEN},
    {"GREEN_BRIGHT", Chrome::GREEN_BRIGHT},
    {"TEXT", Chrome::TEXT},
    {"TEXT_DIM", Chrome::TEXT_DIM},
    {"GOLD", Chrome::GOLD},
    {"WHITE", {1, 1, 1}},
    {"BLACK", {0, 0, 0}},
};

// What a button's box becomes in its other states.
constexpr std::pair<std::string_view, std::string_view> STATES[] = {
    {"normal", ""},
    {"hover", "lighter 0.05"},
    {"pressed", "darker 0.22 light 0 foot 0"},
    {"disabled", "asleep 0.72"},
};

// A box in the making: everything that any kind of box can have.
struct Paint {
  RaisedBox flat;
  KitStyle decor;
  bool decorated = false;
  bool ribbon = false;
  float fade_left = 0, fade_right = 0;

  bool draws() const {
    const BoxLook& look = flat.look;
    return look.fill.a > 0 || look.fill_below || look.border_color.a > 0 || look.shadow_color.a > 0;
  }

  BoxRef made() const {
    if (ribbon) {
      auto box = std::make_shared<RibbonBox>(flat.margin);
      box->fill = flat.look.fill;
      box->edge = flat.look.border_color;
      box->edge_width = flat.look.border.top;
      box->fade_left = fade_left;
      box->fade_right = fade_right;
      return box;
    }
    const BoxRef base = draws() ? flat.copy() : std::make_shared<Box>(flat.margin);
    if (!decorated) return base;
    auto box = std::make_shared<KitStyle>(decor);
    box->margin = flat.margin;
    box->base = base;
    return box;
  }
};

class ThemeReader {
 public:
  explicit ThemeReader(Theme& theme) : theme_(theme) {}

  void read(std::string_view text) {
    for (const std::string& whole : split(text, '\n')) {
      ++line_;
      const size_t note = whole.find("# ");
      const std::string line = trimmed(whole == "#" ? "" : whole.substr(0, note));
      if (line.empty()) continue;
      const size_t sign = line.find('=');
      if (sign == std::string::npos) {
        begin_look(words_of(line));
      } else {
        const std::string name = trimmed(line.substr(0, sign));
        const Words value = words_of(line.substr(sign + 1));
        if (name.starts_with("box ")) {
          boxes_[trimmed(name.substr(4))] = paint(value);
        } else {
          set_item(name, value);
        }
      }
    }
  }

  std::vector<std::string> faults;

 private:
  static Words words_of(std::string_view text) {
    Words words;
    for (std::string& word : split(text, ' ')) {
      if (!word.empty()) words.push_back(std::move(word));
    }
    return words;
  }
  void fault(const std::string& what) {
    faults.push_back("line " + std::to_string(line_) + ": " + what);
  }

  void begin_look(const Words& words) {
    look_ = &theme_.look(words[0]);
    if (words.size() == 3 && words[1] == ":") {
      look_->from(words[2]);
    } else if (words.size() != 1) {
      fault("a look begins with \"NAME\" or \"NAME : OTHER\"");
    }
  }

  void set_item(const std::string& name, const Words& value) {
    if (!look_ || value.empty()) return fault("\"" + name + "\" belongs to no look or is empty");
    if (name == "states") {
      for (const auto& [state, change] : STATES) {
        Words changed = value;
        for (std::string& word : words_of(change)) changed.push_back(std::move(word));
        look_->box(state, paint(changed).made());
      }
    } else if (name == "font") {
      look_->font(value[0] == "bold" ? Font::bold() : Font::text());
    } else if (name.ends_with("color")) {
      size_t at = 0;
      look_->color(name, color(value, at));
    } else if (value[0].starts_with("ui/")) {
      look_->picture(name, Texture::load(value[0]));
    } else if (is_number(value[0])) {
      look_->constant(name, static_cast<int>(read_real(value[0])));
    } else {
      look_->box(name, paint(value).made());
    }
  }

  // ── Values ────────────────────────────────────────────────────────────────────────────────────

  static bool is_number(const std::string& word) {
    char* end = nullptr;
    std::strtod(word.c_str(), &end);
    return !word.empty() && *end == 0;
  }
  float number(const Words& words, size_t& at, float otherwise) {
    return at < words.size() && is_number(words[at]) ? static_cast<float>(read_real(words[at++]))
                                                     : otherwise;
  }
  // As many numbers as there are, up to four.
  std::vector<float> numbers(const Words& words, size_t& at) {
    std::vector<float> found;
    while (found.size() < 4 && at < words.size() && is_number(words[at])) {
      found.push_back(number(words, at, 0));
    }
    if (found.empty()) fault("a number is missing");
    return found;
  }

  static bool is_color(std::string_view word) {
    if (word.starts_with('#')) return true;
    word = word.substr(0, word.find('@'));
    for (const auto& [name, color] : COLORS) {
      if (word == name) return true;
    }
    return false;
  }
  Color color(const Words& words, size_t& at) {
    if (at >= words.size() || !is_color(words[at])) {
      fault("a colour is missing");
      return {};
    }
    const std::string& word = words[at++];
    const size_t sign = word.find('@');
    const std::string name = word.substr(0, sign);
    Color found;
    if (name[0] == '#') {
      found = Color::rgb(static_cast<uint32_t>(std::strtoul(name.c_str() + 1, nullptr, 16)));
    } else {
      for (const auto& [known, color] : COLORS) {
        if (name == known) found = color;
      }
    }
    if (sign != std::string::npos) found.a = static_cast<float>(read_real(word.substr(sign + 1)));
    return found;
  }

  // One, two (across, down) or four numbers.
  Edges edges(const Words& words, size_t& at) {
    const std::vector<float> n = numbers(words, at);
    if (n.size() == 4) return {n[0], n[1], n[2], n[3]};
    if (n.size() == 2) return {n[0], n[1], n[0], n[1]};
    return Edges::all(n.empty() ? 0 : n[0]);
  }

  Paint paint(const Words& words) {
    Paint paint;
    for (size_t at = 0; at < words.size();) {
      const std::string& word = words[at++];
      if (const auto known = boxes_.find(word); known != boxes_.end()) {
        paint = known->second;
      } else if (!apply(word, words, at, paint)) {
        fault("unknown word \"" + word + "\"");
      }
    }
    return paint;
  }

  bool apply(const std::string& word, const Words& words, size_t& at, Paint& paint) {
    RaisedBox& flat = paint.flat;
    BoxLook& look = flat.look;
    if (word == "none") {
      // An empty box.
    } else if (word == "fill") {
      look.fill = color(words, at);
      look.fill_below.reset();
      if (at < words.size() && is_color(words[at])) look.fill_below = color(words, at);
    } else if (word == "edge") {
      look.border_color = color(words, at);
      if (look.border == Edges{}) look.border = Edges::all(2);
      if (at < words.size() && is_number(words[at])) look.border = edges(words, at);
    } else if (word == "radius") {
      const std::vector<float> n = numbers(words, at);
      for (size_t i = 0; i < 4 && !n.empty(); ++i) look.radius[i] = n.size() == 4 ? n[i] : n[0];
    } else if (word == "pad") {
      flat.margin = edges(words, at);
    } else if (word == "grow") {
      flat.expand = edges(words, at);
    } else if (word == "light") {
      flat.light = number(words, at, 0);
      flat.light_width = number(words, at, flat.light_width);
    } else if (word == "foot") {
      flat.foot = number(words, at, 0);
      flat.foot_width = number(words, at, flat.foot_width);
    } else if (word == "step") {
      flat.step_color = color(words, at);
      flat.step = number(words, at, 4);
    } else if (word == "shadow") {
      look.shadow_color = color(words, at);
      look.shadow_size = number(words, at, 12);
      look.shadow_offset.y = number(words, at, 0);
    } else if (word == "lighter" || word == "darker") {
      const float share = number(words, at, 0);
      relight(paint, word == "lighter" ? share : -share);
    } else if (word == "asleep") {
      fall_asleep(paint, number(words, at, 0.5f));
    } else if (word == "ribbon") {
      paint.ribbon = true;
      paint.fade_left = number(words, at, 0);
      paint.fade_right = number(words, at, 0);
    } else {
      return decorate(word, words, at, paint);
    }
    return true;
  }

  bool decorate(const std::string& word, const Words& words, size_t& at, Paint& paint) {
    KitStyle& decor = paint.decor;
    if (word == "sheen" && at < words.size()) {
      decor.sheen = Texture::load(words[at++]);
      decor.light = color(words, at);
    } else if (word == "wear" && at < words.size()) {
      decor.wear = Texture::load(words[at++]);
      decor.wear_tone = color(words, at);
      decor.wear_strength = number(words, at, 1);
    } else if (word == "tip" && at < words.size()) {
      decor.tip = Texture::load(words[at++]);
      decor.tip_color = color(words, at);
    } else if (word == "strip" && at < words.size()) {
      decor.fill = Texture::load(words[at++]);
    } else if (word == "flare") {
      decor.flare_color = color(words, at);
    } else {
      return false;
    }
    return paint.decorated = true;
  }

  // Brightening keeps a colour's own tone and lifts nearly black ones a little.
  static void relight(Paint& paint, float share) {
    const float factor = share > 0 ? 1 + 2 * share : 1 + share, lift = std::max(share, 0.0f) / 3;
    const auto change = [&](Color& color) {
      color = {color.r * factor + lift, color.g * factor + lift, color.b * factor + lift, color.a};
    };
    BoxLook& look = paint.flat.look;
    change(look.fill);
    if (look.fill_below) change(*look.fill_below);
    change(look.border_color);
  }
  // Nearly the colours of a plain card, and flat.
  static void fall_asleep(Paint& paint, float share) {
    BoxLook& look = paint.flat.look;
    const auto fade = [share](Color& color, const Color& to) {
      color = color.mix(to.with_opacity(color.a), share);
    };
    fade(look.fill, Chrome::CARD_TOP);
    if (look.fill_below) fade(*look.fill_below, Chrome::CARD);
    fade(look.border_color, Chrome::LINE_DIM.darken(0.4f));
    paint.flat.light *= 1 - share;
    paint.flat.foot = 0;
  }

  Theme& theme_;
  Look* look_ = nullptr;
  std::map<std::string, Paint> boxes_;
  int line_ = 0;
};

}  // namespace

std::vector<std::string> read_theme(std::string_view text, Theme& theme) {
  ThemeReader reader(theme);
  reader.read(text);
  return std::move(reader.faults);
}

bool load_theme() {
  const auto text = packaged_files().read(THEME_PATH);
  if (!text) {
    log_error("kit", "the theme " + std::string(THEME_PATH) + " is missing");
    return false;
  }
  for (const std::string& fault : read_theme(*text, theme())) log_error("kit", "theme, " + fault);
  return true;
}

}  // namespace kelbrin
