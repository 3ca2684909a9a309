// Joining, the alliance's card with its ways on, and the ranking.
#include "pages/alliance_page.h"

#include <algorithm>

#include "core/text.h"
#include "draw/longest_word.h"
#include "engine/text_field.h"
#include "game/catalogue/bots.h"
#include "game/change_topic.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/guild_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/world_map.h"
#include "kit/level_bar.h"
#include "kit/page_parts.h"
#include "kit/png_tex.h"
#include "kit/spread.h"
#include "kit/tiles.h"
#include "kit/view_shape.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;
using Chrome::grouped_number;

namespace {

constexpr std::string_view HUB = "hub";
constexpr int64_t OFFLINE_PLACES = 50;
constexpr double LEAST_SIMULATED = 400, LEAST_FOUNDED = 520;  // widths of rows to join
// Each simulated alliance has its colour: storm, steel, wolf, hawk, armor, dawn, taiga, surf,
// zenith and frontier.
constexpr std::array<Color, 10> BANNERS = {{{0.10f, 0.30f, 0.54f},
                                            {0.32f, 0.37f, 0.44f},
                                            {0.50f, 0.32f, 0.08f},
                                            {0.36f, 0.19f, 0.52f},
                                            {0.34f, 0.37f, 0.12f},
                                            {0.52f, 0.13f, 0.12f},
                                            {0.14f, 0.40f, 0.18f},
                                            {0.06f, 0.40f, 0.42f},
                                            {0.22f, 0.22f, 0.54f},
                                            {0.50f, 0.20f, 0.10f}}};

std::string tagged(std::string_view tag, std::string_view name) {
  return harmless("[" + std::string(tag) + "] " + std::string(name));
}

// On a tile: a number, or below 0 a plain dot.
int badge_of(std::string_view section) {
  const GameCore& core = game().core;
  if (section == "help") return static_cast<int>(AllianceRules::others(core));
  if (section == "gifts") return static_cast<int>(AllianceRules::gifts(core).size());
  if (section == "members") return static_cast<int>(AllianceRules::applications(core));
  if (section == "tech") {
    const bool fresh = AllianceRules::donates_left(core) == AllianceRules::DONATES_PER_DAY;
    return fresh && AllianceRules::tech_can_rise(core) ? -1 : 0;
  }
  if (section != "rally") return 0;
  return static_cast<int>(
      std::ranges::count_if(RallyRules::list(core), [&](const View<Rally>& rally) {
        return RallyRules::gathering(core, rally) && !RallyRules::joined(core, rally);
      }));
}

}  // namespace

const AlliancePage::Section AlliancePage::SECTIONS[] = {
    {"rally", "Rallies"_t, "ui/hud_icons_actions/activity.png", "Rallies"_t,
     &AlliancePage::show_rallies},
    {"help", "Help"_t, "items/builder_48h/icon.png", "Help"_t, &AlliancePage::show_help},
    {"tech", "Tech"_t, "items/xp/icon.png", "Alliance tech"_t, &AlliancePage::show_tech},
    {"gifts", "Gifts"_t, "ui/hud_icons/rewards.png", "Gifts"_t, &AlliancePage::show_gifts},
    {"store", "Shop"_t, "ui/hud_icons_actions/offers.png", "Alliance shop"_t,
     &AlliancePage::show_store},
    {"members", "Members"_t, "units/troops/inf_5/icon.png", "Members"_t,
     &AlliancePage::show_members},
    {"rating", "Ranking"_t, "items/vip_1000/icon.png", "Alliance ranking"_t,
     &AlliancePage::show_ranking},
    {"chat", "Chat"_t, "ui/hud_icons/chat.png"},
    {"guide", "How it works"_t, "ui/hud_icons/quests.png"},
};

// Null for what is no view of this page.
const AlliancePage::Section* AlliancePage::section_of(std::string_view id) {
  const auto* found = std::ranges::find(SECTIONS, id, &Section::id);
  return found == std::end(SECTIONS) || !found->show ? nullptr : found;
}

Text AlliancePage::info_text() const {
  return "Allies speed up your timers: each help cuts 1% of the time (at least a minute). By "
         "helping them and making donations you earn alliance points for the shop. Rallies are "
         "joint attacks on strong targets; loot is shared by contribution."_t;
}

void AlliancePage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  using namespace ChangeTopic;
  body_->refresh_on(game().changed,
                    {ALLIANCE, RES, ITEMS, ALL, BUILDS, TRAINING, RESEARCH, MARCHES});
  net().chat.calls_changed.connect(*body_, [this] { body_->refresh(); });
  // What other players do with their alliances comes with the world, whose other news do not matter
  // here.
  game().changed.connect(*body_, [this](const std::string& topic) {
    if (topic == WORLD && !(founded() == shown_)) body_->refresh();
  });
  const std::string tab = params.text("tab");
  body_->open(section_of(tab) ? tab : std::string(HUB));
}

bool AlliancePage::go_back() {
  return AllianceRules::joined(game().core) && body_->back_to(HUB);
}

void AlliancePage::fill() {
  shown_ = founded();
  const bool joined = AllianceRules::joined(game().core);
  body_->full_width(!joined && !game().online());
  if (!joined) {
    title_changed("Alliance"_t);
    return show_joining();
  }
  const Section* section = section_of(body_->view());
  title_changed(section ? Text(section->title) : Text(full_name()));
  if (!section) return show_hub();
  // An officer's tools stand beside the members.
  top_ = section->id == "members" && own_rank() >= GuildRules::OFFICER ? body_->side()
                                                                       : body_->column();
  top_->add(button("‹ " + full_name(), DARK, {0, CONTROL_H}, 22))
      ->fit_x(Fit::BEGIN)
      ->on_press([this] { go_back(); });
  (this->*section->show)();
}

// ── All alliances ───────────────────────────────────────────────────────────────────────────────

ViewMap<AllianceRow> AlliancePage::founded() {
  return game().core.section<World>("world").map<AllianceRow>("alliances");
}

std::vector<AlliancePage::Standing> AlliancePage::standings() {
  std::vector<Standing> all;
  const GameCore& core = game().core;
  if (game().online()) {
    for (const auto& [key, record] : founded()) {
      all.push_back({read_whole(key), tagged(record.view("tag"), record.view("name")),
                     record.whole("power"), record});
    }
  } else {
    const auto power = static_cast<double>(game().power());
    for (size_t i = 0; i < Bots::ALLIANCES.size(); ++i) {
      const auto key = static_cast<int64_t>(i);
      all.push_back({key,
                     tagged(Bots::ALLIANCES[i].tag, Bots::ALLIANCES[i].name),
                     Bots::alliance_power(key, power, GameDays::for_bots(core)),
                     {}});
    }
  }
  std::ranges::stable_sort(all, std::greater(), &Standing::power);
  return all;
}

std::string AlliancePage::full_name() {
  const GameCore& core = game().core;
  return tagged(AllianceRules::alliance_tag(core), AllianceRules::alliance_name(core));
}

// Equal ones share a place.
int64_t AlliancePage::place_among(const std::vector<Standing>& all) {
  const auto mine = std::ranges::find(all, AllianceRules::index(game().core), &Standing::key);
  const int64_t power = mine == all.end() ? 0 : mine->power;
  return 1 + std::ranges::count_if(all, [power](const auto& one) { return one.power > power; });
}

void AlliancePage::show_ranking() {
  constexpr Color MEDALS[] = {GOLD, {0.8f, 0.84f, 0.9f}, {0.85f, 0.55f, 0.3f}};
  Column* rows = card(body_->column(), GAP_TIGHT);
  size_t place = 0;
  for (const Standing& one : standings()) {
    const bool first = place < std::size(MEDALS);
    const bool mine = one.key == AllianceRules::index(game().core);
    Row* line = rows->add(row(GAP_TIGHT));
    line->add(label(std::to_string(place + 1) + ".", first ? 28 : 22, first ? MEDALS[place] : DIM))
        ->font(Font::bold())
        ->least({48, 0});
    line->add(pair(one.name, grouped_number(one.power), TEXT))->expand_x()->fit_y(Fit::CENTRE);
    if (mine) line->all_below<PairRow>().front()->key()->color(OK);
    ++place;
  }
}

// ── Without an alliance ─────────────────────────────────────────────────────────────────────────

// An alliance's name, what decides whether to join it, and room for a button; more below both. In
// low views, where it has no picture, more of them are seen.
Row* AlliancePage::add_alliance(Element* place, const TileRow& alliance, const Text& more) {
  constexpr double TILE = 84;
  const bool low = is_low(tree()->view_size());
  Panel* panel = place->add<Panel>()->look("CardPanel")->pointer(Pointer::PASS);
  const Edges room = low ? Edges{20, 8, 14, 8} : Edges{GAP, 18, GAP, 18};
  Column* column = panel->add<Margins>(room)->add<Column>()->gap(2);
  Row* line = column->add(row(low ? GAP_TIGHT : 16));
  if (!low && alliance.tint) line->add<TileIcon>(alliance, TILE)->fit_y(Fit::CENTRE);
  Column* texts = line->add<Column>()->gap(2)->align(Fit::CENTRE)->expand_x();
  // Players choose the names, "WWWWWWWWWWWWWWWWWWWW" too: whole beside the longest button.
  constexpr float LEAST_ROOM = 280;
  const TextStyle style{.font = &Font::bold(), .size = 24};
  const bool long_word = longest_word(alliance.title.shown(), style) > LEAST_ROOM;
  texts->add(label(alliance.title, long_word ? 18 : 24, TEXT, true))->font(Font::bold());
  texts->add(label(alliance.note, 20, alliance.note_color, true));
  if (!more.empty()) column->add(label(more, 20, DIM, true));
  return line;
}

void AlliancePage::show_joining() {
  const bool online = game().online();
  const bool allowed = BaseRules::level(game().core, "hq") >= AllianceRules::JOIN_HQ;
  // Online there is more to read, and a form.
  Column* about = card(online ? body_->side() : body_->column(), GAP_TIGHT);
  about->add(label(online
                       ? "An alliance means building help, shared tech, gifts and joint battles. "
                         "Open alliances accept you at once; closed ones by application, "
                         "reviewed by the leader and officers."_t
                       : "An alliance means building help, shared tech, gifts and joint "
                         "battles."_t,
                   22, TEXT, true));
  if (!allowed) {
    about->add(
        label(I18n::fmt("You can join from HQ %d."_t, {AllianceRules::JOIN_HQ}), 22, LACK, true));
  }
  const std::vector<Standing> all = standings();
  if (!online) return show_simulated(all, allowed);
  show_founded(all, allowed);
  show_founding(allowed);
}

void AlliancePage::show_simulated(const std::vector<Standing>& all, bool allowed) {
  std::vector<Standing> rows = all;
  std::ranges::sort(rows, {}, &Standing::key);
  Spread* list = body_->column()->add<Spread>(LEAST_SIMULATED, 2, GAP_LIST);
  for (const Standing& one : rows) {
    const bool best = one.key == Bots::MY_ALLIANCE;
    const std::string note =
        I18n::fmt("Power %s · %d members%s"_t,
                  {one.power, Bots::MEMBERS, best ? I18n::text(" · recommended"_t) : ""});
    add_alliance(list, {.id = one.name,
                        .title = one.name,
                        .tint = BANNERS[size_t(one.key) % BANNERS.size()],
                        .note = note})
        ->add(small_button("Join"_t, best ? LIGHT : DARK))
        ->disabled(!allowed)
        ->on_press(one.key, [](const auto& key) { game().act("alliance_join", {{"index", key}}); });
  }
}

void AlliancePage::show_founded(const std::vector<Standing>& all, bool allowed) {
  if (all.empty()) {
    body_->column()->add(remark("No alliances yet — create the first one."_t, DIM));
    return;
  }
  Spread* list = body_->column()->add<Spread>(LEAST_FOUNDED, 2, GAP_LIST);
  bool strongest = true;
  for (const Standing& one : all) {
    const bool open = one.record.flag("open");
    const bool applied = one.record.list("apps").contains(net().my_id());
    const Text action = applied ? "Cancel application"_t : open ? "Join"_t : "Apply"_t;
    add_alliance(list,
                 {.title = one.name,
                  .note = open ? "Open to join"_t : "By application"_t,
                  .note_color = open ? OK : GOLD},
                 I18n::fmt("Leader %s · %d / %d · power %s"_t,
                           {harmless(one.record.text("leader")), one.record.whole("people"),
                            GuildRules::MAX_PEOPLE, one.power}))
        ->add(small_button(action, strongest && !applied ? LIGHT : DARK))
        ->disabled(!allowed)
        ->on_press(one.key, applied, [](const auto& key, const auto& applied) {
          game().act(applied ? CommandName("alliance_cancel") : "alliance_join", {{"index", key}});
        });
    strongest = false;
  }
}

// Beside the alliances, or below them.
void AlliancePage::show_founding(bool allowed) {
  constexpr double TAG_WIDTH = 110;
  Column* form = section(body_->more(), "Your own alliance"_t);
  form->add(
      label(I18n::fmt("You become the leader (R5). Requires HQ %d and %d diamonds. The tag is "
                      "%d letters or digits, shown before members' names."_t,
                      {GuildRules::CREATE_HQ, GuildRules::CREATE_COST, GuildRules::TAG_LEN}),
            20, DIM, true));
  Row* fields = form->add(row(GAP_TIGHT));
  const auto field = [fields](std::string& kept, const char* name, Text hint, size_t most) {
    auto* made = fields->add<TextField>()->name(name)->greatest_length(static_cast<int>(most));
    made->text(kept)->placeholder(std::move(hint))->least({TAG_WIDTH, CONTROL_H});
    made->text_changed.connect(*made, [&kept](const std::string& text) { kept = text; });
    return made;
  };
  field(new_name_, "NewName", "Name"_t, GuildRules::NAME_MOST)->expand_x();
  field(new_tag_, "NewTag", "Tag"_t, GuildRules::TAG_LEN);
  form->add(button(I18n::fmt("Create · %d diamonds"_t, {GuildRules::CREATE_COST}), GOLDEN))
      ->disabled(!allowed)
      ->on_press(
          [this] { game().act("alliance_create", {{"name", new_name_}, {"tag", new_tag_}}); });
}

// ── The hub ─────────────────────────────────────────────────────────────────────────────────────

void AlliancePage::show_hub() {
  const GameCore& core = game().core;
  show_card();
  const int64_t level = AllianceRules::level(core);
  body_->side()->add<LevelBar>(level, AllianceRules::xp(core), AllianceRules::level_need(level),
                               AllianceRules::LEVEL_MAX);
  Column* notice = card(body_->side(), GAP_TIGHT);
  notice->add(label("Leader's notice: "_t, 22, GOLD))->font(Font::bold());
  notice->add(label(
      I18n::fmt("\"%s\""_t, {MessageArg::message("Help each other build, on Fridays we hit raider "
                                                 "camps together. Join the rallies!"_t)}),
      22, TEXT, true));
  add_help_all("Nobody needs help"_t);
  show_tiles();
  show_log(3, "Recent rallies"_t);
}

void AlliancePage::show_card() {
  // Beside a narrow list the names of the numbers need the room.
  const double emblem = view_shape(tree()->view_size()) == ViewShape::SQUARISH ? 88 : 140;
  const GameCore& core = game().core;
  const std::vector<Standing> all = standings();
  const int64_t key = AllianceRules::index(core);
  const auto mine = std::ranges::find(all, key, &Standing::key);
  const bool known = mine != all.end();
  std::string leader = "—", members;
  if (game().online()) {
    if (known) leader = harmless(mine->record.text("leader", leader));
    members = std::to_string(AllianceRules::guild(core).map<GuildMember>("people").size()) + " / " +
              std::to_string(GuildRules::MAX_PEOPLE);
  } else {
    leader =
        Bots::member(key, 0, static_cast<double>(game().power()), GameDays::for_bots(core)).name;
    members = std::to_string(Bots::MEMBERS + 1) + " / " + std::to_string(OFFLINE_PLACES);
  }

  CardHead head;
  head.picture = icon(PngTex::load_png("ui/emblem/storm_gear.png"), emblem);
  Column* about = head_card(body_->side(), std::move(head));
  about->add(label(full_name(), 26, GOLD, true))->font(Font::bold());
  about->add(pair("Leader"_t, leader, TEXT));
  about->add(pair("Alliance power"_t, grouped_number(known ? mine->power : 0), TEXT));
  about->add(pair("Members"_t, members, TEXT));
  if (game().online()) {
    const int64_t rank = GuildRules::rank(AllianceRules::guild(core), net().my_id());
    const MessageId name = GuildRules::RANK_NAMES[std::clamp<int64_t>(rank, 0, 5)];
    about->add(pair("Your rank"_t, I18n::fmt("R%d · %s"_t, {rank, I18n::text(name)}), TEXT));
  }
  about->add(
      pair("Ranking place"_t, I18n::fmt("%d of %d"_t, {place_among(all), all.size()}), TEXT));
  about->add(pair("Your alliance points"_t, grouped_number(AllianceRules::points(core))));
}

void AlliancePage::add_help_all(Text none) {
  const GameCore& core = game().core;
  const int64_t waiting = AllianceRules::others(core);
  const Text text = waiting > 0 || none.empty()
                        ? Text(I18n::fmt("Help all (%d) · +%d points"_t,
                                         {waiting, AllianceRules::paid_helps(core, waiting) *
                                                       AllianceRules::POINTS_PER_HELP}))
                        : std::move(none);
  body_->column()->add(button(text, GREEN))->disabled(waiting == 0)->on_press([] {
    game().act("alliance_help_all");
  });
}

void AlliancePage::show_tiles() {
  Grid* grid = body_->column()->add<Grid>(2)->gaps(GAP, GAP);
  for (const Section& section : SECTIONS) {
    grid->add(
            wide_tile(PngTex::load_png(section.icon), section.tile, {}, 104, badge_of(section.id)))
        ->on_press(section.id, [this](const auto& id) {
          if (id == "chat") return page_requested("screen.chat", {{"tab", "alliance"}});
          if (id == "guide") return page_requested("screen.guide", {{"topic", "alliance"}});
          body_->enter(id);
        });
  }
}

void AlliancePage::show_log(size_t most, Text title) {
  const GameCore& core = game().core;
  const Views<RallyLogEntry> log = RallyRules::log_list(core);
  if (log.empty()) return;
  Column* rows = section(body_->column(), std::move(title));
  const std::string me = Client::get().chat_board.me();
  for (size_t i = 0; i < std::min(log.size(), most); ++i) {
    const View<RallyLogEntry> entry = log[static_cast<int64_t>(i)];
    const WorldSite* site = WorldMap::site(entry.view("site"));
    const std::string target =
        site ? I18n::fmt("%s Lv. %d"_t,
                         {WorldMap::site_name(site, static_cast<double>(game().power())),
                          entry.whole("level")})
             : I18n::text("Target"_t);
    const Views<> with = entry.list("with");
    const bool win = entry.flag("win");
    std::string who;
    if (with.contains(me)) {
      who = I18n::text(" · with you"_t);
    } else if (!with.empty()) {
      who = I18n::fmt(" · players: %d"_t, {with.size()});
    }
    Row* line = rows->add(row(GAP_TIGHT));
    line->add(label(win ? "★" : "✕", 22, win ? GOLD : LACK));
    line->add(pair(target + " — " + I18n::text(win ? "victory"_t : "retreated"_t) + who,
                   harmless(entry.text("leader")), DIM))
        ->expand_x();
  }
}

}  // namespace kelbrin
