#include "base/base_view.h"

#include "base/field_camera.h"
#include "core/projection.h"
#include "terrain/layout.h"

namespace kelbrin {

void BaseView::start_up() {}

void BaseView::focus_slot(std::string_view slot_id) {
  auto* camera = parent()->child<FieldCamera>("Camera");
  if (!camera || !IsoV2Layout::on_map(slot_id)) return;
  camera->nudge_to(IsoV2Math::project(IsoV2Layout::slot_rect(slot_id).real().centre()));
}

}  // namespace kelbrin
