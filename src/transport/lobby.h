// Who gets a place on a server that has only so many. Players keep theirs. Everybody else is a
// stranger, and may be there to keep others out, so strangers make room:
//
// - Where no place is left, one of them goes: from the newcomer's own address if many are from
//   there, else from the one that takes most places. So whoever comes by the thousand drives out
//   his own.
// - While there is room, too, only so many stay from one address. But behind some addresses
//   thousands play, who all come back at once when a server has started anew: each has time to sign
//   in first.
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
  PLAYER,
};

class Lobby {
 public:
  static constexpr size_t MOST_OF_ONE = 64;     // strangers from one address, except this machine
  static constexpr double TIME_TO_SIGN_IN = 3;  // seconds

  // Strangers stay for at least so many seconds, and others have to come again. For links that are
  // dear to set up: the server would be busy with those who only drive each other out.
  explicit Lobby(double shortest_stay = 0) : shortest_stay_(shortest_stay) {}

  // Numbers of links count up; `since` tells when this one began.
  void set(int64_t link, double since, const std::string& address, Standing standing) {
    remove(link);
    if (standing == Standing::PLAYER) return;
    links_[link] = {since, address};
    Household& household = households_[address];
    (standing == Standing::STRANGER ? household.strangers : household.sign_in).insert(link);
  }
  void remove(int64_t link) {
    const auto known = links_.extract(link);
    if (!known) return;
    const auto there = households_.find(known.mapped().address);
    there->second.strangers.erase(link);
    there->second.sign_in.erase(link);
    if (there->second.size() == 0) households_.erase(there);
  }
  size_t size() const { return links_.size(); }

  enum class Room : uint8_t {
    FREE,
    SOON,     // once somebody has stayed for long enough
    PLAYERS,  // have all places, or all that one address gets
  };
  struct Answer {
    Room room = Room::FREE;
    int64_t goes = 0;  // this link, if any, before the newcomer takes his place
  };
  // Somebody comes from this address. Is there no place left at all, or none for its people?
  Answer ask(const std::string& address, double now, bool full, bool crowded = false) const {
    const bool must = full || crowded;
    const int64_t goes = next_to_go(address, full, crowded);
    if (goes == 0) return {must ? Room::PLAYERS : Room::FREE};
    const double stay = now - links_.at(goes).since;
    if (!must && stay < TIME_TO_SIGN_IN) return {};
    if (stay < shortest_stay_) return {Room::SOON};
    return {Room::FREE, goes};
  }

 private:
  struct Link {
    double since = 0;
    std::string address;
  };
  struct Household {
    std::set<int64_t> strangers, sign_in;
    size_t size() const { return strangers.size() + sign_in.size(); }
    int64_t first() const { return *(strangers.empty() ? sign_in : strangers).begin(); }
  };

  int64_t next_to_go(const std::string& address, bool full, bool crowded) const {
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

  double shortest_stay_;
  std::unordered_map<int64_t, Link> links_;
  std::unordered_map<std::string, Household> households_;
};

// Only the owner can tell whether the players who are here are guests, or there to keep others out.
// `players` counts them by address.
void tell_full(size_t places, const std::unordered_map<std::string, size_t>& players);

}  // namespace kelbrin
