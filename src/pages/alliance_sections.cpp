// What the alliance does for the player: rallies, help, technology, gifts and its shop.
#include <algorithm>
#include <cmath>

#include "core/text.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/items.h"
#include "game/catalogue/resources.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/item_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/world_map.h"
#include "game/time_text.h"
#include "kit/countdown.h"
#include "kit/page_parts.h"
#include "kit/png_tex.h"
#include "kit/spread.h"
#include "pages/alliance_page.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr std::string_view COMMS = "comms";

std::string bonus_name(std::string_view key) {
  if (key == "prod_all") return I18n::text("bonus.Production"_t);
  if (key == "all_atk") return I18n::text("Troop attack"_t);
  if (key == "all_def") return I18n::text("Troop defense"_t);
  const MessageId name = Heroes::special_name(key);
  return name.empty() ? std::string(key) : I18n::text(name);
}

// What strengthens the same thing for a while has the same picture.
std::string_view bonus_item(std::string_view key) {
  constexpr std::pair<std::string_view, std::string_view> ITEMS[] = {
      {"prod_all", "boost_prod"},        {"all_atk", "boost_attack"},
      {"all_def", "shield_8h"},          {"build_speed", "build_1h"},
      {"research_speed", "research_1h"}, {"gather_speed", "boost_gather"}};
  const auto* found = std::ranges::find(ITEMS, key, [](const auto& row) { return row.first; });
  return found == std::end(ITEMS) ? "" : found->second;
}

// Servers mark the bots among the allies in English.
std::string signer(std::string_view signature) {
  constexpr MessageId BOT = " · bot"_t;
  std::string name = harmless(signature);
  if (name.ends_with(BOT.id())) name = name.substr(0, name.size() - BOT.id().size()) + tr(BOT);
  return name;
}

// Helps received, and how many a request can get.
int64_t helps_of(const View<HelpRequest>& request) {
  return request.whole("got") + request.whole("left");
}

}  // namespace

// ── Rallies ─────────────────────────────────────────────────────────────────────────────────────

void AlliancePage::show_rallies() {
  const GameCore& core = game().core;
  body_->column()->add(
      label("A rally is a joint attack on a strong target. An alliance member calls it, the squad "
            "gathers for 10 minutes, then marches. Join with your squad: the battle is shared, "
            "loot is split by power contributed (at least a quarter for you)."_t,
            20, DIM, true));
  const Views<Rally> rallies = RallyRules::list(core);
  if (rallies.empty()) {
    Column* calm = head_card(body_->column(), {.title = "No open rallies"_t});
    const double wait = RallyRules::next_at(core) - core.now();
    if (wait > 0) {
      count_down(calm->add(label({}, 22, DIM, true)), core, core.now() + wait, [](double left) {
        return I18n::fmt("Allies will call the next rally in about %s."_t, {duration_text(left)});
      });
    }
  }
  Spread* cards = rallies.empty() ? nullptr : body_->column()->add<Spread>();
  for (const View<Rally> rally : rallies) show_rally(cards, rally);
  show_log(RallyRules::LOG_SIZE, "Rally log"_t);
}

void AlliancePage::show_rally(Element* place, const View<Rally>& rally) {
  constexpr double ICON = 72;
  const GameCore& core = game().core;
  const bool gathers = RallyRules::gathering(core, rally), joined = RallyRules::joined(core, rally);
  CardHead head;
  head.picture = icon(PngTex::load_png("ui/hud_icons_actions/activity.png"), ICON);
  Column* about = head_card(place, std::move(head));
  about->add(label(RallyRules::target_name(core, rally).text(), 26, GOLD, true))
      ->font(Font::bold());
  about->add(label(I18n::fmt("Led by %s"_t, {harmless(rally.text("leader"))}), 22, DIM, true));
  count_down(about->add(pair(gathers ? "Marches in"_t : "At target in"_t, {}, TEXT))->value(), core,
             gathers ? rally.num("launch") : rally.num("arrive"));
  about->add(pair("Rally power"_t, Chrome::grouped_number(rally.whole("power")), OK));
  about->add(pair("Target garrison"_t,
                  Chrome::grouped_number(WorldMap::army_power(RallyRules::target_army(rally))),
                  LACK));
  about
      ->add(button(joined    ? "Your squad is in the rally"_t
                   : gathers ? "Join with squad"_t
                             : "Rally has marched"_t,
                   RED))
      ->disabled(joined || !gathers)
      ->on_press(rally.whole("id"),
                 [this](const auto& id) { page_requested("screen.march", {{"rally", id}}); });
}

// ── Help ────────────────────────────────────────────────────────────────────────────────────────

void AlliancePage::show_help() {
  const GameCore& core = game().core;
  const int64_t comms = BaseRules::level(core, COMMS);
  if (comms == 0) {
    Column* missing = card(body_->column(), GAP_TIGHT);
    missing->add(
        label("You can ask for help with the Comms Hub (unlocks at HQ 4)."_t, 22, LACK, true));
    missing->add(button("Go there"_t, GREEN, {0, CONTROL_H}, 22))->on_press([this] {
      goto_requested(std::string(COMMS));
    });
  }
  body_->column()->add(
      label(I18n::fmt("Everyone in the alliance sees your help request. Each help cuts 1%% of the "
                      "timer (at least a minute), up to %d helps depending on the Comms Hub level. "
                      "Helping others gives you +%d alliance points, up to %d helps a day."_t,
                      {Buildings::help_limit(comms), AllianceRules::POINTS_PER_HELP,
                       AllianceRules::HELPS_PER_DAY}),
            20, DIM, true));

  body_->column()->add(heading("Your timers"_t));
  const std::vector<std::string> timers = AllianceRules::timers(core);
  if (timers.empty()) {
    body_->column()->add(remark("Nothing is being built or researched."_t, DIM));
  }
  Spread* cards = timers.empty() ? nullptr : body_->column()->add<Spread>();
  for (const std::string& timer : timers) show_timer(cards, timer);

  body_->column()->add(heading("Allies' requests"_t));
  const Views<HelpRequest> asks = AllianceRules::asks(core);
  Column* rows = asks.empty() ? nullptr : card(body_->column(), GAP_TIGHT);
  for (const View<HelpRequest> request : asks) {
    const std::string who = net().others.name_of(request.view("owner"), request.text("name"));
    rows->add(pair(signer(who) + " — " + AllianceRules::timer_name(request.view("timer")),
                   std::to_string(request.whole("got")) + "/" + std::to_string(helps_of(request)),
                   TEXT));
  }
  add_help_all({});
}

void AlliancePage::show_timer(Element* place, const std::string& timer) {
  const GameCore& core = game().core;
  const View<HelpRequest> request = AllianceRules::request_of(core, timer);
  std::string helps;
  if (!request.empty()) {
    helps = I18n::fmt(" · helps %d of %d"_t, {request.whole("got"), helps_of(request)});
  }
  Column* about = card(place, GAP_TIGHT);
  Row* line = about->add(row());
  Column* texts = line->add<Column>()->gap(2)->align(Fit::CENTRE)->expand_x();
  texts->add(label(AllianceRules::timer_name(timer), 24, TEXT, true))->font(Font::bold());
  count_down(texts->add(label({}, 20, DIM, true)), core,
             core.now() + ItemRules::timer_state(core, timer).left, [helps](double left) {
               return I18n::fmt("%s left"_t, {duration_text(left)}) + helps;
             });
  line->add(small_button("Ask"_t, GREEN))
      ->disabled(!AllianceRules::can_request(core, timer))
      ->on_press(timer, [](const auto& timer) {
        game().act("alliance_help_request", {{"timer", timer}});
      });
  std::vector<std::string> names;
  for (const Value& name : request.list("names")) names.push_back(signer(name.view()));
  if (names.empty()) return;
  about->add(label(I18n::fmt("Helped by: %s"_t, {kelbrin::join(names, ", ")}), 20, OK, true));
}

// ── Technology, gifts, shop ─────────────────────────────────────────────────────────────────────

void AlliancePage::show_tech() {
  constexpr double ICON = 64;
  const GameCore& core = game().core;
  const int64_t donates = AllianceRules::donates_left(core);
  if (AllianceRules::tech_can_rise(core)) {
    body_->column()->add(
        label(I18n::fmt("Donations today: %d of %d. A donation gives the tech XP and "
                        "+20 alliance points."_t,
                        {donates, AllianceRules::DONATES_PER_DAY}),
              20, DIM, true));
  }
  Spread* cards = body_->column()->add<Spread>();
  for (const AllianceRules::Tech& tech : AllianceRules::TECH) {
    if (!AllianceRules::is_of_use(tech)) continue;
    const int64_t level = AllianceRules::tech_level(core, tech.id);
    const int64_t xp = AllianceRules::tech_xp(core, tech.id),
                  need = AllianceRules::tech_need(level);
    const ResourceCost price = AllianceRules::donate_cost(core, tech.id);
    const auto percent = std::llround(tech.step * static_cast<double>(level) * 100);
    Column* about = card(cards, GAP_TIGHT);
    Row* head = about->add(row());
    head->add(icon(Texture::load(Items::icon_path(bonus_item(tech.key))), ICON));
    Column* texts = head->add<Column>()->gap(2)->align(Fit::CENTRE)->expand_x();
    texts
        ->add(label(I18n::fmt("%s · Lv. %d/%d"_t, {I18n::text(tech.name), level, tech.max}), 26,
                    TEXT, true))
        ->font(Font::bold());
    texts->add(label(bonus_name(tech.key) + " +" + std::to_string(percent) + "%", 22, GOLD, true));
    if (level >= tech.max) {
      about->add(progress(1, 1, "Max"_t));
      about->add(remark("Fully researched."_t, OK))->least({0, BUTTON_H});
      continue;
    }
    about->add(progress(static_cast<double>(xp), static_cast<double>(need),
                        Chrome::grouped_number(xp) + " / " + Chrome::grouped_number(need)));
    about->add(button(I18n::fmt("%s gold"_t, {Res::short_text(price.num(Res::GOLD))}), GOLDEN))
        ->disabled(donates <= 0 || !core.can_pay(price))
        ->on_press(tech.id, price.num(Res::GOLD), [](const auto& id, double /*price*/) {
          game().act("alliance_donate", {{"tech", id}});
        });
  }
}

void AlliancePage::show_gifts() {
  const Views<AllianceGift> gifts = AllianceRules::gifts(game().core);
  if (gifts.empty()) {
    body_->column()->add(
        remark(game().online() ? "No gifts. They arrive when allies buy packs or diamonds: the "
                                 "pricier the purchase, the better the chest."_t
                               : "No gifts. They arrive when allies buy packs — about once every "
                                 "two hours."_t,
               DIM));
    return;
  }
  body_->decide(I18n::fmt("Open all (%d)"_t, {gifts.size()}), GOLDEN)->on_press([] {
    game().act("alliance_gifts");
  });
  Spread* rows = body_->column()->add<Spread>();
  for (const View<AllianceGift> gift : gifts) {
    TileRow chest = UiItems::tile(gift.view("kind"));
    chest.title =
        I18n::fmt("%s from %s"_t, {Items::name_of(gift.view("kind")), signer(gift.view("from"))});
    chest.note = {};
    item_row(rows, chest);
  }
}

void AlliancePage::show_store() {
  const int64_t points = AllianceRules::points(game().core);
  body_->column()
      ->add(label(I18n::fmt("Alliance points: %s"_t, {points}), 26, GOLD, true))
      ->font(Font::bold());
  Spread* offers = body_->column()->add<Spread>();
  for (size_t i = 0; i < AllianceRules::STORE.size(); ++i) {
    const AllianceRules::StoreRow& offer = AllianceRules::STORE[i];
    if (!ItemRules::is_of_use(game().core, offer.item)) continue;
    TileRow goods = UiItems::tile(offer.item);
    goods.note = Items::about(offer.item);
    item_row(offers, goods)
        ->add(small_button(I18n::fmt("%d pts"_t, {offer.points}), GOLDEN))
        ->disabled(points < offer.points)
        ->on_press(i, offer.item, [this](const auto& i, const auto& item) {
          purchases_.buy("alliance_store", {{"index", i}}, item);
        });
  }
  purchases_.lead_to_backpack(*body_);
}

}  // namespace kelbrin
