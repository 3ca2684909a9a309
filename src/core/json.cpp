// Reading and writing JSON.
#include "core/json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "core/text.h"
#include "core/value_blocks.h"

namespace kelbrin {

namespace {
// Deeper texts are hostile: no record of ours nests beyond a dozen levels.
constexpr int MAX_DEPTH = 200;

constexpr double POWERS[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                             1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};

// Tells numbers too small for a real from those too large.
bool is_tiny(std::string_view written) {
  const std::string_view digits = written.substr(0, written.find_first_of("eE"));
  const int64_t exponent =
      digits.size() < written.size() ? read_whole(written.substr(digits.size() + 1)) : 0;
  const auto point = static_cast<int64_t>(std::min(digits.find('.'), digits.size()));
  const auto first = static_cast<int64_t>(digits.find_first_of("123456789"));
  return exponent < first - point;
}
}  // namespace

// Builds the tree directly: members are collected on one stack and moved into a block of the right
// size when their container ends.
class JsonReader {
 public:
  explicit JsonReader(std::string_view text)
      : text_(text), at_(text.data()), end_(at_ + text.size()) {}
  ~JsonReader() { reset(0); }

  Result<Value> read() {
    if (text_.starts_with("\xEF\xBB\xBF")) at_ += 3;
    Value value;
    if (read_value(value, 0)) {
      skip_space();
      if (at_ == end_) return value;
      reason_ = "text behind the end";
    }
    return Failure(std::string(reason_) + " at byte " + std::to_string(at_ - text_.data()));
  }

 private:
  bool fail(const char* reason) {
    reason_ = reason;
    return false;
  }
  void skip_space() {
    while (at_ != end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\t' || *at_ == '\r')) ++at_;
  }
  bool word(std::string_view word) {
    if (std::string_view(at_, end_ - at_).substr(0, word.size()) != word)
      return fail("unknown word");
    at_ += word.size();
    return true;
  }

  bool read_value(Value& out, int depth) {
    skip_space();
    if (at_ == end_) return fail("text ends too early");
    switch (*at_) {
      case '{':
        return read_dict(out, depth);
      case '[':
        return read_list(out, depth);
      case '"':
        return read_text(out);
      case 't':
        out = true;
        return word("true");
      case 'f':
        out = false;
        return word("false");
      case 'n':
        return word("null");
      default:
        return read_number(out);
    }
  }

  bool read_dict(Value& out, int depth) {
    if (depth >= MAX_DEPTH) return fail("nested too deeply");
    ++at_;
    const size_t base = used_;
    skip_space();
    if (at_ != end_ && *at_ == '}') {
      ++at_;
      out = Dict();
      return true;
    }
    while (true) {
      skip_space();
      if (at_ == end_ || *at_ != '"') return fail("member name expected");
      Value key, value;
      if (!read_text(key)) return false;
      skip_space();
      if (at_ == end_ || *at_ != ':') return fail("colon expected");
      ++at_;
      if (!read_value(value, depth + 1)) return false;
      push(std::move(key));
      push(std::move(value));
      skip_space();
      if (at_ == end_) return fail("text ends too early");
      if (*at_ == ',') {
        ++at_;
      } else if (*at_ == '}') {
        ++at_;
        break;
      } else {
        return fail("comma or closing brace expected");
      }
    }
    finish_dict(out, base);
    return true;
  }

  void finish_dict(Value& out, size_t base) {
    const size_t count = (used_ - base) / 2;
    auto* block = detail::DictBlock::make(count);
    Dict dict(block);
    std::memcpy(static_cast<void*>(block->entries), &stack_[base], count * sizeof(Dict::Entry));
    block->size = static_cast<uint32_t>(count);
    used_ = base;
    if (has_doubles(*block)) {
      // The last of several equal names counts, at the place of the first.
      Dict clean;
      for (auto [key, value] : dict) clean.set(key, std::move(value));
      dict = clean;
    }
    out = dict;
  }

  static bool has_doubles(detail::DictBlock& block) {
    if (block.size <= detail::DictBlock::PLAIN) {
      for (size_t i = 1; i < block.size; ++i) {
        for (size_t j = 0; j < i; ++j) {
          if (same_key(block.entries[i].key, block.entries[j].key)) return true;
        }
      }
      return false;
    }
    // Names whose hashes fall on different bits are different; only a meeting asks for a closer
    // look.
    constexpr size_t BITS = 8192;
    uint64_t seen[BITS / 64] = {};
    bool met = false;
    for (size_t i = 0; i < block.size && !met; ++i) {
      const uint32_t spot = detail::DictBlock::hash(block.entries[i].key.view()) % BITS;
      met = seen[spot / 64] >> (spot % 64) & 1;
      seen[spot / 64] |= uint64_t{1} << (spot % 64);
    }
    if (!met) return false;
    // A look-up answers the first of equal names, so every entry must find itself.
    for (size_t i = 0; i < block.size; ++i) {
      if (block.find(block.entries[i].key.view()) != &block.entries[i].value) return true;
    }
    return false;
  }
  static bool same_key(const Value& a, const Value& b) {
    if (std::memcmp(&a, &b, sizeof(Value)) == 0) return true;
    return a.length_ == Value::LONG_TEXT && b.length_ == Value::LONG_TEXT && a.view() == b.view();
  }

  bool read_list(Value& out, int depth) {
    if (depth >= MAX_DEPTH) return fail("nested too deeply");
    ++at_;
    const size_t base = used_;
    skip_space();
    if (at_ != end_ && *at_ == ']') {
      ++at_;
      out = List();
      return true;
    }
    while (true) {
      Value value;
      if (!read_value(value, depth + 1)) return false;
      push(std::move(value));
      skip_space();
      if (at_ == end_) return fail("text ends too early");
      if (*at_ == ',') {
        ++at_;
      } else if (*at_ == ']') {
        ++at_;
        break;
      } else {
        return fail("comma or closing bracket expected");
      }
    }
    const size_t count = used_ - base;
    auto* block = detail::ListBlock::make(count);
    std::memcpy(static_cast<void*>(block->items), &stack_[base], count * sizeof(Value));
    block->size = static_cast<uint32_t>(count);
    used_ = base;
    out = List(block);
    return true;
  }

  bool read_text(Value& out) {
    const char* start = ++at_;
    while (at_ != end_ && *at_ != '"' && *at_ != '\\' && static_cast<unsigned char>(*at_) >= 0x20)
      ++at_;
    if (at_ == end_) return fail("text ends too early");
    if (*at_ == '"') {
      out = Value(std::string_view(start, at_ - start));
      ++at_;
      return true;
    }
    escaped_.assign(start, at_);
    while (true) {
      if (at_ == end_) return fail("text ends too early");
      const char c = *at_;
      if (c == '"') break;
      if (static_cast<unsigned char>(c) < 0x20) return fail("control character in a text");
      ++at_;
      if (c != '\\') {
        escaped_ += c;
      } else if (!read_escape()) {
        return false;
      }
    }
    ++at_;
    out = Value(std::string_view(escaped_));
    return true;
  }

  bool read_escape() {
    if (at_ == end_) return fail("text ends too early");
    switch (const char c = *at_++) {
      case '"':
      case '\\':
      case '/':
        escaped_ += c;
        return true;
      case 'b':
        escaped_ += '\b';
        return true;
      case 'f':
        escaped_ += '\f';
        return true;
      case 'n':
        escaped_ += '\n';
        return true;
      case 'r':
        escaped_ += '\r';
        return true;
      case 't':
        escaped_ += '\t';
        return true;
      case 'u':
        break;
      default:
        --at_;
        return fail("unknown escape");
    }
    uint32_t code = 0;
    if (!read_hex(code)) return false;
    if (code >= 0xDC00 && code < 0xE000) return fail("half a character");
    if (code >= 0xD800 && code < 0xDC00) {
      uint32_t low = 0;
      if (end_ - at_ < 2 || at_[0] != '\\' || at_[1] != 'u') return fail("half a character");
      at_ += 2;
      if (!read_hex(low)) return false;
      if (low < 0xDC00 || low > 0xDFFF) return fail("half a character");
      code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
    }
    append_character(escaped_, code);
    return true;
  }

  bool read_hex(uint32_t& code) {
    if (end_ - at_ < 4) return fail("text ends too early");
    const auto read = std::from_chars(at_, at_ + 4, code, 16);
    if (read.ec != std::errc() || read.ptr != at_ + 4) return fail("hexadecimal digits expected");
    at_ += 4;
    return true;
  }

  bool read_number(Value& out) {
    const char* start = at_;
    const bool negative = at_ != end_ && *at_ == '-';
    if (negative) ++at_;
    if (at_ == end_ || !is_digit(*at_)) {
      at_ = start;
      return fail("value expected");
    }
    if (*at_ == '0' && at_ + 1 != end_ && is_digit(at_[1])) return fail("number begins with 0");
    uint64_t digits = 0;
    int count = 0, fraction = 0;
    for (; at_ != end_ && is_digit(*at_); ++at_) digits = digits * 10 + (*at_ - '0'), ++count;
    if (at_ != end_ && *at_ == '.') {
      const char* point = at_++;
      for (; at_ != end_ && is_digit(*at_); ++at_) digits = digits * 10 + (*at_ - '0'), ++count;
      fraction = static_cast<int>(at_ - point - 1);
      if (fraction == 0) return fail("digit expected");
    }
    const bool scientific = at_ != end_ && (*at_ == 'e' || *at_ == 'E');
    // Up to 2^53 both the digits and the power of ten are exact, so one division rounds correctly.
    if (!scientific && count <= 18 && digits < (uint64_t{1} << 53) && fraction <= 22) {
      const double number = static_cast<double>(digits) / POWERS[fraction];
      out = negative ? -number : number;
      return true;
    }
    if (scientific) {
      ++at_;
      if (at_ != end_ && (*at_ == '+' || *at_ == '-')) ++at_;
      if (at_ == end_ || !is_digit(*at_)) return fail("digit expected");
      while (at_ != end_ && is_digit(*at_)) ++at_;
    }
    double number = 0;
    if (std::from_chars(start, at_, number).ec != std::errc()) {
      // Out of range: too small is 0, too large is the largest number.
      number = is_tiny({start, at_}) ? 0.0 : std::numeric_limits<double>::max();
      if (negative) number = -number;
    }
    out = number;
    return true;
  }

  void push(Value value) {
    if (used_ == stack_size_) {
      stack_size_ = stack_size_ ? stack_size_ * 2 : 64;
      auto* grown = static_cast<Value*>(
          std::realloc(static_cast<void*>(stack_), stack_size_ * sizeof(Value)));
      stack_ = grown;
    }
    new (&stack_[used_++]) Value(std::move(value));
  }
  void reset(size_t used) {
    while (used_ > used) stack_[--used_].~Value();
    std::free(static_cast<void*>(stack_));
    stack_ = nullptr;
    stack_size_ = 0;
  }

  std::string_view text_;
  const char* at_;
  const char* end_;
  const char* reason_ = "";
  std::string escaped_;
  Value* stack_ = nullptr;
  size_t used_ = 0, stack_size_ = 0;
};

Result<Value> parse_json(std::string_view text) {
  return JsonReader(text).read();
}

Result<Dict> parse_json_dict(std::string_view text) {
  Result<Value> value = parse_json(text);
  if (!value) return value.failure();
  if (!value->is_dict()) return Failure("an object was expected");
  return (*std::move(value)).taken_dict();
}

namespace {

// Does one of eight bytes need escaping: below a blank, a quote or a back-slash?
bool needs_escape(uint64_t bytes) {
  constexpr uint64_t ONES = 0x0101010101010101, HIGH = 0x8080808080808080;
  const auto has_zero = [](uint64_t v) { return (v - ONES) & ~v & HIGH; };
  const uint64_t low = (bytes - ONES * 0x20) & ~bytes & HIGH;
  return (low | has_zero(bytes ^ ONES * '"') | has_zero(bytes ^ ONES * '\\')) != 0;
}

// Collects the written text; room for a whole piece is made before it is written.
class JsonWriter {
 public:
  explicit JsonWriter(int indent) : indent_(indent) {}
  JsonWriter(const JsonWriter&) = delete;
  ~JsonWriter() { std::free(start_); }
  std::string_view written() const { return {start_, static_cast<size_t>(at_ - start_)}; }

  void write(const Value& value, int depth) {
    switch (value.kind()) {
      case Value::Kind::NOTHING:
        word("null");
        break;
      case Value::Kind::FLAG:
        word(value.flag() ? "true" : "false");
        break;
      case Value::Kind::WHOLE: {
        make_room(24);
        at_ = std::to_chars(at_, end_, value.whole()).ptr;
        break;
      }
      case Value::Kind::REAL:
        number(value.num());
        break;
      case Value::Kind::TEXT:
        text(value.view());
        break;
      case Value::Kind::LIST: {
        const Views<> list = value.list();
        sign('[');
        for (const Value& item : list) {
          if (&item != list.begin()) sign(',');
          new_line(depth + 1);
          write(item, depth + 1);
        }
        if (!list.empty()) new_line(depth);
        sign(']');
        break;
      }
      case Value::Kind::DICT: {
        const std::string_view seal = detail::DictBlock::seal_of(value);
        if (!seal.empty() && indent_ <= 0) return word(seal);
        const View<> dict = value.dict();
        sign('{');
        bool first = true;
        for (auto [key, item] : dict) {
          if (!first) sign(',');
          first = false;
          new_line(depth + 1);
          text(key);
          sign(':');
          if (indent_ > 0) sign(' ');
          write(item, depth + 1);
        }
        if (!first) new_line(depth);
        sign('}');
        break;
      }
    }
  }

 private:
  void make_room(size_t bytes) {
    if (static_cast<size_t>(end_ - at_) >= bytes) [[likely]]
      return;
    const auto used = static_cast<size_t>(at_ - start_);
    const size_t size = std::max(used * 2, used + bytes + 1024);
    start_ = static_cast<char*>(std::realloc(start_, size));
    at_ = start_ + used;
    end_ = start_ + size;
  }
  void sign(char c) {
    make_room(1);
    *at_++ = c;
  }
  void word(std::string_view word) {
    make_room(word.size());
    std::memcpy(at_, word.data(), word.size());
    at_ += word.size();
  }
  void new_line(int depth) {
    if (indent_ <= 0) return;
    const size_t blanks = static_cast<size_t>(indent_) * static_cast<size_t>(depth);
    make_room(blanks + 1);
    *at_++ = '\n';
    std::memset(at_, ' ', blanks);
    at_ += blanks;
  }

  void number(double number) {
    // Most numbers are small whole ones.
    const bool small = number > -1e15 && number < 1e15;
    const int64_t whole = small ? static_cast<int64_t>(number) : 0;
    make_room(40);
    if (small && static_cast<double>(whole) == number && !(whole == 0 && std::signbit(number))) {
      at_ = std::to_chars(at_, end_, whole).ptr;
    } else if (std::isfinite(number)) {
      at_ = std::to_chars(at_, end_, number).ptr;
    } else {
      word("null");
    }
  }

  void text(std::string_view text) {
    // An escaped byte takes six places at most.
    make_room(text.size() * 6 + 2);
    *at_++ = '"';
    const char* from = text.data();
    size_t left = text.size();
    while (left >= 8) {
      uint64_t bytes;
      std::memcpy(&bytes, from, 8);
      if (needs_escape(bytes)) break;
      std::memcpy(at_, &bytes, 8);
      at_ += 8, from += 8, left -= 8;
    }
    for (; left > 0; --left) escaped(*from++);
    *at_++ = '"';
  }
  void escaped(char c) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte >= 0x20 && c != '"' && c != '\\') [[likely]] {
      *at_++ = c;
      return;
    }
    *at_++ = '\\';
    switch (c) {
      case '"':
      case '\\':
        *at_++ = c;
        break;
      case '\n':
        *at_++ = 'n';
        break;
      case '\r':
        *at_++ = 'r';
        break;
      case '\t':
        *at_++ = 't';
        break;
      default: {
        constexpr char HEX[] = "0123456789abcdef";
        std::memcpy(at_, "u00", 3);
        at_[3] = HEX[byte >> 4];
        at_[4] = HEX[byte & 15];
        at_ += 5;
      }
    }
  }

  char* start_ = nullptr;
  char* at_ = nullptr;
  char* end_ = nullptr;
  int indent_;
};

}  // namespace

std::string to_json(const Value& value, int indent) {
  JsonWriter writer(indent);
  writer.write(value, 0);
  return std::string(writer.written());
}

Value sealed(const Value& record) {
  if (is_sealed(record) || record.dict().empty()) return record;
  JsonWriter writer(0);
  writer.write(record, 0);
  return detail::DictBlock::seal(writer.written());
}

bool is_sealed(const Value& record) {
  return record.is_dict() && !detail::DictBlock::seal_of(record).empty();
}

}  // namespace kelbrin
