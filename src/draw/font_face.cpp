// Font files through FreeType, shaping through HarfBuzz.
#include "draw/font_face.h"

#include <ft2build.h>
#include <hb-ot.h>
#include <hb.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_STROKER_H

#include <algorithm>
#include <cmath>
#include <set>

#include "core/files.h"
#include "core/log.h"
#include "core/page.h"
#include "draw/pixels.h"
#include "draw/system_letters.h"

namespace kelbrin {

namespace {

// All faces and the stroker share this one library, which is set up at the first call.
FT_Library library() {
  static FT_Library made = [] {
    FT_Library fresh = nullptr;
    FT_Init_FreeType(&fresh);
    return fresh;
  }();
  return made;
}

// Each coverage byte goes into all four channels, which makes premultiplied white: a coverage of
// 128 becomes 128, 128, 128, 128, white at about half strength.
GlyphPicture from_coverage(const FT_Bitmap& bitmap, int left, int top) {
  GlyphPicture picture{int(bitmap.width), int(bitmap.rows), left, top, {}};
  picture.texels.resize(size_t(bitmap.width) * bitmap.rows * 4);
  uint8_t* out = picture.texels.data();
  for (unsigned y = 0; y < bitmap.rows; ++y) {
    // The pitch is the step in bytes from one row to the next; it may exceed the width or be
    // negative. The cast keeps the product signed.
    const uint8_t* row = bitmap.buffer + ptrdiff_t(y) * bitmap.pitch;
    for (unsigned x = 0; x < bitmap.width; ++x, out += 4)
      out[0] = out[1] = out[2] = out[3] = row[x];
  }
  return picture;
}

// Asked for while they were on their way.
std::set<std::string>& awaited() {
  static std::set<std::string> paths;
  return paths;
}

}  // namespace

// The FreeType face reads bytes that the shaper keeps alive, so it must go first. Without a face_
// there is no shaper_ either, as open() sets both or neither.
FontFace::~FontFace() {
  if (!face_) return;
  FT_Done_Face(face_);
  hb_font_destroy(shaper_);  // and with it the file
}

int FontFace::arrived() {
  static int count = 0;
  // A path is counted as it leaves the set, so the sum never falls through this step, and callers
  // can compare it with an earlier answer.
  count += int(std::erase_if(awaited(), is_at_hand));
  return count + SystemLetters::found();
}

hb_blob_t* FontFace::read() const {
  auto file = packaged_files().read(path_);
  if (!file) return nullptr;
  // The blob does not copy the bytes but owns this string, and deletes it when its last holder
  // lets go. The address is taken after the move, since a short string's bytes move with it.
  auto* kept = new std::string(std::move(*file));
  return hb_blob_create(kept->data(), unsigned(kept->size()), HB_MEMORY_MODE_READONLY, kept,
                        [](void* data) { delete static_cast<std::string*>(data); });
}

// Answers from tried_ once the file has been read, for good or ill. While the file is still on its
// way tried_ stays false, so a later question tries again.
bool FontFace::open() const {
  if (tried_) return face_ != nullptr;
  if (!is_at_hand(path_)) {
    awaited().insert(path_);
    return false;
  }
  // Set before reading, so that a missing or damaged file is read and logged once and not for
  // every character.
  tried_ = true;
  hb_blob_t* blob = read();
  if (!blob) {
    log_error("text", path_ + " is missing; its signs show as empty boxes");
    return false;
  }
  unsigned length = 0;
  const char* bytes = hb_blob_get_data(blob, &length);
  // FreeType does not copy the bytes either: the blob must outlive face_, which the shaper sees
  // to.
  if (FT_New_Memory_Face(library(), reinterpret_cast<const FT_Byte*>(bytes), FT_Long(length),
                         FT_Long(index_), &face_) != 0) {
    face_ = nullptr;
    hb_blob_destroy(blob);
    log_error("text", path_ + " is damaged; its signs show as empty boxes");
    return false;
  }
  // A font of stored pictures needs one of its sizes chosen before a glyph can be loaded; this
  // takes the first.
  if (FT_HAS_FIXED_SIZES(face_)) FT_Select_Size(face_, 0);
  hb_face_t* face = hb_face_create(blob, index_);
  shaper_ = hb_font_create(face);
  em_ = float(hb_face_get_upem(face));
  // With this scale HarfBuzz answers in font units, and dividing by em_ gives shares of the size:
  // 600 of 1000 units is 0.6, or 12 px at size 20.
  hb_font_set_scale(shaper_, int(em_), int(em_));
  hb_face_destroy(face);  // the shaper keeps it, and with it the file
  hb_blob_destroy(blob);
  return true;
}

// The range is checked first, so a character outside it neither opens nor fetches the file. Index
// 0 is the font's sign for a missing character.
bool FontFace::has(char32_t character) const {
  return character >= first_ && character <= last_ && open() &&
         FT_Get_Char_Index(face_, character) != 0;
}

float FontFace::ascent() const {
  return open() ? float(face_->ascender) / em_ : 0.95f;
}
// FreeType counts the descender as negative below the baseline, hence the minus: -250 of 1000
// units gives 0.25.
float FontFace::descent() const {
  return open() ? -float(face_->descender) / em_ : 0.25f;
}

// Adds to `out` without clearing it, with places counted from the start of this text. Adds nothing
// when the font cannot be opened.
void FontFace::shape(std::u32string_view text, std::vector<Glyph>& out) const {
  if (!open()) return;
  // One buffer serves all faces and calls, so two calls must not run at the same time.
  static hb_buffer_t* buffer = hb_buffer_create();
  hb_buffer_clear_contents(buffer);
  hb_buffer_add_utf32(buffer, reinterpret_cast<const uint32_t*>(text.data()), int(text.size()), 0,
                      int(text.size()));
  // Clearing also dropped direction, script and language; they are guessed anew from each text.
  hb_buffer_guess_segment_properties(buffer);
  hb_shape(shaper_, buffer, nullptr, 0);
  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
  const float em = 1 / em_;
  float pen = 0;
  for (unsigned i = 0; i < count; ++i) {
    // A skin tone or companion that a picture has no form for leaves no gap.
    if (colored_ && glyphs[i].codepoint == 0) continue;
    const float advance = float(places[i].x_advance) * em;
    // HarfBuzz's y points up and ours down, hence the minus. With advances of 0.6 and 0.5 the
    // glyphs start at 0 and 0.6, and the pen ends at 1.1.
    out.push_back({glyphs[i].codepoint, glyphs[i].cluster, pen + float(places[i].x_offset) * em,
                   -float(places[i].y_offset) * em, advance});
    pen += advance;
  }
}

GlyphPicture FontFace::draw(uint32_t index, float size, float shift, float outline) const {
  if (!open()) return {};
  if (colored_) return outline > 0 ? GlyphPicture{} : draw_colored(index, size);
  // FreeType takes sizes in 64ths of a point, and at 72 dots per inch a point is a pixel: 13.5 px
  // becomes 864.
  FT_Set_Char_Size(face_, 0, FT_F26Dot6(std::lround(size * 64)), 72, 72);
  // Upright stems keep their true places; only heights are fitted to the pixels.
  const FT_Int32 mode = size < 64 ? FT_LOAD_TARGET_LIGHT : FT_LOAD_NO_HINTING;
  if (FT_Load_Glyph(face_, index, mode | FT_LOAD_NO_BITMAP) != 0) return {};
  if (face_->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return {};
  // Also in 64ths, so a shift of 0.25 moves the outline by 16. It must come before FT_Get_Glyph,
  // which copies the outline.
  FT_Outline_Translate(&face_->glyph->outline, FT_Pos(std::lround(shift * 64)), 0);

  FT_Glyph glyph = nullptr;
  if (FT_Get_Glyph(face_->glyph, &glyph) != 0) return {};
  if (outline > 0) {
    static FT_Stroker stroker = [] {
      FT_Stroker fresh = nullptr;
      FT_Stroker_New(library(), &fresh);
      return fresh;
    }();
    FT_Stroker_Set(stroker, FT_Fixed(std::lround(outline * 64)), FT_STROKER_LINECAP_ROUND,
                   FT_STROKER_LINEJOIN_ROUND, 0);
    // Takes the outer border only, which gives the letter grown by the radius and filled, and puts
    // it in place of the old glyph.
    FT_Glyph_StrokeBorder(&glyph, stroker, 0, 1);
  }
  GlyphPicture picture;
  // On success `glyph` is replaced by a bitmap glyph, so the cast holds only in this branch.
  // FT_Done_Glyph below frees whichever of the two is left.
  if (FT_Glyph_To_Bitmap(&glyph, FT_RENDER_MODE_NORMAL, nullptr, 1) == 0) {
    const auto* drawn = reinterpret_cast<FT_BitmapGlyph>(glyph);
    picture = from_coverage(drawn->bitmap, drawn->left, drawn->top);
  }
  FT_Done_Glyph(glyph);
  return picture;
}

// Colour signs are stored as pictures of one size.
GlyphPicture FontFace::draw_colored(uint32_t index, float size) const {
  if (FT_Load_Glyph(face_, index, FT_LOAD_COLOR) != 0) return {};
  const FT_Bitmap& bitmap = face_->glyph->bitmap;
  if (bitmap.pixel_mode != FT_PIXEL_MODE_BGRA || bitmap.width == 0 || bitmap.rows == 0) return {};
  Pixels stored(int(bitmap.width), int(bitmap.rows));
  for (unsigned y = 0; y < bitmap.rows; ++y) {
    for (unsigned x = 0; x < bitmap.width; ++x) {
      const uint8_t* t = bitmap.buffer + ptrdiff_t(y) * bitmap.pitch + size_t(x) * 4;
      const int a = t[3];
      // The stored colours are premultiplied, and this undoes it: 64 at alpha 128 becomes 127.
      // Alpha 0 gives 0 and avoids a division by zero.
      auto plain = [a](int v) { return a ? uint8_t(std::min(255, v * 255 / a)) : uint8_t(0); };
      stored.set(int(x), int(y), {plain(t[2]), plain(t[1]), plain(t[0]), t[3]});
    }
  }
  // From the stored size to the wanted one: with 100 px stored and 25 wanted, a picture 120 wide
  // becomes 30.
  const float scale = size / float(face_->size->metrics.y_ppem);
  const int width = std::max(1, int(std::lround(float(bitmap.width) * scale)));
  const int height = std::max(1, int(std::lround(float(bitmap.rows) * scale)));
  const Pixels fitted = stored.scaled(width, height);
  GlyphPicture picture{width,
                       height,
                       int(std::lround(float(face_->glyph->bitmap_left) * scale)),
                       int(std::lround(float(face_->glyph->bitmap_top) * scale)),
                       {}};
  picture.texels.assign(fitted.data(), fitted.data() + size_t(width) * height * 4);
  // Multiplies by alpha again, as GlyphPicture demands. Adding 127 rounds to the nearest: 127 at
  // alpha 128 gives 64.
  for (size_t i = 0; i < picture.texels.size(); i += 4) {
    const int a = picture.texels[i + 3];
    for (size_t k = 0; k < 3; ++k)
      picture.texels[i + k] = uint8_t((picture.texels[i + k] * a + 127) / 255);
  }
  return picture;
}

}  // namespace kelbrin
