// The program's fonts and how a character finds its face.
#include "draw/font.h"

#include <deque>

#include "core/build_facts.h"
#include "core/text.h"
#include "draw/font_face.h"

namespace kelbrin {

namespace {

// Signs below U+1F000 that are pictures by nature. All others there are letters or one-colour
// signs.
constexpr char32_t PICTURES[][2] = {
    {0x231A, 0x231B}, {0x23E9, 0x23EC}, {0x23F0, 0x23F0}, {0x23F3, 0x23F3}, {0x25FD, 0x25FE},
    {0x2614, 0x2615}, {0x2648, 0x2653}, {0x267F, 0x267F}, {0x2693, 0x2693}, {0x26AA, 0x26AB},
    {0x26BD, 0x26BE}, {0x26C4, 0x26C5}, {0x26CE, 0x26CF}, {0x26D4, 0x26D4}, {0x26EA, 0x26EA},
    {0x26F2, 0x26F3}, {0x26F5, 0x26F5}, {0x26FA, 0x26FA}, {0x26FD, 0x26FD}, {0x2705, 0x2705},
    {0x270A, 0x270B}, {0x2728, 0x2728}, {0x274C, 0x274C}, {0x274E, 0x274E}, {0x2753, 0x2755},
    {0x2757, 0x2757}, {0x2795, 0x2797}, {0x27B0, 0x27B0}, {0x27BF, 0x27BF}, {0x2B1B, 0x2B1C},
    {0x2B50, 0x2B50}, {0x2B55, 0x2B55}};

// Both ends of a range belong to it: 0x2615 lies in the range 0x2614 to 0x2615 and is a picture,
// 0x2616 lies in none and is not.
bool is_picture(char32_t character) {
  if (character >= 0x1F000) return true;
  for (const auto& range : PICTURES) {
    if (character >= range[0] && character <= range[1]) return true;
  }
  return false;
}

// Made at the first call and kept until the program ends, so the pointer may be stored. The last
// argument is the face's number, which goes into the keys of the glyph atlas and must differ from
// that of any other face.
const FontFace* signs() {
  static const FontFace face("fonts/signs.ttf", false, 2);
  return &face;
}
// The game's own soldiers, then everything else that players may write.
const FontFace* own_emoji() {
  static const FontFace face("ui/emoji.ttf", true, 4);
  return &face;
}
const FontFace* emoji() {
  static const FontFace face("fonts/emoji.ttf", true, 3);
  return &face;
}

// Browsers have the signs of the game itself from the start. Those that only players write lie in
// parts, fetched when the first of their signs is to be shown; web/pack.py makes them of `whole`.
struct Part {
  const char *path, *whole;
  char32_t first, last;
};
// The first two ranges overlap: 0x2693 lies in both, and face_for() picks between them by colour
// and then by this order. The narrow ranges let has() refuse a character without asking for the
// file.
constexpr Part PARTS[] = {{"fonts/part_signs.ttf", "signs.ttf", 0x250, 0x2BFF},
                          {"fonts/part_tokens.ttf", "emoji.ttf", 0x231A, 0x2BFF},
                          {"fonts/part_flags.ttf", "emoji.ttf", 0x1F000, 0x1F2FF},
                          {"fonts/part_nature.ttf", "emoji.ttf", 0x1F300, 0x1F3FA},
                          {"fonts/part_animals.ttf", "emoji.ttf", 0x1F400, 0x1F43F},
                          {"fonts/part_people.ttf", "emoji.ttf", 0x1F440, 0x1F4AA},
                          {"fonts/part_things.ttf", "emoji.ttf", 0x1F4AB, 0x1F5FF},
                          {"fonts/part_faces.ttf", "emoji.ttf", 0x1F600, 0x1F64F},
                          {"fonts/part_travel.ttf", "emoji.ttf", 0x1F680, 0x1F7FF},
                          {"fonts/part_hands.ttf", "emoji.ttf", 0x1F900, 0x1F94F},
                          {"fonts/part_food.ttf", "emoji.ttf", 0x1F950, 0x1F9CF},
                          {"fonts/part_folk.ttf", "emoji.ttf", 0x1F9D0, 0x1F9FF},
                          {"fonts/part_newer.ttf", "emoji.ttf", 0x1FA00, 0x1FAFF}};

std::vector<const FontFace*> later_faces() {
  if (!BROWSER_BUILD) return {emoji()};
  static const std::deque<FontFace> parts = [] {
    std::deque<FontFace> made;  // they cannot be moved
    for (const auto& [path, whole, first, last] : PARTS) {
      // Compares the letters of the name, where comparing the bare pointers would not.
      const bool colored = std::string_view(whole) == "emoji.ttf";
      // The size is read before the new face is added, so the thirteen parts get the numbers 5 to
      // 17, behind the 0 to 4 of the faces made by name.
      made.emplace_back(path, colored, uint8_t(5 + made.size()), first, last);
    }
    return made;
  }();
  std::vector<const FontFace*> faces;
  // These addresses stay good because the deque is static and does not change after it is made.
  for (const FontFace& part : parts) faces.push_back(&part);
  return faces;
}

}  // namespace

const char* const Font::NEEDED =
    "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"
    "АБВГДЕЁЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯабвгдеёжзийклмнопрстуфхцчшщъыьэюя"
    "«»°·×–—•…‹›₽№→↺−≥⌂◆○●★☆⚡⛏✓✕✗"
    "😀😃😄😁😆😅😂🤣😊😇🙂😉😍🥰😘😋😜🤪😎🤓🥳😏😒😔😕😭😢🥺😮😱😳😤😠😡🤬🤯🤔🤗🤭🙄😬😴🥱🤢💀👍👎"
    "👏🙏💪👋👌🤝"
    "🔥💥💯🎉🏆👑🎯🚀💣💎💰🧨🚩";

// The order of faces_ is the order of preference. Ascent and descent come from the first face
// alone, so a sign from a later one does not change the line height. They are read once, here,
// which opens that face's file.
Font::Font(const FontFace* first) : faces_{first, signs(), own_emoji()} {
  for (const FontFace* face : later_faces()) faces_.push_back(face);
  ascent_ = first->ascent();
  descent_ = first->descent();
}

// The face must be made before the font, whose constructor already asks it for its ascent.
const Font& Font::text() {
  static const FontFace face("fonts/text.ttf", false, 0);
  static const Font font(&face);
  return font;
}

const Font& Font::bold() {
  static const FontFace face("fonts/text_bold.ttf", false, 1);
  static const Font font(&face);
  return font;
}

const FontFace* Font::face_for(char32_t character, char32_t next) const {
  constexpr char32_t IN_COLOUR = 0xFE0F, JOINER = 0x200D;
  // The test for fitting stands before has(), since has() may open a file or, in browsers, have it
  // fetched.
  const auto first = [&](auto fits) -> const FontFace* {
    for (const FontFace* face : faces_) {
      if (fits(*face) && face->has(character)) return face;
    }
    return nullptr;
  };
  // The game's own emoji know neither skin tones nor company.
  const bool joined = next == JOINER || (next >= 0x1F3FB && next <= 0x1F3FF);
  // The digit 1 is no picture, but with 0xFE0F behind it the coloured faces are asked first.
  if (is_picture(character) || next == IN_COLOUR || joined) {
    const FontFace* face = nullptr;
    // One face must have both signs, as shaping joins them only within a single font. If none has
    // both, the next line settles for a coloured face with the character alone.
    if (joined) face = first([&](const FontFace& f) { return f.colored() && f.has(next); });
    if (!face) face = first([](const FontFace& f) { return f.colored(); });
    if (face) return face;
  }
  // Plain characters take the first face in the chain that has them, and so do pictures that no
  // coloured face has.
  return first([](const FontFace&) { return true; });
}

std::u32string Font::missing(std::string_view text) const {
  std::u32string result;
  for (char32_t character : to_characters(text)) {
    // Spaces and control characters need no sign. Each missing character is listed once, in the
    // order of the text, and judged without regard to the one behind it.
    if (character > ' ' && !face_for(character) && result.find(character) == result.npos)
      result += character;
  }
  return result;
}

}  // namespace kelbrin
