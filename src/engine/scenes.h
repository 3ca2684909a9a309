// Scenes are builder functions registered under a path; the stage holds the one that is current.
//
//   scenes().add("screens/splash", {[] { return std::make_unique<SplashScreen>(); }});
//   tree.stage().change("screens/splash");
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/signal.h"
#include "engine/element.h"
#include "engine/loader.h"

namespace kelbrin {

struct Scene {
  std::function<std::unique_ptr<Element>()> build;  // null when it cannot be built
  std::function<Resources()> resources = {};        // to load before building
  // Starts long work that building would otherwise have to wait for. The scene is built, and
  // nothing touches what it is about, once that is done.
  std::function<BackgroundTaskRef()> warm_up = {};
  bool offline = false;  // makes no sense with a game server
};

// Everything that can be built by its path: screens, pages, fields.
class Scenes {
 public:
  void add(std::string path, Scene scene) { scenes_[std::move(path)] = std::move(scene); }
  bool exists(std::string_view path) const { return find(path) != nullptr; }
  const Scene* find(std::string_view path) const;
  std::unique_ptr<Element> build(std::string_view path) const;

 private:
  std::map<std::string, Scene, std::less<>> scenes_;
};
Scenes& scenes();

// The current scene: a child of the root behind the services, which stay.
class Stage {
 public:
  explicit Stage(Tree& tree) : tree_(tree) {}

  // Asked now, done at the end of the frame: the old scene leaves and is freed, the new one is
  // built and enters. False when no scene of that path exists; the old one then stays.
  bool change(std::string_view path);
  bool reload() { return change(path_); }
  // Makes another child of the root the current scene; the old one stays where it is, with its
  // owner.
  void declare(Element& scene, std::string_view path);

  // Null while nothing is in place.
  Element* scene() const { return scene_.get(); }
  const std::string& path() const { return path_; }
  bool changing() const { return !wanted_.empty(); }

  Signal<> changed;

 private:
  friend class Tree;
  bool perform();
  Tree& tree_;
  Weak<Element> scene_;
  std::string path_, wanted_;
};

}  // namespace kelbrin
