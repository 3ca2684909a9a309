/*
 * Reads visual effects from module data into typed structs and looks them up by id. `validate`
 * demands a flame, a jet or a collapse and the fields these cannot do without; `make_table` then
 * converts each part that is present with its own function. Those functions put a default or a
 * limit in place of a number that is absent or out of range. An explosion is optional and does not
 * suffice by itself.
 */
#include "content/fx.h"

#include <algorithm>

#include "content/module_data.h"
#include "content/modules.h"
#include "core/format.h"

namespace kelbrin {

namespace {

constexpr int MOST_PARTICLES = 1000;

// Counts that later divide: never below 1.
int count_of(const Value& value, int most = 64) {
  // Clamped while still 64 bits wide, so that a huge number becomes `most` and does not wrap when
  // narrowed. With the usual limit 0 becomes 1 and 100 becomes 64.
  return static_cast<int>(std::clamp<int64_t>(value.whole(1), 1, most));
}
FxGrid grid_of(const Value& value) {
  const Views<> sizes = value.list();
  // Both sides lie within 1…64, so `frames()` is between 1 and 4096 and can be divided by.
  return {count_of(sizes[0]), count_of(sizes[1])};
}
template <size_t N>
std::array<double, N> numbers(const Value& value, std::array<double, N> otherwise) {
  const Views<> list = value.list();
  for (size_t i = 0; i < N; ++i) {
    // Each place falls back by itself: an entry that is no finite number keeps the default of its
    // own position, and its neighbours are still read.
    otherwise[i] = list[static_cast<int64_t>(i)].finite(otherwise[i]);
  }
  return otherwise;
}

// Outlines are corners x, y, x, y … in thousandths.
FxShown shown_of(const Value& kept, const Value& outlines) {
  const auto sides = numbers<4>(kept, {0, 0, 1, 1});
  FxShown shown{.kept = {sides[0], sides[1], sides[2], sides[3]}};
  for (const Value& frame : outlines.list()) {
    const Views<> places = frame.list();
    // Added before the corners are read, so a frame without corners keeps its entry and later
    // outlines stay at their frame's position.
    std::vector<Vec2>& corners = shown.outlines.emplace_back();
    // Takes corners in pairs and drops a single number left at the end. The places 500, 250 become
    // the corner (0.5, 0.25).
    for (int64_t i = 0; i + 1 < int64_t(places.size()); i += 2) {
      corners.push_back(Vec2{places[i].finite(), places[i + 1].finite()} / 1000);
    }
  }
  return shown;
}

FxFlame flame_of(const View<>& data) {
  // A loop lasts at least 0.05 seconds, so a length of zero or below cannot reach code that
  // divides by it.
  FxFlame flame{.element = data.text("element"),
                .loop_grid = grid_of(data["loop_grid"]),
                .loop = std::max(0.05, data["loop"].finite(1)),
                .jet_sheet = data.text("jet_sheet"),
                .jet_grid = grid_of(data["grid"])};
  const View<> parts = data.dict("parts"), outlines = data.dict("outlines");
  flame.jet_shown = shown_of(parts["jet"], outlines["jet"]);
  // The position in this list is the index into `sheets`, `gain` and `shown` alike, so its order
  // has to stay that of the uses named in `FxFlame`.
  static constexpr std::string_view USES[] = {"tank", "ground", "wreck"};
  for (size_t i = 0; i < std::size(USES); ++i) {
    flame.sheets[i] = data.dict("sheets").text(USES[i]);
    flame.gain[i] = data.dict("gain")[USES[i]].finite(1);
    flame.shown[i] = shown_of(parts[USES[i]], outlines[USES[i]]);
  }
  return flame;
}

FxJet jet_of(const View<>& data) {
  // A default jet supplies the fallbacks, so the usual speed, rise, size and grow are written
  // once, in the struct.
  const FxJet plain;
  return {.jets = count_of(data["jets"], 16),
          .amount = count_of(data["amount"], MOST_PARTICLES),
          .life = std::max(0.01, data["life"].finite(1)),
          .colors = module_data::colors(data["colors"]),
          .speed = data["speed"].finite(plain.speed),
          .rise = data["rise"].finite(plain.rise),
          .size = data["size"].finite(plain.size),
          .grow = data["grow"].finite(plain.grow),
          .gap = data["gap"].finite(),
          .top = data.flag("top"),
          .glow = data.flag("glow"),
          .with = data.text("with")};
}

FxBoom boom_of(const View<>& data) {
  FxBoom boom{.bright = data["bright"].finite(4)};
  const View<> sheets = data.dict("sheets");
  for (const auto& [name, value] : sheets) {
    const View<> sheet = value.dict();
    // No `kept` is passed, so the whole picture counts as kept, and the outlines alone narrow what
    // is painted.
    boom.sheets.push_back({.name = std::string(name),
                           .file = sheet.text("file"),
                           .grid = grid_of(sheet["grid"]),
                           .gmax = sheet["gmax"].finite(1),
                           .rect = numbers<4>(sheet["rect"], {}),
                           .span = numbers<2>(sheet["span"], {0, 1}),
                           .shown = shown_of({}, sheet["outlines"])});
  }
  return boom;
}

FxCollapse collapse_of(const View<>& data) {
  const auto cell = numbers<2>(data["cell"], {1, 1});
  return {.sheet = data.text("sheet"),
          .grid = grid_of(data["grid"]),
          .cell = {cell[0], cell[1]},
          .frames = count_of(data["frames"], 4096),
          .foot = data["foot"].finite(1),
          .dust_size = data["dust_size"].finite(1),
          .dust_y = data["dust_y"].finite(),
          .origin_y = data["origin_y"].finite(1),
          .tint = module_data::color(data["tint"]).value_or(Color{}),
          .lead = data["lead"].finite(),
          .time = data["time"].finite(1),
          .dust_len = data["dust_len"].finite(1),
          .dust_grow = data["dust_grow"].finite(1),
          .depth = data["depth"].finite(),
          .shift = data["shift"].finite(),
          .tilt = data["tilt"].finite(),
          .shake = data["shake"].finite(),
          .distort = data["distort"].finite()};
}

Failure collapse_problem(const View<>& data) {
  for (const char* name : {"time", "lead", "dust_len", "dust_size", "foot", "frames"}) {
    // Negated so that NaN fails along with zero and negative numbers.
    if (!(data.num(name) > 0)) return fill("collapse needs %s > 0", {name});
  }
  if (data.view("sheet").empty() || !data["grid"].is_list() || !data["cell"].is_list()) {
    return "collapse needs sheet, grid and cell";
  }
  return {};
}

}  // namespace

const std::vector<Vec2>& FxShown::outline(double place_in_sheet) const {
  static const std::vector<Vec2> whole{{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  // Needed before the line below: with no outlines, size minus one would wrap around to a huge
  // number.
  if (outlines.empty()) return whole;
  // The share is spread over the outlines and cut down to a whole index. With five of them 0.5
  // gives 2, 0.99 gives 3 and 1 gives the last, 4. A single outline serves every place.
  return outlines[size_t(clamp01(place_in_sheet) * double(outlines.size() - 1))];
}

const FxBoomSheet* FxBoom::sheet(std::string_view name) const {
  const auto found = std::ranges::find(sheets, name, &FxBoomSheet::name);
  // Points into `sheets`, so it holds as long as that vector is neither changed nor destroyed.
  return found == sheets.end() ? nullptr : &*found;
}

const FxKind* FxTable::find(std::string_view id) const {
  return module_data::find(kinds, id);
}

namespace Fx {

const FxKind* find(std::string_view id) {
  return Modules::content()->fx.find(id);
}

Failure validate(const View<>& data) {
  const Value &flame = data["flame"], &jet = data["jet"], &collapse = data["collapse"];
  if (!flame.is_dict() && !jet.is_dict() && !collapse.is_dict()) {
    return "needs \"flame\", \"jet\" or \"collapse\"";
  }
  if (collapse.is_dict()) {
    if (Failure problem = collapse_problem(collapse.dict())) return problem;
  }
  if (flame.is_dict() && flame.dict().view("element").empty()) return "flame needs element";
  if (jet.is_dict()) {
    const View<> data_of_jet = jet.dict();
    // Colours are counted after reading, so entries that are no colour do not help to reach two.
    if (!(data_of_jet.num("amount") > 0) || !(data_of_jet.num("life") > 0) ||
        module_data::colors(data_of_jet["colors"]).size() < 2) {
      return "jet needs amount > 0, life > 0 and at least 2 colors";
    }
  }
  return {};
}

FxTable make_table(const std::vector<const ModuleRecord*>& modules) {
  FxTable table;
  for (const ModuleRecord* module : modules) {
    const View<>& data = module->data;
    FxKind kind{.id = module->id};
    // A part that is absent leaves its optional empty, which is how a reader of the table tells
    // that the effect lacks it.
    if (data["flame"].is_dict()) kind.flame = flame_of(data.dict("flame"));
    if (data["jet"].is_dict()) kind.jet = jet_of(data.dict("jet"));
    if (data["boom"].is_dict()) kind.boom = boom_of(data.dict("boom"));
    if (data["collapse"].is_dict()) kind.collapse = collapse_of(data.dict("collapse"));
    table.kinds.push_back(std::move(kind));
  }
  return table;
}

}  // namespace Fx
}  // namespace kelbrin
