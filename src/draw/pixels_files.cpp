// Pictures from and to files. The libraries tell faults in their own ways; here they all become a
// text.
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include <jpeglib.h>
#include <png.h>
#include <webp/decode.h>

#include "draw/pixels.h"

namespace kelbrin {

namespace {

// Larger pictures are refused before any memory is taken for them.
constexpr uint64_t MOST_TEXELS = 48'000'000;

// Both limits count: 8192 x 8192 passes the sides but has about 67 million texels and is refused.
// The 64-bit product cannot overflow, as the sides are checked first.
bool size_fits(uint64_t width, uint64_t height) {
  return width > 0 && height > 0 && width <= uint64_t(Pixels::MAX_SIDE) &&
         height <= uint64_t(Pixels::MAX_SIDE) && width * height <= MOST_TEXELS;
}

// Reads the header, checks the size, and only then takes memory for the texels.
std::optional<Pixels> read_png(std::span<const uint8_t> file, std::string& error) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) {
    error = image.message;
    return {};
  }
  if (!size_fits(image.width, image.height)) {
    // Needed only when stopping between the two steps; the library frees the image itself when a
    // step fails or the last one is done.
    png_image_free(&image);
    error = "too large";
    return {};
  }
  // Has to follow the first step, which fills in the file's own format. This asks for conversion
  // to the layout of Texel.
  image.format = PNG_FORMAT_RGBA;
  Pixels pixels(image.width, image.height);
  // A row stride of 0 means rows without gaps, as Pixels stores them.
  if (!png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr)) {
    error = image.message;
    return {};
  }
  return pixels;
}

std::optional<Pixels> read_webp(std::span<const uint8_t> file, std::string& error) {
  int width = 0, height = 0;
  if (!WebPGetInfo(file.data(), file.size(), &width, &height)) {
    error = "damaged";
    return {};
  }
  if (!size_fits(width, height)) {
    error = "too large";
    return {};
  }
  Pixels pixels(width, height);
  // The library gets the buffer's size and the bytes per row, and fails instead of writing past
  // the end.
  if (!WebPDecodeRGBAInto(file.data(), file.size(), pixels.data(), size_t(width) * height * 4,
                          width * 4)) {
    error = "damaged";
    return {};
  }
  return pixels;
}

// The JPEG library reports a fault by a function that must not return.
struct JpegFault {
  // Has to stay first: jpeg_failed() gets a pointer to this member and casts it to the whole
  // struct.
  jpeg_error_mgr base;
  std::jmp_buf back;
  char text[JMSG_LENGTH_MAX];
};

// Keeps the text first, then jumps back to the setjmp in decode_jpeg().
void jpeg_failed(j_common_ptr state) {
  auto* fault = reinterpret_cast<JpegFault*>(state->err);
  state->err->format_message(state, fault->text);
  std::longjmp(fault->back, 1);
}

// Nothing with a destructor may live in here: a fault jumps out of the middle.
bool decode_jpeg(jpeg_decompress_struct& jpeg, JpegFault& fault, std::span<const uint8_t> file,
                 Pixels* into) {
  // Returns 0 when called directly. A fault in the calls below comes back here with 1, and the
  // text is already in place.
  if (setjmp(fault.back)) return false;
  jpeg_mem_src(&jpeg, file.data(), file.size());
  jpeg_read_header(&jpeg, TRUE);
  if (!size_fits(jpeg.image_width, jpeg.image_height)) {
    std::strcpy(fault.text, "too large");
    return false;
  }
  // Set after the header, whose reading chooses a default, and before decompression starts. The
  // files hold no opacity; this format fills it with 255.
  jpeg.out_color_space = JCS_EXT_RGBA;
  jpeg_start_decompress(&jpeg);
  *into = Pixels(int(jpeg.output_width), int(jpeg.output_height));
  // The library advances `output_scanline` itself with each row read.
  while (jpeg.output_scanline < jpeg.output_height) {
    JSAMPROW row = into->data() + size_t(jpeg.output_scanline) * jpeg.output_width * 4;
    jpeg_read_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_decompress(&jpeg);
  // What is cut off or does not fit together would show as grey areas.
  if (fault.base.num_warnings == 0) return true;
  // Damage that the library only warns about also refuses the picture.
  std::strcpy(fault.text, "damaged");
  return false;
}

// Owns the picture and the library's state, so both are released in the ordinary way even after
// decode_jpeg() was left by a jump.
std::optional<Pixels> read_jpeg(std::span<const uint8_t> file, std::string& error) {
  jpeg_decompress_struct jpeg{};
  JpegFault fault{};
  jpeg.err = jpeg_std_error(&fault.base);
  fault.base.error_exit = jpeg_failed;
  // The default would print messages to the standard error output.
  fault.base.output_message = [](j_common_ptr) {};
  Pixels pixels;
  jpeg_create_decompress(&jpeg);
  const bool good = decode_jpeg(jpeg, fault, file, &pixels);
  jpeg_destroy_decompress(&jpeg);
  if (!good) {
    error = fault.text;
    return {};
  }
  return pixels;
}

}  // namespace

// The first two bytes choose the reader, which checks the rest and replaces the reason if it
// fails. Files under 12 bytes reach no reader and keep the first text. `error` is written only on
// failure.
std::optional<Pixels> Pixels::decode(std::span<const uint8_t> file, std::string* error) {
  std::string reason = "neither PNG nor JPEG nor WebP";
  std::optional<Pixels> pixels;
  if (file.size() >= 12) {
    if (file[0] == 137 && file[1] == 80) pixels = read_png(file, reason);
    if (file[0] == 255 && file[1] == 216) pixels = read_jpeg(file, reason);
    if (file[0] == 82 && file[1] == 73) pixels = read_webp(file, reason);
  }
  if (!pixels && error) *error = reason;
  return pixels;
}

// Gives an empty result for an empty picture or when writing fails.
std::vector<uint8_t> Pixels::png() const {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = width_;
  image.height = height_;
  image.format = PNG_FORMAT_RGBA;
  image.flags = PNG_IMAGE_FLAG_FAST;  // somebody waits for the picture
  // An upper bound for any content. The writer replaces `size` with the bytes really used, and the
  // buffer is then cut to that.
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  std::vector<uint8_t> file(size);
  if (empty() || !png_image_write_to_memory(&image, file.data(), &size, 0, data(), 0, nullptr))
    return {};
  file.resize(size);
  return file;
}

// Quality runs from 0 to 1 and becomes a percentage, 0.85 giving 85. Opacity is not stored; the
// colours are written as they are.
std::vector<uint8_t> Pixels::jpeg(float quality) const {
  if (empty()) return {};
  jpeg_compress_struct jpeg{};
  jpeg_error_mgr errors;
  jpeg.err = jpeg_std_error(&errors);
  jpeg_create_compress(&jpeg);
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  // The library allocates this buffer and may replace it by a larger one while writing. It belongs
  // to the caller, hence the std::free at the end.
  jpeg_mem_dest(&jpeg, &bytes, &size);
  jpeg.image_width = width_;
  jpeg.image_height = height_;
  jpeg.input_components = 4;
  jpeg.in_color_space = JCS_EXT_RGBA;
  // Reads the colour space set above, so it has to come after it; it also resets the quality,
  // which therefore follows.
  jpeg_set_defaults(&jpeg);
  jpeg_set_quality(&jpeg, int(quality * 100), TRUE);
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    // The library's row type is not const, but compressing only reads from it.
    JSAMPROW row = const_cast<uint8_t*>(data()) + size_t(jpeg.next_scanline) * width_ * 4;
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  // Flushes the last bytes and sets `bytes` and `size`; copying before this would miss them.
  jpeg_finish_compress(&jpeg);
  std::vector<uint8_t> file(bytes, bytes + size);
  jpeg_destroy_compress(&jpeg);
  std::free(bytes);
  return file;
}

}  // namespace kelbrin
