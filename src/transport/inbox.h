// Messages that wait for their reader.
#pragma once

#include <deque>
#include <string>
#include <utility>

namespace kelbrin {

class Inbox {
 public:
  size_t waiting() const { return messages_.size(); }
  size_t bytes() const { return bytes_; }
  void add(std::string message) {
    bytes_ += message.size();
    messages_.push_back(std::move(message));
  }
  // The oldest one; an empty text when there is none.
  std::string next() {
    if (messages_.empty()) return {};
    std::string message = std::move(messages_.front());
    messages_.pop_front();
    bytes_ -= message.size();
    return message;
  }

 private:
  std::deque<std::string> messages_;
  size_t bytes_ = 0;
};

}  // namespace kelbrin
