// The player's missions as rows: what each asks, how far it is, where it leads.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "game/amounts.h"
#include "game/command_names.h"

namespace kelbrin {

class GameCore;
class OtherPlayers;

struct QuestBoardRow {
  std::string id;  // "main", "builder", or "daily:" and a mission
  std::string title;
  std::string section = {};      // of the main quest
  std::string progress = "0/1";  // "✓" when the main quest is done
  bool done = false;             // can be claimed
  RewardBundle rewards = {};
  bool go = true;  // leads somewhere
};

namespace QuestBoard {

// None past the end of the quest chain.
std::optional<QuestBoardRow> main(const GameCore& core);
// What the first builder does. None when they are free and nothing is left to build.
std::optional<QuestBoardRow> builder(const GameCore& core);
// Those not yet claimed today.
std::vector<QuestBoardRow> daily(const GameCore& core);

// What tapping a row does: a command that claims it, or a place to go to.
struct Step {
  CommandName command = {};
  View<CommandArgs> args = {};
  std::string target = {};
};
Step step(const GameCore& core, std::string_view id);
// For a mission that leads to the world map: the nearest site there that brings it on, a camp that
// the player's squad beats if there is one. Empty when no site will do now.
std::string site_for(const GameCore& core, const OtherPlayers& others, std::string_view id);

}  // namespace QuestBoard
}  // namespace kelbrin
