#include "battle/duel_screen.h"

#include <algorithm>
#include <cmath>

#include "battle/duel_dev_stats.h"
#include "battle/duel_grid_view.h"
#include "battle/duel_tune.h"
#include "content/content_pack.h"
#include "content/modules.h"
#include "content/tanks.h"
#include "core/format.h"
#include "core/log.h"
#include "core/projection.h"
#include "core/text.h"
#include "duel/duel_balance.h"
#include "duel/duel_contact.h"
#include "duel/duel_host.h"
#include "engine/device.h"
#include "engine/scenes.h"
#include "engine/waits.h"
#include "game/i18n.h"
#include "kit/curtain.h"
#include "kit/dev_mode.h"
#include "kit/safe_insets.h"
#include "shell/client.h"
#include "shell/game_shell.h"
#include "shell/hud_chrome.h"

namespace kelbrin {

namespace {

constexpr double FOLLOW = 12;  // share of the way to a reported pose, a second
constexpr double CAMERA_FOLLOW = 6;
constexpr double LOOK_AHEAD = 170;  // view units: the own tank stands below the middle
constexpr double END_DELAY = 5;     // seconds to look at a burning tank
constexpr double MENU_DELAY = 2;    // and at the result
constexpr double NOTE_JUMP = 0.25;  // cells; larger corrections are told to the host

// Players call each other by their names, not by their rank.
std::string nick(std::string_view name) {
  constexpr std::string_view RANK = "General ";
  std::string plain = trimmed(name);
  if (plain.starts_with(RANK) && plain.size() > RANK.size()) plain = plain.substr(RANK.size());
  return plain.empty() ? "General" : plain;
}

SentPose pose_of(const DuelTankState& tank) {
  return {tank.pos, tank.heading, tank.turret};
}

DuelTankState standing(DuelTankState tank, const SentPose& pose) {
  tank.pos = pose.pos;
  tank.heading = pose.heading;
  tank.turret = pose.turret;
  return tank;
}

// How old the foe is as this player sees it: the way of the message, half a step of the host, half
// of our own sending, and what the shown pose lags behind.
double view_lag(double ping) {
  if (ping < 0) return 0;
  return ping / 1000 + 1 / FOLLOW + 0.5 / DuelHost::TICK + 0.5 * DuelPrediction::SEND_EVERY;
}

}  // namespace

Resources DuelScreen::resources() {
  Resources files = World3dField::resources();
  files.emplace_back("duel/duel_tank.glsl");
  std::ranges::copy(DuelFx::resources(), std::back_inserter(files));
  // This is asked for before anybody knows what the foe drives.
  for (const TankKind& tank : Tanks::kinds()) {
    const ModuleFile model = Modules::file(Modules::find("tanks", tank.id), tank.model);
    if (model.packaged) files.emplace_back(model.path);
  }
  return files;
}

DuelScreen::DuelScreen(DuelDemo demo)
    : demo_(std::move(demo)), is_demo_(demo_.wanted || net().duels.duel.empty()) {
  const View<Wire::DuelStart> record = is_demo_ ? View<Wire::DuelStart>() : net().duels.duel;
  const int side = is_demo_ ? demo_.side : int(record.whole("side") == 1);
  match_ = record.whole("match", -1);
  if (!is_demo_) net().duel_opens();

  std::shared_ptr<const DuelMap> map = DuelMap::named(record.text("map", DuelMap::DEFAULT));
  if (!map) map = DuelMap::named(DuelMap::DEFAULT);
  std::array<std::string, 2> tanks;
  if (is_demo_) {
    tanks[side] = demo_.tanks[0].empty() ? net().duels.arena_tank() : demo_.tanks[0];
    tanks[1 - side] = demo_.tanks[1];
  } else {
    const Views<> kinds = record.list("tanks");
    for (const int whose : {0, 1}) tanks[whose] = kinds[whose].text();
  }
  sim_ = std::make_unique<DuelSim>(map, DuelBalance::tables(), tanks);
  seat_ = {sim_.get(), side};
  if (is_demo_) demo_.set_up(*sim_);
  // Whoever comes back stands where he was.
  if (const auto state =
          DuelSnapshot::read(record.record<Wire::DuelSnapshot>("state"), sim_->tables()))
    state->tanks[side].apply_pose(sim_->tanks[side]);
  own_.emplace(sim_->tanks[side]);
  own_before_ = pose_of(own_->tank);
  foe_ = sim_->tanks[1 - side];

  field_ = add<World3dField>(map);
  for (const int whose : {0, 1}) {
    const DuelTank& kind = sim_->kind_of(sim_->tanks[whose]);
    views_[whose] = field_->units()
                        .add<DuelTankView>(*map, kind.id, kind.length, whose == side)
                        ->name(whose == side ? "OwnTank" : "FoeTank");
  }
  show_ = std::make_unique<DuelShow>(*field_, seat_, views_);
  place_tanks();
  FieldCamera& camera = field_->camera();
  camera.zoom_min = std::min(camera.zoom_min, demo_.zoom);
  camera.set_zoom(demo_.zoom);
  camera.position(camera_goal());
  show_->show_stages();
}

void DuelScreen::on_ready() {
  build_hud();
  if (!is_demo_) connect_net();
  add_dev_tools();
  fixed_steps(true);
  frame_steps(true);
}

void DuelScreen::build_hud() {
  hud_ = add<DuelHud>(seat_, *field_);
  aim_ = field_->marks().add<DuelAimMark>(field_->map());
  if (controls()) controls()->fire.connect(this, &DuelScreen::ask_shot);
  const std::string foe =
      is_demo_ ? tr("Target"_t)
               : net().duels.duel.record<Wire::DuelFoe>("foe").text("name", tr("Opponent"_t));
  hud_->bar()->me.name = nick(game().core.section<Profile>("profile").text("name", tr("You"_t)));
  hud_->bar()->foe.name = nick(foe);
  hud_->bar()->show_ping = !is_demo_ || demo_.pings;
  if (is_demo_ && demo_.pings) hud_->bar()->me.ping = (*demo_.pings)[0];
  hud_->surrendered.connect(*this, [this] {
    if (fps_) fps_->finish("surrender");
    if (!is_demo_) net().duels.duel_leave();
    leave();
  });
  hud_->end()->retreat.connect(*this, [this] {
    if (!is_demo_) net().duels.duel_again(false);
    leave();
  });
  hud_->end()->again.connect(this, &DuelScreen::fight_again);
}

void DuelScreen::connect_net() {
  DuelClient& duels = net().duels;
  const auto take_host = [this](const View<Wire::DuelSnapshot>& record) {
    const auto state = DuelSnapshot::read(record, sim_->tables());
    if (state && !over_) take(*state, DuelPrediction::Source::HOST);
  };
  const int64_t sign = duels.duel.whole("grid"), own_sign = sim_->grid().sign();
  if (sign != own_sign) {
    log_warning("duel", fill("the server's arena (%d) is not this one (%d)", {sign, own_sign}));
    hud_->warn(DevMode::sheet.allowed()
                   ? "The server runs an old arena version — your tank may not respond. Restart "
                     "the server."_t
                   : "Your game version differs from the server — update the game."_t);
  }
  take_host(duels.duel.record<Wire::DuelSnapshot>("state"));
  duels.duel_state.connect(*this, take_host);
  duels.duel_ended.connect(*this, [this](int winner, const std::string& why) { end(winner, why); });
  duels.duel_again_vote.connect(this, &DuelScreen::take_vote);
  // It may have ended behind the clouds.
  if (!duels.duel_live()) return end(duels.duel_result.winner, duels.duel_result.why);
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

// ── Driving and shooting ────────────────────────────────────────────────────────────────────────

void DuelScreen::on_fixed_step(double seconds) {
  own_before_ = pose_of(own_->tank);
  if (over_) return;
  const DuelDevStats::Step step("physics");
  if (!is_demo_ && (net().duels.duel_wait.side >= 0 || is_cut_off())) {
    sim_->start_in = DuelSim::WAITING;
  }
  const DuelInput input = read_input();
  if (is_demo_) {
    step_demo(input, seconds);
  } else {
    if (own_->tank.hp > 0) sim_->drive(own_->tank, foe_as_seen().body(), input, seconds);
    sim_->tick_reload(own_->tank, seconds);
    show_->foresee_volley(own_->tank, foe_as_seen().body(), seconds);
    send_pose(seconds);
  }
}

// Long before the link counts as lost nothing may arrive any more. After a fight nothing has to.
bool DuelScreen::is_cut_off() const {
  return running_ && !over_ && quiet_for_ > DuelPrediction::longest_quiet(net().session.ping_ms);
}

DuelInput DuelScreen::read_input() {
  if (!controls()) return {};
  const DuelTankView& view = *views_[seat_.side];
  const Vec2 aim = on_map(controls()->aim(view.to_view(view.foot())));
  if (sim_->frozen()) return DuelInput::stick({}, aim, false);
  const Vec2 drive = controls()->drive();
  return controls()->tank_drive ? DuelInput::keys(drive.x, drive.y, aim, false)
                                : DuelInput::stick(on_map(drive), aim, false);
}

void DuelScreen::ask_shot() {
  constexpr double EARLY = 0.25;  // seconds before the weapon is ready; the shot then waits for it
  if (!over_ && !sim_->frozen() && own_->tank.hp > 0 && own_->tank.reload <= EARLY) {
    shot_asked_ = true;
  }
}

bool DuelScreen::take_shot() {
  return sim_->can_fire(own_->tank) && std::exchange(shot_asked_, false);
}

void DuelScreen::step_demo(const DuelInput& input, double seconds) {
  std::array<DuelInput, 2> inputs;
  inputs[seat_.side] = input;
  inputs[seat_.side].fire = take_shot();
  // What is tuned meanwhile holds at once; new content waits for the next fight.
  if (const auto tables = DuelBalance::tables();
      tables.get() != &sim_->tables() && content_ == Modules::content()) {
    sim_->retune(tables);
  }
  sim_->step(seconds, inputs);
  if (const auto state = DuelSnapshot::read(sim_->snapshot(), sim_->tables())) {
    take(*state, DuelPrediction::Source::LOCAL);
  }
  if (over_) return;
  own_->tank = sim_->tanks[seat_.side];
  take_deaths();
}

void DuelScreen::send_pose(double seconds) {
  since_sent_ += seconds;
  if (since_sent_ < DuelPrediction::SEND_EVERY - 1e-9) return;
  since_sent_ = 0;
  const bool fire = take_shot();
  if (fire) show_->foresee(own_->tank, foe_as_seen().body());
  const DuelPrediction::Input sent = own_->send(*sim_, fire);
  net().duels.duel_input(sent.n, sent.pose.pos, sent.pose.heading, sent.pose.turret, fire,
                         view_lag(net().session.ping_ms), own_->shove_seen());
}

// ── What the host says ──────────────────────────────────────────────────────────────────────────

void DuelScreen::take(const DuelSnapshot& state, DuelPrediction::Source source) {
  const DuelDevStats::Step step("state");
  const bool from_host = source == DuelPrediction::Source::HOST;
  host_turret_ = state.tanks[seat_.side].turret;
  if (from_host) {
    sim_->start_in = state.start_in;
    running_ = state.start_in == 0;
    if (state.time) follow_clock(*state.time);
    quiet_for_ = 0;
  }
  const SentPose before = pose_of(own_->tank);
  const DuelPrediction::Change change = own_->take(*sim_, state, seat_.side, source);
  // A correction is no driving: both ends of the way that is being shown move by it.
  own_before_.pos += own_->tank.pos - before.pos;
  own_before_.heading += angle_difference(before.heading, own_->tank.heading);
  own_before_.turret += angle_difference(before.turret, own_->tank.turret);
  glide_ = glide_ - change.shove;
  tell(change);
  if (from_host && change.jump > NOTE_JUMP) {
    const Vec2 host = state.tanks[seat_.side].pos;
    net().duels.duel_note(
        fill("рывок %.2f клетки у (%.2f, %.2f), ход %d, сервер дошёл до %d, сервер (%.2f, %.2f), "
             "FPS %d",
             {change.jump, before.pos.x, before.pos.y, own_->last_input(),
              state.ack ? (*state.ack)[seat_.side] : int64_t{-1}, host.x, host.y,
              1 / std::max(tree()->time().real, 0.001)}));
  }
  take_foe(state);
  if (from_host) sim_->apply_stages(state.stages);
  hud_->bar()->foe.ping = from_host     ? state.ping[1 - seat_.side]
                          : demo_.pings ? (*demo_.pings)[1]
                                        : -1;
  hud_->minimap()->items.clear();
  for (const DuelSnapshot::Item& item : state.items) {
    hud_->minimap()->items.push_back({item.kind, seat_.point(item.pos)});
  }
  show_->show_stages();
  const std::span<const DuelEvent> events = events_.take_new(state);
  show_->take(state, events, from_host);
  tell(events);
  if (from_host) take_deaths();
  if (!from_host && state.winner >= 0) end(state.winner, "hp");
}

// What was missed while the link was away comes back at once, the rest without a step that is seen:
// snapshots are on their way for more and less time.
void DuelScreen::follow_clock(double host) {
  constexpr double FAR = 0.5;  // seconds
  const double off = host - clock_;
  clock_ += std::abs(off) > FAR ? off : 0.05 * off;
}

void DuelScreen::take_foe(const DuelSnapshot& state) {
  const int side = 1 - seat_.side;
  state.tanks[side].apply_pose(foe_);
  state.tanks[side].apply_condition(foe_);
  if (!foe_shown_) foe_shown_ = pose_of(foe_);
  foe_track_.take(state, side, 2 * sim_->speed_of(foe_));
}

void DuelScreen::take_deaths() {
  const std::array<DuelTankState, 2> tanks = tanks_as_seen();
  for (const int side : {0, 1}) {
    if (tanks[side].hp <= 0 && !std::exchange(burnt_[side], true)) show_->death(side, tanks);
  }
}

// ── Showing it ──────────────────────────────────────────────────────────────────────────────────

DuelTankState DuelScreen::foe_as_seen() const {
  return foe_shown_ ? standing(foe_, *foe_shown_) : foe_;
}

DuelTankState DuelScreen::own_as_seen() const {
  const DuelTankState& own = own_->tank;
  return standing(own, own_before_.towards(pose_of(own), between_));
}

std::array<DuelTankState, 2> DuelScreen::tanks_as_seen() const {
  std::array<DuelTankState, 2> tanks;
  tanks[seat_.side] = own_as_seen();
  tanks[1 - seat_.side] = foe_as_seen();
  return tanks;
}

void DuelScreen::on_frame(double seconds) {
  const DuelDevStats::Step step("process");
  between_ = tree()->step_share();
  // What came during a long frame has just been read: little of it has passed unheard.
  const double unheard = std::min(seconds, 0.1);
  // A paused fight has nothing to tell.
  quiet_for_ = net().duels.duel_wait.side >= 0 ? 0 : quiet_for_ + unheard;
  if (!over_ && !sim_->frozen()) clock_ += unheard;
  foe_track_.frame(unheard);
  // At any frame rate what is shown lags behind by the same time, which the host is told.
  const double share = 1 - std::exp(-FOLLOW * seconds);
  follow_foe(share);
  glide_ = glide_ * (1 - share);
  // The host tells it only so often.
  for (DuelTankState* tank : {&own_->tank, &foe_}) {
    if (!is_demo_) tank->charge = std::max(0.0, tank->charge - seconds);
  }
  place_tanks();
  FieldCamera& camera = field_->camera();
  camera.position(camera.position().lerp(camera_goal(), std::min(1.0, CAMERA_FOLLOW * seconds)));
  shake(seconds);
  const std::array<DuelTankState, 2> tanks = tanks_as_seen();
  show_->show_weapons(tanks);
  show_->hold_sounds(tanks, seconds);
  feed_hud(seconds);
}

void DuelScreen::feed_hud(double seconds) {
  const DuelTankState& own = own_->tank;
  const double share = sim_->ready_share(own);
  if (controls()) controls()->ready_share = share;
  if (!std::exchange(ready_, share >= 1) && ready_ && !over_) device().vibrate(70);
  DuelBar& bar = *hud_->bar();
  bar.seconds = clock_;
  if (!is_demo_) bar.me.ping = is_cut_off() ? -1 : net().session.ping_ms;
  const auto show = [this](DuelBar::Side& side, const DuelTankState& tank) {
    side.hp = tank.hp;
    side.most_hp = sim_->max_hp(tank);
    side.star = tank.star;
    side.effects = DuelEffects::active(sim_->tables(), tank);
  };
  show(bar.me, own);
  show(bar.foe, foe_);

  const DuelTankView &mine = *views_[seat_.side], &foe = *views_[1 - seat_.side];
  DuelMinimap& map = *hud_->minimap();
  map.me = mine.at();
  map.my_heading = seat_.angle(own.heading);
  map.foe = foe.at();
  map.foe_alive = foe_.hp > 0;
  hud_->pointer()->point_to(foe.to_view(foe.foot()), foe_.hp > 0 && !over_);

  aim_->visible(own.hp > 0 && !over_);
  std::vector<double> ready = sim_->charge_shares(own);
  if (ready.empty()) ready = {sim_->ready_share(own)};
  aim_->show(mine.at(), mine.turret(), std::move(ready));

  std::optional<DuelHud::Away> away;
  if (const DuelClient::Wait wait = net().duels.duel_wait; !is_demo_ && wait.side >= 0) {
    away = {wait.side == seat_.side, wait.left};
  } else if (is_cut_off()) {
    away = {.me = true};
  }
  if (!over_) hud_->show_countdown(sim_->start_in, away, seconds);
}

// What only the own player is told.
void DuelScreen::tell(std::span<const DuelEvent> events) {
  const DuelTables& tables = sim_->tables();
  for (const DuelEvent& event : events) {
    const bool mine = event.side == seat_.side;
    if (event.kind == "pick_heal" && mine) {
      const auto* heal = &*std::ranges::find(tables.items, "heal", &DuelItem::id);
      hud_->bar()->notice(I18n::fmt("+%d HP"_t, {heal->hp}));
      device().vibrate(80);
    } else if (const int big = tables.weapon_index("nuke"); event.kind == "nuke" && big >= 0) {
      // Who stands within the blast sees nothing for a moment.
      const double radius = std::max(tables.weapons[big].radius, 0.1);
      const double gap = own_->tank.pos.distance(event.at) - radius;
      hud_->dazzle(clamp01(1 - gap / (2 * radius)) * (mine ? 0.35 : 1));
    }
  }
}

// Under fire the same thing begins again and again: telling of it every time would hide all else.
bool DuelScreen::is_news(int effect) {
  constexpr double SILENT = 12;  // seconds
  const auto& elements = sim_->tables().elements;
  if (std::ranges::find(elements, effect, &DuelElement::buff) == elements.end()) return true;
  const auto [told, first] = told_.try_emplace(effect, clock_);
  return first || clock_ - std::exchange(told->second, clock_) > SILENT;
}

// What has just begun on the own tank.
void DuelScreen::tell(const DuelPrediction::Change& change) {
  const DuelTankState& own = own_->tank;
  for (const int effect : change.started) {
    const Text& notice = DuelEffects::look(sim_->tables().effects[effect].id).notice;
    if (!notice.empty() && is_news(effect)) hud_->bar()->notice(std::string(notice.shown()));
    device().vibrate(150);
  }
  if (!change.more_stars) return;
  device().vibrate(120);
  const TankKind* kind = Tanks::find(sim_->kind_of(own).id);
  if (!kind) return;
  constexpr int MOST = 5;
  const std::string weapon(kind->weapons[std::clamp(own.star, 1, MOST) - 1].name.shown());
  hud_->bar()->notice(fill("★%d  %s!", {own.star, own.star >= MOST ? to_upper(weapon) : weapon}));
}

void DuelScreen::shake(double seconds) {
  constexpr double MOST = 14;  // view units
  show_->shake = std::max(0.0, show_->shake - seconds);
  const double strength = MOST * show_->shake / DuelShow::SHAKE;
  field_->camera().set_draw_offset(Vec2{random_.between(-1, 1), random_.between(-1, 1)} * strength);
}

void DuelScreen::follow_foe(double share) {
  if (!foe_shown_) return;
  // Nobody drives on where the fight stands still, though no snapshot says so.
  const bool halted = over_ || sim_->frozen();
  foe_shown_ = foe_shown_->towards(halted ? pose_of(foe_) : foe_track_.pose(), share);
  if (own_->tank.hp > 0) {
    foe_shown_->pos = DuelContact::out_of(sim_->tables(), own_->tank.body(), foe_as_seen().body());
  }
}

void DuelScreen::place_tanks() {
  std::array<DuelTankState, 2> tanks = tanks_as_seen();
  tanks[seat_.side].pos += glide_;
  for (const int side : {0, 1}) {
    const DuelTankState& tank = tanks[side];
    views_[side]->hp = tank.hp;
    views_[side]->effects = DuelEffects::active(sim_->tables(), tank);
    views_[side]->place(seat_.point(tank.pos), seat_.angle(tank.heading), seat_.angle(tank.turret));
  }
}

Vec2 DuelScreen::camera_goal() const {
  const Vec2 own = IsoV2Math::project(views_[seat_.side]->at());
  return own - Vec2{0, LOOK_AHEAD / field_->camera().zoom()};
}

Vec2 DuelScreen::on_map(Vec2 way) const {
  const double length = way.length();
  if (length < 0.01) return {};
  return IsoV2Math::unproject(way).normalized() * (seat_.side == 1 ? -length : length);
}

// ── The end ─────────────────────────────────────────────────────────────────────────────────────

void DuelScreen::end(int winner, std::string_view why) {
  if (std::exchange(over_, true)) return;
  if (fps_) fps_->finish(why);
  // The end comes without a last snapshot.
  if (const double fought = net().duels.duel_result.time; !is_demo_ && fought > 0) clock_ = fought;
  const bool burnt = why == "hp" && (winner == 0 || winner == 1);
  if (burnt) (winner == seat_.side ? foe_ : own_->tank).hp = 0;
  for (DuelTankState* tank : {&own_->tank, &foe_}) {
    for (RunningEffect& effect : tank->effects) effect = {};
  }
  take_deaths();
  show_->stop_fight();
  hud_->stop_fight();
  start(show_end(winner == seat_.side, std::string(why)));
}

Task<> DuelScreen::show_end(bool won, std::string why) {
  if (why == "hp" && !is_demo_ && net().duels.duel_result.again) start(watch_link());
  if (why == "hp") co_await seconds(END_DELAY);
  hud_->end()->show_result(won, why);
  co_await seconds(MENU_DELAY);
  co_await until([this] { return !leaving_; });
  hud_->end()->show_menu(end_menu(why), sim_->tables());
  if (why == "hp") co_return;
  // Who has left, or was too slow to load, has his link still.
  hud_->end()->no_rematch(won             ? "Opponent left the arena"_t
                          : why == "gone" ? "Connection lost"_t
                                          : Text());
}

// The server takes its end for a no to the rematch, even if the player soon comes back.
Task<> DuelScreen::watch_link() {
  co_await until([] { return !net().connected(); });
  hud_->end()->no_rematch("Connection lost"_t);
}

DuelEndPanel::Menu DuelScreen::end_menu(std::string_view why) const {
  const int me = seat_.side;
  DuelEndPanel::Menu menu{
      .names = {hud_->bar()->me.name, hud_->bar()->foe.name},
      .tanks = {sim_->tanks[me].kind, sim_->tanks[1 - me].kind},
      .seconds = clock_,
      .again = is_demo_ || net().duels.duel_result.again,
  };
  if (why == "noshow") {
    menu.seconds = -1;
  } else if (is_demo_) {
    for (const int i : {0, 1})
      menu.stats[i] = sim_->stats[i == 0 ? me : 1 - me].record(sim_->tables());
  } else {
    const DuelClient::Result& result = net().duels.duel_result;
    for (const int i : {0, 1}) {
      const Value& row = result.stats[i == 0 ? me : 1 - me];
      if (row.is_dict()) menu.stats[i] = row.dict();
    }
    if (result.ranked) menu.arena = to_nearest(result.arena);
  }
  return menu;
}

void DuelScreen::fight_again() {
  if (is_demo_) {
    tree()->stage().reload();
  } else if (!net().connected()) {
    hud_->end()->no_rematch("Connection lost"_t);
  } else {
    net().duels.duel_again(true);
    hud_->end()->wait_for_foe();
  }
}

void DuelScreen::take_vote(bool yes) {
  if (yes) {
    hud_->end()->foe_is_ready();
  } else {
    hud_->end()->no_rematch("Opponent left the arena"_t);
  }
}

void DuelScreen::leave() {
  if (!std::exchange(leaving_, true)) start(go_back());
}

// Clouds that move take no wish. When they bring the next duel, this screen and its wish go.
Task<> DuelScreen::go_back() {
  Curtain* curtain = Curtain::find();
  if (curtain && curtain->busy()) co_await until([curtain] { return !curtain->busy(); });
  GameShell::start_field = HudChrome::MODE_WORLD;
  if (net().duels.arena_back()) GameShell::start_page = "screen.arena";
  if (!curtain) co_return;
  curtain->change_scene(std::string(GameShell::SCENE));
  co_await until([curtain] { return !curtain->busy(); });
  // Whoever is still here could not be brought back.
  leaving_ = false;
  hud_->end()->note(CloudCurtain::GIVEN_UP);
  if (!over_) hud_->bar()->notice(tr(CloudCurtain::GIVEN_UP));
}

// ── For developers ───────────────────────────────────────────────────────────────────────────────

void DuelScreen::add_dev_tools() {
  if (!demo_.debug) return;
  const std::string host = !demo_.fps_host.empty() ? demo_.fps_host
                           : is_demo_              ? std::string()
                                                   : ContentPack::dev_host();
  if (!host.empty()) fps_ = add<FightFps>(host);
  if (!is_demo_ && !DevMode::sheet.allowed()) return;
  const auto path_end = [this](Vec2 from, Vec2 way, double reach) {
    return seat_.point(sim_->beam_path(seat_.point(from), seat_.way(way), reach, false).to);
  };
  Element& over = field_->overlays();
  over.add<DuelDevLines>(*sim_, path_end, [this] { return dev_view(); });
  over.add<DuelGridView>(seat_, is_demo_ && demo_.grid);
  if (!is_demo_) return;
  if (demo_.lines) DuelTune::now().lines = true;
  if (demo_.sheet) later([] { DevMode::sheet.toggle(); });
}

DuelDevLines::View DuelScreen::dev_view() const {
  DuelDevLines::View view{
      .me = seat_.body(own_->tank.body()),
      .foe = seat_.body(foe_.body()),
      .turret = seat_.angle(own_->tank.turret),
      .host_turret = seat_.angle(is_demo_ ? own_->tank.turret : host_turret_),
      .foe_shown = seat_.point(foe_as_seen().pos),
      .weapon = sim_->tables().weapon_id(own_->tank.kind, own_->tank.star),
      .ping = is_demo_ ? -1 : int(net().session.ping_ms),
  };
  for (const DuelShells::Shell& shell : show_->fx().shells.all()) view.shells.push_back(shell.at);
  return view;
}

void add_battle_scenes() {
  add_duel_controls();
  scenes().add(std::string(DuelScreen::SCENE),
               {[] { return std::make_unique<DuelScreen>(DuelDemo(command_line())); },
                &DuelScreen::resources});
}

}  // namespace kelbrin
