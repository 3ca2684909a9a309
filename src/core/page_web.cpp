#include "core/browser_page.h"
#include "core/files.h"
#include "core/page.h"

namespace kelbrin {

bool is_at_hand(std::string_view packaged_path) {
  return page_has_file(packaged_files().full_path(packaged_path).c_str());
}

double bytes_fetched() {
  return page_fetched();
}

OwnNetwork::OwnNetwork() {
  page_keep_network(1);
}
OwnNetwork::~OwnNetwork() {
  page_keep_network(-1);
}

bool page_is_for_mouse() {
  return page_has_mouse();
}

std::string page_host() {
  char origin[256];
  return {origin, static_cast<size_t>(page_origin(origin, sizeof(origin)))};
}

}  // namespace kelbrin
