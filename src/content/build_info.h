// The stamp that the build leaves in the packaged data ("data/build_stamp.txt"): a mark, the time,
// a number.
#pragma once

#include <cstdint>
#include <string>

namespace kelbrin::BuildInfo {

// Reads the stamp once and keeps it.
void capture();
std::string stamp();
// The program's version with the build number as third part.
std::string version();
int64_t built_unix();
// "v. 1.4.312 · mark", in the interface language.
std::string line();

}  // namespace kelbrin::BuildInfo
