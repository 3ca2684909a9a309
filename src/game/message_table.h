// Who handles which message: one row for each kind, in the class that handles it. The record that a
// handler reads names the kind.
//
//   const MessageRow<Chats> Chats::MESSAGES[] = {on<&Chats::on_chat_list>, …};
//   hand_out(MESSAGES, *this, message);
//
// What stands before the message in a handler's list of parameters (the player, the link) is handed
// on: MessageRow<GameServer, LinkId> … hand_out(MESSAGES, *this, message, link).
#pragma once

#include <cstddef>
#include <string_view>

#include "core/record.h"

namespace kelbrin {

template <class T, class... Who>
struct MessageRow {
  std::string_view kind;
  void (*handle)(T& handler, Who... who, const View<>& message);
};

namespace detail {

template <auto HANDLE, class T, class M>
constexpr MessageRow<T> row_of(void (T::*)(const View<M>&)) {
  return {M::KIND, [](T& handler, const View<>& message) { (handler.*HANDLE)(message); }};
}
template <auto HANDLE, class T, class Who, class M>
constexpr MessageRow<T, Who> row_of(void (T::*)(Who, const View<M>&)) {
  return {M::KIND,
          [](T& handler, Who who, const View<>& message) { (handler.*HANDLE)(who, message); }};
}

}  // namespace detail

template <auto HANDLE>
inline constexpr auto on = detail::row_of<HANDLE>(HANDLE);

inline std::string_view kind_of(const View<>& message) {
  return message.view("t");
}

// False when the table has no such kind.
template <class T, class... Who, size_t COUNT, class... Given>
bool hand_out(const MessageRow<T, Who...> (&table)[COUNT], T& handler, const View<>& message,
              Given&&... who) {
  const std::string_view kind = kind_of(message);
  for (const MessageRow<T, Who...>& row : table) {
    if (row.kind != kind) continue;
    row.handle(handler, who..., message);
    return true;
  }
  return false;
}

}  // namespace kelbrin
