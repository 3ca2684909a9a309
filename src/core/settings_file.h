// Key-value files with sections:
//
//   [sound]
//   on="1"
//
// Values are texts, numbers or flags; quoted and bare ones are read, quoted ones written. Sections
// and keys that nobody asks for survive a change.
#pragma once

#include <string>
#include <string_view>

#include "core/files.h"
#include "core/value.h"

namespace kelbrin {

class SettingsFile {
 public:
  // Never fails: lines that make no sense are left out.
  static SettingsFile parse(std::string_view text);
  // A missing file reads as an empty one.
  static SettingsFile read(const Folder& folder, std::string_view path);

  bool has(std::string_view section, std::string_view key) const;
  std::string text(std::string_view section, std::string_view key,
                   std::string_view otherwise = {}) const;
  double num(std::string_view section, std::string_view key, double otherwise = 0) const;
  bool flag(std::string_view section, std::string_view key, bool otherwise = false) const;
  View<> section(std::string_view section) const { return sections_.dict(section); }

  void set(std::string_view section, std::string_view key, const Value& value);
  void remove(std::string_view section, std::string_view key);

  std::string written() const;
  Failure save(const Folder& folder, std::string_view path, bool is_private = false) const;

 private:
  Dict sections_;
};

}  // namespace kelbrin
