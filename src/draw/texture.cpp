// Textures: from files and memory to the graphics card.
#include "draw/texture.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "core/build_facts.h"
#include "core/files.h"
#include "core/lock.h"
#include "core/log.h"
#include "draw/gl.h"
#include "draw/late_picture.h"
#include "draw/resource_cache.h"
#include "draw/texels.h"

namespace kelbrin {

namespace {

// About 256 rows of a picture 1024 texels wide, at four bytes a texel.
constexpr size_t PART = 1 << 20;  // bytes sent at once while others wait

std::string dense_name(std::string_view path) {
  const size_t dot = std::min(path.rfind('.'), path.size());
  return std::string(path.substr(0, dot)) + "@2x" + std::string(path.substr(dot));
}

// A side of 5 becomes 2, and a side of 1 stays 1, so no picture shrinks to nothing.
int half(int side) {
  return std::max(1, side / 2);
}

// Starts at 1. Atomic, because textures are made on whichever thread loads them.
uint64_t next_serial() {
  static std::atomic<uint64_t> last{0};
  return ++last;
}

// Masks may be added on a worker to pictures that are in use.
Lock& mask_lock() {
  static Lock lock;
  return lock;
}

// The small pictures loaded last, beside all that somebody shows. Whoever loads adds to them, only
// the thread that draws takes them out; they are left to the system at the program's end, when the
// graphics context is gone.
class KeptPictures {
 public:
  static KeptPictures& get() {
    static KeptPictures& kept = *new KeptPictures;
    return kept;
  }
  // Appending keeps the list in order of loading, which `drop_oldest` relies on. The limit itself
  // still fits: 320 × 320 texels of four bytes are exactly 400 KiB and are kept.
  void add(TextureRef picture, size_t bytes) {
    constexpr size_t SMALL = 400 << 10;
    if (bytes > SMALL) return;
    const Locked locked(lock_);
    added_ += bytes;
    pictures_.push_back({std::move(picture), bytes});
  }
  // Walks from the newest to the oldest, adding up what nobody else holds; whatever lies beyond
  // the first 20 MiB of that goes.
  void drop_oldest() {
    constexpr size_t MOST = 20 << 20;  // those of all pages
    constexpr size_t MANY = 1 << 20;   // look again after so much more
    // Declared before `locked` and so destroyed after it: ~Texture, which calls LatePictures and
    // OpenGL, runs without this lock.
    std::vector<TextureRef> dropped;   // they go after the lock
    const Locked locked(lock_);
    if (added_ < MANY) return;
    added_ = 0;
    size_t unused = 0;
    for (auto kept = pictures_.rbegin(); kept != pictures_.rend(); ++kept) {
      // A count of 1 is this list alone. Pictures in use keep their place and do not count towards
      // the limit.
      if (kept->picture.use_count() > 1) continue;
      unused += kept->bytes;
      if (unused > MOST) dropped.push_back(std::move(kept->picture));
    }
    // Moving the handles out above left null behind, which marks the entries to erase.
    std::erase_if(pictures_, [](const Kept& kept) { return !kept.picture; });
  }

 private:
  struct Kept {
    TextureRef picture;
    size_t bytes;
  };
  Lock lock_;
  std::vector<Kept> pictures_;
  size_t added_ = 0;  // bytes, since the last look
};

}  // namespace

Texture::Texture() : serial_(next_serial()) {}

// A name means something only in the context that made it; in another one the same number could
// belong to a different texture.
Texture::~Texture() {
  LatePictures::forget(serial_);
  on_card_ -= counted_;
  if (name_ && context_ == gl::context()) glDeleteTextures(1, &name_);
}

// ── From files and memory ───────────────────────────────────────────────────────────────────────

bool Texture::exists(std::string_view path) {
  return packaged_files().exists(path) || packaged_files().exists(dense_name(path));
}

// `load` halves the density of SMALL pictures, so it is doubled back before asking which file was
// taken: 1 × 2 is the dense one, 0.5 × 2 the plain one.
std::string Texture::file() const {
  return density_ * (halved_ ? 2 : 1) == 2 ? dense_name(path_) : path_;
}

// SMALL pictures are scaled down at every reading, so that a later reading matches the size the
// texture already has.
std::optional<Pixels> Texture::read_file() const {
  auto pixels = Pixels::load(file());
  if (!pixels || !halved_) return pixels;
  return pixels->scaled(half(pixels->width()), half(pixels->height()), Scaling::LANCZOS);
}

TextureRef Texture::load(std::string_view path, PictureUse use) {
  // The same path gives different texels for these three: premultiplied colours, a quarter of
  // them, or plain numbers. One cache would hand a user the wrong kind.
  static ResourceCache<Texture> pictures, small, numbers;
  // Relies on the order of PictureUse: all data uses stand from DATA on.
  const bool data = use >= PictureUse::DATA, halved = use == PictureUse::SMALL;
  const bool tapped = use == PictureUse::TAPPED || halved;
  const bool scaled = use == PictureUse::SCALED || tapped || use == PictureUse::SCALED_DATA;
  const TextureRef texture =
      (data     ? numbers
       : halved ? small
                : pictures)
          .get(path, [&]() -> TextureRef {
            TextureRef made(new Texture);
            made->path_ = path;
            made->in_file_ = true;
            made->format_ = use == PictureUse::COARSE_DATA ? TexelFormat::COARSE
                            : data                         ? TexelFormat::RGBA8
                                                           : TexelFormat::PICTURE;
            // Density and `halved_` must be set before `file()` and `read_file()` are called
            // below, as both derive the file from them. A dense file 128 wide, loaded as SMALL,
            // keeps 64 texels at density 1 and still measures 64 logical px.
            made->density_ = packaged_files().exists(dense_name(path)) ? 2 : 1;
            made->halved_ = halved;
            if (halved) made->density_ /= 2;
            made->scaled_ = scaled;
            // When this is true, the texture goes out with its size but without texels; `create`
            // gets them at the first drawing.
            if (LatePictures::begin(made->serial_, made->file(), use, made->width_,
                                    made->height_)) {
              KeptPictures::get().add(made, size_t(made->width_) * made->height_ * 4);
              return made;
            }
            const auto pixels = made->read_file();
            if (!pixels) return nullptr;
            made->take(*pixels);
            if (tapped) made->mask_ = std::make_shared<OpaqueMask>(*pixels);
            KeptPictures::get().add(made, made->texels_.size());
            return made;
          });
  if (!texture) return nullptr;
  // Another user may have asked for less.
  if (scaled) texture->scaled_ = true;
  // In browsers it is made at the first tap.
  if (tapped && !BROWSER_BUILD && !texture->mask()) {
    if (const auto pixels = texture->read_file()) {
      texture->keep_mask(std::make_shared<OpaqueMask>(*pixels));
    }
  }
  return texture;
}

TextureRef Texture::read(const Folder& folder, std::string_view path) {
  const bool dense = folder.exists(dense_name(path));
  const auto pixels = Pixels::load(dense ? dense_name(path) : path, folder);
  return pixels ? from_pixels(*pixels, dense ? 2 : 1) : nullptr;
}

// `in_file_` stays false, so the texels remain in memory after uploading: there is no file to fill
// a new graphics context from.
TextureRef Texture::from_pixels(const Pixels& pixels, float density) {
  TextureRef texture(new Texture);
  texture->density_ = density;
  texture->take(pixels);
  return texture;
}

TextureRef Texture::from_texels(int width, int height, std::vector<uint8_t> texels) {
  TextureRef texture(new Texture);
  texture->width_ = width;
  texture->height_ = height;
  texture->scaled_ = false;
  texture->texels_ = std::move(texels);
  return texture;
}

TextureRef Texture::from_data(TexelFormat format, int width, int height, const void* data,
                              bool smaller_levels) {
  const TexelFacts& facts = texel_facts(format);
  std::vector<uint8_t> texels(size_t(width) * height * facts.size);
  // Without data the texels stay zero.
  if (data) std::memcpy(texels.data(), data, texels.size());
  TextureRef texture = from_texels(width, height, std::move(texels));
  texture->format_ = format;
  // Formats without channels hold real numbers and get no smaller levels.
  texture->scaled_ = smaller_levels && facts.channels;
  texture->make_levels();
  return texture;
}

TextureRef Texture::from_data(const Pixels& map) {
  return from_data(TexelFormat::RGBA8, map.width(), map.height(), map.data());
}

const TextureRef& Texture::white() {
  static const TextureRef texture = from_pixels(Pixels(1, 1, {255, 255, 255, 255}));
  return texture;
}

void Texture::take(const Pixels& pixels) {
  width_ = pixels.width();
  height_ = pixels.height();
  fill(pixels);
}

// Const, like the mutable texels it fills, because `read_again` needs it while a const texture is
// being drawn.
void Texture::fill(const Pixels& pixels) const {
  const TexelFacts& facts = texel_facts(format_);
  const size_t count = size_t(width_) * height_;
  if (facts.channels == 4) {
    texels_.assign(pixels.data(), pixels.data() + count * 4);
    if (format_ == TexelFormat::PICTURE) premultiply(texels_.data(), count);
  } else if (format_ == TexelFormat::COARSE) {
    texels_ = coarse(pixels);
  } else {
    texels_.resize(count * facts.size);
    for (size_t i = 0; i < count; ++i) {
      // Takes the first channels of each pixel and skips the rest: R8 keeps red, RG8 red and
      // green.
      std::copy_n(pixels.data() + i * 4, facts.channels, &texels_[i * facts.size]);
    }
  }
  make_levels();
}

// At once, as this is often a worker.
void Texture::make_levels() const {
  smaller_.clear();
  if (scaled_ && width_ * height_ > 1)
    smaller_ = smaller_levels(texels_.data(), width_, height_, texel_facts(format_).size);
}

// A file that is gone or has another size must not change the size that users already rely on;
// zeros of the old size take its place.
void Texture::read_again() const {
  const auto pixels = read_file();
  if (pixels && pixels->width() == width_ && pixels->height() == height_) return fill(*pixels);
  texels_.resize(size_t(width_) * height_ * texel_facts(format_).size);
}

// ── Repainting ──────────────────────────────────────────────────────────────────────────────────

void Texture::repaint(const Pixels& pixels) {
  if (!texel_facts(format_).channels) return;  // no picture holds real numbers
  // Has to come before `take`, which fills the smaller levels that this clears.
  forget_contents();
  take(pixels);
  // Beginning at level 0 again makes `send_rows` call glTexImage2D, which lets the size change
  // under the same name.
  next_level_ = next_row_ = 0;
  changed_ = {};
  levels_ = false;
}

void Texture::repaint(const void* data, int x, int y, int width, int height) {
  if (format_ != TexelFormat::PICTURE) return write(data, x, y, width, height);
  const auto* bytes = static_cast<const uint8_t*>(data);
  // Premultiplying works in place, so it needs a copy of the caller's data.
  std::vector<uint8_t> texels(bytes, bytes + size_t(width) * height * 4);
  premultiply(texels.data(), texels.size() / 4);
  write(texels.data(), x, y, width, height);
}

void Texture::write(const void* texels, int x, int y, int width, int height) {
  // The texels may have been given back after uploading. They must return before `forget_contents`
  // clears `in_file_`, else everything outside the rectangle would be lost.
  if (in_file_ && texels_.empty()) read_again();
  // A rectangle that reaches outside is ignored as a whole, not clipped.
  if (texels_.empty() || x < 0 || y < 0 || x + width > width_ || y + height > height_) return;
  forget_contents();
  const size_t size = size_t(texel_facts(format_).size);
  const auto* source = static_cast<const uint8_t*>(texels);
  for (int row = 0; row < height; ++row) {
    std::memcpy(&texels_[(size_t(y + row) * width_ + x) * size],
                source + size_t(row) * width * size, width * size);
  }
  if (changed_.empty()) {
    changed_ = {x, y, x + width, y + height};
  } else {
    // One rectangle around all changes: small ones in opposite corners make the whole picture be
    // sent again.
    changed_ = {std::min(changed_.left, x), std::min(changed_.top, y),
                std::max(changed_.right, x + width), std::max(changed_.bottom, y + height)};
  }
}

// Clearing `in_file_` also keeps the texels in memory from now on, since the file no longer tells
// what the texture shows.
void Texture::forget_contents() {
  ++version_;
  in_file_ = false;
  smaller_.clear();
  read_back_.reset();
  keep_mask(nullptr);
}

// ── Looking at it ───────────────────────────────────────────────────────────────────────────────

std::shared_ptr<const Pixels> Texture::pixels() const {
  // Held weakly: callers share one copy while any of them keeps it, and the memory goes with the
  // last.
  if (auto held = read_back_.lock()) return held;
  std::shared_ptr<Pixels> pixels;
  if (in_file_ && texels_.empty()) {
    auto loaded = read_file();
    pixels = std::make_shared<Pixels>(loaded ? std::move(*loaded) : Pixels(width_, height_));
  } else {
    pixels = std::make_shared<Pixels>(width_, height_);
    if (texel_facts(format_).size == 4 && !texels_.empty()) {
      std::memcpy(pixels->data(), texels_.data(), texels_.size());
      uint8_t* t = pixels->data();
      for (size_t i = 0; format_ == TexelFormat::PICTURE && i < size_t(width_) * height_;
           ++i, t += 4) {
        // Undoes the premultiplying, rounded: 64 at opacity 128 gives (64 × 255 + 64) / 128 = 128.
        // Opacity 0 is skipped, as it would divide by zero, and `min` catches colours above their
        // opacity.
        for (int k = 0; k < 3 && t[3]; ++k)
          t[k] = uint8_t(std::min(255, (t[k] * 255 + t[3] / 2) / t[3]));
      }
    }
  }
  read_back_ = pixels;
  return pixels;
}

std::shared_ptr<const OpaqueMask> Texture::mask() const {
  const Locked locked(mask_lock());
  return mask_;
}

void Texture::keep_mask(std::shared_ptr<const OpaqueMask> mask) const {
  const Locked locked(mask_lock());
  mask_ = std::move(mask);
}

bool Texture::opaque_at(Vec2 point) const {
  auto mask = this->mask();
  if (!mask && is_coming(*this)) return false;  // nobody sees it yet
  // Made at the first question and kept until the contents change. The local handle keeps it alive
  // even if another thread replaces it meanwhile.
  if (!mask) keep_mask(mask = std::make_shared<OpaqueMask>(*pixels()));
  // A bare cast would round -0.5 to 0, a point inside; `floor` gives -1.
  return mask->at(int(std::floor(point.x * density_)), int(std::floor(point.y * density_)));
}

// ── To the graphics card ────────────────────────────────────────────────────────────────────────

bool Texture::too_large() const {
  return std::max(width_, height_) > gl::most_texture_side();
}

uint32_t Texture::gl_name(bool smaller) const {
  if (BROWSER_BUILD && !name_ && is_coming(*this)) {
    // One pixel is drawn while the picture is on its way. `name_` stays 0, so the next drawing
    // asks again.
    static const TextureRef nothing = from_pixels(Pixels(1, 1));
    return nothing->gl_name(smaller);
  }
  // Without a limit each call sends a whole level. A finished texture ends the loop at once and is
  // not bound by it, so callers cannot count on a binding.
  while (send_part(smaller, SIZE_MAX)) {
  }
  return name_;
}

void Texture::upload() const {
  if (gl::context()) gl_name(has_levels());
}

bool Texture::upload_part() const {
  return gl::context() && send_part(has_levels(), PART);
}

// First all of the picture, then what has changed meanwhile, then the smaller levels.
bool Texture::send_part(bool smaller, size_t most_bytes) const {
  // The smaller levels count only when asked for, so a texture finished without them goes on here
  // once a drawing wants them.
  const auto complete = [&] {
    return name_ && context_ == gl::context() && next_level_ > 0 && changed_.empty() &&
           (levels_ || !smaller);
  };
  if (complete()) return false;
  if (name_ && context_ == gl::context()) {
    glBindTexture(GL_TEXTURE_2D, name_);
  } else {
    create();
  }
  if (complete()) {
    // It came from the page in one piece.
  } else if (next_level_ == 0) {
    if (too_large()) {
      send_shrunk();
    } else {
      send_rows(texels_.data(), width_, height_, most_bytes);
    }
  } else if (!changed_.empty()) {
    // The card holds a shrunk picture, where the changed rectangle would not fit; all of it is
    // shrunk and sent anew.
    if (too_large()) {
      send_shrunk();
    } else {
      send_change();
    }
  } else if (smaller_.empty()) {
    // No levels wait after `write`, after a picture sent by LatePictures, or when `scaled_` was
    // set after decoding. The card then makes them from level 0.
    glGenerateMipmap(GL_TEXTURE_2D);
    levels_ = true;
  } else {
    send_smaller(most_bytes);
  }
  if (!complete()) return true;
  if (levels_) std::vector<uint8_t>().swap(smaller_);
  // Textures made in code keep their texels, the only source for a new context.
  if (in_file_ || target_) std::vector<uint8_t>().swap(texels_);
  count_bytes();
  return false;
}

void Texture::create() const {
  glGenTextures(1, &name_);
  glBindTexture(GL_TEXTURE_2D, name_);
  context_ = gl::context();
  next_level_ = next_row_ = 0;
  changed_ = {};
  levels_ = false;
  // What a lost context had: packaged texels are read again; off-screen pictures begin clear.
  if (texels_.empty() && in_file_) {
    if (LatePictures::send(serial_)) {
      // Marks level 0 as sent, so `send_part` goes on with the smaller levels.
      next_level_ = 1;
    } else {
      read_again();
    }
  }
  if (target_) texels_.assign(size_t(width_) * height_ * 4, 0);
  KeptPictures::get().drop_oldest();
}

// A run of rows of the level that is next.
void Texture::send_rows(const uint8_t* level, int width, int height, size_t most_bytes) const {
  const TexelFacts& facts = texel_facts(format_);
  const size_t row = size_t(width) * facts.size;
  // At least one row, even if it exceeds the limit, so that every call gets further.
  const int rows = int(std::clamp<size_t>(most_bytes / row, 1, size_t(height - next_row_)));
  const bool whole = rows == height;
  // The first part reserves the whole level, with null unless all rows go at once; glTexSubImage2D
  // can only fill what exists.
  if (next_row_ == 0) {
    glTexImage2D(GL_TEXTURE_2D, next_level_, facts.inside, width, height, 0, facts.layout,
                 facts.kind, whole ? level : nullptr);
  }
  if (!whole) {
    glTexSubImage2D(GL_TEXTURE_2D, next_level_, 0, next_row_, width, rows, facts.layout, facts.kind,
                    level + next_row_ * row);
  }
  next_row_ += rows;
  if (next_row_ < height) return;
  next_row_ = 0;
  ++next_level_;
}

void Texture::send_smaller(size_t most_bytes) const {
  const size_t size = size_t(texel_facts(format_).size);
  int width = width_, height = height_;
  size_t offset = 0;
  // Adds up the levels before the next one, which lie one after another. For 8 × 4 at four bytes:
  // level 1 is 4 × 2 at 0, level 2 is 2 × 1 at 32, level 3 is 1 × 1 at 40.
  for (int level = 1;; ++level) {
    width = std::max(1, width / 2);
    height = std::max(1, height / 2);
    if (level == next_level_) break;
    offset += width * height * size;
  }
  send_rows(&smaller_[offset], width, height, most_bytes);
  // Done when the 1 × 1 level has gone out entirely; `next_row_` is 0 again only after a full
  // level.
  levels_ = width == 1 && height == 1 && next_row_ == 0;
}

void Texture::send_change() const {
  const TexelFacts& facts = texel_facts(format_);
  const auto [left, top, right, bottom] = changed_;
  // The rectangle's rows lie a full texture width apart in memory. Back to 0 afterwards, or later
  // uploads would skip through their data in the same way.
  glPixelStorei(GL_UNPACK_ROW_LENGTH, width_);
  glTexSubImage2D(GL_TEXTURE_2D, 0, left, top, right - left, bottom - top, facts.layout, facts.kind,
                  &texels_[(size_t(top) * width_ + left) * facts.size]);
  glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
  changed_ = {};
  levels_ = false;
}

void Texture::send_shrunk() const {
  const TexelFacts& facts = texel_facts(format_);
  std::vector<uint8_t> shrunk;
  const uint8_t* texels = texels_.data();
  int width = width_, height = height_;
  while (std::max(width, height) > gl::most_texture_side()) {
    // Also updates width and height, which ends the loop. `texels` points into the old `shrunk`,
    // which is replaced only after the new one is built.
    shrunk = halved(texels, width, height, facts.size, format_ == TexelFormat::PICTURE);
    texels = shrunk.data();
  }
  if (!told_) {
    log_warning("draw", "texture " + (path_.empty() ? "made in code" : path_) +
                            " is larger than the graphics card takes; shown at " +
                            std::to_string(width) + " × " + std::to_string(height));
  }
  told_ = true;
  // Changes come here too, when later levels may already be next. All rows go at once, because
  // `shrunk` lives only during this call.
  next_level_ = next_row_ = 0;
  send_rows(texels, width, height, SIZE_MAX);
  changed_ = {};
  levels_ = false;
  smaller_.clear();  // they belong to the full size
}

void Texture::count_bytes() const {
  const size_t bytes = size_t(width_) * height_ * texel_facts(format_).size;
  // Takes out the former share first, so that counting again after a change does not add up.
  // Levels of a quarter each sum to a third more: 3 MiB count as 4.
  on_card_ -= counted_;
  counted_ = levels_ ? bytes * 4 / 3 : bytes;
  on_card_ += counted_;
}

}  // namespace kelbrin
