// Every number of the duel that can be tuned, as one record: section → row → members. Tuning
// addresses a number by section, row and a path of member names joined by points ("jet.near",
// "2.dps").
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "content/modules.h"
#include "core/value.h"

namespace kelbrin::duel_numbers {

// In the order in which change sets list them.
inline constexpr std::string_view SECTIONS[] = {"tanks", "weapons", "effects",  "shot", "bots",
                                                "items", "base",    "elements", "buffs"};
// These four come with the program, the others with its content.
bool is_built_in(std::string_view section);

// A fresh record with the numbers of this content; the caller may write to it.
Dict make(const Content& content);

// The number a path leads to, or null.
const Value* find(const View<>& numbers, std::string_view section, std::string_view row,
                  std::string_view key);
// Writes only where a number stands already.
void set(Dict& numbers, std::string_view section, std::string_view row, std::string_view key,
         double number);

// Calls for every number of a row, with its path.
void each_number(const Value& row,
                 const std::function<void(const std::string& key, double number)>& call);

// A change set: section → row → key → number.
void apply(Dict& numbers, const View<>& changes);
Dict difference(const View<>& numbers, const View<>& base);

struct Limit {
  std::string_view section, key;  // a key may be narrowed to one row: "move.speed"
  double low, high;
  bool whole = false;
};
const std::vector<Limit>& limits();
const Limit* limit(std::string_view section, std::string_view row, std::string_view key);

}  // namespace kelbrin::duel_numbers
