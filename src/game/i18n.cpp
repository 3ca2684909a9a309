#include "game/i18n.h"

#include "core/format.h"
#include "core/grouped_number.h"
#include "core/messages.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/items.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/troops.h"
#include "game/time_text.h"

namespace kelbrin::I18n {
namespace {

using Render = std::string (*)(const Value&);

struct Token {
  std::string_view key;
  Render render;
};

// A message inside another one: its id, then its arguments.
std::string filled(const Value& message) {
  const Views<> parts = message.list();
  List args;
  for (size_t i = 1; i < parts.size(); ++i) args.add(parts[static_cast<int64_t>(i)]);
  return fmt(MessageId::from_data(parts[0].view()), args);
}

constexpr Token TOKENS[] = {
    {"b", [](const Value& id) { return Buildings::name_of(id.view()); }},
    {"t", [](const Value& id) { return Troops::name_of(id.view()); }},
    {"i", [](const Value& id) { return Items::name_of(id.view()); }},
    {"h", [](const Value& id) { return Heroes::name_of(id.view()); }},
    {"r", [](const Value& id) { return Res::name_of(id.view()); }},
    {"rl", [](const Value& id) { return Res::lower_name_of(id.view()); }},
    {"d", [](const Value& seconds) { return duration_text(seconds.num()); }},
    {"n", [](const Value& number) { return Res::short_text(number.num()); }},
    {"k", [](const Value& id) { return text(MessageId::from_data(id.view())); }},
    {"a", [](const Value& resources) { return Res::amounts_text(resources.dict()); }},
    {"m", filled},
};

// Dictionaries name things, and whole numbers are written as people read them; anything else goes
// into the format as it is.
Value rendered(const Value& argument) {
  constexpr int64_t GROUPED = 1000;
  if (argument.kind() == Value::Kind::WHOLE && std::abs(argument.whole()) >= GROUPED) {
    return grouped_number(argument.whole());
  }
  if (!argument.is_dict()) return argument;
  const View<> fields = argument.dict();
  for (const Token& token : TOKENS) {
    if (const Value* value = fields.find(token.key)) return token.render(*value);
  }
  return argument;
}

}  // namespace

std::string text(MessageId key) {
  return tr(key);
}

std::string fmt(MessageId key, const Views<>& args) {
  if (args.empty()) return text(key);
  std::vector<Value> values;
  values.reserve(args.size());
  for (const Value& argument : args) values.push_back(rendered(argument));
  return fill(messages().text(key), values);
}

CommandResult err(MessageId key, const Views<>& args, const View<>& extra) {
  const CommandResult refused(
      {{"ok", false}, {"error", fmt(key, args)}, {"error_key", key.id()}, {"error_args", args}});
  return refused.with(extra);
}

Dict note(MessageId key, const Views<>& args) {
  return {{"text", fmt(key, args)}, {"key", key.id()}, {"args", args}};
}

std::string show(const View<>& message, const Fields& fields, MessageId fallback) {
  // The ids of messages that were made elsewhere. A text that came without a key is an id, too,
  // unless its maker has filled it.
  for (const std::string_view field : {fields.key, fields.text}) {
    const MessageId id = MessageId::from_data(message.view(field));
    if (!id.empty()) return fmt(id, field == fields.key ? message.list(fields.args) : List());
  }
  return fallback.empty() ? std::string() : text(fallback);
}

}  // namespace kelbrin::I18n

namespace kelbrin {

Message Message::read(const View<>& record, const I18n::Fields& fields) {
  const std::string_view id = record.view(fields.key);
  if (id.empty()) return MessageId::from_data(record.view(fields.text));
  return {MessageId::from_data(id), record.list(fields.args)};
}

void Message::write(Dict record, const I18n::Fields& fields) const {
  if (args_.empty()) return record.set(fields.text, id_);
  record.set(fields.text, text());
  record.set(fields.key, id_);
  record.set(fields.args, args_);
}

Message::operator Value() const {
  if (args_.empty()) return MessageArg::message(MessageId::from_data(id_));
  List parts{id_};
  for (const Value& argument : args_) parts.add(argument);
  return Dict{{"m", parts}};
}

Message operator+(const Message& first, const Message& second) {
  if (first.empty() || second.empty()) return first.empty() ? second : first;
  return {MessageId::from_data("%s%s"), {first, second}};
}

}  // namespace kelbrin
