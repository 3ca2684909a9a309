// The catalogue of player-facing texts. The English wording is the id; other languages look it up,
// and what has no entry is shown as it is. Some ids are keys and have English entries too.
#pragma once

#include <string>
#include <string_view>

#include "core/signal.h"
#include "core/value.h"

namespace kelbrin {

class Messages {
 public:
  // Texts of one language; replaces what was known of it.
  void add_language(std::string_view language, const Dict& texts);
  // Reads i18n/<language>.json of the packaged tree for every language of the game.
  void load_packaged();

  const std::string& language() const { return language_; }
  // Raises `changed` when the language is another one.
  void set_language(std::string_view language);

  // The text in the current language, valid until that language's texts are replaced; the id itself
  // when there is none.
  std::string_view text(std::string_view id) const;
  bool has(std::string_view id) const;

  Signal<> changed;

 private:
  const Value* entry(std::string_view id) const;
  Dict languages_;
  Dict current_;
  std::string language_ = "en";
};

// The catalogue of this program.
Messages& messages();

// Short form for the many places that translate one id.
inline std::string tr(std::string_view id) {
  return std::string(messages().text(id));
}

}  // namespace kelbrin
