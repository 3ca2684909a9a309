#include "devtools/devtools.h"

#include "devtools/dev_sheet.h"
#include "devtools/fx_gallery.h"
#include "kit/dev_mode.h"

namespace kelbrin {

void add_devtools() {
  DevMode::sheet = {&DevSheet::allowed, &DevSheet::toggle};
  add_fx_gallery();
}

}  // namespace kelbrin
