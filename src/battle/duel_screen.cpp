#include "battle/duel_screen.h"

#include <algorithm>
#include <cmath>

#include "core/format.h"
#include "core/log.h"
#include "core/projection.h"
#include "duel/duel_balance.h"
#include "duel/duel_contact.h"
#include "duel/duel_host.h"
#include "engine/app.h"
#include "engine/layer.h"
#include "engine/scenes.h"
#include "engine/waits.h"
#include "kit/curtain.h"
#include "kit/safe_insets.h"
#include "kit/ui_layers.h"
#include "shell/client.h"
#include "shell/game_shell.h"
#include "shell/hud_chrome.h"

namespace kelbrin {

namespace {

constexpr double SEND_EVERY = 0.05;  // seconds
constexpr double FOLLOW = 12;        // share of the way to a reported pose, a second
constexpr double CAMERA_FOLLOW = 6;
constexpr double LOOK_AHEAD = 170;  // view units: the own tank stands below the middle
constexpr double END_DELAY = 5;     // seconds to look at a burning tank
constexpr double NOTE_JUMP = 0.25;  // cells; larger corrections are told to the host

// How old the foe is as this player sees it: the way of the message, half a step of the host, half
// of our own sending, and what the shown pose lags behind.
double view_lag(double ping) {
  if (ping < 0) return 0;
  return ping / 1000 + 1 / FOLLOW + 0.5 / DuelHost::TICK + 0.5 * SEND_EVERY;
}

}  // namespace

Resources DuelScreen::resources() {
  Resources files = World3dField::resources();
  files.emplace_back("duel/duel_tank.glsl");
  return files;
}

DuelScreen::DuelScreen(DuelDemo demo)
    : demo_(std::move(demo)), is_demo_(demo_.wanted || net().duels.duel.empty()) {
  const Dict record = is_demo_ ? Dict() : net().duels.duel;
  side_ = is_demo_ ? demo_.side : int(record.whole("side") == 1);
  match_ = record.whole("match", -1);

  std::shared_ptr<const DuelMap> map = DuelMap::named(record.text("map", DuelMap::DEFAULT));
  if (!map) map = DuelMap::named(DuelMap::DEFAULT);
  std::array<std::string, 2> tanks;
  if (is_demo_) {
    tanks[side_] = demo_.tanks[0].empty() ? net().duels.arena_tank() : demo_.tanks[0];
    tanks[1 - side_] = demo_.tanks[1];
  } else {
    const List kinds = record.list("tanks");
    for (const int side : {0, 1}) tanks[side] = kinds[side].text();
  }
  sim_ = std::make_unique<DuelSim>(map, DuelBalance::tables(), tanks);
  if (is_demo_) demo_.set_up(*sim_);
  own_.emplace(sim_->tanks[side_]);
  foe_ = sim_->tanks[1 - side_];

  field_ = add<World3dField>(map);
  for (const int side : {0, 1}) {
    const DuelTank& kind = sim_->kind_of(sim_->tanks[side]);
    views_[side] = field_->units().add<DuelTankView>(*map, kind.id, kind.length, side == side_);
  }
  place_tanks();
  FieldCamera& camera = field_->camera();
  camera.zoom_min = std::min(camera.zoom_min, demo_.zoom);
  camera.set_zoom(demo_.zoom);
  camera.position(camera_goal());
  take_stages();
}

void DuelScreen::on_ready() {
  build_controls();
  if (!is_demo_) connect_net();
  fixed_steps(true);
  frame_steps(true);
  if (!demo_.picture.empty()) start(play_script());
}

void DuelScreen::build_controls() {
  auto* layer = add<Layer>(UiLayers::DUEL_HUD);
  std::unique_ptr<DuelControls> made = DuelControls::make();
  if (!made) return;
  controls_ = layer->add(std::move(made));
  controls_->fire.connect(this, &DuelScreen::ask_shot);
  const auto build = [this] { controls_->build(tree()->view_size(), SafeInsets::margins(tree())); };
  tree()->view_resized.connect(*this, build);
  build();
}

void DuelScreen::connect_net() {
  DuelClient& duels = net().duels;
  const auto take_host = [this](const Dict& record) {
    const auto state = DuelSnapshot::read(record, sim_->tables());
    if (state && !over_) take(*state, DuelPrediction::Source::HOST);
  };
  take_host(duels.duel.dict("state"));
  duels.duel_state.connect(*this, take_host);
  duels.duel_ended.connect(*this, [this](int winner, const std::string& why) { end(winner, why); });
  start(announce());
}

// The host waits for both players to see the field.
Task<> DuelScreen::announce() {
  co_await frames(2);
  if (!over_) net().duels.duel_ready();
}

void DuelScreen::on_leave() {
  if (!is_demo_ && net().duels.duel.whole("match", -1) == match_) net().duels.duel = Dict();
}

// ── Driving and shooting ─────────────────────────────────────────────────────────────────────────

void DuelScreen::on_fixed_step(double seconds) {
  if (over_) return;
  if (!is_demo_ && net().duels.duel_wait.side >= 0) sim_->start_in = DuelSim::WAITING;
  const DuelInput input = read_input();
  if (is_demo_) {
    step_demo(input, seconds);
  } else {
    if (own_->tank.hp > 0) sim_->drive(own_->tank, foe_as_seen(), input, seconds);
    sim_->tick_reload(own_->tank, seconds);
    send_pose(seconds);
  }
}

DuelInput DuelScreen::read_input() {
  if (!controls_) return {};
  const DuelTankView& view = *views_[side_];
  const Vec2 aim = on_map(controls_->aim(view.to_view(view.foot())));
  if (sim_->frozen()) return DuelInput::stick({}, aim, false);
  const Vec2 drive = controls_->drive();
  return controls_->tank_drive ? DuelInput::keys(drive.x, drive.y, aim, false)
                               : DuelInput::stick(on_map(drive), aim, false);
}

void DuelScreen::ask_shot() {
  if (!over_ && !sim_->frozen() && own_->tank.hp > 0 && sim_->can_fire(own_->tank)) {
    shot_asked_ = true;
  }
}

void DuelScreen::step_demo(const DuelInput& input, double seconds) {
  std::array<DuelInput, 2> inputs;
  inputs[side_] = input;
  inputs[side_].fire = std::exchange(shot_asked_, false);
  sim_->step(seconds, inputs);
  if (const auto state = DuelSnapshot::read(sim_->snapshot(), sim_->tables())) {
    take(*state, DuelPrediction::Source::LOCAL);
  }
  own_->tank = sim_->tanks[side_];
}

void DuelScreen::send_pose(double seconds) {
  since_sent_ += seconds;
  if (since_sent_ < SEND_EVERY) return;
  since_sent_ = 0;
  const bool fire = std::exchange(shot_asked_, false);
  const DuelPrediction::Input sent = own_->send(*sim_, fire);
  net().duels.duel_input(sent.n, sent.pose.pos, sent.pose.heading, sent.pose.turret, fire,
                         view_lag(net().session.ping_ms), own_->shove_seen());
}

// ── What the host says ───────────────────────────────────────────────────────────────────────────

void DuelScreen::take(const DuelSnapshot& state, DuelPrediction::Source source) {
  const bool from_host = source == DuelPrediction::Source::HOST;
  if (from_host) sim_->start_in = state.start_in;
  const Vec2 before = own_->tank.pos;
  const DuelPrediction::Change change = own_->take(*sim_, state, side_, source);
  glide_ = glide_ - change.shove;
  if (from_host && change.jump > NOTE_JUMP) {
    net().duels.duel_note(fill("jump of %.2f cells at %.2f, %.2f, input %d, known %d",
                               {change.jump, before.x, before.y, own_->last_input(),
                                state.ack ? (*state.ack)[side_] : int64_t{-1}}));
  }
  const DuelSnapshot::Tank& foe = state.tanks[1 - side_];
  foe.apply_pose(foe_);
  foe.apply_condition(foe_);
  if (!foe_shown_) foe_shown_ = SentPose{foe_.pos, foe_.heading, foe_.turret};
  if (from_host) sim_->apply_stages(state.stages);
  take_stages();
  if (!from_host && state.winner >= 0) end(state.winner, "hp");
}

void DuelScreen::take_stages() {
  for (size_t i = 0; i < sim_->buildings.size(); ++i) {
    const int mirrored = side_ == 1 ? sim_->map().mirror_row(int(i)) : -1;
    field_->show_stage(mirrored >= 0 ? mirrored : int(i), sim_->buildings[i].stage);
  }
}

// ── Showing it ───────────────────────────────────────────────────────────────────────────────────

DuelBody DuelScreen::foe_as_seen() const {
  DuelBody body = foe_.body();
  if (foe_shown_) {
    body.pos = foe_shown_->pos;
    body.heading = foe_shown_->heading;
  }
  return body;
}

void DuelScreen::on_frame(double seconds) {
  const double share = std::min(1.0, FOLLOW * seconds);
  follow_foe(share);
  glide_ = glide_ * (1 - share);
  place_tanks();
  FieldCamera& camera = field_->camera();
  camera.position(camera.position().lerp(camera_goal(), std::min(1.0, CAMERA_FOLLOW * seconds)));
  if (controls_) controls_->ready_share = sim_->ready_share(own_->tank);
}

void DuelScreen::follow_foe(double share) {
  if (!foe_shown_) return;
  const auto turned = [share](double from, double to) {
    return positive_angle(from + angle_difference(from, to) * share);
  };
  *foe_shown_ = {foe_shown_->pos.lerp(foe_.pos, share), turned(foe_shown_->heading, foe_.heading),
                 turned(foe_shown_->turret, foe_.turret)};
  if (own_->tank.hp > 0) {
    foe_shown_->pos = DuelContact::out_of(sim_->tables(), own_->tank.body(), foe_as_seen());
  }
}

void DuelScreen::place_tanks() {
  const SentPose foe = foe_shown_.value_or(SentPose{foe_.pos, foe_.heading, foe_.turret});
  const DuelTankState& own = own_->tank;
  const auto show = [this](DuelTankView& view, const DuelTankState& tank, const SentPose& pose) {
    view.hp = tank.hp;
    view.effects = DuelEffects::active(sim_->tables(), tank);
    view.place(show_point(pose.pos), show_angle(pose.heading), show_angle(pose.turret));
  };
  show(*views_[side_], own, {own.pos + glide_, own.heading, own.turret});
  show(*views_[1 - side_], foe_, foe);
}

Vec2 DuelScreen::camera_goal() const {
  const Vec2 own = IsoV2Math::project(views_[side_]->at());
  return own - Vec2{0, LOOK_AHEAD / field_->camera().zoom()};
}

Vec2 DuelScreen::on_map(Vec2 way) const {
  const double length = way.length();
  if (length < 0.01) return {};
  return IsoV2Math::unproject(way).normalized() * (side_ == 1 ? -length : length);
}

// ── The end ──────────────────────────────────────────────────────────────────────────────────────

void DuelScreen::end(int winner, std::string_view why) {
  if (std::exchange(over_, true)) return;
  const bool burnt = why == "hp" && (winner == 0 || winner == 1);
  if (burnt) (winner == side_ ? foe_ : own_->tank).hp = 0;
  for (DuelTankState* tank : {&own_->tank, &foe_}) {
    for (RunningEffect& effect : tank->effects) effect = {};
  }
  if (controls_) controls_->stop();
  start(go_back(burnt ? END_DELAY : 0));
}

Task<> DuelScreen::go_back(double after) {
  co_await seconds(after);
  leave();
}

void DuelScreen::leave() {
  if (std::exchange(leaving_, true)) return;
  GameShell::start_field = HudChrome::MODE_WORLD;
  if (std::exchange(net().duels.arena_back, false)) GameShell::start_page = "screen.arena";
  if (auto* curtain = tree()->root().child<Curtain>("Curtain")) {
    curtain->change_scene(std::string(GameShell::SCENE));
  }
}

// ── The scripted run ─────────────────────────────────────────────────────────────────────────────

Task<> DuelScreen::play_script() {
  constexpr double SEGMENT = 1.2, CLIMB = 2.5, AIM = 0.8, LONG_AIM = 1.6;
  const DuelDemo::Script& script = demo_.script;
  const Vec2 view = tree()->view_size(), aim = script.aim.value_or(Vec2{0, -80});
  co_await seconds(1);
  if (!controls_) {
    save_picture();
  } else if (!script.drive.empty()) {
    if (script.aim) controls_->probe_aim({view.x * 0.75, view.y * 0.72}, aim);
    for (const Vec2 way : script.drive) {
      controls_->probe_drive(way);
      co_await seconds(SEGMENT);
    }
  } else if (script.wait) {
    co_await seconds(*script.wait);
  } else {
    if (!script.stand) {
      controls_->probe_drive({0, -1});
      co_await seconds(CLIMB);
      controls_->probe_drive({});
    }
    controls_->probe_aim({view.x * 0.6, view.y * 0.5}, aim);
    co_await seconds(script.stand ? LONG_AIM : AIM);
    controls_->probe_let_go();
    co_await seconds(script.fly);
  }
  co_await frame_drawn();
  save_picture();
}

void DuelScreen::save_picture() {
  App* app = App::current();
  if (!app) return;
  const std::vector<uint8_t> png = app->picture().png();
  const std::string_view bytes(reinterpret_cast<const char*>(png.data()), png.size());
  const Failure failure = Folder(".").write(demo_.picture, bytes);
  if (failure) log_error("duel", failure.about(demo_.picture).reason());
  const DuelTankState& own = own_->tank;
  log_info("duel", fill("picture %s, own tank at %.1f, %.1f, hit points %d / %d",
                        {demo_.picture, own.pos.x, own.pos.y, own.hp, foe_.hp}));
  app->quit(failure ? 1 : 0);
}

void add_battle_scenes() {
  add_duel_controls();
  scenes().add(std::string(DuelScreen::SCENE),
               {[] { return std::make_unique<DuelScreen>(DuelDemo(command_line())); },
                &DuelScreen::resources});
}

}  // namespace kelbrin
