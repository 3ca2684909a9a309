#include "content/element_ramps.h"

#include <algorithm>
#include <map>
#include <memory>
#include <string>

#include "content/modules.h"
#include "core/format.h"

namespace kelbrin::Elements {

namespace {

struct Tuned {
  std::shared_ptr<const Content> content;  // what the changes belong to
  std::map<std::string, std::array<std::vector<Color>, MAX>, std::less<>>
      ramps;  // empty: as loaded
  int64_t version = 0;
};

Tuned& tuned() {
  static Tuned now;
  if (now.content != Modules::content())
    now = {.content = Modules::content(), .version = now.version + 1};
  return now;
}

const ElementLook* look_of(std::string_view element, int level) {
  const ElementKind* kind = find(element);
  return kind ? &kind->looks[std::clamp(level, 1, MAX) - 1] : nullptr;
}

// Null while the ramp is as loaded.
const std::vector<Color>* changed_ramp(std::string_view element, int level) {
  const auto& ramps = tuned().ramps;
  const auto found = ramps.find(element);
  if (found == ramps.end()) return nullptr;
  const std::vector<Color>& ramp = found->second[std::clamp(level, 1, MAX) - 1];
  return ramp.empty() ? nullptr : &ramp;
}

Color sample(const std::vector<Color>& ramp, double share) {
  const double at = share * static_cast<double>(ramp.size() - 1);
  const size_t first = std::min(static_cast<size_t>(at), ramp.size() - 2);
  return ramp[first].mix(ramp[first + 1], static_cast<float>(at - static_cast<double>(first)));
}

}  // namespace

std::vector<Color> base_ramp(std::string_view element, int level) {
  const ElementLook* look = look_of(element, level);
  return look ? look->ramp : std::vector<Color>();
}

std::vector<Color> ramp(std::string_view element, int level) {
  const std::vector<Color>* changed = changed_ramp(element, level);
  return changed ? *changed : base_ramp(element, level);
}

void set_ramp_color(std::string_view element, int level, size_t index, Color color) {
  std::vector<Color> colors = ramp(element, level);
  if (index >= colors.size() || colors[index] == color) return;
  colors[index] = color;
  if (colors == base_ramp(element, level)) colors.clear();
  tuned().ramps[std::string(element)][std::clamp(level, 1, MAX) - 1] = std::move(colors);
  ++tuned().version;
}

void reset_ramps() {
  tuned().ramps.clear();
  ++tuned().version;
}

Dict ramp_diff() {
  Dict changes;
  for (const auto& [element, levels] : tuned().ramps) {
    for (int level = 1; level <= MAX; ++level) {
      if (levels[level - 1].empty()) continue;
      List colors;
      for (const Color& color : levels[level - 1])
        colors.add(List{snapped(color.r, 0.01), snapped(color.g, 0.01), snapped(color.b, 0.01)});
      changes.own_dict(element).set(fill("★%d", {level}), colors);
    }
  }
  return changes;
}

std::vector<Color> fire_map(std::string_view element, bool jet) {
  std::vector<Color> texels;
  for (int level = 1; level <= MAX; ++level) {
    const ElementLook* look = look_of(element, level);
    const std::vector<Color>* changed = changed_ramp(element, level);
    const std::vector<Color> colors = changed ? *changed
                                      : !look ? std::vector<Color>()
                                      : jet   ? look->jet_ramp
                                              : look->ramp;
    if (colors.size() < 2) return {};
    for (int x = 0; x < FIRE_MAP_WIDTH; ++x)
      texels.push_back(sample(colors, x / (FIRE_MAP_WIDTH - 1.0)));
  }
  return texels;
}

int64_t ramps_version() {
  return tuned().version;
}

}  // namespace kelbrin::Elements
