// The interface language: chosen by the player, kept in the user's folder, English by default.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "core/signal.h"

namespace kelbrin {

struct Locale {
  std::string_view id;
  std::string_view title;
  std::string_view short_title;
};

class Lang {
 public:
  static constexpr std::string_view DEFAULT = "en";
  static constexpr std::array<Locale, 2> LOCALES = {
      {{"en", "English", "EN"}, {"ru", "Русский", "RU"}}};
  static constexpr std::string_view FILE = "lang.cfg";

  // Reads the stored choice and switches the message catalogue to it.
  Lang();

  const std::string& locale() const { return locale_; }
  // An unknown id counts as English. The current language changes nothing.
  void set_locale(std::string_view id);

  struct Choice {
    std::string_view id;
    std::string_view title;
  };
  // For a picker.
  std::vector<Choice> items(bool short_titles) const;

  // Texts that depend on the language are rebuilt on this.
  Signal<std::string> changed;

 private:
  std::string locale_;
};

// The one of this program, made at the first use.
Lang& lang();

}  // namespace kelbrin
