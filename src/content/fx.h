// Visual effects as content: flame sheets, particle jets, explosion sheets, the collapse of a
// building. Only numbers, colours and file names; the pictures lie in the packaged folder "fx/ID",
// also for a downloaded module.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/failure.h"
#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin {

struct ModuleRecord;

struct FxGrid {
  int columns = 1, rows = 1;
  int frames() const { return columns * rows; }
};

// What of a sheet's pictures has to be painted, in shares.
struct FxShown {
  Rect kept = {0, 0, 1, 1};  // by the sheet of each picture
  // Corners around what a frame of the sheet shows; of a loop around all that its frames show. None
  // means all of it.
  std::vector<std::vector<Vec2>> outlines;

  const std::vector<Vec2>& outline(double place_in_sheet) const;
};

struct FxFlame {
  std::string element;
  // Three uses of a looping sheet: on a tank, on the ground, on a wreck.
  std::array<std::string, 3> sheets;
  std::array<double, 3> gain = {1, 1, 1};
  std::array<FxShown, 3> shown;
  FxShown jet_shown;
  FxGrid loop_grid;
  double loop = 1;  // seconds
  std::string jet_sheet;
  FxGrid jet_grid;
};

struct FxJet {
  int jets = 1, amount = 0;
  double life = 0;
  std::vector<Color> colors;  // over a particle's life
  double speed = 60, rise = -40, size = 0.5, grow = 1.5, gap = 0;
  bool top = false;
  bool glow = false;  // light instead of smoke
  std::string with;   // a second jet shown together with it
};

struct FxBoomSheet {
  std::string name, file;
  FxGrid grid;
  double gmax = 1;
  std::array<double, 4> rect = {};      // px from the foot point: x, y, width, height
  std::array<double, 2> span = {0, 1};  // part of the sheet's time that is played
  FxShown shown;
};

struct FxBoom {
  std::vector<FxBoomSheet> sheets;
  double bright = 4;

  const FxBoomSheet* sheet(std::string_view name) const;
};

// A building that sinks into dust; lengths in px, angles in degrees, times in seconds.
struct FxCollapse {
  std::string sheet;
  FxGrid grid;
  Vec2 cell;  // size of a dust frame
  int frames = 1;
  double foot = 1;  // footprint width for which the dust is drawn at its own size
  double dust_size = 1, dust_y = 0, origin_y = 1;
  Color tint;
  double lead = 0;  // until the building starts to sink
  double time = 1, dust_len = 1, dust_grow = 1, depth = 0, shift = 0, tilt = 0, shake = 0,
         distort = 0;
};

struct FxKind {
  std::string id;
  std::optional<FxFlame> flame;
  std::optional<FxJet> jet;
  std::optional<FxBoom> boom;
  std::optional<FxCollapse> collapse;
};

struct FxTable {
  std::vector<FxKind> kinds;

  const FxKind* find(std::string_view id) const;
};

namespace Fx {

const FxKind* find(std::string_view id);

Failure validate(const View<>& data);
FxTable make_table(const std::vector<const ModuleRecord*>& modules);

}  // namespace Fx
}  // namespace kelbrin
