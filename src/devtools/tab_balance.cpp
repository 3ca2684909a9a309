// The tabs that change the game and the numbers of the duel.
#include "battle/duel_tune.h"
#include "content/element_ramps.h"
#include "content/elements.h"
#include "core/format.h"
#include "core/messages.h"
#include "devtools/dev_sheet.h"
#include "duel/duel_balance.h"
#include "duel/duel_effects.h"
#include "game/dev_states.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

// ── The player's game ────────────────────────────────────────────────────────────────────────────

DevButton command(const char* title, CommandName name, const View<CommandArgs>& args = {}) {
  return {title, [name, args] { game().act(name, args); }};
}

// Online the server sets the state, else it is put in place here.
void start_preset(const char* preset) {
  const bool fresh = std::string_view(preset) == "new";
  if (game().online()) {
    game().act("dev_preset", {{"preset", preset}});
  } else if (fresh) {
    game().reset();
  } else {
    game().load_state(DevStates::mid_game());
  }
}

std::vector<DevRow> game_rows() {
  const View<> riches{{"gold", 1'000'000}, {"steel", 1'000'000}, {"oil", 1'000'000}};
  const View<> chests{{"diamonds", 10'000}, {"chest_rare", 5}, {"recruit_token", 10},
                      {"recruit_elite", 5}, {"xp_10k", 5},     {"speed_1h", 10}};
  return {
      DevNote{"Меняет сохранение на этом устройстве."},
      DevGroup{"Ресурсы и время"},
      command("+1M золота, стали и нефти", "dev_grant", {{"items", riches}}),
      command("+10 000 алмазов и ящики", "dev_grant", {{"items", chests}}),
      command("Закончить все таймеры", "dev_finish"),
      DevGroup{"Часы игры (стройка, обучение, добыча)"},
      DevChoice{{{"×1", 1}, {"×10", 10}, {"×60", 60}, {"×600", 600}},
                [] { return game().speed; },
                [](double speed) { game().speed = speed; }},
      DevGroup{"События"},
      command("Набег генерала на базу (через минуту)", "dev_attack"),
      command("Сбор альянса сейчас", "dev_rally"),
      command("Арена: сразу к генералам (без ботов)", "dev_arena", {{"open", true}}),
      command("Арена: заново лесенка с первого бота", "dev_arena", {{"open", false}, {"bot", 1}}),
      DevGroup{"Состояние игры"},
      DevButton{"Середина игры (штаб 12, всё построено)", [] { start_preset("mid"); }},
      DevButton{"Новая игра с нуля", [] { start_preset("new"); }, true,
                "Точно? Нажмите ещё раз — прогресс сотрётся"},
  };
}

// ── Numbers of the duel ──────────────────────────────────────────────────────────────────────────

struct Number {
  const char* key;
  const char* title;
  double least, greatest, step;
  int decimals;
  enum class For : uint8_t { ALL, SHELLS, FLAMES } weapons = For::ALL;
};
using enum Number::For;

constexpr Number TANK[] = {
    {"hp", "Прочность", 30, 300, 1, 0},
    {"speed", "Скорость езды", 0.2, 2.5, 0.01, 2},
    {"turn", "Разворот корпуса", 0.2, 2.5, 0.01, 2},
    {"tower", "Поворот башни", 0.2, 2.5, 0.01, 2},
    {"damage", "Множитель урона", 0.2, 3, 0.05, 2},
};
// A weapon has those that its record names.
constexpr Number WEAPON[] = {
    {"dmg", "Урон", 1, 150, 1, 0, SHELLS},
    {"reload", "Перезарядка, с", 0.3, 12, 0.1, 1, SHELLS},
    {"dmg", "Урон в секунду", 0.5, 40, 0.5, 1, FLAMES},
    {"burn", "Струя, с", 1, 20, 0.5, 1, FLAMES},
    {"reload", "Перезарядка, с", 0.5, 15, 0.5, 1, FLAMES},
    {"jet.near", "Струя у ствола, клеток", 0.05, 1, 0.05, 2},
    {"jet.far", "Струя в конце, клеток", 0.2, 3, 0.05, 2},
    {"volley", "Снарядов в очереди", 1, 6, 1, 0},
    {"gap", "Промежуток очереди, с", 0.05, 1, 0.01, 2},
    {"range", "Дальность, клеток", 3, 40, 0.5, 1},
    {"speed", "Скорость снаряда, клеток/с", 3, 60, 0.1, 1},
    {"length", "Хвост луча, клеток (только вид)", 2, 16, 0.5, 1},
    {"width", "Толщина луча (и попадание)", 0.1, 2, 0.05, 2},
    {"jet.speed", "Скорость струи, клеток/с", 3, 30, 0.5, 1},
    {"jet.carry", "Струя берёт скорость танка, доля", 0, 1, 0.05, 2},
    {"radius", "Радиус разрыва", 0.5, 6, 0.1, 1},
    {"zone.radius", "Зона на земле, радиус", 0.2, 8, 0.05, 2},
};
constexpr Number EFFECT[] = {
    {"speed", "Скорость танка, ×", 0.1, 2.5, 0.05, 2},
    {"armor", "Броня, делитель урона", 1, 10, 0.5, 1},
    {"time", "Длится, с", 0.2, 15, 0.1, 1},
};
constexpr Number HITS[] = {
    {"pad", "Снаряд: запас вокруг корпуса, клеток", 0, 1.5, 0.05, 2},
    {"beam_pad", "Луч и горелка: запас вокруг корпуса, клеток", 0, 1, 0.05, 2},
    {"beam_width", "Луч: клеток попадания на единицу толщины", 0, 1, 0.025, 3},
    {"charge", "Заряд луча Призмы, с", 0, 1, 0.05, 2},
    {"muzzle", "Ствол: вылет снаряда от оси башни, клеток", 0.5, 2.5, 0.05, 2},
};
constexpr Number LAG[] = {{"max", "Предел поправки, с", 0, 1, 0.05, 2}};

void add_numbers(std::vector<DevRow>& rows, std::span<const Number> numbers,
                 const std::string& section, const std::string& row) {
  const View<> present = DuelBalance::sheet().dict("base").dict(section).dict(row);
  for (const Number& number : numbers) {
    const bool fits = number.weapons == ALL || (number.weapons == FLAMES) == present.has("burn");
    if (!fits || !present.has(number.key)) continue;
    const std::string key = number.key;
    const double base = DuelBalance::base(section, row, key);
    rows.push_back(DevSlider{
        number.title, std::min(number.least, base), std::max(number.greatest, base), number.step,
        number.decimals, [=] { return DuelBalance::base(section, row, key); },
        [=] { return DuelBalance::value(section, row, key); },
        [=](double value) { DuelBalance::set_value(section, row, key, value); }});
  }
}

DevToggle flag(const char* title, const char* row, const char* key, const char* hint = "") {
  return {title, [=] { return DuelBalance::value("shot", row, key) > 0.5; },
          [=](bool on) { DuelBalance::set_value("shot", row, key, on ? 1 : 0); }, hint};
}

void add_buttons(std::vector<DevRow>& rows, DevSheet& sheet) {
  rows.push_back(
      DevNote{"Ползунки меняют числа у вас; «Применить» — сервер играет с ними все бои "
              "(проверьте тренировкой)."});
  rows.push_back(DevButton{"Применить на сервере", [&sheet] {
                             sheet.start(DevTabs::send_balance(sheet, DuelBalance::diff()));
                           }});
  rows.push_back(DevButton{"Как в коде",
                           [&sheet] {
                             DuelBalance::apply({});
                             sheet.refresh();
                             sheet.start(DevTabs::send_balance(sheet, {}));
                           },
                           true, "Точно? Нажмите ещё раз — все числа как в коде"});
}

std::vector<DevRow> tank_rows(DevSheet& sheet, const View<>& tank) {
  std::vector<DevRow> rows;
  add_buttons(rows, sheet);
  rows.push_back(DevGroup{"Танк"});
  add_numbers(rows, TANK, "tanks", tank.text("id"));
  int star = 0;
  for (const Value& value : tank.list("weapons")) {
    const View<> weapon = value.dict();
    const std::string name = tr(MessageId::from_data(weapon.view("name")));
    rows.push_back(DevGroup{fill("★%d %s", {++star, name})});
    add_numbers(rows, WEAPON, "weapons", weapon.text("id"));
  }
  return rows;
}

std::vector<DevRow> effect_rows(DevSheet& sheet) {
  std::vector<DevRow> rows;
  add_buttons(rows, sheet);
  for (const Value& id : DuelBalance::sheet().list("effects")) {
    const Text& label = DuelEffects::look(id.view()).label;
    rows.push_back(DevGroup{label.empty() ? id.text() : std::string(label.shown())});
    add_numbers(rows, EFFECT, "effects", id.text());
  }
  return rows;
}

std::vector<DevRow> shot_rows(DevSheet& sheet) {
  std::vector<DevRow> rows = {
      DevGroup{"На арене"},
      DevToggle{"Линии прицела", [] { return DuelTune::now().lines; },
                [](bool on) { DuelTune::now().lines = on; }},
      DevNote{"Жёлтый пунктир — путь выстрела по башне телефона, красный — по башне сервера; белая "
              "рамка — корпус с запасом попадания снаряда, голубая — луча; красный крестик — "
              "соперник по серверу; точка на земле под снарядом решает попадание."}};
  add_buttons(rows, sheet);
  rows.push_back(DevGroup{"Попадание (сервер)"});
  add_numbers(rows, HITS, "shot", "shot");
  rows.push_back(flag("Бот тренировки в полную силу (без промаха)", "bot", "full"));
  rows.push_back(flag("Бот-мишень: стоит и не стреляет", "bot", "idle", "bot_idle"));
  rows.push_back(DevGroup{"Поправка на пинг (сервер)"});
  rows.push_back(
      DevNote{"Сервер засчитывает попадание по месту соперника, каким его видел стрелявший: пинг + "
              "мягкий показ. Предел — не дальше в прошлое (против «попал из-за угла»). Бот — без "
              "поправки."});
  rows.push_back(flag("Поправка на пинг", "lag", "on"));
  add_numbers(rows, LAG, "shot", "lag");
  rows.push_back(DevGroup{"Рисунок (только у вас)"});
  rows.push_back(DevSlider{"Высота снаряда над землёй, уровней", 0, 2, 0.05, 2,
                           [] { return DuelTune::FLIGHT; }, [] { return DuelTune::now().flight; },
                           [](double levels) { DuelTune::now().flight = levels; }});
  constexpr double DEGREE = PI / 180;
  rows.push_back(DevSlider{"Поправка поворота башни модели, °", -30, 30, 0.5, 1, [] { return 0.0; },
                           [] { return DuelTune::now().turret_fix / DEGREE; },
                           [](double angle) { DuelTune::now().turret_fix = angle * DEGREE; }});
  return rows;
}

std::vector<DevRow> fire_rows() {
  constexpr const char* FIRE = "fire";
  std::vector<DevRow> rows = {
      DevNote{"Цвет меняется сразу везде: струя из ствола, огонь на земле, клубы, взрыв, пожар на "
              "танке. Пиксель огня берёт цвет по жару: слева — тёмный край языка, справа — самое "
              "горячее ядро."}};
  for (int level = 1; level <= Elements::MAX; ++level) {
    const size_t count = Elements::base_ramp(FIRE, level).size();
    if (count > 0) rows.push_back(DevGroup{fill("Огонь ★%d", {level})});
    for (size_t i = 0; i < count; ++i) {
      const std::string title = i == 0           ? "Тёмный край"
                                : i + 1 == count ? "Ядро"
                                                 : fill("Жар %d из %d", {i + 1, count});
      rows.push_back(
          DevColor{title, [=] { return Elements::base_ramp(FIRE, level)[i]; },
                   [=] { return Elements::ramp(FIRE, level)[i]; },
                   [=](const Color& color) { Elements::set_ramp_color(FIRE, level, i, color); }});
    }
  }
  return rows;
}

}  // namespace

std::vector<DevChip> DevTabs::game(DevSheet&) {
  return {{"", game_rows}};
}

std::vector<DevChip> DevTabs::balance(DevSheet& sheet) {
  std::vector<DevChip> chips;
  for (const Value& value : DuelBalance::sheet().list("tanks")) {
    const View<> tank = value.dict();
    chips.push_back({tr(MessageId::from_data(tank.view("name"))),
                     [&sheet, tank] { return tank_rows(sheet, tank); }});
  }
  chips.push_back({"Эффекты", [&sheet] { return effect_rows(sheet); }});
  chips.push_back({"Выстрел", [&sheet] { return shot_rows(sheet); }});
  chips.push_back({"Огонь", fire_rows});
  return chips;
}

// Changes that were made here and never applied are dropped.
void DevTabs::adopt_balance() {
  if (kelbrin::game().online()) {
    DuelBalance::apply(kelbrin::game().core.section<World>("world").dict("balance").copy());
  }
}

Task<> DevTabs::send_balance(DevSheet& sheet, Dict changes) {
  if (!kelbrin::game().online()) {
    sheet.flash("без сети: числа только на этом устройстве");
    co_return;
  }
  const CommandResult answer =
      co_await kelbrin::game().request("dev_balance", {{"balance", changes}});
  sheet.flash(answer ? fill("сервер: отличий от кода %d", {answer["count"].whole()})
                     : fill("сервер не принял: %s", {reason_of(answer)}));
}

// Release servers give none.
std::string DevTabs::reason_of(const CommandResult& refusal) {
  return refusal.error().empty() ? "это выпуск, или вы на нём не админ" : refusal.error();
}

}  // namespace kelbrin
