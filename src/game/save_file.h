// The file that a game is kept in. It is replaced beside the frames and never lost: what cannot be
// read is set aside under a name of its own, and one program at a time writes it.
#pragma once

#include <string>

#include "core/failure.h"
#include "core/lock.h"
#include "core/side_work.h"
#include "core/value.h"

namespace kelbrin {

class SaveFile {
 public:
  // The path is full, or relative to the folder that the program was started in.
  explicit SaveFile(const std::string& path);
  ~SaveFile();
  SaveFile(const SaveFile&) = delete;

  // What its player should hear of.
  struct Trouble {
    bool open_elsewhere = false;  // in another program; this one writes nothing
    bool newer = false;           // what was set aside comes from a newer version
    std::string aside;            // where it lies now
    Failure unsaved;              // why the last writing went wrong
  };
  Trouble trouble() const;

  // The kept game; none when there is none that can be played.
  Result<Dict> read();
  // Waits for the writing before. Does nothing while the file is open elsewhere.
  void start_writing(std::string text);
  bool busy() const { return writing_.busy(); }
  void finish() { writing_.finish(); }

 private:
  bool take_lock();
  Failure set_aside();
  Failure write(const std::string& text);

  std::string path_;
  int lock_file_ = -1;
  bool strange_ = false;  // what lies there is no game that this program has read
  mutable Lock lock_;     // of the trouble
  Trouble trouble_;
  SideWork writing_;
};

}  // namespace kelbrin
