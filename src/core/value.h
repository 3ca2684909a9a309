// The dynamic value in which records travel and are stored: nothing, flag, 64-bit whole number,
// 64-bit real, text, list or dictionary.
//
// Lists and dictionaries are shared by reference: copying a handle copies no members, and whoever
// writes through one is seen through all others. There are handles that only read, Views<> and
// View<>, and handles that write, too, List and Dict. What is asked for by `list` and `dict` reads;
// who wants to write makes a new one, or asks the container around it by `own_list` and `own_dict`.
//
// Who may only read cannot come to write in any way. What is stored in a second place through a
// reading handle, or as a copied Value, is only lent to that place: `own_…` there copies it first.
// A writing handle puts the same one into both.
// So `copy`, which copies one level and lends what lies deeper, can be written to at all levels.
// But until then it shows what the lender goes on writing there; `deep_copy` stays as it is.
//
//   const View<> slots = state.dict("slots");   slots.num("hq")          reads
//   Dict slots = state.own_dict("slots");       slots.set("hq", 5);      writes what is stored
//   Dict mine = state.dict("slots").copy();     mine.set("hq", 5);       writes what is new
//
// Dictionaries keep the order of insertion. Reading never fails: a value of another kind gives the
// caller's default. Reference counts are not atomic: a tree belongs to one thread at a time.
#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace kelbrin {

class Dict;
class List;

// Reads a record, or a list of them; core/record.h has those whose members are declared.
struct Anything {};  // one whose members no table declares: any text may name them
template <class R = Anything>
class View;
template <class R = Anything>
class Views;
template <class R>
class ViewMap;
template <class R>
class Edit;
template <>
class View<Anything>;
template <>
class Views<Anything>;

namespace detail {
struct TextBlock;
struct ListBlock;
struct DictBlock;
}  // namespace detail

class Value {
 public:
  enum class Kind : uint8_t { NOTHING, FLAG, WHOLE, REAL, TEXT, LIST, DICT };

  Value() noexcept { clear_bytes(); }
  Value(std::nullptr_t) noexcept : Value() {}
  Value(const char* text) : Value(std::string_view(text)) {}
  Value(const std::string& text) : Value(std::string_view(text)) {}
  Value(std::string_view text);
  Value(const Views<>& list) noexcept;
  Value(const View<>& dict) noexcept;
  Value(Views<>&& list) noexcept;
  Value(View<>&& dict) noexcept;
  Value(List& list) noexcept;
  Value(Dict& dict) noexcept;
  Value(List&& list) noexcept;
  Value(Dict&& dict) noexcept;
  template <class R>
  Value(const View<R>& record) noexcept;
  template <class R>
  Value(View<R>&& record) noexcept;
  template <class R>
  Value(Edit<R>& record) noexcept;
  template <class R>
  Value(Edit<R>&& record) noexcept;
  template <class T>
    requires std::is_arithmetic_v<T>
  Value(T number) noexcept {
    clear_bytes();
    if constexpr (std::is_same_v<T, bool>) {
      slot_.flag = number;
      kind_ = Kind::FLAG;
    } else if constexpr (std::is_floating_point_v<T>) {
      slot_.real = number;
      kind_ = Kind::REAL;
    } else {
      slot_.whole = static_cast<int64_t>(number);
      kind_ = Kind::WHOLE;
    }
  }

  Value(const Value& other) noexcept {
    std::memcpy(static_cast<void*>(this), &other, sizeof(Value));
    if (kind_ >= Kind::TEXT) share();
  }
  Value(Value&& other) noexcept {
    std::memcpy(static_cast<void*>(this), &other, sizeof(Value));
    other.clear_bytes();
  }
  Value& operator=(const Value& other) noexcept {
    Value copy(other);
    swap(copy);
    return *this;
  }
  Value& operator=(Value&& other) noexcept {
    Value taken(std::move(other));
    swap(taken);
    return *this;
  }
  ~Value() {
    if (kind_ >= Kind::TEXT) release();
  }
  void swap(Value& other) noexcept {
    char bytes[sizeof(Value)];
    std::memcpy(bytes, this, sizeof(Value));
    std::memcpy(static_cast<void*>(this), &other, sizeof(Value));
    std::memcpy(static_cast<void*>(&other), bytes, sizeof(Value));
  }

  Kind kind() const { return kind_; }
  bool is_nothing() const { return kind_ == Kind::NOTHING; }
  bool is_number() const { return kind_ == Kind::WHOLE || kind_ == Kind::REAL; }
  bool is_text() const { return kind_ == Kind::TEXT; }
  bool is_list() const { return kind_ == Kind::LIST; }
  bool is_dict() const { return kind_ == Kind::DICT; }

  // Numbers only; flags and texts are no numbers.
  double num(double otherwise = 0) const {
    if (kind_ == Kind::REAL) return slot_.real;
    return kind_ == Kind::WHOLE ? static_cast<double>(slot_.whole) : otherwise;
  }
  // The same for numbers that files and peers send: infinities count as no numbers.
  double finite(double otherwise = 0) const {
    const double number = num(otherwise);
    return std::isfinite(number) ? number : otherwise;
  }
  // Whole part of a number, toward zero, stopping at the limits; not-a-number and infinities give
  // the default.
  int64_t whole(int64_t otherwise = 0) const;
  bool flag(bool otherwise = false) const { return kind_ == Kind::FLAG ? slot_.flag : otherwise; }
  std::string text(std::string_view otherwise = {}) const {
    return std::string(kind_ == Kind::TEXT ? view() : otherwise);
  }
  // The text without a copy, valid while this value stays as it is; empty for other kinds.
  std::string_view view() const;
  // The live container to read from, or a new empty one when the value is of another kind.
  Views<> list() const;
  View<> dict() const;
  // The container to be written: itself when nobody else holds it, else a new one like it.
  Dict taken_dict() &&;

  // Numbers are compared as numbers (5 equals 5.0), containers member by member.
  bool operator==(const Value& other) const;
  Value deep_copy() const;

  // Follows names and list positions through containers ("jet.near", "levels.2.dps"); a missing
  // step gives nothing.
  const Value& at_path(std::string_view path) const;
  // The same to be written; null where a step is missing.
  Value* own_at_path(std::string_view path);

 private:
  template <class>
  friend class View;
  template <class>
  friend class Views;
  template <class>
  friend class Edit;
  friend class List;
  friend class Dict;
  friend struct detail::ListBlock;
  friend struct detail::DictBlock;
  friend class JsonReader;

  // Texts of up to 14 bytes live inside the value, zero-padded, so that equal ones have equal
  // bytes.
  static constexpr size_t SMALL = 14;
  static constexpr uint8_t LONG_TEXT = 0xff;
  static constexpr uint8_t LENT = 1;  // in place of the length of texts

  union Slot {
    bool flag;
    int64_t whole;
    double real;
    detail::TextBlock* text;
    detail::ListBlock* list;
    detail::DictBlock* dict;
  };

  void clear_bytes() noexcept { std::memset(static_cast<void*>(this), 0, sizeof(Value)); }
  // One more holds the block; a container is lent to him.
  void share() noexcept;
  void release() noexcept;
  // The same, but lent only if the other one is.
  static Value as_given(const Value& other) noexcept {
    Value value(other);
    value.length_ = other.length_;
    return value;
  }
  // What is only lent to this place becomes its own copy.
  void end_loan();
  // One step of a path; null when it is missing.
  Value* inside(std::string_view step) const;
  // To be written; replaced by a new one when the value is of another kind.
  List own_list();
  Dict own_dict();

  Slot slot_;
  char tail_[6];
  uint8_t length_;
  Kind kind_;
};
static_assert(sizeof(Value) == 16);

// ── Lists ───────────────────────────────────────────────────────────────────────────────────────

template <>
class Views<Anything> {
 public:
  Views();
  Views(std::initializer_list<Value> values);
  Views(const Views& other) noexcept;
  // What was moved from can only be assigned to or destroyed.
  Views(Views&& other) noexcept : block_(std::exchange(other.block_, nullptr)) {}
  Views& operator=(Views other) noexcept;
  ~Views() {
    if (block_) release();
  }

  size_t size() const;
  bool empty() const { return size() == 0; }
  // Negative positions count from the end; outside the list there is nothing.
  const Value& operator[](int64_t index) const;
  bool contains(const Value& value) const;
  // Position of the first equal value, or -1.
  int64_t find(const Value& value) const;
  const Value* begin() const;
  const Value* end() const;

  List copy() const;
  List deep_copy() const;
  friend bool operator==(const Views& a, const Views& b) { return a.equals(b); }
  bool same(const Views& other) const { return block_ == other.block_; }

 protected:
  friend class Value;
  explicit Views(detail::ListBlock* block) noexcept : block_(block) {}
  void release() noexcept;
  bool equals(const Views& other) const;
  detail::ListBlock* block_;
};

class List : public Views<> {
 public:
  List() = default;
  List(std::initializer_list<Value> values) : Views(values) {}
  // Only who may write hands this on.
  List(List& other) noexcept = default;
  List(List&& other) noexcept = default;
  List& operator=(List other) noexcept;
  ~List() = default;

  // The position must exist.
  Value& at(size_t index);
  // The live dictionary there; a value of another kind is replaced by a new empty one.
  Dict own_dict(size_t index);
  void add(Value value);
  void insert(size_t index, Value value);
  void remove(size_t index);
  void clear();
  void resize(size_t size);

  using Views::begin;
  using Views::end;
  Value* begin();
  Value* end();

 private:
  friend class Value;
  friend class JsonReader;
  template <class>
  friend class Views;
  List(const List& other) noexcept = default;
  explicit List(Views<>&& list) noexcept : Views(std::move(list)) {}
  explicit List(detail::ListBlock* block) noexcept : Views(block) {}
};

// ── Dictionaries ────────────────────────────────────────────────────────────────────────────────

template <>
class View<Anything> {
 public:
  struct Entry {
    Value key;
    Value value;
  };
  struct Item {
    std::string_view key;
    Value& value;
  };
  struct ConstItem {
    std::string_view key;
    const Value& value;
  };
  template <class E, class I>
  struct Iterator {
    E* entry;
    I operator*() const { return {entry->key.view(), entry->value}; }
    Iterator& operator++() {
      ++entry;
      return *this;
    }
    bool operator==(const Iterator&) const = default;
  };

  View();
  View(std::initializer_list<std::pair<std::string_view, Value>> items);
  View(const Value& dict) : View(dict.dict()) {}
  // Forgets what the record was declared to hold.
  template <class R>
  View(const View<R>& record) noexcept : View(record.dict_) {}
  View(const View& other) noexcept;
  // What was moved from can only be assigned to or destroyed.
  View(View&& other) noexcept : block_(std::exchange(other.block_, nullptr)) {}
  View& operator=(View other) noexcept;
  ~View() {
    if (block_) release();
  }

  size_t size() const;
  bool empty() const { return size() == 0; }
  bool has(std::string_view key) const { return find(key) != nullptr; }
  const Value* find(std::string_view key) const;
  // The value, or nothing.
  const Value& operator[](std::string_view key) const;

  double num(std::string_view key, double otherwise = 0) const {
    const Value* value = find(key);
    return value ? value->num(otherwise) : otherwise;
  }
  int64_t whole(std::string_view key, int64_t otherwise = 0) const {
    const Value* value = find(key);
    return value ? value->whole(otherwise) : otherwise;
  }
  bool flag(std::string_view key, bool otherwise = false) const {
    const Value* value = find(key);
    return value ? value->flag(otherwise) : otherwise;
  }
  std::string text(std::string_view key, std::string_view otherwise = {}) const {
    const Value* value = find(key);
    return value ? value->text(otherwise) : std::string(otherwise);
  }
  // Points into the record: valid until a member is added or replaced.
  std::string_view view(std::string_view key) const {
    const Value* value = find(key);
    return value ? value->view() : std::string_view();
  }
  // The live inner container to read from, or a new empty one that is NOT stored.
  Views<> list(std::string_view key) const { return (*this)[key].list(); }
  View dict(std::string_view key) const { return (*this)[key].dict(); }

  Iterator<const Entry, ConstItem> begin() const;
  Iterator<const Entry, ConstItem> end() const;
  std::vector<std::string> keys() const;
  // The entry at a position in the order of insertion; the position must exist.
  ConstItem item(size_t index) const;

  Dict copy() const;
  Dict deep_copy() const;
  friend bool operator==(const View& a, const View& b) { return a.equals(b); }
  friend bool operator==(const View& a, const Value& b) {
    return b.is_dict() && a.equals(b.dict());
  }
  bool same(const View& other) const { return block_ == other.block_; }

 protected:
  friend class Value;
  explicit View(detail::DictBlock* block) noexcept : block_(block) {}
  void release() noexcept;
  bool equals(const View& other) const;
  detail::DictBlock* block_;
};

class Dict : public View<> {
 public:
  Dict() = default;
  Dict(std::initializer_list<std::pair<std::string_view, Value>> items) : View(items) {}
  // An empty one, with room for so many members.
  static Dict for_size(size_t members);
  // Only who may write hands this on.
  Dict(Dict& other) noexcept = default;
  Dict(Dict&& other) noexcept = default;
  Dict& operator=(Dict other) noexcept;
  ~Dict() = default;

  using View::find;
  Value* find(std::string_view key);
  // The place of the value, made when missing. Valid until another key is added or removed.
  Value& slot(std::string_view key);
  // Overwriting keeps the key's place in the order.
  void set(std::string_view key, Value value);
  bool remove(std::string_view key);
  void clear();
  // The live inner container; a missing one or one of another kind is replaced by a new empty one.
  List own_list(std::string_view key);
  Dict own_dict(std::string_view key);
  // Adds to the number stored there (0 when missing) and answers the new one.
  double add(std::string_view key, double amount);
  // Takes over all members of another one, overwriting equal keys.
  void merge(const View<>& other);

  // Do not add or remove keys while walking: walk `keys()` for that.
  using View::begin;
  using View::end;
  Iterator<Entry, Item> begin();
  Iterator<Entry, Item> end();

 private:
  friend class Value;
  friend class JsonReader;
  template <class>
  friend class View;
  template <class>
  friend class ViewMap;
  Dict(const Dict& other) noexcept = default;
  explicit Dict(View<>&& dict) noexcept : View(std::move(dict)) {}
  explicit Dict(detail::DictBlock* block) noexcept : View(block) {}
};

// A value that holds nothing, for answers by reference.
extern const Value NOTHING;

// The one conversion from real to whole numbers: toward zero, stopping at the limits; not-a-number
// and infinities give the default.
int64_t to_whole(double number, int64_t otherwise = 0);
// Nearest whole number, halves away from zero, with the same limits.
int64_t to_nearest(double number, int64_t otherwise = 0);

// Adding, subtracting and multiplying whole numbers that wrap around instead of being undefined.
constexpr int64_t wrap_add(int64_t a, int64_t b) {
  return static_cast<int64_t>(static_cast<uint64_t>(a) + static_cast<uint64_t>(b));
}
constexpr int64_t wrap_sub(int64_t a, int64_t b) {
  return static_cast<int64_t>(static_cast<uint64_t>(a) - static_cast<uint64_t>(b));
}
constexpr int64_t wrap_mul(int64_t a, int64_t b) {
  return static_cast<int64_t>(static_cast<uint64_t>(a) * static_cast<uint64_t>(b));
}
// Adding that stops at the limits, for amounts that people own.
constexpr int64_t capped_add(int64_t a, int64_t b) {
  int64_t sum = 0;
  if (!__builtin_add_overflow(a, b, &sum)) return sum;
  return b > 0 ? INT64_MAX : INT64_MIN;
}
constexpr int64_t wrap_abs(int64_t a) {
  return a < 0 ? wrap_sub(0, a) : a;
}
// Remainder that is never negative, for hashes, headings and times; the divisor is above 0.
constexpr int64_t modulo(int64_t a, int64_t b) {
  return ((a % b) + b) % b;
}
constexpr int64_t floor_div(int64_t a, int64_t b) {
  return a / b - (a % b != 0 && (a % b < 0) != (b < 0));
}

// Shortest text that reads back as the same number; whole reals have no fraction ("100").
std::string number_text(double number);

}  // namespace kelbrin
