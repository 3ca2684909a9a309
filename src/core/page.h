// What all code may ask of the web page around the program; elsewhere the answers are simple.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

namespace kelbrin {

// Browsers fetch packaged files one by one. Is this one here? If not, it is fetched from now on,
// and cannot be read yet. True wherever files lie on a disk, and for files that will never come.
bool is_at_hand(std::string_view packaged_path);

// How much has come of such files, in bytes.
double bytes_fetched();

// For whoever waits for such files: tells when nothing comes any more.
class FetchWatch {
 public:
  void begin() { silent_for_ = 0; }
  // Asked once a frame, with its length.
  bool in_vain(double seconds) {
    constexpr double LONGEST_SILENCE = 10, LONGEST_FRAME = 0.25;  // seconds
    silent_for_ += std::min(seconds, LONGEST_FRAME);
    const double fetched = bytes_fetched();
    if (std::exchange(fetched_, fetched) != fetched) silent_for_ = 0;
    return silent_for_ >= LONGEST_SILENCE;
  }

 private:
  double fetched_ = 0;     // bytes
  double silent_for_ = 0;  // seconds
};

// While one of these lives browsers fetch only what the game asks for, so that a fight has the
// network for itself.
class OwnNetwork {
 public:
  OwnNetwork();
  ~OwnNetwork();
  OwnNetwork(const OwnNetwork&) = delete;
  OwnNetwork& operator=(const OwnNetwork&) = delete;
};

// Does the program run in a browser whose player holds a mouse rather than a phone?
bool page_is_for_mouse();

// "https://host:port" of the page; empty without one.
std::string page_host();

}  // namespace kelbrin
