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
    {"k", [](const Value& id) { return text(id.view()); }},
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

std::string text(std::string_view key) {
  return tr(key);
}

std::string fmt(std::string_view key, const List& args) {
  if (args.empty()) return text(key);
  std::vector<Value> values;
  values.reserve(args.size());
  for (const Value& argument : args) values.push_back(rendered(argument));
  return fill(messages().text(key), values);
}

CommandResult err(std::string_view key, const List& args, const Dict& extra) {
  return CommandResult::refused(fmt(key, args), {{"error_key", key}, {"error_args", args}})
      .with(extra);
}

Dict note(std::string_view key, const List& args) {
  return {{"text", fmt(key, args)}, {"key", key}, {"args", args}};
}

std::string show(const Dict& message, const Fields& fields, std::string_view fallback) {
  if (const std::string_view key = message.view(fields.key); !key.empty()) {
    return fmt(key, message.list(fields.args));
  }
  if (const std::string_view finished = message.view(fields.text); !finished.empty()) {
    return std::string(finished);
  }
  return fallback.empty() ? std::string() : text(fallback);
}

}  // namespace kelbrin::I18n
