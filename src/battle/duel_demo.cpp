/*
 * Turns command line switches into the plan of a developer's duel. The constructor reads them
 * once, partly into public fields and the script, partly into private settings. These wait until
 * set_up() writes them into a simulation, where the star comes before the effects, then places and
 * stages. Values that cannot be used are dropped or replaced by defaults without a message.
 */
#include "battle/duel_demo.h"

#include <algorithm>
#include <cmath>

#include "core/text.h"
#include "duel/duel_sim.h"

namespace kelbrin {

namespace {

constexpr double ZOOM = 0.95;

// "3.5,7"; nothing when a number is missing.
std::optional<Vec2> point(std::string_view text) {
  const std::vector<std::string> parts = split(text, ',');
  if (parts.size() != 2) return {};
  // NAN stands for an unreadable number, so "3.5,x" is refused below instead of becoming a point
  // at 0.
  const Vec2 at{read_real(parts[0], NAN), read_real(parts[1], NAN)};
  if (!std::isfinite(at.x) || !std::isfinite(at.y)) return {};
  return at;
}

// "acid:2:3:8"; every part may be missing.
DuelDemo::Burn burn_of(std::string_view text) {
  std::vector<std::string> parts = split(text, ':');
  // Missing parts become empty strings, so the four indices below exist: "acid:2" gives "acid",
  // "2", "", "". A level outside 1 to 5 is pulled to the nearer end, 9 to 5.
  parts.resize(4);
  return {.element = parts[0].empty() ? "fire" : parts[0],
          .level = int(std::clamp<int64_t>(read_whole(parts[1], 1), 1, 5)),
          .radius = read_real(parts[2]),
          .length = read_real(parts[3])};
}

}  // namespace

DuelDemo::DuelDemo(const CommandLine& line, bool debug)
    : debug(debug),
      wanted(line.has("duel-demo")),
      side(line.value("duel-side") == "1"),
      tanks{line.value("duel-tank"), line.value("duel-foe-tank")},
      zoom(std::clamp(read_real(line.value("duel-zoom"), ZOOM), 0.05, 4.0)),
      picture(line.value("shot")),
      countdown_(line.has("duel-count")),
      effects_(split(line.value("duel-effect"), ',')),
      star_(int(read_whole(line.value("duel-star")))),
      places_{point(line.value("duel-at")), point(line.value("duel-foe-at"))} {
  if (line.has("duel-ping")) {
    const std::vector<std::string> parts = split(line.value("duel-ping"), ',');
    // A single number leaves the foe's ping at -1.
    pings = {int(read_whole(parts[0], -1)), parts.size() > 1 ? int(read_whole(parts[1], -1)) : -1};
  }
  // Ways are parted by slashes and keep their order: "1,0/0,1" gives two. A malformed one is
  // skipped and the rest still count.
  for (const std::string& way : split(line.first_value("duel-drive"), '/')) {
    if (const auto segment = point(way)) script.drive.push_back(*segment);
  }
  for (const std::string& way : line.values("duel-sweep")) {
    if (const auto aim = point(way)) script.sweep.push_back(*aim);
  }
  script.win = line.has("duel-win");
  script.die = line.has("duel-boom");
  script.die_time = read_real(line.value("duel-boom-at"), script.die_time);
  script.aim = point(line.value("duel-aim"));
  script.stand = line.has("duel-fire");
  script.fly = read_real(line.value("duel-fly"), script.fly);
  // A given place, a countdown or the own tank's destruction asks for a still picture, unless the
  // tank is to stand and shoot. Without a time the wait is 0, which is set and so differs from no
  // wait.
  const bool still = line.has("duel-at") || line.has("duel-count") || script.die;
  if (still && !script.stand) script.wait = read_real(line.value("duel-wait"), 0);
  // What follows keeps its defaults outside debug builds.
  if (!debug) return;

  sheet = line.has("duel-dev");
  lines = line.has("duel-lines");
  grid = line.has("duel-grid");
  film = line.value("duel-nuke");
  fps_host = line.value("fps-host");
  if (line.has("duel-burn")) burn = burn_of(line.value("duel-burn"));
  if (line.has("duel-break")) script.target = int(read_whole(line.first_value("duel-break"), -1));
  for (const std::string& time : line.values("duel-fps")) {
    script.measure.push_back(read_real(time));
  }
  for (const std::string& text : line.values("duel-stage")) {
    const std::vector<std::string> parts = split(text, ':');
    if (parts.size() == 2) {
      // An unreadable object becomes -1, which set_up() passes over.
      stages_.push_back({int(read_whole(parts[0], -1)), int(read_whole(parts[1]))});
    }
  }
}

void DuelDemo::set_up(DuelSim& sim) const {
  if (countdown_) sim.start_in = DuelSim::COUNTDOWN;
  DuelTankState& own = sim.tanks[side];
  if (star_ > 0) {
    own.star = std::min(star_, DuelSim::STARS);
    // Full health is read after the star is set, since max_hp() is asked about the tank as it now
    // is.
    own.hp = sim.max_hp(own);
  }
  apply_effects(sim);
  for (const int whose : {0, 1}) {
    // The first place is the own tank's on either side: with side 1 it goes to tanks[1] and the
    // second to tanks[0].
    if (places_[whose]) sim.tanks[whose == 0 ? side : 1 - side].pos = *places_[whose];
  }
  for (const auto& [object, stage] : stages_) {
    // The test for 0 comes first, because a negative number cast to size_t would turn huge.
    if (object >= 0 && size_t(object) < sim.buildings.size()) sim.set_stage(object, stage);
  }
}

// Affects the own tank alone, in the order of the switch. An id the tables do not know gives a
// negative index and is skipped.
void DuelDemo::apply_effects(DuelSim& sim) const {
  for (const std::string& id : effects_) {
    const int effect = sim.tables().effect_index(id);
    if (effect >= 0) sim.apply_effect(sim.tanks[side], effect);
  }
}

}  // namespace kelbrin
