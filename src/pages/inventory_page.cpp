#include "pages/inventory_page.h"

#include <algorithm>

#include "game/catalogue/features.h"
#include "game/catalogue/items.h"
#include "game/i18n.h"
#include "game/rules/bonus.h"
#include "game/rules/item_rules.h"
#include "game/time_text.h"
#include "kit/lists.h"
#include "kit/page_parts.h"
#include "kit/selectors.h"
#include "kit/tiles.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;
using Chrome::grouped_number;

namespace {

constexpr MessageId NOT_OPEN = "This part of the game is not open yet."_t;

// Of one category, the lowest grade first.
std::vector<TileRow> owned(const GameCore& core, std::string_view category) {
  std::vector<std::string> ids = core.map("items").keys();
  std::erase_if(ids, [&](const std::string& id) {
    return core.item_count(id) <= 0 || Items::cat_of(id) != category;
  });
  std::ranges::sort(ids, {},
                    [](const std::string& id) { return std::pair(Items::grade_of(id), id); });
  std::vector<TileRow> rows;
  for (const std::string& id : ids) {
    TileRow row = UiItems::tile(id);
    row.note = "×" + grouped_number(core.item_count(id));
    rows.push_back(std::move(row));
  }
  return rows;
}

// The name under which it runs; empty for all that works at once.
std::string_view boost_of(const ItemUse& use) {
  if (use.kind == ItemUse::Kind::BUILDER) return "builder";
  return use.kind == ItemUse::Kind::BOOST ? use.target : std::string_view();
}

}  // namespace

Text InventoryPage::info_text() const {
  return "Items come from quests, events, conquest and the shop. Chests open by a drop table shown "
         "in their description."_t;
}

void InventoryPage::open_from(Page& page, std::string_view item, const View<PageParams>& with) {
  page.page_requested(
      "screen.inventory",
      {{"item", item}, {"from", std::string_view(page.section_id)}, {"with", View<>(with)}});
}

void InventoryPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); })->full_width(true);
  auto* tabs = body_->head()->add<TabStrip>();
  std::vector<Option> categories;
  for (const std::string_view id : Items::CATS) {
    categories.push_back({std::string(id), Items::cat_name(id)});
  }
  tabs->set_items(std::move(categories));
  item_ = params.text("item");
  tabs->select(item_.empty() ? params.text("tab") : std::string(Items::cat_of(item_)));
  tabs->selected.connect(*body_, [this](const std::string& category) {
    item_.clear();
    body_->open(category);
  });
  body_->refresh_on(game().changed, {ChangeTopic::ITEMS, ChangeTopic::ALL});
  body_->open(tabs->current());
}

void InventoryPage::fill() {
  constexpr int COLUMNS = 4;
  std::vector<TileRow> rows = owned(game().core, body_->view());
  if (rows.empty()) {
    body_->column()->add(empty("Nothing here yet."_t));
    return;
  }
  if (std::ranges::find(rows, item_, &TileRow::id) == rows.end()) item_ = rows.front().id;
  show_item();
  auto* grid = body_->column()->add<CardGrid>(COLUMNS);
  grid->set_items(rows);
  grid->select(item_);
  grid->picked.connect(*grid, [this](const std::string& id) {
    item_ = id;
    body_->refresh();
  });
}

void InventoryPage::show_item() {
  const int64_t have = game().core.item_count(item_);
  const ItemUse use = Items::use_of(item_);
  auto picture = std::make_unique<TileIcon>(UiItems::tile(item_), 120);
  Column* about = head_card(body_->side(), {.title = Items::name_of(item_),
                                            .about = Items::about(item_),
                                            .picture = std::move(picture)});
  about->add(pair("Owned"_t, grouped_number(have)));
  if (use.kind == ItemUse::Kind::CHEST) {
    for (const auto& [bundle, chance] : Items::chest_odds(use.target)) {
      about->add(
          pair(UiItems::bundle_text(bundle), std::to_string(to_nearest(chance)) + "%", TEXT, 20));
    }
  }
  if (use.kind == ItemUse::Kind::SPEED) {
    const Text how =
        "Speedups are used on a timer: tap \"Speed up\" on a build, training or research."_t;
    about->add(label(ItemRules::is_of_use(game().core, item_) ? how : NOT_OPEN, 20, DIM, true));
  }
  offer_use(have);
}

void InventoryPage::offer_use(int64_t have) {
  using Kind = ItemUse::Kind;
  const auto lead = [this](Text text, PageName screen, const View<PageParams>& with = {}) {
    if (!Features::screen(screen)) {
      body_->foot()->add(remark(NOT_OPEN, DIM));
      return;
    }
    body_->decide(std::move(text), LIGHT)
        ->on_press(screen, with,
                   [this](const auto& screen, const auto& with) { page_requested(screen, with); });
  };
  switch (Items::use_of(item_).kind) {
    case Kind::NONE:
    case Kind::SPEED:
      return;
    case Kind::XP:
    case Kind::SHARDS:
      return lead("To heroes"_t, "screen.heroes", {{"tab", "roster"}});
    case Kind::RECRUIT:
      return lead("To recruiting"_t, "screen.heroes", {{"tab", "recruit"}});
    case Kind::RENAME:
      return lead("Change name"_t, "screen.profile");
    case Kind::BUILDER:
      if (ItemRules::is_of_use(game().core, item_)) break;
      body_->foot()->add(remark("Your VIP level brings the second builder already."_t, DIM));
      return;
    default:
      break;
  }
  body_->foot()->add(remark("Use"_t, DIM));
  std::vector<int64_t> counts{1};
  if (have >= 10) counts.push_back(10);
  if (have > 1 && have != 10) counts.push_back(have);
  for (const int64_t count : counts) {
    const bool all = count == have && have > 1;
    body_
        ->decide(all ? I18n::fmt("All (%d)"_t, {count}) : "×" + grouped_number(count),
                 count == 1 ? LIGHT : DARK)
        ->on_press(item_, count,
                   [this](const auto& item, int64_t count) { start(use(item, count)); });
  }
}

// The header with the resources lies below the page, and boosts show nowhere.
Task<> InventoryPage::use(std::string item, int64_t count) {
  const CommandResult result =
      co_await game().request("use_item", {{"item", item}, {"count", count}});
  if (!result) co_return;
  const double runs = Bonus::boost_left(game().core, boost_of(Items::use_of(item)));
  if (const View<> got = result["got"].dict(); !got.empty()) {
    game().notice(I18n::fmt("Received: %s"_t, {UiItems::bundle_text(got)}));
  } else if (runs > 0) {
    game().notice(Items::name_of(item) + " · " + I18n::fmt("%s left"_t, {duration_text(runs)}));
  }
}

}  // namespace kelbrin
