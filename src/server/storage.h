// Everything the server remembers: one SQLite file with a table of records. What changed together
// goes in together, so that after a crash nothing is in two places or in none. Disks may be slow:
// saving happens beside the game, which never waits for it.
#pragma once

#include <functional>
#include <future>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/failure.h"

struct sqlite3;
struct sqlite3_stmt;

namespace kelbrin {

class Storage {
 public:
  static constexpr double MERGE_SECONDS = 30;  // what a copy of the file alone may lack

  struct Record {
    std::string_view kind;
    std::string id;
    std::string text;  // empty: the record is removed
  };
  struct Saved {
    Failure failure;
    std::vector<Record> records;  // all of them are in the file now, or none
  };

  Storage() = default;
  Storage(const Storage&) = delete;
  Storage& operator=(const Storage&) = delete;
  ~Storage();

  // Opens or makes the file and looks it over; ":memory:" keeps nothing.
  Failure open(const std::string& path);
  // All records of one kind, by id. `take` answers what is wrong with a record; the first fault
  // ends the reading and is answered with the record's name.
  Failure load(std::string_view kind,
               const std::function<Failure(const std::string& id, std::string_view text)>& take);

  // One transaction, while the caller goes on; `saved` then answers how it ended, once. Only one at
  // a time, and never while the storage is busy.
  void begin_save(std::vector<Record> records);
  bool busy() const;
  std::optional<Saved> saved();
  // The same, waiting for the end.
  Saved finish_save();
  Failure save(std::vector<Record> records);

 private:
  Failure run(const char* sql);
  Failure damage();
  Failure write(const std::vector<Record>& records);
  void merge_if_due();
  sqlite3* database_ = nullptr;
  sqlite3_stmt* put_ = nullptr;
  sqlite3_stmt* remove_ = nullptr;
  // The database belongs to these while they run.
  std::future<Saved> saving_;
  std::future<void> merging_;
  double next_merge_ = 0;
};

}  // namespace kelbrin
