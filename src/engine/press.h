// What happens when something is pressed: a call, and before it the arguments that it gets.
//
//   row->add(small_button("Accept"_t))->on_press(who.id, [](const auto& id) { accept(id); });
//
// Both together are its mark: what the press does, and to whom. By that a button is known again
// when a refresh has rebuilt it, whatever it reads now, and told from the one that has moved into
// its place. What a call keeps for itself can't be compared, so that is nothing but `this`. A call
// that takes no arguments (a std::function) runs without them; they only mark it.
#pragma once

#include <functional>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

#include "core/value.h"

namespace kelbrin {

class PressMark {
 public:
  PressMark() = default;
  // Calls differ when they are written at different places.
  template <class Call, class... With>
  explicit PressMark(const Call&, const With&... with)
      : call_(&PLACE<Call>), with_{value_of(with)...} {}
  bool empty() const { return !call_; }
  bool operator==(const PressMark&) const = default;

 private:
  template <class Call>
  static inline char PLACE = 0;

  template <class T>
  static Value value_of(const T& one) {
    if constexpr (std::is_enum_v<T>) {
      return static_cast<int64_t>(one);
    } else if constexpr (std::is_convertible_v<const T&, Value>) {
      return one;
    } else {
      return std::string_view(one);
    }
  }

  const char* call_ = nullptr;
  Views<> with_;
};

struct Press {
  template <class... All>
  explicit Press(All... all)
      : Press(std::make_index_sequence<sizeof...(All) - 1>(), std::tuple(std::move(all)...)) {}

  PressMark mark;
  std::function<void()> run;

 private:
  template <size_t... WITH, class... All>
  Press(std::index_sequence<WITH...>, std::tuple<All...> all) {
    auto& call = std::get<sizeof...(WITH)>(all);
    using Call = std::remove_reference_t<decltype(call)>;
    constexpr bool KEEPS_THIS = std::is_trivially_copyable_v<Call> && sizeof(Call) == sizeof(void*);
    static_assert(sizeof...(WITH) > 0 || std::is_empty_v<Call> || KEEPS_THIS,
                  "give the call what it needs beside `this`: on_press(id, [this](auto& id) {…})");
    mark = PressMark(call, std::get<WITH>(all)...);
    if constexpr (std::is_invocable_v<Call&>) {
      run = std::move(call);
    } else {
      run = [all = std::move(all)] { std::get<sizeof...(WITH)>(all)(std::get<WITH>(all)...); };
    }
  }
};

}  // namespace kelbrin
