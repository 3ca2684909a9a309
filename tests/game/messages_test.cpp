// Messages made on an English server and read in another language.
#include "core/messages.h"

#include <gtest/gtest.h>

#include "core/json.h"
#include "game/i18n.h"
#include "game/passwords.h"

namespace kelbrin {
namespace {

class MessageTexts : public testing::Test {
 protected:
  MessageTexts() {
    messages().add_language("ru", {{"Build first: %s", "Сначала постройте: %s"},
                                   {"Barracks", "Казармы"},
                                   {"Trained: %s × %d", "Обучено: %s × %d"},
                                   {"Recruit", "Новобранец"},
                                   {"Steel", "Сталь"},
                                   {"steel", "стали"},
                                   {"%dm %ds", "%d мин %d с"},
                                   {"Failed", "Не вышло"}});
  }
  ~MessageTexts() override { messages().set_language("en"); }
  static Dict travelled(const View<>& record) {
    return parse_json_dict(to_json(record)).value_or(Dict());
  }
};

TEST_F(MessageTexts, are_read_in_the_readers_language) {
  const CommandResult refused = I18n::err("Build first: %s"_t, {MessageArg::building("barracks")},
                                          {{"ok", true}, {"code", "lack"}});
  EXPECT_FALSE(refused.ok());
  EXPECT_EQ(refused.code(), "lack");
  EXPECT_EQ(refused.error(), "Build first: Barracks");
  const View<> trained = I18n::note("Trained: %s × %d"_t, {MessageArg::troop("inf_1"), 5});
  EXPECT_EQ(trained.text("text"), "Trained: Recruit × 5");

  messages().set_language("ru");
  EXPECT_EQ(I18n::show(travelled(refused.record())), "Сначала постройте: Казармы");
  EXPECT_EQ(I18n::show(travelled(trained), I18n::NOTE_FIELDS), "Обучено: Новобранец × 5");
  EXPECT_EQ(I18n::show({{"error", "Old server text"}}), "Old server text");
  EXPECT_EQ(I18n::show(travelled(CommandResult::refused("Failed"_t).record())), "Не вышло");
  EXPECT_EQ(I18n::show({{"error", 7}}, I18n::ERROR_FIELDS, "Failed"_t), "Не вышло");
}

TEST_F(MessageTexts, arguments_name_things) {
  const std::pair<Value, const char*> CASES[] = {{MessageArg::lower_resource("steel"), "стали"},
                                                 {MessageArg::resource("steel"), "Сталь"},
                                                 {MessageArg::duration(125), "2 мин 5 с"},
                                                 {MessageArg::message("Failed"_t), "Не вышло"},
                                                 {Value("%s"), "%s"},
                                                 {Value("Failed"), "Failed"},  // a player's name
                                                 {Value(12345), "12 345"},
                                                 {Value(5.0), "5"}};
  messages().set_language("ru");
  for (const auto& [argument, text] : CASES) EXPECT_EQ(I18n::fmt("%s"_t, {argument}), text);
}

TEST_F(MessageTexts, passwords_have_six_characters) {
  EXPECT_FALSE(Passwords::problem_msg("пять5").empty());
  EXPECT_TRUE(Passwords::problem_msg("шесть6").empty());
}

}  // namespace
}  // namespace kelbrin
