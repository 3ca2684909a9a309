// Work beside the frames, one piece at a time: for what waits for a disk. In browsers, where there
// is one thread and files lie in memory, it is done at once.
#pragma once

#include <functional>
#include <utility>

#ifndef __EMSCRIPTEN__
#include <future>
#endif

namespace kelbrin {

#ifdef __EMSCRIPTEN__
class SideWork {
 public:
  void start(const std::function<void()>& work) { work(); }
  bool busy() const { return false; }
  void finish() {}
};
#else
class SideWork {
 public:
  // Waits for the piece before.
  void start(std::function<void()> work) {
    finish();
    running_ = std::async(std::launch::async, std::move(work));
  }
  bool busy() const {
    return running_.valid() &&
           running_.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
  }
  // Waits until nothing is left to do; so does the destructor.
  void finish() {
    if (running_.valid()) running_.get();
  }

 private:
  std::future<void> running_;
};
#endif

}  // namespace kelbrin
