// Tuning the duel's numbers while the program runs. This program's own set is used by everything
// that shows numbers (tank cards, demo fights, the developer sheet) and by the fights it begins;
// each fight keeps the tables it began with, but for the one against a target, which is there to
// try them.
//
// A change set is {section: {row: {key: number}}, "formulas": {"text": …, "vars": …}}, see
// `duel_numbers`.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "core/value.h"
#include "duel/duel_tables.h"

namespace kelbrin::DuelBalance {

inline constexpr std::string_view FORMULAS = "formulas";

// With everything tuned so far, and the content in use now.
std::shared_ptr<const DuelTables> tables();

double value(std::string_view section, std::string_view row, std::string_view key);
double base(std::string_view section, std::string_view row, std::string_view key);
// Changes a number that exists; anything else is ignored.
void set_value(std::string_view section, std::string_view row, std::string_view key, double number);

// The change set that leads from the untuned numbers to the present ones, and how many entries it
// has.
Dict diff();
int64_t count();
int64_t count_of(const View<>& changes);
// Makes the present numbers equal to the untuned ones plus the set; what it names in vain is
// skipped.
void apply(const View<>& changes);
// "" or the first reason why a set is refused.
std::string problem(const View<>& changes);
// The set as it takes effect: only what really changes something.
Dict effective(const View<>& changes);

// Everything a tuning editor shows.
Dict sheet();

}  // namespace kelbrin::DuelBalance
