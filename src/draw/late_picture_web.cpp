#include <algorithm>
#include <unordered_map>

#include "core/browser_page.h"
#include "core/files.h"
#include "draw/gl.h"
#include "draw/late_picture.h"
#include "draw/texture.h"

namespace kelbrin {

namespace {

struct Late {
  std::string path;
  int picture = 0;  // the page's number; 0: its numbers must stay as they are, so we decode it
};
std::unordered_map<uint64_t, Late>& all() {
  static auto& late = *new std::unordered_map<uint64_t, Late>;  // textures may end after it
  return late;
}

}  // namespace

bool is_coming(const Texture& texture) {
  return LatePictures::comes(texture.serial());
}

bool LatePictures::begin(uint64_t serial, const std::string& file, PictureUse use, int& width,
                         int& height) {
  int size[2];
  const std::string path = packaged_files().full_path(file);
  if (!page_picture_size(path.c_str(), size)) return false;
  const bool halved = use == PictureUse::SMALL;
  width = halved ? std::max(1, size[0] / 2) : size[0];
  height = halved ? std::max(1, size[1] / 2) : size[1];
  forget(serial);
  // What is too large for the graphics card must be made smaller on the way.
  const bool ours = use >= PictureUse::DATA || std::max(width, height) > gl::most_texture_side();
  all()[serial] = {
      path, ours ? 0 : page_open_picture(path.c_str(), halved ? width : 0, halved ? height : 0)};
  comes(serial);  // fetches it
  return true;
}

bool LatePictures::comes(uint64_t serial) {
  const auto late = all().find(serial);
  if (late == all().end()) return false;
  const auto& [path, picture] = late->second;
  return picture ? page_picture_comes(picture) : !page_has_file(path.c_str());
}

bool LatePictures::send(uint64_t serial) {
  const auto late = all().find(serial);
  const bool sent =
      late != all().end() && late->second.picture && page_send_picture(late->second.picture);
  forget(serial);
  return sent;
}

void LatePictures::forget(uint64_t serial) {
  const auto late = all().find(serial);
  if (late == all().end()) return;
  if (late->second.picture) page_close_picture(late->second.picture);
  all().erase(late);
}

}  // namespace kelbrin
