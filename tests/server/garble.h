// Spoils messages: any field may become anything.
#pragma once

#include <cstdlib>
#include <string>
#include <vector>

#include "core/clock.h"
#include "core/json.h"
#include "core/random.h"

namespace kelbrin {

// A few seconds in every check; as many as KELBRIN_FUZZ_SECONDS says by hand.
inline double fuzz_seconds() {
  const char* wanted = std::getenv("KELBRIN_FUZZ_SECONDS");
  return wanted ? std::max(1.0, std::atof(wanted)) : 3;
}
// The same nonsense in every check, and other nonsense each time by hand.
inline uint64_t fuzz_seed() {
  const bool by_hand = std::getenv("KELBRIN_FUZZ_SECONDS") != nullptr;
  return by_hand ? static_cast<uint64_t>(system_clock().unix_time()) : 1;
}

class Garbler {
 public:
  // Messages, one JSON text a line, and texts that mean something to the reader.
  Garbler(std::string_view messages, std::vector<std::string> words, uint64_t seed)
      : words_(std::move(words)), random_(seed) {
    while (!messages.empty()) {
      const size_t end = std::min(messages.find('\n'), messages.size());
      if (auto message = parse_json_dict(messages.substr(0, end))) known_.push_back(*message);
      messages.remove_prefix(std::min(end + 1, messages.size()));
    }
  }
  size_t known() const { return known_.size(); }

  // Mostly a message that the reader understands, with some fields spoilt.
  std::string message() {
    Dict made = known_[pick(known_.size())].deep_copy();
    for (int64_t times = random_.below(4); times > 0; --times) spoil(made);
    return to_json(made);
  }
  // No message at all: bytes, cut texts, endless nesting.
  std::string rubbish() {
    switch (random_.below(5)) {
      case 0: {
        std::string bytes(pick(3000) + 1, '\0');
        for (char& byte : bytes) byte = static_cast<char>(random_.next());
        return bytes;
      }
      case 1:
        return message().substr(0, pick(40));
      case 2:
        return std::string(pick(60'000), random_.below(2) ? '[' : '{');
      case 3:
        return "{\"t\":\"hello\",\"t\":" + std::string(2000, '[') + std::string(2000, ']') + "}";
      default:
        return to_json(value(4));
    }
  }
  size_t pick(size_t count) {
    return static_cast<size_t>(random_.below(static_cast<int64_t>(count)));
  }

 private:
  void spoil(Dict dict) {
    const auto keys = dict.keys();
    if (keys.empty()) return dict.set("x", value(3));
    const std::string& key = keys[pick(keys.size())];
    if (dict[key].is_dict() && random_.below(4) > 0) return spoil(dict.own_dict(key));
    if (random_.below(5) == 0) {
      dict.remove(key);
    } else if (key != "t" || random_.below(10) == 0) {
      dict.set(key, value(3));
    }
  }
  Value value(int depth) {
    static const Value ODD[] = {Value(),
                                true,
                                0,
                                -1,
                                1,
                                0.5,
                                1e300,
                                -1e300,
                                INT64_MAX,
                                INT64_MIN,
                                "",
                                "%s%n%d",
                                "../../../etc/passwd",
                                "'; DROP TABLE records; --",
                                "\n[server] forged",
                                "\xff\xfe\xc0\x80",
                                std::string(5000, 'x')};
    const int64_t kind = random_.below(depth > 0 ? 10 : 7);
    if (kind < 4) return ODD[pick(std::size(ODD))];
    if (kind < 7) return words_[pick(words_.size())];
    if (kind == 7) {
      List list;
      for (size_t i = pick(5); i > 0; --i) list.add(value(depth - 1));
      return list;
    }
    Dict dict;
    for (size_t i = pick(5); i > 0; --i) dict.set(words_[pick(words_.size())], value(depth - 1));
    return dict;
  }

  std::vector<View<>> known_;
  std::vector<std::string> words_;
  Random random_;
};

}  // namespace kelbrin
