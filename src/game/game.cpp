#include "game/game.h"

#include <algorithm>
#include <ranges>

#include "core/clock.h"
#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "game/commands.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/stats.h"
#include "game/rules/time_rules.h"
#include "game/unread_news.h"

namespace kelbrin {
namespace {

bool is_quiet(const View<CommandArgs>& args) {
  return args.flag("quiet");
}

// Seconds since 1970 that no game clock reaches.
constexpr double CLOCK_END = 1e11;

}  // namespace

GameSetup GameSetup::from(const CommandLine& line, bool online) {
  std::string path = line.value("save");
  if (path.empty()) {
    path = user_files().full_path(online ? "kelbrin_online.json" : "kelbrin_save.json");
  } else if (!online && !Folder(".").exists(path)) {
    // Else a misspelt name looks like a lost game.
    log_info("game", path + " is not there yet: a new game begins");
  }
  return {online, path};
}

Game::Game(GameSetup setup, GameLink* link)
    : link_(link), online_(setup.online), file_(setup.save_path) {
  core_.hide_free_bases = online_;
  load();
  if (!online_) {
    messages().changed.connect(*this, [this] { GameCommands::translate_name(core_); });
  }
}

int64_t Game::power() const {
  return Stats::power(core_);
}

void Game::load() {
  if (Result<Dict> saved = file_.read()) {
    core_.state = *saved;
    take_over();
  } else {
    GameCommands::start_new(core_);
  }
  // Without its clock a game would stand still for good.
  if (core_.now() <= 0 || core_.now() > CLOCK_END) core_.state.set("clock", clock().unix_time());
  const double now = clock().unix_time();
  pass_time(now - core_.state.num("saved_unix", now));
  caught_up_ = device_time();
  if (!online_) GameCommands::tick(core_);
  core_.touch(ChangeTopic::ALL);
  flush();
}

// Brings records of older versions up to date.
void Game::take_over() {
  MarchRules::migrate_world(core_);
  AllianceRules::migrate(core_);
}

void Game::frame(double seconds) {
  catch_up();
  rules_timer_ += seconds;
  if (rules_timer_ >= RULES_STEP && !online_) {
    rules_timer_ = 0;
    GameCommands::tick(core_);
  }
  flush();
  if (file_.busy()) return;
  const double steady = clock().steady();
  if (save_at_ < 0 && file_.trouble().unsaved) save_at_ = save_by_ = steady + SAVE_AGAIN;
  if (save_at_ >= 0 && steady >= save_at_) start_saving();
}

// A player of a server may set his clock as he likes: the server's goes on.
double Game::device_time() const {
  return online_ ? clock().awake() : clock().unix_time();
}

void Game::pass_time(double seconds) {
  if (seconds > 0) core_.advance(std::min(seconds, MAX_CATCH_UP) * speed);
}

void Game::catch_up() {
  const double now = device_time();
  pass_time(now - std::exchange(caught_up_, now));
}

// Listeners may change the game again and come back here: each pass takes what waits at that
// moment.
void Game::flush() {
  const bool time_tells = core_.now() >= next_change_;
  if (time_tells || !core_.dirty.empty()) next_change_ = TimeRules::next_change(core_);
  if (time_tells) changed.raise(std::string(ChangeTopic::TIME));
  if (!core_.dirty.empty()) {
    for (const std::string& topic : std::exchange(core_.dirty, {})) changed.raise(topic);
    const double now = clock().steady();
    if (save_at_ < 0) save_by_ = now + LONGEST_UNSAVED;
    save_at_ = std::min(now + SAVE_DELAY, save_by_);
  }
  for (const Value& one : std::exchange(core_.notices, {})) {
    const View<> note = one.is_dict() ? one.dict() : View<>{{I18n::NOTE_FIELDS.text, one}};
    notice.raise(I18n::show(note, I18n::NOTE_FIELDS));
  }
  for (const RewardEntry& entry : std::exchange(core_.rewards, {}))
    rewarded.raise(entry.title.text(), entry.items);
  tell_news();
}

// What happened while the game was closed waits for the HUD, which comes later.
void Game::tell_news() {
  if (!news_posted.receivers()) return UnreadNews::thin_out(core_.news, now());
  for (const View<>& item : std::exchange(core_.news, {})) news_posted.raise(item);
}

void Game::save() {
  start_saving();
  file_.finish();
}

void Game::start_saving() {
  save_at_ = -1;
  core_.state.set("saved_unix", clock().unix_time());
  file_.start_writing(to_json(core_.state));
}

CommandResult Game::act(CommandName command, const View<CommandArgs>& args) {
  if (!online_) return run_here(command, args);
  if (!link_ || !link_->connected()) return lost_link(args);
  send(command, args);
  return CommandResult::done({{"pending", true}});
}

Task<CommandResult> Game::request(CommandName command, View<CommandArgs> args) {
  if (!online_) co_return run_here(command, args);
  if (!link_ || !link_->connected()) co_return lost_link(args);
  co_return co_await send(command, args);
}

CommandResult Game::run_here(CommandName command, const View<CommandArgs>& args) {
  const CommandResult result = GameCommands::run(core_, command, args);
  if (!result && !result.error().empty() && !is_quiet(args)) core_.notify(result.error());
  Answer<CommandResult> answer;
  answer.give(result);
  commanded(answer);
  flush();
  return result;
}

View<CommandArgs> Game::asked(CommandName command) const {
  for (const Deed& deed : unanswered_ | std::views::reverse) {
    if (deed.command == command) return deed.args;
  }
  return {};
}

Answer<CommandResult> Game::send(CommandName command, const View<CommandArgs>& args) {
  for (const Deed& deed : unanswered_ | std::views::reverse) {
    if (deed.command == command && deed.args == args) {
      const Answer<CommandResult> answer = deed.answer;
      commanded(answer);
      return answer;
    }
    if (GameCommands::exclude({deed.command, deed.args}, {command, args})) {
      Answer<CommandResult> unheard;
      unheard.give({});
      return unheard;
    }
    // This tank, that one, and this one again.
    if (deed.command == command) break;
  }
  // Callers may go on changing their arguments.
  const Deed deed{command, args.deep_copy(), {}};
  unanswered_.push_back(deed);
  start(fetch_answer(deed));
  commanded(deed.answer);
  return deed.answer;
}

Task<> Game::fetch_answer(Deed deed) {
  const CommandResult result = co_await link_->request(deed.command, deed.args);
  // The oldest of them: the same may have been given once more, after another one between.
  unanswered_.erase(std::ranges::find_if(unanswered_, [&deed](const Deed& one) {
    return one.command == deed.command && one.args == deed.args;
  }));
  if (!result && !is_quiet(deed.args)) {
    notice.raise(
        I18n::show(result.record(), I18n::ERROR_FIELDS, "The server rejected the action"_t));
  }
  deed.answer.give(result);
}

CommandResult Game::lost_link(const View<CommandArgs>& args) {
  if (!is_quiet(args)) notice.raise(I18n::text(GameLink::LOST));
  return CommandResult::refused(GameLink::LOST);
}

void Game::apply_server(const ServerSnapshot& snapshot) {
  core_.state = snapshot.state.copy();
  core_.shared_world = true;
  const std::string who = link_ ? link_->my_id() : std::string();
  if (std::exchange(core_.who, who) != who) core_.news.clear();  // told to somebody else
  caught_up_ = device_time();
  for (const Value& topic : snapshot.topics) core_.touch(topic.view());
  for (size_t i = 0; i < snapshot.notices.size(); ++i) {
    const Value& note = i < snapshot.notice_keys.size() ? snapshot.notice_keys[i] : NOTHING;
    core_.notify(note.is_dict() ? note : snapshot.notices[i]);
  }
  for (const View<GivenReward> reward : snapshot.rewards)
    core_.rewards.push_back({Message::read(reward, I18n::TITLE_FIELDS), reward.dict("items")});
  for (const View<NewsItem> item : snapshot.news) core_.news.push_back(item);
  flush();
}

void Game::set_clock_within(double earliest, double latest) {
  const double now = core_.now();
  if (now >= earliest && now <= latest) return;
  core_.state.set("clock", earliest);
  if (now > latest) next_change_ = 0;  // pages may show what is still to come
}

void Game::claim_site(std::string_view site, std::string_view player) {
  core_.claimed.set(site, player);
}

void Game::load_state(const View<>& state) {
  core_.state = state.copy();
  take_over();
  restart();
}

void Game::reset() {
  GameCommands::start_new(core_);
  restart();
}

// Saves the state that was just put in place and has every view rebuilt.
void Game::restart() {
  core_.dirty.clear();
  caught_up_ = device_time();
  save();
  core_.touch(ChangeTopic::ALL);
  flush();
}

}  // namespace kelbrin
