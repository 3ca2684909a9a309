#include "world/world_art.h"

#include "core/files.h"
#include "core/json_file.h"
#include "core/log.h"

namespace kelbrin::WorldArt {

namespace {

Vec2 point(const Value& value, Vec2 otherwise = {}) {
  const Views<> pair = value.list();
  return {pair[0].num(otherwise.x), pair[1].num(otherwise.y)};
}

Frame read_frame(const View<>& entry) {
  Frame frame{.path = std::string(DIR) + entry.text("file"),
              .anchor = point(entry["anchor"]),
              .footprint = Cell::of(point(entry["footprint"], {1, 1}))};
  for (const Value& emitter : entry.list("emitters")) {
    frame.emitters.push_back({emitter.dict().text("kind"), point(emitter.dict()["at"])});
  }
  return frame;
}

}  // namespace

const std::map<std::string, Frame, std::less<>>& manifest() {
  static const auto frames = [] {
    std::map<std::string, Frame, std::less<>> result;
    Result<Dict> dict = read_json_dict(packaged_files(), std::string(DIR) + "manifest.json");
    if (!dict) log_warning("world", "no art of the world map: " + dict.failure().reason());
    for (const auto& [name, entry] : std::move(dict).value_or(Dict{})) {
      result.emplace(name, read_frame(entry.dict()));
    }
    return result;
  }();
  return frames;
}

const Frame* frame(std::string_view name) {
  const auto found = manifest().find(name);
  return found == manifest().end() ? nullptr : &found->second;
}

}  // namespace kelbrin::WorldArt
