#include "shell/splash_screen.h"

#include <cmath>
#include <optional>

#include "content/build_info.h"
#include "core/build_facts.h"
#include "core/clock.h"
#include "core/format.h"
#include "core/log.h"
#include "core/message_id.h"
#include "core/messages.h"
#include "draw/late_picture.h"
#include "engine/app.h"
#include "engine/loader.h"
#include "engine/painter.h"
#include "engine/waits.h"
#include "game/lang.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"
#include "kit/selectors.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "kit/view_shape.h"
#include "shell/client.h"
#include "shell/game_shell.h"
#include "shell/hud_chrome.h"
#include "shell/register_dialog.h"
#include "shell/web_page.h"

namespace kelbrin {

namespace {

constexpr std::string_view ART = "ui/splash.png", WIDE_ART = "ui/splash_wide.jpg",
                           LOGO = "ui/logo.png";
// Top and bottom of the room for the logo, in shares of the view's height.
struct Band {
  float top, bottom;
};
constexpr Band LOGO_BAND{0.55f, 0.81f}, LOGO_BAND_TOP{0.02f, 0.3f};
// On a tablet held upright it would hide the tank: there it stands above, below the language.
constexpr Band LOGO_BAND_TABLET{0.11f, 0.36f};
// Over the form; in a tall view the language has no room beside it, only above.
constexpr Band LOGO_BAND_FORM{0.08f, 0.24f}, LOGO_BAND_FORM_TOP{0.015f, 0.2f};
// Where Start and the loading box have their middle, likewise: between the logo of a tall view and
// the lower edge.
constexpr float FOOT = 0.905f;
// In browsers the page fills the bar so far until the program is up (web/page.js).
constexpr double BEGUN = BROWSER_BUILD ? 50 : 0;  // percent

bool is_wide(Vec2 view) {
  return view.x > view.y;
}

std::string_view art_for(Vec2 view) {
  return is_wide(view) && Texture::exists(WIDE_ART) ? WIDE_ART : ART;
}

}  // namespace

SplashScreen::SplashScreen(std::vector<LoadingRef> ahead) : resources_(std::move(ahead)) {
  pause(Pause::RUNS);  // it dissolves also when the game below has to wait for the server
  build_cover();
  build_language_switch();
  exit_ = add<ExitConfirm>();
}

Resources SplashScreen::pictures(Vec2 view) {
  return {art_for(view), LOGO};
}

void SplashScreen::build_cover() {
  cover_ = add<Layer>(UiLayers::SPLASH);
  // The ground hides the shell that is built below, and keeps touches from it.
  ground_ = cover_->add<ColorRect>(Chrome::PAGE)->fill()->pointer(Pointer::STOP);
  ground_->join(Painter::OPAQUE);
  art_ = cover_->add<Picture>()->picture_fit(PictureFit::COVER)->fill()->pointer(Pointer::IGNORE);
  logo_ = cover_->add<Picture>(Texture::load(LOGO))->pointer(Pointer::IGNORE);

  start_ = cover_->add(UiKit::button("Start"_t, "ButtonCta", {340, 96}, 36));
  start_->name("Start")->visible(false);
  start_->on_press([this] { enter_game(); });

  loading_ = cover_->add<Column>()->gap(UiKit::GAP_TIGHT);
  label_ = loading_->add(UiKit::label({}, 24))
               ->font(Font::bold())
               ->outline(5, Chrome::PAGE.with_opacity(0.75f));
  label_->align(TextAlign::CENTRE);
  bar_ = loading_->add<ProgressBar>(0, 100)->look("LoadingProgress")->least({0, 30});

  build_ =
      cover_->add(UiKit::label({}, 17, Chrome::LINE))->outline(3, Chrome::PAGE.with_opacity(0.6f));
}

void SplashScreen::build_language_switch() {
  language_ = add<Layer>(UiLayers::LANG)->visible(false);
  language_room_ = language_->add<Control>()->pointer(Pointer::IGNORE);
  auto* choice = language_room_->add<Segmented>()->name("Language")->pin(TOP_RIGHT, {LANG_W, 0});
  std::vector<Option> options;
  for (const Lang::Choice& item : lang().items(true)) {
    options.push_back({std::string(item.id), std::string(item.title)});
  }
  choice->set_items(std::move(options));
  choice->select(lang().locale());
  choice->selected.connect(*this, [](const std::string& id) { lang().set_locale(id); });
}

void SplashScreen::on_ready() {
  if (App* app = App::current()) app->quit_on_back(false);
  tree()->back_requested.connect(this, &SplashScreen::back);
  unhandled_input(true);
  tree()->view_resized.connect(this, &SplashScreen::fit);
  fit();
  lang().changed.connect(*this, [this](const std::string&) {
    write_build();
    write_label();
  });
  write_build();
  stage_ = "LOADING"_t;
  bar_->value(BEGUN);
  write_label();
  frame_steps(true);
  start(greet_page());
  start(run());
}

void SplashScreen::on_leave() {
  entrance_.stop();
  WebPage::ready();  // whoever left before the picture came sees the game all the same
  tree()->back_requested.disconnect(*this);
  if (leaving_) return;
  // The scene changed before the player entered: nobody else knows the shell below.
  if (GameShell* shell = shell_.get()) shell->free();
}

void SplashScreen::fit() {
  const Vec2 view = tree()->view_size();
  const std::string_view art = art_for(view);
  if (!art_->texture() || art_->texture()->path() != art) art_->texture(Texture::load(art));

  const bool wide = is_wide(view);
  const Band free = wide ? LOGO_BAND_TOP : is_tall(view) ? LOGO_BAND : LOGO_BAND_TABLET;
  const Band band = !form_shown_ ? free : wide ? LOGO_BAND_FORM_TOP : LOGO_BAND_FORM;
  logo_->anchors({0, band.top, 1, band.bottom})->offsets({});
  constexpr float BAR_WIDTH = 560;
  start_->anchors({0.5f, FOOT, 0.5f, FOOT})->offsets({})->growth(CENTRE);
  loading_->anchors({0.5f, FOOT, 0.5f, FOOT})
      ->offsets({-BAR_WIDTH / 2, 0, BAR_WIDTH / 2, 0})
      ->growth(CENTRE);

  // The build line lies below Start, or in the corner where there is no room for both.
  const Edges safe = SafeInsets::margins(tree());
  constexpr double LEAST_FOOT = 100;
  const bool beside = view.y * (1 - FOOT) < LEAST_FOOT;
  build_->align(beside ? TextAlign::LEFT : TextAlign::CENTRE);
  build_->anchors({0, 1, 1, 1})->offsets({beside ? 20 + safe.left : 0, -36, 0, -12});

  language_room_->fill({0, float(LANG_EDGE) + safe.top, float(LANG_EDGE) + safe.right, 0});
}

// ── The steps ───────────────────────────────────────────────────────────────────────────────────

// The page around the game shows the same picture, and goes once this one is drawn.
Task<> SplashScreen::greet_page() {
  constexpr double LONGEST = 10;  // seconds
  const auto is_here = [](const Picture* picture) {
    return !picture->texture() || !is_coming(*picture->texture());
  };
  co_await until([&] { return is_here(art_) && is_here(logo_); }, LONGEST);
  co_await real_seconds(Loader::Rush::FRAME);
  WebPage::ready();
}

Task<> SplashScreen::run() {
  co_await update_content();
  co_await load();
  if (scenes().exists(GameShell::SCENE)) co_await build_shell();
  raise_bar(1);
  resources_.clear();
  offer_start();
}

Task<> SplashScreen::update_content() {
  ContentPack& content = Client::get().content;
  if (content.boot_done()) co_return;
  set_stage("CHECKING FOR UPDATES"_t);
  co_await until([&content] { return !content.is_checking(); }, CHECK_WAIT);
  if (!content.is_downloading()) co_return;

  label_->text("UPDATING..."_t);
  const auto listening = content.progress.connect(*this, [this](int64_t received, int64_t total) {
    constexpr double MIB = 1048576;
    if (total <= 0) return;
    bar_->value(clamp01(double(received) / double(total)) * 100);
    label_->text(fill(tr("UPDATING %.1f / %.1f MB"_t), {received / MIB, total / MIB}));
  });
  co_await until([&content] { return content.boot_done(); });
  content.progress.disconnect(listening);
  bar_->value(BEGUN);
  write_label();
}

Task<> SplashScreen::load() {
  const LoadingRef field = Loader::load(GameShell::boot_resources());
  resources_.push_back(field);
  const auto waits_for_server = [] { return net().enabled() && !net().connected(); };
  std::optional<Loader::Rush> rush;
  while (!field->done() || waits_for_server()) {
    rush.reset();
    if (!form_ && !field->done()) rush.emplace();  // whoever types wants to see it
    set_stage(field->done() ? "CONNECTING TO SERVER"_t : "LOADING RESOURCES"_t);
    raise_bar(SHARE_SCENES * field->progress());
    co_await next_frame();
  }
  rush.reset();
  for (const std::string& path : field->failed()) {
    log_error("scene", fill("resource %s failed to load", {path}));
  }
  if (const BackgroundTaskRef warming = GameShell::warm_up_boot()) {
    while (!warming->done()) {
      raise_bar(SHARE_SCENES + SHARE_DATA * warming->progress());
      co_await next_frame();
    }
  }
  raise_bar(SHARE_SCENES + SHARE_DATA);
  co_await frames(2);
}

Task<> SplashScreen::build_shell() {
  set_stage("BUILDING GAME"_t);
  co_await next_frame();  // so that the label shows before the work
  auto shell = std::make_unique<GameShell>();
  shell->hud().reachable(false);  // the splash lies above and answers the back action itself
  shell_ = shell.get();
  tree()->root().add(std::move(shell));
  for (int frame = 1; frame <= SETTLE_FRAMES; ++frame) {
    co_await frames(1);
    // Once drawn, its pictures are on the graphics card; below the cover nobody sees more of it.
    if (GameShell* built = shell_.get()) built->opacity(0);
    raise_bar(SHARE_SCENES + SHARE_DATA + (1 - SHARE_SCENES - SHARE_DATA) * frame / SETTLE_FRAMES);
  }
}

void SplashScreen::offer_start() {
  ready_ = true;
  set_stage({});
  loading_->visible(false);
  if (enters_itself_ || form_shown_) return;
  entrance_ = Chrome::slide_fade_in(this, start_, 0, 0, true);
  show_language(true);
}

void SplashScreen::show_language(bool on) {
  if (on == language_->visible()) return;
  language_->visible(on)->opacity(0);
  if (on) animate(this).to(opacity_of(language_), 1, FADE_SEC);
}

// ── The form ────────────────────────────────────────────────────────────────────────────────────

void SplashScreen::on_frame(double) {
  if (leaving_) return;
  host_form();
  // Whoever is being asked whether to leave answers that first.
  if (ready_ && enters_itself_ && !form_shown_) enter_game();
}

// The server may ask at any moment, also when Start is there already.
void SplashScreen::host_form() {
  if (!form_ && net().session.register_pending) form_ = add<RegisterDialog>();
  loading_->opacity(form_ ? 0 : 1);
  if (form_ && form_->is_open()) {
    if (!form_shown_) {
      form_shown_ = true;
      fit();
      show_language(true);
    }
    form_->dock_below(logo_->view_transform().bounds(logo_->drawn_rect()).bottom() + FORM_GAP);
    entrance_.stop();
    start_->visible(false);
  } else if (form_shown_) {
    form_shown_ = false;
    enters_itself_ = true;
    fit();
    show_language(false);
  }
}

void SplashScreen::enter_game() {
  if (leaving_ || exit_->is_open()) return;
  leaving_ = true;
  Stage& stage = tree()->stage();
  GameShell* shell = shell_.get();
  if (!shell) {
    stage.change(GameShell::SCENE);
    return;
  }
  stage.declare(*shell, GameShell::SCENE);
  shell->opacity(1);
  shell->hud().reachable(true);
  entrance_.stop();
  ground_->visible(false);  // the art dissolves into the game, not into the dark
  reachable(false);
  Animation fade = animate(this).to(opacity_of(language_), 0, FADE_SEC);
  for (Element* part : cover_->children()) fade.to(opacity_of(part), 0, FADE_SEC);
  fade.then([this] { free(); });
}

// ── Label and bar ───────────────────────────────────────────────────────────────────────────────

// Development builds tell how long each stage took.
void SplashScreen::set_stage(MessageId stage) {
  if (stage == stage_) return;
  if (DEBUG_BUILD) {
    const double now = clock().steady();
    if (stage_began_ > 0) {
      log_info("splash", fill("загрузка · %s: %d мс", {stage_.id(), (now - stage_began_) * 1000}));
    }
    stage_began_ = now;
  }
  stage_ = stage;
  write_label();
}

// It never moves back.
void SplashScreen::raise_bar(double share) {
  const double value = lerp(BEGUN, 100, clamp01(share));
  if (value <= bar_->value()) return;
  bar_->value(value);
  write_label();
}

void SplashScreen::write_label() {
  label_->text(fill("%s... %d%%", {tr(stage_), std::lround(bar_->value())}));
}

void SplashScreen::write_build() {
  build_->text(fill(tr("v. %s"_t), {BuildInfo::version()}));
}

// ── Back ────────────────────────────────────────────────────────────────────────────────────────

void SplashScreen::on_unhandled_input(InputEvent& event) {
  if (!event.is_cancel_key() || leaving_) return;
  event.consume();
  back();
}

void SplashScreen::back() {
  if (leaving_) return;
  // What is open in the game below is out of reach.
  if (!UiBack::back(UiLayers::SPLASH)) exit_->toggle();
}

}  // namespace kelbrin
