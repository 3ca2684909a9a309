#include "duel/world3d_objects.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "core/files.h"
#include "core/format.h"
#include "core/json_file.h"
#include "core/log.h"

namespace kelbrin::World3dObjects {

namespace {

ObjectLayers layers_of(const Value& block) {
  const View<> layers = block.dict();
  return {layers.flag("move"), layers.flag("shot")};
}

Template read_template(std::string_view id) {
  const Result<Dict> data =
      is_safe_path(id)
          ? read_json_dict(packaged_files(), fill("world3d/objects/%s/object.json", {id}))
          : Failure("not a name");
  if (!data || !(*data)["block"].is_dict()) {
    log_error("duel", fill("World3dObjects: нет шаблона объекта «%s»", {id}));
    return {};
  }
  Template result{.block = layers_of((*data)["block"]),
                  .fire = data->flag("fire", true),
                  .rock = data->view("blast") == "rock",
                  .crater = data->num("crater")};
  ObjectLayers block = result.block;
  for (const Value& entry : data->list("stages")) {
    const View<> stage = entry.dict();
    if (stage["block"].is_dict()) block = layers_of(stage["block"]);
    result.stages.push_back(
        {.share = stage.num("share", -1), .frame = stage.text("frame", id), .block = block});
  }
  return result;
}

const Stage* stage_of(const Template& object, int stage) {
  if (stage <= 0 || object.stages.empty()) return nullptr;
  return &object.stages[std::min<size_t>(stage, object.stages.size()) - 1];
}

}  // namespace

const Template& of(std::string_view id) {
  static std::map<std::string, Template, std::less<>> kept;
  const auto found = kept.find(id);
  return found != kept.end() ? found->second : kept.emplace(id, read_template(id)).first->second;
}

ObjectLayers block(std::string_view id, int stage) {
  const Template& object = of(id);
  const Stage* row = stage_of(object, stage);
  return row ? row->block : object.block;
}

std::string frame(std::string_view id, int stage) {
  const Stage* row = stage_of(of(id), stage);
  return row ? row->frame : std::string(id);
}

int stage_at(std::string_view id, double share) {
  const auto& stages = of(id).stages;
  for (size_t stage = stages.size(); stage > 0; --stage) {
    if (share <= stages[stage - 1].share) return static_cast<int>(stage);
  }
  return 0;
}

}  // namespace kelbrin::World3dObjects
