// Template filling.
#include "core/format.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "core/json.h"

namespace kelbrin {

std::string fixed(double number, int decimals) {
  if (std::isnan(number)) return "nan";
  if (std::isinf(number)) return number < 0 ? "-inf" : "inf";
  char buffer[400];
  const auto end = std::to_chars(buffer, buffer + sizeof(buffer), number, std::chars_format::fixed,
                                 std::clamp(decimals, 0, 20));
  return std::string(buffer, end.ptr);
}

std::string plain_text(const Value& value) {
  switch (value.kind()) {
    case Value::Kind::NOTHING:
      return "";
    case Value::Kind::TEXT:
      return value.text();
    case Value::Kind::REAL:
      return number_text(value.num());
    default:
      return to_json(value);
  }
}

namespace {

struct Placeholder {
  bool plus = false, zeros = false, left = false;
  int width = 0, precision = -1;
  char kind = 0, point = '.';
  size_t length = 0;  // of the whole placeholder; 0 when it is none
};

Placeholder read_placeholder(std::string_view text) {
  Placeholder found;
  size_t at = 1;
  const auto number = [&] {
    int value = 0;
    while (at < text.size() && text[at] >= '0' && text[at] <= '9') {
      value = std::min(value * 10 + (text[at++] - '0'), 100);
    }
    return value;
  };
  for (; at < text.size(); ++at) {
    if (text[at] == '+')
      found.plus = true;
    else if (text[at] == '0')
      found.zeros = true;
    else if (text[at] == '-')
      found.left = true;
    else
      break;
  }
  found.width = number();
  if (at < text.size() && (text[at] == '.' || text[at] == ',')) {
    found.point = text[at++];
    found.precision = number();
  }
  if (at < text.size() && (text[at] == 's' || text[at] == 'd' || text[at] == 'f')) {
    found.kind = text[at];
    found.length = at + 1;
  }
  return found;
}

std::string filled(const Placeholder& place, const Value& value) {
  std::string text;
  const bool number = place.kind != 's' && value.is_number();
  if (!number) {
    text = plain_text(value);
  } else if (place.kind == 'f') {
    text = fixed(value.num(), place.precision < 0 ? 6 : place.precision);
    std::ranges::replace(text, '.', place.point);
  } else {
    text = std::to_string(value.whole());
  }
  if (number && place.plus && text[0] != '-') text.insert(0, "+");
  const size_t width = static_cast<size_t>(place.width);
  if (text.size() < width) {
    const size_t missing = width - text.size();
    if (place.left) {
      text.append(missing, ' ');
    } else if (place.zeros && number) {
      text.insert(text[0] == '-' || text[0] == '+' ? 1 : 0, missing, '0');
    } else {
      text.insert(0, missing, ' ');
    }
  }
  return text;
}

}  // namespace

std::string fill(std::string_view pattern, std::span<const Value> values) {
  if (values.empty()) return std::string(pattern);
  std::string out;
  out.reserve(pattern.size() + 16 * values.size());
  size_t next = 0;
  while (true) {
    const size_t percent = pattern.find('%');
    out += pattern.substr(0, percent);
    if (percent == std::string_view::npos) return out;
    pattern.remove_prefix(percent);
    if (pattern.starts_with("%%")) {
      out += '%';
      pattern.remove_prefix(2);
      continue;
    }
    const Placeholder place = read_placeholder(pattern);
    if (place.length && next < values.size()) {
      out += filled(place, values[next++]);
      pattern.remove_prefix(place.length);
    } else {
      out += '%';
      pattern.remove_prefix(1);
    }
  }
}

}  // namespace kelbrin
