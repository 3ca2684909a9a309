#include "pages/march_page.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "content/tanks.h"
#include "core/text.h"
#include "engine/waits.h"
#include "game/catalogue/features.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/tech.h"
#include "game/catalogue/troops.h"
#include "game/i18n.h"
#include "game/rules/army_rules.h"
#include "game/rules/battle.h"
#include "game/rules/bonus.h"
#include "game/rules/hero_rules.h"
#include "game/rules/item_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/rally_rules.h"
#include "kit/countdown.h"
#include "kit/module_art.h"
#include "kit/page_parts.h"
#include "kit/page_room.h"
#include "kit/tiles.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;
using Chrome::grouped_number;

namespace {

constexpr size_t MOST_HEROES = 3;
constexpr MessageId TRAIN_FIRST = "This battle would be lost: train more soldiers first."_t;
constexpr MessageId HEAL_FIRST = "This battle would be lost: heal your wounded first."_t;

bool is_healing() {
  return ItemRules::timer_state(game().core, ItemRules::HEAL_TIMER).total > 0;
}

// Whoever needs soldiers finds them there first: healing costs less than training.
bool hospital_has_soldiers() {
  const GameCore& core = game().core;
  return ArmyRules::wounded_total(core) > 0 || (ArmyRules::total(core) == 0 && is_healing());
}

}  // namespace

Text MarchPage::info_text() const {
  return "A squad marches to the target, does the job and returns. On a field it gathers as much "
         "as it can carry; at a camp or a general's base it fights. The wounded go to the "
         "hospital, loot to the warehouse. The Command Post sets the squad size and the number of "
         "marches."_t;
}

// ── Opening ─────────────────────────────────────────────────────────────────────────────────────

void MarchPage::on_ready() {
  if (params.has("rally")) rally_ = RallyRules::find(game().core, params.whole("rally", -1));
  target_ = WorldMap::site(joins_rally() ? rally_.view("site") : params.view("site"));
  pick_squad();
  body_ = add<PageBody>([this] { fill(); });
  game().changed.connect(*body_, [this](const std::string& topic) {
    if (topic == ChangeTopic::TIME && !sending_) body_->refresh();  // boosts end
  });
  body_->open();
}

void MarchPage::pick_squad() {
  const GameCore& core = game().core;
  if (Features::on("heroes")) {
    const Views<> away = MarchRules::busy_heroes(core);
    for (const Value& hero : HeroRules::squad(core)) {
      if (!away.contains(hero)) heroes_.push_back(hero.text());
    }
  }
  if (Features::on("tech")) {
    const Views<> away = MarchRules::busy_tanks(core);
    std::vector<std::string> kinds = Tech::kinds();
    kinds.insert(kinds.begin(), net().duels.arena_tank());
    const auto free = std::ranges::find_if(
        kinds, [&away](const std::string& kind) { return !away.contains(kind); });
    if (free != kinds.end()) tank_ = *free;
  }
}

// Others may have set out meanwhile, a raid may have killed some, and squads may have become
// smaller. The soldiers who are back join a squad that nobody has put together.
void MarchPage::keep_present() {
  const GameCore& core = game().core;
  const Views<> away = MarchRules::busy_heroes(core);
  std::erase_if(heroes_, [&away](const std::string& hero) { return away.contains(hero); });
  if (MarchRules::busy_tanks(core).contains(tank_)) tank_.clear();
  int64_t room = ArmyRules::march_limit(core);
  if (!own_troops_) {
    troops_ = ArmyRules::best_army(core, room);
    return;
  }
  for (const auto& [troop, count] : std::exchange(troops_, Dict())) {
    const int64_t kept = std::min({count.whole(), ArmyRules::count(core, troop), room});
    if (kept > 0) troops_.set(troop, kept);
    room -= kept;
  }
}

ViewShape MarchPage::shape() const {
  return view_shape(tree()->view_size());
}

// A phone's height, unlike a tablet's.
bool MarchPage::is_high() const {
  return tree()->view_size().y >= 1200;
}

void MarchPage::fill() {
  if (!target_) {
    body_->column()->add(remark("Target not found"_t));
    return;
  }
  keep_present();
  const Message name = WorldMap::site_name(target_, static_cast<double>(game().power()));
  title_changed(I18n::fmt(joins_rally() ? "Rally: %s"_t : "March: %s"_t, {name}));
  // The sliders stay in view beside the button: what finds no room above them follows below.
  const bool troops_first = !body_->has_columns() && shape() != ViewShape::UPRIGHT;
  Column* squad = is_high() ? body_->side() : body_->more();
  show_target(troops_first ? body_->more() : body_->side());
  if (Features::on("heroes")) show_heroes(squad);
  if (Features::on("tech")) show_tanks(squad);
  if (joins_rally()) {
    card(body_->more())
        ->add(label("Your squad reaches the target with the rally. The battle is shared, loot is "
                    "split by power contributed (at least a quarter)."_t,
                    20, DIM, true));
  }
  show_troops();
  show_foot();
}

void MarchPage::show_foot() {
  // A reason below the numbers makes the foot no higher than the button does.
  summary_ = body_->foot()->gap(0)->add<Figures>();
  const auto add_remark = [this](const Text& text) {
    Label* made = body_->foot()->add(remark(text));
    return body_->has_columns() ? made->align(TextAlign::LEFT) : made;
  };
  advice_ = add_remark({});
  const Text reason = blocker();
  blocked_ = !reason.empty();
  if (blocked_) add_remark(reason);
  if (!(foe().empty() && rival().empty()) && !ArmyRules::has_hospital(game().core)) {
    add_remark("Hospital not built: the wounded die after battle."_t);
  }
  // Others march, too: the camp may be destroyed or the field taken while the squad is picked.
  const auto state = [this] {
    const GameCore& core = game().core;
    return std::tuple(std::string(blocker().shown()), rival().text("who"), foe().empty(),
                      MarchRules::marches(core).size(), ArmyRules::march_limit(core),
                      ArmyRules::total(core), ArmyRules::beds_left(core));
  };
  summary_->every(1, [this, state, seen = state()] {
    if (!sending_ && state() != seen) body_->refresh();
  });
  train_ = body_->decide("Train"_t, GREEN)->on_press([this] {
    page_requested("screen.troops", hospital_has_soldiers() ? View<PageParams>{{"tab", "hospital"}}
                                                            : View<PageParams>());
  });
  send_ = body_->decide(joins_rally() ? "Join rally"_t : "March"_t, RED)->on_press([this] {
    start(send());
  });
  update();
}

// ── The target ──────────────────────────────────────────────────────────────────────────────────

void MarchPage::show_target(Column* place) {
  const GameCore& core = game().core;
  const int64_t level = target_->level;
  const Message name = WorldMap::site_name(target_, static_cast<double>(game().power()));
  Column* about = head_card(place, {.title = I18n::fmt("%s · Lv. %d"_t, {name, level})});
  if (joins_rally()) {
    about->add(pair("Rally leader"_t, harmless(rally_.text("leader")), TEXT));
    about->add(pair("Rally squad power"_t, grouped_number(rally_.whole("power")), OK));
    count_down(about->add(pair("Marches in"_t, {}, TEXT))->value(), core, rally_.num("launch"));
  }
  const auto show_enemy = [&](MessageId title, const View<BattleSide>& army, MessageId loot,
                              const RewardBundle& reward) {
    about->add(pair(title, grouped_number(WorldMap::army_power(army)), LACK));
    about->add(label(tr(loot) + UiItems::bundle_text(reward), 22, TEXT, true));
  };
  switch (target_->kind) {
    case WorldSite::Kind::FIELD:
      about->add(pair("Field reserve"_t,
                      Res::short_text(double(MarchRules::field_left(core, target_->id))), TEXT));
      about->add(pair("Gathered per hour"_t,
                      Res::short_text(std::floor(MarchRules::gather_rate(core, *target_))), TEXT));
      if (const std::string who = rival().text("who"); !who.empty()) {
        const std::string name = net().others.players[who].text("name", I18n::text("Player"_t));
        about->add(label(I18n::fmt("%s holds the field and will fight for it"_t, {harmless(name)}),
                         22, LACK, true));
      }
      break;
    case WorldSite::Kind::CAMP:
      show_enemy("Raider power"_t, WorldMap::camp_army(level), "Loot: "_t,
                 WorldMap::camp_reward(level));
      break;
    case WorldSite::Kind::BASE:
      show_enemy("Garrison"_t, WorldMap::base_army(level), "Raid loot: "_t,
                 WorldMap::base_loot(level));
      break;
  }
  const double speed = Bonus::value(core, "march_speed") + Tech::bonus(tank_, "march_speed");
  about->add(pair("One-way trip"_t,
                  clock_text(WorldMap::travel_seconds(core.home_cell, target_->cell, speed)),
                  TEXT));
}

// ── The squad ───────────────────────────────────────────────────────────────────────────────────

void MarchPage::show_heroes(Column* place) {
  constexpr float FREE = 0.55f, AWAY = 0.25f;  // opacity; chosen ones have all of theirs
  const GameCore& core = game().core;
  const Views<> away = MarchRules::busy_heroes(core);
  Column* about = head_card(place, {.title = "Squad heroes (up to three)"_t});
  TileGrid* grid = nullptr;
  for (const Hero& hero : Heroes::DEFS) {
    if (!HeroRules::owned(core, hero.id)) continue;
    if (!grid) grid = about->add<TileGrid>();
    const std::string id(hero.id);
    const bool chosen = std::ranges::find(heroes_, id) != heroes_.end(), busy = away.contains(id);
    TileRow row = UiItems::tile("hero:" + id);
    row.count = chosen ? "✓" : "";
    auto* tile = grid->add<TileIcon>(row)->opacity(busy ? AWAY : chosen ? 1 : FREE)->name(id);
    if (busy) continue;
    tile->pointer(Pointer::PASS)->input.connect(*tile, [this, id](const InputEvent& event) {
      if (tapped(event)) toggle_hero(id);
    });
  }
  if (!grid) about->add(label("No free heroes"_t, 22, DIM));
}

void MarchPage::toggle_hero(const std::string& hero) {
  if (std::erase(heroes_, hero) == 0) {
    if (heroes_.size() >= MOST_HEROES) {
      return game().notice(I18n::text("Squad already has three heroes"_t));
    }
    heroes_.push_back(hero);
  }
  body_->refresh();
}

void MarchPage::show_tanks(Column* place) {
  const Views<> away = MarchRules::busy_tanks(game().core);
  Column* about = head_card(place, {.title = "Squad tank"_t});
  // Four in a row with the picture above the name, or two by two with the picture beside it.
  const bool by_two = body_->has_columns() && shape() == ViewShape::SQUARISH;
  const bool upright = shape() == ViewShape::UPRIGHT;
  const double height = by_two ? 56 : upright ? 112 : 92;
  const int font_size = upright ? 18 : 16;
  Grid* choice = about->add<Grid>(by_two ? 2 : 4)->gaps(8, 8);
  for (const TankKind& kind : Tanks::kinds()) {
    const bool chosen = kind.id == tank_;
    const TextureRef picture = ModuleArt::texture("tanks", kind.id, kind.icon);
    const std::string name((Tech::name_of(kind.id).shown()));
    choice->add(pic_button(chosen ? "✓ " + name : name, picture, chosen, {0, height}, font_size))
        ->icon_side(by_two ? Button::Icon::LEFT : Button::Icon::ABOVE)
        ->align(by_two ? TextAlign::LEFT : TextAlign::CENTRE)
        ->disabled(away.contains(kind.id))
        ->expand_x()
        ->on_press(kind.id, [this](const auto& id) {
          tank_ = tank_ == id ? std::string() : id;
          body_->refresh();
        });
  }
  if (tank_.empty()) about->add(label("No tank — no expedition bonus."_t, 22, DIM, true));
  for (const Tech::Row& bonus : Tech::expedition_rows(tank_)) {
    about->add(pair(bonus.label, bonus.value, OK));
  }
}

void MarchPage::show_troops() {
  const GameCore& core = game().core;
  Column* about = card(body_->column(), GAP_TIGHT);
  Row* head = about->add(row(GAP_TIGHT));
  head->add(label("Troops"_t, 26))->font(Font::bold())->expand_x();
  const auto add_button = [&](MessageId text) {
    return head->add(small_button(text))->least({84, double(page_room(shape()).button)});
  };
  add_button("Auto"_t)->on_press([this] {
    own_troops_ = false;
    body_->refresh();
  });
  add_button("Clear"_t)->on_press([this] {
    troops_ = Dict();
    own_troops_ = true;
    body_->refresh();
  });
  // Beside the button six rows are to be in view on a tablet held wide.
  Column* rows = about->add<Column>()->gap(is_high() ? GAP_TIGHT : -1);

  bool any = false;
  for (std::string_view cls : Troops::FRONT_ORDER) {
    for (int64_t tier = Troops::MAX_TIER; tier >= 1; --tier) {
      const std::string troop = Troops::id_of(cls, tier);
      const int64_t have = ArmyRules::count(core, troop);
      if (have <= 0) continue;
      any = true;
      const std::string icon = Troops::icon_path(troop);
      // The name is bolder than the rest of the line.
      const std::string note = I18n::fmt("%s · have %s"_t, {"", have});
      // The whole way of the slider counts, also when the army is a hundred times the squad.
      auto* row = rows->add<AmountRow>(
          AmountRow::Troop{Texture::exists(icon) ? Texture::load(icon) : nullptr,
                           Troops::name_of(troop), note},
          std::min(have, ArmyRules::march_limit(core)), troops_.whole(troop));
      row->name(troop);
      row->chosen.connect(*row,
                          [this, troop, row](int64_t amount) { set_troop(troop, amount, *row); });
    }
  }
  if (!any) {
    const MessageId why =
        !MarchRules::marches(core).empty() ? "Your soldiers are on a march: wait for them."_t
        : is_healing() ? "Your soldiers are in the hospital: they march again once healed."_t
        : hospital_has_soldiers() ? "Your soldiers are in the hospital: heal them first."_t
                                  : "No army — train soldiers in the barracks and factories."_t;
    rows->add(label(why, 22, LACK, true));
  }
}

void MarchPage::set_troop(const std::string& troop, int64_t amount, AmountRow& row) {
  const int64_t others = ArmyRules::size_of(troops_) - troops_.whole(troop);
  const int64_t room = std::max<int64_t>(ArmyRules::march_limit(game().core) - others, 0);
  const int64_t allowed = std::clamp<int64_t>(amount, 0, room);
  if (allowed > 0) {
    troops_.set(troop, allowed);
  } else {
    troops_.remove(troop);
  }
  own_troops_ = true;
  if (allowed != amount) row.show(allowed);
  update();
}

// ── What follows from it ────────────────────────────────────────────────────────────────────────

void MarchPage::update() {
  const GameCore& core = game().core;
  const int64_t size = ArmyRules::size_of(troops_);
  std::vector<PairItem> items = {
      {"March slots"_t, std::to_string(MarchRules::marches(core).size()) + " / " +
                            std::to_string(MarchRules::limit(core))},
      {"Soldiers in squad"_t, I18n::fmt("%s / %s"_t, {size, ArmyRules::march_limit(core)}),
       size > 0 ? GOLD : LACK},
      {"Squad power"_t, grouped_number(Battle::army_power(troops_))}};
  bool loses = false;
  int64_t wounded = 0;
  PairItem battle;
  if (size > 0 && !foe().empty()) battle = forecast(loses, wounded);
  if (target_->kind == WorldSite::Kind::FIELD) add_gathering(items, loses ? size : wounded);
  if (!battle.key.empty()) items.push_back(battle);
  summary_->show(items);
  const MessageId way = loses ? way_to_win() : MessageId();
  const int64_t beds = std::max<int64_t>(0, ArmyRules::beds_left(core));
  const bool some_die = ArmyRules::has_hospital(core) && !loses && wounded > beds;
  const Text advice =
      some_die
          ? I18n::fmt("Hospital beds left for this squad: %s. Whoever finds none dies."_t, {beds})
          : Text(way);
  advice_->text(advice)->visible(loses || some_die);
  const bool needs_soldiers =
      way == TRAIN_FIRST || way == HEAL_FIRST || ArmyRules::total(core) == 0;
  train_->text(hospital_has_soldiers() ? "Hospital"_t : "Train"_t)->visible(needs_soldiers);
  send_->disabled(size == 0 || blocked_);
}

// Whoever is beaten or wounded in the fight for the field carries nothing.
void MarchPage::add_gathering(std::vector<PairItem>& items, int64_t idle) const {
  const GameCore& core = game().core;
  const auto stock = static_cast<double>(MarchRules::field_left(core, target_->id));
  const double size = std::max(double(ArmyRules::size_of(troops_)), 1.0);
  const double load = MarchRules::load_of(core, troops_) * (size - double(idle)) / size;
  const double take = std::min(static_cast<double>(to_whole(load)), stock);
  items.push_back({"Can carry"_t,
                   I18n::fmt("%s of %s"_t, {Res::short_text(take), Res::short_text(stock)}), GOLD});
  items.push_back(
      {"Gathering takes"_t, clock_text(take / MarchRules::gather_rate(core, *target_) * 3600)});
}

// Whoever works at the field and will fight for it.
View<FieldHolder> MarchPage::rival() const {
  const View<FieldHolder> holder = net().others.holder_of(game().core, target_->id);
  return MarchRules::is_ally(game().core, holder) ? View<FieldHolder>() : holder;
}

// Who waits at the target, as far as that is known.
View<BattleSide> MarchPage::foe() const {
  return target_->kind == WorldSite::Kind::FIELD ? rival().record<BattleSide>("side")
                                                 : WorldMap::site_army(*target_);
}

// Battles know no chance: a march by itself will end just so.
PairItem MarchPage::forecast(bool& loses, int64_t& wounded) const {
  const GameCore& core = game().core;
  List heroes;
  for (const std::string& hero : heroes_) heroes.add(hero);
  const View<BattleReport> report =
      joins_rally() ? RallyRules::fight(core, rally_, troops_, heroes, tank_)
                    : Battle::fight(Battle::player_side(core, troops_, heroes, tank_), foe());
  loses = !report.flag("win");
  wounded = ArmyRules::size_of(report.dict("a_losses"));
  if (loses) return {"Battle forecast"_t, "defeat"_t, LACK};
  return {"Battle forecast"_t, I18n::fmt("victory, ~%s wounded"_t, {wounded}), OK};
}

MessageId MarchPage::way_to_win() const {
  const GameCore& core = game().core;
  const int64_t limit = ArmyRules::march_limit(core), size = ArmyRules::size_of(troops_);
  if (size >= limit) {
    return joins_rally() ? "Too strong even for this rally: wait for the next one."_t
                         : "Too strong for your squad for now: choose a weaker target."_t;
  }
  if (size < ArmyRules::size_of(ArmyRules::best_army(core, limit))) {
    return "This battle would be lost: send more soldiers."_t;
  }
  return hospital_has_soldiers() ? HEAL_FIRST : TRAIN_FIRST;
}

Text MarchPage::blocker() const {
  const GameCore& core = game().core;
  const std::string& site = target_->id;
  if (joins_rally()) {
    const MessageId reason = RallyRules::can_join(core, rally_.whole("id"));
    if (!reason.empty()) return reason;
  }
  if (static_cast<int64_t>(MarchRules::marches(core).size()) >= MarchRules::limit(core)) {
    return "All march slots are busy: wait for a squad to return."_t;
  }
  if (MarchRules::targeted(core, site)) return "Your squad is already heading there."_t;
  switch (target_->kind) {
    case WorldSite::Kind::CAMP:
      if (MarchRules::camp_ready(core, site)) break;
      return "The camp is destroyed; the raiders haven't returned yet."_t;
    case WorldSite::Kind::FIELD:
      if (MarchRules::field_left(core, site) <= 0) return "The field is depleted."_t;
      if (!MarchRules::is_ally(core, net().others.holder_of(core, site))) break;
      return "An ally is working there: choose another field."_t;
    case WorldSite::Kind::BASE:
      if (MarchRules::shield_left(core, site) <= 0) break;
      return "The base is shielded."_t;
  }
  return {};
}

Task<> MarchPage::send() {
  List heroes;
  for (const std::string& hero : heroes_) heroes.add(hero);
  Edit<CommandArgs> args{
      {"site", target_->id}, {"troops", troops_.copy()}, {"heroes", heroes}, {"tank", tank_}};
  if (joins_rally()) args.set("rally", rally_.whole("id"));
  sending_ = true;
  const CommandResult result = co_await game().request("march", args);
  // The link may have taken the answer along, but not the squad.
  if (!result && net().enabled()) co_await until([] { return net().connected(); });
  if (result || MarchRules::targeted(game().core, target_->id)) {
    close_requested();
    co_return;
  }
  sending_ = false;
  // A refusal with a text has been shown already.
  if (result.error().empty()) game().notice(I18n::text("Failed"_t));
  body_->refresh();
}

}  // namespace kelbrin
