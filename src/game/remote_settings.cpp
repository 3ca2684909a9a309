#include "game/remote_settings.h"

#include "core/json.h"
#include "core/json_file.h"
#include "core/side_files.h"

namespace kelbrin {
namespace {

constexpr std::string_view FILE_NAME = "remote_settings.json";

}  // namespace

void RemoteSettings::store(const Value& values) {
  get({});
  if (!values.is_dict() || values_ == values) return;
  values_ = values;
  SideFiles::write(FILE_NAME, to_json(values));
}

const Value& RemoteSettings::get(std::string_view key) {
  if (!values_) {
    // A broken file is read again next time, since it may just be in the making.
    const Result<Value> stored = read_json(user_files(), FILE_NAME);
    if (!stored && user_files().exists(FILE_NAME)) return NOTHING;
    values_ = stored.value_or(Dict());
  }
  if (!values_->is_dict()) return NOTHING;
  const Value* found = values_->dict().find(key);
  return found ? *found : NOTHING;
}

bool RemoteSettings::get_bool(std::string_view key, bool otherwise) {
  return get(key).flag(otherwise);
}

double RemoteSettings::get_float(std::string_view key, double otherwise) {
  return get(key).num(otherwise);
}

RemoteSettings& remote_settings() {
  static RemoteSettings settings;
  return settings;
}

}  // namespace kelbrin
