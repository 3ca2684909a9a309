// Links without a player. There may be only so many, from one address and altogether: the oldest
// one makes room for the next, so that strangers at one address are in nobody else's way.
#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <string>
#include <unordered_map>

namespace kelbrin {

class Lobby {
 public:
  static constexpr size_t MOST_OF_ONE = 64, MOST = 1024;

  void add(int64_t link, const std::string& address) {
    all_.insert(link);
    addresses_[link] = address;
    by_address_[address].insert(link);
  }
  void remove(int64_t link) {
    const auto address = addresses_.extract(link);
    if (!address) return;
    all_.erase(link);
    const auto there = by_address_.find(address.mapped());
    there->second.erase(link);
    if (there->second.empty()) by_address_.erase(there);
  }
  // Who has to go after somebody came from this address; 0: nobody.
  int64_t too_many(const std::string& address) const {
    const auto there = by_address_.find(address);
    if (there != by_address_.end() && there->second.size() > MOST_OF_ONE)
      return *there->second.begin();
    return all_.size() > MOST ? *all_.begin() : 0;
  }

 private:
  std::set<int64_t> all_;  // numbers of links count up
  std::unordered_map<int64_t, std::string> addresses_;
  std::unordered_map<std::string, std::set<int64_t>> by_address_;
};

}  // namespace kelbrin
