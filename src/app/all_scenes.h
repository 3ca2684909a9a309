// Every field and page of the game, registered in one place.
#pragma once

#include "base/base_map.h"
#include "battle/duel_screen.h"
#include "core/build_facts.h"
#include "devtools/devtools.h"
#include "devtools/duel_script.h"
#include "fields/field_camera_keys.h"
#include "pages/pages.h"
#include "world/world_view.h"

namespace kelbrin {

inline void add_all_scenes() {
  add_field_camera_keys();
  add_base_scenes();
  add_world_scenes();
  add_battle_scenes();
  add_pages();
  add_duel_script();
  if constexpr (DEBUG_BUILD) add_devtools();
}

}  // namespace kelbrin
