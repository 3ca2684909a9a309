#include "pages/conquest_page.h"

#include "game/catalogue/troops.h"
#include "game/i18n.h"
#include "game/rules/army_rules.h"
#include "game/rules/battle.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/hero_rules.h"
#include "kit/page_parts.h"
#include "kit/tiles.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr size_t LINEUP = 3;

// What a claim would bring now: experience comes as manuals of a hundred points.
RewardBundle trophies() {
  constexpr int64_t MANUAL = 100;
  Dict bundle;
  for (const auto& [id, value] : ConquestRules::loot_pending(game().core)) {
    const bool xp = id == "xp";
    const int64_t amount = xp ? value.whole() / MANUAL : value.whole();
    if (amount > 0) bundle.set(xp ? "xp_100" : std::string_view(id), amount);
  }
  return bundle;
}

}  // namespace

Text ConquestPage::info_text() const {
  return "Stages come in chapters of 10. A win unlocks the next stage and gives a reward; trophies "
         "pile up by your stage for up to 12 hours."_t;
}

void ConquestPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  game().changed.connect(*body_, [this](const std::string& topic) {
    const bool ours = topic == ChangeTopic::CONQUEST || topic == ChangeTopic::HEROES ||
                      topic == ChangeTopic::TROOPS || topic == ChangeTopic::TIME ||
                      topic == ChangeTopic::ALL;
    if (!ours) return;
    // Under a replay the page stays as it was: it would tell how the fight ends.
    later([this] {
      if (!replay_) body_->refresh();
    });
  });
  body_->open();
}

bool ConquestPage::go_back() {
  if (!replay_) return false;
  replay_->free();
  replay_ = nullptr;
  body_->refresh();
  return true;
}

void ConquestPage::fill() {
  const int64_t stage = ConquestRules::stage(game().core);
  title_changed("Conquest"_t);
  show_chapter(stage);
  show_fight(stage);
  section(body_->column(), I18n::fmt("Stage %d reward"_t, {stage}))
      ->add(tiles_flow(ConquestRules::first_reward(stage), 80));
  show_trophies(ConquestRules::cleared(game().core));
}

void ConquestPage::show_chapter(int64_t stage) {
  constexpr int64_t COLUMNS = 5;
  const int64_t chapter = (stage - 1) / ConquestRules::CHAPTER;
  Column* rows = head_card(
      body_->side(),
      {.title = I18n::fmt("Chapter %d: %s"_t, {chapter + 1, ConquestRules::chapter_name(stage)})});
  Grid* marks = rows->add<Grid>(COLUMNS)->gaps(8, 8);
  for (int64_t i = 1; i <= ConquestRules::CHAPTER; ++i) {
    const int64_t number = chapter * ConquestRules::CHAPTER + i;
    marks
        ->add(button(number < stage ? "✓" : std::to_string(number), number == stage ? LIGHT : DARK,
                     {0, CONTROL_H}, 24))
        ->disabled(number > stage)
        ->pointer(Pointer::IGNORE)
        ->expand_x();
  }
}

void ConquestPage::show_fight(int64_t stage) {
  const GameCore& core = game().core;
  const int64_t limit = ArmyRules::march_limit(core);
  const View<> squad = ArmyRules::best_army(core, limit);
  Column* rows = section(body_->column(), I18n::fmt("Stage %d: raiders"_t, {stage}));
  for (const auto& [troop, count] : ConquestRules::enemy(stage).dict("troops")) {
    rows->add(pair(Troops::name_of(troop), Chrome::grouped_number(count.whole()), TEXT));
  }
  rows->add(pair("Enemy power"_t, Chrome::grouped_number(ConquestRules::enemy_power(stage)), LACK));
  rows->add(pair(I18n::fmt("Our squad (up to %s soldiers)"_t, {limit}),
                 Chrome::grouped_number(Battle::army_power(squad)),
                 ConquestRules::wins(core) ? OK : GOLD));
  show_lineup(card(body_->side()));

  if (squad.empty()) body_->foot()->add(remark("No troops: train soldiers in the barracks."_t));
  Button* go = body_->decide("Fight!"_t, RED)->disabled(squad.empty());
  go->name("fight")->on_press([this] { start(fight()); });
}

void ConquestPage::show_lineup(Column* rows) {
  constexpr double TILE = 112;
  const Views<> heroes = HeroRules::squad(game().core);
  Row* tiles = rows->add(row())->align(Fit::CENTRE);
  for (size_t i = 0; i < LINEUP; ++i) {
    const TileRow hero = i < heroes.size() ? UiItems::tile("hero:" + heroes[i].text())
                                           : TileRow{.id = "empty", .letters = "+"};
    tiles->add<TileIcon>(hero, TILE);
  }
  rows->add(button("Change lineup"_t, DARK))->on_press([this] {
    page_requested("screen.heroes", {{"tab", "squad"}});
  });
}

void ConquestPage::show_trophies(int64_t cleared) {
  Column* rows = section(body_->column(), "Trophies"_t);
  if (cleared <= 0) {
    rows->add(label("Clear the first stage and trophies start piling up."_t, 22, DIM, true));
    return;
  }
  const RewardBundle pending = trophies();
  rows->add(label(I18n::fmt("Trophies: %.1f of %d h"_t,
                            {ConquestRules::loot_hours(game().core), ConquestRules::LOOT_HOURS}),
                  22, TEXT, true));
  if (!pending.empty()) rows->add(tiles_flow(pending, 76));
  rows->add(button("Collect trophies"_t, GOLDEN))->disabled(pending.empty())->on_press([] {
    game().act("conquest_collect");
  });
}

Task<> ConquestPage::fight() {
  const CommandResult result = co_await game().request("conquest_fight");
  if (!result) co_return;
  const View<BattleReport> report = result["report"];
  replay_ = add<BattleView>(report, I18n::fmt("Stage %d"_t, {report.whole("stage")}),
                            report.dict("reward"));
  replay_->finished.connect(*this, [this] { go_back(); });
}

}  // namespace kelbrin
