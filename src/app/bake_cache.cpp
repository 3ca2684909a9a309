// links: devtools
// Fills the packaged cache of the generated base world. Run it on a clean checkout, before packing.
#include "devtools/cache_bake.h"

int main() {
  return kelbrin::CacheBake::run();
}
