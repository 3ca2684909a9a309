// links: world
// Writes the record of a world into the packaged tree, from where programs take it instead of
// working the world out: `bake_world`, or `bake_world --relief`.
#include "core/command_line.h"
#include "core/files.h"
#include "core/format.h"
#include "core/log.h"
#include "game/rules/world_map.h"
#include "world/baked_pictures.h"

using namespace kelbrin;

constexpr KnownSwitch SWITCHES[] = {{"relief", "--relief    the world with hills and lakes"}};

int main(int count, char** words) {
  const CommandLine line(count, words);
  if (const auto code = answer_help(line, SWITCHES)) return *code;
  if (line.has("relief")) WorldMap::set_flat(false);
  const std::string file = WorldBake::to_file(bake_world());
  const Failure failure = packaged_files().write(WorldBake::FILE, file);
  if (failure) {
    log_error("world", failure.reason());
    return 1;
  }
  log_info("world",
           fill("%d bytes in %s", {file.size(), packaged_files().full_path(WorldBake::FILE)}));
  return 0;
}
