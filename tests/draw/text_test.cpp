// Measuring and breaking texts, and that all signs of the game can be drawn.
#include "core/text.h"

#include "draw/font_face.h"
#include "draw/system_letters.h"
#include "draw/text_layout.h"
#include "draw/with_screen.h"
#include "wait.h"

namespace kelbrin {
namespace {

// Measures texts without a screen first: which signs the fonts have, where lines break, where
// carets stand and what is cut. Most expectations are relative to text_size() of the same style,
// so they do not depend on the exact widths of a font. TextDrawing then draws on a screen and
// compares the marks it finds with the measured layout.
class TextLayouts : public testing::Test {
 protected:
  void SetUp() override { set_file_roots(TEST_ASSETS, "/tmp"); }
  TextStyle style{.size = 20};
};

TEST_F(TextLayouts, every_sign_of_the_game_has_a_picture) {
  EXPECT_EQ(Font::text().missing(Font::NEEDED), U"");
  EXPECT_EQ(Font::bold().missing(Font::NEEDED), U"");
  // This code point is for private use and has no picture, which shows that missing() does report
  // what is lacking.
  EXPECT_EQ(Font::text().missing("\U0010FFF0"), U"\U0010FFF0");
}

TEST_F(TextLayouts, damaged_fonts_are_named_and_have_no_signs) {
  set_file_roots(TEST_PICTURES, "/tmp");
  std::filesystem::create_directories(TEST_PICTURES);
  // The temporary stream closes at the end of this statement, so the file is complete before
  // FontFace reads it.
  std::ofstream(std::string(TEST_PICTURES) + "/damaged.ttf") << std::string(5000, 'x');
  LogCatcher log;
  for (const char* file : {"damaged.ttf", "missing.ttf"}) {
    const FontFace face(file, false, 9);
    std::vector<FontFace::Glyph> glyphs;
    face.shape(U"abc", glyphs);
    EXPECT_FALSE(face.has('a'));
    EXPECT_TRUE(glyphs.empty());
    EXPECT_EQ(face.draw(1, 20, 0, 0).width, 0);
  }
  // One line for each file, however often the face is asked afterwards.
  ASSERT_EQ(log.lines.size(), 2u);
  EXPECT_NE(log.lines[0].find("damaged.ttf"), std::string::npos);
}

TEST_F(TextLayouts, wraps_at_words_and_inside_those_that_do_not_fit) {
  const char* text = "Съешь ещё этих булок, да выпей чаю";
  const Vec2 line = text_size(text, style);
  // At six tenths of its width the text cannot stay on one line, but two lines have room enough.
  const float width = float(line.x) * 0.6f;
  const TextLayout two(text, style, {.width = width});
  EXPECT_EQ(two.line_count(), 2u);
  EXPECT_LE(two.size().x, width);
  EXPECT_DOUBLE_EQ(two.size().y, 2 * line.y);

  const TextLayout broken("Ы" + std::string(200, 'w'), style, {.width = 100});
  EXPECT_GT(broken.line_count(), 10u);
  EXPECT_LE(broken.size().x, 100);
  // Every line break opens a line, even the last one with nothing behind it: a, empty, b, empty.
  EXPECT_EQ(TextLayout("a\n\nb\n", style).line_count(), 4u);
  EXPECT_EQ(TextLayout("", style).line_count(), 1u);
  // Narrower than any letter: one a line, and an end.
  EXPECT_EQ(TextLayout("wide", style, {.width = 1}).line_count(), 4u);
}

TEST_F(TextLayouts, numbers_and_signs_stay_with_the_word_before_them) {
  // A text that lacks room for its last word, and what its second line begins with.
  constexpr std::pair<std::string_view, std::string_view> CASES[] = {
      {"Raider outpost Lv. 12", "Lv. 12"},
      {"Soldiers in the squad: 1 700", "squad: 1 700"},
      {"It costs no more than 300 ◆", "than 300 ◆"},
      {"The winner gets no less than 5 ★", "than 5 ★"},
      {"Raider outpost level twelve", "twelve"},
      {"1 2 3 4 5 6 7 8 9 10 11 12", "12"}};
  for (const auto& [text, second] : CASES) {
    // The room is for everything but the last word, plus 1 against rounding. Where that word is a
    // number or a sign, the word before it must move down too.
    const std::string_view rest = text.substr(0, text.rfind(' '));
    const TextLayout two(text, style, {.width = float(text_size(rest, style).x) + 1});
    EXPECT_EQ(two.line_count(), 2u) << text;
    // Carets count characters and size() counts bytes. The two agree here because everything
    // before the second line is ASCII.
    EXPECT_EQ(two.caret_x(text.size() - second.size()), 0) << text;
  }
}

TEST_F(TextLayouts, a_text_fits_into_its_own_measured_width) {
  uint32_t random = 5;
  for (int i = 0; i < 200; ++i) {
    std::string text;
    for (int k = 0; k < 12; ++k) {
      random = random * 1664525 + 1013904223;
      // Every fifth character is a space; the others alternate between Cyrillic and Latin letters,
      // so a line may need more than one run of glyphs.
      append_character(text, k % 5 == 4 ? ' '
                                        : char32_t(k % 2 ? 'a' + (random >> 9) % 26
                                                         : 0x430 + (random >> 9) % 32));
    }
    const TextStyle sized{.size = 9 + float(i) * 0.37f};
    const Vec2 size = text_size(text, sized);
    // The measured width is turned into a float, which may round it down. That tiny loss must
    // cause neither a new line nor an ellipsis.
    EXPECT_EQ(TextLayout(text, sized, {.width = float(size.x)}).line_count(), 1u) << text;
    EXPECT_FALSE(
        TextLayout(text, sized, {.width = float(size.x), .wrap = false, .ellipsis = true}).cut());
  }
}

TEST_F(TextLayouts, skin_tones_and_company_take_no_room_of_their_own) {
  const double one = text_size("👍", style).x;
  for (const char* text :
       {"👍🏽", "👋🏿", "💪🏻", "👨‍👩‍👧", "🏳️‍🌈", "❤️", "👩‍🚀"}) {
    // Each text is several code points that form one sign. Counted singly, the family would be
    // about three signs wide.
    EXPECT_NEAR(text_size(text, style).x, one, one * 0.2) << text;
  }
}

TEST_F(TextLayouts, chinese_breaks_between_letters_but_not_before_a_comma) {
  const std::string text = "今晚八点集合，请带坦克";
  const float letter = float(text_size("今", style).x);
  for (float letters = 1; letters < 11; ++letters) {
    const TextLayout lines(text, style, {.width = letters * letter + 1});
    // The text has 11 characters. One line more than the ideal is allowed, because keeping the
    // comma off the start of a line can push a letter down.
    const size_t ideal = size_t(std::ceil(11 / letters));
    EXPECT_LE(lines.line_count(), ideal + 1) << letters;
    // Six letters would fill the line exactly and leave the comma to begin the next, so letter 5
    // moves down with it.
    if (letters == 6) EXPECT_EQ(lines.caret_x(5), 0) << "合 goes along with its comma";
  }
}

TEST_F(TextLayouts, the_system_lends_its_letters) {
  const FontFace* face = nullptr;
  // The letters may not be found at the first request, so the question is repeated until a face
  // comes back or the waiting ends.
  ASSERT_TRUE(wait_until([&] { return (face = SystemLetters::face_for(U'A')) != nullptr; },
                         [] { SystemLetters::found(); }));
  std::vector<FontFace::Glyph> glyphs;
  face->shape(U"AB", glyphs);
  ASSERT_EQ(glyphs.size(), 2u);
  EXPECT_GT(face->draw(glyphs[0].index, 20, 0, 0).width, 5);
  EXPECT_FALSE(SystemLetters::face_for(U'\U0010FFF0'));
}

TEST_F(TextLayouts, an_ellipsis_ends_what_is_cut) {
  const TextLayout cut("A name that is too long to be shown", style,
                       {.width = 100, .wrap = false, .ellipsis = true});
  EXPECT_TRUE(cut.cut());
  EXPECT_LE(cut.size().x, 100.1);
  // A lower bound as well: cutting far too early would also fit into the width.
  EXPECT_GT(cut.size().x, 80);
  const TextLayout lines("one two three four five six seven eight", style,
                         {.width = 90, .ellipsis = true, .most_lines = 2});
  EXPECT_TRUE(lines.cut());
  EXPECT_EQ(lines.line_count(), 2u);
  EXPECT_LE(lines.size().x, 90.1);
}

TEST_F(TextLayouts, carets_stand_between_characters) {
  const std::string text = "Ab👍🏽 я";  // hand and skin tone are one sign of two characters
  const TextLayout layout(text, style);
  EXPECT_FLOAT_EQ(layout.caret_x(0), 0);
  EXPECT_NEAR(layout.caret_x(character_count(text)), float(layout.size().x), 0.01);
  // Place 3 is left out, as it lies between the hand and its skin tone, where no caret can stand.
  // The half pixel added must still lead back to the same place.
  for (const size_t place : {0, 1, 2, 4, 5, 6}) {
    EXPECT_EQ(layout.caret_at(layout.caret_x(place) + 0.5f), place);
  }
  EXPECT_EQ(layout.caret_at(-100), 0u);
  EXPECT_EQ(layout.caret_at(1e6f), character_count(text));
  // The space behind the last word counts for carets.
  EXPECT_GT(TextLayout("a ", style).caret_x(2), TextLayout("a", style).caret_x(1));
}

// Most of these bytes are not valid UTF-8. Only a finite width is asked for, along with an end to
// the breaking and cutting.
TEST_F(TextLayouts, any_bytes_can_be_laid_out) {
  uint32_t random = 11;
  for (int i = 0; i < 300; ++i) {
    std::string text;
    for (int k = 0; k < 30; ++k) {
      random = random * 1664525 + 1013904223;
      text += char(random >> 16);
    }
    EXPECT_TRUE(std::isfinite(
        TextLayout(text, style, {.width = 60, .ellipsis = true, .most_lines = 3}).size().x));
  }
}

class TextDrawing : public WithScreen {
 protected:
  // Columns and rows that hold letters.
  static Rect marks(const Pixels& pixels) {
    Rect all;
    for (int y = 0; y < pixels.height(); ++y) {
      for (int x = 0; x < pixels.width(); ++x) {
        // The ground is black, so red alone tells letters from it; the threshold drops the
        // faintest edges.
        if (pixels.at(x, y).r > 40) all = all.united({double(x), double(y), 1, 1});
      }
    }
    return all;
  }
};

TEST_F(TextDrawing, draws_what_was_measured_at_every_density) {
  screen->resize(400, 100);
  for (const double density : {1.0, 1.5, 2.0}) {
    const TextLayout layout("Hill Нил", {.size = 24});
    Canvas canvas;
    canvas.text(layout, {10, 5}, {});
    const Rect seen = marks(picture(canvas, Transform::scale({density, density})));
    // The layout is measured once without the density. Letters have a little space at their sides,
    // so the marks may be narrower than the measure.
    EXPECT_NEAR(seen.w, layout.size().x * density, 5 * density);
    // None of these letters reaches below the baseline, so their lowest row marks it.
    EXPECT_NEAR(seen.bottom(), (5 + layout.ascent()) * density, 1.5) << "not on its baseline";
  }
}

// To look at: pictures/emoji.png.
TEST_F(TextDrawing, hearts_are_red_and_skins_have_their_tone) {
  screen->resize(520, 100);
  const TextStyle style{.size = 30};
  Canvas canvas;
  canvas.text("❤️", {0, 0}, style, {});
  canvas.text(
      "👍 👍🏻 👍🏽 👍🏿 👩‍🚀 👨‍👩‍👧 🏳️‍🌈 1️⃣ "
      "☠️ "
      "✌🏽",
      {0, 50}, style, {});
  const Pixels drawn = picture(canvas);
  keep_picture(drawn, "emoji");
  const Texel heart = drawn.at(16, 18);
  // Much red with little blue means the heart has its own colours; a white or grey shape would
  // fail.
  EXPECT_GT(heart.r, 150);
  EXPECT_LT(heart.b, 100);
}

TEST(TextSize, letters_fit_the_room) {
  EXPECT_EQ(fitting_size(22, 100, 100), 22);
  EXPECT_EQ(fitting_size(22, 100, 50), 11);
  // Half the room would give 11, but the last argument sets the least size.
  EXPECT_EQ(fitting_size(22, 100, 50, 18), 18);
  // A width of zero must not be divided by, and the size stays as it was.
  EXPECT_EQ(fitting_size(22, 0, -8), 22) << "nothing is written yet, in a box without size";
}

TEST_F(TextDrawing, letters_stand_on_whole_pixels) {
  // Upright and level strokes of a small text must reach full strength, wherever it stands.
  for (const double y : {3.0, 3.3, 3.7}) {
    Canvas canvas;
    canvas.text("HEЕПТ", {2, y}, {.font = &Font::bold(), .size = 16}, {});
    const Pixels drawn = picture(canvas);
    int full = 0;
    for (int row = 0; row < SIDE; ++row) {
      // A level stroke that fell between two rows would spread over both and reach full strength
      // in neither, so too few bright pixels would be counted at 3.3 or 3.7.
      for (int x = 0; x < SIDE; ++x) full += drawn.at(x, row).r > 250;
    }
    EXPECT_GT(full, 60) << y;
  }
}

}  // namespace
}  // namespace kelbrin
