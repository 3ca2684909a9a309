// Art of downloaded modules; the engine itself keeps that of packaged ones.
#include "kit/module_art.h"

#include <map>

#include "core/files.h"
#include "core/log.h"

namespace kelbrin::ModuleArt {

namespace {

// Packaged files go to the engine's loaders, downloaded ones are read from the user's files
// through a cache for each type of art. The calls by kind, id and name look up the file first and
// then take the same way.
TextureRef read_texture(const std::string& path) {
  return Texture::read(user_files(), path);
}

ModelRef read_model(const std::string& path) {
  const auto file = user_files().read(path);
  std::string error = "missing";
  ModelRef model;
  if (file) {
    model = Model::from_glb({reinterpret_cast<const uint8_t*>(file->data()), file->size()}, &error);
  }
  if (!model) log_warning("draw", "model " + path + ": " + error + "; nothing is shown for it");
  return model;
}

template <class Ref>
Ref downloaded(const std::string& path, Ref (*read)(const std::string&)) {
  static std::map<std::string, Ref> known;
  static int64_t generation = 0;
  // A new generation empties the whole cache, at the next request for this type; references
  // already handed out keep their art.
  if (generation != Modules::generation()) known.clear();
  generation = Modules::generation();
  const auto [place, fresh] = known.try_emplace(path);
  // A null result is stored as well, so a damaged model is read and logged once per generation.
  if (fresh) place->second = read(path);
  return place->second;
}

}  // namespace

TextureRef texture(const ModuleFile& file) {
  if (file.path.empty()) return nullptr;
  return file.packaged ? Texture::load(file.path) : downloaded(file.path, read_texture);
}

ModelRef model(const ModuleFile& file) {
  if (file.path.empty()) return nullptr;
  return file.packaged ? Model::load(file.path) : downloaded(file.path, read_model);
}

TextureRef texture(std::string_view kind, std::string_view id, std::string_view name) {
  return texture(Modules::file(Modules::find(kind, id), name));
}

ModelRef model(std::string_view kind, std::string_view id, std::string_view name) {
  return model(Modules::file(Modules::find(kind, id), name));
}

}  // namespace kelbrin::ModuleArt
