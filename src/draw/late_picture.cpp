/*
 * Answers for builds in which no picture is late: every question gets false, and there is nothing
 * to forget.
 */
#include "draw/late_picture.h"

namespace kelbrin {

bool is_coming(const Texture&) {
  return false;
}

bool LatePictures::begin(uint64_t, const std::string&, PictureUse, int&, int&) {
  return false;
}
bool LatePictures::comes(uint64_t) {
  return false;
}
bool LatePictures::send(uint64_t) {
  return false;
}
void LatePictures::forget(uint64_t) {}

}  // namespace kelbrin
