// The tabs for the looks of maps: layers, water, waterfalls, and the places of pictures.
#include <algorithm>

#include "core/format.h"
#include "devtools/dev_sheet.h"
#include "devtools/map_point.h"
#include "devtools/probe_lake.h"
#include "devtools/water_tuner.h"
#include "draw/shader.h"
#include "engine/tree.h"
#include "fields/tune.h"
#include "fields/water_look.h"
#include "kit/dev_mode.h"
#include "terrain/cube_look.h"
#include "terrain/views/view_mode.h"

namespace kelbrin {

namespace {

// Labels are a section, "/" and a title.
std::string_view section_of(std::string_view label) {
  return label.substr(0, label.find('/'));
}
std::string title_of(std::string_view label) {
  return std::string(label.substr(label.find('/') + 1));
}

// ── View ─────────────────────────────────────────────────────────────────────────────────────────

struct Switch {
  const char* title;
  bool (DevMode::*get)() const;
  void (DevMode::*set)(bool);
  const char* hint = "";
};
constexpr Switch LAYERS[] = {
    {"Закрытые клетки (красным)", &DevMode::show_blocked, &DevMode::set_show_blocked},
    {"Клетки воды", &DevMode::show_water_cells, &DevMode::set_show_water_cells},
    {"Разметка дорог", &DevMode::show_markings, &DevMode::set_show_markings},
    {"Сетка рельефа", &DevMode::show_grid, &DevMode::set_show_grid},
    {"Режим разработчика", &DevMode::enabled, &DevMode::set_enabled, "dev_mode"},
    {"Координаты клетки", &DevMode::show_coordinates, &DevMode::set_show_coordinates},
};
constexpr Switch LOAD[] = {
    {"Счётчики нагрузки", &DevMode::show_stats, &DevMode::set_show_stats, "stats"},
    {"Стекло интерфейса", &DevMode::show_glass, &DevMode::set_show_glass, "glass"},
    {"Живая вода", &DevMode::show_water, &DevMode::set_show_water, "live_water"},
};

void add_switches(std::vector<DevRow>& rows, std::span<const Switch> switches) {
  DevMode* mode = DevMode::find();
  for (const Switch& row : switches) {
    rows.push_back(DevToggle{row.title, [mode, &row] { return (mode->*row.get)(); },
                             [mode, &row](bool on) { (mode->*row.set)(on); }, row.hint});
  }
}

// The same for the generated terrain, whose field follows at once.
struct TerrainSwitch {
  const char* title;
  bool LandLook::* part;
  const char* hint = "";
};
constexpr TerrainSwitch TERRAIN[] = {
    {"Зоны верха и низа", &LandLook::shells, "shells"},
    {"Рамки спрайтов", &LandLook::frames, "frames"},
};

std::vector<DevRow> view_rows(DevSheet&) {
  using IsoV2ViewMode::Mode;
  DevChoice modes{{},
                  [] { return double(IsoV2ViewMode::current()); },
                  [](double mode) { IsoV2ViewMode::apply(Mode(int(mode))); }};
  for (const std::string_view label : IsoV2ViewMode::LABELS) {
    modes.options.emplace_back(label, double(modes.options.size()));
  }
  std::vector<DevRow> rows = {DevGroup{"Графика", "view_mode"}, modes,
                              DevGroup{"Слои поверх карты"}};
  for (const TerrainSwitch& row : TERRAIN) {
    rows.push_back(DevToggle{row.title, [&row] { return IsoV2Cubes::chosen_look().*row.part; },
                             [&row](bool on) { IsoV2Cubes::set_part(row.part, on); }, row.hint});
  }
  add_switches(rows, LAYERS);
  rows.push_back(DevGroup{"Нагрузка"});
  add_switches(rows, LOAD);
  rows.push_back(
      DevSlider{"Сила теней", 0, 0.9, 0.05, 2, [] { return double(ShaderGlobals().world_shadow); },
                [] { return double(shader_globals().world_shadow); },
                [](double value) { shader_globals().world_shadow = float(value); }, "shadows"});
  rows.push_back(DevGroup{"Скорость времени (анимации)"});
  DevChoice scales{{},
                   [] { return DevMode::find()->time_scale(); },
                   [](double scale) { DevMode::find()->set_time_scale(scale); }};
  for (const double scale : DevMode::SCALES) {
    scales.options.emplace_back(scale < 1 ? plain_text(scale) : fill("×%d", {scale}), scale);
  }
  rows.push_back(scales);
  return rows;
}

// ── Water ────────────────────────────────────────────────────────────────────────────────────────

using WaterLook = IsoV2WaterLook;

DevRow look_row(DevSheet& sheet, const WaterLook::Row& row) {
  const auto set = [&sheet, &row](const WaterLook::Setting& value) {
    WaterLook::current().set_value(row.shader, row.parameter, value);
    sheet.keep_water();
  };
  const std::string title = title_of(row.label);
  const std::string hint = std::string(row.shader) + ":" + std::string(row.parameter);
  const auto base = [&row] { return WaterLook::current().default_of(row.shader, row.parameter); };
  const auto now = [&row] { return WaterLook::current().value_of(row.shader, row.parameter); };
  if (row.is_color()) {
    const auto color = [](const WaterLook::Setting& setting) {
      const Color* found = std::get_if<Color>(&setting);
      return found ? *found : Color();
    };
    return DevColor{title, [=] { return color(base()); }, [=] { return color(now()); }, set, hint};
  }
  const auto number = [](const WaterLook::Setting& setting) {
    const double* found = std::get_if<double>(&setting);
    return found ? *found : 0;
  };
  const double range = row.greatest - row.least;
  return DevSlider{title,
                   row.least,
                   row.greatest,
                   0.001,
                   range >= 20  ? 1
                   : range >= 2 ? 2
                                : 3,
                   [=] { return number(base()); },
                   [=] { return number(now()); },
                   set,
                   hint};
}

std::vector<DevRow> look_rows(DevSheet& sheet, std::string_view section) {
  std::vector<DevRow> rows;
  for (const WaterLook::Row& row : WaterLook::catalog()) {
    if (section_of(row.label) == section) rows.push_back(look_row(sheet, row));
  }
  return rows;
}

constexpr std::string_view FALLS_SECTION = "Водопад";

// ── Waterfalls ───────────────────────────────────────────────────────────────────────────────────

std::vector<DevRow> shape_rows(DevSheet& sheet) {
  std::vector<DevRow> rows = {
      DevNote{"Где лежат полосы водопада, в клетках. Полосы пересобираются сразу."}};
  for (const IsoV2Tune::Row& row : IsoV2Tune::catalog()) {
    rows.push_back(DevSlider{
        title_of(row.label), row.least, row.greatest, 0.01, 2, [&row] { return row.base; },
        [&row] { return IsoV2Tune::num(row.component, row.param, row.base); },
        [&row, &sheet](double value) {
          IsoV2Tune::set_num(row.component, row.param, value, row.base);
          sheet.tree()->each_in_group<Tuned>(IsoV2Tune::FALLS_GROUP,
                                             [](Tuned& falls) { falls.tune_changed(); });
        },
        std::string(row.component) + ":" + std::string(row.param)});
  }
  return rows;
}

// ── Things ───────────────────────────────────────────────────────────────────────────────────────

DevRow shift_row(DevItems& items, const char* title, double Vec2::* axis) {
  constexpr double RANGE = IsoV2Tune::SHIFT_RANGE;
  return DevSlider{title,
                   -RANGE,
                   RANGE,
                   0.5,
                   1,
                   [] { return 0.0; },
                   [&items, axis] { return items.shift(axis); },
                   [&items, axis](double px) { items.set_shift(axis, px); }};
}

std::vector<DevRow> item_rows(DevItems& items) {
  return {
      DevNote{[&items] { return items.title(); }, true},
      DevGroup{"Что сдвигать", "item_kind"},
      DevChoice{{{"Этот спрайт", 0}, {"Весь вид", 1}},
                [&items] { return items.whole_kind() ? 1.0 : 0.0; },
                [&items](double whole) { items.set_whole_kind(whole > 0); }},
      DevToggle{"Силуэт по кубикам", [&items] { return items.shows_space(); },
                [&items](bool on) { items.show_space(on); }},
      shift_row(items, "Сдвиг кадра вправо, px мира", &Vec2::x),
      shift_row(items, "Сдвиг кадра вниз, px мира", &Vec2::y),
  };
}

}  // namespace

std::vector<DevChip> DevTabs::view(DevSheet& sheet) {
  return {{"", [&sheet] { return view_rows(sheet); }}};
}

std::vector<DevChip> DevTabs::water(DevSheet& sheet) {
  std::vector<DevChip> chips;
  for (const WaterLook::Row& row : WaterLook::catalog()) {
    const std::string section(section_of(row.label));
    const bool known = std::ranges::find(chips, section, &DevChip::title) != chips.end();
    if (known || section == FALLS_SECTION) continue;
    chips.push_back({section, [&sheet, section] { return look_rows(sheet, section); }});
  }
  return chips;
}

// Numbers that every build uses, and a lake to try them on.
std::vector<DevRow> DevTabs::water_closing(DevSheet& sheet) {
  const auto ground = [] {
    const MapPoint::SeenField seen = MapPoint::seen_field();
    return seen ? seen.field->child("Ground") : nullptr;
  };
  return {DevGroup{"Числа шейдеров (для всех сборок)"},
          DevToggle{"Проба воды: озеро на карте базы",
                    [ground] { return ground() && ground()->child("ProbeLake"); },
                    [ground](bool on) {
                      Element* land = ground();
                      if (!land) return;
                      if (Element* lake = land->child("ProbeLake")) lake->free();
                      if (on) land->add<IsoV2ProbeLake>();
                    }},
          DevButton{"Все ползунки воды", [&sheet] {
                      sheet.tree()->root().add<IsoV2WaterTuner>();
                      sheet.close();
                    }}};
}

std::vector<DevChip> DevTabs::falls(DevSheet& sheet) {
  return {{"Форма", [&sheet] { return shape_rows(sheet); }},
          {"Вид", [&sheet] { return look_rows(sheet, FALLS_SECTION); }}};
}

std::vector<DevChip> DevTabs::item(DevSheet& sheet) {
  return {{"", [&sheet] { return item_rows(sheet.items()); }}};
}

}  // namespace kelbrin
