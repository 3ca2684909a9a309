// The tabs that lead to other scenes, and that serve: marks, resetting, updates.
#include "content/build_info.h"
#include "content/content_pack.h"
#include "content/element_ramps.h"
#include "core/format.h"
#include "core/text.h"
#include "devtools/dev_sheet.h"
#include "devtools/theme_tune.h"
#include "duel/duel_balance.h"
#include "fields/tune.h"
#include "shell/client.h"
#include "shell/game_shell.h"

namespace kelbrin {

namespace {

// ── Other scenes ─────────────────────────────────────────────────────────────────────────────────

constexpr std::string_view GALLERY = "probes/fx_gallery/fx_gallery",
                           SHOWCASE = "iso_v2/plateau_showcase";

struct Place {
  const char* title;
  std::string_view scene;
  const char* missing;  // the title in builds without that scene
  bool curtain = true;
};
constexpr Place FIGHTS[] = {
    {"Пробный бой без сервера (мишень)", Net::DUEL_SCENE, "Боя нет в этой сборке"},
    {"Все эффекты боя на повторе", GALLERY, "Пробника эффектов нет в этой сборке"},
};
constexpr Place SHOWCASES[] = {
    {"Витрина плато: все формы и въезды", SHOWCASE, "Витрины плато нет в этой сборке", false},
};

void add_places(std::vector<DevRow>& rows, DevSheet& sheet, std::span<const Place> places) {
  for (const Place& place : places) {
    const auto missed = std::make_shared<bool>(false);
    rows.push_back(
        DevButton{[&place, missed] { return std::string(*missed ? place.missing : place.title); },
                  [&sheet, &place, missed] {
                    *missed = !scenes().exists(place.scene);
                    if (*missed) return sheet.refresh();
                    net().duels.duel = {};  // without a start the duel is a trial against a target
                    sheet.leave_for(place.scene, place.curtain);
                  }});
  }
}

GameShell* running_shell(const DevSheet& sheet) {
  return sheet.tree()->root().child<GameShell>("GameShell");
}

DevButton base_switch(DevSheet& sheet) {
  const auto missed = std::make_shared<bool>(false);
  return {[missed]() -> std::string {
            if (*missed) return "Карты v3 нет в этой сборке";
            return GameShell::base_v3 ? "Карта базы: v3 (нарисованная) — вернуться на v2"
                                      : "Карта базы: v2 (сборная) — перейти на v3";
          },
          [&sheet, missed] {
            GameShell* shell = running_shell(sheet);
            *missed = !shell || !scenes().exists(GameShell::V3_SCENE);
            if (!*missed) GameShell::base_v3 = !GameShell::base_v3;
            sheet.refresh();
            if (!*missed) shell->reopen_field();
          }};
}

std::vector<DevRow> go_rows(DevSheet& sheet) {
  std::vector<DevRow> rows = {DevGroup{"Бой"}};
  add_places(rows, sheet, FIGHTS);
  rows.push_back(DevGroup{"Карты и витрина"});
  add_places(rows, sheet, SHOWCASES);
  rows.push_back(base_switch(sheet));
  return rows;
}

// ── Resetting ────────────────────────────────────────────────────────────────────────────────────

int64_t tune_count() {
  int64_t count = DevThemeTune::count();
  for (const DevTab& tab : dev_tabs()) {
    for (const std::string_view id : {"water", "falls", "item"}) {
      if (tab.id == id) count += tab.payload().count;
    }
  }
  return count + DuelBalance::count();
}

Task<> reset_all(DevSheet& sheet) {
  const bool balance_too = DuelBalance::count() > 0;
  IsoV2Tune::reset();
  sheet.reset_water();
  DuelBalance::apply({});
  DevThemeTune::reset();
  Elements::reset_ramps();
  for (const std::string_view group : {IsoV2Tune::FALLS_GROUP, IsoV2Tune::SPRITE_GROUP}) {
    sheet.tree()->each_in_group<Tuned>(group, [](Tuned& view) { view.tune_changed(); });
  }
  sheet.items().redraw();
  sheet.refresh();
  sheet.flash("сброшено: всё как в коде");
  if (!balance_too || !game().online()) co_return;
  const CommandResult answer = co_await game().request("dev_balance", {{"balance", Dict()}});
  sheet.flash(
      answer ? std::string("сброшено: всё как в коде, баланс — и на сервере")
             : fill("сброшено здесь; сервер баланс не принял: %s", {DevTabs::reason_of(answer)}));
}

void ask_to_reset(DevSheet& sheet) {
  const int64_t count = tune_count();
  if (count == 0) return sheet.flash("сбрасывать нечего — всё как в коде");
  ModalCardData question = ModalCard::confirm_card(
      {}, "Сброс настроек",
      fill("Вернуть все числа как в коде? Изменено: %d.\nВода, водопад, сдвиги кадров, тема и "
           "баланс танков%s.",
           {count, game().online() ? " (и на сервере)" : ""}),
      "Сбросить");
  question.note = "Ничего не отправится — нужное сначала отправьте с его вкладки.";
  sheet.ask(question, [&sheet] { sheet.start(reset_all(sheet)); });
}

// ── Service ──────────────────────────────────────────────────────────────────────────────────────

std::string marks_line(const DevSheet& sheet) {
  return sheet.marks() ? fill("Пометок: %d", {sheet.marks()->marks_count()})
                       : "Выключено: тапы по карте работают как в игре.";
}

std::string build_line() {
  constexpr size_t DIGEST = 8;  // characters shown
  const std::string digest = first_characters(ContentPack::current_pack_sha(), DIGEST);
  return BuildInfo::line() + "\n" + fill("Контент: %s", {digest.empty() ? "из сборки" : digest});
}

std::vector<DevRow> service_rows(DevSheet& sheet) {
  return {
      DevGroup{"Пометки на карте", "marks"},
      DevToggle{"Ставить пометки тапом", [&sheet] { return sheet.marks() != nullptr; },
                [&sheet](bool on) { sheet.put_marks(on); }},
      DevNote{[&sheet] { return marks_line(sheet); }},
      DevButton{"Убрать последнюю пометку",
                [&sheet] {
                  if (sheet.marks()) sheet.marks()->undo();
                }},
      DevButton{"Пометки без этого листа",
                [&sheet] {
                  sheet.tree()->root().add<IsoV2MarkPanel>();
                  sheet.close();
                }},
      DevGroup{"Подобранные числа", "reset_all"},
      DevButton{[] { return fill("Сбросить все настройки (%d)", {tune_count()}); },
                [&sheet] { ask_to_reset(sheet); }, true},
      DevGroup{"Обновления"},
      DevNote{"О ходе проверки скажут плашки сверху."},
      DevButton{"Проверить обновление", [] { Client::get().content.check_now(); }},
      DevGroup{"Сборка"},
      DevNote{build_line},
  };
}

}  // namespace

std::vector<DevChip> DevTabs::go(DevSheet& sheet) {
  return {{"", [&sheet] { return go_rows(sheet); }}};
}

std::vector<DevChip> DevTabs::service(DevSheet& sheet) {
  return {{"", [&sheet] { return service_rows(sheet); }}};
}

}  // namespace kelbrin
