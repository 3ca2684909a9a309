#include "terrain/bake_cache.h"

#include <optional>

#include "core/digest.h"
#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "core/record_file.h"
#include "terrain/grid_plateau.h"
#include "terrain/lake_field.h"
#include "terrain/map_data.h"

namespace kelbrin::IsoV2BakeCache {

bool enabled = true;
std::string_view save_dir = LOCAL;

namespace {

constexpr int VERSION = 1;  // of all entries together

Folder folder_of(std::string_view dir) {
  return (dir == SHIPPED ? packaged_files() : user_files()).inner(dir);
}

std::optional<Dict> read(const Entry& entry, std::string_view dir) {
  const Folder folder = folder_of(dir);
  const std::string name = file_name(entry);
  if (!folder.exists(name)) return std::nullopt;
  const Result<std::string> bytes = folder.read(name);
  return bytes ? unpack_record(*bytes, entry.version) : std::nullopt;
}

void write(const Entry& entry, const Dict& record, bool compressed) {
  const std::string bytes = pack_record(record, entry.version, compressed);
  const Failure failure = folder_of(save_dir).write(file_name(entry), bytes);
  if (failure) log_warning("terrain", "cannot keep what was built: " + failure.reason());
}

// What `take` makes of the first sound record, the packaged one first.
template <class T>
std::optional<T> find(const Entry& entry, std::optional<T> (*take)(const Dict&)) {
  for (const std::string_view dir : {SHIPPED, LOCAL}) {
    if (!enabled || (save_dir == SHIPPED && dir == LOCAL)) continue;
    const std::optional<Dict> record = read(entry, dir);
    std::optional<T> found = record ? take(*record) : std::nullopt;
    if (found) return found;
  }
  return std::nullopt;
}

std::optional<Value> value_in(const Dict& record) {
  const Value& value = record["data"];
  return value.is_nothing() ? std::nullopt : std::optional(value);
}

std::optional<Pixels> picture_in(const Dict& record) {
  const std::string_view png = record.view("png");
  return Pixels::decode({reinterpret_cast<const uint8_t*>(png.data()), png.size()});
}

}  // namespace

Pixels cached_image(const Entry& entry) {
  return find<Pixels>(entry, picture_in).value_or(Pixels());
}

void store_image(const Entry& entry, const Pixels& picture) {
  if (!enabled || picture.empty()) return;
  const std::vector<uint8_t> png = picture.png();
  write(entry, {{"png", std::string_view(reinterpret_cast<const char*>(png.data()), png.size())}},
        false);
}

Pixels image(const Entry& entry, const std::function<Pixels()>& build) {
  Pixels picture = cached_image(entry);
  if (picture.empty()) {
    picture = build();
    store_image(entry, picture);
  }
  return picture;
}

Value data(const Entry& entry, const std::function<Value()>& build) {
  if (const std::optional<Value> kept = find<Value>(entry, value_in)) return *kept;
  const Value value = build();
  if (enabled) write(entry, {{"data", value}}, true);
  return value;
}

std::string text_md5(std::string_view path) {
  return md5_of_text(packaged_files().read(path).value_or(std::string()));
}

std::string map_signature() {
  // Tools put other plateaus in place of the map's own.
  std::string plateaus;
  for (const IsoV2PlateauTier& tier : IsoV2GridPlateau::tiers()) {
    plateaus += std::to_string(tier.origin().x) + "," + std::to_string(tier.origin().y) + "\n";
    for (const std::string& row : tier.mask()) plateaus += row + "\n";
  }
  return std::to_string(VERSION) + "|" + IsoV2MapData::digest() + "|" + md5_of_text(plateaus) +
         "|" + text_md5(IsoV2LakeField::META);
}

std::string file_name(const Entry& entry) {
  return std::string(entry.name) + "_" + md5_of_text(map_signature() + "|" + to_json(entry.extra)) +
         ".res";
}

bool shipped_fresh(const Entry& entry) {
  const std::optional<Dict> record = read(entry, SHIPPED);
  return record && value_in(*record);
}

}  // namespace kelbrin::IsoV2BakeCache
