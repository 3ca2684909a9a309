#include "shell/client.h"

#include <algorithm>

#include "core/page.h"
#include "core/side_files.h"
#include "engine/tree.h"
#include "kit/curtain.h"
#include "kit/deed_rest.h"
#include "kit/dev_mode.h"
#include "shell/save_notice.h"
#include "shell/splash_screen.h"
#include "shell/studio_intro.h"

namespace kelbrin {

namespace {
Client* running = nullptr;
}

Client::Client(const CommandLine& line)
    : content(line),
      net(line),
      game(GameSetup::from(line, net.enabled()), &net),
      chat_board(net, game) {
  running = this;
  name("Client");
  pause(Pause::RUNS);
  frame_steps(true);
  early_input(net.enabled());
  net.set_game(&game);
  net.set_screens(this);
  status_ = add<NetStatus>();
  status_->retry_chosen.connect(*this, [this] { net.session.retry(); });
  // Online the file only shows the last state until the server answers.
  if (!game.online()) add<SaveNotice>();
  net.session.hooks.content_checked = [this] { return content.boot_done(); };
}

Client::~Client() {
  if (running == this) running = nullptr;
}

Client& Client::get() {
  return *running;
}

void Client::on_enter() {
  tree()->noticed.connect(this, &Client::hear);
  game.commanded.connect(*this,
                         [this](const Answer<CommandResult>& answer) { start(follow(answer)); });
  // Whoever has left the page of settings takes it for saved.
  net.session.password_lost.connect(
      *this, [this] { game.notice(tr("The new password was not saved"_t)); });
  if (DevMode* switches = DevMode::find()) {
    switches->time_scale_changed.connect(*this, [this](double scale) { game.speed = scale; });
  }
  // A duel is called off when one side takes too long to load, so what it shows comes ahead, and
  // stays for a minute.
  const auto duel_files = [] {
    const Scene* duel = scenes().find(Net::DUEL_SCENE);
    return duel && duel->resources ? duel->resources() : Resources();
  };
  net.duels.duel_likely.connect(
      *this, [this, duel_files] { after(60, [held = Loader::load(duel_files())] {}); });
  net.duels.at_hand = [duel_files] {
    return std::ranges::all_of(duel_files(),
                               [](const Resource& file) { return is_at_hand(file.path); });
  };
  // The server tells of a duel that still runs once more when the link is back.
  if (auto* curtain = Curtain::find()) {
    curtain->given_up.connect(*this, [this](const std::string& scene) {
      if (scene == Net::DUEL_SCENE) net.duels.duel = Dict();
      game.notice(tr(CloudCurtain::GIVEN_UP));
    });
  }
  // Every view picks up the new content when it is built again.
  content.reload_wanted.connect(*this, [this] { change_scene(tree()->stage().path()); });
}

void Client::on_frame(double seconds) {
  content.frame();
  net.frame();
  game.frame(seconds);
  status_->show_state(net.shown_silence(), net.session.obstacle(), seconds);
}

void Client::on_early_input(InputEvent& event) {
  if (event.pressed) net.session.touched();
}

void Client::hear(Notice notice) {
  switch (notice) {
    case Notice::CLOSE:
    case Notice::PAUSED:
    case Notice::FOCUS_LOST:
      game.suspend();
      SideFiles::finish();
      break;
    case Notice::RESUMED:
    case Notice::FOCUS_GAINED:
      game.resume();
      break;
  }
}

// The button whose press gave the command rests until the answer, which may close its page under an
// impatient finger. What is paid for is never bought twice by a double tap, even if the same offer
// stands there again.
Task<> Client::follow(Answer<CommandResult> answer) {
  Input& input = tree()->input();
  Control* tapped = input.tapped();
  if (!tapped) co_return;
  const Vec2 at = input.pointer();
  if (auto* button = tapped->as<Button>()) DeedRest::attach(*button, answer);
  const CommandResult result = co_await answer;
  result["paid"].flag() ? input.renew(at) : input.answer(at);
}

bool Client::stays_for_sign_in() const {
  const std::string& path = tree()->stage().path();
  if (path == StudioIntro::SCENE || path == SplashScreen::SCENE) return true;
  const Scene* scene = scenes().find(path);
  return scene && scene->offline;
}

bool Client::change_scene(std::string_view scene) {
  Curtain* curtain = Curtain::find();
  if (!curtain || curtain->busy()) return false;
  curtain->change_scene(std::string(scene));
  return true;
}

}  // namespace kelbrin
