// Pictures and tables that take long to compute, kept in files. A file's name says what its content
// was made of: once the map, or anything else that it depends on, is another, it is never found
// again. Damaged files and those of another version count as missing. Nothing is ever deleted.
//
// Entries of different names may be asked for on several threads at once.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "core/value.h"
#include "draw/pixels.h"

namespace kelbrin::IsoV2BakeCache {

inline constexpr std::string_view SHIPPED = "iso_v2/bake_cache/";  // in the package
inline constexpr std::string_view LOCAL = "bake_cache/";           // in the user's folder

// Off: everything is built anew and nothing is kept.
extern bool enabled;
// Where new entries go: `LOCAL`, or `SHIPPED` for the tool that fills the package. That tool looks
// nowhere else either.
extern std::string_view save_dir;

struct Entry {
  std::string_view name;
  uint32_t version = 1;  // raise it with every change of how the entry is built
  Value extra = {};      // what it depends on besides the map
};

// The kept picture, else the built one, which is then kept. An empty picture is not.
Pixels image(const Entry& entry, const std::function<Pixels()>& build);
// For pictures that take many frames to build: the kept one, or an empty one.
Pixels cached_image(const Entry& entry);
void store_image(const Entry& entry, const Pixels& picture);
// The same for values of any kind.
Value data(const Entry& entry, const std::function<Value()>& build);

// Changes with the map in use, its plateaus and the lake's picture.
std::string map_signature();
std::string text_md5(std::string_view path);
std::string file_name(const Entry& entry);
// Does the package hold the entry?
bool shipped_fresh(const Entry& entry);

}  // namespace kelbrin::IsoV2BakeCache
