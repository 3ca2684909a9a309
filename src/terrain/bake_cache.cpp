#include "terrain/bake_cache.h"

#include "core/digest.h"
#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "core/record_file.h"
#include "terrain/lake_field.h"
#include "terrain/terrain.h"

namespace kelbrin {

namespace {

constexpr int VERSION = 1;  // of all entries together

Folder folder_of(std::string_view dir) {
  return (dir == IsoV2BakeCache::SHIPPED ? packaged_files() : user_files()).inner(dir);
}

std::string text_md5(std::string_view path) {
  return md5_of_text(packaged_files().read(path).value_or(std::string()));
}

std::optional<Value> value_in(const View<>& record) {
  const Value& value = record["data"];
  return value.is_nothing() ? std::nullopt : std::optional(value);
}

std::optional<Pixels> picture_in(const View<>& record) {
  const std::string_view png = record.view("png");
  return Pixels::decode({reinterpret_cast<const uint8_t*>(png.data()), png.size()});
}

}  // namespace

IsoV2BakeCache::IsoV2BakeCache(const IsoV2Terrain& terrain, std::string_view save_dir)
    : save_dir_(save_dir) {
  // Tools put other plateaus in place of the map's own.
  std::string plateaus;
  for (const IsoV2PlateauTier& tier : terrain.plateau.tiers()) {
    plateaus += std::to_string(tier.origin().x) + "," + std::to_string(tier.origin().y) + "\n";
    for (const std::string& row : tier.mask()) plateaus += row + "\n";
  }
  map_signature_ = std::to_string(VERSION) + "|" + terrain.map.digest() + "|" +
                   md5_of_text(plateaus) + "|" + text_md5(IsoV2LakeField::META);
}

std::string IsoV2BakeCache::file_name(const Entry& entry) const {
  return std::string(entry.name) + "_" + md5_of_text(map_signature_ + "|" + to_json(entry.extra)) +
         ".res";
}

std::optional<Dict> IsoV2BakeCache::read(const Entry& entry, std::string_view dir) const {
  const Folder folder = folder_of(dir);
  const std::string name = file_name(entry);
  if (!folder.exists(name)) return std::nullopt;
  const Result<std::string> bytes = folder.read(name);
  return bytes ? unpack_record(*bytes, entry.version) : std::nullopt;
}

void IsoV2BakeCache::write(const Entry& entry, const View<>& record, bool compressed) const {
  const std::string bytes = pack_record(record, entry.version, compressed);
  const Failure failure = folder_of(save_dir_).write(file_name(entry), bytes);
  if (failure) log_warning("terrain", "cannot keep what was built: " + failure.reason());
}

// What `take` makes of the first sound record, the packaged one first.
template <class T>
std::optional<T> IsoV2BakeCache::find(const Entry& entry,
                                      std::optional<T> (*take)(const View<>&)) const {
  for (const std::string_view dir : {SHIPPED, LOCAL}) {
    if (save_dir_.empty() || (save_dir_ == SHIPPED && dir == LOCAL)) continue;
    const std::optional<Dict> record = read(entry, dir);
    std::optional<T> found = record ? take(*record) : std::nullopt;
    if (found) return found;
  }
  return std::nullopt;
}

Pixels IsoV2BakeCache::cached_image(const Entry& entry) const {
  return find<Pixels>(entry, picture_in).value_or(Pixels());
}

void IsoV2BakeCache::store_image(const Entry& entry, const Pixels& picture) const {
  if (save_dir_.empty() || picture.empty()) return;
  const std::vector<uint8_t> png = picture.png();
  write(entry, {{"png", std::string_view(reinterpret_cast<const char*>(png.data()), png.size())}},
        false);
}

Pixels IsoV2BakeCache::image(const Entry& entry, const std::function<Pixels()>& build) const {
  Pixels picture = cached_image(entry);
  if (picture.empty()) {
    picture = build();
    store_image(entry, picture);
  }
  return picture;
}

Value IsoV2BakeCache::data(const Entry& entry, const std::function<Value()>& build) const {
  if (const std::optional<Value> kept = find<Value>(entry, value_in)) return *kept;
  const Value value = build();
  if (!save_dir_.empty()) write(entry, {{"data", value}}, true);
  return value;
}

bool IsoV2BakeCache::shipped_fresh(const Entry& entry) const {
  const std::optional<Dict> record = read(entry, SHIPPED);
  return record && value_in(*record);
}

}  // namespace kelbrin
