// Waiting tasks: coroutines that belong to an owner and end silently with it.
//
//   Task<int> Shop::price(std::string id) { auto answer = co_await game.request("price", …); … }
//   page->start(show_price(page));          // runs up to the first wait
//
// A task that is awaited starts at once and runs until it first waits. Answers may come in any
// order, all on one thread.
#pragma once

#include <coroutine>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "core/owner.h"

namespace kelbrin {

// The outermost task that an owner has started. Everything waiting inside it holds on to this, so
// that a late answer for a task that is gone does nothing.
class TaskRoot {
 public:
  static TaskRoot* current() { return current_; }
  void retain() { ++references_; }
  void release() {
    if (--references_ == 0) delete this;
  }

 private:
  friend class Owner;
  friend class Waiting;
  explicit TaskRoot(Owner* owner, std::coroutine_handle<> handle)
      : owner_(owner), handle_(handle) {}
  // Runs a piece of the task, then clears up when it has ended or was dropped meanwhile.
  void run(std::coroutine_handle<> piece);
  void drop();
  void destroy();

  static inline thread_local TaskRoot* current_ = nullptr;
  Owner* owner_;
  std::coroutine_handle<> handle_;
  uint32_t references_ = 1;
  uint32_t running_ = 0;
  bool dropped_ = false;
};

// One suspended place in a task. Resuming it after the task has gone is harmless.
class Waiting {
 public:
  Waiting() = default;
  explicit Waiting(std::coroutine_handle<> handle) : root_(TaskRoot::current()), handle_(handle) {
    if (root_) root_->retain();
  }
  Waiting(Waiting&& other) noexcept
      : root_(std::exchange(other.root_, nullptr)),
        handle_(std::exchange(other.handle_, nullptr)) {}
  Waiting& operator=(Waiting&& other) noexcept {
    std::swap(root_, other.root_);
    std::swap(handle_, other.handle_);
    return *this;
  }
  ~Waiting() {
    if (root_) root_->release();
  }
  explicit operator bool() const { return handle_ != nullptr; }
  // Goes on behind the wait; this object is empty afterwards.
  void resume();

 private:
  TaskRoot* root_ = nullptr;
  std::coroutine_handle<> handle_;
};

namespace detail {
struct TaskPromiseBase {
  std::coroutine_handle<> waiter;
  std::suspend_always initial_suspend() noexcept { return {}; }
  struct Final {
    bool await_ready() noexcept { return false; }
    std::coroutine_handle<> await_suspend(std::coroutine_handle<> handle) noexcept;
    void await_resume() noexcept {}
    TaskPromiseBase* promise;
  };
  Final final_suspend() noexcept { return {this}; }
  void unhandled_exception() noexcept {}
};
template <class T>
struct TaskPromise : TaskPromiseBase {
  std::optional<T> value;
  Task<T> get_return_object();
  void return_value(T result) { value.emplace(std::move(result)); }
  T take() { return std::move(*value); }
};
template <>
struct TaskPromise<void> : TaskPromiseBase {
  Task<void> get_return_object();
  void return_void() {}
  void take() {}
};
inline std::coroutine_handle<> TaskPromiseBase::Final::await_suspend(
    std::coroutine_handle<>) noexcept {
  return promise->waiter ? promise->waiter : std::noop_coroutine();
}
}  // namespace detail

template <class T = void>
class [[nodiscard]] Task {
 public:
  using promise_type = detail::TaskPromise<T>;
  using Handle = std::coroutine_handle<promise_type>;

  explicit Task(Handle handle) : handle_(handle) {}
  Task(Task&& other) noexcept : handle_(std::exchange(other.handle_, nullptr)) {}
  Task& operator=(Task&& other) noexcept {
    std::swap(handle_, other.handle_);
    return *this;
  }
  ~Task() {
    if (handle_) handle_.destroy();
  }

  // Awaiting runs the inner task right here; only when it really waits does the outer one wait too.
  bool await_ready() {
    handle_.resume();
    return handle_.done();
  }
  void await_suspend(std::coroutine_handle<> waiter) { handle_.promise().waiter = waiter; }
  T await_resume() { return handle_.promise().take(); }

 private:
  friend class Owner;
  Handle handle_;
};

template <class T>
Task<T> detail::TaskPromise<T>::get_return_object() {
  return Task<T>(Task<T>::Handle::from_promise(*this));
}
inline Task<void> detail::TaskPromise<void>::get_return_object() {
  return Task<void>(Task<void>::Handle::from_promise(*this));
}

// An answer that comes later, once. Copies share it: one side gives, the other awaits.
template <class T>
class Answer {
 public:
  Answer() : state_(std::make_shared<State>()) {}
  bool given() const { return state_->value.has_value(); }
  const T* peek() const { return given() ? &*state_->value : nullptr; }
  // Only the first answer counts.
  void give(T value) const {
    auto state = state_;
    if (state->value) return;
    state->value.emplace(std::move(value));
    auto waiting = std::move(state->waiting);
    for (Waiting& waiter : waiting) waiter.resume();
  }
  bool await_ready() const { return given(); }
  void await_suspend(std::coroutine_handle<> handle) { state_->waiting.emplace_back(handle); }
  T await_resume() const { return *state_->value; }

 private:
  struct State {
    std::optional<T> value;
    std::vector<Waiting> waiting;
  };
  std::shared_ptr<State> state_;
};

// Waits that a main loop drives: the next frame, a time, a condition.
class FrameWaits {
 public:
  FrameWaits() = default;
  FrameWaits(const FrameWaits&) = delete;
  ~FrameWaits();
  // Resumes what is due, in the order in which the waits began. Waits begun meanwhile are for later
  // calls.
  void advance(double seconds);

  auto next_frame() { return Wait{*this, 0, {}}; }
  auto seconds(double time) { return Wait{*this, time, {}}; }
  // Answers whether the condition came true before the limit (in seconds) ran out.
  auto until(std::function<bool()> condition, double limit) {
    return Wait{*this, limit, std::move(condition)};
  }
  bool empty() const { return entries_.empty(); }

 private:
  struct Entry;
  struct Wait {
    FrameWaits& waits;
    double time;
    std::function<bool()> condition;
    Entry* entry = nullptr;
    bool met = false;
    Wait(FrameWaits& w, double t, std::function<bool()> c)
        : waits(w), time(t), condition(std::move(c)) {}
    Wait(const Wait&) = delete;
    ~Wait();
    bool await_ready() { return condition && (met = condition()); }
    void await_suspend(std::coroutine_handle<> handle);
    bool await_resume() const { return met; }
  };
  struct Entry {
    Wait* wait;  // null when the waiting task is gone
    Waiting waiting;
    double left;
  };
  std::vector<std::unique_ptr<Entry>> entries_;
};

}  // namespace kelbrin
