// Lives, and the tasks that belong to owners.
#include "core/owner.h"

#include <algorithm>
#include <atomic>

#include "core/task.h"

namespace kelbrin {

namespace {
// Elements may be made on loading threads, so this one counter is shared.
std::atomic<uint64_t> last_serial{0};
}  // namespace

Owner::Owner() : life_(new Life) {
  life_->serial = ++last_serial;
}

Owner::~Owner() {
  end_life();
  life_->release();
}

void Owner::end_life() {
  life_->alive = false;
  drop_tasks();
}

void Owner::start(Task<void> task) {
  std::coroutine_handle<> handle = std::exchange(task.handle_, nullptr);
  auto* root = new TaskRoot(this, handle);
  tasks_.push_back(root);
  root->retain();
  root->run(handle);
  root->release();
}

void Owner::drop_tasks() {
  // Ending one task may end others, so always take the newest that is left.
  while (!tasks_.empty()) {
    TaskRoot* root = tasks_.back();
    tasks_.pop_back();
    root->drop();
  }
}

// Whoever calls this holds on to the root meanwhile.
void TaskRoot::run(std::coroutine_handle<> piece) {
  TaskRoot* outer = std::exchange(current_, this);
  ++running_;
  piece.resume();
  --running_;
  current_ = outer;
  if (running_ == 0 && handle_ && (dropped_ || handle_.done())) destroy();
}

void TaskRoot::drop() {
  owner_ = nullptr;
  dropped_ = true;
  if (running_ == 0) destroy();
  release();
}

void TaskRoot::destroy() {
  auto handle = std::exchange(handle_, nullptr);
  dropped_ = true;
  if (Owner* owner = std::exchange(owner_, nullptr)) {
    std::erase(owner->tasks_, this);
    release();
  }
  if (handle) handle.destroy();
}

void Waiting::resume() {
  TaskRoot* root = std::exchange(root_, nullptr);
  auto handle = std::exchange(handle_, nullptr);
  if (!handle) return;
  if (!root) {
    handle.resume();
    return;
  }
  if (!root->dropped_) root->run(handle);
  root->release();
}

FrameWaits::Wait::~Wait() {
  if (entry) entry->wait = nullptr;
}

FrameWaits::~FrameWaits() {
  for (const auto& entry : entries_) {
    if (entry->wait) entry->wait->entry = nullptr;
  }
}

void FrameWaits::Wait::await_suspend(std::coroutine_handle<> handle) {
  auto made = std::make_unique<Entry>(Entry{this, Waiting(handle), time});
  entry = made.get();
  waits.entries_.push_back(std::move(made));
}

void FrameWaits::advance(double seconds) {
  const size_t count = entries_.size();
  for (size_t i = 0; i < count; ++i) {
    Entry& entry = *entries_[i];
    if (!entry.wait) continue;
    entry.left -= seconds;
    const bool met = entry.wait->condition && entry.wait->condition();
    if (!entry.wait) continue;  // the condition ended its own task
    // A millionth of a second is a rounding rest.
    if (!met && entry.left > 1e-6) continue;
    entry.wait->met = met;
    entry.wait->entry = nullptr;
    entry.wait = nullptr;
    entry.waiting.resume();
  }
  std::erase_if(entries_, [](const auto& entry) { return !entry->wait; });
}

}  // namespace kelbrin
