#include "base/action_bar.h"

#include <algorithm>

#include "base/building_view.h"
#include "core/message_id.h"
#include "engine/animation.h"
#include "engine/tree.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/rules/base_rules.h"
#include "game/rules/quest_rules.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {

struct Action {
  ActionName id;
  MessageId caption;
  std::string_view icon;
};
constexpr Action ACTIONS[] = {
    {"info", "Info"_t, "ui/icons/info.svg"},
    {"upgrade", "Upgrade"_t, "ui/hud_icons_tasks/construction.png"},
    {"build", "Build"_t, "ui/hud_icons_tasks/construction.png"},
    {"speed", "Speed up"_t, "ui/icons/bolt.svg"},
    {"train", "Train"_t, "ui/hud_icons_mono/tab_troops.png"},
    {"research", "Tech"_t, "ui/hud_icons_tasks/research.png"},
    {"recruit", "action.Recruit"_t, "ui/hud_icons_mono/tab_heroes.png"},
    {"heal", "Heal"_t, "ui/icons/plus.svg"},
    {"alliance", "Alliance"_t, "ui/hud_icons_mono/tab_alliance.png"},
    {"march", "March"_t, "ui/hud_icons_mono/field_world.png"},
    {"collect", "Collect"_t, "ui/icons/coin.svg"},
    {"quests", "Quests"_t, "ui/hud_icons_mono/quests.png"},
};
static_assert(std::ranges::equal(ACTIONS, BUILDING_ACTIONS, {}, &Action::id));

constexpr double ROW_Y = 44;
constexpr double ITEM_WIDTH = 84, SIDE = 70, MAIN_SIDE = 80;
constexpr Color SHADE = Chrome::PAGE;

// A tap on the words means the button.
class Caption : public Label {
 public:
  Caption(Text text, Button& button) : Label(std::move(text), 18, UiKit::TEXT), button_(button) {
    pointer(Pointer::STOP)->input.connect(button_, [this](InputEvent& event) {
      if (event.left_released() && !event.cancelled && covers(event.at)) button_.pressed();
    });
  }
  PressMark press_mark() const override { return button_.press_mark(); }

 private:
  Button& button_;
};

// Does the main quest count this action?
bool asked_for(const GameCore& core, ActionName action) {
  const std::optional<Quest> quest = QuestRules::current(core);
  return quest && action == quest->goal.target && !QuestRules::main_done(core);
}

}  // namespace

BaseActionBar::BaseActionBar() {
  name("ActionBar");
  raised_ = add<Element>();
  row_ = raised_->add<Row>()->name("Row")->gap(2)->place({0, ROW_Y, 0, 0})->growth({0.5, 0});
  row_->pointer(Pointer::IGNORE);
  visible(false);
}

std::vector<ActionName> BaseActionBar::actions(const GameCore& core, std::string_view slot_id) {
  const int64_t level = BaseRules::level(core, slot_id);
  const BuildingType* type = Buildings::def(Buildings::type_of(slot_id));
  std::vector<ActionName> ids = {"info"};
  if (!BaseRules::build_of(core, slot_id).empty()) {
    ids.push_back("speed");
  } else if (level <= 0) {
    ids.push_back("build");
  } else if (level < Buildings::MAX_LEVEL) {
    ids.push_back("upgrade");
  }
  if (level <= 0 || !type) return ids;
  if (!type->action.empty() && (type->page.empty() || Features::screen(type->page)))
    ids.push_back(type->action);
  if (!type->produces.empty() && BaseRules::pending(core, slot_id) >= 1) {
    ids.push_back("collect");
  }
  return ids;
}

void BaseActionBar::fill(std::vector<ActionName> ids) {
  row_->clear();
  move_row(-row_->offsets().left);
  for (const ActionName id : ids) add_item(id);
  shown_ = std::move(ids);
}

void BaseActionBar::add_item(ActionName id) {
  const Action& known = ACTIONS[id.index()];
  const bool main = row_->child_count() == 1;
  const double side = main ? MAIN_SIDE : SIDE;
  auto* item = row_->add<Column>()->gap(2)->align(Fit::END)->least({ITEM_WIDTH, 0});
  item->pointer(Pointer::IGNORE);
  auto* button = item->add<Button>()->look(main ? "FieldMainButton" : "FieldButton");
  button->icon(Texture::load(known.icon))->icon_fits()->icon_side(Button::Icon::MIDDLE);
  button->least({side, side})->fit_x(Fit::CENTRE)->pivot({side / 2, side / 2});
  button->on_press(id, [this](const auto& id) { action(slot_id_, id); });
  auto* caption = item->add<Caption>(known.caption, *button);
  caption->font(Font::bold())->outline(3, SHADE)->align(TextAlign::CENTRE);
}

void BaseActionBar::move_row(double by) {
  Edges place = row_->offsets();
  place.left += float(by);
  place.right += float(by);
  row_->offsets(place);
}

// A button under the player's finger stays until it is released, and none moves aside when there is
// something to collect at last.
void BaseActionBar::refresh(const GameCore& core) {
  if (!visible() || tree()->input().pointer_down()) return;
  std::vector<ActionName> ids = actions(core, slot_id_);
  const auto lasting = [](std::vector<ActionName> all) {
    std::erase(all, ActionName("collect"));
    return all;
  };
  const bool others = lasting(ids) != lasting(shown_);
  if (!others && ids.size() <= shown_.size()) return;
  tree()->input().surprise();
  if (others) return fill(std::move(ids));
  const double before = row_->least_width();
  add_item(ids.back());
  move_row((row_->least_width() - before) / 2);
  shown_ = std::move(ids);
  if (asked_for(core, shown_.back())) pulse(shown_.size() - 1);
}

void BaseActionBar::show_for(const BuildingView& view, const GameCore& core) {
  slot_id_ = view.slot_id();
  fill(actions(core, slot_id_));
  position(view.on_field(view.rect().real().end()));
  visible(true);
  animate(row_)
      .to(opacity_of(row_), 1, 0.18, Curve::BACK_OUT)
      .from(0)
      .to(top_of(row_), ROW_Y, 0.26, Curve::BACK_OUT)
      .from(ROW_Y + 20)
      .to(bottom_of(row_), ROW_Y, 0.26, Curve::BACK_OUT)
      .from(ROW_Y + 20);
}

void BaseActionBar::hide_bar() {
  visible(false);
  slot_id_.clear();
}

void BaseActionBar::zoom(double zoom) {
  scale(1 / std::max(zoom, 0.05));
}

void BaseActionBar::point_out(const GameCore& core) {
  if (shown_.size() < 2) return;
  if (asked_for(core, shown_.back())) return pulse(shown_.size() - 1);
  // Where there is nothing to collect yet, that button comes later.
  if (!asked_for(core, "collect")) pulse(1);
}

void BaseActionBar::pulse(size_t item) {
  Element* button = row_->children()[item]->children()[0];
  animate(button)
      .to(scale_of(button), 1.18, 0.28, Curve::SINE_IN_OUT)
      .next()
      .to(scale_of(button), 1, 0.28, Curve::SINE_IN_OUT)
      .times(6);
}

Rect BaseActionBar::room() const {
  if (!visible()) return {};
  const Vec2 size = row_->least_size();
  return {row_->offsets().left - size.x / 2, raised_->position().y + ROW_Y, size.x, size.y};
}

}  // namespace kelbrin
