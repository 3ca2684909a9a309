#include "shell/resource_panel.h"

#include <algorithm>

#include "core/message_id.h"
#include "engine/scroll_area.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/rules/base_rules.h"
#include "game/rules/war_rules.h"
#include "kit/popups.h"
#include "kit/refresh.h"
#include "kit/ui_kit.h"
#include "kit/window_header.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

using namespace UiKit;
using Chrome::grouped_number;

constexpr MessageId ABOUT[] = {
    "Smelted by ore plants from ore hauled by ore trucks. Used for building, training troops and research."_t,
    "Rolled by steel mills. Needed for armor, tanks and large buildings."_t,
    "Pumped by oil rigs over an oil patch. Fuel for vehicles and artillery."_t,
    "A rare resource: from quest and event rewards and the shop. Speeds up building, recruits heroes."_t,
};

BoxRef row_box(bool picked) {
  const Color ground =
      picked ? Chrome::CARD_TOP.with_opacity(0.95f) : Chrome::PANEL.with_opacity(0.9f);
  const Color edge = picked ? Chrome::GOLD : Chrome::LINE_DIM.with_opacity(0.8f);
  return std::make_shared<FlatBox>(
      BoxLook{
          .fill = ground, .border_color = edge, .border = {2, 2, 2, 2}, .radius = {12, 12, 12, 12}},
      Edges{14, 10, 14, 12});
}

bool is_mined(std::string_view resource) {
  return std::ranges::find(Res::MINED, resource) != Res::MINED.end();
}

double waiting_in_buildings(const GameCore& core, std::string_view resource) {
  double sum = 0;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    if (Buildings::produces(slot.type) == resource) sum += BaseRules::pending(core, slot.id);
  }
  return sum;
}

}  // namespace

ResourcePanel::ResourcePanel() {
  fill()->visible(false);
  refresh_ = add<Refresh>([this] { refill(); });
  auto* shade = add<ColorRect>(Chrome::PAGE.with_opacity(0.62f))->fill();
  card_ = shade->add<Panel>()->name("Card")->look("ModalPanel")->pointer(Pointer::STOP);
  Column* column = card_->add<Column>()->gap(GAP);
  WindowHeader* header = column->add<WindowHeader>("Resources"_t, Edges{PAD, PAD, PAD, 0});
  header->close_button()->name("Close")->on_press([this] { close(); });
  scroll_ = column->add<ScrollArea>();
  rows_ = scroll_->add<Grid>(1)->name("Rows")->gaps(GAP_TIGHT, GAP_TIGHT);

  Row* buttons = column->add(row(GAP_TIGHT));
  buttons->add(button("Items"_t, DARK))
      ->name("Items")
      ->visible(Features::screen("screen.inventory"))
      ->expand_x()
      ->on_press([this] {
        close();
        page_requested("screen.inventory", {{"tab", "res"}});
      });
  collect_ = buttons->add(button({}, GOLDEN))->name("Collect")->expand_x(2)->on_press([this] {
    game().act("collect_all");
    refill();
  });
}

void ResourcePanel::on_ready() {
  UiBack::add(this, [this] { close(); });
  UiCover::add(this);
  TapOutside::attach(card_, [this] { close(); });
  tree()->view_resized.connect(this, &ResourcePanel::fit);
  // The buildings go on meanwhile.
  every(1, [this] {
    if (visible()) refresh_->ask();
  });
  game().changed.connect(*this, [this](const std::string& topic) {
    const bool ours =
        topic == ChangeTopic::RES || topic == ChangeTopic::SLOTS || topic == ChangeTopic::ALL;
    if (ours && visible()) refresh_->ask();
  });
}

void ResourcePanel::open(std::string_view focus) {
  focus_ = focus;
  visible(true);
  refill();
  scroll_->scroll_to({});
}

// Two columns where a wide view has room for them; what then is still too high scrolls.
void ResourcePanel::fit() {
  if (!visible()) return;
  constexpr double VIEW_MARGIN = 24, TWO_COLUMNS = 800;
  const Vec2 view = tree()->view_size();
  const bool wide = view.x > view.y;
  const double width = wide ? std::min(view.x - 2 * VIEW_MARGIN, 1180.0) : 672;
  rows_->columns(2);
  if (std::max(rows_->least_width(), TWO_COLUMNS) > width - 2 * PAD) rows_->columns(1);
  scroll_->least({0, 0});
  const double room = view.y - 2 * VIEW_MARGIN - card_->least_height(width);
  scroll_->least({0, std::min(rows_->least_height(width - 2 * PAD), room)});
  card_->pin(CENTRE, {width, 0});
}

void ResourcePanel::refill() {
  rows_->clear();
  double mined = 0;
  for (std::string_view resource : Res::ALL) {
    const double waiting = waiting_in_buildings(game().core, resource);
    if (is_mined(resource)) mined += waiting;
    add_row(resource, waiting);
  }
  collect_->disabled(mined < 1)->text(mined < 1 ? "All collected"_t : "Collect from base"_t);
  fit();
}

void ResourcePanel::add_row(std::string_view resource, double waiting) {
  const GameCore& core = game().core;
  Panel* panel = rows_->add<Panel>()->own("panel", row_box(resource == focus_))->expand_x();
  Row* line = panel->add(row(14));
  line->add(icon(Texture::load(Res::icon(resource)), 64))->fit_y(Fit::BEGIN);
  Column* column = line->add<Column>()->gap(3)->expand_x();

  Row* title = column->add(row(8));
  title->add(label(Res::name_of(resource), 24, GOLD))->expand_x();
  title->add(label(grouped_number(to_whole(core.res(resource))), 26))->font(Font::bold());
  if (is_mined(resource)) {
    const auto income = int64_t(BaseRules::income_per_hour(core, resource));
    column->add(income > 0 ? pair("Income per hour"_t, "+" + grouped_number(income), OK, 20)
                           : pair("Income per hour"_t, "no buildings"_t, DIM, 20));
    column->add(pair("Waiting in buildings"_t, grouped_number(to_whole(waiting)), TEXT, 20));
    if (!WarRules::peaceful(core)) {
      const int64_t depot = BaseRules::level(core, "depot");
      const Text kept = "Warehouse protects from raids"_t;
      column->add(depot > 0
                      ? pair(kept, grouped_number(Buildings::protected_amount(depot)), TEXT, 20)
                      : pair(kept, "warehouse not built"_t, DIM, 20));
    }
  }
  column->add(
      label(ABOUT[std::ranges::find(Res::ALL, resource) - Res::ALL.begin()], 19, DIM, true));
}

}  // namespace kelbrin
