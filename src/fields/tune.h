// Shapes and places that developers tune by eye on a running build: where the strips of a waterfall
// lie, and how far the pictures of things on a map are shifted. Kept in the player's folder as
// "tune.json". Release builds know only the bases.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "core/build_facts.h"
#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin {

// What is drawn with tuned numbers takes them anew when they change. Members of the group
// "tune_falls" are waterfalls, of "tune_sprite" things on a map.
class Tuned {
 public:
  virtual ~Tuned() = default;
  virtual void tune_changed() = 0;
};

namespace IsoV2Tune {

inline constexpr std::string_view USER = "tune.json";
inline constexpr std::string_view FALLS = "falls";
inline constexpr std::string_view FALLS_GROUP = "tune_falls", SPRITE_GROUP = "tune_sprite";
inline constexpr double SHIFT_RANGE = 40;  // the farthest shift each way, px of the map

// Whether anything is tuned at all: in debug builds. Tests try out the other kind by setting it.
inline bool enabled = DEBUG_BUILD;

// In map cells.
struct Row {
  std::string_view label, component, param;
  double least, greatest, base;
};
std::span<const Row> catalog();

// The tuned number, held within its row's range; the base where there is none.
double num(std::string_view component, std::string_view param, double base);
void set_num(std::string_view component, std::string_view param, double value, double base);
// A number of the waterfalls, by its row.
double falls(std::string_view param);

// Pictures of one thing share its kind: "edge_09_v3" and all its other variants are "edge_09".
std::string kind_key(std::string_view name, std::string_view kind);
// Of the kind and of this very picture together, in px of the map.
Vec2 sprite_shift(std::string_view name, std::string_view kind);
// Keys are "sprite:" and a picture's name, or "kind:" and a kind key.
Vec2 shift_of(std::string_view key);
void set_shift(std::string_view key, Vec2 shift);

// {"component": {component: {param: number}}, "sprite": {name: {dx, dy}}, "kind": {kind: {dx, dy}}}
Dict changed();
// Forgets everything, the file too.
void reset();
// Reads the file anew, as the program does once by itself.
void load();

}  // namespace IsoV2Tune
}  // namespace kelbrin
