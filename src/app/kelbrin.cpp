// links: app
// The game.
#include "app/all_scenes.h"
#include "core/command_line.h"
#include "shell/program.h"

int main(int count, char** words) {
  using namespace kelbrin;
  set_command_line({count, words});
  add_all_scenes();
  Program program;
  return program.open() ? program.run() : 1;
}
