#include "fields/building_art.h"

#include <algorithm>

#include "core/files.h"
#include "core/json_file.h"
#include "core/log.h"
#include "core/point_of.h"

namespace kelbrin::BuildingArt {

namespace {

constexpr int LAST_TIER = 2;
constexpr int MOST_FRAMES = 1024;

std::string path_of(std::string_view file) {
  return std::string(DIR).append(file);
}

int count_of(const View<>& from, std::string_view key, int otherwise) {
  return int(std::clamp<int64_t>(from.whole(key, otherwise), 1, MOST_FRAMES));
}

Part read_part(const View<>& from) {
  const int columns = count_of(from, "cols", 1);
  return {.tier = int(from.whole("tier")),
          .file = from.text("file"),
          .columns = columns,
          .count = count_of(from, "count", columns),
          .fps = from.num("fps", 8),
          .back_and_forth = from.flag("pingpong"),
          .scale = from.num("scale", 1),
          .offset = point_of(from["offset"])};
}

Entry read_entry(const View<>& from) {
  Entry entry;
  for (const Value& value : from.list("tiers")) {
    const View<> tier = value.dict();
    Tier made{tier.text("file"), point_of(tier["anchor"]), tier.num("top")};
    if (!Texture::exists(path_of(made.file))) {
      made = entry.tiers.empty() ? Tier{} : entry.tiers.back();  // not painted yet
    }
    entry.tiers.push_back(std::move(made));
  }
  for (const Value& value : from.list("parts")) entry.parts.push_back(read_part(value.dict()));
  for (const Value& value : from.list("foreign")) entry.foreign.push_back(read_part(value.dict()));
  for (const Value& value : from.list("emitters")) {
    const View<> emitter = value.dict();
    entry.emitters.push_back({int(emitter.whole("tier")), emitter.text("kind"),
                              point_of(emitter["at"]), emitter.text("color")});
  }
  return entry;
}

const Entry* find(std::string_view key) {
  const auto found = manifest().find(key);
  return found == manifest().end() ? nullptr : &found->second;
}

template <class Record>
std::vector<const Record*> of_tier(const std::vector<Record>& records, int tier) {
  std::vector<const Record*> result;
  for (const Record& record : records) {
    if (record.tier == std::clamp(tier, 0, LAST_TIER)) result.push_back(&record);
  }
  return result;
}

// Null when no picture up to that tier is packaged.
const Tier* packaged_tier(std::string_view key, int tier) {
  const Entry* entry = find(key);
  if (!entry || entry->tiers.empty()) return nullptr;
  const Tier& found = entry->tiers[size_t(std::clamp(tier, 0, int(entry->tiers.size()) - 1))];
  return found.file.empty() ? nullptr : &found;
}

}  // namespace

const std::map<std::string, Entry, std::less<>>& manifest() {
  static const auto entries = [] {
    std::map<std::string, Entry, std::less<>> result;
    Result<Dict> dict = read_json_dict(packaged_files(), path_of("manifest.json"));
    if (!dict) log_warning("base", "no building art: " + dict.failure().reason());
    for (const auto& [key, entry] : std::move(dict).value_or(Dict{})) {
      result.emplace(key, read_entry(entry.dict()));
    }
    return result;
  }();
  return entries;
}

TextureRef texture(std::string_view file, PictureUse use) {
  return file.empty() ? nullptr : Texture::load(path_of(file), use);
}

Body body(std::string_view key, int tier, PictureUse use) {
  const Tier* found = packaged_tier(key, tier);
  return found ? Body{texture(found->file, use), found->anchor, found->top} : Body{};
}

std::vector<const Part*> parts(std::string_view key, int tier) {
  const Entry* entry = find(key);
  return entry ? of_tier(entry->parts, tier) : std::vector<const Part*>{};
}

std::vector<const Part*> foreign(std::string_view key, int tier) {
  const Entry* entry = find(key);
  return entry ? of_tier(entry->foreign, tier) : std::vector<const Part*>{};
}

std::vector<const Emitter*> emitters(std::string_view key, int tier) {
  const Entry* entry = find(key);
  return entry ? of_tier(entry->emitters, tier) : std::vector<const Emitter*>{};
}

std::vector<std::string> files(std::string_view key, int tier) {
  std::vector<std::string> paths;
  if (const Tier* found = packaged_tier(key, tier)) paths.push_back(path_of(found->file));
  for (const Part* part : parts(key, tier)) {
    if (Texture::exists(path_of(part->file))) paths.push_back(path_of(part->file));
  }
  return paths;
}

}  // namespace kelbrin::BuildingArt
