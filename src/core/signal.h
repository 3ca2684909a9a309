// Typed signals. Raising one calls every receiver in order of connection before it returns.
// Receivers may connect, disconnect, raise again and destroy anybody, also the signal itself; who
// connects during a delivery hears the next one. A connection ends with either side.
#pragma once

#include <algorithm>
#include <cstring>
#include <functional>
#include <memory>
#include <tuple>
#include <vector>

#include "core/owner.h"
#include "core/task.h"

namespace kelbrin {

template <class... Args>
class Signal {
 public:
  Signal() = default;
  Signal(const Signal&) = delete;
  Signal& operator=(const Signal&) = delete;
  ~Signal() {
    if (!state_) return;
    for (auto& slot : state_->slots) slot->live = false;
  }

  // Names one connection, for `disconnect`.
  using Id = uint64_t;

  // Calls the function until the receiver's life ends.
  Id connect(const Owner& receiver, std::function<void(Args...)> call) {
    return add(receiver.life(), std::move(call), {});
  }
  // The same method of the same receiver is connected once, however often this is called.
  template <class T, class Base>
  Id connect(T* receiver, void (Base::*method)(Args...)) {
    MethodKey key{};
    static_assert(sizeof(method) <= sizeof(key.bytes));
    key.receiver = receiver;
    std::memcpy(key.bytes, &method, sizeof(method));
    if (state_) {
      for (auto& slot : state_->slots) {
        if (slot->live && slot->key == key && slot->receiver.alive()) return slot->id;
      }
    }
    return add(
        receiver->life(),
        [receiver, method](Args... args) { (receiver->*method)(std::forward<Args>(args)...); },
        key);
  }
  // Calls the function once, then forgets it.
  Id once(const Owner& receiver, std::function<void(Args...)> call) {
    Id id = connect(receiver, std::move(call));
    state_->slots.back()->once = true;
    return id;
  }

  void disconnect(Id id) {
    drop([id](const Slot& slot) { return slot.id == id; });
  }
  // Ends every connection of one receiver.
  void disconnect(const Owner& receiver) {
    drop([serial = receiver.serial()](const Slot& slot) {
      return slot.receiver.serial() == serial;
    });
  }

  size_t receivers() const {
    if (!state_) return 0;
    return std::count_if(state_->slots.begin(), state_->slots.end(),
                         [](const auto& slot) { return slot->live && slot->receiver.alive(); });
  }

  void raise(Args... args) const {
    if (!state_) return;
    std::shared_ptr<State> state = state_;  // a receiver may destroy the signal
    ++state->depth;
    const size_t count = state->slots.size();
    for (size_t i = 0; i < count; ++i) {
      Slot& slot = *state->slots[i];
      if (!slot.live) continue;
      if (!slot.receiver.alive()) {
        slot.live = false;
        state->dead = true;
        continue;
      }
      if (slot.once) {
        slot.live = false;
        state->dead = true;
      }
      slot.call(args...);
    }
    if (--state->depth == 0 && state->dead) state->sweep();
  }
  void operator()(Args... args) const { raise(args...); }

  // co_await signal.next() waits for the next delivery and answers its arguments as a tuple.
  auto next() { return Next{*this}; }

 private:
  struct MethodKey {
    void* receiver = nullptr;
    unsigned char bytes[2 * sizeof(void*)] = {};
    bool operator==(const MethodKey& other) const {
      return receiver && receiver == other.receiver &&
             !std::memcmp(bytes, other.bytes, sizeof(bytes));
    }
  };
  struct Slot {
    LifeRef receiver;
    std::function<void(Args...)> call;
    MethodKey key;
    Id id;
    bool live = true;
    bool once = false;
  };
  struct State {
    std::vector<std::unique_ptr<Slot>> slots;  // pointers, as a running slot must not move
    Id last_id = 0;
    int depth = 0;
    bool dead = false;
    void sweep() {
      std::erase_if(slots, [](const auto& slot) { return !slot->live; });
      dead = false;
    }
  };
  struct Next {
    Signal& signal;
    std::optional<std::tuple<std::decay_t<Args>...>> values = {};
    Owner receiver = {};  // dies with the waiting task
    Waiting waiting = {};

    bool await_ready() const { return false; }
    void await_suspend(std::coroutine_handle<> handle) {
      waiting = Waiting(handle);
      signal.once(receiver, [this](Args... args) {
        values.emplace(args...);
        waiting.resume();
      });
    }
    auto await_resume() { return std::move(*values); }
  };

  Id add(LifeRef receiver, std::function<void(Args...)> call, MethodKey key) {
    if (!state_) state_ = std::make_shared<State>();
    if (state_->depth == 0) {
      // Dead receivers of a signal that is never raised must not pile up.
      if (state_->slots.size() >= 8 && state_->slots.size() == state_->slots.capacity()) {
        std::erase_if(state_->slots,
                      [](const auto& slot) { return !slot->live || !slot->receiver.alive(); });
      }
    }
    auto slot =
        std::make_unique<Slot>(std::move(receiver), std::move(call), key, ++state_->last_id);
    state_->slots.push_back(std::move(slot));
    return state_->last_id;
  }
  template <class Test>
  void drop(Test test) {
    if (!state_) return;
    for (auto& slot : state_->slots) {
      if (test(*slot)) slot->live = false, state_->dead = true;
    }
    if (state_->depth == 0 && state_->dead) state_->sweep();
  }

  std::shared_ptr<State> state_;
};

}  // namespace kelbrin
