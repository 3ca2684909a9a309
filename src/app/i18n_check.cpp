// links: game
// Checks that messages which a server writes in English are read in Russian by a Russian client.
#include <cstdio>
#include <string>

#include "core/format.h"
#include "core/json.h"
#include "core/messages.h"
#include "game/i18n.h"
#include "game/passwords.h"

using namespace kelbrin;

namespace {

int failures = 0;

void check(bool passed, const char* report, const std::string& message) {
  if (!passed) ++failures;
  std::printf("%s%s\n", passed ? "OK   " : "FAIL ", fill(report, {message}).c_str());
}

// As a record arrives from the server.
Dict travelled(const View<>& record) {
  return parse_json_dict(to_json(record)).value_or(Dict());
}

}  // namespace

int main() {
  messages().load_packaged();
  messages().set_language("en");
  const View<> build = I18n::err("Build first: %s"_t, {MessageArg::building("barracks")}).record();
  const View<> password = Passwords::problem_msg("123");
  const View<> trained = I18n::note("Trained: %s × %d"_t, {MessageArg::troop("inf_1"), 5});
  const View<> call = I18n::err("You can call again in %s"_t, {MessageArg::duration(125)}).record();
  check(build.view("error").starts_with("Build first: "), "сервер пишет по-английски: %s",
        build.text("error"));

  messages().set_language("ru");
  const std::string build_text = I18n::show(travelled(build));
  const std::string password_text = I18n::show(travelled(password));
  const std::string trained_text = I18n::show(travelled(trained), I18n::NOTE_FIELDS);
  const std::string call_text = I18n::show(travelled(call));
  const std::string old_text = I18n::show({{"error", "Old server text"}});
  check(build_text.starts_with("Сначала постройте: "), "ошибка по-русски: %s", build_text);
  check(password_text == "Пароль: не короче 6 символов", "пароль по-русски: %s", password_text);
  check(trained_text != trained.view("text") && trained_text.find('5') != std::string::npos,
        "уведомление по-русски: %s", trained_text);
  check(call_text.starts_with("Позвать снова"), "кулдаун по-русски: %s", call_text);
  check(old_text == "Old server text", "старый сервер: готовая строка", old_text);

  std::printf("i18n_check: провалов %d\n", failures);
  return failures ? 1 : 0;
}
