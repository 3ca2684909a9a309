#include "world/world_look.h"

#include "game/rules/world_map.h"
#include "world/flat_look.h"
#include "world/relief_look.h"

namespace kelbrin {

namespace {

// The relief world takes a while: a task makes it behind the clouds. Browsers, which have no other
// thread, begin when the first of its files has come.
struct Making {
  std::shared_ptr<std::unique_ptr<const WorldLook>> look;
  BackgroundTaskRef task = nullptr;
};

const Making& begin() {
  static PerWorld<Making> making;
  return making.get([] {
    const auto look = std::make_shared<std::unique_ptr<const WorldLook>>();
    if (WorldMap::flat()) {
      *look = std::make_unique<FlatLook>();
      return Making{look};
    }
    const auto work = [look](BackgroundTask&) { *look = std::make_unique<ReliefLook>(); };
    const std::string file = ReliefLook::resources().front().path;
    return Making{look, Loader::run("relief of the world", work, false, file)};
  });
}

}  // namespace

const WorldLook& WorldLook::now() {
  const Making& making = begin();
  if (making.task) making.task->join();
  return **making.look;
}

Resources WorldLook::prepare() {
  if (WorldMap::flat()) return FlatLook::resources();
  begin();
  return ReliefLook::resources();
}

}  // namespace kelbrin
