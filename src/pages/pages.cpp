#include "pages/pages.h"

#include <memory>
#include <string>
#include <string_view>

#include "engine/scenes.h"
#include "pages/alerts_page.h"
#include "pages/building_page.h"
#include "pages/march_page.h"
#include "pages/speedup_page.h"
#include "pages/troops_page.h"

namespace kelbrin {

namespace {

template <class T>
void add(std::string_view scene) {
  scenes().add(std::string(scene), {[] { return std::make_unique<T>(); }});
}

}  // namespace

void add_pages() {
  add<BuildingPage>("screens/building_page");
  add<SpeedupPage>("screens/speedup");
  add<TroopsPage>("screens/troops");
  add<MarchPage>("screens/march");
  add<AlertsPage>("screens/hunt");
}

}  // namespace kelbrin
