// Content modules: what players fight with and earn, packaged with the program or downloaded later.
// A module is a folder with "module.json" and the art it names; its key is "kind/id". Everything is
// read and checked in one go (`rescan`); the result never changes and is replaced as a whole by the
// next one.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "content/effects.h"
#include "content/elements.h"
#include "content/events.h"
#include "content/fx.h"
#include "content/tanks.h"
#include "core/value.h"

namespace kelbrin {

struct ModuleRecord {
  std::string key, kind, id;
  std::string root;      // its folder, below the packaged data or below the user's data folder
  bool packaged = true;  // which of the two
  std::string hash;      // only compared for equality
  int64_t version = 1, framework = 1, order = 1000;
  View<> data;  // "module.json"
};

// A file of a module, for whoever draws it.
struct ModuleFile {
  std::string path;  // empty when the module names none or its name leaves the folder
  bool packaged = true;
};

// All modules in use and the typed tables made from them. Whoever needs numbers that stay as they
// are over a longer time (a fight) keeps the pointer.
struct Content {
  int64_t generation = 0;
  std::vector<ModuleRecord> modules;  // kind by kind, each by "order", then id
  std::vector<std::string> errors;
  std::vector<std::string> need_update;  // keys that only a newer program understands
  FxTable fx;
  ElementTable elements;
  EffectTable effects;
  TankTable tanks;
  EventTable events;

  const ModuleRecord* find(std::string_view kind, std::string_view id) const;
};

namespace Modules {

inline constexpr int64_t FRAMEWORK = 3;  // highest module format this program understands
// Which downloaded modules are in use; lies in the player's folder.
inline constexpr const char* STATE_PATH = "modules/state.json";

// What is in use now; the first call reads everything.
const std::shared_ptr<const Content>& content();
// Reads index, state file and module folders again.
void rescan();

std::vector<const ModuleRecord*> of(std::string_view kind);
const ModuleRecord* find(std::string_view kind, std::string_view id);
// key → hash of every module in use.
Dict hashes();
int64_t generation();

// The packaged folder of a key, and key → hash of everything packaged.
std::string builtin_root(std::string_view key);
Dict builtin_hashes();

ModuleFile file(const ModuleRecord* module, std::string_view name);

// Keys come from the content host and become folders. They hold no points: "KEY.new" and
// "state.json" lie beside them.
bool key_is_safe(std::string_view key);

}  // namespace Modules
}  // namespace kelbrin
