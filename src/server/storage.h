// Everything the server remembers: one SQLite file with a table of records. What changed together
// goes in together, so that after a crash nothing is in two places or in none.
#pragma once

#include <functional>
#include <future>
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
  // One transaction: all records or none.
  Failure save(const std::vector<Record>& records);

 private:
  Failure run(const char* sql);
  Failure damage();
  void merge();
  sqlite3* database_ = nullptr;
  sqlite3_stmt* put_ = nullptr;
  sqlite3_stmt* remove_ = nullptr;
  std::future<void> merging_;
  double next_merge_ = 0;
};

}  // namespace kelbrin
