// Pictures that tests leave to be looked at.
#pragma once

#include <filesystem>
#include <fstream>
#include <string>

#include "draw/pixels.h"

namespace kelbrin {

// The name may begin with folders and has no ending.
inline void keep_picture(const Pixels& picture, const std::string& name) {
  const std::filesystem::path path = std::string(TEST_PICTURES) + "/" + name + ".png";
  std::filesystem::create_directories(path.parent_path());
  const std::vector<uint8_t> png = picture.png();
  std::ofstream(path, std::ios::binary)
      .write(reinterpret_cast<const char*>(png.data()), std::streamsize(png.size()));
}

}  // namespace kelbrin
