// Things loaded by path, once, as long as anybody holds them. What failed is remembered.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>

#include "core/lock.h"

namespace kelbrin {

template <class T>
class ResourceCache {
 public:
  // `make` answers null for a failure. It runs unlocked, on whichever thread asks.
  template <class Make>
  std::shared_ptr<T> get(std::string_view path, Make make) {
    std::string key(path);
    {
      const Locked locked(lock_);
      if (failed_.contains(key)) return nullptr;
      if (auto held = held_[key].lock()) return held;
    }
    std::shared_ptr<T> made = make();
    const Locked locked(lock_);
    if (!made) {
      failed_.insert(key);
      return nullptr;
    }
    // Another thread may have been faster: then its result is the one.
    std::weak_ptr<T>& place = held_[key];
    if (auto held = place.lock()) return held;
    place = made;
    return made;
  }

 private:
  Lock lock_;
  std::map<std::string, std::weak_ptr<T>, std::less<>> held_;
  std::set<std::string, std::less<>> failed_;
};

}  // namespace kelbrin
