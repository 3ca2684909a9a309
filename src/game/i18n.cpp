#include "game/i18n.h"

#include "core/format.h"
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

constexpr Token TOKENS[] = {
    {"b", [](const Value& id) { return Buildings::name_of(id.view()); }},
    {"t", [](const Value& id) { return Troops::name_of(id.view()); }},
    {"i", [](const Value& id) { return Items::name_of(id.view()); }},
    {"h", [](const Value& id) { return Heroes::name_of(id.view()); }},
    {"r", [](const Value& id) { return Res::name_of(id.view()); }},
    {"rl", [](const Value& id) { return Res::lower_name_of(id.view()); }},
    {"d", [](const Value& seconds) { return duration_text(seconds.num()); }},
    {"k", [](const Value& id) { return text(MessageId::from_data(id.view())); }},
};

// Only dictionaries name things; anything else goes into the format as it is.
Value rendered(const Value& argument) {
  if (!argument.is_dict()) return argument;
  const Dict fields = argument.dict();
  for (const Token& token : TOKENS) {
    if (const Value* value = fields.find(token.key)) return token.render(*value);
  }
  return argument;
}

}  // namespace

std::string text(MessageId key) {
  return tr(key);
}

std::string fmt(MessageId key, const List& args) {
  if (args.empty()) return text(key);
  std::vector<Value> values;
  values.reserve(args.size());
  for (const Value& argument : args) values.push_back(rendered(argument));
  return fill(messages().text(key), values);
}

CommandResult err(MessageId key, const List& args, const Dict& extra) {
  const Dict record = {
      {"ok", false}, {"error", fmt(key, args)}, {"error_key", key.id()}, {"error_args", args}};
  return CommandResult(record).with(extra);
}

Dict note(MessageId key, const List& args) {
  return {{"text", fmt(key, args)}, {"key", key.id()}, {"args", args}};
}

std::string show(const Dict& message, const Fields& fields, MessageId fallback) {
  // The ids of messages that were made elsewhere. A text that came without a key is an id, too,
  // unless its maker has filled it.
  for (const std::string_view field : {fields.key, fields.text}) {
    const MessageId id = MessageId::from_data(message.view(field));
    if (!id.empty()) return fmt(id, field == fields.key ? message.list(fields.args) : List());
  }
  return fallback.empty() ? std::string() : text(fallback);
}

}  // namespace kelbrin::I18n
