#include "pages/troops_page.h"

#include <algorithm>
#include <cmath>

#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/troops.h"
#include "game/i18n.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/bonus.h"
#include "game/rules/item_rules.h"
#include "kit/amount_row.h"
#include "kit/lists.h"
#include "kit/page_parts.h"
#include "kit/page_room.h"
#include "kit/timer_bar.h"
#include "pages/speedup_page.h"
#include "pages/tier_tile.h"
#include "pages/unit_view_3d.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr std::string_view HOSPITAL = "hospital";

struct ClassTab {
  std::string_view id;
  MessageId title;
  MessageId beats;
  Color tint;  // of its tiles
};
constexpr ClassTab CLASSES[] = {
    {"inf", "Infantry"_t, "strong vs tanks"_t, {0.13f, 0.34f, 0.2f}},
    {"tank", "Tanks"_t, "strong vs artillery"_t, {0.13f, 0.27f, 0.5f}},
    {"art", "Artillery"_t, "strong vs infantry"_t, {0.33f, 0.2f, 0.49f}},
};

const ClassTab* find_class(std::string_view id) {
  const auto* found = std::ranges::find(CLASSES, id, &ClassTab::id);
  return found == std::end(CLASSES) ? nullptr : found;
}

// Level of the training building that unlocks a tier.
constexpr int64_t level_of_tier(int64_t tier) {
  return tier * 3 - 2;
}

std::string grouped(double number) {
  return Chrome::grouped_number(to_nearest(number));
}

}  // namespace

Text TroopsPage::info_text() const {
  return "Who beats whom: artillery → infantry → tanks → artillery, +50% damage to the weaker "
         "side. Tiers unlock with the training building level: I at 1, II at 4, then every 3 "
         "levels."_t;
}

void TroopsPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); })->full_width(true);
  body_->refresh_on(game().changed, {ChangeTopic::TROOPS, ChangeTopic::TRAINING, ChangeTopic::RES,
                                     ChangeTopic::SLOTS, ChangeTopic::WOUNDED, ChangeTopic::ALL});
  std::vector<Option> options;
  for (const ClassTab& tab : CLASSES) options.push_back({std::string(tab.id), tab.title});
  options.push_back({std::string(HOSPITAL), "Hospital"_t});
  tabs_ = body_->head()->add<TabStrip>();
  tabs_->set_items(std::move(options));
  tabs_->select(params.text("tab", params.text("cls")));
  tabs_->selected.connect(this, &TroopsPage::open_tab);
  tiers_ = body_->head()->add<Column>()->visible(false);
  body_->side_share(0.49);  // its pairs are long
  open_tab(tabs_->current());
}

void TroopsPage::open_tab(const std::string& tab) {
  if (tab != HOSPITAL) tier_ = std::max<int64_t>(ArmyRules::highest_tier(game().core, tab), 1);
  body_->open(tab);
}

void TroopsPage::fill() {
  const GameCore& core = game().core;
  const bool healing = ItemRules::timer_state(core, ItemRules::HEAL_TIMER).total > 0;
  tabs_->set_badge(HOSPITAL, healing ? 0 : static_cast<int>(ArmyRules::wounded_total(core)));
  tiers_->visible(false)->clear();
  body_->view() == HOSPITAL ? show_hospital() : show_class(body_->view());
}

ViewShape TroopsPage::shape() const {
  return view_shape(tree()->view_size());
}

void TroopsPage::show_missing(Column* about, std::string_view slot, MessageId text) {
  about->add(label(text, 22, LACK, true));
  body_->decide("Go there"_t, GREEN)->on_press(slot, [this](const auto& slot) {
    goto_requested(slot);
  });
}

void TroopsPage::show_job(Column* about, Text title, const std::string& timer) {
  const auto state = [timer] { return ItemRules::timer_state(game().core, timer); };
  about->add(label(std::move(title), 22, TEXT, true))->font(Font::bold());
  Row* job = about->add(row(GAP_TIGHT));
  job->add<TimerBar>(state().total, [state] { return state().left; })
      ->fit_y(Fit::CENTRE)
      ->expand_x();
  job->add(small_button("Speed up"_t, GREEN))
      ->least({84, double(page_room(shape()).button)})
      ->on_press(timer, [this](const auto& timer) {
        SpeedupPage::open_from(*this, timer, {{"tab", body_->view()}});
      });
}

// ── A class ─────────────────────────────────────────────────────────────────────────────────────

void TroopsPage::show_class(std::string_view cls) {
  const GameCore& core = game().core;
  const ClassTab& tab = *find_class(cls);
  const std::string_view building = Troops::building(cls);
  const std::string name = Buildings::name_of(Buildings::type_of(building));
  const int64_t level = BaseRules::level(core, building);
  const View<Job> job = ArmyRules::training(core, building);
  // Where there is little room, what can be done now comes first: choosing, or speeding up.
  const bool tiers_first = shape() != ViewShape::UPRIGHT && job.empty();
  if (tiers_first) show_tiers(cls);
  Column* about = head_card(
      body_->side(),
      {.title = level > 0 ? I18n::fmt("%s Lv. %d"_t, {name, level}) : name,
       .aside = I18n::fmt("In army: %s"_t, {grouped(double(ArmyRules::total(core, cls)))})});
  if (level <= 0) {
    show_missing(about, building, "Building not built yet."_t);
  } else {
    about->add(pair("Training batch"_t, Chrome::grouped_number(Buildings::batch(level)), TEXT));
    about->add(pair("Class"_t, tr(tab.title) + " — " + tr(tab.beats)));
  }
  if (!job.empty()) {
    show_job(
        about,
        I18n::fmt("Training: %s × %d"_t, {Troops::name_of(job.view("troop")), job.whole("count")}),
        ItemRules::train_timer(building));
  }
  if (!tiers_first) show_tiers(cls);
  show_tier(cls);
}

void TroopsPage::show_tiers(std::string_view cls) {
  constexpr double HIGH = 1400;  // lower, the tiles leave room for the chosen tier
  const int64_t highest = ArmyRules::highest_tier(game().core, cls);
  const bool above_both = body_->has_columns();
  Column* place = above_both ? tiers_->visible(true) : body_->side();
  Grid* grid = place->add<Grid>(above_both ? 10 : 5)->gaps(GAP_LIST, GAP_LIST);
  for (int64_t tier = 1; tier <= Troops::MAX_TIER; ++tier) {
    const std::string troop = Troops::id_of(cls, tier);
    const bool locked = tier > highest;
    const auto owned = static_cast<double>(ArmyRules::count(game().core, troop));
    grid->add<TierTile>(TierTile::Look{.icon = Troops::icon_path(troop),
                                       .numeral = Troops::roman(tier),
                                       .note = locked ? I18n::fmt("Lv. %d"_t, {level_of_tier(tier)})
                                                      : "×" + Res::short_text(owned),
                                       .tint = find_class(cls)->tint,
                                       .locked = locked,
                                       .chosen = tier == tier_,
                                       .low = tree()->view_size().y < HIGH})
        ->name(troop)
        ->on_press(tier, [this](const auto& tier) {
          tier_ = tier;
          body_->refresh();
        });
  }
}

void TroopsPage::show_tier(std::string_view cls) {
  const GameCore& core = game().core;
  const std::string troop = Troops::id_of(cls, tier_);
  Column* column = body_->column();
  column->add(heading(std::string(Troops::roman(tier_)) + " · " + Troops::name_of(troop)));
  CardHead head;
  if (const ModuleFile model = UnitView3D::scene_for(cls); !model.path.empty()) {
    head.picture = std::make_unique<Container>();
    head.picture->expand_x();
    const double height = shape() == ViewShape::UPRIGHT ? 190 : 158;
    body_->keep("model", head.picture.get(), [&] { return std::make_unique<UnitView3D>(model); })
        ->least({0, height});
  }
  const Troops::Stats stats = Troops::stats(troop);
  Column* rows = head_card(column, std::move(head));
  rows->add(pair("Attack"_t, grouped(stats.atk), TEXT));
  rows->add(pair("Defense"_t, grouped(stats.def), TEXT));
  rows->add(pair("Health"_t, grouped(stats.hp), TEXT));
  rows->add(pair("Soldier power"_t, Chrome::grouped_number(Troops::power(troop)), TEXT));
  rows->add(pair("In army"_t, grouped(double(ArmyRules::count(core, troop))), TEXT));
  const std::string_view building = Troops::building(cls);
  if (tier_ <= ArmyRules::highest_tier(core, cls)) {
    return show_training(troop, Buildings::batch(BaseRules::level(core, building)));
  }
  column->add(
      remark(I18n::fmt("Unlocks at level %d: %s"_t,
                       {level_of_tier(tier_), Buildings::name_of(Buildings::type_of(building))})));
}

// ── Training ────────────────────────────────────────────────────────────────────────────────────

namespace {

// The foot's left part grows, what it takes and brings stands at the right; in a single column all
// of it lies below each other.
struct FootParts {
  Column* left;
  Strip* right;
  // Answers the value.
  Label* add_gain(MessageId name, const Color& color) const {
    constexpr double WIDTH = 195;
    PairRow* gain = right->add(pair(name, {}, color, 20));
    right->upright() ? gain->least({WIDTH, 0}) : gain->expand_x();
    return gain->value();
  }
};

FootParts split_foot(const PageBody& body) {
  if (!body.has_columns()) {
    Column* parts = body.foot()->add<Column>()->gap(4);
    return {parts->add<Column>()->gap(4), parts->add(row(GAP_BLOCK))};
  }
  Row* parts = body.foot()->add(row(18));
  Column* left = parts->add<Column>()->gap(0)->align(Fit::CENTRE)->expand_x();
  parts->add<Plate>()->look("RowRuleV")->pointer(Pointer::IGNORE);
  return {left, parts->add<Column>()->gap(GAP_TIGHT)->align(Fit::CENTRE)};
}

}  // namespace

// In the foot: how many, what it costs, and the button that does it stay together in view.
void TroopsPage::show_training(const std::string& troop, int64_t batch) {
  if (!ArmyRules::training(game().core, Troops::building(Troops::class_of(troop))).empty()) {
    Label* reason = body_->foot()->gap(2)->add(
        remark("The building is already training — wait or speed up."_t, DIM));
    if (body_->has_columns()) reason->align(TextAlign::LEFT);
  }
  const FootParts parts = split_foot(*body_);
  count_ = std::clamp<int64_t>(chosen_ > 1 ? chosen_ : batch, 1, batch);
  parts.left->add<AmountRow>(1, batch, count_)->chosen.connect(*this, [=, this](int64_t count) {
    count_ = count;
    chosen_ = count < batch ? count : 0;
    show_price(troop);
  });
  price_ = parts.left->add<Column>();
  time_ = parts.add_gain("Time"_t, TEXT);
  power_ = parts.add_gain("Power gain"_t, OK);
  train_ = body_->decide("Train"_t, LIGHT)->on_press(troop, [this](const auto& troop) {
    game().act("train", {{"troop", troop}, {"count", count_}});
  });
  show_price(troop);
}

// On one line, if there is any way.
void TroopsPage::add_cost(Element& place, const ResourceCost& price) {
  const int size = shape() == ViewShape::SQUARISH ? 18 : 20;
  place.add(cost(game().core, price, size))->gaps(GAP_TIGHT, 0);
}

void TroopsPage::show_price(const std::string& troop) {
  const GameCore& core = game().core;
  const ResourceCost price = Troops::batch_cost(troop, count_);
  const bool busy = !ArmyRules::training(core, Troops::building(Troops::class_of(troop))).empty();
  price_->clear();
  add_cost(*price_, price);
  time_->text(duration_text(ArmyRules::train_seconds(core, troop, count_)));
  power_->text("+" + grouped(static_cast<double>(Troops::power(troop) * count_)));
  train_->disabled(busy || !core.can_pay(price));
}

// ── Hospital ────────────────────────────────────────────────────────────────────────────────────

void TroopsPage::show_hospital() {
  const GameCore& core = game().core;
  const int64_t level = BaseRules::level(core, HOSPITAL);
  if (level <= 0) {
    show_missing(head_card(body_->side(), {.title = "Hospital"_t}), HOSPITAL,
                 "Hospital not built: the wounded die after battle."_t);
    return;
  }
  const auto wounded = static_cast<double>(ArmyRules::wounded_total(core)),
             room = static_cast<double>(ArmyRules::hospital_capacity(core));
  Column* about = head_card(body_->side(), {.title = I18n::fmt("Hospital Lv. %d"_t, {level})});
  about->add(
      progress(wounded, room, I18n::fmt("Wounded %s of %s"_t, {grouped(wounded), grouped(room)})));
  const bool healing = ItemRules::timer_state(core, ItemRules::HEAL_TIMER).total > 0;
  if (healing) show_job(about, "Healing"_t, std::string(ItemRules::HEAL_TIMER));
  if (wounded > 0) {
    show_wounded();
  } else if (!healing) {
    body_->column()->add<EmptyState>("No wounded."_t);
  }
}

void TroopsPage::show_wounded() {
  const GameCore& core = game().core;
  Column* rows = section(body_->column(), "Wounded"_t);
  for (const auto& [troop, count] : core.map("wounded")) {
    if (count.whole() <= 0) continue;
    rows->add(pair(Troops::name_of(troop), grouped(count.num()), TEXT));
  }
  const ResourceCost price = ArmyRules::heal_cost(core);
  const FootParts parts = split_foot(*body_);
  add_cost(*parts.left, price);
  parts.add_gain("Time"_t, TEXT)->text(duration_text(ArmyRules::heal_seconds(core)));
  const bool healing = ItemRules::timer_state(core, ItemRules::HEAL_TIMER).total > 0;
  body_->decide("Heal all"_t, LIGHT)->disabled(healing || !core.can_pay(price))->on_press([] {
    game().act("heal");
  });
}

}  // namespace kelbrin
