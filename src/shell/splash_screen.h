// The loading screen: waits for content updates, loads the game shell and its first field, builds
// the shell under its own cover, lets it run for a moment and then offers Start. It is also where
// the player signs in, so the session comes back here.
//
//   cover        art, logo, Start, loading box, build line; above the shell built beneath it
//   form         over the cover, while the server waits for somebody to sign in
//   language     a switch in the corner, shown together with Start or the form
#pragma once

#include "core/message_id.h"
#include "engine/loader.h"
#include "engine/picture.h"
#include "engine/range.h"
#include "shell/exit_confirm.h"

namespace kelbrin {

class Button;
class Column;
class GameShell;
class Label;
class RegisterDialog;

class SplashScreen : public Element {
 public:
  static constexpr std::string_view SCENE = "screens/splash";
  static constexpr double CHECK_WAIT = 4;  // seconds, for the content updater's check
  // Shares of the bar: loading, then preparing the base; the rest is the shell's first frames.
  static constexpr double SHARE_SCENES = 0.4, SHARE_DATA = 0.45;
  static constexpr int SETTLE_FRAMES = 8;
  static constexpr double FADE_SEC = 0.35;
  static constexpr double FORM_GAP = 8;  // between logo and form
  static constexpr double LANG_EDGE = 32, LANG_W = 180;

  // `ahead` is what the program has begun to load for it; it lets go of that with its own loads.
  explicit SplashScreen(std::vector<LoadingRef> ahead = {});
  std::string_view kind() const override { return "SplashScreen"; }
  // What it shows in a view of that shape.
  static Resources pictures(Vec2 view);

  // Everything is loaded and Start is there.
  bool ready_to_start() const { return ready_; }
  // What Start does.
  void enter_game();

 protected:
  void on_ready() override;
  void on_leave() override;
  void on_frame(double seconds) override;
  void on_unhandled_input(InputEvent& event) override;

 private:
  void build_cover();
  void build_language_switch();
  void show_language(bool on);
  void fit();

  // The steps, in order.
  Task<> run();
  Task<> greet_page();
  Task<> update_content();
  Task<> load();
  Task<> build_shell();
  void offer_start();

  void host_form();

  void set_stage(MessageId stage);
  void raise_bar(double share);
  void write_label();
  void write_build();
  void back();

  Layer* cover_;
  Control* ground_;
  Picture* art_;
  Picture* logo_;
  Button* start_;
  Column* loading_;
  Label* label_;
  ProgressBar* bar_;
  Label* build_;
  Layer* language_;
  Control* language_room_;
  ExitConfirm* exit_;

  MessageId stage_;
  double stage_began_ = 0;             // 0: with the program
  std::vector<LoadingRef> resources_;  // until the game holds them itself
  Weak<GameShell> shell_;              // ours until the player enters
  Weak<RegisterDialog> form_;          // while the server waits for somebody to sign in
  Animation entrance_;
  bool ready_ = false, leaving_ = false;
  bool form_shown_ = false, enters_itself_ = false;  // once signed in, nobody presses Start
};

}  // namespace kelbrin
