#include "fields/water_tuning.h"

#include <algorithm>
#include <cmath>

#include "core/files.h"
#include "core/json.h"
#include "core/json_file.h"

namespace kelbrin::WaterTuningValues {

std::vector<ShaderParameter> parameters() {
  std::vector<ShaderParameter> found;
  for (const std::string_view name : {SHADER, CURRENT_SHADER, LAKE_SHADER}) {
    if (!packaged_files().exists(std::string(name) + ".glsl")) continue;
    for (const ShaderParameter& row : Shader::load(name)->parameters()) {
      const bool number = row.type == ShaderParameter::Type::FLOAT && row.count == 0 && row.ranged;
      const bool known = std::ranges::find(found, row.name, &ShaderParameter::name) != found.end();
      if (number && !known) found.push_back(row);
    }
  }
  return found;
}

Dict load_saved() {
  const View<> file = read_json_dict(user_files(), SAVE).value_or(Dict());
  Dict values;
  if (file.empty()) return values;
  for (const ShaderParameter& row : parameters()) {
    const Value& value = file[row.name];
    if (!value.is_number() || !std::isfinite(value.num())) continue;
    values.set(row.name, std::clamp<double>(value.num(), row.least, row.greatest));
  }
  return values;
}

Failure save(const View<>& values) {
  return user_files().write(SAVE, to_json(values));
}

void forget() {
  if (user_files().exists(SAVE)) (void)user_files().remove(SAVE);
}

}  // namespace kelbrin::WaterTuningValues
