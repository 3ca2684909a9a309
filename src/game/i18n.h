// Texts for players, in the interface language. The English wording is the id in the catalogue.
//
// A text without arguments travels as its id and is translated where it is shown. One with
// arguments is filled where it is made, in English on a server, and takes its id and arguments
// along, so that every reader fills it again in their own language: Message is such a text.
#pragma once

#include <string>
#include <string_view>

#include "core/message_id.h"
#include "core/record.h"
#include "core/value.h"
#include "game/command_result.h"

namespace kelbrin {

// Arguments that name a game thing, so that each reader sees it in their own language.
namespace MessageArg {
inline Value building(std::string_view type) {
  return Dict{{"b", type}};
}
inline Value troop(std::string_view id) {
  return Dict{{"t", id}};
}
inline Value item(std::string_view id) {
  return Dict{{"i", id}};
}
inline Value hero(std::string_view id) {
  return Dict{{"h", id}};
}
inline Value resource(std::string_view id) {
  return Dict{{"r", id}};
}
inline Value lower_resource(std::string_view id) {
  return Dict{{"rl", id}};
}
inline Value duration(double seconds) {
  return Dict{{"d", seconds}};
}
// "1.3K".
inline Value number(double number) {
  return Dict{{"n", number}};
}
inline Value message(MessageId id) {
  return Dict{{"k", id.id()}};
}
// Resource id → amount: "12K steel, 300 oil".
inline Value amounts(const View<>& resources) {
  return Dict{{"a", resources}};
}
}  // namespace MessageArg

namespace I18n {

// Where a message record keeps its finished text, its id and its arguments.
struct Fields {
  std::string_view text, key, args;
};
inline constexpr Fields ERROR_FIELDS = {"error", "error_key", "error_args"};
inline constexpr Fields NOTE_FIELDS = {"text", "key", "args"};
inline constexpr Fields TITLE_FIELDS = {"title", "title_key", "title_args"};
inline constexpr Fields BODY_FIELDS = {"body", "body_key", "body_args"};

// An id without a translation comes back unchanged.
std::string text(MessageId key);
std::string fmt(MessageId key, const Views<>& args = {});

// A refusal whose text has arguments; `extra` adds fields like "code".
CommandResult err(MessageId key, const Views<>& args = {}, const View<>& extra = {});
// A notice {text, key, args}.
Dict note(MessageId key, const Views<>& args = {});
// The text of a message record: filled anew when it has an id, else its finished text, else the
// fallback.
std::string show(const View<>& message, const Fields& fields = ERROR_FIELDS,
                 MessageId fallback = {});

}  // namespace I18n

// A text for a record that is kept or sent. Names of players and other finished texts are
// arguments.
class Message {
 public:
  Message() = default;
  Message(MessageId id, Views<> args = {}) : id_(id.id()), args_(std::move(args)) {}
  static Message read(const View<>& record, const I18n::Fields& fields);
  // The finished text is for readers that know no ids, and for whoever looks into the record.
  void write(Dict record, const I18n::Fields& fields) const;
  template <class R>
  void write(Edit<R> record, const I18n::Fields& fields) const {
    write(record.handle(), fields);
  }

  bool empty() const { return id_.empty(); }
  // In the language of this program.
  std::string text() const { return I18n::fmt(MessageId::from_data(id_), args_); }
  // An argument of another text.
  operator Value() const;
  // One after the other.
  friend Message operator+(const Message& first, const Message& second);

 private:
  std::string id_;
  Views<> args_;
};

}  // namespace kelbrin
