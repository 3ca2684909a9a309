#include "pages/heroes_page.h"

#include <algorithm>
#include <cmath>

#include "engine/tree.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/items.h"
#include "game/catalogue/troops.h"
#include "game/i18n.h"
#include "game/rules/base_rules.h"
#include "game/rules/hero_rules.h"
#include "kit/countdown.h"
#include "kit/lists.h"
#include "kit/page_parts.h"
#include "kit/spread.h"
#include "kit/tiles.h"
#include "kit/view_shape.h"
#include "pages/hero_lineup.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr std::string_view ROSTER = "roster", SQUAD = "squad", RECRUIT = "recruit", PICK = "pick";
constexpr std::array<std::string_view, 3> MANUALS = {"xp_100", "xp_1k", "xp_10k"};

MessageId skill_text(HeroSkill kind) {
  switch (kind) {
    case HeroSkill::EXTRA_HIT:
      return "own class strikes again"_t;
    case HeroSkill::SHIELD:
      return "own class takes less damage"_t;
    case HeroSkill::BACKLINE:
      return "hits the enemy back row"_t;
  }
  return {};
}

TileRow hero_tile(std::string_view hero) {
  TileRow row = UiItems::tile("hero:" + std::string(hero));
  row.id = hero;
  return row;
}

std::string class_name(std::string_view hero) {
  return tr(Troops::class_name_of(Heroes::cls_of(hero)));
}

std::string star_text(std::string_view hero) {
  return stars(static_cast<int>(HeroRules::stars(game().core, hero)));
}

std::string percent(double share) {
  return std::to_string(std::lround(share * 100));
}

// So many heroes stand in a line that no line is left half empty.
int roster_columns(double width) {
  constexpr double CARD = 200;
  for (const int columns : {6, 4}) {
    if (columns * (CARD + GAP_LIST) + 2 * PAD <= width) return columns;
  }
  return 3;
}

}  // namespace

Text HeroesPage::info_text() const {
  return "Hero skills trigger by themselves. Combat skills fire in their rounds, command skills "
         "give "
         "a percentage to their troop class, special skills boost the economy. A star raises the "
         "level cap by 10."_t;
}

void HeroesPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  body_->refresh_on(game().changed, {ChangeTopic::HEROES, ChangeTopic::ITEMS, ChangeTopic::RES,
                                     ChangeTopic::SLOTS, ChangeTopic::ALL});
  body_->full_width(true);
  tabs_ = body_->head()->add<TabStrip>();
  tabs_->set_items({{std::string(ROSTER), "Heroes"_t},
                    {std::string(SQUAD), "Lineup"_t},
                    {std::string(RECRUIT), "action.Recruit"_t}});
  tabs_->select(params.text("tab"));
  tabs_->selected.connect(*this, [this](const std::string& tab) {
    results_ = {};
    body_->open(tab);
  });
  tree()->view_resized.connect(*body_, [this] { body_->refresh(); });
  body_->open(tabs_->current());
}

void HeroesPage::fill() {
  const GameCore& core = game().core;
  const size_t owned = HeroLineup::owned(core).size();
  const size_t places = std::min(owned, HeroLineup::PLACES);
  tabs_->set_badge(RECRUIT, HeroRules::free_ready(core) ? -1 : 0);
  tabs_->set_badge(SQUAD, HeroRules::squad(core).size() < places ? -1 : 0);

  const std::string& view = body_->view();
  const Hero* hero = Heroes::def(view);
  title_changed(hero ? Text(hero->name) : view == PICK ? "Who joins the lineup"_t : "Heroes"_t);
  if (hero) return show_hero(*hero);
  if (view == PICK) return show_free_heroes();
  if (view == SQUAD) return show_lineup();
  view == RECRUIT ? show_recruiting() : show_roster();
}

void HeroesPage::show_roster() {
  const int card_height = body_->has_columns() ? 224 : 252;
  const GameCore& core = game().core;
  std::vector<TileRow> cards;
  int64_t owned = 0;
  for (const Hero& hero : Heroes::DEFS) {
    TileRow card = hero_tile(hero.id);
    card.locked = !HeroRules::owned(core, hero.id);
    if (card.locked) {
      card.note =
          I18n::fmt("Tokens %d/%d"_t, {HeroRules::shards(core, hero.id), HeroRules::UNLOCK_SHARDS});
      cards.push_back(std::move(card));
    } else {
      card.note = I18n::fmt("Lv. %d %s"_t, {HeroRules::level(core, hero.id), star_text(hero.id)});
      card.note_color = GOLD;
      cards.insert(cards.begin() + owned++, std::move(card));
    }
  }
  CardGrid* grid = body_->column()->add<CardGrid>(roster_columns(tree()->view_size().x));
  grid->selects(false)->card_height(card_height)->set_items(cards);
  grid->picked.connect(*this, [this](const std::string& hero) { body_->enter(hero); });
  body_->column()->add(
      remark(I18n::fmt("%d of 12 in the lineup. Recruiting gives new heroes."_t, {owned}), DIM));
}

// ── One hero ────────────────────────────────────────────────────────────────────────────────────

void HeroesPage::show_hero(const Hero& hero) {
  const double tile = is_low(tree()->view_size()) ? 140 : 200;
  const GameCore& core = game().core;
  const bool owned = HeroRules::owned(core, hero.id);
  const int64_t level = HeroRules::level(core, hero.id), star = HeroRules::stars(core, hero.id);
  Column* about = card(body_->side());
  Row* head = about->add(row());
  head->add<TileIcon>(hero_tile(hero.id), tile)->fit_y(Fit::CENTRE);
  Column* texts = head->add<Column>()->gap(4)->align(Fit::CENTRE)->expand_x();
  texts->add(label(hero.name, 30, TEXT, true))->font(Font::bold());
  texts->add(label(hero.title, 21, DIM, true));
  texts->add(label(tr(Heroes::rarity_name(hero.rarity)) + " · " + class_name(hero.id), 22,
                   Heroes::rarity_color(hero.rarity), true));
  if (owned) {
    texts
        ->add(label(
            I18n::fmt("Lv. %d / %d   %s"_t, {level, Heroes::level_cap(star), star_text(hero.id)}),
            23, GOLD, true))
        ->font(Font::bold());
    const std::string power = Chrome::grouped_number(Heroes::power(hero.id, level, star));
    texts->add(label(I18n::fmt("Power %s"_t, {power}), 23, TEXT, true))->font(Font::bold());
  } else {
    texts->add(label(I18n::fmt("Not recruited: %d/%d tokens"_t,
                               {HeroRules::shards(core, hero.id), HeroRules::UNLOCK_SHARDS}),
                     22, LACK, true));
  }
  about->add(label(hero.bio, 21, DIM, true));

  if (owned) {
    show_training(hero);
  } else {
    body_->decide("Assemble hero"_t, GOLDEN)
        ->disabled(HeroRules::shards(core, hero.id) < HeroRules::UNLOCK_SHARDS)
        ->on_press(hero.id, [](const auto& id) { game().act("hero_unlock", {{"hero", id}}); });
  }
  show_skills(hero);
}

void HeroesPage::show_training(const Hero& hero) {
  const GameCore& core = game().core;
  const int64_t level = HeroRules::level(core, hero.id), star = HeroRules::stars(core, hero.id);
  const bool capped = level >= Heroes::level_cap(star), perfect = star >= Heroes::MAX_STARS;
  if (capped && perfect) {
    body_->column()->add(remark("Max level"_t, OK));
  } else if (capped) {
    body_->column()->add(remark("Level cap: needs the next star."_t, GOLD));
  } else {
    const int64_t xp = HeroRules::xp(core, hero.id), next = Heroes::xp_to_next(level);
    body_->column()
        ->add(progress(static_cast<double>(xp), static_cast<double>(next),
                       I18n::fmt("XP %d / %d"_t, {xp, next})))
        ->look("ExpProgress");
  }
  Row* manuals = body_->column()->add(row(GAP_TIGHT));
  manuals->visible(!capped || !perfect);
  for (std::string_view item : MANUALS) {
    const int64_t count = core.item_count(item);
    manuals->add(button(Items::tag_of(item) + " ×" + Chrome::grouped_number(count)))
        ->disabled(capped || count <= 0)
        ->expand_x()
        ->on_press(hero.id, item, [](const auto& id, const auto& item) {
          game().act("hero_xp", {{"hero", id}, {"item", item}, {"count", 1}});
        });
  }

  if (!perfect) {
    const int64_t tokens = HeroRules::shards(core, hero.id), price = Heroes::star_cost(star);
    body_->decide(I18n::fmt("Star %d: tokens %d/%d"_t, {star + 1, tokens, price}), GOLDEN)
        ->disabled(tokens < price)
        ->font_size(22)
        ->on_press(hero.id, price, [](const auto& id, int64_t /*price*/) {
          game().act("hero_star", {{"hero", id}});
        });
  }
  const bool leads = HeroLineup::has(core, hero.id);
  body_->decide(leads ? "Remove from lineup"_t : "Add to lineup"_t, leads ? DARK : LIGHT)
      ->font_size(22)
      ->on_press(hero.id, leads, [](const auto& id, const auto& leads) {
        leads ? HeroLineup::remove(game(), id) : HeroLineup::add(game(), id);
      });
}

void HeroesPage::show_skills(const Hero& hero) {
  const GameCore& core = game().core;
  const bool owned = HeroRules::owned(core, hero.id);
  const int64_t level = owned ? HeroRules::level(core, hero.id) : 1;
  const int64_t star = owned ? HeroRules::stars(core, hero.id) : 1;
  std::string rounds;
  for (const int round : hero.battle.rounds) {
    if (round > 0) rounds += (rounds.empty() ? "" : ", ") + std::to_string(round);
  }
  struct Skill {
    MessageId kind, name;
    std::string effect;
  };
  const Skill skills[] = {
      {"Combat: %s"_t, hero.battle.name,
       I18n::fmt("Rounds %s: %s, power %d%%."_t,
                 {rounds, tr(skill_text(hero.battle.kind)),
                  std::lround(Heroes::battle_mult(hero.id, star) * 100)})},
      {"Command: %s"_t, hero.command.name,
       class_name(hero.id) + ": " + tr(Heroes::stat_name(hero.command.stat)) + " +" +
           percent(Heroes::command_pct(hero.id, level, star)) + "%."},
      {"Special: %s"_t, hero.special.name,
       tr(Heroes::special_name(hero.special.key)) + " +" +
           percent(Heroes::special_pct(hero.id, star)) + "%."},
  };
  Column* rows = section(body_->column(), "Skills"_t);
  for (const Skill& skill : skills) {
    Column* texts = rows->add<Column>()->gap(2);
    texts->add(label(I18n::fmt(skill.kind, {tr(skill.name)}), 22, GOLD, true))->font(Font::bold());
    texts->add(label(skill.effect, 22, TEXT, true));
  }
}

// ── The lineup ──────────────────────────────────────────────────────────────────────────────────

void HeroesPage::show_lineup() {
  const GameCore& core = game().core;
  const Views<> lineup = HeroRules::squad(core), best = HeroLineup::best(core);
  const bool free_heroes = !HeroLineup::free(core).empty();
  const bool full = lineup.size() >= HeroLineup::PLACES;
  head_card(
      body_->has_columns() ? body_->side() : body_->more(),
      {.title = "What is the lineup"_t,
       .about =
           "The lineup is up to three heroes who lead your troops into battle: in conquest, "
           "against "
           "raider camps and generals' bases on the world map. Each hero boosts their troop type "
           "(infantry, tanks or artillery) and strikes with their skill. Heroes of different "
           "classes work best."_t});
  Row* places = body_->column()->add(row(GAP_TIGHT));
  for (size_t i = 0; i < HeroLineup::PLACES; ++i) {
    show_place(places, i < lineup.size() ? lineup[i].view() : std::string_view(), free_heroes);
  }
  if (!free_heroes && !full) {
    body_->column()->add(remark("No free heroes. Get new ones in the \"Recruit\" tab."_t, DIM));
  }
  body_->decide("Auto: best heroes of different classes"_t, LIGHT)
      ->disabled(full && best == lineup)
      ->font_size(24)
      ->on_press([] { game().act("squad", {{"heroes", HeroLineup::best(game().core)}}); });
}

void HeroesPage::show_place(Element* places, std::string_view hero, bool free_heroes) {
  constexpr double TILE = 132;
  Column* rows = places->add<Panel>()
                     ->look("CardPanel")
                     ->pointer(Pointer::PASS)
                     ->expand_x()
                     ->add<Margins>(Edges{14, 16, 14, 16})
                     ->add<Column>()
                     ->gap(8);
  const auto pick = [this](const auto& free_heroes) {
    if (free_heroes) body_->enter(std::string(PICK));
  };
  if (hero.empty()) {
    rows->add(button("+", NAVY, {TILE, TILE}, 56))->fit_x(Fit::CENTRE)->on_press(free_heroes, pick);
  } else {
    rows->add<TileIcon>(hero_tile(hero), TILE)->fit_x(Fit::CENTRE);
  }
  const Text name = hero.empty() ? Text("Empty"_t) : Text(Heroes::name_of(hero));
  rows->add(label(name, 21, hero.empty() ? DIM : TEXT, true))
      ->font(Font::bold())
      ->align(TextAlign::CENTRE)
      ->expand_y();
  if (hero.empty()) {
    rows->add(button("Select"_t, LIGHT, {0, CONTROL_H}, 22))
        ->disabled(!free_heroes)
        ->on_press(free_heroes, pick);
    return;
  }
  const int64_t level = HeroRules::level(game().core, hero);
  rows->add(label(I18n::fmt("%s · Lv. %d"_t, {class_name(hero), level}), 18, DIM, true))
      ->align(TextAlign::CENTRE);
  rows->add(button("Remove"_t, DARK, {0, CONTROL_H}, 22))->on_press(hero, [](const auto& id) {
    HeroLineup::remove(game(), id);
  });
}

void HeroesPage::show_free_heroes() {
  const GameCore& core = game().core;
  body_->column()->add(remark(
      "Tap a hero to add them to the lineup. Their class shows which troops they boost."_t, DIM));
  std::vector<TileRow> rows;
  for (std::string_view hero : HeroLineup::strongest_first(core, HeroLineup::free(core))) {
    TileRow row = hero_tile(hero);
    row.note = I18n::fmt("%s · Lv. %d %s"_t,
                         {class_name(hero), HeroRules::level(core, hero), star_text(hero)});
    row.value = I18n::fmt("Power %s"_t, {HeroLineup::power(core, hero)});
    row.action = "Add"_t;
    rows.push_back(std::move(row));
  }
  RowList* list = body_->column()->add<RowList>();
  list->set_rows(rows);
  list->picked.connect(*this, [this](const std::string& picked) {
    const std::string hero = picked;  // the list goes with this view
    body_->open(std::string(SQUAD));
    HeroLineup::add(game(), hero);
  });
}

// ── Recruiting ──────────────────────────────────────────────────────────────────────────────────

void HeroesPage::show_recruiting() {
  if (BaseRules::level(game().core, RECRUIT) <= 0) {
    body_->column()->add(
        remark("Recruiting happens at the Recruitment Post. It unlocks at HQ 3."_t));
    body_->decide("Go there"_t, GREEN)->on_press([this] { goto_requested(std::string(RECRUIT)); });
    return;
  }
  show_results();
  Spread* modes = body_->column()->add<Spread>();
  show_mode(modes, *HeroRules::recruit_mode("normal"), "Standard recruit"_t);
  show_mode(modes, *HeroRules::recruit_mode("elite"), "Special recruit"_t);
}

void HeroesPage::show_results() {
  if (results_.empty()) return;
  Column* rows = section(body_->column(), "Recruit results"_t);
  Dict items;
  for (const View<HeroRules::RecruitPull> result : results_) {
    for (const auto& [item, count] : result.dict("items")) {
      items.set(item, items.whole(item) + count.whole());
    }
    const Hero* hero = Heroes::def(result.view("hero"));
    if (!hero || !result.dict("items").empty()) continue;
    rows->add(label(I18n::fmt("New hero: %s (%s)"_t,
                              {tr(hero->name), tr(Heroes::rarity_name(hero->rarity))}),
                    24, Heroes::rarity_color(hero->rarity), true))
        ->font(Font::bold());
  }
  if (!items.empty()) rows->add(tiles_flow(items, 76));
}

void HeroesPage::show_mode(Element* modes, const HeroRules::RecruitMode& mode, Text title) {
  const GameCore& core = game().core;
  const bool normal = mode.id == "normal";
  const int64_t tokens = core.item_count(mode.token);
  Column* rows = section(modes, std::move(title));
  rows->add(pair("Tokens"_t, Chrome::grouped_number(tokens), TEXT));
  rows->add(pair("No token"_t, I18n::fmt("%d ◆ per pull"_t, {mode.diamonds}), TEXT));
  if (normal) {
    const double wait = HeroRules::free_left(core);
    Label* free = rows->add(pair("Free"_t, "now"_t, GOLD))->value();
    if (wait > 0) {
      count_down(free, core, core.now() + wait,
                 [](double left) { return I18n::fmt("in %s"_t, {duration_text(left)}); });
    }
  } else {
    const int64_t pulls = core.section<RecruitRecord>("recruit").whole("elite");
    rows->add(pair("Until guaranteed epic"_t,
                   std::to_string(HeroRules::PITY - pulls % HeroRules::PITY), TEXT));
  }

  static constexpr std::pair<std::string_view, MessageId> OUTCOMES[] = {
      {"rare", "Rare hero (duplicate — 10 tokens)"_t},
      {"epic", "Epic hero"_t},
      {"legendary", "Legendary hero"_t},
      {"epic_shards", "5 epic hero tokens"_t},
  };
  double whole = 0;
  for (const HeroRules::RecruitOutcome& outcome : mode.table) whole += outcome.weight;
  for (const HeroRules::RecruitOutcome& outcome : mode.table) {
    const auto* known =
        std::ranges::find(OUTCOMES, outcome.hero, &std::pair<std::string_view, MessageId>::first);
    const Text text = outcome.hero.empty() ? Text(UiItems::bundle_text(outcome.items.bundle()))
                      : known != std::end(OUTCOMES) ? Text(known->second)
                                                    : Text(outcome.hero);
    rows->add(pair(text, percent(outcome.weight / whole) + "%", DIM, 20));
  }

  Row* pulls = rows->add(row(GAP_TIGHT));
  for (const int64_t times : {1, 10}) {
    const bool free = normal && times == 1 && HeroRules::free_ready(core);
    int64_t price = free ? 0 : std::max<int64_t>(times - tokens, 0) * mode.diamonds;
    if (times == 10) price = price * 9 / 10;
    const std::string way = free        ? tr("free"_t)
                            : price > 0 ? Chrome::diamonds(price)
                                        : tr("tokens"_t);
    pulls->add(button("×" + std::to_string(times) + " · " + way, times == 1 ? GOLDEN : DARK))
        ->expand_x()
        ->on_press(mode.id, times, price, [this](const auto& id, int64_t times, int64_t /*price*/) {
          start(recruit(std::string(id), times));
        });
  }
}

Task<> HeroesPage::recruit(std::string mode, int64_t times) {
  const CommandResult result =
      co_await game().request("recruit", {{"mode", mode}, {"times", times}});
  if (!result) co_return;
  results_ = result["results"];
  body_->refresh();
  if (body_->view() == RECRUIT) body_->area()->scroll_to({});  // they stand first
}

}  // namespace kelbrin
