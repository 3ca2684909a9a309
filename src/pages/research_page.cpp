#include "pages/research_page.h"

#include "engine/tree.h"
#include "game/catalogue/research.h"
#include "game/i18n.h"
#include "game/rules/base_rules.h"
#include "game/rules/item_rules.h"
#include "game/rules/research_rules.h"
#include "kit/lists.h"
#include "kit/page_parts.h"
#include "kit/selectors.h"
#include "kit/timer_bar.h"
#include "kit/view_shape.h"
#include "pages/speedup_page.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr std::string_view LAB = "lab";
constexpr int COLUMNS = 3, CARD_H = 150, LOW_CARD_H = 132;
constexpr Color DONE{0.12f, 0.3f, 0.2f}, OPEN{0.1f, 0.2f, 0.32f}, LOCKED{0.12f, 0.13f, 0.15f};

TileRow node_card(const ResearchNode& node) {
  const GameCore& core = game().core;
  const int64_t level = ResearchRules::level(core, node.id);
  const bool open = ResearchRules::row_open(core, node.branch, node.row);
  return {.id = std::string(node.id),
          .title = node.name,
          .letters = Research::value_text(node.id, std::max<int64_t>(level, 1)),
          .tint = level >= node.max ? DONE
                  : open            ? OPEN
                                    : LOCKED,
          .note = open ? Text(std::to_string(level) + "/" + std::to_string(node.max))
                       : Text("locked"_t)};
}

// Where a branch begins: the last node of its first row.
std::string first_choice(std::string_view branch) {
  std::string_view found;
  for (const ResearchNode& node : Research::in_branch(branch)) {
    if (node.row == 0) found = node.id;
  }
  return std::string(found);
}

}  // namespace

Text ResearchPage::info_text() const {
  return "A row unlocks with the Research Center level (1, 5, 9, 13, 17) and once a node in the "
         "row "
         "above reaches level 3. One research runs at a time."_t;
}

void ResearchPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  body_->side_share(0.55);  // the tree
  body_->refresh_on(game().changed, {ChangeTopic::RESEARCH, ChangeTopic::RES, ChangeTopic::SLOTS,
                                     ChangeTopic::ALL});
  std::vector<Option> branches;
  for (std::string_view branch : Research::BRANCHES) {
    branches.push_back({std::string(branch), Research::branch_name(branch)});
  }
  TabStrip* tabs = body_->head()->add<TabStrip>();
  tabs->set_items(std::move(branches));
  const ResearchNode* wanted = Research::node(params.view("node"));
  if (wanted) tabs->select(std::string(wanted->branch));
  node_ = wanted ? std::string(wanted->id) : first_choice(tabs->current());
  tabs->selected.connect(*this, [this](const std::string& branch) {
    node_ = first_choice(branch);
    body_->open(branch);
  });
  body_->open(tabs->current());
}

void ResearchPage::fill() {
  show_tree();
  if (BaseRules::level(game().core, LAB) <= 0) {
    body_->column()->add(remark("Research Center not built (unlocks at HQ 5)."_t));
    body_->decide("Go there"_t, GREEN)->on_press([this] { goto_requested(std::string(LAB)); });
    return;
  }
  show_job();
  if (const ResearchNode* node = Research::node(node_)) show_node(*node);
}

void ResearchPage::show_tree() {
  std::vector<TileRow> cards(Research::LAB_ROW.size() * COLUMNS, TileRow{.spacer = true});
  for (const ResearchNode& node : Research::in_branch(body_->view())) {
    cards.at(static_cast<size_t>(node.row * COLUMNS + node.col)) = node_card(node);
  }
  CardGrid* grid = body_->side()->add<CardGrid>(COLUMNS)->card_height(
      is_low(tree()->view_size()) ? LOW_CARD_H : CARD_H);
  grid->all_columns(true);
  grid->set_items(cards);
  grid->select(node_);
  grid->picked.connect(*this, [this](const std::string& node) {
    node_ = node;
    body_->refresh();
  });
}

void ResearchPage::show_job() {
  const View<Job> job = ResearchRules::active(game().core);
  if (job.empty()) return;
  const ResearchNode* node = Research::node(job.view("node"));
  const std::string name = node ? tr(node->name) : job.text("node");
  const auto state = [] { return ItemRules::timer_state(game().core, ItemRules::RESEARCH_TIMER); };
  Column* rows = card(body_->column(), GAP_TIGHT);
  rows->add(label(I18n::fmt("In progress: %s → Lv. %d"_t, {name, job.whole("to")}), 22, TEXT, true))
      ->font(Font::bold());
  rows->add<TimerBar>(state().total, [state] { return state().left; });
  body_->decide("Speed up"_t, GREEN)->on_press([this] {
    SpeedupPage::open_from(*this, ItemRules::RESEARCH_TIMER, {{"node", node_}});
  });
}

void ResearchPage::show_node(const ResearchNode& node) {
  const int64_t level = ResearchRules::level(game().core, node.id);
  Column* rows = section(body_->column(), node.name);
  rows->add(pair("Level"_t, std::to_string(level) + " / " + std::to_string(node.max), TEXT));
  const std::string bonus = level > 0 ? Research::value_text(node.id, level) : "—";
  if (level >= node.max) {
    rows->add(pair("Bonus"_t, bonus, TEXT));
    rows->add(remark("Fully researched."_t, OK));
    return;
  }
  rows->add(pair("Bonus"_t, bonus + " → " + Research::value_text(node.id, level + 1), TEXT));
  show_next_level(rows, node);
}

// Price and time stay in view with the button: beside the tree right above it, below the tree in
// the foot.
void ResearchPage::show_next_level(Column* rows, const ResearchNode& node) {
  constexpr double BUTTON_W = 220;
  const GameCore& core = game().core;
  const int64_t next = ResearchRules::level(core, node.id) + 1;
  const ResourceCost price = Research::cost(node.id, next);
  const std::string reason = ResearchRules::block_reason(core, node.id);
  if (!reason.empty()) body_->foot()->add(remark(reason));
  Row* line = body_->has_columns() ? nullptr : body_->foot()->add(row());
  Column* numbers = line ? line->add<Column>()->gap(4)->expand_x() : rows;
  numbers->add(cost(core, price));
  numbers->add(pair("Time"_t, duration_text(ResearchRules::seconds(core, node.id, next)), TEXT));
  const bool shares_line = line && is_low(tree()->view_size());
  Button* start = shares_line ? line->add(button("action.Research"_t, LIGHT, {BUTTON_W, 0}))
                              : body_->decide("action.Research"_t, LIGHT);
  start->disabled(!reason.empty() || !core.can_pay(price))->on_press(node.id, [](const auto& id) {
    game().act("research", {{"node", id}});
  });
}

}  // namespace kelbrin
