// A value like another one, but for what lies at one place in it ("nodes.0.mesh").
#pragma once

#include <algorithm>
#include <string>

#include "core/value.h"

namespace kelbrin {

inline Value replaced(const Value& value, const std::string& path, const Value& with) {
  if (path.empty()) return with;
  const size_t dot = std::min(path.find('.'), path.size());
  const std::string step = path.substr(0, dot), rest = path.substr(std::min(dot + 1, path.size()));
  if (value.is_list()) {
    List list = value.list().copy();
    Value& place = list.at(std::stoul(step));
    place = replaced(place, rest, with);
    return list;
  }
  Dict dict = value.dict().copy();
  dict.set(step, replaced(dict[step], rest, with));
  return dict;
}

}  // namespace kelbrin
