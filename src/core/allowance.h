// How often somebody may do something: so many times at once, and once more every so many seconds.
// Whoever keeps to it never notices. Keys are players or addresses.
#pragma once

#include <algorithm>
#include <string>
#include <unordered_map>

#include "core/clock.h"

namespace kelbrin {

class Allowance {
 public:
  Allowance(double at_once, double seconds_each) : at_once_(at_once), each_(seconds_each) {}

  bool allows(const std::string& key) const {
    const auto used = used_until_.find(key);
    return used == used_until_.end() || fits(used->second + each_ - clock().steady());
  }
  // False when it is too much now; dear things count several times.
  bool take(const std::string& key, double count = 1) {
    const double now = clock().steady();
    if (used_until_.size() >= clear_at_) {
      std::erase_if(used_until_, [now](const auto& entry) { return entry.second <= now; });
      clear_at_ = std::max<size_t>(64, used_until_.size() * 2);
    }
    double& until = used_until_[key];
    const double next = std::max(until, now) + count * each_;
    if (!fits(next - now)) return false;
    until = next;
    return true;
  }

 private:
  // Moments are rounded: between two of them may lie a little more than was added.
  bool fits(double used) const { return used <= at_once_ * each_ + 1e-6; }

  double at_once_, each_;
  std::unordered_map<std::string, double> used_until_;  // when it has grown back whole
  size_t clear_at_ = 64;
};

}  // namespace kelbrin
