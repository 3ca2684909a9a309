// Files of the system.
#include "core/files.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>

#include <dirent.h>
#include <errno.h>
#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

namespace kelbrin {

namespace {

Failure failure() {
  return std::strerror(errno);
}

std::string parent_of(const std::string& path) {
  const size_t slash = path.rfind('/');
  return slash == std::string::npos || slash == 0 ? std::string() : path.substr(0, slash);
}

bool folder_exists(const std::string& path) {
  struct stat info{};
  return stat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode);
}

Failure make_folders(const std::string& path) {
  if (path.empty() || folder_exists(path)) return {};
  if (Failure error = make_folders(parent_of(path))) return error;
  return mkdir(path.c_str(), 0755) == 0 || errno == EEXIST ? Failure() : failure();
}

bool write_all(int file, std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t written = ::write(file, bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    bytes.remove_prefix(static_cast<size_t>(written));
  }
  return true;
}

Failure remove_below(const std::string& path) {
  struct stat info{};
  if (lstat(path.c_str(), &info) != 0) return errno == ENOENT ? Failure() : failure();
  if (!S_ISDIR(info.st_mode)) return unlink(path.c_str()) == 0 ? Failure() : failure();
  for (const std::string& name : Folder(path).list("")) {
    if (Failure error = remove_below(path + "/" + name)) return error;
  }
  return rmdir(path.c_str()) == 0 ? Failure() : failure();
}

std::string default_packaged() {
  // The build folder lies inside the source tree, an installed program beside its data.
  char program[4096];
  const ssize_t length = readlink("/proc/self/exe", program, sizeof(program));
  std::string folder =
      parent_of(std::string(program, static_cast<size_t>(std::max<ssize_t>(length, 0))));
  while (!folder.empty()) {
    if (folder_exists(folder + "/assets")) return folder + "/assets";
    folder = parent_of(folder);
  }
  return "assets";
}

struct Roots {
  Folder packaged{default_packaged()};
  Folder user{own_data_folder()};
};
Roots& roots() {
  static Roots current;
  return current;
}

}  // namespace

bool is_safe_path(std::string_view path) {
  if (path.empty() || path.front() == '/') return false;
  for (const char c : path) {
    if (static_cast<unsigned char>(c) < 0x20 || c == 0x7F || c == '\\' || c == ':') return false;
  }
  while (!path.empty()) {
    const size_t slash = path.find('/');
    const std::string_view step = path.substr(0, slash);
    if (step.empty() || step == "." || step == "..") return false;
    if (slash == std::string_view::npos) return true;
    path.remove_prefix(slash + 1);
  }
  return false;  // ends with a slash
}

std::string Folder::full_path(std::string_view path) const {
  if (path.empty()) return root_;
  return path.front() == '/' ? std::string(path) : root_ + "/" + std::string(path);
}

bool Folder::exists(std::string_view path) const {
  return access(full_path(path).c_str(), F_OK) == 0;
}

Result<std::string> Folder::read(std::string_view path) const {
  const int file = open(full_path(path).c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return failure();
  struct stat info{};
  Failure error;
  std::string bytes;
  if (fstat(file, &info) != 0) {
    error = failure();
  } else if (!S_ISREG(info.st_mode)) {
    error = "not a file";
  } else {
    bytes.resize(static_cast<size_t>(info.st_size) + 1);  // room to see the end
    size_t done = 0;
    while (true) {
      if (done == bytes.size()) bytes.resize(done + 4096);  // a file that grew or has no known size
      const ssize_t got = ::read(file, bytes.data() + done, bytes.size() - done);
      if (got < 0 && errno == EINTR) continue;
      if (got < 0) error = failure();
      if (got <= 0) break;
      done += static_cast<size_t>(got);
    }
    bytes.resize(done);
  }
  close(file);
  if (error) return error;
  return bytes;
}

std::vector<std::string> Folder::list(std::string_view path) const {
  std::vector<std::string> names;
  DIR* folder = opendir(full_path(path).c_str());
  if (!folder) return names;
  while (const dirent* entry = readdir(folder)) {
    const std::string_view name = entry->d_name;
    if (name != "." && name != "..") names.emplace_back(name);
  }
  closedir(folder);
  std::sort(names.begin(), names.end());
  return names;
}

int64_t Folder::size_of(std::string_view path) const {
  struct stat info{};
  return stat(full_path(path).c_str(), &info) == 0 ? static_cast<int64_t>(info.st_size) : -1;
}

Failure Folder::replace(std::string_view path, std::string_view bytes, int mode) const {
  const std::string target = full_path(path), temporary = target + ".tmp";
  if (Failure error = make_folders(parent_of(target))) return error;
  unlink(temporary.c_str());  // a leftover may have other rights
  const int file = open(temporary.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
  if (file < 0) return failure();
  Failure error;
  if (!write_all(file, bytes) || fsync(file) != 0) error = failure();
  if (close(file) != 0 && !error) error = failure();
  if (!error && ::rename(temporary.c_str(), target.c_str()) != 0) error = failure();
  if (error) unlink(temporary.c_str());
  return error;
}

Failure Folder::write(std::string_view path, std::string_view bytes) const {
  return replace(path, bytes, 0644);
}
Failure Folder::write_private(std::string_view path, std::string_view bytes) const {
  return replace(path, bytes, 0600);
}

Failure Folder::append(std::string_view path, std::string_view bytes) const {
  const std::string target = full_path(path);
  if (Failure error = make_folders(parent_of(target))) return error;
  const int file = open(target.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644);
  if (file < 0) return failure();
  Failure error = write_all(file, bytes) ? Failure() : failure();
  if (close(file) != 0 && !error) error = failure();
  return error;
}

Failure Folder::make_folder(std::string_view path) const {
  return make_folders(full_path(path));
}
Failure Folder::remove(std::string_view path) const {
  return unlink(full_path(path).c_str()) == 0 || errno == ENOENT ? Failure() : failure();
}
Failure Folder::remove_tree(std::string_view path) const {
  if (!is_safe_path(path)) return "not a folder below this one";
  return remove_below(full_path(path));
}
Failure Folder::rename(std::string_view from, std::string_view to) const {
  const std::string target = full_path(to);
  if (Failure error = make_folders(parent_of(target))) return error;
  return ::rename(full_path(from).c_str(), target.c_str()) == 0 ? Failure() : failure();
}

std::string own_data_folder() {
  constexpr const char* BELOW_HOME = "/.local/share/kelbrin";
  if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data)
    return std::string(data) + "/kelbrin";
  const char* home = std::getenv("HOME");
  if (home && *home) return std::string(home) + BELOW_HOME;
  // Services of the system have none. What such a one has left below the root, or where it was
  // started, stays in use.
  const char* old = home ? BELOW_HOME : BELOW_HOME + 1;
  char path[PATH_MAX];
  if (realpath(old, path) && !Folder(path).list("").empty()) return path;
  const passwd* own = getpwuid(getuid());
  return own ? std::string(own->pw_dir) + BELOW_HOME : old;
}

const Folder& packaged_files() {
  return roots().packaged;
}
const Folder& user_files() {
  return roots().user;
}
void set_file_roots(std::string packaged, std::string user) {
  roots().packaged = Folder(std::move(packaged));
  roots().user = Folder(std::move(user));
}

}  // namespace kelbrin
