// How the parts of the client work together.
#include "online/net.h"

#include <utility>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/command_line.h"
#include "core/format.h"
#include "core/log.h"
#include "game/change_topic.h"
#include "game/game.h"
#include "game/i18n.h"
#include "game/rules/base_rules.h"
#include "online/demonstration.h"

namespace kelbrin {

const MessageRow<Net> Net::MESSAGES[] = {
    on<&Net::on_welcome>,
    on<&Net::on_duel_start>,
    on<&Net::on_state>,
};

Net::Net(const CommandLine& line) : session(line) {
  quiet_ = DEBUG_BUILD && line.has("net-quiet");
  demo_ = line.has("net-demo");
  demo_march_ = line.has("net-demo-march");
  session.hooks = {
      .on_message = [this](const View<>& message) { return on_message(message); },
      .on_lost = [this](bool was_connected) { on_lost(was_connected); },
      .open_sign_in = [this] { open_sign_in(); },
      .awaits_answer = [this] { return own_game_.awaits_answer(); },
      .in_duel = [this] { return !duels.duel.empty(); },
  };
  others.changed.connect(*this, [this] { changed.raise(); });
  // Names and faces stand beside the lines.
  others.looks_changed.connect(*this, [this] {
    chat.world_chat_changed.raise();
    chat.admin_chat_changed.raise();
  });
}

// Waiting tasks hold on to members.
Net::~Net() {
  drop_tasks();
}

void Net::set_game(Game* game) {
  game_ = game;
  for (NetPart* part : std::initializer_list<NetPart*>{&others, &chat, &duels, &own_game_})
    part->set_game(game);
}

void Net::frame() {
  if (!enabled()) return;
  const double now = clock().awake();
  const double seconds = last_frame_ < 0 ? 0 : now - last_frame_;
  last_frame_ = now;
  duels.frame(seconds);
  ask_for_scene();
  session.frame(seconds);
  own_game_.frame(seconds);
  others.frame(seconds);
  waits_.advance(seconds);
}

double Net::shown_silence() const {
  return quiet_ || duels.duel_live() ? 0 : session.silence();
}

Task<CommandResult> Net::request(CommandName command, View<CommandArgs> args) {
  return own_game_.request(command, std::move(args));
}

// ── What concerns several parts ─────────────────────────────────────────────────────────────────

// Of a welcome each part takes its share, the world before the state that lives in it.
bool Net::on_message(const View<>& message) {
  bool read = duels.on_message(message);
  read |= others.on_message(message);
  read |= own_game_.on_message(message);
  read |= chat.on_message(message);
  read |= hand_out(MESSAGES, *this, message);
  return read;
}

void Net::on_welcome(const View<Wire::Welcome>&) {
  if (const std::string who = my_id(); std::exchange(player_, who) != who) {
    chat.admin_chat = {};  // else what the admin has written to him long ago looks new
    duels.duel_invite = Dict();
  }
  if (game_) {
    const Cell home = game_->core.home_cell;
    log_info("net", fill("в мире: база на (%d, %d), других игроков %d, штаб %d",
                         {home.x, home.y, others.players.size(), BaseRules::hq(game_->core)}));
  }
  changed.raise();
  if (demo_march_ && game_) start(Demonstration::march(*this, *game_, waits_));
}

void Net::on_state(const View<Wire::State>& message) {
  if (demo_ && game_ && message.list("topics").contains(ChangeTopic::WORLD))
    Demonstration::log_world(*game_);
}

void Net::on_lost(bool was_connected) {
  duels.on_lost();
  own_game_.on_lost();
  chat.on_lost();
  if (was_connected && game_ && session.unheard())
    game_->notice(I18n::text("Connection dropped — the action may not have arrived"_t));
  if (was_connected) changed.raise();
}

// ── Scenes ──────────────────────────────────────────────────────────────────────────────────────

void Net::open_sign_in() {
  wanted_scene_ = SIGN_IN_SCENE;
  ask_for_scene();
}

void Net::on_duel_start(const View<Wire::DuelStart>&) {
  wanted_scene_ = DUEL_SCENE;
  ask_for_scene();
}

// It may have begun while the screen for the one before was still on its way.
void Net::duel_opens() {
  if (wanted_scene_ == DUEL_SCENE) wanted_scene_ = {};
}

// A change of scene that is asked for during another one is lost, so the wish stays until it is
// granted. That for signing in stays until somebody has: a change that was under way already may
// lead him away from there.
void Net::ask_for_scene() {
  if (wanted_scene_.empty() || !screens_) return;
  if (wanted_scene_ == DUEL_SCENE) {
    if (!duels.duel_live() || screens_->change_scene(DUEL_SCENE)) wanted_scene_ = {};
  } else if (connected()) {
    wanted_scene_ = {};
  } else if (!screens_->stays_for_sign_in()) {
    duels.duel = Dict();
    screens_->change_scene(SIGN_IN_SCENE);
  }
}

}  // namespace kelbrin
