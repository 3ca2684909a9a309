#include "pages/speedup_page.h"

#include <algorithm>
#include <cmath>

#include "game/catalogue/buildings.h"
#include "game/catalogue/items.h"
#include "game/catalogue/research.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/troops.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/item_rules.h"
#include "game/rules/research_rules.h"
#include "kit/countdown.h"
#include "kit/page_parts.h"
#include "kit/spread.h"
#include "kit/timer_bar.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

void SpeedupPage::open_from(Page& page, std::string_view timer, const View<PageParams>& with) {
  page.page_requested(
      "screen.speedup",
      {{"timer", timer}, {"from", std::string_view(page.section_id)}, {"with", View<>(with)}});
}

void SpeedupPage::on_ready() {
  timer_ = params.text("timer");
  body_ = add<PageBody>([this] { fill(); });
  body_->refresh_on(game().changed)->open();
}

void SpeedupPage::fill() {
  const ItemRules::TimerState state = ItemRules::timer_state(game().core, timer_);
  if (state.left <= 0) {
    body_->column()->add(remark("Done"_t, OK));
    return after(TimerBar::POLL, [this] { leave(); });
  }
  Column* about = head_card(body_->side(), {.title = what_runs()});
  about->add<TimerBar>(state.total,
                       [this] { return ItemRules::timer_state(game().core, timer_).left; });
  show_quick_ways(about, state.left);
  show_items(state.left);
}

void SpeedupPage::leave() {
  if (!go_back()) close_requested();
}

std::string SpeedupPage::what_runs() const {
  const GameCore& core = game().core;
  const std::string_view timer = timer_;
  if (timer.starts_with(ItemRules::BUILD_TIMER)) {
    const std::string_view slot = timer.substr(ItemRules::BUILD_TIMER.size());
    return I18n::fmt("%s → Lv. %d"_t, {Buildings::name_of(Buildings::type_of(slot)),
                                       BaseRules::build_of(core, slot).whole("to")});
  }
  if (timer.starts_with(ItemRules::TRAIN_TIMER)) {
    const View<Job> job = ArmyRules::training(core, timer.substr(ItemRules::TRAIN_TIMER.size()));
    return I18n::fmt("Training: %s × %d"_t,
                     {Troops::name_of(job.view("troop")), job.whole("count")});
  }
  if (timer == ItemRules::HEAL_TIMER) return I18n::text("Healing wounded"_t);
  const ResearchNode* node = Research::node(ResearchRules::active(core).view("node"));
  return node ? I18n::fmt("Research: %s"_t, {I18n::text(node->name)}) : std::string();
}

void SpeedupPage::show_quick_ways(Column* about, double left) {
  const GameCore& core = game().core;
  const bool asked = AllianceRules::requested(core, timer_);
  const bool may_ask = AllianceRules::can_request(core, timer_);
  Spread* ways = about->add<Spread>(0, asked || may_ask ? 2 : 1, GAP_TIGHT);
  // Prices, and how many speedups it takes, fall by the minute.
  constexpr double MINUTE = 60;
  const double later = MINUTE * (std::ceil(left / MINUTE) - 1);
  fill_again_at(ways, core, core.now() + left - later);
  if (timer_.starts_with(ItemRules::BUILD_TIMER) && left <= BaseRules::free_seconds(core)) {
    ways->add(button("Free"_t, GREEN))->on_press([this] {
      game().act("build_free", {{"slot", timer_.substr(ItemRules::BUILD_TIMER.size())}});
    });
  } else {
    const int64_t price = BaseRules::diamonds_for(left);
    ways->add(button(I18n::fmt("Finish · %d ◆"_t, {price}), GOLDEN))
        ->disabled(core.res(Res::DIAMONDS) < static_cast<double>(price))
        ->on_press([this] { game().act("finish_diamonds", {{"timer", timer_}}); });
  }
  if (may_ask) {
    ways->add(button("Alliance help"_t, GREEN))->on_press([this] {
      game().act("alliance_help_request", {{"timer", timer_}});
    });
  } else if (asked) {
    // In place of the button, so that nothing moves away from the finger.
    ways->add(remark("Allies are helping"_t, OK));
  }
}

void SpeedupPage::show_items(double left) {
  Column* column = body_->column();
  column->add(heading("Speedups from backpack"_t));
  const std::vector<std::string> items = ItemRules::speed_items_for(game().core, timer_);
  if (items.empty()) {
    column->add(remark("No suitable speedups. Get them from quests, events and the shop."_t, DIM));
  }
  for (const std::string& item : items) {
    const double cuts = std::max(Items::use_of(item).amount, 1.0);
    const int64_t have = game().core.item_count(item);
    const int64_t need = std::min(have, to_whole(std::ceil(left / cuts)));
    TileRow tile = UiItems::tile(item, have);
    tile.note = I18n::fmt("Have: %d · cuts %s"_t, {have, duration_text(cuts)});
    Row* row = item_row(column, tile);
    const auto add_use = [&](int64_t count, std::string_view role) {
      row->add(small_button("×" + Chrome::grouped_number(count), role))
          ->on_press(item, count, [this](const auto& item, const auto& count) {
            game().act("speed_item", {{"item", item}, {"count", count}, {"timer", timer_}});
          });
    };
    // The green button ends the timer, or comes closest to it.
    add_use(1, need > 1 ? DARK : GREEN);
    if (need > 1) add_use(need, GREEN);
  }
}

}  // namespace kelbrin
