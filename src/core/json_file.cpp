#include "core/json_file.h"

#include "core/json.h"

namespace kelbrin {
namespace {

template <class T>
Result<T> read(const Folder& folder, std::string_view path, Result<T> (*parse)(std::string_view)) {
  const Result<std::string> text = folder.read(path);
  if (!text) return text.failure().about(path);
  Result<T> parsed = parse(*text);
  if (!parsed) return parsed.failure().about(path);
  return parsed;
}

}  // namespace

Result<Value> read_json(const Folder& folder, std::string_view path) {
  return read(folder, path, parse_json);
}

Result<Dict> read_json_dict(const Folder& folder, std::string_view path) {
  return read(folder, path, parse_json_dict);
}

}  // namespace kelbrin
