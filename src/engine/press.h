// What happens when something is pressed: a call, and before it the arguments that it gets.
//
//   row->add(small_button("Accept"_t))->on_press(who.id, [](const auto& id) { accept(id); });
//
// Both together are its mark: what the press does, and to whom. By that a button is known again
// when a refresh has rebuilt it, whatever it reads now, and told from the one that has moved into
// its place. What a call keeps for itself is not compared, so that is nothing but `this`, which is
// another one when a row has been rebuilt with its button.
#pragma once

#include <bit>
#include <cstdint>
#include <functional>
#include <string>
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

// Calls that keep `this` alone. The compiler can make numbers out of bits, but no pointers. A plain
// function is a pointer itself, and all of them would have one mark.
template <class Call>
concept KeepsPointer =
    std::is_class_v<Call> && sizeof(Call) == sizeof(void*) && std::is_trivially_copyable_v<Call> &&
    !requires { typename std::bool_constant<(std::bit_cast<Call>(uintptr_t()), true)>; };

struct Press {
  template <class... All>
  explicit Press(All... all)
      : Press(std::make_index_sequence<sizeof...(All) - 1>(), std::tuple(kept(std::move(all))...)) {
  }

  PressMark mark;
  std::function<void()> run;

 private:
  template <size_t... WITH, class... All>
  Press(std::index_sequence<WITH...>, std::tuple<All...> all) {
    const auto& call = std::get<sizeof...(WITH)>(all);
    using Call = std::remove_cvref_t<decltype(call)>;
    static_assert(std::is_empty_v<Call> || KeepsPointer<Call>,
                  "give the call what it needs beside `this`: "
                  "on_press(id, [this](const auto& id) {…})");
    mark = PressMark(call, std::get<WITH>(all)...);
    run = [all = std::move(all)] { std::get<sizeof...(WITH)>(all)(std::get<WITH>(all)...); };
  }

  // Texts may belong to a record that is gone by the time of the press.
  template <class T>
  static T kept(T one) {
    return one;
  }
  static std::string kept(std::string_view text) { return std::string(text); }
  static std::string kept(const char* text) { return text; }
};

}  // namespace kelbrin
