// The server's storage file.
#include "server/storage.h"

#include <chrono>
#include <utility>

#include <sqlite3.h>
#include <sys/stat.h>

#include "core/clock.h"
#include "core/log.h"

namespace kelbrin {

Storage::~Storage() {
  (void)finish_save();
  sqlite3_finalize(put_);
  sqlite3_finalize(remove_);
  sqlite3_close(database_);
}

Failure Storage::run(const char* sql) {
  if (sqlite3_exec(database_, sql, nullptr, nullptr, nullptr) == SQLITE_OK) return {};
  return sqlite3_errmsg(database_);
}

// What is wrong with the file's pages, also with those that are read later or only written.
Failure Storage::damage() {
  std::string found;
  const auto take = [](void* found, int, char** values, char**) {
    const std::string_view line = values[0] ? values[0] : "";
    if (line != "ok")
      *static_cast<std::string*>(found) = "the file is damaged: " + std::string(line);
    return 0;
  };
  if (sqlite3_exec(database_, "PRAGMA quick_check(1)", take, &found, nullptr) != SQLITE_OK)
    return sqlite3_errmsg(database_);
  return found;
}

Failure Storage::open(const std::string& path) {
  // The file holds password hashes and private chats.
  const mode_t mask = umask(0077);
  const int result = sqlite3_open(path.c_str(), &database_);
  Failure failure;
  if (result != SQLITE_OK) failure = sqlite3_errmsg(database_);
  // A killed server loses nothing that was saved; a power cut may cost the last savings, never
  // their order. A second server on the same file would undo the first one's savings.
  for (const char* sql : {"PRAGMA locking_mode = EXCLUSIVE", "PRAGMA journal_mode = WAL",
                          "PRAGMA synchronous = NORMAL", "PRAGMA wal_autocheckpoint = 0",
                          "CREATE TABLE IF NOT EXISTS records (kind TEXT NOT NULL, id TEXT NOT "
                          "NULL, text TEXT NOT NULL, "
                          "PRIMARY KEY (kind, id)) WITHOUT ROWID"}) {
    if (!failure) failure = run(sql);
  }
  umask(mask);
  if (sqlite3_errcode(database_) == SQLITE_BUSY)
    return "A server with this file is running already";
  if (!failure) failure = damage();
  if (failure) return failure;
  const bool prepared =
      sqlite3_prepare_v2(database_, "INSERT OR REPLACE INTO records VALUES (?, ?, ?)", -1, &put_,
                         nullptr) == SQLITE_OK &&
      sqlite3_prepare_v2(database_, "DELETE FROM records WHERE kind = ? AND id = ?", -1, &remove_,
                         nullptr) == SQLITE_OK;
  if (prepared) return {};
  return sqlite3_errmsg(database_);
}

Failure Storage::load(std::string_view kind,
                      const std::function<Failure(const std::string&, std::string_view)>& take) {
  sqlite3_stmt* statement = nullptr;
  if (sqlite3_prepare_v2(database_, "SELECT id, text FROM records WHERE kind = ? ORDER BY id", -1,
                         &statement, nullptr) != SQLITE_OK) {
    return sqlite3_errmsg(database_);
  }
  sqlite3_bind_text(statement, 1, kind.data(), static_cast<int>(kind.size()), SQLITE_TRANSIENT);
  std::string place = std::string(kind) + " records";
  Failure fault;
  int result = SQLITE_ROW;
  while (!fault && (result = sqlite3_step(statement)) == SQLITE_ROW) {
    const auto column = [&](int index) {
      return std::string_view(reinterpret_cast<const char*>(sqlite3_column_text(statement, index)),
                              static_cast<size_t>(sqlite3_column_bytes(statement, index)));
    };
    const std::string id(column(0));
    fault = take(id, column(1));
    place = (fault ? "record " : "record after ") + std::string(kind) + " " + id;
  }
  if (!fault && result != SQLITE_DONE) fault = sqlite3_errmsg(database_);
  sqlite3_finalize(statement);
  return fault.about(place);
}

void Storage::begin_save(std::vector<Record> records) {
  saving_ = std::async(std::launch::async, [this, records = std::move(records)]() mutable {
    Failure failure = write(records);
    return Saved{std::move(failure), std::move(records)};
  });
}

bool Storage::busy() const {
  return saving_.valid() || (merging_.valid() && merging_.wait_for(std::chrono::seconds(0)) !=
                                                     std::future_status::ready);
}

std::optional<Storage::Saved> Storage::saved() {
  if (!saving_.valid() || saving_.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
    return std::nullopt;
  Saved saved = saving_.get();
  merge_if_due();
  return saved;
}

Storage::Saved Storage::finish_save() {
  if (merging_.valid()) merging_.get();
  return saving_.valid() ? saving_.get() : Saved();
}

Failure Storage::save(std::vector<Record> records) {
  begin_save(std::move(records));
  Failure failure = finish_save().failure;
  merge_if_due();
  (void)finish_save();
  return failure;
}

Failure Storage::write(const std::vector<Record>& records) {
  if (records.empty()) return {};
  if (Failure failure = run("BEGIN IMMEDIATE")) return failure;
  const auto take_back = [this](const Failure& why) {
    if (sqlite3_get_autocommit(database_)) return why;  // this failure has ended the transaction
    const Failure again = run("ROLLBACK");
    return again ? again.about(why.reason()) : why;
  };
  for (const Record& record : records) {
    sqlite3_stmt* statement = record.text.empty() ? remove_ : put_;
    const auto bind = [&](int index, std::string_view text) {
      sqlite3_bind_text(statement, index, text.data(), static_cast<int>(text.size()),
                        SQLITE_STATIC);
    };
    bind(1, record.kind);
    bind(2, record.id);
    if (!record.text.empty()) bind(3, record.text);
    const int result = sqlite3_step(statement);
    const Failure failure = result == SQLITE_DONE ? Failure() : sqlite3_errmsg(database_);
    sqlite3_reset(statement);
    if (failure) return take_back(failure);
  }
  if (const Failure failure = run("COMMIT")) return take_back(failure);
  return {};
}

// What was saved lies in a log beside the file. Now and then it moves into the file itself, so that
// a copy of the file alone is a whole one, and the log begins anew. That waits for the disk.
void Storage::merge_if_due() {
  if (clock().steady() < next_merge_) return;
  next_merge_ = clock().steady() + MERGE_SECONDS;
  merging_ = std::async(std::launch::async, [this] {
    sqlite3_wal_checkpoint_v2(database_, nullptr, SQLITE_CHECKPOINT_TRUNCATE, nullptr, nullptr);
  });
}

}  // namespace kelbrin
