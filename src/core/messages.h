// The catalogue of player-facing texts. The English wording is the id; other languages look it up,
// and what has no entry is shown as it is. Some ids are keys and have English entries too.
#pragma once

#include <string>
#include <string_view>

#include "core/message_id.h"
#include "core/signal.h"
#include "core/value.h"

namespace kelbrin {

class Messages {
 public:
  // Texts of one language; replaces what was known of it.
  void add_language(std::string_view language, const View<>& texts);
  // Reads i18n/<language>.json of the packaged tree for every language of the game.
  void load_packaged();

  const std::string& language() const { return language_; }
  // Raises `changed` when the language is another one.
  void set_language(std::string_view language);

  // The text in the current language, valid until that language's texts are replaced; the id itself
  // when there is none.
  std::string_view text(MessageId id) const;

  Signal<> changed;

 private:
  const Value* entry(MessageId id) const;
  Dict languages_;
  View<> current_;
  std::string language_ = "en";
};

// The catalogue of this program.
Messages& messages();

// Short form for the many places that translate one id.
inline std::string tr(MessageId id) {
  return std::string(messages().text(id));
}

// A text to be shown: an id, translated at display and again when the language changes, or a
// finished text, shown as it is (names, numbers, filled templates).
class Text {
 public:
  Text() = default;
  Text(MessageId id) : value_(id.id()), translated_(true) {}
  Text(std::string text) : value_(std::move(text)) {}
  Text(std::string_view text) : value_(text) {}
  Text(const char* text) : value_(text) {}

  // The id or the finished text, as records store it.
  const std::string& value() const { return value_; }
  // Empty for a finished text.
  MessageId id() const { return MessageId::from_data(translated_ ? value_ : std::string_view()); }
  // Valid until this text or the language changes.
  std::string_view shown() const {
    return translated_ ? messages().text(MessageId::from_data(value_)) : value_;
  }
  bool empty() const { return value_.empty(); }
  bool operator==(const Text&) const = default;

 private:
  std::string value_;
  bool translated_ = false;
};

}  // namespace kelbrin
