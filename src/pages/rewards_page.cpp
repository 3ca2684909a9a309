#include "pages/rewards_page.h"

#include <algorithm>

#include "content/events.h"
#include "game/catalogue/quests.h"
#include "game/catalogue/shop.h"
#include "game/command_names.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/event_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/quest_rules.h"
#include "game/rules/vip_rules.h"
#include "kit/countdown.h"
#include "kit/page_parts.h"
#include "kit/spread.h"
#include "kit/tiles.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;
using Chrome::grouped_number;

namespace {

// Golden while there is something to take.
Button* take(Element* place, Text text, bool ready, CommandName command,
             const View<CommandArgs>& args = {}) {
  Button* made = place->add(button(std::move(text), ready ? GOLDEN : DARK, {0, CONTROL_H}, 24));
  made->disabled(!ready)->on_press(
      command, args, [](const auto& command, const auto& args) { game().act(command, args); });
  return made;
}

// To where more can be earned.
Button* way(Element* place, Text text) {
  return place->add(button(std::move(text), DARK, {0, CONTROL_H}, 24))->expand_x();
}

}  // namespace

Text RewardsPage::info_text() const {
  return "Everything that piles up by itself is here: the login reward grows toward day seven, "
         "activity chests open with daily quest points, the VIP chest once a day, conquest "
         "trophies pile up for up to 12 hours."_t;
}

void RewardsPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); })->full_width(true);
  body_->refresh_on(game().changed,
                    {ChangeTopic::EVENTS, ChangeTopic::QUESTS, ChangeTopic::PROFILE,
                     ChangeTopic::CONQUEST, ChangeTopic::ALLIANCE, ChangeTopic::MAIL,
                     ChangeTopic::ITEMS, ChangeTopic::RES, ChangeTopic::ALL});
  body_->open();
}

void RewardsPage::fill() {
  auto* sections = body_->column()->add<Spread>();
  show_login(sections);
  show_chests(sections);
  show_vip(sections);
  show_trophies(sections);
  show_gifts(sections);
  show_mail(sections);
  lead(body_->column(), "Shop: packs, merchant, supplies"_t, "screen.store");
}

void RewardsPage::lead(Element* place, Text text, PageName screen, const View<PageParams>& with) {
  way(place, std::move(text))->on_press(screen, with, [this](const auto& screen, const auto& with) {
    page_requested(screen, with);
  });
}

// ── Every day ───────────────────────────────────────────────────────────────────────────────────

void RewardsPage::show_login(Element* place) {
  constexpr int COLUMNS = 4;
  const EventRules::LoginState login = EventRules::login_state(game().core);
  const int64_t days = std::max<int64_t>(login.days, 1);
  const int64_t taken = login.ready ? login.streak % days : login.index + 1;
  Column* rows = section(place, "Daily login"_t, login.ready);
  auto* grid = rows->add<Grid>(COLUMNS)->gaps(GAP_TIGHT, GAP_TIGHT);
  int64_t day = 0;
  for (const View<>& reward : Events::get(Events::login_id()).rewards) {
    const bool today = login.ready && day == login.index, gone = day < taken;
    Panel* cell = grid->add<Panel>()->look(today ? "DayCardToday" : "DayCard")->expand_x();
    Column* about = cell->add<Column>()->gap(6);
    about->add(label(I18n::fmt("Day %d"_t, {day + 1}), 20, today ? GOLD : TEXT))
        ->font(Font::bold())
        ->align(TextAlign::CENTRE);
    auto* items = about->add<RewardRow>(66)->set_rewards(UiItems::bundle(reward));
    items->align(Fit::CENTRE);
    if (gone) {
      constexpr float DIMMED = 0.45f;
      items->opacity(DIMMED);
      about->add(label("✓ claimed"_t, 17, OK, true))->align(TextAlign::CENTRE);
    }
    ++day;
  }
  const std::string text = login.ready
                               ? I18n::fmt("Claim day %d reward"_t, {login.index + 1})
                               : I18n::fmt("Tomorrow — day %d"_t, {(login.index + 1) % days + 1});
  take(rows, text, login.ready, "login_claim");
}

void RewardsPage::show_chests(Element* place) {
  constexpr int MOST = 100, LARGE_FROM = 3;
  const int64_t points = QuestRules::daily_points(game().core);
  const Views<> opened = QuestRules::daily(game().core).list("chests");
  const auto is_open = [&](int64_t index) {
    return std::ranges::any_of(opened, [&](const Value& one) { return one.whole(-1) == index; });
  };
  bool waits = false;
  for (int64_t i = 0; const DailyChest& chest : Quests::DAILY_CHESTS) {
    waits |= !is_open(i++) && points >= chest.points;
  }

  Column* rows = section(place, "Activity chests"_t, waits);
  rows->add(label("Daily quests give points. A chest opens at its threshold."_t, 22, DIM, true));
  rows->add(
      progress(static_cast<double>(points), MOST, I18n::fmt("Points today: %d / 100"_t, {points})));
  Row* chests = rows->add(row(GAP_TIGHT));
  for (int64_t i = 0; const DailyChest& chest : Quests::DAILY_CHESTS) {
    const bool open = is_open(i), ready = !open && points >= chest.points;
    Button* one = take(chests, open ? "✓" : std::to_string(chest.points), ready, "daily_chest",
                       {{"index", i}});
    one->icon(Texture::load(i >= LARGE_FROM ? "items/chest_rare/icon.png"
                                            : "items/chest_common/icon.png"))
        ->icon_side(Button::Icon::ABOVE)
        ->icon_fits()
        ->tooltip(UiItems::bundle_text(chest.reward.bundle()))
        ->own("icon_disabled_color", Color(1, 1, 1, open ? 0.35f : 0.85f))
        ->least({0, 120})
        ->expand_x();
    ++i;
  }
  way(rows, "To daily quests"_t)->on_press([this] { place_requested("screen.quests:daily"); });
}

void RewardsPage::show_vip(Element* place) {
  const GameCore& core = game().core;
  const int64_t level = VipRules::level(core);
  const int64_t points = VipRules::points(core), next = VipRules::next_points(core);
  const bool ready = VipRules::chest_ready(core);
  Column* rows = section(place, "VIP chest"_t, ready);
  Row* head = rows->add(row());
  head->add(icon(Texture::load("items/vip_1000/icon.png"), 84));
  Column* about = head->add<Column>()->gap(GAP_TIGHT)->align(Fit::CENTRE)->expand_x();
  about->add(label(I18n::fmt("VIP %d"_t, {level}), 26, GOLD))->font(Font::bold());
  about->add(progress(static_cast<double>(points), static_cast<double>(next),
                      level == Shop::MAX_VIP
                          ? Text("Max"_t)
                          : Text(I18n::fmt("%s / %s VIP points"_t, {points, next}))));
  if (level == 0) {
    rows->add(
        label("The VIP chest unlocks at VIP 1: VIP points come from purchases and VIP "
              "items."_t,
              22, DIM, true));
    return lead(rows, "VIP and shop"_t, "screen.store", {{"tab", "vip"}});
  }
  rows->add(label("In the chest today:"_t, 22, DIM));
  rows->add(tiles_flow(Shop::vip_chest(level)));
  Button* chest = take(rows, "Open VIP chest"_t, ready, "vip_chest");
  if (ready) return;
  keep_current(chest, [&core] {
    return I18n::fmt("Next in %s"_t, {duration_text(GameDays::day_left(core))});
  });
}

// ── By the hour ─────────────────────────────────────────────────────────────────────────────────

void RewardsPage::show_trophies(Element* place) {
  constexpr double LEAST_HOURS = 1, MOST = ConquestRules::LOOT_HOURS;
  const GameCore& core = game().core;
  const double hours = ConquestRules::loot_hours(core);
  const bool begun = ConquestRules::cleared(core) > 0;
  const bool ready = begun && hours >= LEAST_HOURS;
  Column* rows = section(place, "Conquest trophies"_t, ready);
  if (!begun) {
    rows->add(label("Trophies start piling up after the first conquest stage."_t, 22, DIM, true));
    return lead(rows, "To conquest"_t, "screen.conquest");
  }
  rows->add(label(I18n::fmt("They pile up by your stage, even offline — up to %d hours."_t, {MOST}),
                  22, DIM, true));
  rows->add(progress(hours, MOST, I18n::fmt("Gathered over %.1f h of %d"_t, {hours, MOST})));
  take(rows, "Collect trophies"_t, ready, "conquest_collect");
}

void RewardsPage::show_gifts(Element* place) {
  const GameCore& core = game().core;
  const bool joined = AllianceRules::joined(core);
  const Views<AllianceGift> gifts = joined ? AllianceRules::gifts(core) : Views<AllianceGift>();
  Column* rows = section(place, "Alliance gifts"_t, !gifts.empty());
  if (!joined) {
    rows->add(label(I18n::fmt("Gifts arrive when allies buy packs. Alliances unlock at HQ %d."_t,
                              {AllianceRules::JOIN_HQ}),
                    22, DIM, true));
    return lead(rows, "To alliances"_t, "screen.alliance");
  }
  if (gifts.empty()) {
    rows->add(label("No gifts yet: they arrive about every two hours."_t, 22, DIM, true));
    return;
  }
  Dict kinds;
  for (const View<AllianceGift> gift : gifts) kinds.add(gift.view("kind"), 1);
  rows->add(tiles_flow(kinds));
  take(rows, I18n::fmt("Open all (%d)"_t, {static_cast<int64_t>(gifts.size())}), true,
       "alliance_gifts");
}

void RewardsPage::show_mail(Element* place) {
  const int64_t count =
      std::ranges::count_if(game().core.list<Letter>("mail"),
                            [](const View<Letter>& letter) { return !letter.flag("claimed"); });
  Column* rows = section(place, "Mail"_t, count > 0);
  rows->add(label(I18n::fmt("Mail with attachments: %d"_t, {count}), 22, DIM, true));
  Row* buttons = rows->add(row());
  take(buttons, "Claim all"_t, count > 0, "mail_claim_all")->expand_x();
  lead(buttons, "Open mail"_t, "screen.mail");
}

}  // namespace kelbrin
