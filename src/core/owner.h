// Things that others may point to without keeping them alive: receivers of signals, owners of
// waiting tasks, elements of a scene. Each has a number that is never given out again.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

namespace kelbrin {

template <class T>
class Task;
class TaskRoot;

// What remains of an owner after its death, as long as somebody still asks.
class Life {
 public:
  uint64_t serial = 0;
  bool alive = true;
  void retain() { ++references_; }
  void release() {
    if (--references_ == 0) delete this;
  }

 private:
  uint32_t references_ = 1;
};

class LifeRef {
 public:
  LifeRef() = default;
  explicit LifeRef(Life* life) : life_(life) {
    if (life_) life_->retain();
  }
  LifeRef(const LifeRef& other) : LifeRef(other.life_) {}
  LifeRef(LifeRef&& other) noexcept : life_(std::exchange(other.life_, nullptr)) {}
  LifeRef& operator=(LifeRef other) noexcept {
    std::swap(life_, other.life_);
    return *this;
  }
  ~LifeRef() {
    if (life_) life_->release();
  }
  bool alive() const { return life_ && life_->alive; }
  uint64_t serial() const { return life_ ? life_->serial : 0; }

 private:
  Life* life_ = nullptr;
};

class Owner {
 public:
  Owner();
  Owner(const Owner&) = delete;
  Owner& operator=(const Owner&) = delete;
  virtual ~Owner();

  // Never reused, unlike addresses: compare and key by it.
  uint64_t serial() const { return life_->serial; }
  LifeRef life() const { return LifeRef(life_); }

  // Runs a task up to its first wait. It is dropped with this owner.
  void start(Task<void> task);
  // Ends all waiting tasks; one that is just running ends at its next wait.
  void drop_tasks();
  bool has_tasks() const { return !tasks_.empty(); }

 protected:
  // From now on every weak pointer answers "gone" and no signal arrives, even before destruction.
  void end_life();

 private:
  friend class TaskRoot;
  Life* life_;
  std::vector<TaskRoot*> tasks_;
};

// Points to an owner and knows when it is gone.
template <class T>
class Weak {
 public:
  Weak() = default;
  Weak(T* target) : target_(target), life_(target ? target->life() : LifeRef()) {}
  T* get() const { return life_.alive() ? target_ : nullptr; }
  T* operator->() const { return get(); }
  explicit operator bool() const { return get() != nullptr; }
  uint64_t serial() const { return life_.serial(); }

 private:
  T* target_ = nullptr;
  LifeRef life_;
};

}  // namespace kelbrin
