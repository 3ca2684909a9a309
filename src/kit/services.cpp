// What runs beside the scenes, in the order in which it enters.
#include "kit/services.h"

#include "engine/tree.h"
#include "kit/curtain.h"
#include "kit/dev_mode.h"
#include "kit/drag_scroll.h"
#include "kit/theme_file.h"
#include "kit/ui_rules.h"

namespace kelbrin {

bool start_kit(Tree& tree) {
  if (!load_theme()) return false;
  Element& root = tree.root();
  root.add<DevMode>();
  root.add<UiRules>();
  root.add<DragScroll>();
  root.add<Curtain>();
  return true;
}

}  // namespace kelbrin
