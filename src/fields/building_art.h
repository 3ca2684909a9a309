// The pictures of buildings, for every view that shows one: a body for each art tier with the point
// at which it stands on the map, animated parts that lie over it, and the places of its smoke,
// lights and sparks. All of it is described by one packaged file.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "draw/texture.h"

namespace kelbrin::BuildingArt {

inline constexpr std::string_view DIR = "base/art/buildings/";
// Map px of one picture px. Anchors, offsets and places are counted in picture px.
inline constexpr double SCALE = 0.5;

struct Tier {
  std::string file;  // empty while neither it nor one before it is painted
  Vec2 anchor;       // stands on the footprint's north corner
  double top = 0;    // the highest row that shows anything
};
// A sheet of frames, read by rows.
struct Part {
  int tier = 0;
  std::string file;
  int columns = 1, count = 1;
  double fps = 8;
  bool back_and_forth = false;
  double scale = 1;
  Vec2 offset;  // of its top left corner from the body's
};
struct Emitter {
  int tier = 0;
  std::string kind;
  Vec2 at;  // from the body's top left corner
  std::string color;
};
struct Entry {
  std::vector<Tier> tiers;
  std::vector<Part> parts;
  std::vector<Part> foreign;
  std::vector<Emitter> emitters;
};

// By building type, and "site_2" to "site_5" for building sites by their longer side. Empty when
// the file is missing or broken.
const std::map<std::string, Entry, std::less<>>& manifest();

TextureRef texture(std::string_view file, PictureUse use = PictureUse::SCALED);

struct Body {
  TextureRef texture;  // null: there is no art
  Vec2 anchor;
  double top = 0;
};
// The last picture stands for all higher tiers, and for those not painted yet the one before.
Body body(std::string_view key, int tier, PictureUse use = PictureUse::SCALED);
// Parts and emitters belong to exactly one tier.
std::vector<const Part*> parts(std::string_view key, int tier);
// Red flags that cover the blue ones where the base is not the player's own.
std::vector<const Part*> foreign(std::string_view key, int tier);
std::vector<const Emitter*> emitters(std::string_view key, int tier);

// The files that a building of that tier shows, to load them ahead.
std::vector<std::string> files(std::string_view key, int tier);

}  // namespace kelbrin::BuildingArt
