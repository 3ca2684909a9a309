#include "game/lang.h"

#include "core/files.h"
#include "core/messages.h"
#include "core/settings_file.h"
#include "core/side_files.h"

namespace kelbrin {
namespace {

constexpr std::string_view SECTION = "lang";
constexpr std::string_view KEY = "locale";

std::string known(std::string_view id) {
  for (const Locale& locale : Lang::LOCALES) {
    if (locale.id == id) return std::string(id);
  }
  return std::string(Lang::DEFAULT);
}

}  // namespace

Lang::Lang() : locale_(known(SettingsFile::read(user_files(), FILE).text(SECTION, KEY, DEFAULT))) {
  messages().set_language(locale_);
}

void Lang::set_locale(std::string_view id) {
  const std::string wanted = known(id);
  if (wanted == locale_) return;
  locale_ = wanted;
  messages().set_language(wanted);
  SettingsFile settings = SettingsFile::read(user_files(), FILE);
  settings.set(SECTION, KEY, wanted);
  SideFiles::write(FILE, settings.written());
  changed.raise(wanted);
}

std::vector<Lang::Choice> Lang::items(bool short_titles) const {
  std::vector<Choice> choices;
  for (const Locale& locale : LOCALES) {
    choices.push_back({locale.id, short_titles ? locale.short_title : locale.title});
  }
  return choices;
}

Lang& lang() {
  static Lang service;
  return service;
}

}  // namespace kelbrin
