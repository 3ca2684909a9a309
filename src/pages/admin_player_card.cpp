#include "pages/admin_player_card.h"

#include "core/clock.h"
#include "core/format.h"
#include "core/text.h"
#include "engine/layer.h"
#include "engine/tree.h"
#include "game/i18n.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr double BAN_PAUSE = 1;  // seconds between two commands
constexpr std::string_view NOTHING_KNOWN = "—";

std::string moment_text(double unix_time) {
  if (unix_time <= 0) return std::string(NOTHING_KNOWN);
  const CalendarTime at = calendar_time(unix_time + clock().zone_offset(unix_time));
  return kelbrin::fill("%02d.%02d.%d %02d:%02d", {at.day, at.month, at.year, at.hour, at.minute});
}

std::string born_text(const View<Wire::PlayerCard>& player) {
  const std::vector<std::string> date = split(player.text("birthday"), '-');
  if (date.size() == 3) return date[2] + "." + date[1] + "." + date[0];
  const int64_t year = player.whole("born");
  return year > 0 ? std::to_string(year) : std::string(NOTHING_KNOWN);
}

std::string gender_text(std::string_view gender) {
  if (gender == "m") return I18n::text("Male"_t);
  if (gender == "f") return I18n::text("Female"_t);
  return gender == "-" ? I18n::text("Not said"_t) : std::string(NOTHING_KNOWN);
}

}  // namespace

AdminPlayerCard* AdminPlayerCard::open(Element& host, const View<Wire::PlayerCard>& player) {
  auto* layer = host.add<Layer>(UiLayers::ADMIN_CARD);
  auto* card = layer->add<AdminPlayerCard>(player);
  card->closed.connect(*card, [layer] { layer->free(); });
  card->fill();
  return card;
}

void AdminPlayerCard::fill() {
  show_card({.title = harmless(player_.text("name", "?")),
             .tile = false,
             .action = {},
             .cancel = "Close"_t,
             .slot = true});
  facts_ = slot()->add<Column>()->gap(GAP_TIGHT);
  ways_ = slot()->add<Column>()->gap(GAP_TIGHT);
  show_facts();
  show_ways();
  place_ways();
  tree()->view_resized.connect(this, &AdminPlayerCard::place_ways);
  net().chat.admin_reply.connect(
      *this,
      [this](const std::string& command, const std::string& player,
             const View<Wire::AdminResult>& result) { hear_reply(command, player, result); });
}

// Where the card must scroll, the buttons come first, to be in view.
void AdminPlayerCard::place_ways() {
  const Vec2 view = tree()->view_size();
  ways_->move_to(view.y <= view.x ? 0 : 1);
}

void AdminPlayerCard::show_ways() {
  Row* ways = ways_->add(row(GAP_TIGHT));
  ways->add(button("Write"_t, LIGHT))->expand_x()->on_press([this] { leave(write_requested); });
  ways->add(button("Find base"_t))->expand_x()->on_press([this] { leave(find_requested); });
  ban_ = ways_->add(button({}, RED))->on_press([this] { ask_ban(); });
  show_ban();
}

void AdminPlayerCard::leave(const Signal<const std::string&>& wish) {
  wish(player_.text("id"));
  close();
}

void AdminPlayerCard::show_facts() {
  facts_->clear();
  const auto fact = [this](std::string text, const Color& color = TEXT) {
    facts_->add(label(harmless(text), 21, color, true));
  };
  const auto amount = [this](MemberName<Wire::PlayerCard, Record::NUMBER> name) {
    return Chrome::grouped_number(player_.whole(name));
  };
  player_.flag("online") ? fact(I18n::text("Online now"_t), OK)
                         : fact(I18n::fmt("Last seen: %s"_t, {moment_text(player_.num("seen"))}));
  if (player_.flag("banned")) fact(I18n::text("BANNED"_t), LACK);
  fact(I18n::fmt("Device: %s"_t, {player_.text("device", NOTHING_KNOWN)}));
  fact(I18n::fmt("Born: %s · Gender: %s"_t,
                 {born_text(player_), gender_text(player_.view("gender"))}));
  if (const double joined = player_.num("joined"); joined > 0) {
    fact(I18n::fmt("Joined: %s"_t, {moment_text(joined)}));
  }
  fact(I18n::fmt("HQ %d · Power %s · Troops %s"_t,
                 {player_.whole("hq"), amount("power"), amount("troops")}));
  fact(I18n::fmt("Gold %s · Steel %s · Oil %s · Diamonds %s"_t,
                 {amount("gold"), amount("steel"), amount("oil"), amount("diamonds")}));
  if (const std::string alliance = player_.text("alliance"); !alliance.empty()) {
    fact(I18n::fmt("Alliance: %s"_t, {alliance}));
  }
  std::vector<std::string> buildings;
  for (const Value& building : player_.list("buildings"))
    buildings.push_back(I18n::fmt(MessageId::from_data("%s"), {building}));
  if (!buildings.empty()) fact(I18n::fmt("Base: %s"_t, {kelbrin::join(buildings, ", ")}));
  fact(I18n::fmt("id %s"_t, {player_.text("id")}), DIM);
}

void AdminPlayerCard::show_ban() {
  const bool admin = player_.flag("admin");
  ban_->text(admin ? "Admin"_t : player_.flag("banned") ? "Unban"_t : "Ban"_t);
  if (admin) ban_->disabled(true);
}

void AdminPlayerCard::ask_ban() {
  const bool ban = !player_.flag("banned");
  ModalCard::ask(this, ban ? "Ban player?"_t : "Unban player?"_t,
                 harmless(player_.text("name", "?")), ban ? "Ban"_t : "Unban"_t, [this, ban] {
                   if (!net().chat.admin_cmd(ban ? "ban" : "unban", player_.text("id"))) return;
                   ban_->disabled(true);
                   after(BAN_PAUSE, [this] { ban_->disabled(false); });
                 });
}

void AdminPlayerCard::hear_reply(const std::string& command, const std::string& player,
                                 const View<Wire::AdminResult>& result) {
  if (player != player_.view("id") || (command != "ban" && command != "unban")) return;
  if (result.flag("ok")) {
    const bool banned = command == "ban";
    player_.set("banned", banned);
    // A ban ends the player's session.
    if (banned && player_.flag("online")) {
      player_.set("online", false);
      player_.set("seen", net().session.server_now());
    }
    show_facts();
    const MessageId done = banned ? "banned"_t : "unbanned"_t;
    game().notice(harmless(player_.text("name", "?")) + " " + I18n::text(done));
  } else {
    game().notice(I18n::show(result, I18n::ERROR_FIELDS, "Didn't work"_t));
  }
  show_ban();
}

}  // namespace kelbrin
