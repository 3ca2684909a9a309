// Asks the system which of its fonts has a letter.
#include "draw/system_letters.h"

#include <algorithm>
#include <memory>
#include <set>
#include <vector>

#include <fontconfig/fontconfig.h>
#include <hb.h>

#include "core/side_work.h"
#include "draw/font_face.h"

namespace kelbrin {

namespace {

constexpr uint8_t FIRST_NUMBER = 64;  // of these faces; packaged ones count from 0
constexpr size_t MOST_FACES = 32;

struct FontPlace {
  std::string path;
  int index = 0;  // in a file of several fonts
  bool operator==(const FontPlace&) const = default;
};

class SystemFont : public FontFace {
 public:
  SystemFont(const FontPlace& place, uint8_t number) : FontFace(place.path, false, number) {
    index_ = static_cast<unsigned>(place.index);
  }

 protected:
  // Such files are large and only looked into.
  hb_blob_t* read() const override { return hb_blob_create_from_file_or_fail(path_.c_str()); }
};

// The one that suits the game's own letters best; no path when none has this letter.
FontPlace place_of(char32_t character) {
  FcPattern* wanted = FcPatternCreate();
  FcCharSet* letters = FcCharSetCreate();
  FcCharSetAddChar(letters, character);
  FcPatternAddCharSet(wanted, FC_CHARSET, letters);
  FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>("sans-serif"));
  FcPatternAddBool(wanted, FC_OUTLINE, FcTrue);
  FcPatternAddBool(wanted, FC_COLOR, FcFalse);
  FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
  FcDefaultSubstitute(wanted);
  FcResult result = FcResultNoMatch;
  FcPattern* font = FcFontMatch(nullptr, wanted, &result);

  FontPlace place;
  FcCharSet* present = nullptr;
  FcChar8* path = nullptr;
  if (font && FcPatternGetCharSet(font, FC_CHARSET, 0, &present) == FcResultMatch &&
      FcCharSetHasChar(present, character) &&
      FcPatternGetString(font, FC_FILE, 0, &path) == FcResultMatch) {
    place.path = reinterpret_cast<const char*>(path);
    FcPatternGetInteger(font, FC_INDEX, 0, &place.index);
    place.index &= 0xFFFF;  // above it stands a form of a variable font
  }
  if (font) FcPatternDestroy(font);
  FcCharSetDestroy(letters);
  FcPatternDestroy(wanted);
  return place;
}

struct Fontconfig {
  ~Fontconfig() { FcFini(); }
};

struct Search {
  Fontconfig fontconfig;  // first: it ends after the work that asks it
  std::vector<std::unique_ptr<FontFace>> faces;
  std::vector<FontPlace> places;  // of the faces
  std::set<char32_t> asked;       // once each
  std::vector<char32_t> open;     // still to be looked for
  FontPlace answer;               // the side work's own while it is busy
  bool running = false;
  SideWork work;  // last: it ends before what it writes to

  const FontFace* known(char32_t character) const {
    const auto face =
        std::ranges::find_if(faces, [character](const auto& one) { return one->has(character); });
    return face == faces.end() ? nullptr : face->get();
  }
  // Takes the answer that has come, and looks for the next letter.
  void go_on() {
    if (work.busy()) return;
    if (std::exchange(running, false) && !answer.path.empty() && faces.size() < MOST_FACES &&
        std::ranges::find(places, answer) == places.end()) {
      const auto number = static_cast<uint8_t>(FIRST_NUMBER + faces.size());
      faces.push_back(std::make_unique<SystemFont>(answer, number));
      places.push_back(answer);
    }
    while (!open.empty() && known(open.back())) open.pop_back();
    if (open.empty()) return;
    running = true;
    const char32_t character = open.back();
    open.pop_back();
    work.start([this, character] { answer = place_of(character); });
  }
};

Search& search() {
  static Search one;
  return one;
}

}  // namespace

const FontFace* SystemLetters::face_for(char32_t character) {
  Search& all = search();
  const FontFace* face = all.known(character);
  if (!face && all.asked.insert(character).second) all.open.push_back(character);
  return face;
}

int SystemLetters::found() {
  Search& all = search();
  if (all.running || !all.open.empty()) all.go_on();
  return static_cast<int>(all.faces.size());
}

}  // namespace kelbrin
