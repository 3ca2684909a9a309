// links: pages
// The game.
#include "base/base_map.h"
#include "core/command_line.h"
#include "shell/program.h"
#include "world/world_view.h"

int main(int count, char** words) {
  using namespace kelbrin;
  set_command_line({count, words});
  add_base_scenes();
  add_world_scenes();
  Program program;
  return program.open() ? program.run() : 1;
}
