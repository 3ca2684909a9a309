#include "pages/alerts_page.h"

#include "core/text.h"
#include "game/catalogue/buildings.h"
#include "game/i18n.h"
#include "game/rules/base_rules.h"
#include "game/rules/battle.h"
#include "game/rules/march_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/war_rules.h"
#include "game/rules/world_map.h"
#include "kit/countdown.h"
#include "kit/spread.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;
using Chrome::grouped_number;

namespace {

constexpr std::string_view SHIELD = "shield_8h";

// The player's squads that can be called back.
std::vector<int64_t> squads_away() {
  std::vector<int64_t> ids;
  for (const View<March> march : MarchRules::marches(game().core)) {
    if (MarchRules::phase(march) != "back") ids.push_back(march.whole("id"));
  }
  return ids;
}

}  // namespace

Text AlertsPage::info_text() const {
  if (WarRules::peaceful(game().core)) {
    return "The alert lights up on urgent calls and when somebody challenges you to a duel. "
           "Rallies of your alliance wait here, too. Nobody raids bases in the shared world."_t;
  }
  return "The alert lights up when a general's squad marches on your base, when your alliance "
         "rallies and on urgent calls. While your HQ is below level 6, beginner protection guards "
         "the base."_t;
}

void AlertsPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); })->full_width(true);
  body_->refresh_on(game().changed, {ChangeTopic::WAR, ChangeTopic::ALLIANCE, ChangeTopic::MARCHES,
                                     ChangeTopic::ITEMS, ChangeTopic::BOOSTS, ChangeTopic::TROOPS,
                                     ChangeTopic::SLOTS, ChangeTopic::RESEARCH, ChangeTopic::ALL});
  net().duels.duel_changed.connect(*body_, [this] { body_->refresh(); });
  net().chat.calls_changed.connect(*body_, [this] { body_->refresh(); });
  body_->open();
}

void AlertsPage::fill() {
  cards_ = body_->column()->add<Spread>();
  const std::vector<UrgentCall> calls = urgent_calls(net().chat.calls);
  const std::vector<WarAlert> alerts = WarAlerts::list(game().core);
  const bool challenged = !net().duels.duel_invite.empty();

  for (const UrgentCall& call : calls) show_call(call);
  if (challenged) show_challenge();
  show_protection();
  if (alerts.empty() && !challenged && calls.empty()) {
    add_card({}, "All quiet"_t, GOLD,
             "Nobody is marching on your base and no rallies are gathering."_t);
  }
  for (const WarAlert& alert : alerts) alert.rally ? show_rally(alert) : show_raid(alert);

  body_->column()
      ->add(button("How raids and shields work — handbook"_t, DARK, {0, BUTTON_H}, 24))
      ->on_press([this] { page_requested("screen.guide", {{"topic", "defense"}}); });
}

// ── Cards ───────────────────────────────────────────────────────────────────────────────────────

Column* AlertsPage::add_card(std::string_view icon, Text title, const Color& color, Text text) {
  constexpr double ICON = 84;
  Column* rows = card(cards_, GAP_TIGHT);
  Row* head = rows->add(row());
  if (!icon.empty()) head->add(UiKit::icon(Texture::load(icon), ICON))->fit_y(Fit::CENTRE);
  Column* texts = head->add<Column>()->gap(4)->align(Fit::CENTRE)->expand_x();
  texts->add(label(std::move(title), 26, color, true))->font(Font::bold())->name("Heading");
  texts->add(label(std::move(text), 22, TEXT, true));
  return rows;
}

void AlertsPage::add_countdown(Column* rows, MessageId prefix, double end) {
  count_down(rows->add(label({}, 24, GOLD))->font(Font::bold()), game().core, end,
             [prefix](double left) { return tr(prefix) + clock_text(left); });
}

// Who comes back the next day shall not run to where everybody was wanted yesterday.
void AlertsPage::show_call(const UrgentCall& call) {
  constexpr double FRESH = 60;
  Column* rows = add_card(WarAlerts::ATTACK_ICON, {}, GOLD, WarAlerts::call_line(call));
  keep_current(rows->find<Label>("Heading"), [at = call.at] {
    const double age = at > 0 ? game().now() - at : 0;
    std::string title = I18n::text("Urgent call"_t);
    if (age >= FRESH) title += " · " + I18n::fmt("%s ago"_t, {duration_text(age)});
    return title;
  });
  rows->add(button("OK"_t, LIGHT))->on_press(call.id, [](const auto& id) {
    net().chat.call_ack(id);
  });
}

void AlertsPage::show_challenge() {
  const std::string name = harmless(net().duels.duel_invite.text("name"));
  Row* answers = add_card(WarAlerts::ATTACK_ICON, "Duel challenge"_t, GOLD,
                          I18n::fmt("%s challenges you to a tank duel, just for fun."_t, {name}))
                     ->add(row());
  const bool accepted = net().duels.waiting_wish() == DuelClient::Wish::ANSWER;
  answers->add(button(accepted ? "Loading"_t : "Accept"_t, LIGHT))
      ->disabled(accepted)
      ->expand_x()
      ->on_press([] { net().duels.duel_answer(true); });
  answers->add(button("Decline"_t, DARK))->expand_x()->on_press([] {
    net().duels.duel_answer(false);
  });
}

void AlertsPage::show_protection() {
  const GameCore& core = game().core;
  const std::string icon = "items/" + std::string(SHIELD) + "/icon.png";
  const bool newbie = WarRules::newbie(core), peaceful = WarRules::peaceful(core);
  const double shield = WarRules::shield_left(core);
  Column* rows;
  if (peaceful) {
    rows = add_card(icon, "Your base is safe"_t, OK, "Nobody raids bases in the shared world."_t);
  } else if (newbie) {
    rows = add_card(icon, "Beginner protection"_t, OK,
                    I18n::fmt("While your HQ is below level %d, generals don't attack your base. "
                              "HQ is now %d."_t,
                              {WarRules::NEWBIE_HQ, BaseRules::hq(core)}));
  } else if (shield > 0) {
    rows = add_card(icon, "Shield up"_t, OK, "Generals' raids turn back empty-handed."_t);
    add_countdown(rows, "Left: "_t, core.now() + shield);
  } else {
    rows = add_card(icon, "Your base can be attacked"_t, LACK,
                    "Nearby generals raid every few hours. You see the march in advance — time to "
                    "raise a shield or recall squads."_t);
  }
  const int64_t depot = BaseRules::level(core, "depot");
  rows->add(pair("Troop power at home"_t,
                 grouped_number(Battle::army_power(WarRules::defenders(core))), TEXT));
  if (peaceful) return;
  rows->add(pair("Storm towers knock out"_t,
                 I18n::fmt("up to %s raid power"_t, {WarRules::tesla_power(core)}), TEXT));
  rows->add(pair("Warehouse protects"_t,
                 depot > 0 ? Text(grouped_number(Buildings::protected_amount(depot)) + " " +
                                  tr("of each resource"_t))
                           : Text("warehouse not built"_t),
                 TEXT));
  if (newbie) return;
  const int64_t shields = core.item_count(SHIELD);
  const Text raise = shields > 0 ? Text(I18n::fmt("Raise shield for 8 h (have: %d)"_t, {shields}))
                                 : Text("No shield: alliance shop, events"_t);
  // The number marks the press: who taps twice in fright raises one.
  rows->add(button(raise, shields > 0 ? LIGHT : DARK))
      ->disabled(shields <= 0)
      ->on_press(shields, [](int64_t /*have*/) {
        game().act("use_item", {{"item", SHIELD}, {"count", 1}});
      });
}

void AlertsPage::show_raid(const WarAlert& alert) {
  const GameCore& core = game().core;
  Column* rows = add_card(WarAlerts::ATTACK_ICON, alert.title, LACK, alert.text);
  add_countdown(rows, "At base in "_t, alert.end);
  for (const View<Raid> raid : WarRules::attacks(core)) {
    if (raid.whole("id") != alert.id) continue;
    const int64_t power = Battle::army_power(raid.dict("troops"));
    const bool holds = WarRules::holds(core, raid);
    const std::string defense = grouped_number(WarRules::defense_power(core, raid));
    rows->add(pair("Raid power"_t, grouped_number(power), LACK));
    rows->add(pair("Your defense"_t, defense + " · " + tr(holds ? "will hold"_t : "will fall"_t),
                   holds ? OK : LACK));
  }
  const auto away = static_cast<int64_t>(squads_away().size());
  Row* ways = rows->add(row());
  ways->add(button(I18n::fmt("Recall squads (%d)"_t, {away}), away > 0 ? RED : DARK))
      ->disabled(away == 0)
      ->expand_x()
      ->on_press([] {
        for (int64_t march : squads_away()) {
          game().act("march_recall", {{"id", march}, {"quiet", true}});
        }
      });
  ways->add(button("To base"_t))->expand_x()->on_press([this] { goto_requested("hq"); });
}

void AlertsPage::show_rally(const WarAlert& alert) {
  const GameCore& core = game().core;
  const View<Rally> rally = RallyRules::find(core, alert.id);
  const bool gathering = !rally.empty() && RallyRules::gathering(core, rally);
  Column* rows = add_card(WarAlerts::RALLY_ICON, alert.title, GOLD, alert.text);
  add_countdown(rows, gathering ? "Marches in "_t : "At target in "_t, alert.end);
  if (!rally.empty()) {
    const int64_t garrison = WorldMap::army_power(RallyRules::target_army(rally));
    rows->add(pair("Rally power"_t, grouped_number(rally.whole("power")), OK));
    rows->add(pair("Target garrison"_t, grouped_number(garrison), LACK));
  }
  rows->add(button(alert.joined ? "You're in the rally"_t : "Join with squad"_t, RED))
      ->disabled(alert.joined || !gathering)
      ->on_press(alert.id,
                 [this](const auto& id) { page_requested("screen.march", {{"rally", id}}); });
}

}  // namespace kelbrin
