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

namespace kelbrin {

class IsoV2Terrain;

class IsoV2BakeCache {
 public:
  static constexpr std::string_view SHIPPED = "iso_v2/bake_cache/";  // in the package
  static constexpr std::string_view LOCAL = "bake_cache/";           // in the user's folder

  // What is made of one ground. New entries go to a folder: `LOCAL`, or `SHIPPED` for the tool that
  // fills the package and looks nowhere else either. Without one everything is built anew and
  // nothing is kept.
  explicit IsoV2BakeCache(const IsoV2Terrain& terrain, std::string_view save_dir = LOCAL);

  struct Entry {
    std::string_view name;
    uint32_t version = 1;  // raise it with every change of how the entry is built
    Value extra = {};      // what it depends on besides the map
  };

  // The kept picture, else the built one, which is then kept. An empty picture is not.
  Pixels image(const Entry& entry, const std::function<Pixels()>& build) const;
  // For pictures that take many frames to build: the kept one, or an empty one.
  Pixels cached_image(const Entry& entry) const;
  void store_image(const Entry& entry, const Pixels& picture) const;
  // The same for values of any kind.
  Value data(const Entry& entry, const std::function<Value()>& build) const;

  std::string file_name(const Entry& entry) const;
  // Does the package hold the entry?
  bool shipped_fresh(const Entry& entry) const;

 private:
  template <class T>
  std::optional<T> find(const Entry& entry, std::optional<T> (*take)(const View<>&)) const;
  std::optional<Dict> read(const Entry& entry, std::string_view dir) const;
  void write(const Entry& entry, const View<>& record, bool compressed) const;

  std::string map_signature_;  // of the map, its plateaus and the lake's picture
  std::string_view save_dir_;
};

}  // namespace kelbrin
