#include "shell/hud_feed.h"

#include <algorithm>

#include "core/format.h"
#include "engine/waits.h"
#include "game/lang.h"
#include "game/rules/quest_rules.h"
#include "game/rules/war_rules.h"
#include "shell/alarm_lamp.h"
#include "shell/chat_bar.h"
#include "shell/client.h"
#include "shell/hud_chrome.h"
#include "shell/hud_header.h"
#include "shell/hud_notices.h"
#include "shell/march_panel.h"
#include "shell/news_banner.h"
#include "shell/page_window.h"
#include "shell/quest_panel.h"
#include "shell/quest_strip.h"
#include "shell/toast.h"

namespace kelbrin {

namespace {

using namespace ChangeTopic;

constexpr std::string_view HEADER_TOPICS[] = {RES,   PROFILE, POWER,  ALL,     MARCHES,
                                              SLOTS, TROOPS,  HEROES, RESEARCH};
constexpr std::string_view QUEST_TOPICS[] = {QUESTS,   SLOTS,    BUILDS,   ALL,   TROOPS, HEROES,
                                             CONQUEST, ALLIANCE, RESEARCH, POWER, MARCHES};
constexpr std::string_view DRAWER_TOPICS[] = {MARCHES, BUILDS, SLOTS,    RESEARCH, TRAINING,
                                              WOUNDED, HEROES, ALLIANCE, ALL};
constexpr std::string_view NOTICE_TOPICS[] = {EVENTS, HEROES, CONQUEST, ALLIANCE, MAIL,
                                              TROOPS, ALL,    ITEMS,    PROFILE};

template <size_t N>
bool is_one_of(std::string_view topic, const std::string_view (&topics)[N]) {
  return std::ranges::find(topics, topic) != std::end(topics);
}

}  // namespace

void HudFeed::on_ready() {
  game().changed.connect(*this, [this](const std::string& topic) { hear(topic); });
  game().notice.connect(*this,
                        [this](const std::string& text) { hud_.show_toast(text, Toast::SHORT); });
  game().rewarded.connect(*this, [this](const Text& title, const RewardBundle& items) {
    hud_.show_reward(title, items);
  });
  parts_.news->now = [] { return game().now(); };
  game().news_posted.connect(*this, [this](const View<>& item) { parts_.news->push(item); });
  Client::get().content.notice.connect(*this, [this](const Text& text) { hud_.show_toast(text); });
  lang().changed.connect(*this, [this](const std::string&) { refresh_all(); });
  Chats& chat = net().chat;
  for (Signal<>* signal :
       {&chat.world_chat_changed, &chat.admin_chat_changed, &chat.chats_changed}) {
    signal->connect(this, &HudFeed::refresh_chat);
  }
  chat.calls_changed.connect(this, &HudFeed::refresh_notices);
  net().duels.duel_changed.connect(this, &HudFeed::refresh_notices);
  for (Signal<>* signal : {&net().duels.duel_changed, &net().duels.arena_changed}) {
    signal->connect(this, &HudFeed::show_awaited);
  }
  hud_.overlay_changed.connect(*this, [this](bool) { show_awaited(); });
  refresh_all();
  start(tick());
}

// Also what no topic tells, such as rewards that fall due, comes to light within a second.
Task<> HudFeed::tick() {
  for (;;) {
    co_await seconds(1);
    tell_of_newer_game();
    refresh_notices();
    refresh_chat();
    parts_.drawer->refresh();
    if (parts_.quests->visible()) refresh_quests();  // it tells how long a build takes
  }
}

// Below the splash or a page nobody reads it: then it is told once more.
void HudFeed::tell_of_newer_game() {
  constexpr int READING = 3;  // seconds
  bool& untold = Client::get().content.newer_game;
  if (!untold || !hud_.reachable() || hud_.is_overlay_open()) {
    newer_game_shown_ = 0;
    return;
  }
  if (newer_game_shown_ == 0)
    hud_.show_toast("A new game version is out — update to unlock everything new"_t);
  if (++newer_game_shown_ > READING) untold = false;
}

void HudFeed::hear(std::string_view topic) {
  // Below the splash cards wait, and somebody else may sign in there.
  if (const std::string& who = game().core.who; who != player_) {
    player_ = who;
    parts_.news->forget();
  }
  if (is_one_of(topic, HEADER_TOPICS)) parts_.header->refresh();
  if (is_one_of(topic, QUEST_TOPICS)) refresh_quests();
  if (is_one_of(topic, NOTICE_TOPICS)) refresh_notices();
  if (is_one_of(topic, DRAWER_TOPICS)) parts_.drawer->refresh();
}

void HudFeed::refresh_all() {
  hear(ALL);
  refresh_chat();
  show_awaited();
}

void HudFeed::refresh_quests() {
  const GameCore& core = game().core;
  const std::optional<QuestBoardRow> main = QuestBoard::main(core);
  parts_.strip->set_row(main);
  // It comes and goes with the rest of the HUD.
  parts_.strip->visible(main && parts_.header->visible());
  const std::optional<QuestBoardRow> builder = QuestBoard::builder(core);
  const auto listed = [](const std::optional<QuestBoardRow>& row) {
    return row ? std::vector{*row} : std::vector<QuestBoardRow>();
  };
  parts_.quests->set_rows(listed(main), listed(builder));
  hud_.set_notice("quest", QuestRules::has_claimable(core));
  if (main && !main->done) hud_.show_hint(QuestRules::current(core)->tip);
}

void HudFeed::refresh_notices() {
  const GameCore& core = game().core;
  for (const HudNotice& notice : hud_notices()) {
    hud_.set_badge(notice.place, notice.count(core), notice.number);
  }
  refresh_alarms();
}

void HudFeed::refresh_alarms() {
  const View<Wire::DuelInvite>& invitation = net().duels.duel_invite;
  parts_.lamp->show_alerts(WarAlerts::blinking(game().core, urgent_calls(net().chat.calls),
                                               {invitation.text("from"), invitation.text("name")}));
  if (!WarRules::attacks(game().core).empty()) {
    hud_.show_hint("attack");
  } else if (WarAlerts::urgent(game().core)) {
    hud_.show_hint("rally");
  }
}

// Pages say it themselves or have no room for it.
void HudFeed::show_awaited() {
  hud_.keep_toast(hud_.is_overlay_open() ? std::string() : net().duels.awaited());
}

void HudFeed::refresh_chat() {
  parts_.chat->refresh();
  const bool reading = hud_.is_overlay_open() && hud_.pages().screen() == "screen.chat";
  hud_.set_notice("chat", !reading && Client::get().chat_board.has_new());
}

}  // namespace kelbrin
