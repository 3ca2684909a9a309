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
  explicit CommandResult(Dict record) : record_(std::move(record)) {}

  static CommandResult done() { return CommandResult(Dict{{"ok", true}}); }
  // The fields follow the flag; an "ok" among them is ignored.
  static CommandResult done(const Dict& fields) { return done().with(fields); }
  // I18n::err makes refusals whose text has arguments.
  static CommandResult refused(MessageId error, const Dict& fields = {}) {
    return CommandResult(Dict{{"ok", false}, {"error", error.id()}}).with(fields);
  }

  bool ok() const { return record_.flag("ok"); }
  explicit operator bool() const { return ok(); }
  std::string error() const { return record_.text("error"); }
  std::string_view code() const { return record_.view("code"); }
  const Value& operator[](std::string_view field) const { return record_[field]; }
  const Dict& record() const { return record_; }

  // Adds fields that the record does not have yet.
  CommandResult with(const Dict& fields) && {
    for (auto [key, value] : fields) {
      if (!record_.has(key)) record_.set(key, value);
    }
    return std::move(*this);
  }

 private:
  Dict record_;
};

}  // namespace kelbrin
