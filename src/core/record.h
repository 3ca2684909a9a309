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
// Lists of records are Views and Edits, maps of them ViewMap and EditMap. What has no table, like a
// map whose ids are data, is a View<> or Dict, a Views<> or List. All are handles on the dictionary
// that is saved and sent (core/value.h), and read as it does: what is missing or of another kind is
// 0, false, "" or empty. Members that nobody declared stay as they are.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "core/name.h"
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

// What a member holds: records with a table of their own, or one of few texts.
struct Inside {
  constexpr Inside() = default;
  template <size_t COUNT>
  constexpr Inside(const Member (&table)[COUNT]) : members(table) {}
  template <size_t COUNT>
  constexpr Inside(const std::string_view (&table)[COUNT]) : names(table) {}

  std::span<const Member> members;
  const std::string_view* names = nullptr;
};

struct Member {
  std::string_view name;
  Record::Kind kind;
  Inside inside = {};              // {"side", RECORD, BattleSide::MEMBERS}, also of lists and maps;
                                   // {"phase", TEXT, MARCH_PHASES} is set by a Name of that table
  std::string_view stored = name;  // in saves and messages, where that is another text
};

// ── Names ───────────────────────────────────────────────────────────────────────────────────────

void this_record_has_no_such_member();  // only the compiler ever says so

inline constexpr int ANY_KIND = -1;
struct AnyText {};  // stands for T where a text is written: no member that takes only some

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
    if constexpr (std::is_same_v<T, AnyText>) {
      if (member.inside.names) return false;
    } else if constexpr (requires { T::NAMES; }) {
      if (member.inside.names && member.inside.names != T::NAMES) return false;
    } else if constexpr (!std::is_void_v<T>) {
      if (member.inside.members.data() != T::MEMBERS) return false;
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

// The kind of member that holds such a value.
template <class V>
constexpr int KIND_OF = std::is_same_v<V, bool>                      ? Record::FLAG
                        : std::is_arithmetic_v<V>                    ? Record::NUMBER
                        : std::is_convertible_v<V, std::string_view> ? Record::TEXT
                        : std::derived_from<V, Views<>>              ? Record::LIST
                                                                     : ANY_KIND;

// The name of a member of R that may hold such a value.
template <class R, class V>
struct NameForValue {
  static constexpr int KIND = KIND_OF<V>;
  using type = MemberName<R, KIND, std::conditional_t<KIND == Record::TEXT, AnyText, void>>;
};
template <class R, const auto& TABLE>
struct NameForValue<R, Name<TABLE>> {
  using type = MemberName<R, Record::TEXT, Name<TABLE>>;
};
template <class R, template <class> class Handle, class T>
  requires(std::derived_from<Handle<T>, View<T>> && !std::is_same_v<T, Anything>)
struct NameForValue<R, Handle<T>> {
  using type = MemberName<R, Record::RECORD, T>;
};
template <class R, class V>
using NameFor = NameForValue<R, V>::type;

// ── Reading ─────────────────────────────────────────────────────────────────────────────────────

template <class R>
class ViewMap;

template <class R>
class View {
 public:
  struct Item {
    template <class V>
    Item(NameFor<R, std::remove_cvref_t<V>> name, V&& value)
        : name(name.text), value(std::forward<V>(value)) {}
    std::string_view name;
    Value value;
  };

  // Says what an undeclared record is.
  View(View<> record = {}) : dict_(std::move(record)) {}
  View(const Value& record) : dict_(record.dict()) {}
  // A new record, its members in this order.
  View(std::initializer_list<Item> items) : dict_(Dict::for_size(items.size())) {
    for (const Item& item : items) dict_.set(item.name, Value::as_given(item.value));
  }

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
  Views<> list(MemberName<R, Record::LIST> name) const { return dict_.list(name.text); }
  View<> dict(MemberName<R, Record::MAP> name) const { return dict_[name.text]; }
  template <class T>
  View<T> record(MemberName<R, Record::RECORD, T> name) const {
    return dict_[name.text];
  }
  template <class T>
  Views<T> records(MemberName<R, Record::LIST, T> name) const {
    return dict_[name.text];
  }
  template <class T>
  ViewMap<T> map(MemberName<R, Record::MAP, T> name) const {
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
  Dict deep_copy() const { return dict_.deep_copy(); }
  // The same record, not only an equal one?
  bool same(const View& other) const { return dict_.same(other.dict_); }
  bool operator==(const View& other) const { return dict_ == other.dict_; }
  bool operator==(const View<>& other) const { return dict_ == other; }

 protected:
  friend class Value;
  template <class>
  friend class View;
  Dict dict_;
};

template <class R>
Value::Value(const View<R>& record) noexcept : Value(std::as_const(record.dict_)) {}
template <class R>
Value::Value(View<R>&& record) noexcept : Value(static_cast<View<>&&>(record.dict_)) {}

// Walks over the values of a list or the entries of a map.
template <class At, class Item>
struct RecordIterator {
  using value_type = Item;
  using difference_type = std::ptrdiff_t;

  At* at;
  Item operator*() const {
    if constexpr (std::is_same_v<std::remove_const_t<At>, Value>) {
      return Item(*at);
    } else {
      return Item(at->key.view(), at->value);
    }
  }
  RecordIterator& operator++() {
    ++at;
    return *this;
  }
  RecordIterator operator++(int) { return {at++}; }
  bool operator==(const RecordIterator&) const = default;
};

// A list of records.
template <class R>
class Views {
 public:
  using Iterator = RecordIterator<const Value, View<R>>;

  Views(Views<> list = {}) : list_(std::move(list)) {}
  Views(const Value& list) : list_(list.list()) {}
  Views(const View<>& record) = delete;

  View<R> operator[](int64_t place) const { return list_[place]; }
  size_t size() const { return list_.size(); }
  bool empty() const { return list_.empty(); }
  Iterator begin() const { return {std::as_const(list_).begin()}; }
  Iterator end() const { return {std::as_const(list_).end()}; }

 protected:
  List list_;
};

// A map of records: for (auto [id, record] : …).
template <class R>
class ViewMap {
 public:
  struct Item {
    std::string_view id;
    View<R> record;
  };
  using Iterator = RecordIterator<const Dict::Entry, Item>;

  ViewMap(View<> map = {}) : map_(std::move(map)) {}
  ViewMap(const Value& map) : map_(map.dict()) {}

  // Empty when there is none.
  View<R> operator[](std::string_view id) const { return std::as_const(map_)[id]; }
  bool has(std::string_view id) const { return map_.has(id); }
  size_t size() const { return map_.size(); }
  bool empty() const { return map_.empty(); }
  std::vector<std::string> keys() const { return map_.keys(); }
  bool operator==(const ViewMap& other) const { return map_ == other.map_; }
  Iterator begin() const { return {std::as_const(map_).begin().entry}; }
  Iterator end() const { return {std::as_const(map_).end().entry}; }

 protected:
  Dict map_;
};

// ── Writing ─────────────────────────────────────────────────────────────────────────────────────

template <class R>
class Edits;
template <class R>
class EditMap;

template <class R>
class Edit : public View<R> {
 public:
  // Of what may be changed; a `const` one does not give that on.
  Edit(Dict record) noexcept : View<R>(std::move(record)) {}
  Edit(Edit& other) noexcept = default;
  Edit(Edit&& other) noexcept = default;
  Edit& operator=(Edit other) noexcept {
    this->dict_ = std::move(other.dict_);
    return *this;
  }
  ~Edit() = default;
  Edit(std::initializer_list<typename View<R>::Item> items) : View<R>(items) {}

  template <class V>
  void set(NameFor<R, std::remove_cvref_t<V>> name, V&& value) {
    this->dict_.set(name.text, Value(std::forward<V>(value)));
  }
  // Adds to the number stored there (0 when missing) and answers the new one.
  double add(MemberName<R, Record::NUMBER> name, double amount) {
    return this->dict_.add(name.text, amount);
  }
  bool remove(MemberName<R> name) { return this->dict_.remove(name.text); }
  // For what changes records of every kind.
  Dict handle() { return this->dict_; }
  // What lies inside, to be changed; made when missing.
  Dict own_dict(MemberName<R, Record::MAP> name) { return this->dict_.own_dict(name.text); }
  List own_list(MemberName<R, Record::LIST> name) { return this->dict_.own_list(name.text); }
  template <class T>
  Edit<T> own_record(MemberName<R, Record::RECORD, T> name) {
    return this->dict_.own_dict(name.text);
  }
  template <class T>
  Edits<T> own_records(MemberName<R, Record::LIST, T> name) {
    return Edits<T>(this->dict_.own_list(name.text));
  }
  template <class T>
  EditMap<T> own_map(MemberName<R, Record::MAP, T> name) {
    return EditMap<T>(this->dict_.own_dict(name.text));
  }

 private:
  friend class Edits<R>;
  friend class EditMap<R>;
  friend struct RecordIterator<Value, Edit>;
  // In a list or map that may be changed.
  explicit Edit(Value& record) : View<R>(static_cast<View<>&&>(record.own_dict())) {}
};

template <class R>
Value::Value(Edit<R>& record) noexcept : Value(record.handle()) {}
template <class R>
Value::Value(Edit<R>&& record) noexcept : Value(record.handle()) {}

template <class R>
class Edits : public Views<R> {
 public:
  using Iterator = RecordIterator<Value, Edit<R>>;

  explicit Edits(List list) : Views<R>(std::move(list)) {}
  Edits(Edits& other) noexcept = default;
  Edits(Edits&& other) noexcept = default;
  Edits& operator=(Edits other) noexcept {
    this->list_ = std::move(other.list_);
    return *this;
  }
  ~Edits() = default;

  // The place must exist.
  Edit<R> operator[](size_t place) { return Edit<R>(this->list_.at(place)); }
  // One that its caller may write to stays one record for both.
  void add(Edit<R>& record) { this->list_.add(record); }
  void add(View<R> record) { this->list_.add(std::move(record)); }
  void insert(size_t place, Edit<R>& record) { this->list_.insert(place, record); }
  void insert(size_t place, View<R> record) { this->list_.insert(place, std::move(record)); }
  void remove(size_t place) { this->list_.remove(place); }
  void clear() { this->list_.clear(); }
  Iterator begin() { return {this->list_.begin()}; }
  Iterator end() { return {this->list_.end()}; }
};

// Do not add or remove records while walking: walk `keys()` for that.
template <class R>
class EditMap : public ViewMap<R> {
 public:
  struct Item {
    Item(std::string_view id, Value& record) : id(id), record(record) {}
    std::string_view id;
    Edit<R> record;
  };
  using Iterator = RecordIterator<Dict::Entry, Item>;

  explicit EditMap(Dict map) : ViewMap<R>(std::move(map)) {}
  EditMap(EditMap& other) noexcept = default;
  EditMap(EditMap&& other) noexcept = default;
  EditMap& operator=(EditMap other) noexcept {
    this->map_ = std::move(other.map_);
    return *this;
  }
  ~EditMap() = default;

  // Made when missing.
  Edit<R> own(std::string_view id) { return this->map_.own_dict(id); }
  void set(std::string_view id, Edit<R>& record) { this->map_.set(id, record); }
  void set(std::string_view id, View<R> record) { this->map_.set(id, std::move(record)); }
  bool remove(std::string_view id) { return this->map_.remove(id); }
  void clear() { this->map_.clear(); }
  Iterator begin() { return {this->map_.begin().entry}; }
  Iterator end() { return {this->map_.end().entry}; }
};

}  // namespace kelbrin
