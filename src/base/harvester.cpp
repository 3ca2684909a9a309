#include "base/harvester.h"

#include <algorithm>

#include "base/nav.h"
#include "base/on_ground.h"
#include "core/files.h"
#include "core/json_file.h"
#include "core/projection.h"
#include "engine/emitter.h"
#include "engine/sprite.h"
#include "fields/base_fx.h"
#include "terrain/layout.h"

namespace kelbrin {

namespace {

constexpr Gait GAIT{.speed = 1.5, .turn_rate = 2.2, .cone = 0.5, .arrive = 0.08};
constexpr int FIRST_RANK = 10;
constexpr double MINE_SECONDS = 6.5, UNLOAD_SECONDS = 3.5;
constexpr double DRUM_FPS = 12;
constexpr double FILL_SECONDS = 1;  // the last ones at work, in which its load grows or goes
constexpr double LOAD_FOOT = 0.45;  // of a frame's height: where the load begins
constexpr int TRUCKS_APART = 3;     // so many trucks share the ore before two go to the same place
constexpr size_t TRIES = 6;
constexpr std::string_view DIR = "base/art/";

// Frames of one size in rows: those of a truck by heading, empty and then loaded; those of its drum
// by heading and phase.
struct Sheet {
  std::string path;  // empty: there is none
  Vec2 cell, pivot;
  int columns = 1;
  double scale = 1;  // field px of a px

  static Sheet read(const View<>& from, double scale) {
    const Views<> cell = from.list("cell"), pivot = from.list("pivot");
    const std::string file = from.text("file");
    return {.path = file.empty() ? file : std::string(DIR) + file,
            .cell = {cell[0].num(), cell[1].num()},
            .pivot = {pivot[0].num(), pivot[1].num()},
            .columns = int(std::clamp<int64_t>(from.whole("columns", 1), 1, 4096)),
            .scale = from.num("scale", scale)};
  }
  Rect frame(int number) const {
    return {number % columns * cell.x, number / columns * cell.y, cell.x, cell.y};
  }
};

struct TruckArt {
  int steps = 32, phases = 1;
  Sheet shadow, truck, drum;
};

const TruckArt& art() {
  static const TruckArt known = [] {
    TruckArt art;
    const View<> from =
        read_json_dict(packaged_files(), std::string(DIR) + "harvester.json").value_or(Dict());
    art.steps = int(std::clamp<int64_t>(from.whole("steps", 32), 1, 360));
    art.truck = Sheet::read(from, 1);
    art.shadow = Sheet::read(from.dict("shadow"), art.truck.scale);
    art.drum = Sheet::read(from.dict("drum"), art.truck.scale);
    art.phases = int(std::clamp<int64_t>(from.dict("drum").whole("phases", 1), 1, 360));
    return art;
  }();
  return known;
}

std::vector<Vec2> share_of(std::vector<Vec2> seats, Vec2 dock, int index) {
  std::ranges::stable_sort(seats, {}, [dock](Vec2 seat) { return seat.distance(dock); });
  std::vector<Vec2> own;
  for (size_t i = 0; i < seats.size(); ++i) {
    if (int(i) % TRUCKS_APART == index % TRUCKS_APART) own.push_back(seats[i]);
  }
  return own.empty() ? seats : own;
}

std::unique_ptr<Sprite> sprite_of(const Sheet& sheet) {
  auto sprite = std::make_unique<Sprite>(
      sheet.path.empty() ? nullptr : Texture::load(sheet.path, PictureUse::UNSCALED));
  sprite->centred(false)->offset(-sheet.pivot)->scale(sheet.scale);
  return sprite;
}

Vec2 ore_centre(const IsoV2Nav& ways) {
  const std::vector<OreField>& ore = ways.terrain()->layout.ore();
  return ore.empty() ? Vec2() : ore.front().centre;
}

}  // namespace

bool BaseHarvester::art_ready() {
  return Texture::exists(art().truck.path);
}

std::vector<std::string> BaseHarvester::texture_paths() {
  std::vector<std::string> paths;
  for (const Sheet* sheet : {&art().shadow, &art().truck, &art().drum}) {
    if (!sheet->path.empty()) paths.push_back(sheet->path);
  }
  return paths;
}

BaseHarvester::BaseHarvester(const std::shared_ptr<IsoV2Traffic>& traffic, std::string_view slot_id,
                             int index)
    : slot_(slot_id),
      dock_(dock_of(traffic->ways(), slot_id)),
      targets_(share_of(ore_cells(traffic->ways()), dock_, index)),
      driver_(traffic, GAIT, FIRST_RANK + index, dock_,
              (ore_centre(traffic->ways()) - dock_).angle()),
      next_target_(size_t(2 * index)) {
  name("Harvester_" + slot_);
  body_ = add<Element>();
  shadow_ = body_->add(sprite_of(art().shadow));
  truck_ = body_->add(sprite_of(art().truck));
  load_ = body_->add(sprite_of(art().truck));
  drum_sprite_ = body_->add(sprite_of(art().drum));
  frame_steps(true);
  go_to_ore();
  show();
}

Vec2 BaseHarvester::dock_of(const IsoV2Nav& nav, std::string_view slot_id) {
  constexpr int AROUND = 2;
  const CellRect lot = nav.terrain()->layout.slot_rect(slot_id);
  const Vec2 ore = ore_centre(nav);
  std::vector<Vec2> seats;
  for (int y = lot.y - AROUND; y <= lot.bottom() + AROUND; ++y) {
    for (int x = lot.x - AROUND; x <= lot.right() + AROUND; ++x) {
      if (nav.seat_open({x, y})) seats.push_back(IsoV2Nav::place_of({x, y}));
    }
  }
  std::ranges::stable_sort(seats, {}, [ore](Vec2 seat) { return seat.distance(ore); });
  if (seats.empty()) return IsoV2Nav::place_of({lot.x + lot.w / 2, lot.y + lot.h / 2});
  const std::optional<Vec2> target = nav.nearest_open_point(ore);
  if (!target) return seats.front();
  const std::vector<bool> reached = nav.reachable(*target, seats);
  const auto first = std::ranges::find(reached, true);
  return seats[first == reached.end() ? 0 : size_t(first - reached.begin())];
}

std::vector<Vec2> BaseHarvester::ore_cells(const IsoV2Nav& nav) {
  constexpr double INSET = 1.2;
  std::vector<Vec2> seats;
  for (const auto& [centre, radius] : nav.terrain()->layout.ore()) {
    const Cell from = Cell::of(centre - Vec2{radius, radius});
    const Vec2 end = centre + Vec2{radius, radius};
    for (int y = from.y; y < end.y; ++y) {
      for (int x = from.x; x < end.x; ++x) {
        const Vec2 seat = IsoV2Nav::place_of({x, y});
        if (seat.distance(centre) <= radius - INSET && nav.seat_open({x, y})) seats.push_back(seat);
      }
    }
  }
  return seats;
}

// ── Round and round ─────────────────────────────────────────────────────────────────────────────

void BaseHarvester::go_to_ore() {
  state_ = State::TO_ORE;
  for (size_t i = 0; i < std::min(TRIES, targets_.size()); ++i) {
    if (driver_.drive_to(targets_[next_target_++ % targets_.size()])) return;
  }
  state_ = State::IDLE;
}

// Without a way home it unloads where it stands.
void BaseHarvester::go_to_dock() {
  state_ = State::TO_DOCK;
  if (!driver_.drive_to(dock_)) work(State::UNLOAD, UNLOAD_SECONDS);
}

void BaseHarvester::work(State state, double seconds) {
  state_ = state;
  left_ = seconds;
}

void BaseHarvester::arrive() {
  if (state_ == State::TO_ORE) {
    work(State::MINE, MINE_SECONDS);
    raise("dust", 0.75, 0);
    mining_started();
  } else {
    work(State::UNLOAD, UNLOAD_SECONDS);
    raise("steam", -0.2, 36);
    unloaded();
  }
}

void BaseHarvester::on_frame(double seconds) {
  switch (state_) {
    case State::TO_ORE:
    case State::TO_DOCK:
      if (!driver_.step(seconds)) arrive();
      break;
    case State::MINE:
    case State::UNLOAD:
      if (state_ == State::MINE) drum_ += seconds;
      left_ -= seconds;
      if (left_ > 0) break;
      settle_effect();
      full_ = state_ == State::MINE;
      full_ ? go_to_dock() : go_to_ore();
      break;
    case State::IDLE:
      return;
  }
  show();
}

// ── Pictures ────────────────────────────────────────────────────────────────────────────────────

void BaseHarvester::raise(std::string_view effect, double ahead, double height) {
  settle_effect();
  const Vec2 way = Vec2::from_angle(driver_.heading()) * ahead;
  if (auto made = BaseFx::make(effect, IsoV2Math::project(way) - Vec2{0, height})) {
    if (auto* particles = made->as<Emitter>()) particles->leaves_behind(true);
    effect_ = body_->add(std::move(made));
  }
}

// What is in the air may drift away.
void BaseHarvester::settle_effect() {
  constexpr double DRIFT = 2;  // seconds
  Element* effect = effect_.get();
  if (!effect) return;
  effect_ = {};
  if (auto* particles = effect->as<Emitter>()) {
    particles->emitting(false);
    particles->after(DRIFT, [particles] { particles->free(); });
  } else {
    effect->free();
  }
}

double BaseHarvester::load() const {
  const double last = clamp01(left_ / FILL_SECONDS);
  if (state_ == State::MINE) return 1 - last;
  if (state_ == State::UNLOAD) return last;
  return full_ ? 1 : 0;
}

void BaseHarvester::show() {
  const IsoV2Terrain& terrain = *driver_.ways().terrain();
  follow_ground(terrain, *this, driver_.position());
  const GroundPose pose = pose_at(terrain, driver_.position());
  body_->position({0, -pose.height * IsoV2Math::LEVEL_HEIGHT})->rotation(pose.tilt);
  const TruckArt& pictures = art();
  const int step =
      int(modulo(int64_t(std::lround(driver_.heading() / TAU * pictures.steps)), pictures.steps));
  const int phase = state_ == State::MINE ? int(drum_ * DRUM_FPS) % pictures.phases : 0;
  shadow_->region(pictures.shadow.frame(step));
  const Rect loaded = pictures.truck.frame(step + pictures.steps);
  const double load = this->load(), missing = LOAD_FOOT * loaded.h * (1 - load);
  truck_->region(load < 1 ? pictures.truck.frame(step) : loaded);
  load_->visible(load > 0 && load < 1);
  load_->region({loaded.x, loaded.y + missing, loaded.w, loaded.h - missing})
      ->offset(Vec2{0, missing} - pictures.truck.pivot);
  drum_sprite_->region(pictures.drum.frame(step * pictures.phases + phase));
}

}  // namespace kelbrin
