#include "shell/quest_panel.h"

#include <algorithm>

#include "core/format.h"
#include "game/catalogue/features.h"
#include "game/catalogue/quests.h"
#include "game/catalogue/resources.h"
#include "game/i18n.h"
#include "game/rules/quest_rules.h"
#include "kit/png_tex.h"
#include "kit/popups.h"
#include "kit/refresh.h"
#include "kit/ui_items.h"
#include "kit/ui_kit.h"
#include "kit/window_header.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

using namespace UiKit;

constexpr double SECTION_GAP = 24, SECTION_LEAD = 14, CAPTION_INDENT = 10;
constexpr double REWARD_PX = 76, TAB_ON_PX = 70, TAB_OFF_PX = 60;
constexpr size_t MOST_REWARDS = 4;

std::unique_ptr<Plate> reward_tile(const TileRow& row, const std::string& amount) {
  auto tile = std::make_unique<Plate>();
  tile->look("QuestTile")->least({REWARD_PX, REWARD_PX})->pointer(Pointer::IGNORE);
  const TextureRef picture = row.icon.empty() ? nullptr : PngTex::load_png(row.icon);
  if (picture) {
    tile->add<Picture>(picture)->fill({4, 2, 4, 14});
  } else {
    tile->add(label(row.letters.empty() ? "◆" : row.letters, 20, GOLD))
        ->align(TextAlign::CENTRE)
        ->fill({4, 2, 4, 14});
  }
  constexpr float BAND = 26;
  tile->add(label(amount, 22))
      ->ellipsis()
      ->shrinks()
      ->outline(5, Chrome::PAGE)
      ->align(TextAlign::CENTRE)
      ->anchors({0, 1, 1, 1})
      ->offsets({0, -BAND, 0, 0});
  return tile;
}

}  // namespace

QuestPanel::QuestPanel() {
  fill()->visible(false)->pointer(Pointer::IGNORE);
  shade_ = add<ColorRect>(Chrome::PAGE.with_opacity(0.62f))->fill()->pointer(Pointer::STOP);
  card_ = add<Panel>()->name("QuestPanel")->look("HudWindow")->pointer(Pointer::STOP);
  const Edges padding = {14, 0, 14, 18};
  Column* column = card_->add<Column>()->gap(SECTION_LEAD);
  WindowHeader* header = column->add<WindowHeader>("Missions"_t, padding);
  header->close_button()->name("CloseQuests")->on_press([this] { close(); });

  tabs_ = column->add(row(GAP_TIGHT))->visible(Features::on("daily"));
  const MessageId captions[] = {"Main"_t, "Daily"_t};
  for (size_t i = 0; i < 2; ++i) {
    tab_buttons_[i] = tabs_->add<Button>(Text(captions[i]))->expand_x()->fit_y(Fit::END);
    tab_buttons_[i]->on_press(i, [this](const auto& i) { show_daily(i == 1); });
  }
  scroll_ = column->add<ScrollArea>();
  list_ = scroll_->add<Column>()->gap(0);
  refresh_ = add<Refresh>([this] { refill(); });
  show_daily(false);
}

void QuestPanel::on_ready() {
  UiBack::add(this, [this] { close(); });
  UiCover::add(shade_);
  TapOutside::attach(card_, [this] { close(); });
  tree()->view_resized.connect(this, &QuestPanel::fit);
}

void QuestPanel::set_rows(std::vector<QuestBoardRow> main, std::vector<QuestBoardRow> side) {
  main_ = std::move(main);
  side_ = std::move(side);
  if (visible()) refresh_->ask();
}

// ── Opening and closing ─────────────────────────────────────────────────────────────────────────

void QuestPanel::open() {
  slide_.stop();
  shade_fade_.stop();
  visible(true);
  reachable(true);
  refill();
  const Edges rest = card_->offsets();
  shade_fade_ =
      animate(this).to(opacity_of(shade_), 1, Chrome::SLIDE_SEC, Curve::CUBIC_OUT).from(0);
  slide_ = Chrome::slide_fade_in(this, card_, rest.top, rest.bottom, true);
  opened();
}

void QuestPanel::close() {
  if (!visible() || !reachable()) return;
  slide_.stop();
  shade_fade_.stop();
  fit();
  const Edges rest = card_->offsets();
  shade_fade_ = animate(this).to(opacity_of(shade_), 0, Chrome::SLIDE_SEC, Curve::CUBIC_IN);
  slide_ =
      Chrome::slide_fade_out(this, card_, rest.top, rest.bottom, true, [this] { close_now(); });
}

void QuestPanel::close_now() {
  slide_.stop();
  shade_fade_.stop();
  visible(false);
}

// As high as the list; what is too high for the view scrolls.
void QuestPanel::fit() {
  if (!visible() || !reachable()) return;
  slide_.stop();  // it leads to where the card stood before
  card_->opacity(1);
  constexpr double WIDTH = 672, VIEW_MARGIN = 24;
  const Vec2 view = tree()->view_size();
  scroll_->least({0, 0});
  const double room = view.y - 2 * VIEW_MARGIN - card_->least_height(WIDTH);
  const double inner = WIDTH - card_->look_box("panel")->margin_size().x;
  scroll_->least({0, std::min(list_->least_height(inner), room)});
  card_->pin(CENTRE, {WIDTH, card_->least_height(WIDTH)});
}

// ── The list ────────────────────────────────────────────────────────────────────────────────────

void QuestPanel::show_daily(bool on) {
  daily_ = on;
  for (size_t i = 0; i < 2; ++i) {
    const bool chosen = daily_ == (i == 1);
    tab_buttons_[i]->look(chosen ? "QuestTabOn" : "QuestTabOff");
    tab_buttons_[i]->least({0, chosen ? TAB_ON_PX : TAB_OFF_PX});
  }
  if (visible()) refresh_->ask();
}

void QuestPanel::refill() {
  list_->clear();
  if (daily_) {
    const GameCore& core = game().core;
    add_heading(I18n::fmt("Activity: %d points"_t, {QuestRules::daily_points(core)}));
    add_chests();
    add_heading("Daily missions"_t);
    add_rows(QuestBoard::daily(core), "None yet"_t);
  } else {
    add_heading("Main missions"_t);
    add_rows(main_, "No main mission"_t);
    add_heading("Side missions"_t);
    add_rows(side_, "None yet"_t);
  }
  fit();
}

void QuestPanel::add_heading(Text title) {
  constexpr double HEIGHT = 52;
  if (list_->child_count() > 0) list_->add<Spacer>(Vec2{0, SECTION_GAP});
  Plate* bar = list_->add<Plate>()->look("QuestHeading")->least({0, HEIGHT});
  bar->pointer(Pointer::IGNORE);
  bar->add(label(std::move(title), 24))->font(Font::bold())->align(TextAlign::CENTRE)->fill();
  list_->add<Spacer>(Vec2{0, SECTION_LEAD});
}

void QuestPanel::add_rows(const std::vector<QuestBoardRow>& rows, Text if_none) {
  if (rows.empty()) {
    list_->add<Margins>(Edges{CAPTION_INDENT, 0, 0, 0})->add(label(std::move(if_none), 22, DIM));
  }
  for (const QuestBoardRow& row : rows) add_row(row);
}

void QuestPanel::add_row(const QuestBoardRow& quest) {
  constexpr double HEIGHT = 142, PLAIN_HEIGHT = 96;  // with rewards, without
  Panel* panel = list_->add<Panel>()->look(quest.done ? "QuestRowDone" : "QuestRow");
  panel->pointer(Pointer::PASS);
  Row* line = panel->add(row(14));
  Column* column = line->add<Column>()->gap(8)->align(Fit::CENTRE)->expand_x();
  column->add(label(kelbrin::fill("%s (%s)", {quest.title, quest.progress}), 22, TEXT, true))
      ->font(Font::bold());
  const std::vector<TileRow> rewards = UiItems::bundle(quest.rewards);
  Row* tiles = column->add(row(6));
  for (size_t i = 0; i < std::min(rewards.size(), MOST_REWARDS); ++i) {
    const int64_t amount = quest.rewards.whole(rewards[i].id);
    if (amount > 0) tiles->add(reward_tile(rewards[i], Res::short_text(double(amount))));
  }
  const bool rewarded = tiles->child_count() > 0;
  tiles->visible(rewarded);
  panel->least({0, rewarded ? HEIGHT : PLAIN_HEIGHT});

  const bool can_act = quest.done || quest.go;
  const Text caption = quest.done ? Text("Claim"_t) : quest.go ? Text("Go"_t) : Text("—");
  line->add(button(caption, quest.done ? GOLDEN : DARK, {160, 64}, 24))
      ->name(quest.id)
      ->fit_y(Fit::CENTRE)
      ->disabled(!can_act)
      ->on_press(quest.id, [this](const auto& id) { activated(id); });
}

void QuestPanel::add_chests() {
  const GameCore& core = game().core;
  const int64_t points = QuestRules::daily_points(core);
  const Views<> opened = QuestRules::daily(core).list("chests");
  Row* chests = list_->add(row(8))->align(Fit::CENTRE);
  for (size_t i = 0; i < Quests::DAILY_CHESTS.size(); ++i) {
    const int64_t needed = Quests::DAILY_CHESTS[i].points;
    const bool taken = opened.contains(int64_t(i)), ready = !taken && points >= needed;
    chests->add(button(taken ? "✓" : std::to_string(needed), ready ? GOLDEN : DARK, {112, 72}))
        ->disabled(!ready)
        ->on_press(i, [this](const auto& i) {
          game().act("daily_chest", {{"index", int64_t(i)}});
          refresh_->ask();
        });
  }
}

}  // namespace kelbrin
