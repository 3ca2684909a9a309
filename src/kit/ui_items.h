// What is shown as a tile: resources, heroes, items, players, threads, research.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/control.h"
#include "game/amounts.h"
#include "kit/chrome.h"

namespace kelbrin {

// Every field may stay empty. A tile reads the first group; cards and list rows also the second.
struct TileRow {
  std::string id = {};
  Text title = {};
  std::string icon = {};     // path of a picture
  TextureRef texture = {};   // a picture at hand; wins over `icon`
  std::string letters = {};  // instead of those of the title, when there is no picture
  std::optional<Color> tint = {};
  std::string count = {};  // in the lower right corner
  std::string tag = {};    // size or tier, on a chip in the upper left one, over a picture

  struct Progress {
    double value = 0, goal = 1;
  };
  Text note = {};                         // below the title
  Color note_color = Chrome::TEXT_DIM;    // card
  bool locked = false;                    // card: dimmed
  bool spacer = false;                    // card: an empty place
  std::optional<Progress> progress = {};  // row: a bar
  bool unread = false;                    // row: a dot
  Text value = {};                        // row: at its end
  Text action = {};                       // row: a button at its end
};

namespace UiItems {
// An amount of 0 shows no count.
TileRow tile(std::string_view id, int64_t amount = 0);
// Resources first, then by id.
std::vector<TileRow> bundle(const View<>& bundle);
// "1.5K gold, Rare chest ×3", in the bundle's own order.
std::string bundle_text(const RewardBundle& bundle);
}  // namespace UiItems

}  // namespace kelbrin
