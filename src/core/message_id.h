// The id of a text that players read. Its English wording is at the same time its id in the
// translation catalogue:
//   button("Cancel"_t)      I18n::fmt("Build first: %s"_t, …)
// Only a MessageId is ever translated. Plain strings are shown as they are, so that a player named
// "Start" keeps his name in every language. The text check finds the ids by their mark and compares
// them with the catalogue.
#pragma once

#include <cstddef>
#include <string_view>

namespace kelbrin {

class MessageId {
 public:
  constexpr MessageId() = default;
  // An id that arrives as data: the message key of a server, a member of a packaged file. It stays
  // valid as long as that data.
  static constexpr MessageId from_data(std::string_view id) { return MessageId(id); }

  constexpr std::string_view id() const { return id_; }
  constexpr bool empty() const { return id_.empty(); }
  constexpr bool operator==(const MessageId&) const = default;

 private:
  friend consteval MessageId operator""_t(const char* text, size_t length);
  constexpr explicit MessageId(std::string_view id) : id_(id) {}

  std::string_view id_;
};

consteval MessageId operator""_t(const char* text, size_t length) {
  return MessageId(std::string_view(text, length));
}

}  // namespace kelbrin
