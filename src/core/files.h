// Files below two roots: the packaged data tree, which is only read, and the user's folder. Paths
// are relative with "/" as separator. Whole files are replaced safely: written under a temporary
// name, checked, renamed.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "core/failure.h"

namespace kelbrin {

// Can a name from outside become part of a path? Only relative names without "..", back-slash,
// colon and control characters can.
bool is_safe_path(std::string_view path);

class Folder {
 public:
  explicit Folder(std::string root) : root_(std::move(root)) {}

  const std::string& root() const { return root_; }
  // An absolute path stays as it is.
  std::string full_path(std::string_view path) const;
  Folder inner(std::string_view path) const { return Folder(full_path(path)); }

  bool exists(std::string_view path) const;
  Result<std::string> read(std::string_view path) const;
  // Names in order, without "." and "..".
  std::vector<std::string> list(std::string_view path) const;
  int64_t size_of(std::string_view path) const;  // -1 when missing

  // A failure carries the system's text. Missing folders are made. A failed write leaves the old
  // file as it was.
  Failure write(std::string_view path, std::string_view bytes) const;
  // The same, readable by the owner only from the first byte.
  Failure write_private(std::string_view path, std::string_view bytes) const;
  Failure append(std::string_view path, std::string_view bytes) const;
  Failure make_folder(std::string_view path) const;
  Failure remove(std::string_view path) const;
  // A whole folder; links inside are removed, never followed. Refuses the root itself.
  Failure remove_tree(std::string_view path) const;
  // Replaces an existing file.
  Failure rename(std::string_view from, std::string_view to) const;

 private:
  Failure replace(std::string_view path, std::string_view bytes, int mode) const;
  std::string root_;
};

// Where the system has this user keep data, whether or not the environment says so.
std::string own_data_folder();

const Folder& packaged_files();
const Folder& user_files();
// Set once at start (and by tests); the defaults are the folder "assets" near the program and
// `own_data_folder`.
void set_file_roots(std::string packaged, std::string user);

}  // namespace kelbrin
