#include "pages/profile_page.h"

#include <cmath>

#include "game/catalogue/features.h"
#include "game/i18n.h"
#include "game/lang.h"
#include "game/player_names.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/mail_rules.h"
#include "game/rules/stats.h"
#include "game/rules/vip_rules.h"
#include "game/rules/war_rules.h"
#include "kit/countdown.h"
#include "kit/cover_face.h"
#include "kit/modal_card.h"
#include "kit/page_parts.h"
#include "kit/tiles.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;
using Chrome::grouped_number;

namespace {

constexpr std::string_view RENAME_CARD = "rename", AVATAR_CARD = "avatar";

std::string player_name() {
  return game().profile().text("name", I18n::text("General"_t));
}

// The same as the profile shows: who has chosen none gets one by his name.
int face_in_use() {
  const View<Profile> profile = game().profile();
  return Chrome::avatar_index(profile.text("name", "General"), profile.whole("avatar"));
}

}  // namespace

void ProfilePage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  card_ = add<ModalCard>();
  card_->confirmed.connect(*this, [this](const std::string& id) { confirm(id); });
  lang().changed.connect(*body_, [this](const std::string&) { body_->refresh(); });
  body_->refresh_on(game().changed, {ChangeTopic::PROFILE, ChangeTopic::POWER, ChangeTopic::BOOSTS,
                                     ChangeTopic::MAIL, ChangeTopic::ALL});
  body_->open();
}

void ProfilePage::fill() {
  show_head();
  if (Features::on("power")) show_power();
  show_record();
  show_protection();
  show_links();
  if (!net().enabled()) {
    body_->column()->add(remark("Offline build: progress is stored on this device."_t, DIM));
  }
}

void ProfilePage::show_head() {
  constexpr double PORTRAIT = 150;
  const GameCore& core = game().core;
  Column* about = card(body_->side(), GAP_TIGHT);
  Row* head = about->add(row());
  auto* face = head->add<Button>()->look("AvatarButton")->least({PORTRAIT, PORTRAIT});
  face->fit_y(Fit::BEGIN)->on_press([this] { pick_face(); });
  CoverFace::fill(face, Chrome::my_avatar(game().profile()));

  std::string name = player_name();
  if (Features::on("alliance") && AllianceRules::joined(core)) {
    name = "[" + AllianceRules::alliance_tag(core) + "] " + name;
  }
  Column* rows = head->add<Column>()->gap(GAP_TIGHT)->align(Fit::CENTRE)->expand_x();
  rows->add(label(name, 30, TEXT, true))->font(Font::bold());
  if (Features::on("power")) {
    rows->add(pair("Power"_t, grouped_number(Stats::power(core))));
  }
  rows->add(pair("HQ"_t, I18n::fmt("Lv. %d"_t, {BaseRules::hq(core)}), TEXT));
  if (Features::on("vip")) rows->add(pair("VIP"_t, std::to_string(VipRules::level(core)), TEXT));
  rows->add(pair("Day of service"_t, grouped_number(GameDays::account_day(core)), TEXT));

  Row* links = about->add(row(GAP_BLOCK))->align(Fit::CENTRE);
  links->add(link("Change avatar"_t))->on_press([this] { pick_face(); });
  links->add(link("Change name"_t))->on_press([this] { ask_name(); });
}

void ProfilePage::show_power() {
  std::vector<PairItem> items;
  const View<> parts = Stats::parts(game().core);
  for (const auto& [part, power] : parts) {
    const std::string id = "power." + std::string(part);
    items.push_back({MessageId::from_data(id), grouped_number(power.whole())});
  }
  pair_grid(section(body_->column(), "Power breakdown"_t), items);
}

void ProfilePage::show_record() {
  const GameCore& core = game().core;
  const bool allied = Features::on("alliance");
  const auto counter = [&](std::string_view key) { return grouped_number(core.counter(key)); };
  std::vector<PairItem> items{{"Conquest stages"_t, grouped_number(ConquestRules::cleared(core))}};
  if (Features::on("heroes")) {
    const size_t heroes = core.map<HeroRecord>("heroes").size();
    items.push_back({"Heroes in lineup"_t, std::to_string(heroes) + " / 12"});
  }
  items.push_back({"Soldiers in army"_t, grouped_number(ArmyRules::total(core))});
  items.push_back({"Trained all time"_t, counter("trained")});
  items.push_back({"Camps destroyed"_t, counter("camp_win")});
  if (allied) items.push_back({"Helps to allies"_t, counter("helps_given")});
  items.push_back({"Raids repelled"_t, counter("defense_win")});
  if (allied) items.push_back({"Alliance rally wins"_t, counter("rally_win")});
  pair_grid(section(body_->column(), "Service record"_t), items);
}

void ProfilePage::show_protection() {
  const GameCore& core = game().core;
  Column* rows = card(body_->side());
  if (WarRules::peaceful(core)) {
    rows->add(pair("Base shield"_t, "not needed: nobody raids here"_t, OK));
  } else if (WarRules::newbie(core)) {
    rows->add(pair("Beginner protection"_t, I18n::fmt("until HQ %d"_t, {WarRules::NEWBIE_HQ}), OK));
  } else if (const double left = WarRules::shield_left(core); left > 0) {
    count_down(rows->add(pair("Base shield"_t, {}, OK))->value(), core, core.now() + left,
               duration_text);
  } else {
    rows->add(pair("Base shield"_t, "none — base can be attacked"_t, LACK));
  }
}

void ProfilePage::show_links() {
  auto* links = body_->column()->add<Flow>()->gaps(GAP_BLOCK, 0)->align(Fit::CENTRE);
  const auto lead = [&](Text text, PageName screen, const View<PageParams>& with = {}) {
    links->add(link(std::move(text)))
        ->on_press(screen, with,
                   [this](const auto& screen, const auto& with) { page_requested(screen, with); });
  };
  lead("Handbook"_t, "screen.guide");
  lead(I18n::fmt("Mail (%d new)"_t, {MailRules::unread(game().core)}), "screen.mail");
  if (Features::screen("screen.store")) lead("VIP and shop"_t, "screen.store", {{"tab", "vip"}});
}

// ── Name and face ───────────────────────────────────────────────────────────────────────────────

void ProfilePage::ask_name() {
  // One that is still under way is the free one.
  const bool free = !game().profile().flag("renamed") && game().asked("rename").empty();
  const int64_t items = game().core.item_count("rename");
  if (!free && items == 0) {
    return card_->show_card(
        {.title = "Change name"_t,
         .tile = false,
         .body = "You have changed your name already. For now that works only once."_t});
  }
  card_->show_card(
      {.id = std::string(RENAME_CARD),
       .title = "Change name"_t,
       .tile = false,
       .body = free ? Text("The first change is free."_t)
                    : Text(I18n::fmt("Uses one \"Name change\" item (you have %d)."_t, {items})),
       .input = player_name(),
       .input_max = PlayerNames::MOST,
       .placeholder = "3 to 16 characters"_t,
       .action = "Change"_t,
       .role = GREEN});
}

void ProfilePage::pick_face() {
  constexpr double LEAST = 104;
  constexpr Edges FRAME{8, 8, 8, 8};  // shows which one is chosen
  card_->show_card({.id = std::string(AVATAR_CARD),
                    .title = "Change avatar"_t,
                    .tile = false,
                    .action = "Save"_t,
                    .role = GREEN,
                    .cancel = "Cancel"_t,
                    .slot = true});
  auto* grid = card_->slot()->add<TileGrid>(LEAST);
  for (int i = 0; i < static_cast<int>(Chrome::AVATARS.size()); ++i) {
    auto* face = grid->add<Button>();
    CoverFace::fill(face, Chrome::avatar({}, i + 1))->Control::fill(FRAME);
    face->on_press(i, [this](const auto& i) { choose_face(i); });
  }
  choose_face(face_in_use());
}

void ProfilePage::choose_face(int face) {
  face_ = face;
  int i = 0;
  for (Button* one : card_->slot()->all_below<Button>()) one->look(i++ == face ? "CardOn" : "Card");
  card_->set_action_enabled(face != face_in_use());
}

// A new name must not bring another face with it.
void ProfilePage::keep_face() {
  if (game().profile().whole("avatar") == 0) game().act("avatar", {{"index", face_in_use() + 1}});
}

void ProfilePage::confirm(std::string_view card) {
  if (card == RENAME_CARD) {
    keep_face();
    game().act("rename", {{"name", card_->input_text()}});
  }
  if (card == AVATAR_CARD) game().act("avatar", {{"index", face_ + 1}});
}

// ── Ways out ────────────────────────────────────────────────────────────────────────────────────

TextureRef ProfilePage::header_action() const {
  return Texture::load("ui/icons/gear.svg");
}

bool ProfilePage::header_pressed() {
  page_requested("screen.settings", {});
  return true;
}

bool ProfilePage::go_back() {
  if (!card_->is_open()) return false;
  card_->close();
  return true;
}

}  // namespace kelbrin
