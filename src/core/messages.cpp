// Message look-up.
#include "core/messages.h"

#include "core/json_file.h"
#include "core/log.h"

namespace kelbrin {

void Messages::add_language(std::string_view language, const View<>& texts) {
  languages_.set(language, texts);
  if (language == language_) current_ = texts;
}

void Messages::load_packaged() {
  for (const char* language : {"en", "ru"}) {
    const std::string path = std::string("i18n/") + language + ".json";
    if (const Result<Dict> texts = read_json_dict(packaged_files(), path)) {
      add_language(language, *texts);
    } else {
      log_error("i18n", texts.failure().reason());
    }
  }
}

void Messages::set_language(std::string_view language) {
  if (language == language_) return;
  language_ = language;
  current_ = languages_.dict(language);
  changed.raise();
}

const Value* Messages::entry(MessageId id) const {
  const Value* found = current_.find(id.id());
  return found && found->is_text() ? found : nullptr;
}

std::string_view Messages::text(MessageId id) const {
  const Value* found = entry(id);
  return found ? found->view() : id.id();
}

Messages& messages() {
  static Messages catalogue;
  return catalogue;
}

}  // namespace kelbrin
