#include "core/page.h"

namespace kelbrin {

bool is_at_hand(std::string_view) {
  return true;
}

double bytes_fetched() {
  return 0;
}

OwnNetwork::OwnNetwork() = default;
OwnNetwork::~OwnNetwork() = default;

bool page_is_for_mouse() {
  return false;
}

std::string page_host() {
  return {};
}

}  // namespace kelbrin
