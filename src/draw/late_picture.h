// In browsers the page fetches packaged pictures and decodes them beside the program, so that
// whoever asks for one goes on at once: only its size is known by then. Elsewhere no picture is
// late.
#pragma once

#include <cstdint>
#include <string>

namespace kelbrin {

class Texture;
enum class PictureUse : uint8_t;

// Has a picture nothing to draw yet?
bool is_coming(const Texture& texture);

// Known by the serial numbers of their textures.
namespace LatePictures {

// False where pictures are not late, and for files that are none. Answers the texture's size.
bool begin(uint64_t serial, const std::string& file, PictureUse use, int& width, int& height);
bool comes(uint64_t serial);
// Fills the first level of the texture in use; false when the page has not decoded it.
bool send(uint64_t serial);
void forget(uint64_t serial);

}  // namespace LatePictures

}  // namespace kelbrin
