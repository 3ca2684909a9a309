// Who belongs to the alliance, and what its officers do.
#include <algorithm>

#include "core/text.h"
#include "engine/text_field.h"
#include "game/catalogue/bots.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/guild_rules.h"
#include "kit/modal_card.h"
#include "kit/page_parts.h"
#include "kit/spread.h"
#include "pages/alliance_page.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr size_t CALL_LENGTH = 160, CALL_SHOWN = 40;
// Of the simulated alliances; those of players name a rank, not a group.
constexpr MessageId GROUPS[] = {{},           "Recruits"_t, "Soldiers"_t,
                                "Veterans"_t, "Officers"_t, "Leader"_t};

std::string general(const Value& name) {
  return harmless(name.text(I18n::text("General"_t)));
}

}  // namespace

std::vector<AlliancePage::Person> AlliancePage::people() {
  const GameCore& core = game().core;
  std::vector<Person> people;
  if (game().online()) {
    const View<Guild> guild = AllianceRules::guild(core);
    for (const auto& [id, person] : guild.map<GuildMember>("people")) {
      people.push_back({std::string(id), general(person["name"]), GuildRules::rank(guild, id),
                        person.whole("power"), person.flag("online"), person.flag("bot"),
                        id == net().my_id()});
    }
  } else {
    const int64_t power = game().power();
    for (const BotMember& member : Bots::members(
             AllianceRules::index(core), static_cast<double>(power), GameDays::for_bots(core))) {
      people.push_back({"", std::string(member.name), read_whole(member.rank.substr(1), 1),
                        member.power, member.online, false, false});
    }
    people.push_back({"", general(game().profile()["name"]), 3, power, true, false, true});
  }
  std::ranges::stable_sort(people, std::greater(), &Person::power);
  return people;
}

int64_t AlliancePage::own_rank() {
  if (!game().online()) return 0;
  return GuildRules::rank(AllianceRules::guild(game().core), net().my_id());
}

void AlliancePage::show_members() {
  const bool online = game().online();
  const std::vector<Person> all = people();
  const auto present = std::ranges::count_if(all, &Person::online);
  const int64_t my_rank = own_rank();
  const MessageId about =
      online
          ? "Online: %d of %d. R5 is the leader: appoints officers and can hand over leadership. "
            "R4 are officers: they accept applications, kick and promote lower ranks. R3–R1 are "
            "soldiers; newcomers start at R1."_t
          : "Online: %d of %d. R5 is the leader, R4 officers, R3–R1 alliance soldiers."_t;
  top_->add(label(I18n::fmt(about, {present, all.size()}), 20, DIM, true));
  if (my_rank >= GuildRules::OFFICER) {
    show_applications();
    show_call();
  }
  Spread* groups = body_->column()->add<Spread>();
  for (int64_t rank = GuildRules::LEADER; rank > 0; --rank) {
    const auto count = std::ranges::count(all, rank, &Person::rank);
    if (count == 0) continue;
    const MessageId name = online ? GuildRules::RANK_NAMES[rank] : GROUPS[rank];
    Column* rows = section(groups, I18n::fmt("R%d · %s (%d)"_t, {rank, I18n::text(name), count}));
    for (const Person& person : all) {
      if (person.rank == rank) show_person(rows, person, my_rank);
    }
  }
  show_leaving(all.size(), my_rank);
}

void AlliancePage::show_person(Column* rows, const Person& person, int64_t my_rank) {
  Row* line = rows->add(row(GAP_TIGHT));
  line->add(label(person.online ? "●" : "○", 20, person.online ? OK : DIM));
  std::string name = person.name;
  if (person.me) name += I18n::text(" (you)"_t);
  if (person.bot) name += I18n::text(" · bot"_t);
  line->add(label(name, 22, person.me ? GOLD : person.online ? TEXT : DIM, true))->expand_x();
  line->add(label(Chrome::grouped_number(person.power), 22));
  if (my_rank < GuildRules::OFFICER || person.me) return;
  if (!person.bot) {
    line->add(small_button("ALERT"_t, RED))->on_press(person.id, [this](const auto& id) {
      send_call(id);
    });
  }
  if (person.rank < my_rank) show_actions(rows, person, my_rank);
}

void AlliancePage::show_actions(Column* rows, const Person& person, int64_t my_rank) {
  Flow* actions = rows->add<Flow>()->gaps(GAP_TIGHT, GAP_TIGHT);
  const View<CommandArgs> who{{"id", person.id}};
  const auto rank_button = [&](MessageId text, int64_t rank) {
    actions->add(small_button(I18n::fmt(text, {rank})))
        ->on_press(person.id, rank, [](const auto& id, const auto& rank) {
          game().act("alliance_rank", {{"id", id}, {"rank", rank}});
        });
  };
  if (person.rank + 1 < my_rank) rank_button("Promote to R%d"_t, person.rank + 1);
  if (person.rank > 1) rank_button("Demote to R%d"_t, person.rank - 1);
  actions->add(small_button("Kick"_t))
      ->on_press(who, person.name, [this](const auto& who, const auto& name) {
        ask("Kick from the alliance?"_t, "Kick"_t, "alliance_kick", who, name);
      });
  if (my_rank < GuildRules::LEADER) return;
  actions->add(small_button("Hand over leadership"_t))
      ->on_press(who, person.name, [this](const auto& who, const auto& name) {
        ask("Hand over leadership?"_t, "Hand over leadership"_t, "alliance_transfer", who, name);
      });
}

void AlliancePage::ask(Text question, Text action, CommandName command,
                       const View<CommandArgs>& args, const std::string& about) {
  ModalCard::ask(this, std::move(question), about, std::move(action),
                 [command, args] { game().act(command, args); });
}

// ── Officers ────────────────────────────────────────────────────────────────────────────────────

void AlliancePage::show_applications() {
  const View<Guild> guild = AllianceRules::guild(game().core);
  const bool open = GuildRules::info(guild).flag("open", true);
  Column* joining = card(top_, GAP_TIGHT);
  joining->add(label(I18n::text("Joining: "_t) + I18n::text(open ? "open — anyone joins at once"_t
                                                                 : "by application — you accept "
                                                                   "each one"_t),
                     22, TEXT, true));
  joining->add(button(open ? "Make by application"_t : "Make open"_t, DARK, {0, CONTROL_H}, 22))
      ->on_press(open, [](const auto& open) { game().act("alliance_open", {{"open", !open}}); });

  const ViewMap<GuildApplication> applicants = guild.map<GuildApplication>("apps");
  if (applicants.empty()) return;
  Column* rows = section(top_, I18n::fmt("Applications (%d)"_t, {applicants.size()}));
  bool first = true;
  for (const auto& [id, who] : applicants) {
    const View<CommandArgs> args{{"id", id}};
    if (!first) rows->add<Plate>()->look("RowRule")->pointer(Pointer::IGNORE);
    rows->add(label(
        I18n::fmt("%s · HQ %d · %s"_t, {harmless(net().others.name_of(id, general(who["name"]))),
                                        who.whole("hq", 1), who.whole("power")}),
        22, TEXT, true));
    Row* answers = rows->add(row(GAP_TIGHT));
    answers->add(small_button("Accept"_t, first ? LIGHT : DARK))
        ->expand_x()
        ->on_press(args, [](const auto& args) { game().act("alliance_accept", args); });
    answers->add(small_button("Decline"_t))->expand_x()->on_press(args, [](const auto& args) {
      game().act("alliance_reject", args);
    });
    first = false;
  }
}

void AlliancePage::show_call() {
  Column* call = card(top_, GAP_TIGHT);
  call->add(label("Urgent call — for those who don't read the chat"_t, 22, GOLD, true));
  auto* field = call->add<TextField>()->name("Call")->greatest_length(CALL_LENGTH);
  field->text(call_text_)->placeholder("What to say (up to 160 letters)"_t)->least({0, CONTROL_H});
  field->text_changed.connect(*field, [this](const std::string& text) { call_text_ = text; });
  call->add(button("ALERT the whole alliance"_t, RED))->on_press([this] { send_call({}); });
  if (net().chat.call_status.empty()) return;
  const View<Wire::OwnCall> last = net().chat.call_status[0];
  std::vector<std::string> names;
  for (const Value& name : last.list("acks")) names.push_back(harmless(name.text()));
  call->add(
      label(I18n::fmt("Last call «%s»: got it %d of %d%s"_t,
                      {harmless(last.text("text"), CALL_SHOWN), names.size(), last.whole("total"),
                       names.empty() ? "" : " — " + kelbrin::join(names, ", ")}),
            20, DIM, true));
}

// The text stays, so that the same call can go to several members.
void AlliancePage::send_call(const std::string& player) {
  if (trimmed(call_text_).empty()) {
    return game().notice(I18n::text("Write what to say first"_t));
  }
  // A second call right after it would only be refused.
  if (net().chat.call_send(call_text_, player, player.empty())) tree()->input().renew();
}

std::string AlliancePage::lost_by_leaving() {
  const GameCore& core = game().core;
  std::vector<std::string> lost;
  if (people().size() == 1) {
    lost.push_back(I18n::text("Nobody else is left in it: the alliance disbands."_t));
  }
  if (std::ranges::any_of(AllianceRules::TECH, [&core](const AllianceRules::Tech& tech) {
        return AllianceRules::is_of_use(tech) && AllianceRules::tech_level(core, tech.id) > 0;
      })) {
    lost.push_back(I18n::text("Its technologies will no longer help you."_t));
  }
  if (const size_t gifts = AllianceRules::gifts(core).size(); gifts > 0) {
    lost.push_back(I18n::fmt("You lose the gifts you have not opened: %d."_t, {gifts}));
  }
  return kelbrin::join(lost, "\n");
}

void AlliancePage::show_leaving(size_t members, int64_t my_rank) {
  Column* column = body_->column();
  if (my_rank == GuildRules::LEADER && members > 1) {
    column->add(
        remark("The leader can leave only after handing over leadership. If you are the "
               "last one, the alliance disbands."_t,
               DIM));
  }
  column->add(button("Leave alliance"_t, OUTLINE))->on_press([this] {
    ask("Leave the alliance?"_t, "Leave alliance"_t, "alliance_leave", {}, lost_by_leaving());
  });
  column->add(
      remark("You keep your alliance points; squads in alliance rallies return home."_t, DIM));
}

}  // namespace kelbrin
