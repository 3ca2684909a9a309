#include "base/base_view.h"

#include <algorithm>

#include "core/projection.h"
#include "engine/loader.h"
#include "fields/building_art.h"
#include "fields/field_camera.h"
#include "fields/layout.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/rules/base_rules.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

constexpr double REFRESH_STEP = 0.25;  // seconds
constexpr std::string_view TOPICS[] = {"slots", "builds", "all", "res", "alliance", "boosts"};

}  // namespace

void BaseView::start_up() {
  IsoV2Layout::pads_follow_game = true;
  // All pictures at once, on all processors; those that are loaded already cost nothing.
  std::vector<BackgroundTaskRef> loads;
  std::vector<TextureRef> held;
  const std::vector<std::string> files = resources();
  held.resize(files.size());
  for (size_t i = 0; i < files.size(); ++i) {
    loads.push_back(Loader::run(
        "building", [&held, &files, i](BackgroundTask&) { held[i] = Texture::load(files[i]); }));
  }
  for (const BackgroundTaskRef& load : loads) load->join();

  Element* buildings = parent()->at("Objects/Buildings");
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    if (!IsoV2Layout::on_map(slot.id) || !Features::slot(slot.id)) continue;
    views_.push_back(buildings->add<BuildingView>(slot.id));
  }
  game().changed.connect(this, &BaseView::hear);
  every(REFRESH_STEP, [this] { refresh(); });
  refresh();
}

void BaseView::hear(std::string topic) {
  if (std::ranges::find(TOPICS, topic) != std::end(TOPICS)) refresh();
}

void BaseView::refresh() {
  const GameCore& core = game().core;
  std::set<std::string, std::less<>> built;
  for (BuildingView* view : views_) {
    const std::string& slot = view->slot_id();
    const int64_t level = BaseRules::level(core, slot);
    const Dict job = BaseRules::build_of(core, slot);
    if (level > 0 || !job.empty()) built.insert(slot);
    view->apply(level, job, core.now(), BaseRules::unlocked(core, slot));
  }
  IsoV2Layout::built_slots = std::move(built);
}

void BaseView::focus_slot(std::string_view slot_id) {
  const auto found = std::ranges::find(views_, slot_id, &BuildingView::slot_id);
  auto* camera = parent()->child<FieldCamera>("Camera");
  if (found != views_.end() && camera) camera->nudge_to((*found)->canvas_position());
}

std::vector<std::string> BaseView::resources() {
  std::vector<std::string> files;
  const GameCore& core = game().core;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    const int64_t level = BaseRules::level(core, slot.id);
    const bool building = !BaseRules::build_of(core, slot.id).empty();
    if (level == 0 && !building) continue;
    const int tier = Buildings::tier(std::max<int64_t>(level, 1));
    std::ranges::copy(BuildingArt::files(slot.type, tier), std::back_inserter(files));
    if (!building) continue;
    const auto [width, height] = Buildings::size_of(slot.type);
    const std::string site = "site_" + std::to_string(std::max(width, height));
    std::ranges::copy(BuildingArt::files(site, 0), std::back_inserter(files));
  }
  std::ranges::sort(files);
  files.erase(std::unique(files.begin(), files.end()), files.end());
  return files;
}

}  // namespace kelbrin
