#include "devtools/theme_tune.h"

#include <algorithm>
#include <map>
#include <set>

#include "core/format.h"
#include "core/text.h"
#include "engine/theme.h"
#include "kit/kit_style.h"
#include "kit/theme_file.h"

namespace kelbrin::DevThemeTune {

namespace {

// A box that has been changed, beside a copy of it as it was loaded.
struct Touched {
  std::string name;  // its look and item
  BoxRef box, before;
};
std::vector<Touched> boxes;
std::set<std::pair<std::string, Knob>> knobs;
std::map<std::string, std::optional<int>> fonts;  // own size as loaded, if any

constexpr const char* STATES[] = {"normal", "panel", "hover", "focus", "pressed", "hover_pressed"};
constexpr int USUAL_FONT = 16;

// What is seen of a box: decorations lie over another one.
Box& skin(Box& box) {
  auto* decorated = dynamic_cast<KitStyle*>(&box);
  return decorated && decorated->base ? *decorated->base : box;
}
FlatBox* flat(Box& box) {
  return dynamic_cast<FlatBox*>(&skin(box));
}

Touched* touched(const Box& box) {
  const auto found =
      std::ranges::find_if(boxes, [&box](const Touched& row) { return row.box.get() == &box; });
  return found == boxes.end() ? nullptr : &*found;
}

std::optional<Setting> read(Box& box, Knob knob) {
  if (knob == Knob::MARGIN_H) return box.margin.left;
  if (knob == Knob::MARGIN_V) return box.margin.top;
  if (const FlatBox* plain = flat(box)) {
    const BoxLook& look = plain->look;
    if (knob == Knob::TINT) return look.fill;
    if (knob == Knob::BORDER) return look.border_color;
    if (knob == Knob::BORDER_W) return look.border.left;
    return std::ranges::max(look.radius);
  }
  const auto* image = dynamic_cast<ImageBox*>(&skin(box));
  return image && knob == Knob::TINT ? std::optional<Setting>(image->tint) : std::nullopt;
}

// The lower colour of a fill keeps its distance to the upper one.
void tint(BoxLook& look, const BoxLook& before, const Color& color) {
  look.fill = color;
  if (!before.fill_below) return;
  const Color &above = before.fill, &below = *before.fill_below;
  look.fill_below = Color{std::max(below.r + color.r - above.r, 0.0f),
                          std::max(below.g + color.g - above.g, 0.0f),
                          std::max(below.b + color.b - above.b, 0.0f), below.a};
}

void write(Box& box, Box& before, Knob knob, const Setting& setting) {
  const Color* color = std::get_if<Color>(&setting);
  const float number = color ? 0 : float(std::get<double>(setting));
  if (knob == Knob::MARGIN_H) box.margin.left = box.margin.right = number;
  if (knob == Knob::MARGIN_V) box.margin.top = box.margin.bottom = number;
  if (FlatBox* plain = flat(box)) {
    BoxLook& look = plain->look;
    const BoxLook& old = flat(before)->look;
    if (knob == Knob::TINT && color) tint(look, old, *color);
    if (knob == Knob::BORDER && color) look.border_color = *color;
    if (knob == Knob::BORDER_W) look.border = Edges::all(std::round(number));
    if (knob != Knob::RADIUS) return;
    const float largest = std::ranges::max(old.radius);
    for (size_t i = 0; i < look.radius.size(); ++i) {
      if (old.radius[i] >= largest) look.radius[i] = std::round(number);
    }
  } else if (auto* image = dynamic_cast<ImageBox*>(&skin(box))) {
    if (knob == Knob::TINT && color) image->tint = *color;
  }
}

void put_back(Box& box, Box& before, Knob knob) {
  if (knob == Knob::MARGIN_H) {
    box.margin.left = before.margin.left;
    box.margin.right = before.margin.right;
  }
  if (knob == Knob::MARGIN_V) {
    box.margin.top = before.margin.top;
    box.margin.bottom = before.margin.bottom;
  }
  if (FlatBox* plain = flat(box)) {
    BoxLook& look = plain->look;
    const BoxLook& old = flat(before)->look;
    if (knob == Knob::TINT) {
      look.fill = old.fill;
      look.fill_below = old.fill_below;
    }
    if (knob == Knob::BORDER) look.border_color = old.border_color;
    if (knob == Knob::BORDER_W) look.border = old.border;
    if (knob == Knob::RADIUS) look.radius = old.radius;
  } else if (auto* image = dynamic_cast<ImageBox*>(&skin(box))) {
    if (knob == Knob::TINT) image->tint = dynamic_cast<ImageBox&>(skin(before)).tint;
  }
}

bool same(const std::optional<Setting>& a, const std::optional<Setting>& b) {
  if (!a || !b || a->index() != b->index()) return a.has_value() == b.has_value();
  if (const double* number = std::get_if<double>(&*a)) {
    return nearly_equal(*number, std::get<double>(*b));
  }
  const Color &p = std::get<Color>(*a), &q = std::get<Color>(*b);
  return nearly_equal(p.r, q.r) && nearly_equal(p.g, q.g) && nearly_equal(p.b, q.b) &&
         nearly_equal(p.a, q.a);
}

// ── Notation of the theme file ───────────────────────────────────────────────────────────────────

std::string written(const Color& color) {
  const auto part = [](float share) { return uint32_t(std::lround(clamp01(share) * 255)); };
  std::string text = "#";
  for (const uint32_t byte : {part(color.r), part(color.g), part(color.b)}) {
    for (const uint32_t digit : {byte >> 4, byte & 15}) text += "0123456789ABCDEF"[digit];
  }
  return nearly_equal(color.a, 1) ? text : text + "@" + plain_text(snapped(color.a, 0.01));
}
template <class Numbers>
std::string written(const Numbers& numbers) {
  std::string text;
  for (const float number : numbers) text += (text.empty() ? "" : " ") + plain_text(number);
  return text;
}
std::string written(const Edges& edges) {
  return written(std::array{edges.left, edges.top, edges.right, edges.bottom});
}

// The words of a box by what they set.
std::map<std::string, std::string> words(Box& box) {
  std::map<std::string, std::string> words{{"pad", written(box.margin)}};
  if (const FlatBox* plain = flat(box)) {
    const BoxLook& look = plain->look;
    words["fill"] =
        written(look.fill) + (look.fill_below ? " " + written(*look.fill_below) : std::string());
    words["edge"] = written(look.border_color) + " " + written(look.border);
    words["radius"] = written(look.radius);
  } else if (const auto* image = dynamic_cast<ImageBox*>(&skin(box))) {
    words["tint"] = written(image->tint);
  }
  return words;
}

int inherited_font(std::string_view look) {
  const Look* own = theme().find(look);
  const int* size =
      own && !own->base().empty() ? theme().items(own->base()).find<int>("font_size") : nullptr;
  return size ? *size : USUAL_FONT;
}
std::optional<int> own_font(std::string_view look) {
  const Look* own = theme().find(look);
  const int* size = own ? own->constant("font_size") : nullptr;
  return size ? std::optional(*size) : std::nullopt;
}
void put_font(const std::string& look, std::optional<int> size) {
  if (size) {
    theme().look(look).font_size(*size);
  } else {
    theme().look(look).drop_constant("font_size");
  }
}

}  // namespace

// ── Boxes ────────────────────────────────────────────────────────────────────────────────────────

std::vector<BoxRef> styles(std::string_view look) {
  std::vector<BoxRef> found;
  const Look* own = theme().find(look);
  for (const char* state : STATES) {
    const BoxRef box = own ? own->box(state) : nullptr;
    if (box && std::ranges::find(found, box) == found.end()) found.push_back(box);
  }
  return found;
}

bool is_flat(std::string_view look) {
  const std::vector<BoxRef> found = styles(look);
  return !found.empty() && flat(*found.front());
}

std::optional<Setting> value(std::string_view look, Knob knob) {
  const std::vector<BoxRef> found = styles(look);
  return found.empty() ? std::nullopt : read(*found.front(), knob);
}

std::optional<Setting> base(std::string_view look, Knob knob) {
  const std::vector<BoxRef> found = styles(look);
  if (found.empty()) return {};
  const Touched* changed = touched(*found.front());
  return read(changed ? *changed->before : *found.front(), knob);
}

void set_value(std::string_view look, Knob knob, const Setting& value) {
  if (!DevThemeTune::value(look, knob)) return;
  knobs.emplace(look, knob);
  // The default is that of the first box; the other states have their own.
  const bool back = same(value, base(look, knob));
  for (const char* state : STATES) {
    const BoxRef box = theme().find(look)->box(state);
    if (!box) continue;
    if (!touched(*box)) boxes.push_back({std::string(look) + "." + state, box, box->copy()});
    Box& before = *touched(*box)->before;
    back ? put_back(*box, before, knob) : write(*box, before, knob, value);
  }
  theme().changed();
}

// ── Fonts ────────────────────────────────────────────────────────────────────────────────────────

int font(std::string_view look) {
  return own_font(look).value_or(inherited_font(look));
}

int font_base(std::string_view look) {
  const auto found = fonts.find(std::string(look));
  return found == fonts.end() ? font(look) : found->second.value_or(inherited_font(look));
}

void set_font(std::string_view look, int size) {
  const std::string name(look);
  const auto& [entry, added] = fonts.emplace(name, own_font(look));
  const bool inherited = !entry->second && size == font_base(look);
  put_font(name, inherited ? std::nullopt : std::optional(size));
}

// ── What has changed ─────────────────────────────────────────────────────────────────────────────

int64_t count() {
  const auto moved = [](const auto& knob) {
    return !same(value(knob.first, knob.second), base(knob.first, knob.second));
  };
  const auto resized = [](const auto& row) { return font(row.first) != font_base(row.first); };
  return std::ranges::count_if(knobs, moved) + std::ranges::count_if(fonts, resized);
}

std::vector<std::string> diff_lines() {
  std::vector<std::string> lines;
  for (const Touched& row : boxes) {
    std::map<std::string, std::string> before = words(*row.before);
    for (const auto& [word, value] : words(*row.box)) {
      if (before[word] != value) lines.push_back("[" + row.name + "] " + word + " = " + value);
    }
  }
  std::ranges::sort(lines);
  for (const auto& [look, before] : fonts) {
    if (own_font(look) == before) continue;
    lines.push_back(look + "/font_sizes/font_size = " + std::to_string(font(look)));
  }
  return lines;
}

std::string text() {
  const std::vector<std::string> lines = diff_lines();
  const std::string path(THEME_PATH);
  if (lines.empty()) return "Тема как в " + path + " — правок нет.";
  return "Правки темы " + path + " ([имя подложки] свойство = значение):\n" + join(lines, "\n");
}

void reset() {
  using enum Knob;
  for (const Touched& row : boxes) {
    for (const Knob knob : {TINT, BORDER, BORDER_W, RADIUS, MARGIN_H, MARGIN_V}) {
      put_back(*row.box, *row.before, knob);
    }
  }
  for (const auto& [look, before] : fonts) put_font(look, before);
  boxes.clear();
  knobs.clear();
  fonts.clear();
  theme().changed();
}

}  // namespace kelbrin::DevThemeTune
