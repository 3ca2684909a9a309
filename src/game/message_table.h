// Who handles which message: one row for each kind, in the class that handles it.
//
//   const MessageRow<Chats, const Dict&> Chats::MESSAGES[] = {
//       {MessageKind::CHAT_LIST, &Chats::on_chat_list}, …};
//   hand_out(MESSAGES, *this, message.view("t"), message);
#pragma once

#include <cstddef>
#include <string_view>

namespace kelbrin {

template <class T, class... Args>
struct MessageRow {
  std::string_view kind;
  void (T::*handle)(Args...);
};

// False when the table has no such kind.
template <class T, class... Args, size_t COUNT, class... Given>
bool hand_out(const MessageRow<T, Args...> (&table)[COUNT], T& handler, std::string_view kind,
              Given&&... given) {
  for (const MessageRow<T, Args...>& row : table) {
    if (row.kind != kind) continue;
    (handler.*row.handle)(given...);
    return true;
  }
  return false;
}

}  // namespace kelbrin
