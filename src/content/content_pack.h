// Keeps the downloaded content modules in step with the content host: once at start, and when the
// player asks. Everything runs in steps between frames. A program that is stopped at any moment
// goes on at its next start.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/command_line.h"
#include "core/failure.h"
#include "core/messages.h"
#include "core/owner.h"
#include "core/record.h"
#include "core/signal.h"
#include "core/task.h"
#include "transport/http.h"

namespace kelbrin {

// One download, as the page of updates lists it.
struct PackUpdate : Record {
  static constexpr Member MEMBERS[] = {
      {"time", TEXT},
      {"sha", TEXT},     // of all modules after it, shortened
      {"size", NUMBER},  // bytes
      {"note", TEXT},
  };
};

class ContentPack : public Owner {
 public:
  enum class Phase { IDLE, CHECKING, DOWNLOADING };
  static constexpr const char* CONFIG_PATH = "data/content_host.cfg";
  static constexpr const char* HISTORY_PATH = "content_history.json";

  // Starts the first sync, unless downloads are off.
  explicit ContentPack(const CommandLine& line = command_line());
  // Once a frame.
  void frame();

  // When downloads are off this never comes: test `boot_done` first. Tells whether anything
  // changed.
  Signal<bool> boot_finished;
  Signal<int64_t, int64_t> progress;  // bytes received, bytes in all
  Signal<Text> notice;                // for the player
  Signal<int64_t> check_finished;     // bytes to fetch
  Signal<> reload_wanted;             // a manual check has changed what the screen shows

  // The last sync has found what only a newer version of the game can show. Whoever has told the
  // player takes it back.
  bool newer_game = false;

  void check_now();
  Phase phase() const { return phase_; }
  bool is_checking() const { return phase_ == Phase::CHECKING; }
  bool is_downloading() const { return phase_ == Phase::DOWNLOADING; }
  bool boot_done() const { return boot_done_; }
  int64_t pending_bytes() const { return pending_bytes_; }

  // Past updates, newest first: {time, sha, size, note}.
  static Views<PackUpdate> history();
  // Short name of all modules in use together.
  static std::string current_pack_sha();
  // The host this build is made for, whatever the command line says.
  static std::string dev_host();

 private:
  struct Listed {
    std::string key, hash, sha256;
    int64_t size;
  };
  struct Plan;

  Task<void> boot();
  Task<void> check();
  // Number of changes, or a text for the player.
  Task<Result<int64_t>> sync();
  Plan compare(const View<>& modules);
  Task<bool> fetch(Listed module);
  Failure unpack(const Listed& module, const std::string& archive) const;
  Task<std::string> request(std::string url, double timeout, int64_t most_bytes);
  void write_history(int64_t size, const std::vector<std::string>& changes) const;

  std::string host_;  // empty: downloads are off
  HttpClient http_;
  std::shared_ptr<HttpTransfer> transfer_;
  Phase phase_ = Phase::IDLE;
  bool boot_done_ = false;
  bool host_is_silent_ = false;
  int64_t pending_bytes_ = 0, received_ = 0, total_ = 0;
};

}  // namespace kelbrin
