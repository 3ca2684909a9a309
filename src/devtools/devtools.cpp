#include "devtools/devtools.h"

#include "devtools/dev_sheet.h"
#include "devtools/fx_gallery.h"
#include "devtools/lowpoly_demo.h"
#include "devtools/plateau_showcase.h"
#include "engine/scenes.h"
#include "kit/dev_mode.h"

namespace kelbrin {

void add_devtools() {
  DevMode::sheet = {&DevSheet::allowed, &DevSheet::toggle};
  add_fx_gallery();
  scenes().add(std::string(PlateauShowcase::SCENE),
               {[] { return std::make_unique<PlateauShowcase>(); }, &IsoWorld::resources});
  scenes().add(std::string(LowpolyDemo::SCENE), {[] { return std::make_unique<LowpolyDemo>(); }});
}

}  // namespace kelbrin
