// Tints, faces, number texts and panel movements.
#include "kit/chrome.h"

#include "core/hashes.h"
#include "core/text.h"
#include "engine/control.h"

namespace kelbrin::Chrome {

// Derives tints, letters and faces from ids, titles and nicks, and moves panels in and out. Tints
// and default faces come from a text hash taken modulo a table's size, so nothing has to be stored
// for them. Both movements share slide(), which animates opacity, top and bottom together over one
// duration.
Color tile_tint(std::string_view item_id) {
  // Changing the number or order of the tints gives items other colours; an empty id takes the
  // last one.
  return item_id.empty() ? TILE_TINTS.back() : TILE_TINTS[text_hash(item_id) % TILE_TINTS.size()];
}

std::string tile_letters(std::string_view title) {
  std::u32string letters;
  for (const std::string& word : split(title, ' ')) {
    if (word.empty() || letters.size() >= 2) continue;
    size_t position = 0;
    const char32_t first = next_character(word, position);
    // A character whose upper and lower case are equal, such as a digit, is passed over and the
    // next word gets its turn: "7 iron ore" gives "IO".
    if (upper(first) != lower(first)) letters += upper(first);
  }
  return letters.empty() ? "◆" : from_characters(letters);
}

int avatar_index(std::string_view nick, int64_t choice) {
  constexpr auto COUNT = static_cast<int64_t>(AVATARS.size());
  // Choices 1 to 7 become positions 0 to 6; 0, negative or larger numbers fall through to the
  // nick.
  if (choice >= 1 && choice <= COUNT) return static_cast<int>(choice - 1);
  return static_cast<int>(text_hash(nick) % COUNT);
}

TextureRef avatar(std::string_view nick, int64_t choice) {
  return Texture::load("ui/avatars/" + std::string(AVATARS[avatar_index(nick, choice)]) + ".png");
}

TextureRef my_avatar(const View<Profile>& profile) {
  return avatar(profile.text("name", "General"), profile.whole("avatar"));
}

std::string diamonds(int64_t price) {
  return grouped_number(price) + " ◆";
}

// ── Movements ───────────────────────────────────────────────────────────────────────────────────

namespace {

Animation slide(Element* host, Control* panel, float opacity, double top, double bottom,
                Curve curve) {
  return animate(host)
      .to(opacity_of(panel), opacity, SLIDE_SEC, curve)
      .to(top_of(panel), top, SLIDE_SEC, curve)
      .to(bottom_of(panel), bottom, SLIDE_SEC, curve);
}

}  // namespace

Animation slide_fade_in(Element* host, Control* panel, double rest_top, double rest_bottom,
                        bool from_below) {
  const double shift = from_below ? SLIDE_PX : -SLIDE_PX;
  Edges offsets = panel->offsets();
  // Top and bottom shift by the same 24, so the panel keeps its height: resting at 100 and coming
  // from below, it starts at 124.
  offsets.top = static_cast<float>(rest_top + shift);
  offsets.bottom = static_cast<float>(rest_bottom + shift);
  panel->offsets(offsets)->visible(true)->opacity(0);
  // Undoes what slide_fade_out() did to the host, already at the start of the movement.
  host->reachable(true);
  return slide(host, panel, 1, rest_top, rest_bottom, Curve::CUBIC_OUT);
}

Animation slide_fade_out(Element* host, Control* panel, double rest_top, double rest_bottom,
                         bool downwards, std::function<void()> done) {
  const double shift = downwards ? SLIDE_PX : -SLIDE_PX;
  // Cut off before the fade begins, so that a panel on its way out takes no more taps.
  host->reachable(false);
  return slide(host, panel, 0, rest_top + shift, rest_bottom + shift, Curve::CUBIC_IN)
      .then(std::move(done));
}

}  // namespace kelbrin::Chrome
