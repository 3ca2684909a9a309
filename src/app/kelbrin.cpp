// links: app
// The game.
#include "app/all_scenes.h"
#include "base/editor_preview.h"
#include "core/build_facts.h"
#include "core/command_line.h"
#include "game/rules/world_map.h"
#include "shell/program.h"

namespace {

using namespace kelbrin;

constexpr KnownSwitch SWITCHES[] = {
    {"save", "--save=FILE        play offline, with the game kept in that file"},
    {"net", "--net=HOST:PORT    play on that server"},
    {"trust", "--trust=WORDS      the server's fingerprint, as it shows it"},
    {"net-id", "--net-id=NAME      another player on the same machine"},
    {"notch", "--notch=UNITS      keep the top free, as on a phone with a notch"},
    {"touch", "--touch, --desk    controls for fingers, or for mouse and keys"},
    {"desk", ""},
    {"modules-host", "--modules-host=URL where content updates come from; empty: nowhere"},
    // Pictures, demonstrations and measurements.
    {"again", ""},
    {"arena-demo", "", true},
    {"at", ""},
    {"clean", ""},
    {"duel-aim", ""},
    {"duel-at", ""},
    {"duel-boom", ""},
    {"duel-boom-at", ""},
    {"duel-break", "", true},
    {"duel-burn", "", true},
    {"duel-count", ""},
    {"duel-demo", ""},
    {"duel-dev", "", true},
    {"duel-drive", ""},
    {"duel-effect", ""},
    {"duel-fire", ""},
    {"duel-fly", ""},
    {"duel-foe-at", ""},
    {"duel-foe-tank", ""},
    {"duel-fps", "", true},
    {"duel-grid", "", true},
    {"duel-lines", "", true},
    {"duel-nuke", "", true},
    {"duel-ping", ""},
    {"duel-side", ""},
    {"duel-stage", "", true},
    {"duel-star", ""},
    {"duel-sweep", ""},
    {"duel-tank", ""},
    {"duel-wait", ""},
    {"duel-win", ""},
    {"duel-zoom", ""},
    {"fps-host", "", true},
    {"frames", ""},
    {"iso-v2", ""},
    {"lowpoly-demo", "", true},
    {"map-file", "", true},
    {"map-preview", "", true},
    {"mark-host", "", true},
    {"net-", ""},
    {"plateau-showcase", "", true},
    {"reflect-dump", "", true},
    {"reg", "", true},
    {"reg-pass", "", true},
    {"relief", ""},
    {"shot", ""},
    {"shots", "", true},
    {"tank", ""},
    {"zoom", ""},
};

}  // namespace

int main(int count, char** words) {
  set_command_line({count, words});
  if (const auto code = answer_help(command_line(), SWITCHES)) return *code;
  if (DEBUG_BUILD && command_line().has("map-preview")) {
    return BaseEditorPreview::save_picture(command_line().value("map-preview"));
  }
  if (command_line().has("relief")) WorldMap::set_flat(false);
  add_all_scenes();
  Program program;
  return program.open() ? program.run() : 1;
}
