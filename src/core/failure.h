// How something ends that can go wrong: a failure with its reason, or none.
//
//   if (const Failure failure = files.write(path, bytes)) log_error("game", failure.reason());
//   const Result<Dict> state = read_json_dict(files, path);
//   if (!state) return state.failure();
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

namespace kelbrin {

class [[nodiscard]] Failure {
 public:
  Failure() = default;  // none: all went well
  template <class T>
    requires std::is_convertible_v<T, std::string_view>
  Failure(const T& reason) : reason_(std::string_view(reason)) {}

  // Did it fail?
  explicit operator bool() const { return !reason_.empty(); }
  const std::string& reason() const { return reason_; }
  // The same with what it was about in front: "save.json: disk full".
  Failure about(std::string_view matter) const {
    return *this ? Failure(std::string(matter) + ": " + reason_) : Failure();
  }

 private:
  std::string reason_;
};

// A value, or why there is none.
template <class T>
class [[nodiscard]] Result {
 public:
  Result(T value) : value_(std::move(value)) {}
  Result(Failure failure) : failure_(std::move(failure)) {}

  // Is there a value?
  explicit operator bool() const { return value_.has_value(); }
  T& operator*() & { return *value_; }
  const T& operator*() const& { return *value_; }
  T&& operator*() && { return *std::move(value_); }
  T* operator->() { return &*value_; }
  const T* operator->() const { return &*value_; }
  T value_or(T otherwise) const& { return value_ ? *value_ : std::move(otherwise); }
  T value_or(T otherwise) && { return value_ ? *std::move(value_) : std::move(otherwise); }
  const Failure& failure() const { return failure_; }

 private:
  std::optional<T> value_;
  Failure failure_;
};

}  // namespace kelbrin
