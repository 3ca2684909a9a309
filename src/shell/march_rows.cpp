#include "shell/march_rows.h"

#include <algorithm>

#include "content/events.h"
#include "core/format.h"
#include "core/text.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/catalogue/research.h"
#include "game/catalogue/troops.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/event_rules.h"
#include "game/rules/hero_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/quest_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/research_rules.h"
#include "game/rules/stats.h"
#include "game/rules/vip_rules.h"
#include "game/rules/war_alerts.h"
#include "game/rules/world_map.h"
#include "game/time_text.h"
#include "kit/chrome.h"

namespace kelbrin::DrawerRows {

namespace {

using Rows = std::vector<DrawerRow>;

constexpr std::string_view BUILD_ICON = "ui/hud_icons_tasks/construction.png",
                           RESEARCH_ICON = "ui/hud_icons_tasks/research.png",
                           GOLD_ICON = "ui/hud_icons/resource_gold.png",
                           TROOPS_ICON = "ui/hud_icons_mono/tab_troops.png",
                           HEROES_ICON = "ui/hud_icons_mono/tab_heroes.png",
                           REWARDS_ICON = "ui/hud_icons/rewards.png",
                           EVENTS_ICON = "ui/hud_icons_actions/events.png";
constexpr Color DANGER{0.95f, 0.4f, 0.3f}, WORK{0.45f, 0.85f, 0.42f};

// Adds a heading and what of its entries this build has.
void add_section(Rows& rows, MessageId title, Rows entries) {
  std::erase_if(entries, [](const DrawerRow& row) { return !Features::target(row.target); });
  if (entries.empty()) return;
  rows.push_back({.head = I18n::text(title)});
  std::ranges::move(entries, std::back_inserter(rows));
}

double share_of(double now, double start, double end) {
  constexpr double SHORTEST = 0.001;
  return clamp01((now - start) / std::max(end - start, SHORTEST));
}

// ── The base ────────────────────────────────────────────────────────────────────────────────────

DrawerRow timer(const GameCore& core, std::string target, std::string title, MessageId kind,
                std::string_view icon, const View<Job>& job) {
  const double now = core.now(), end = job.num("end", now), total = job.num("total", 1);
  return {.target = std::move(target),
          .title = std::move(title),
          .text = I18n::text(kind),
          .time = clock_text(std::max(end - now, 0.0)),
          .share = share_of(now, end - total, end),
          .icon = std::string(icon),
          .color = Chrome::GOLD};
}

DrawerRow note(std::string target, std::string title, std::string text, std::string_view icon) {
  return {.target = std::move(target),
          .title = std::move(title),
          .text = std::move(text),
          .icon = std::string(icon),
          .color = Chrome::GOLD};
}

Rows queues(const GameCore& core) {
  Rows rows;
  for (const View<Job> job : core.list<Job>("builds")) {
    const std::string slot = job.text("slot");
    rows.push_back(timer(
        core, "slot:" + slot,
        I18n::fmt("%s → Lv. %d"_t, {Buildings::name_of(Buildings::type_of(slot)), job.whole("to")}),
        "kind.Build"_t, BUILD_ICON, job));
  }
  if (const View<Job> job = ResearchRules::active(core); !job.empty()) {
    const ResearchNode* node = Research::node(job.view("node"));
    rows.push_back(timer(core, "slot:lab", node ? I18n::text(node->name) : std::string(),
                         "Research"_t, RESEARCH_ICON, job));
  }
  for (const auto& [building, job] : core.map<Job>("training")) {
    const std::string troop = job.text("troop");
    rows.push_back(timer(core, "slot:" + std::string(building),
                         fill("%s × %d", {Troops::name_of(troop), job.whole("count")}),
                         "Training"_t, Troops::icon_path(troop), job));
  }
  if (const View<Job> job = core.section<Job>("healing"); !job.empty()) {
    rows.push_back(timer(core, "slot:hospital", I18n::text("Wounded are returning to duty"_t),
                         "Healing"_t, BUILD_ICON, job));
  }
  return rows;
}

double waiting_output(const GameCore& core) {
  double sum = 0;
  for (const BuildingSlot& slot : Buildings::SLOTS) sum += BaseRules::pending(core, slot.id);
  return sum;
}

// What the quest asks for, or the headquarters; empty when nothing can be built.
std::string next_plot(const GameCore& core) {
  const std::string asked = QuestRules::main_slot(core);
  return std::string(BaseRules::plot_to_build(core, asked.empty() ? "hq" : asked));
}

Rows options(const GameCore& core) {
  Rows rows;
  const auto add = [&rows](std::string target, MessageId title, MessageId text,
                           std::string_view icon) {
    rows.push_back(note(std::move(target), I18n::text(title), I18n::text(text), icon));
  };
  if (const std::string plot = next_plot(core); BaseRules::queue_free(core) && !plot.empty()) {
    add("slot:" + plot, "Builder is free"_t, "Start a build or upgrade"_t, BUILD_ICON);
  }
  if (waiting_output(core) >= 1) {
    add("respanel", "Resources ready to collect"_t, "Buildings have output"_t, GOLD_ICON);
  }
  for (std::string_view troop_class : Troops::CLASSES) {
    const std::string_view building = Troops::building(troop_class);
    if (BaseRules::level(core, building) < 1 || !ArmyRules::training(core, building).empty()) {
      continue;
    }
    rows.push_back(note("screen.troops:" + std::string(troop_class),
                        Buildings::name_of(Buildings::type_of(building)),
                        I18n::text("Training is free"_t), TROOPS_ICON));
  }
  if (ResearchRules::can_start(core)) {
    add("screen.research", "Research Center is free"_t, "Start research"_t, RESEARCH_ICON);
  }
  if (const int64_t wounded = ArmyRules::wounded_total(core);
      wounded > 0 && core.section<Job>("healing").empty()) {
    rows.push_back(note("screen.troops:hospital", I18n::text("Wounded need healing"_t),
                        I18n::fmt("%d soldiers in hospital"_t, {wounded}), BUILD_ICON));
  }
  if (HeroRules::free_ready(core)) {
    add("screen.heroes:recruit", "Free recruit"_t, "A hero at no cost"_t, HEROES_ICON);
  }
  if (EventRules::login_state(core).ready || VipRules::chest_ready(core)) {
    add("screen.rewards", "Rewards waiting"_t, "Daily login and chests"_t, REWARDS_ICON);
  }
  return rows;
}

Rows events(const GameCore& core) {
  Rows rows;
  for (const EventKind& event : Events::list()) {
    if (event.block == EventBlock::LOGIN_STREAK || !EventRules::active(core, event.id)) continue;
    const double left = std::max(EventRules::run_end(core, event.id) - core.now(), 0.0);
    rows.push_back(note("screen.events:" + event.id, std::string(Events::name_of(event.id).shown()),
                        I18n::fmt("Running · %s left"_t, {duration_text(left)}), EVENTS_ICON));
  }
  return rows;
}

// ── The world ───────────────────────────────────────────────────────────────────────────────────

// Short, as it shares its line with the time.
std::string rally_text(const GameCore& core, const WarAlert& alert) {
  if (alert.joined) return I18n::text("Your squad is in the rally"_t);
  return I18n::fmt("Led by %s"_t, {harmless(RallyRules::find(core, alert.id).text("leader"))});
}

Rows alerts(const GameCore& core) {
  Rows rows;
  for (const WarAlert& alert : WarAlerts::list(core)) {
    const double left = std::max(alert.end - core.now(), 0.0);
    rows.push_back(
        {.target = alert.rally ? "screen.alliance:rally" : "screen.hunt",
         .title = std::string(alert.title.shown()),
         .text = alert.rally ? rally_text(core, alert) : alert.text,
         .time = clock_text(left),
         .icon = std::string(alert.rally ? WarAlerts::RALLY_ICON : WarAlerts::ATTACK_ICON),
         .color = DANGER});
  }
  return rows;
}

struct Word {
  MarchKind kind;
  MessageId text;
};
constexpr Word ON_THE_WAY[] = {{"field", "To gather"_t},
                               {"camp", "Attack"_t},
                               {"base", "Raid"_t},
                               {"rally", "To alliance rally"_t}};

MessageId phase_text(const View<March>& march) {
  const MarchPhase phase = MarchRules::phase(march);
  if (phase == "work") return "Gathering"_t;
  if (phase == "back") return "Returning"_t;
  if (phase != "go") return {};
  const auto found = std::ranges::find(ON_THE_WAY, MarchRules::kind(march), &Word::kind);
  return found == std::end(ON_THE_WAY) ? "En route"_t : found->text;
}

// Beginning and end of the phase that the squad is in.
std::pair<double, double> phase_span(const View<March>& march, double now) {
  const MarchPhase phase = MarchRules::phase(march);
  if (phase == "work") return {march.num("work_start", now), march.num("work_end", now)};
  if (phase == "back") {
    const double end = march.num("back", now);
    return {end - march.num("travel", 1), end};
  }
  return {march.num("depart", now), march.num("arrive", now)};
}

std::string squad_icon(const View<March>& march) {
  const std::string_view troop = MarchRules::main_troop(march);
  return troop.empty() ? std::string() : Troops::icon_path(troop);
}

Rows marches(const GameCore& core) {
  Rows rows;
  const double now = core.now();
  for (const View<March> march : MarchRules::marches(core)) {
    const WorldSite* site = WorldMap::site(march.view("site"));
    const auto [start, end] = phase_span(march, now);
    rows.push_back(
        {.target = "world:m" + std::to_string(march.whole("id")),
         .title = I18n::fmt("%s Lv. %d"_t, {WorldMap::site_name(site, double(Stats::power(core))),
                                            site ? site->level : 1}),
         .text = I18n::text(phase_text(march)),
         .time = clock_text(std::max(end - now, 0.0)),
         .share = share_of(now, start, end),
         .icon = squad_icon(march),
         .color = MarchRules::kind(march) == "field" ? WORK : DANGER});
  }
  return rows;
}

}  // namespace

Rows base(const GameCore& core) {
  Rows rows;
  add_section(rows, "Queues"_t, queues(core));
  add_section(rows, "Options"_t, options(core));
  add_section(rows, "Events"_t, events(core));
  return rows;
}

Rows world(const GameCore& core) {
  Rows rows;
  add_section(rows, "Alerts"_t, alerts(core));
  add_section(rows, "Marches"_t, marches(core));
  return rows;
}

}  // namespace kelbrin::DrawerRows
