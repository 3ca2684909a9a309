#include "core/side_files.h"

#include <map>
#include <utility>

#include "core/files.h"
#include "core/lock.h"
#include "core/log.h"
#include "core/side_work.h"

namespace kelbrin {

namespace {

class Writer {
 public:
  void write(const std::string& path, std::string text) {
    {
      const Locked locked(lock_);
      waiting_[path] = std::move(text);
      if (std::exchange(writing_, true)) return;
    }
    work_.start([this] { write_all(); });
  }
  void finish() { work_.finish(); }

 private:
  void write_all() {
    for (auto next = take(); !next.empty(); next = take()) {
      if (const Failure failure = Folder(".").write(next.key(), next.mapped()))
        log_warning("files", failure.about(next.key()).reason());
    }
  }
  std::map<std::string, std::string>::node_type take() {
    const Locked locked(lock_);
    writing_ = !waiting_.empty();
    return writing_ ? waiting_.extract(waiting_.begin()) : decltype(waiting_)::node_type();
  }

  Lock lock_;
  std::map<std::string, std::string> waiting_;  // path → text
  bool writing_ = false;
  SideWork work_;
};

Writer& writer() {
  static Writer one;
  return one;
}

}  // namespace

void SideFiles::write(std::string_view path, std::string text) {
  writer().write(user_files().full_path(path), std::move(text));
}

void SideFiles::finish() {
  writer().finish();
}

}  // namespace kelbrin
