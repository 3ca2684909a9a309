#include "fields/prop_art.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "core/files.h"
#include "core/json_file.h"
#include "core/log.h"
#include "core/point_of.h"

namespace kelbrin::IsoV2Art {

namespace {

constexpr std::string_view DIR = "iso_v2/art/";
constexpr int64_t LARGEST = 32;  // cells

Prop read(const View<>& from) {
  Prop prop{.file = from.text("file"),
            .scale = std::max(from.num("scale", 1), 0.01),
            .anchor = point_of(from["anchor"]),
            .group = from.text("group"),
            .kind = from.text("kind")};
  const Views<> size = from.list("footprint");
  const auto side = [&size](size_t i) {
    return int(std::clamp<int64_t>(size[i].whole(1), 1, LARGEST));
  };
  prop.footprint = {side(0), side(1)};
  for (const Value& point : from.list("rock_outline")) prop.outline.push_back(point_of(point));
  return prop;
}

// Sorted by name.
const std::map<std::string, Prop, std::less<>>& manifest() {
  static const auto props = [] {
    std::map<std::string, Prop, std::less<>> result;
    Result<Dict> dict = read_json_dict(packaged_files(), std::string(DIR) + "props.json");
    if (!dict) log_warning("art", "no list of map props: " + dict.failure().reason());
    for (const auto& [name, entry] : std::move(dict).value_or(Dict{})) {
      result.emplace(name, read(entry.dict()));
    }
    return result;
  }();
  return props;
}

}  // namespace

const Prop* find(std::string_view name) {
  const auto found = manifest().find(name);
  return found == manifest().end() ? nullptr : &found->second;
}

std::string path(std::string_view name) {
  const Prop* prop = find(name);
  return prop && !prop->file.empty() ? std::string(DIR) + prop->file : std::string();
}

TextureRef texture(std::string_view name) {
  const std::string file = path(name);
  return file.empty() ? nullptr : Texture::load(file);
}

std::vector<std::string_view> names(std::string_view group, std::string_view kind) {
  std::vector<std::string_view> result;
  for (const auto& [name, prop] : manifest()) {
    if (prop.group == group && (kind.empty() || prop.kind == kind)) result.push_back(name);
  }
  return result;
}

int facing_index(Vec2 direction) {
  return int(modulo(int64_t(std::lround(direction.angle() / TAU * 16)), 16));
}

}  // namespace kelbrin::IsoV2Art
