// links: devtools
// Fills the packaged cache of the generated base world. Run it on a clean checkout, before packing.
#include "core/command_line.h"
#include "devtools/cache_bake.h"

using namespace kelbrin;

constexpr KnownSwitch SWITCHES[] = {
    {"map-file", "--map-file=FILE        another map than the packaged one"},
    {"reflect-dump", "--reflect-dump=FOLDER  shows there what the lake's mirror is made of"},
};

int main(int count, char** words) {
  set_command_line({count, words});
  if (const auto code = answer_help(command_line(), SWITCHES)) return *code;
  return CacheBake::run();
}
