// Things loaded by path, once, as long as anybody holds them. What failed is remembered, unless its
// file is only on its way.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>

#include "core/lock.h"
#include "core/page.h"

namespace kelbrin {

template <class T>
class ResourceCache {
 public:
  // `make` answers null for a failure. It runs on whichever thread asks first; others that ask
  // meanwhile wait for its result.
  template <class Make>
  std::shared_ptr<T> get(std::string_view path, Make make) {
    std::string key(path);
    std::shared_ptr<Lock> turn;
    {
      const Locked locked(lock_);
      if (failed_.contains(key)) return nullptr;
      if (auto held = held_[key].lock()) return held;
      std::shared_ptr<Lock>& running = making_[key];
      if (!running) running = std::make_shared<Lock>();
      turn = running;
    }
    const Locked my_turn(*turn);
    {
      const Locked locked(lock_);
      if (failed_.contains(key)) return nullptr;
      if (auto held = held_[key].lock()) return held;
    }
    std::shared_ptr<T> made = make();
    const Locked locked(lock_);
    making_.erase(key);
    if (made) {
      held_[key] = made;
    } else if (is_at_hand(path)) {
      failed_.insert(key);
    }
    return made;
  }

 private:
  Lock lock_;
  std::map<std::string, std::weak_ptr<T>, std::less<>> held_;
  std::map<std::string, std::shared_ptr<Lock>, std::less<>> making_;
  std::set<std::string, std::less<>> failed_;
};

}  // namespace kelbrin
