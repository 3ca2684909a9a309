#include "shell/game_shell.h"

#include "core/build_facts.h"
#include "core/format.h"
#include "core/log.h"
#include "core/message_id.h"
#include "core/messages.h"
#include "draw/font.h"
#include "engine/loader.h"
#include "engine/waits.h"
#include "game/catalogue/features.h"
#include "game/catalogue/pages.h"
#include "kit/curtain.h"
#include "kit/dev_mode.h"
#include "kit/popups.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "shell/hud_chrome.h"

namespace kelbrin {

namespace {

constexpr std::string_view WORLD_SCENE = "world/world_view";

Resources resources_of(std::string_view scene) {
  const Scene* found = scenes().find(scene);
  return found && found->resources ? found->resources() : Resources{};
}

BackgroundTaskRef warm_up(std::string_view scene) {
  const Scene* found = scenes().find(scene);
  return found && found->warm_up ? found->warm_up() : nullptr;
}

// The field that the next shell starts with.
std::string_view boot_field() {
  return GameShell::start_field.empty() ? HudChrome::MODE_BASE
                                        : std::string_view(GameShell::start_field);
}

template <class Ability>
Ability* offered_by(Element* element) {
  return dynamic_cast<Ability*>(element);
}

}  // namespace

// ── Fields ──────────────────────────────────────────────────────────────────────────────────────

std::string_view GameShell::route_for(std::string_view field) {
  if (field == HudChrome::MODE_BASE) return base_v3 ? V3_SCENE : BASE_SCENE;
  if (field == HudChrome::MODE_WORLD) return WORLD_SCENE;
  if (field == FIELD_ISO_V2 || field == FIELD_OLD_BASE) return BASE_SCENE;
  return {};
}

std::string_view GameShell::hud_mode(std::string_view field) {
  return field == FIELD_ISO_V2 || field == FIELD_OLD_BASE ? HudChrome::MODE_BASE : field;
}

Resources GameShell::boot_resources() {
  Resources resources = HudChrome::pictures();
  std::ranges::move(resources_of(route_for(boot_field())), std::back_inserter(resources));
  return resources;
}

BackgroundTaskRef GameShell::warm_up_boot() {
  return warm_up(route_for(boot_field()));
}

// ── Start ───────────────────────────────────────────────────────────────────────────────────────

GameShell::GameShell() : field_id_(HudChrome::MODE_BASE) {
  name("GameShell")->join("game_shell");
  host_ = add<Element>()->name("FieldHost");
  hud_ = add<Layer>(UiLayers::HUD)->add<HudChrome>()->fill();
  build_transition();
  clouds_ = add<CloudCurtain>();
  clouds_->pause(Pause::RUNS);  // a game that is held is seen
  frame_steps(true);
}

void GameShell::build_transition() {
  transition_ = add<Layer>(UiLayers::TRANSITION)->name("TransitionLayer")->visible(false);
  auto* ground = transition_->add<ColorRect>(Chrome::PAGE.with_opacity(0.82f))->fill();
  ground->pointer(Pointer::STOP);
  Panel* panel = ground->add<Panel>()->look("ModalPanel")->pin(CENTRE, {560, 0});
  Column* column = panel->add<Column>()->gap(UiKit::GAP_BLOCK);
  transition_text_ = column->add(UiKit::label({}, 26, UiKit::TEXT, true));
  transition_text_->align(TextAlign::CENTRE);
  retry_ = column->add(UiKit::button("Retry"_t, UiKit::LIGHT));
  retry_->name("Retry")->on_press([this] {
    if (!pending_.empty()) request(pending_, pending_ == field_id_);
  });
}

void GameShell::on_ready() {
  hud_->field_switch_requested.connect(
      *this, [this](std::string target) { switch_field(std::move(target)); });
  hud_->goto_requested.connect(*this, [this](std::string target) { go_to(target); });
  hud_->go_back_unhandled.connect(*this, [this] {
    if (!busy_) hud_->ask_quit();  // nobody means that while clouds hide the game
  });

  choose_start_field();
  hud_->set_field_mode(hud_mode(field_id_));
  if (!build_field(field_id_)) {
    log_error("scene", fill("start field %s failed to load", {field_id_}));
    show_transition(failure_text(field_id_), false);
  }
  hud_->slide_in();
  if (const PageName page = std::exchange(start_page, {}); !page.empty()) {
    hud_->open_page(page);
  }
  // Browsers decode beside the game anyway, and should not download what nobody may open.
  if (!BROWSER_BUILD) start(load_pages());
}

// So that the first look at a page does not stop the game. Small pictures stay for a while by
// themselves.
Task<> GameShell::load_pages() {
  constexpr double AFTER_START = 1;  // seconds
  co_await seconds(AFTER_START);
  Resources files;
  for (const HudScreen& screen : HUD_SCREENS) {
    if (!Features::screen(screen.id)) continue;
    std::ranges::move(resources_of(screen.scene), std::back_inserter(files));
  }
  const LoadingRef pictures = Loader::load(files);
  co_await until([&pictures] { return pictures->done(); });
  Font::text().missing(Font::NEEDED);  // opens the fonts behind the usual one
  pages_loaded_ = true;
}

void GameShell::on_frame(double) {
  // Models turn on pages.
  if (!busy_) tree()->may_rest(hud_->is_overlay_open() ? Tree::LIVELY : Tree::CALM);
}

void GameShell::choose_start_field() {
  std::string wanted = std::exchange(start_field, {});
  DevMode* switches = DevMode::find();
  if (wanted.empty() && switches) wanted = switches->consume_start_field();
  if (!route_for(wanted).empty()) field_id_ = wanted;
  if (field_id_ == FIELD_ISO_V2) field_id_ = HudChrome::MODE_BASE;
}

// Where the field cannot be built, nothing has changed.
bool GameShell::build_field(const std::string& id) {
  std::unique_ptr<Element> field = scenes().build(route_for(id));
  if (!field) return false;
  field_ = field.get();
  host_->add(std::move(field));
  field_id_ = id;
  const auto state = states_.find(id);
  auto* view = offered_by<KeepsView>(field_.get());
  if (view && state != states_.end()) view->restore_state(state->second);
  bind_field();
  return true;
}

void GameShell::bind_field() {
  Element* base_view = field_->child("BaseView");
  auto* asks = offered_by<AsksHud>(base_view ? base_view : field_.get());
  if (!asks) return;
  asks->page_requested.connect(*hud_, [this](PageName screen, const View<PageParams>& params) {
    hud_->open_page(screen, params);
  });
  asks->place_requested.connect(*hud_, [this](PlaceName place) { hud_->open_place(place); });
  asks->collected.connect(*hud_, [this](const std::string& resource, int64_t amount, Vec2 from) {
    hud_->fly_resource(resource, amount, from);
  });
}

void GameShell::drop_field() {
  Element* field = field_.get();
  if (!field) return;
  if (auto* view = offered_by<KeepsView>(field)) states_[field_id_] = view->save_state();
  field->free();
  field_ = {};
}

// ── Changing fields ─────────────────────────────────────────────────────────────────────────────

void GameShell::request(std::string target, bool again) {
  if (busy_ || (target == field_id_ && !again)) return;
  if (route_for(target).empty()) {
    log_error("scene", fill("no route for field %s", {target}));
    return;
  }
  busy_ = true;
  pending_ = target;
  hud_->set_switch_locked(true);
  start(change(std::move(target)));
}

Task<> GameShell::change(std::string target) {
  // The pictures stay until the new field holds them itself.
  const LoadingRef pictures = co_await clouds_->close_for(resources_of(route_for(target)));
  if (!pictures) {
    co_await clouds_->open();
    end_change();
    hud_->show_toast(CloudCurtain::GIVEN_UP);
    co_return;
  }

  const std::string previous = field_id_;
  drop_field();
  co_await next_frame();
  if (const BackgroundTaskRef warming = warm_up(route_for(target))) {
    co_await until([&warming] { return warming->done(); });
  }

  const bool built = build_field(target);
  std::string failure;
  if (built) {
    pending_.clear();
    hud_->set_field_mode(hud_mode(target));
    transition_->visible(false);
    co_await frames(2);
  } else {
    failure = failure_text(target);
    if (build_field(previous)) failure = fill(tr("%s Retry?"_t), {failure});
    show_transition(tr("Loading"_t), false);
  }
  co_await clouds_->open();
  if (!built) show_transition(std::move(failure), true);
  end_change();
}

void GameShell::end_change() {
  hud_->set_switch_locked(false);
  busy_ = false;
}

std::string GameShell::failure_text(std::string_view field) {
  const std::string_view scene = route_for(field);
  const MessageId text =
      scenes().exists(scene) ? "Scene failed to build: %s"_t : "Scene missing from build: %s"_t;
  return fill(tr(text), {scene.substr(scene.rfind('/') + 1)});
}

void GameShell::show_transition(std::string text, bool retry) {
  transition_text_->text(std::move(text));
  retry_->visible(retry);
  transition_->visible(true);
}

// ── Places in fields ────────────────────────────────────────────────────────────────────────────

void GameShell::go_to(const std::string& target) {
  constexpr std::string_view WORLD = "world:";
  if (target.starts_with(WORLD)) {
    start(find_place(target.substr(WORLD.size())));
  } else {
    start(find_plot(target));
  }
}

Task<> GameShell::find_place(std::string key) {
  if (!busy_) switch_field(std::string(HudChrome::MODE_WORLD));
  co_await wait_for_field(std::string(HudChrome::MODE_WORLD), 1);
  if (auto* places = offered_by<FindsPlace>(field_.get())) places->focus(key);
}

Task<> GameShell::find_plot(std::string slot) {
  co_await wait_for_field(std::string(HudChrome::MODE_BASE), 0.5);
  // The field shows a plot where nothing covers it: what is sliding away has to be gone.
  constexpr double SLIDES = 0.5;
  co_await until([] { return !UiCover::everywhere(); }, SLIDES);
  Element* field = field_.get();
  if (auto* plots = offered_by<FindsPlot>(field ? field->child("BaseView") : nullptr)) {
    plots->focus_slot(slot);
  }
}

// A change that is still running after that time is waited for: it takes as long as its pictures.
Task<> GameShell::wait_for_field(std::string mode, double seconds) {
  co_await until([this, mode] { return !busy_ && field_ && hud_mode(field_id_) == mode; }, seconds);
  co_await until([this] { return !busy_; });
}

}  // namespace kelbrin
