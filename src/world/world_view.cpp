#include "world/world_view.h"

#include <algorithm>

#include "core/projection.h"
#include "engine/layer.h"
#include "engine/scenes.h"
#include "fields/vehicle_art.h"
#include "game/catalogue/features.h"
#include "game/rules/march_rules.h"
#include "game/rules/world_map.h"
#include "kit/popups.h"
#include "kit/ui_layers.h"
#include "kit/view_shape.h"
#include "shell/client.h"
#include "world/ground_point.h"
#include "world/world_ground.h"
#include "world/world_icons.h"
#include "world/world_look.h"
#include "world/world_plate.h"
#include "world/world_search.h"

namespace kelbrin {

namespace {

constexpr double FIRST_ZOOM = 0.62, LEAST_ZOOM = 0.05;
constexpr double MID_FROM = 0.2, NEAR_FROM = 0.42;  // zooms
constexpr double CARD_STEP = 0.5;                   // seconds between new texts on the card

constexpr double SQUAD_TAP = 40;  // view units around the middle of a squad

constexpr std::string_view TOPICS[] = {
    ChangeTopic::MARCHES, ChangeTopic::WORLD,    ChangeTopic::ALL,
    ChangeTopic::SLOTS,   ChangeTopic::PROFILE,  ChangeTopic::TROOPS,
    ChangeTopic::WAR,     ChangeTopic::ALLIANCE, ChangeTopic::TIME};

// The map and a narrow strip around it.
Rect bounds() {
  constexpr double SIZE = WorldMap::SIZE, STRIP = 64;
  const double left = IsoV2Math::project({0, SIZE}).x, right = IsoV2Math::project({SIZE, 0}).x;
  return {left, -STRIP, right - left, IsoV2Math::project({SIZE, SIZE}).y + 2 * STRIP};
}

// The map is a diamond on the screen; in the corners of its bounds players would see nothing.
Vec2 onto_map(Vec2 place) {
  constexpr double BEYOND = 8;  // cells, for the cards of what stands at the edge
  const Vec2 at = IsoV2Math::unproject(place);
  const auto axis = [](double cell) { return std::clamp(cell, -BEYOND, WorldMap::SIZE + BEYOND); };
  return IsoV2Math::project({axis(at.x), axis(at.y)});
}

WorldLevel level_at(double zoom) {
  if (zoom < MID_FROM) return WorldLevel::FAR;
  return zoom < NEAR_FROM ? WorldLevel::MID : WorldLevel::NEAR;
}

}  // namespace

// From below: the routes lie under the buildings, so that no dash runs over a roof or a name;
// plates lie above everything, and the badges of squads above those.
WorldView::WorldView() {
  camera_ = add<FieldCamera>();
  camera_->name("Camera");
  camera_->zoom_min = LEAST_ZOOM;
  camera_->set_zoom(FIRST_ZOOM);
  ground_ = add<WorldGround>();
  ground_->name("Ground");
  marks_ = add<WorldMarks>();
  marks_->name("Marks");
  auto above = std::make_unique<Element>();
  above->name("Overlays");
  Element* plates = above->add<Element>()->name("Plates")->depth_sorted(true);
  routes_ = add<RouteLayer>(*camera_, *above);
  routes_->name("Routes");
  icons_ = add<WorldIcons>(*camera_);
  icons_->name("Icons")->visible(false);
  sites_ = add<WorldSites>(*plates);
  sites_->name("Objects");
  if (WorldLook::now().drives_among_things()) routes_->drive_among(*sites_, *ground_);
  add(std::move(above));
  card_ = add<Layer>(UiLayers::FIELD_CARD)->add<WorldPopup>();
}

void WorldView::on_enter() {
  camera_->onto_field = onto_map;
  camera_->set_pan_bounds(bounds(), false);
  camera_->nudge_to(on_ground(WorldRoutes::home_point(game().core)), 0);
}

void WorldView::on_ready() {
  camera_->set_input_enabled(true);
  camera_->field_tapped.connect(this, &WorldView::tap);
  card_->action.connect(this, &WorldView::act);
  UiBack::add(card_, [this] { select({}, false); });
  game().changed.connect(this, &WorldView::hear);
  net().changed.connect(this, &WorldView::refresh);
  messages().changed.connect(this, &WorldView::refresh);
  if (Features::on("search")) {
    add<WorldSearch>()->picked.connect(*this, [this](const std::string& key) { focus(key); });
  }
  refresh();
  follow_camera();
  frame_steps(true);
}

// ── In step with game and camera ────────────────────────────────────────────────────────────────

void WorldView::hear(std::string topic) {
  if (std::ranges::find(TOPICS, topic) != std::end(TOPICS)) refresh();
}

void WorldView::refresh() {
  ground_->set_home(WorldRoutes::home_point(game().core));
  std::vector<Cell> homes{game().core.home_cell};
  for (const auto& [id, player] : net().others.players) {
    const Views<> cell = player.list("cell");
    if (player.view("site").empty() && cell.size() == 2)
      homes.push_back({int(cell[0].whole()), int(cell[1].whole())});
  }
  sites_->refresh(game().core, net().others.players);
  if (ground_->pave(homes, sites_->hidden_ground())) sites_->clear_ground(homes);
  sites_->show_only(camera_->seen_rect());
  icons_->refresh();
  if (!selected_.empty()) open_card();
}

// Where the name of the player's base stands, in view units from the canvas's origin.
Rect WorldView::home_sign() const {
  constexpr Rect FAR_SIGN{-70, -52, 140, 70};
  const double zoom = camera_->zoom();
  const WorldPlate* plate = sites_->plate(WorldKeys::HOME);
  if (level_ == WorldLevel::FAR || !plate) {
    return FAR_SIGN.moved(IsoV2Math::project(WorldRoutes::home_point(game().core)) * zoom);
  }
  return plate->room(plate->shown()).moved(plate->position() * zoom);
}

void WorldView::on_frame(double seconds) {
  follow_camera();
  routes_->keep_clear(home_sign());
  if (!card_->visible()) return;
  card_age_ += seconds;
  if (card_age_ >= CARD_STEP) open_card();
  stand_card();
}

void WorldView::follow_camera() {
  const Rect seen = camera_->seen_rect();
  if (seen == seen_) return;
  seen_ = seen;
  if (!nearly_equal(camera_->zoom(), zoom_)) {
    zoom_ = camera_->zoom();
    sites_->set_zoom(zoom_);
    marks_->set_zoom(zoom_);
    if (level_at(zoom_) != level_) set_level(level_at(zoom_));
  }
  sites_->show_only(seen);
  if (level_ == WorldLevel::FAR) icons_->refresh();
  keep_card();
}

void WorldView::set_level(WorldLevel level) {
  level_ = level;
  const bool far = level == WorldLevel::FAR;
  ground_->set_level(level);
  marks_->visible(!far);
  icons_->visible(far);
  sites_->set_level(level);
  routes_->set_level(level);
}

// A site that the player has left behind is not chosen any more.
void WorldView::keep_card() {
  if (!WorldMap::site(selected_)) return;
  constexpr double MARGIN = 0.25;  // of the view
  const Rect near = Rect::around(seen_.centre(), seen_.size() * (1 + MARGIN));
  const bool there = level_ != WorldLevel::FAR && near.contains(on_ground(point_of(selected_)));
  if (there) {
    selection_seen_ = true;
  } else if (selection_seen_) {
    select({}, false);
  }
}

FieldState WorldView::save_state() const {
  FieldState state = camera_->view_state();
  state.set("selected", selected_);
  return state;
}

void WorldView::restore_state(const FieldState& state) {
  if (state.empty()) return;
  camera_->restore_view(state);
  follow_camera();
  select(state.view("selected"), false);
}

// ── Choosing ────────────────────────────────────────────────────────────────────────────────────

Vec2 WorldView::point_of(std::string_view key) const {
  if (WorldKeys::is_player(key)) {
    return WorldRoutes::player_point(net().others.players[key.substr(WorldKeys::PLAYER.size())]);
  }
  return WorldRoutes::site_point(game().core, key);  // home, where there is no such site
}

void WorldView::tap(Vec2 point) {
  constexpr double CLOSER = NEAR_FROM + 0.08;
  const bool far = level_ == WorldLevel::FAR, closes = !selected_.empty();
  if (far && !closes) return camera_->focus_on(point, CLOSER, 0.45);
  const std::string found = far ? std::string() : pick(point);
  if (found.empty() && !closes) return;
  // A quick second tap would undo it or, from far away, come closer. It is meant only on
  // another thing than the one whose card the first tap has closed.
  if (found.empty() || !closes || found == selected_) tree()->input().renew();
  closes ? select({}, false) : select(found);
}

// Plates lie above everything, and a squad hides what it stands on.
std::string WorldView::pick(Vec2 point) const {
  if (std::string key = sites_->plate_at(point); !key.empty()) return key;
  const GameCore& core = game().core;
  for (const View<March> march : MarchRules::marches(core)) {
    const Vec2 at = WorldRoutes::march_point(core, march);
    const Vec2 wheels = on_ground(at, WorldLook::now().footing(at).lift);
    if (wheels.distance(point) * camera_->zoom() <= SQUAD_TAP) {
      return std::string(WorldKeys::MARCH) + std::to_string(march.whole("id"));
    }
  }
  return sites_->thing_at(point);
}

void WorldView::select(std::string_view key, bool move_camera) {
  selected_ = key;
  selection_seen_ = false;
  card_->close();
  marks_->select({});
  if (selected_.empty()) return;
  open_card();
  if (selected_.empty()) return;
  if (!WorldKeys::is_march(selected_)) {
    const double side = 2 * WorldSites::mark_reach(selected_);
    marks_->select(Rect::around(point_of(selected_), {side, side}));
  }
  if (move_camera) {
    const double zoom = std::max(camera_->zoom(), LEAST_ZOOM);
    camera_->nudge_to(card_at_ - Vec2{0, card_drop(zoom) / zoom}, 0.35);
  }
}

void WorldView::focus(std::string_view key) {
  constexpr double ZOOM = 0.8;
  const std::string_view player =
      WorldKeys::is_player(key) ? key.substr(WorldKeys::PLAYER.size()) : std::string_view();
  if (!player.empty() && player == net().my_id()) {
    key = WorldKeys::HOME;
  } else if (!player.empty() && !net().others.players.has(player)) {
    game().notice(tr("This base is not on the map"_t));
    return;
  }
  select(key, false);
  if (card_->visible()) {
    camera_->focus_on(card_at_ - Vec2{0, card_drop(ZOOM) / ZOOM}, ZOOM, 0.5);
  } else if (key.empty()) {
    camera_->focus_on(on_ground(WorldRoutes::home_point(game().core)), ZOOM, 0.5);
  }
}

// Low views have just enough room for the card and what it tells of.
double WorldView::card_drop(double zoom) const {
  const Vec2 view = tree()->view_size();
  const Rect room = WorldPopup::free_room(view);
  if (view_shape(view) == ViewShape::UPRIGHT) {
    constexpr double DROP = 170, ROOM = 1080;  // on a high phone
    return DROP * std::min(1.0, room.h / ROOM);
  }
  const double card = card_->size().y, below = (card_foot().y - card_at_.y) * zoom;
  return room.y + std::max(room.h - card - below, 0.0) / 2 + card - view.y / 2;
}

void WorldView::open_card() {
  card_age_ = 0;
  const CardContent content = WorldCards::describe(selected_, game().core, net(), camera_->zoom());
  if (content.title.empty()) {  // a squad has come home, a player has left
    if (card_->visible()) tree()->input().surprise();
    return select({}, false);
  }
  card_at_ = content.at;
  card_->open(content);
  stand_card();
}

Vec2 WorldView::card_foot() const {
  if (WorldKeys::is_march(selected_)) {
    constexpr double BEFORE = 56;  // view units from the middle of a squad
    const GameCore& core = game().core;
    return on_ground(WorldRoutes::march_point(core, WorldCards::march_of(core, selected_))) +
           Vec2{0, BEFORE / camera_->zoom()};
  }
  const double reach = WorldSites::mark_reach(selected_);
  return on_ground(point_of(selected_) + Vec2{reach, reach});
}

void WorldView::stand_card() {
  card_->stand_at(to_view(card_at_), to_view(card_foot()));
}

// ── Actions ─────────────────────────────────────────────────────────────────────────────────────

void WorldView::act(std::string action) {
  const std::string key = selected_;
  if (action == "recall") {
    start(recall(WorldCards::march_of(game().core, key).whole("id")));
    return;  // the card stays, and shows the squad on its way back
  }
  select({}, false);
  if (action == "base") {
    place_requested("screen.base");
  } else if (action == "march") {
    page_requested("screen.march", {{"site", key}});
  } else if (action == "guide") {
    page_requested("screen.guide", {{"topic", "world_fields"}});
  } else if (action == "duel" && WorldKeys::is_player(key)) {
    net().duels.duel_call(key.substr(WorldKeys::PLAYER.size()));
  }
}

Task<> WorldView::recall(int64_t march) {
  const CommandResult result = co_await game().request("march_recall", {{"id", march}});
  // A refusal with a text has been shown already.
  if (!result.ok() && result.error().empty()) game().notice(tr("Failed"_t));
}

// ── Scene ───────────────────────────────────────────────────────────────────────────────────────

Resources WorldView::resources() {
  Resources files = WorldGround::resources();
  std::ranges::move(WorldSites::resources(), std::back_inserter(files));
  for (const std::string& sheet : IsoV2VehicleArt::texture_paths("tank_heavy")) {
    files.emplace_back(sheet);
  }
  return files;
}

void add_world_scenes() {
  scenes().add(std::string(WorldView::SCENE),
               {[] { return std::make_unique<WorldView>(); }, WorldView::resources});
}

}  // namespace kelbrin
