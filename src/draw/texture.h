// Pictures that can be drawn. Handles are shared: all holders see a texture that is repainted in
// place, and a path is loaded only once while anybody holds it. Small packaged pictures stay a
// while longer, so that a page opens again without decoding its icons.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "draw/pixels.h"

namespace kelbrin {

class OpaqueMask;
class Texture;
using TextureRef = std::shared_ptr<Texture>;

// How a texture is read between and beyond its texels.
struct Sampling {
  enum class Filter : uint8_t { NEAREST, LINEAR, MIPMAP };
  enum class Edge : uint8_t { CLAMP, REPEAT, MIRROR };
  Filter filter = Filter::MIPMAP;
  Edge edge = Edge::CLAMP;
  bool operator==(const Sampling&) const = default;
};

// What the texels of a data texture are. PICTURE is colour with opacity; all others reach the
// shader byte for byte, without premultiplying.
// COARSE holds red, green and opacity of a picture in 16 bits; a shader reads them as red, green
// and blue.
enum class TexelFormat : uint8_t { PICTURE, RGBA8, RGB8, RG8, R8, RG32F, RGBA16F, COARSE };

// What a packaged picture is for.
enum class PictureUse : uint8_t {
  SCALED,       // drawn at any size
  TAPPED,       // the same, and `opaque_at` will be asked
  SMALL,        // TAPPED, but hardly ever drawn larger than half its size: keeps a quarter of it
  UNSCALED,     // drawn near its own size: does without smaller levels
  DATA,         // its channels are numbers for a shader
  COARSE_DATA,  // the same for sheets of fire and smoke: half as large, see TexelFormat::COARSE
  SCALED_DATA,  // the same for a ground seen from afar: MIPMAP finds smaller levels
};

class Texture {
 public:
  // A packaged picture. "NAME@2x.png" is taken for "NAME.png" when it exists and counts half its
  // pixels. Decoding happens here, on whichever thread calls; the graphics card gets it at the
  // first drawing. A missing or damaged picture gives null, is logged once and remembered.
  static TextureRef load(std::string_view path, PictureUse use = PictureUse::SCALED);
  static bool exists(std::string_view path);
  // A picture from another folder, read anew each time; "@2x" counts there too.
  static TextureRef read(const Folder& folder, std::string_view path);

  static TextureRef from_pixels(const Pixels& pixels, float density = 1);
  // Rows from the top without padding; width × height × texel size bytes.
  static TextureRef from_data(TexelFormat format, int width, int height, const void* data,
                              bool smaller_levels = false);
  // The same of a map whose four channels are numbers for a shader.
  static TextureRef from_data(const Pixels& map);
  // Four bytes of white, for materials whose texture is not set.
  static const TextureRef& white();

  ~Texture();
  Texture(const Texture&) = delete;
  Texture& operator=(const Texture&) = delete;

  // In logical px: half the pixels for double density.
  Vec2 size() const { return {width_ / density_, height_ / density_}; }
  int pixel_width() const { return width_; }
  int pixel_height() const { return height_; }
  float density() const { return density_; }
  // Where it was packaged; empty when made in code.
  const std::string& path() const { return path_; }
  uint64_t serial() const { return serial_; }

  // Paints all of it, or a rectangle of it, anew; everybody who holds the texture sees that. Only
  // the whole picture may change the size. Colours are not premultiplied; a data texture takes as
  // many channels of a picture as it has. Raw data are rows of the texture's own format.
  void repaint(const Pixels& pixels);
  void repaint(const void* data, int x, int y, int width, int height);

  // The picture in memory. A packaged one that lies on the graphics card is decoded again when
  // nobody holds it.
  std::shared_ptr<const Pixels> pixels() const;

  // Is the picture at least half opaque at a point given in logical px? For taps on things of any
  // shape.
  bool opaque_at(Vec2 point) const;

  // Sends waiting texels to the graphics card now instead of at the first drawing.
  void upload() const;
  // The same in steps of well below a millisecond; false when nothing is left to do.
  bool upload_part() const;
  // Bytes that all textures together take on the graphics card.
  static size_t bytes_on_card() { return on_card_; }

 private:
  friend class Renderer;
  friend class RenderTarget;
  friend class ModelView;
  friend class GlyphAtlas;
  struct Area {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool empty() const { return left >= right || top >= bottom; }
  };
  Texture();
  // Bytes as the graphics card takes them, pictures premultiplied.
  static TextureRef from_texels(int width, int height, std::vector<uint8_t> texels);
  void write(const void* texels, int x, int y, int width, int height);
  void take(const Pixels& pixels);
  void forget_contents();  // nothing that was made from the old ones fits
  std::string file() const;
  std::optional<Pixels> read_file() const;  // as large as the texture
  void fill(const Pixels& pixels) const;
  void make_levels() const;
  void read_again() const;
  std::shared_ptr<const OpaqueMask> mask() const;
  void keep_mask(std::shared_ptr<const OpaqueMask> mask) const;

  bool has_levels() const { return scaled_.load(std::memory_order_relaxed) && !target_; }
  bool only_nearest() const { return format_ == TexelFormat::RG32F; }
  bool too_large() const;  // for the graphics card
  // Its name in the present graphics context, made and filled when needed.
  uint32_t gl_name(bool smaller_levels) const;
  bool send_part(bool smaller_levels, size_t most_bytes) const;
  void create() const;
  void send_rows(const uint8_t* level, int width, int height, size_t most_bytes) const;
  void send_smaller(size_t most_bytes) const;
  void send_change() const;
  void send_shrunk() const;
  void count_bytes() const;

  std::string path_;
  bool in_file_ = false;  // the texels are those of the packaged file
  bool halved_ = false;   // each way, against that file
  uint64_t serial_;
  TexelFormat format_ = TexelFormat::PICTURE;
  int width_ = 0, height_ = 0;
  float density_ = 1;
  std::atomic<bool> scaled_{true};  // may have smaller levels
  bool target_ = false;             // drawn by the graphics card itself
  // Given back once they are on the graphics card, when they can be read from the file again.
  mutable std::vector<uint8_t> texels_;
  mutable std::vector<uint8_t> smaller_;  // levels waiting to be sent, see `smaller_levels`
  mutable std::weak_ptr<const Pixels> read_back_;
  mutable std::shared_ptr<const OpaqueMask> mask_;

  mutable uint32_t name_ = 0;
  mutable uint32_t context_ = 0;  // the graphics context that knows the name
  mutable int next_level_ = 0;    // to be sent
  mutable int next_row_ = 0;      // of that level
  mutable Area changed_;          // since the first level was sent
  mutable bool levels_ = false;   // the smaller levels are there and fit
  mutable bool told_ = false;     // that it is too large
  mutable size_t counted_ = 0;    // its share of `on_card_`
  uint32_t version_ = 0;          // rises with every change of what it shows
  static inline size_t on_card_ = 0;
};

}  // namespace kelbrin
