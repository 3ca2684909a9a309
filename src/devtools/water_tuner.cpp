#include "devtools/water_tuner.h"

#include <algorithm>

#include "core/json.h"
#include "engine/device.h"
#include "engine/scroll_area.h"
#include "engine/tree.h"
#include "fields/water_tuning.h"
#include "kit/popups.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"

namespace kelbrin {

namespace {

// A number belongs to the first section of which a word begins its name.
struct Section {
  const char* title;
  std::vector<std::string_view> words;
};
const std::vector<Section>& sections() {
  static const std::vector<Section> rows = {
      {"Проба воды: цвет и глубина",
       {"lake_depth", "lake_clear", "lake_deep", "lake_turquoise", "lake_shelf", "lake_emerald",
        "lake_patches"}},
      {"Проба воды: рябь и блики",
       {"lake_ripple", "lake_glint", "lake_caustic", "lake_refraction", "lake_sky", "lake_ring"}},
      {"Проба воды: кромка, песок, дно",
       {"lake_foam", "lake_lap", "lake_sand", "lake_stones", "lake_wet"}},
      {"Река: течение", {"river_"}},
      {"Чистая вода (без нарисованной сетки)", {"clean_", "water_tone"}},
      {"Толща: изумруд, глубина, пятна", {"water_"}},
      {"Отражение", {"reflect_"}},
      {"Круги от камней", {"ring"}},
      {"Рябь и блики", {"ripple_", "refraction_", "glint"}},
      {"Водопад", {"fall_"}},
      {"Струи водопада", {"streak_"}},
      {"Пелена у подножия", {"mist_"}},
  };
  return rows;
}

// clang-format off
constexpr std::pair<std::string_view, const char*> LABELS[] = {
    {"lake_depth_reach", "Глубина: до синего, клеток"}, {"lake_clear", "Прозрачность у берега"},
    {"lake_deep_alpha", "Плотность на глубине"}, {"lake_turquoise", "Бирюза мелководья"},
    {"lake_shelf", "Отмель неровная (0 — ровная полоса)"}, {"lake_emerald", "Изумрудный пояс"},
    {"lake_patches", "Пятна тона"},
    {"lake_ripple_size", "Рябь: размер плитки, px"}, {"lake_ripple_warp", "Рябь: искажение (нет повтора)"},
    {"lake_refraction", "Преломление дна"}, {"lake_sky", "Небо в ряби"},
    {"lake_glint_patch", "Блики пятнами (0 — везде)"}, {"lake_ring", "Круги от валунов: сила"},
    {"lake_ring_spacing", "Круги: шаг, px"}, {"lake_ring_speed", "Круги: скорость"},
    {"lake_ripple_speed", "Рябь: скорость"}, {"lake_ripple_light", "Рябь: свет склонов"},
    {"lake_glint", "Блики: сила"}, {"lake_glint_size", "Блики: порог (выше — мельче и реже)"},
    {"lake_caustic", "Светлая сеть на дне"},
    {"lake_foam", "Пена у кромки"}, {"lake_foam_width", "Пена: ширина, клеток"},
    {"lake_lap", "Набегающая полоска"}, {"lake_lap_speed", "Полоска: скорость"},
    {"lake_sand", "Песок по берегу"}, {"lake_sand_width", "Песок: ширина, клеток"},
    {"lake_sand_under", "Песок под водой, клеток"}, {"lake_stones", "Камни на дне"},
    {"lake_wet", "Мокрая полоса у воды"},
    {"river_px", "Течение: сдвиг за цикл, px"}, {"river_speed", "Течение: циклов в секунду"},
    {"clean_detail", "Сколько нарисованной картины оставить"}, {"clean_strength", "Сила очистки"},
    {"clean_reach", "Чёткий край у берега, px"}, {"water_tone", "Глубина: темнее и синее"},
    {"water_emerald", "Изумрудный пояс"}, {"water_depth", "Темнее к середине"},
    {"water_depth_px", "Глубина: докуда темнеет, px"}, {"water_patches", "Пятна тона (не один цвет)"},
    {"water_patch_size", "Пятна: размер, px"},
    {"reflect_sky", "Небо в ряби (светлые и тёмные чёрточки)"}, {"reflect_shore", "Отражение берега: сила"},
    {"reflect_wobble", "Отражение: дрожь рябью, px"}, {"reflect_dark", "Отражение: темнее"},
    {"ring", "Круги: сила"}, {"ring_spacing", "Круги: шаг, px"}, {"ring_speed", "Круги: скорость"},
    {"ripple_warp", "Рябь: искажение (нет повтора)"}, {"glint_patch", "Блики пятнами (0 — везде)"},
    {"ripple_size", "Рябь: размер плитки, px (меньше — мельче)"}, {"ripple_speed", "Рябь: скорость"},
    {"ripple_light", "Рябь: свет склонов"}, {"refraction_px", "Преломление, px"},
    {"glint", "Блики: сила"}, {"glint_size", "Блики: порог (выше — мельче и реже)"},
    {"fall_px", "Водопад: сдвиг за цикл, px"}, {"fall_speed", "Водопад: циклов в секунду"},
    {"fall_ease_top", "Затухание сверху (доля длины)"}, {"fall_ease_bottom", "Затухание снизу (доля длины)"},
    {"streak_width", "Струи: ширина, px"}, {"streak_length", "Струи: длина"},
    {"streak_soft", "Струи: мягкость"}, {"streak_light", "Струи: яркость"}, {"streak_speed", "Струи: скорость"},
    {"mist_density", "Пелена: плотность (ширина)"}, {"mist_soft", "Пелена: мягкость краёв"},
    {"mist_opacity", "Пелена: непрозрачность"}, {"mist_size", "Пелена: размер клубов, px"},
    {"mist_drift", "Пелена: дрейф, px/с"}, {"mist_breath", "Пелена: дыхание"},
    {"mist_volume", "Пелена: объём (свет и тень)"}, {"mist_white", "Пелена: белизна"},
};
// clang-format on

std::string label_of(const std::string& name) {
  const auto found =
      std::ranges::find_if(LABELS, [&](const auto& row) { return row.first == name; });
  return found == std::end(LABELS) ? name : found->second;
}

size_t section_of(const std::string& name) {
  const auto begins = [&](std::string_view word) { return name.starts_with(word); };
  const auto found = std::ranges::find_if(
      sections(), [&](const Section& row) { return std::ranges::any_of(row.words, begins); });
  return size_t(found - sections().begin());
}

}  // namespace

double IsoV2WaterTuner::step_of(double range) {
  return range > 0 ? std::pow(10, std::floor(std::log10(range / 200))) : 0;
}

IsoV2WaterTuner::IsoV2WaterTuner()
    : Layer(UiLayers::DEV_TOOLS), values_(WaterTuningValues::load_saved()) {
  constexpr Color GROUND{0.03f, 0.06f, 0.1f, 0.97f};
  constexpr float TOP = 0.55f;  // share of the view
  name("WaterTuner")->pause(Pause::RUNS);
  save_ = add<LateSave>([this] { return WaterTuningValues::save(values_); });
  Panel* panel = add<Panel>()->anchors({0, TOP, 1, 1})->pointer(Pointer::STOP);
  panel->own("panel", std::make_shared<FlatBox>(BoxLook{.fill = GROUND}, Edges::all(12)));
  UiCover::add(panel);
  Column* column = panel->add<Column>()->gap(8);
  Row* buttons = column->add<Row>()->gap(8);
  const auto add_button = [&](const char* text) {
    return buttons->add(UiKit::button(text, UiKit::DARK, {0, 64}, 22))->name(text)->expand_x();
  };
  add_button("Скопировать")->on_press([this] { copy(); });
  add_button("Сбросить")->on_press([this] { reset(); });
  add_button("Закрыть")->on_press([this] { free(); });
  list_ = column->add<ScrollArea>()->expand_y()->add<DevList>(rows());
}

std::vector<DevRow> IsoV2WaterTuner::rows() {
  std::vector<std::vector<DevRow>> by_section(sections().size() + 1);
  for (const ShaderParameter& row : WaterTuningValues::parameters()) {
    const double base = row.initial[0];
    by_section[section_of(row.name)].push_back(DevSlider{
        label_of(row.name), row.least, row.greatest, step_of(row.greatest - row.least), 3,
        [base] { return base; }, [this, name = row.name, base] { return value(name, base); },
        [this, name = row.name](double value) { set(name, value); }});
  }
  std::vector<DevRow> all;
  for (size_t i = 0; i < by_section.size(); ++i) {
    if (i < sections().size()) all.push_back(DevGroup{sections()[i].title});
    std::ranges::move(by_section[i], std::back_inserter(all));
  }
  return all;
}

double IsoV2WaterTuner::value(const std::string& name, double otherwise) const {
  return values_.num(name, otherwise);
}

void IsoV2WaterTuner::set(const std::string& name, double value) {
  values_.set(name, value);
  push(name, value);
  save_->ask();
}

void IsoV2WaterTuner::push(const std::string& name, double value) {
  tree()->each_in_group<TunedWater>(WaterTuningValues::GROUP,
                                    [&](TunedWater& water) { water.set_param(name, value); });
}

void IsoV2WaterTuner::copy() const {
  Dict changed;
  for (const ShaderParameter& row : WaterTuningValues::parameters()) {
    const double now = value(row.name, row.initial[0]);
    if (!nearly_equal(now, row.initial[0])) changed.set(row.name, snapped(now, 0.001));
  }
  device().set_clipboard("Вода: " + to_json(changed));
}

void IsoV2WaterTuner::reset() {
  values_ = Dict();
  save_->drop();
  WaterTuningValues::forget();
  for (const ShaderParameter& row : WaterTuningValues::parameters()) push(row.name, row.initial[0]);
  list_->refresh();
}

}  // namespace kelbrin
