// Textures: from files and memory to the graphics card.
#include "draw/texture.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <deque>
#include <memory>

#include "core/files.h"
#include "core/log.h"
#include "draw/gl.h"
#include "draw/resource_cache.h"

#ifndef __EMSCRIPTEN__
#include <atomic>
#endif

namespace kelbrin {

namespace {

struct FormatFacts {
  int texel_size;
  GLint inside;
  GLenum layout, kind;
};

// By TexelFormat.
constexpr FormatFacts FORMATS[] = {
    {4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE}, {4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE},
    {3, GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE},   {2, GL_RG8, GL_RG, GL_UNSIGNED_BYTE},
    {1, GL_R8, GL_RED, GL_UNSIGNED_BYTE},     {8, GL_RG32F, GL_RG, GL_FLOAT},
    {16, GL_RGBA16F, GL_RGBA, GL_FLOAT}};

const FormatFacts& facts(TexelFormat format) {
  return FORMATS[int(format)];
}

ResourceCache<Texture>& cache(TexelFormat format) {
  static ResourceCache<Texture> pictures, data;
  return format == TexelFormat::PICTURE ? pictures : data;
}

std::string dense_name(std::string_view path) {
  const size_t dot = std::min(path.rfind('.'), path.size());
  return std::string(path.substr(0, dot)) + "@2x" + std::string(path.substr(dot));
}

uint64_t next_serial() {
#ifdef __EMSCRIPTEN__
  static uint64_t last = 0;
#else
  static std::atomic<uint64_t> last{0};
#endif
  return ++last;
}

void premultiply(uint8_t* texels, size_t count) {
  for (size_t i = 0; i < count; ++i, texels += 4) {
    const unsigned a = texels[3];
    if (a == 255) continue;
    for (int k = 0; k < 3; ++k) texels[k] = uint8_t((texels[k] * a + 127) / 255);
  }
}

// Half the size each way. Numbers are not blended: every second one stays.
std::vector<uint8_t> halved(const std::vector<uint8_t>& texels, int& width, int& height, int size,
                            bool blended) {
  const int w = std::max(1, width / 2), h = std::max(1, height / 2);
  std::vector<uint8_t> half(size_t(w) * h * size);
  uint8_t* to = half.data();
  for (int y = 0; y < h; ++y) {
    const int below = blended ? std::min(2 * y + 1, height - 1) : 2 * y;
    const uint8_t* top = &texels[size_t(2 * y) * width * size];
    const uint8_t* low = &texels[size_t(below) * width * size];
    for (int x = 0; x < w; ++x) {
      const int left = 2 * x * size;
      const int right = blended ? std::min(2 * x + 1, width - 1) * size : left;
      for (int k = 0; k < size; ++k) {
        *to++ = uint8_t((top[left + k] + top[right + k] + low[left + k] + low[right + k] + 2) / 4);
      }
    }
  }
  width = w;
  height = h;
  return half;
}

// The small pictures drawn last. Only the thread that draws touches them; they are left to the
// system at the program's end, when the graphics context is gone.
void keep_for_a_while(std::shared_ptr<const Texture> picture, size_t bytes) {
  constexpr size_t SMALL = 400 << 10, MOST = 12 << 20;
  struct Kept {
    std::shared_ptr<const Texture> picture;
    size_t bytes;
  };
  static std::deque<Kept>& kept = *new std::deque<Kept>;
  static size_t total = 0;
  if (bytes > SMALL) return;
  kept.push_back({std::move(picture), bytes});
  total += bytes;
  while (total > MOST) {
    total -= kept.front().bytes;
    kept.pop_front();
  }
}

}  // namespace

Texture::Texture() : serial_(next_serial()) {}

Texture::~Texture() {
  on_card_ -= counted_;
  if (name_ && context_ == gl::context()) glDeleteTextures(1, &name_);
}

bool Texture::exists(std::string_view path) {
  return packaged_files().exists(path) || packaged_files().exists(dense_name(path));
}

TextureRef Texture::load(std::string_view path) {
  return load(path, TexelFormat::PICTURE);
}
TextureRef Texture::load_data(std::string_view path) {
  return load(path, TexelFormat::RGBA8);
}

TextureRef Texture::load(std::string_view path, TexelFormat format) {
  return cache(format).get(path, [&]() -> TextureRef {
    const bool dense = packaged_files().exists(dense_name(path));
    const std::string file = dense ? dense_name(path) : std::string(path);
    const auto pixels = Pixels::load(file);
    if (!pixels) return nullptr;
    TextureRef texture(new Texture);
    texture->path_ = path;
    texture->in_file_ = true;
    texture->format_ = format;
    texture->density_ = dense ? 2 : 1;
    texture->take(*pixels);
    return texture;
  });
}

TextureRef Texture::read(const Folder& folder, std::string_view path) {
  const bool dense = folder.exists(dense_name(path));
  const auto pixels = Pixels::load(dense ? dense_name(path) : path, folder);
  return pixels ? from_pixels(*pixels, dense ? 2 : 1) : nullptr;
}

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
  texture->texels_ = std::move(texels);
  texture->dirty_bottom_ = height;
  return texture;
}

TextureRef Texture::from_data(TexelFormat format, int width, int height, const void* data) {
  std::vector<uint8_t> texels(size_t(width) * height * facts(format).texel_size);
  if (data) std::memcpy(texels.data(), data, texels.size());
  TextureRef texture = from_texels(width, height, std::move(texels));
  texture->format_ = format;
  return texture;
}

const TextureRef& Texture::white() {
  static const TextureRef texture = from_pixels(Pixels(1, 1, {255, 255, 255, 255}));
  return texture;
}

void Texture::take(const Pixels& pixels) {
  width_ = pixels.width();
  height_ = pixels.height();
  texels_.assign(pixels.data(), pixels.data() + size_t(width_) * height_ * 4);
  if (format_ == TexelFormat::PICTURE) premultiply(texels_.data(), size_t(width_) * height_);
  dirty_top_ = 0;
  dirty_bottom_ = height_;
}

void Texture::repaint(const Pixels& pixels) {
  const bool resized = pixels.width() != width_ || pixels.height() != height_;
  if (resized && name_ && context_ == gl::context()) {
    glDeleteTextures(1, &name_);
    name_ = 0;
  }
  in_file_ = false;
  read_back_.reset();
  opaque_.clear();
  take(pixels);
}

void Texture::repaint(const void* data, int x, int y, int width, int height) {
  const size_t size = facts(format_).texel_size;
  if (in_file_ && texels_.empty()) read_again();
  in_file_ = false;
  if (texels_.empty() || x < 0 || y < 0 || x + width > width_ || y + height > height_) return;
  const auto* source = static_cast<const uint8_t*>(data);
  for (int row = 0; row < height; ++row) {
    std::memcpy(&texels_[(size_t(y + row) * width_ + x) * size],
                source + size_t(row) * width * size, width * size);
  }
  read_back_.reset();
  opaque_.clear();
  const bool clean = dirty_top_ >= dirty_bottom_;
  dirty_top_ = clean ? y : std::min(dirty_top_, y);
  dirty_bottom_ = clean ? y + height : std::max(dirty_bottom_, y + height);
}

std::shared_ptr<const Pixels> Texture::pixels() const {
  if (auto held = read_back_.lock()) return held;
  std::shared_ptr<Pixels> pixels;
  if (in_file_) {
    auto loaded = Pixels::load(density_ == 2 ? dense_name(path_) : path_);
    pixels = std::make_shared<Pixels>(loaded ? std::move(*loaded) : Pixels(width_, height_));
  } else {
    pixels = std::make_shared<Pixels>(width_, height_);
    if (facts(format_).texel_size == 4 && !texels_.empty()) {
      std::memcpy(pixels->data(), texels_.data(), texels_.size());
      uint8_t* t = pixels->data();
      for (size_t i = 0; format_ == TexelFormat::PICTURE && i < size_t(width_) * height_;
           ++i, t += 4) {
        for (int k = 0; k < 3 && t[3]; ++k)
          t[k] = uint8_t(std::min(255, (t[k] * 255 + t[3] / 2) / t[3]));
      }
    }
  }
  read_back_ = pixels;
  return pixels;
}

bool Texture::opaque_at(Vec2 point) const {
  const int x = int(std::floor(point.x * density_)), y = int(std::floor(point.y * density_));
  if (x < 0 || y < 0 || x >= width_ || y >= height_) return false;
  if (opaque_.empty()) {
    // Those that wait for the graphics card need no second reading.
    const bool waiting = !texels_.empty() && facts(format_).texel_size == 4;
    const std::shared_ptr<const Pixels> read = waiting ? nullptr : pixels();
    const uint8_t* texels = waiting ? texels_.data() : read->data();
    opaque_.resize(size_t(width_) * height_);
    for (size_t i = 0; i < opaque_.size(); ++i) opaque_[i] = texels[i * 4 + 3] > 127;
  }
  return opaque_[size_t(y) * width_ + x];
}

void Texture::read_again() const {
  if (auto pixels = Pixels::load(density_ == 2 ? dense_name(path_) : path_)) {
    texels_.assign(pixels->data(), pixels->data() + size_t(pixels->width()) * pixels->height() * 4);
    if (format_ == TexelFormat::PICTURE) premultiply(texels_.data(), texels_.size() / 4);
  }
  texels_.resize(size_t(width_) * height_ * 4);
}

bool Texture::too_large() const {
  return std::max(width_, height_) > gl::most_texture_side();
}

void Texture::create() const {
  const bool first_time = name_ == 0;
  if (!first_time && context_ == gl::context()) glDeleteTextures(1, &name_);
  glGenTextures(1, &name_);
  glBindTexture(GL_TEXTURE_2D, name_);
  context_ = gl::context();
  levels_ = false;
  if (target_) return;

  if (in_file_ && texels_.empty()) read_again();  // the context that had them is lost

  const FormatFacts& format = facts(format_);
  const std::vector<uint8_t>* sent = &texels_;
  std::vector<uint8_t> smaller;
  int width = width_, height = height_;
  while (std::max(width, height) > gl::most_texture_side()) {
    smaller = halved(*sent, width, height, format.texel_size, format_ == TexelFormat::PICTURE);
    sent = &smaller;
  }
  if (too_large() && first_time) {
    log_warning("draw", "texture " + (path_.empty() ? "made in code" : path_) +
                            " is larger than the graphics card takes; shown at " +
                            std::to_string(width) + " × " + std::to_string(height));
  }
  glTexImage2D(GL_TEXTURE_2D, 0, format.inside, width, height, 0, format.layout, format.kind,
               sent->data());
  dirty_top_ = dirty_bottom_ = 0;
  if (in_file_) keep_for_a_while(shared_from_this(), texels_.size());
}

// For a texture that the graphics card has just got: made here, while the texels are at hand. A
// software driver takes longer for them than for all the rest of the program's start.
void Texture::send_levels() const {
  const FormatFacts& format = facts(format_);
  std::vector<uint8_t> smaller;
  const std::vector<uint8_t>* from = &texels_;
  int width = width_, height = height_;
  for (int level = 1; width > 1 || height > 1; ++level) {
    smaller = halved(*from, width, height, format.texel_size, true);
    from = &smaller;
    glTexImage2D(GL_TEXTURE_2D, level, format.inside, width, height, 0, format.layout, format.kind,
                 smaller.data());
  }
}

uint32_t Texture::gl_name(bool smaller_levels) const {
  if (!name_ || context_ != gl::context() || (dirty_top_ < dirty_bottom_ && too_large())) {
    create();
    if (smaller_levels && !texels_.empty() && !too_large()) {
      send_levels();
      levels_ = true;
    }
  } else {
    if (dirty_top_ >= dirty_bottom_ && (levels_ || !smaller_levels)) return name_;
    glBindTexture(GL_TEXTURE_2D, name_);
  }
  if (dirty_top_ < dirty_bottom_) {
    const FormatFacts& format = facts(format_);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, dirty_top_, width_, dirty_bottom_ - dirty_top_,
                    format.layout, format.kind,
                    &texels_[size_t(dirty_top_) * width_ * format.texel_size]);
    dirty_top_ = dirty_bottom_ = 0;
    levels_ = false;
  }
  if (smaller_levels && !levels_) {
    glGenerateMipmap(GL_TEXTURE_2D);
    levels_ = true;
  }
  if (in_file_) std::vector<uint8_t>().swap(texels_);
  count_bytes();
  return name_;
}

void Texture::count_bytes() const {
  const size_t bytes = size_t(width_) * height_ * facts(format_).texel_size;
  on_card_ -= counted_;
  counted_ = levels_ ? bytes * 4 / 3 : bytes;
  on_card_ += counted_;
}

size_t Texture::upload(bool smaller_levels) const {
  const bool known = name_ && context_ == gl::context() && dirty_top_ >= dirty_bottom_;
  if (known || !gl::context()) return 0;
  gl_name(smaller_levels && format_ == TexelFormat::PICTURE);
  return size_t(width_) * height_ * facts(format_).texel_size;
}

}  // namespace kelbrin
