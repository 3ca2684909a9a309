#include "pages/building_page.h"

#include <algorithm>
#include <functional>

#include "fields/building_part.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/items.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/building_effects.h"
#include "game/rules/item_rules.h"
#include "game/rules/war_rules.h"
#include "kit/page_parts.h"
#include "kit/timer_bar.h"
#include "kit/view_shape.h"
#include "pages/inventory_page.h"
#include "pages/speedup_page.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

// Nobody needs to buy what waits in his backpack: the first such thing there, or null.
const Item* in_backpack(const GameCore& core, const std::function<bool(const ItemUse&)>& helps) {
  const auto found = std::ranges::find_if(Items::DEFS, [&](const Item& item) {
    return helps(item.use) && core.item_count(item.id) > 0;
  });
  return found == Items::DEFS.end() ? nullptr : &*found;
}

// The building as it stands on the base, with its moving parts, as large as the room allows.
class BuildingPicture : public Control {
 public:
  BuildingPicture(std::string_view type, int tier) : art_(BuildingArt::body(type, tier)) {
    pointer(Pointer::IGNORE);
    holder_ = add<Element>();
    holder_->add<Sprite>(art_.texture)->centred(false)->scale(BuildingArt::SCALE);
    for (const BuildingArt::Part* part : BuildingArt::parts(type, tier)) {
      holder_->add<BuildingPart>(*part, Vec2{});
    }
  }
  std::string_view kind() const override { return "BuildingPicture"; }

 protected:
  // What shows nothing above the roof takes no room.
  void on_resized() override {
    const Vec2 whole = art_.texture->size() * BuildingArt::SCALE;
    const double top = art_.top * BuildingArt::SCALE, height = whole.y - top;
    const double scale = std::min(size().x / whole.x, size().y / height);
    holder_->scale(scale)->position({(size().x - whole.x * scale) / 2, -top * scale});
  }

 private:
  const BuildingArt::Body art_;
  Element* holder_;
};

std::string value_of(const std::vector<BuildingEffect>& rows, const Text& label) {
  const auto row = std::ranges::find(rows, label, &BuildingEffect::label);
  return row == rows.end() ? std::string() : row->value;
}

}  // namespace

Text BuildingPage::info_text() const {
  return I18n::fmt(
      "A building's level can't exceed the HQ level. The last %d minutes of any build can be "
      "skipped for free."_t,
      {to_whole(BaseRules::free_seconds(game().core) / 60)});
}

void BuildingPage::on_ready() {
  slot_ = params.text("slot", "hq");
  body_ = add<PageBody>([this] { fill(); });
  body_->refresh_on(game().changed,
                    {ChangeTopic::RES, ChangeTopic::SLOTS, ChangeTopic::BUILDS, ChangeTopic::ALL,
                     ChangeTopic::ALLIANCE, ChangeTopic::RESEARCH});
  body_->open();
}

void BuildingPage::fill() {
  type_ = Buildings::type_of(slot_);
  level_ = std::clamp<int64_t>(BaseRules::level(game().core, slot_), 0, Buildings::MAX_LEVEL);
  title_changed(Buildings::name_of(type_));
  const View<Job> job = BaseRules::build_of(game().core, slot_);
  const bool grows = job.empty() && level_ < Buildings::MAX_LEVEL;
  // Only a phone held upright shows needs and cost together with a large picture.
  show_about(grows && !is_tall(tree()->view_size()) ? 150 : 300);
  if (!job.empty()) show_build(job);
  show_effect(grows ? body_->side() : body_->column());
  if (!grows) return;
  show_needs();
  show_next_level();
}

void BuildingPage::show_about(double height) {
  const bool highest = level_ >= Buildings::MAX_LEVEL;
  Column* about = card(body_->side(), GAP_TIGHT);
  const int tier = Buildings::tier(highest ? level_ : level_ + 1);
  if (BuildingArt::body(type_, tier).texture) {
    about->add(stage(std::make_unique<BuildingPicture>(type_, tier), height));
  }
  const std::string step = level_ == 0 ? I18n::text("Not built"_t)
                           : highest   ? I18n::fmt("Lv. %d · max"_t, {level_})
                                       : I18n::fmt("Lv. %d → %d"_t, {level_, level_ + 1});
  about->add(title_row(Buildings::name_of(type_), step, GOLD, 30));
  const BuildingType* type = Buildings::def(type_);
  if (type && !type->about.empty()) about->add(label(type->about, 22, DIM, true));
  if ((type_ == "depot" || type_ == "tesla") && WarRules::peaceful(game().core)) {
    about->add(label("Nobody raids bases in the shared world."_t, 22, TEXT, true));
  }
}

void BuildingPage::show_effect(Element* place) {
  const GameCore& core = game().core;
  const bool grows = level_ < Buildings::MAX_LEVEL;
  const std::vector<BuildingEffect> now = building_effects(core, type_, level_);
  const std::vector<BuildingEffect> next =
      grows ? building_effects(core, type_, level_ + 1) : std::vector<BuildingEffect>();
  Column* rows = section(place, "Effect"_t);
  for (const BuildingEffect& row : now.empty() ? next : now) {
    std::string value = value_of(now, row.label);
    if (value.empty()) value = "—";
    const std::string better = value_of(next, row.label);
    const bool stays = better.empty() || better == value;
    rows->add(pair(row.label, stays ? value : value + " → " + better, TEXT));
  }
  const int64_t power = Buildings::power(type_, std::max<int64_t>(level_, 1));
  rows->add(pair("Building power"_t, Chrome::grouped_number(power), TEXT));
}

void BuildingPage::show_needs() {
  const std::vector<Buildings::Need> needs = Buildings::needs(slot_, level_ + 1);
  if (needs.empty()) return;
  Column* rows = section(body_->column(), "Requirements"_t);
  for (const Buildings::Need& need : needs) {
    const bool met = BaseRules::level(game().core, need.slot) >= need.level;
    const std::string name = Buildings::name_of(Buildings::type_of(need.slot));
    Row* row = rows->add(requirement(met, I18n::fmt("%s Lv. %d"_t, {name, need.level})));
    if (met) continue;
    row->add(small_button("Go"_t, GREEN))->on_press(need.slot, [this](const auto& slot) {
      goto_requested(slot);
    });
  }
}

// ── The next level ──────────────────────────────────────────────────────────────────────────────

void BuildingPage::show_next_level() {
  const GameCore& core = game().core;
  const ResourceCost price = Buildings::cost(type_, level_ + 1);
  const ResourceCost lack = core.lack(price);
  const std::string reason = BaseRules::block_reason(core, slot_);
  const bool queue_free = BaseRules::queue_free(core);

  Column* rows = section(body_->column(), "Cost"_t);
  rows->add(cost(core, price));
  rows->add(pair("Time"_t, duration_text(BaseRules::build_seconds(core, slot_, level_ + 1)), TEXT));
  if (!lack.empty()) {
    Row* ways = rows->add(row(GAP_TIGHT));
    ways->add(button(I18n::fmt("Buy the missing for %d ◆"_t, {ItemRules::lack_diamonds(lack)}),
                     GOLDEN, {0, CONTROL_H}, 24))
        ->expand_x()
        ->on_press(lack, [](const auto& lack) { game().act("buy_lack", {{"lack", lack}}); });
    const Item* owned = in_backpack(core, [&lack](const ItemUse& use) {
      return use.kind == ItemUse::Kind::RES && lack.has(use.target);
    });
    if (owned) {
      ways->add(button("Backpack"_t, GREEN, {0, CONTROL_H}, 24))
          ->on_press(owned->id, [this](const auto& id) { to_backpack(id); });
    }
  }
  // Right above the buttons that it blocks, in view wherever the page is scrolled to.
  if (!reason.empty()) {
    body_->foot()->add(remark(reason));
  } else if (!queue_free) {
    const auto is_builder = [](const ItemUse& use) { return use.kind == ItemUse::Kind::BUILDER; };
    const bool has_both = BaseRules::queue_limit(core) > 1;
    const Item* second = has_both ? nullptr : in_backpack(core, is_builder);
    body_->foot()->add(
        remark(has_both ? "All builders are busy"_t
               : second ? "All builders are busy. A second one waits in your backpack."_t
                        : "All builders are busy. A second builder comes with VIP 2 or the "
                          "\"Second builder\" item."_t));
    if (second && lack.empty()) {
      body_->decide("Backpack"_t, GREEN)->on_press(second->id, [this](const auto& id) {
        to_backpack(id);
      });
    }
  }

  // The instant build also pays for what is missing, so a shortfall does not stop it.
  const bool allowed = reason.empty();
  const int64_t diamonds = BaseRules::instant_price(core, slot_);
  body_->decide(I18n::fmt("Instant · %d ◆"_t, {Chrome::grouped_number(diamonds)}), GOLDEN)
      ->disabled(!allowed)
      ->on_press(diamonds, [this](int64_t) { start(start_build("build_instant")); });
  body_->decide(level_ == 0 ? "Build"_t : "Upgrade"_t, LIGHT)
      ->disabled(!allowed || !lack.empty() || !queue_free)
      ->on_press([this] { start(start_build("build")); });
}

void BuildingPage::to_backpack(std::string_view item) {
  InventoryPage::open_from(*this, item, {{"slot", slot_}});
}

Task<> BuildingPage::start_build(CommandName command) {
  if (co_await game().request(command, {{"slot", slot_}})) close_requested();
}

// ── A running build ─────────────────────────────────────────────────────────────────────────────

void BuildingPage::show_build(const View<Job>& job) {
  const GameCore& core = game().core;
  const std::string timer = ItemRules::build_timer(slot_);
  const auto left = [this] {
    return BaseRules::remaining(game().core, BaseRules::build_of(game().core, slot_));
  };
  Column* rows =
      section(body_->column(), I18n::fmt("Building: Lv. %d"_t, {job.whole("to", level_ + 1)}));
  rows->add<TimerBar>(job.num("total"), left);

  if (left() <= BaseRules::free_seconds(core)) {
    body_->decide("Free"_t, GREEN)->on_press([this] {
      game().act("build_free", {{"slot", slot_}});
    });
  } else {
    body_->decide("Speed up"_t, GREEN)->on_press(timer, [this](const auto& timer) {
      SpeedupPage::open_from(*this, timer, {{"slot", slot_}});
    });
  }
  if (AllianceRules::can_request(core, timer)) {
    body_->decide("Alliance help"_t, GREEN)->on_press(timer, [](const auto& timer) {
      game().act("alliance_help_request", {{"timer", timer}});
    });
  } else if (AllianceRules::requested(core, timer)) {
    body_->decided("Allies are helping"_t);
  }
}

}  // namespace kelbrin
