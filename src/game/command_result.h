// The answer of every player command: a record that also travels from the server as it stands.
//   {ok: true, …the command's own fields}
//   {ok: false, error, error_key, error_args, code, lack, …}
#pragma once

#include <string>
#include <string_view>

#include "core/message_id.h"
#include "core/value.h"

namespace kelbrin {

class CommandResult {
 public:
  // A refusal without a text: nothing is shown offline, a general rejection online.
  CommandResult() : record_{{"ok", false}} {}
  // A record as it came from the server.
  explicit CommandResult(View<> record) : record_(std::move(record)) {}

  static CommandResult done() { return CommandResult({{"ok", true}}); }
  // The fields follow the flag; an "ok" among them is ignored.
  static CommandResult done(const View<>& fields) { return joined({{"ok", true}}, fields); }
  // I18n::err makes refusals whose text has arguments.
  static CommandResult refused(MessageId error, const View<>& fields = {}) {
    return joined({{"ok", false}, {"error", error.id()}}, fields);
  }

  bool ok() const { return record_.flag("ok"); }
  explicit operator bool() const { return ok(); }
  std::string error() const { return record_.text("error"); }
  std::string_view code() const { return record_.view("code"); }
  const Value& operator[](std::string_view field) const { return record_[field]; }
  const View<>& record() const { return record_; }

  // Adds fields that the record does not have yet.
  CommandResult with(const View<>& fields) const {
    return fields.empty() ? *this : joined(record_.copy(), fields);
  }

 private:
  static CommandResult joined(Dict record, const View<>& fields) {
    for (auto [key, value] : fields) {
      if (!record.has(key)) record.set(key, value);
    }
    return CommandResult(std::move(record));
  }

  View<> record_;
};

}  // namespace kelbrin
