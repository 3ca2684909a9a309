// Scenes by their path, and the change from one to the next.
#include "engine/scenes.h"

#include "core/log.h"
#include "engine/tree.h"

namespace kelbrin {

Scenes& scenes() {
  static Scenes all;
  return all;
}

const Scene* Scenes::find(std::string_view path) const {
  const auto found = scenes_.find(path);
  return found == scenes_.end() ? nullptr : &found->second;
}

std::unique_ptr<Element> Scenes::build(std::string_view path) const {
  const Scene* scene = find(path);
  return scene && scene->build ? scene->build() : nullptr;
}

bool Stage::change(std::string_view path) {
  if (!scenes().exists(path)) {
    log_error("scene", "no scene " + std::string(path));
    return false;
  }
  wanted_ = path;
  return true;
}

void Stage::declare(Element& scene, std::string_view path) {
  scene_ = &scene;
  path_ = path;
  tree_.set_shader_time(0);
  changed();
}

// Builds the new scene first: one that cannot be built leaves the old one standing.
bool Stage::perform() {
  if (wanted_.empty()) return false;
  const std::string path = std::exchange(wanted_, {});
  std::unique_ptr<Element> next = scenes().build(path);
  if (!next) {
    log_error("scene", "failed to build " + path);
    return true;
  }
  if (Element* old = scene_.get()) old->free();
  scene_ = {};
  path_ = path;
  tree_.set_shader_time(0);
  scene_ = next.get();
  tree_.root().add(std::move(next));
  changed();
  return true;
}

}  // namespace kelbrin
