// Records whose members are declared once, in a table. Every literal that names a member is looked
// up in that table when compiling, so a slip or a forgotten renaming is an error and not an empty
// field.
//
//   struct BuildJob : Record {                    // what a builder works on
//     static constexpr Member MEMBERS[] = {
//         {"slot", TEXT},
//         {"end", NUMBER},                        // game time
//     };
//   };
//   View<BuildJob> job = …;   job.num("end")               reads; "emd" does not compile
//   Edit<BuildJob> job = …;   job.set("end", now + 5);     writes, too
//
// Both are handles on the dictionary that is saved and sent, and read as it does: what is missing
// or of another kind is 0, false, "" or empty. Members that nobody declared stay as they are.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "core/value.h"

namespace kelbrin {

// ── Tables ──────────────────────────────────────────────────────────────────────────────────────

struct Member;
struct Record {
  enum Kind : uint8_t {
    FLAG,
    NUMBER,
    TEXT,
    LIST,    // of values, or of records when its row names their table
    MAP,     // its ids are data: troop → count
    RECORD,  // its row names the table
    ANY,     // differs from record to record
  };
  static constexpr const Member* MEMBERS = nullptr;
};

struct Member {
  std::string_view name;
  Record::Kind kind;
  std::span<const Member> inside =
      {};                          // {"side", RECORD, BattleSide::MEMBERS}, also of lists and maps
  std::string_view stored = name;  // in saves and messages, where that is another text
};

// The record of a map, or one without a table: its members are named by any text.
struct Anything {};

// ── Names ───────────────────────────────────────────────────────────────────────────────────────

void this_record_has_no_such_member();  // only the compiler ever says so

inline constexpr int ANY_KIND = -1;

// The name of a member of R; where given, of one kind, and with records of T inside.
template <class R, int KIND = ANY_KIND, class T = void>
class MemberName {
 public:
  consteval MemberName(const char* literal) {
    for (const Member& member : R::MEMBERS) {
      if (member.name == literal && fits(member)) text = member.stored;
    }
    if (text.empty()) this_record_has_no_such_member();
  }

  std::string_view text;

 private:
  static consteval bool fits(const Member& member) {
    if constexpr (!std::is_void_v<T>) {
      if (member.inside.data() != T::MEMBERS) return false;
    }
    return KIND == ANY_KIND || member.kind == KIND || member.kind == Record::ANY;
  }
};

template <int KIND, class T>
class MemberName<Anything, KIND, T> {
 public:
  constexpr MemberName(const std::convertible_to<std::string_view> auto& id) : text(id) {}

  std::string_view text;
};

// ── Reading ─────────────────────────────────────────────────────────────────────────────────────

template <class R>
class Views;

template <class R = Anything>
class View {
 public:
  View(const Dict& record = {}) : dict_(record) {}
  View(const Value& record) : dict_(record.dict()) {}
  // Says what an undeclared record is.
  View(const View<Anything>& record)
    requires(!std::is_same_v<R, Anything>)
      : dict_(static_cast<const Dict&>(record)) {}

  double num(MemberName<R, Record::NUMBER> name, double otherwise = 0) const {
    return dict_.num(name.text, otherwise);
  }
  int64_t whole(MemberName<R, Record::NUMBER> name, int64_t otherwise = 0) const {
    return dict_.whole(name.text, otherwise);
  }
  bool flag(MemberName<R, Record::FLAG> name, bool otherwise = false) const {
    return dict_.flag(name.text, otherwise);
  }
  std::string text(MemberName<R, Record::TEXT> name, std::string_view otherwise = {}) const {
    return dict_.text(name.text, otherwise);
  }
  // Points into the record: valid until a member is added or replaced.
  std::string_view view(MemberName<R, Record::TEXT> name) const { return dict_.view(name.text); }
  const List list(MemberName<R, Record::LIST> name) const { return dict_.list(name.text); }
  View<> dict(MemberName<R, Record::MAP> name) const { return dict_[name.text]; }
  template <class T>
  View<T> record(MemberName<R, Record::RECORD, T> name) const {
    return dict_[name.text];
  }
  template <class T>
  Views<T> records(MemberName<R, Record::LIST, T> name) const {
    return dict_[name.text];
  }
  // For passing a member on as it is.
  const Value& operator[](MemberName<R> name) const { return dict_[name.text]; }

  bool has(MemberName<R> name) const { return dict_.has(name.text); }
  size_t size() const { return dict_.size(); }
  bool empty() const { return dict_.empty(); }
  std::vector<std::string> keys() const { return dict_.keys(); }
  auto begin() const { return dict_.begin(); }
  auto end() const { return dict_.end(); }
  Dict copy() const { return dict_.copy(); }
  bool operator==(const View& other) const { return dict_ == other.dict_; }
  bool operator==(const Dict& other) const { return dict_ == other; }

  operator Value() const { return dict_; }
  // For what takes records of every kind. Nothing can be written through it.
  operator const Dict&() const { return dict_; }
  operator Dict() const = delete;

 protected:
  Dict dict_;
};

// A list of records.
template <class R>
class Views {
 public:
  struct Iterator {
    const Value* at;
    View<R> operator*() const { return *at; }
    Iterator& operator++() {
      ++at;
      return *this;
    }
    bool operator==(const Iterator&) const = default;
  };

  Views(const List& list = {}) : list_(list) {}
  Views(const Value& list) : list_(list.list()) {}

  View<R> operator[](int64_t place) const { return list_[place]; }
  size_t size() const { return list_.size(); }
  bool empty() const { return list_.empty(); }
  Iterator begin() const { return {std::as_const(list_).begin()}; }
  Iterator end() const { return {std::as_const(list_).end()}; }

 private:
  List list_;
};

// ── Writing ─────────────────────────────────────────────────────────────────────────────────────

// The kind of member that holds such a value.
template <class V>
constexpr int KIND_OF = std::is_same_v<V, bool>                      ? Record::FLAG
                        : std::is_arithmetic_v<V>                    ? Record::NUMBER
                        : std::is_convertible_v<V, std::string_view> ? Record::TEXT
                        : std::is_same_v<V, List>                    ? Record::LIST
                                                                     : ANY_KIND;

template <class R = Anything>
class Edit : public View<R> {
 public:
  struct Item {
    template <class V>
    Item(std::type_identity_t<MemberName<R, KIND_OF<V>>> name, const V& value)
        : name(name.text), value(value) {}
    std::string_view name;
    Value value;
  };

  // Of a list that may be changed: for (Edit<March> march : core.list("marches")) …
  Edit(Value& record) : View<R>(record) {}
  explicit Edit(const Dict& record) : View<R>(record) {}
  // A new record, its members in this order.
  Edit(std::initializer_list<Item> items) {
    for (const Item& item : items) this->dict_.set(item.name, item.value);
  }

  template <class V>
  void set(std::type_identity_t<MemberName<R, KIND_OF<V>>> name, const V& value) {
    this->dict_.set(name.text, value);
  }
  // Adds to the number stored there (0 when missing) and answers the new one.
  double add(MemberName<R, Record::NUMBER> name, double amount) {
    return this->dict_.add(name.text, amount);
  }
  void remove(MemberName<R> name) { this->dict_.remove(name.text); }
  // What lies inside, to be changed; made when missing.
  Dict own_dict(MemberName<R, Record::MAP> name) { return this->dict_.own_dict(name.text); }
  List own_list(MemberName<R, Record::LIST> name) { return this->dict_.own_list(name.text); }
  template <class T>
  Edit<T> own_record(MemberName<R, Record::RECORD, T> name) {
    return Edit<T>(this->dict_.own_dict(name.text));
  }
};

}  // namespace kelbrin
