// Reading and writing key-value files.
#include "core/settings_file.h"

#include "core/format.h"
#include "core/text.h"

namespace kelbrin {

namespace {

// Names of sections come from outside (player ids), so closing brackets, quotes and line ends are
// escaped.
std::string escaped(std::string_view text, char closing) {
  std::string out;
  for (const char c : text) {
    if (c == '\\' || c == closing) {
      out += '\\';
      out += c;
    } else if (c == '\n') {
      out += "\\n";
    } else if (c == '\r') {
      out += "\\r";
    } else {
      out += c;
    }
  }
  return out;
}

// Reads up to the closing sign; false when there is none.
bool unescape(std::string_view text, char closing, std::string& out) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == closing) return true;
    if (text[i] == '\\' && i + 1 < text.size()) {
      const char c = text[++i];
      out += c == 'n' ? '\n' : c == 'r' ? '\r' : c;
    } else {
      out += text[i];
    }
  }
  return false;
}

}  // namespace

SettingsFile SettingsFile::parse(std::string_view text) {
  SettingsFile file;
  std::string section;
  for (const std::string& raw : split(text, '\n')) {
    const std::string line = trimmed(raw);
    if (line.empty() || line[0] == ';' || line[0] == '#') continue;
    if (line[0] == '[') {
      std::string name;
      if (unescape(std::string_view(line).substr(1), ']', name)) section = name;
      continue;
    }
    const size_t equals = line.find('=');
    if (equals == std::string::npos || equals == 0) continue;
    const std::string key = trimmed(std::string_view(line).substr(0, equals));
    std::string value = trimmed(std::string_view(line).substr(equals + 1));
    if (value.starts_with('"')) {
      std::string inner;
      if (!unescape(std::string_view(value).substr(1), '"', inner)) continue;
      value = inner;
    }
    file.sections_.own_dict(section).set(key, value);
  }
  return file;
}

SettingsFile SettingsFile::read(const Folder& folder, std::string_view path) {
  return parse(folder.read(path).value_or(""));
}

bool SettingsFile::has(std::string_view section, std::string_view key) const {
  return sections_.dict(section).has(key);
}
std::string SettingsFile::text(std::string_view section, std::string_view key,
                               std::string_view otherwise) const {
  return sections_.dict(section).text(key, otherwise);
}
double SettingsFile::num(std::string_view section, std::string_view key, double otherwise) const {
  return read_real(sections_.dict(section).view(key), otherwise);
}
bool SettingsFile::flag(std::string_view section, std::string_view key, bool otherwise) const {
  const std::string value = to_lower(text(section, key));
  if (value == "true" || value == "1") return true;
  if (value == "false" || value == "0") return false;
  return otherwise;
}

void SettingsFile::set(std::string_view section, std::string_view key, const Value& value) {
  sections_.own_dict(section).set(key, plain_text(value));
}
void SettingsFile::remove(std::string_view section, std::string_view key) {
  if (sections_.has(section)) sections_.own_dict(section).remove(key);
}

std::string SettingsFile::written() const {
  std::string out;
  for (auto [name, values] : sections_) {
    if (!name.empty()) out += (out.empty() ? "[" : "\n[") + escaped(name, ']') + "]\n";
    for (auto [key, value] : values.dict()) {
      out += std::string(key) + "=\"" + escaped(value.view(), '"') + "\"\n";
    }
  }
  return out;
}

Failure SettingsFile::save(const Folder& folder, std::string_view path, bool is_private) const {
  return is_private ? folder.write_private(path, written()) : folder.write(path, written());
}

}  // namespace kelbrin
