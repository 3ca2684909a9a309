// Links without a player, of which there may be only so many. Whoever comes takes the place of
// somebody else, so that strangers are in nobody's way: not at their address, nor anywhere else.
#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <string>
#include <unordered_map>

#include "transport/address.h"

namespace kelbrin {

enum class Standing : uint8_t {
  STRANGER,
  SIGNS_IN,  // his password is being checked: strangers from his address go first
  PLAYER,    // nobody does
};

class Lobby {
 public:
  static constexpr size_t MOST_OF_ONE = 64;  // strangers from one address, except this machine
  // Seconds to sign in, for which more of them may stay while there is room: behind some addresses
  // thousands play, who all come back at once when a server has started anew.
  static constexpr double TIME_TO_SIGN_IN = 3;

  // Numbers of links count up.
  void set(int64_t link, const std::string& address, Standing standing) {
    remove(link);
    if (standing == Standing::PLAYER) return;
    addresses_[link] = address;
    Household& household = households_[address];
    (standing == Standing::STRANGER ? household.strangers : household.sign_in).insert(link);
  }
  void remove(int64_t link) {
    const auto address = addresses_.extract(link);
    if (!address) return;
    const auto there = households_.find(address.mapped());
    there->second.strangers.erase(link);
    there->second.sign_in.erase(link);
    if (there->second.size() == 0) households_.erase(there);
  }
  size_t size() const { return addresses_.size(); }

  // Who has to go before somebody comes from this address; 0: nobody, or nobody can. Where too many
  // come from there it is one of them; where there is no room at all, somebody from the address
  // that takes most of it.
  int64_t makes_room(const std::string& address, bool full, bool crowded = false) const {
    const auto there = households_.find(address);
    if (there != households_.end() &&
        (crowded || (there->second.strangers.size() >= MOST_OF_ONE && !is_loopback(address))))
      return there->second.first();
    if (!full || crowded) return 0;
    const Household* most = nullptr;
    for (const auto& [other, household] : households_) {
      if (!most || household.size() > most->size() ||
          (household.size() == most->size() && household.first() < most->first()))
        most = &household;
    }
    return most ? most->first() : 0;
  }

 private:
  struct Household {
    std::set<int64_t> strangers, sign_in;
    size_t size() const { return strangers.size() + sign_in.size(); }
    int64_t first() const { return *(strangers.empty() ? sign_in : strangers).begin(); }
  };
  std::unordered_map<int64_t, std::string> addresses_;
  std::unordered_map<std::string, Household> households_;
};

// Only the owner can tell whether the players who are here are guests, or there to keep others out.
// `players` counts them by address.
void tell_full(size_t places, const std::unordered_map<std::string, size_t>& players);

}  // namespace kelbrin
