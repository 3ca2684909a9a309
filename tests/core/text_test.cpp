// Texts, templates, messages, settings.
#include "core/text.h"

#include <gtest/gtest.h>

#include "core/allowance.h"
#include "core/clock.h"
#include "core/command_line.h"
#include "core/format.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/names.h"
#include "core/settings_file.h"

namespace kelbrin {
namespace {

TEST(Text, counts_and_cuts_characters) {
  EXPECT_EQ(character_count("Привет😀"), 7u);
  EXPECT_EQ(first_characters("Привет😀!", 7), "Привет😀");
  EXPECT_EQ(character_count("a\xFFz\xD0"), 4u) << "broken bytes count one each";
  EXPECT_EQ(from_characters(to_characters("Ж–★😀")), "Ж–★😀");
}

TEST(Text, case_of_latin_and_cyrillic) {
  EXPECT_EQ(to_upper("Gold ёж Єїґ"), "GOLD ЁЖ ЄЇҐ");
  EXPECT_EQ(to_lower("ЩУКА Ёж"), "щука ёж");
  EXPECT_TRUE(same_name("Иван", "ИВАН"));
  EXPECT_FALSE(same_name("Иван", "Иваню"));
  // Two names that look the same are the same.
  for (const char* disguised : {"Иван\u200B", "\u2060иван", "Ив\u00ADан", "Иван\u3164"})
    EXPECT_TRUE(same_name("Иван", disguised));
  EXPECT_FALSE(same_name("Иван\u200B", "Иваню"));
  EXPECT_EQ(shown_name(" \u3164\u200B "), "");
  EXPECT_EQ(shown_name("\u200B Andre\u0301 и\u0306"), "André й") << "letters come in one piece";
  EXPECT_TRUE(is_letter(U'ы'));
  EXPECT_TRUE(is_letter(U'ż') && is_letter(U'Ň'));
  EXPECT_FALSE(is_letter(U'5'));
}

TEST(Text, natural_order) {
  EXPECT_TRUE(natural_less("General-9", "general-10"));
  EXPECT_FALSE(natural_less("b", "A"));
  EXPECT_TRUE(natural_less("a", "a1"));
}

TEST(Text, foreign_names_are_harmless) {
  EXPECT_EQ(harmless("a\n\u202Eb\u0301\u0301\u0301\u0301c"), "ab\u0301\u0301c");
  EXPECT_EQ(harmless("Генерал", 3), "Ген");
}

TEST(Log, counts_what_strangers_repeat) {
  ManualClock time;
  const ClockInUse in_use(time);
  std::vector<std::string> lines;
  const LogSink before =
      replace_log_sink([&](LogLevel, std::string_view line) { lines.emplace_back(line); });
  const auto flood = [] { log_often(LogLevel::WARNING, "test", "link %d sent nonsense", {7}); };
  for (int i = 0; i < 1000; ++i) flood();
  EXPECT_LT(lines.size(), 100u);
  const size_t written = lines.size();
  time.advance(60);
  flood();
  replace_log_sink(before);
  EXPECT_EQ(lines[0], "[test] link 7 sent nonsense");
  EXPECT_EQ(lines.back(), "[test] link 7 sent nonsense (and " + std::to_string(1000 - written) +
                              " more like it)");
}

TEST(Log, keeps_the_lines_of_a_text_apart) {
  std::vector<std::string> written;
  const LogSink before =
      replace_log_sink([&](LogLevel, std::string_view line) { written.emplace_back(line); });
  log_text("theme", "radius = 3\nfill = \x1b#000000");
  log_info("theme", "a\nb");
  replace_log_sink(before);
  EXPECT_EQ(written,
            (std::vector<std::string>{"[theme]\nradius = 3\nfill =  #000000", "[theme] a b"}));
}

TEST(Format, fills_safely) {
  struct Case {
    const char* pattern;
    std::vector<Value> values;
    const char* expected;
  } cases[] = {
      {"%s: level %d", {"HQ", 3.0}, "HQ: level 3"},
      {"%d%%", {12.9}, "12%"},
      {"100%", {}, "100%"},
      {"100% sure %s", {"x"}, "100% sure x"},
      {"%s and %s", {"%s"}, "%s and %s"},
      {"%04d-%02d", {7, 3}, "0007-03"},
      {"%.1f/%.0f/%+.1f", {1.25, 2.5, 3}, "1.2/2/+3.0"},
      {"%,1f", {-1.25}, "-1,2"},
      {"%d", {"text"}, "text"},
      {"%s", {100.0}, "100"},
      {"%n%x%s", {1}, "%n%x1"},
      {"%s", {1, 2, 3}, "1"},
      {"%99999999d", {1}, nullptr},
  };
  for (const auto& test : cases) {
    const std::string text = fill(test.pattern, test.values);
    if (test.expected) EXPECT_EQ(text, test.expected);
    EXPECT_LE(text.size(), 200u);
  }
}

TEST(Messages, unknown_id_is_shown_as_it_is) {
  Messages catalogue;
  catalogue.add_language("ru", Dict{{"Gold", "Золото"}});
  Owner owner;
  int changes = 0;
  catalogue.changed.connect(owner, [&] { ++changes; });
  EXPECT_EQ(catalogue.text("Gold"_t), "Gold");
  catalogue.set_language("ru");
  catalogue.set_language("ru");
  EXPECT_EQ(catalogue.text("Gold"_t), "Золото");
  EXPECT_EQ(catalogue.text("Steel"_t), "Steel");
  EXPECT_EQ(changes, 1);
}

TEST(SettingsFile, foreign_sections_and_names_survive) {
  SettingsFile file =
      SettingsFile::parse("[host]\nurl = \"http://a\"\nport=80\n; note\nbroken\n[x]\non=true\n");
  EXPECT_EQ(file.text("host", "url"), "http://a");
  EXPECT_EQ(file.num("host", "port"), 80);
  EXPECT_TRUE(file.flag("x", "on"));
  file.set("player ] \"\n", "seen \\", "line\nbreak \"quoted\"");
  const SettingsFile back = SettingsFile::parse(file.written());
  EXPECT_EQ(back.text("player ] \"\n", "seen \\"), "line\nbreak \"quoted\"");
  EXPECT_EQ(back.text("host", "url"), "http://a");
}

TEST(CommandLine, last_of_repeated_switches_counts) {
  const CommandLine line({"--save=a=b", "--notch=1", "word", "--notch=2", "--server"});
  EXPECT_EQ(line.value("save"), "a=b");
  EXPECT_EQ(line.value("notch"), "2");
  EXPECT_EQ(line.first_value("notch"), "1");
  EXPECT_TRUE(line.has("server"));
  EXPECT_FALSE(line.has("word"));
}

TEST(Clock, calendar) {
  const CalendarTime time = calendar_time(1709208000);  // leap day
  EXPECT_EQ(time.year, 2024);
  EXPECT_EQ(time.month, 2);
  EXPECT_EQ(time.day, 29);
  EXPECT_EQ(time.hour, 12);
  EXPECT_EQ(time.weekday, 4);
  int64_t day = 0;
  EXPECT_TRUE(read_date("2024-02-29", day));
  EXPECT_EQ(date_text(day), "2024-02-29");
  for (const char* wrong :
       {"2023-02-29", "2024-2-29", "2024-13-01", "2024/02/29", "", "abcd-ef-gh"}) {
    EXPECT_FALSE(read_date(wrong, day)) << wrong;
  }
}

// Whatever the clock says: sums of moments are rounded.
TEST(AllowanceTest, whoever_keeps_to_it_never_notices) {
  ManualClock time(960);
  const ClockInUse in_use(time);
  for (int i = 0; i < 1000; ++i, time.advance(0.0637)) {
    Allowance rare(1, 60), some(4, 0.3);
    ASSERT_TRUE(rare.take("Anna")) << time.steady();
    ASSERT_FALSE(rare.take("Anna"));
    for (int once = 0; once < 4; ++once) ASSERT_TRUE(some.allows("Anna") && some.take("Anna"));
    ASSERT_FALSE(some.allows("Anna") || some.take("Anna"));
  }
}

TEST(CommandLineTest, a_word_nobody_knows_ends_the_program) {
  constexpr KnownSwitch KNOWN[] = {{"save", "--save=FILE"}, {"duel-", ""}};
  const auto answer = [&](const char* word) { return answer_help(CommandLine({word}), KNOWN); };
  EXPECT_EQ(answer("--help"), 0);
  for (const char* wrong : {"--sav=x", "help", "-save", "--", ""}) EXPECT_EQ(answer(wrong), 1);
  EXPECT_EQ(answer("--save=x"), std::nullopt);
  EXPECT_EQ(answer("--duel-win"), std::nullopt);
}

}  // namespace
}  // namespace kelbrin
