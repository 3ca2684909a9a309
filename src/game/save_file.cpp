#include "game/save_file.h"

#include <cerrno>
#include <string_view>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/build_facts.h"
#include "core/format.h"
#include "core/json_file.h"
#include "core/log.h"
#include "game/game_core.h"

namespace kelbrin {

namespace {

const Folder HERE(".");

// Where a link leads to, so that it stays one when the file is replaced.
std::string behind_links(std::string path) {
  char target[4096];
  for (int i = 0; i < 40; ++i) {
    const ssize_t length = readlink(path.c_str(), target, sizeof(target));
    if (length <= 0) break;
    const std::string_view next(target, static_cast<size_t>(length));
    const size_t folder = next.front() == '/' ? 0 : path.rfind('/') + 1;
    path.replace(folder, std::string::npos, next);
  }
  return path;
}

// Folders and devices are never moved or replaced.
Failure if_no_file(const std::string& path) {
  struct stat info{};
  const bool other = stat(path.c_str(), &info) == 0 && !S_ISREG(info.st_mode);
  return other ? Failure("not a file").about(path) : Failure();
}

}  // namespace

SaveFile::SaveFile(const std::string& path) : path_(behind_links(path)) {
  trouble_.open_elsewhere = !take_lock();
}

SaveFile::~SaveFile() {
  finish();
  if (lock_file_ >= 0) close(lock_file_);
}

// The system lifts the lock however the program ends. A browser's pages have files of their own.
bool SaveFile::take_lock() {
  if (BROWSER_BUILD || if_no_file(path_)) return true;
  if (const size_t slash = path_.rfind('/'); slash != std::string::npos && slash > 0) {
    if (HERE.make_folder(path_.substr(0, slash))) return true;
  }
  lock_file_ = open((path_ + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (lock_file_ < 0) return true;  // nothing can be saved there either
  struct flock whole{};
  whole.l_type = F_WRLCK;
  whole.l_whence = SEEK_SET;
  // A program that is just ending gets its time.
  for (int i = 0; fcntl(lock_file_, F_SETLK, &whole) != 0; ++i) {
    if (errno != EACCES && errno != EAGAIN) return true;  // a disk without locks
    if (i == 20) return false;
    usleep(50'000);
  }
  return true;
}

SaveFile::Trouble SaveFile::trouble() const {
  const Locked locked(lock_);
  return trouble_;
}

Result<Dict> SaveFile::read() {
  if (!HERE.exists(path_)) return Failure("no saved game");
  Result<Dict> state = read_json_dict(HERE, path_);
  const int64_t version = state ? state->whole("v") : 0;
  if (version == GameCore::VERSION) return state;
  const Failure failure =
      state ? Failure(fill("of version %d", {version})).about(path_) : state.failure();
  log_warning("game", failure.reason());
  if (trouble_.open_elsewhere) return failure;
  // Whatever lies there may still be worth something to its player.
  strange_ = true;
  trouble_.newer = version > GameCore::VERSION;
  trouble_.unsaved = set_aside();
  if (trouble_.unsaved) log_error("game", trouble_.unsaved.reason());
  return failure;
}

Failure SaveFile::set_aside() {
  if (const Failure failure = if_no_file(path_)) return failure;
  // Somebody may have taken it away meanwhile.
  strange_ = HERE.exists(path_);
  if (!strange_) return {};
  std::string aside = path_ + ".bad";
  for (int i = 2; HERE.exists(aside); ++i) aside = path_ + ".bad" + std::to_string(i);
  if (const Failure failure = HERE.rename(path_, aside)) return failure.about(aside);
  log_warning("game", "kept aside as " + aside);
  strange_ = false;
  const Locked locked(lock_);
  trouble_.aside = aside;
  return {};
}

void SaveFile::start_writing(std::string text) {
  if (trouble_.open_elsewhere) return;
  writing_.start([this, text = std::move(text)] {
    const Failure failure = write(text);
    if (failure) log_error("game", "failed to save the game: " + failure.reason());
    const Locked locked(lock_);
    trouble_.unsaved = failure;
  });
}

Failure SaveFile::write(const std::string& text) {
  if (const Failure failure = strange_ ? set_aside() : if_no_file(path_)) return failure;
  return HERE.write(path_, text);
}

}  // namespace kelbrin
