/*
 * Warns the owner of a full server with the players' total and the address that has most of them;
 * `players` must not be empty, as the largest entry is read unchecked.
 */
#include "transport/lobby.h"

#include <algorithm>

#include "core/format.h"
#include "core/log.h"

namespace kelbrin {

void tell_full(size_t places, const std::unordered_map<std::string, size_t>& players) {
  const auto count = [](const auto& entry) { return entry.second; };
  const auto& [address, most] = *std::ranges::max_element(players, {}, count);
  size_t all = 0;
  for (const auto& entry : players) all += count(entry);
  log_warning("net", fill("somebody found no place: players have %d of %d, %d of them from %s",
                          {all, places, most, address}));
}

}  // namespace kelbrin
