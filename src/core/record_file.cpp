// Layout: "KBRF", format, version, flags, length of the body, first 8 bytes of its SHA-256; then
// the body, a value written as a kind byte with its content. Numbers are little-endian.
#include "core/record_file.h"

#include <bit>

#include <zlib.h>

#include "core/digest.h"

namespace kelbrin {

static_assert(std::endian::native == std::endian::little);

namespace {

constexpr std::string_view MAGIC = "KBRF";
constexpr uint32_t FORMAT = 1, COMPRESSED = 1;
constexpr uint64_t MOST_BYTES = 256 << 20;
constexpr int MAX_DEPTH = 64;

struct Header {
  char magic[4];
  uint32_t format, version, flags;
  uint64_t length;  // of the body before compression
  char check[16];
};
static_assert(sizeof(Header) == 40);

template <class T>
void put(std::string& out, T value) {
  out.append(reinterpret_cast<const char*>(&value), sizeof(T));
}

void put_text(std::string& out, std::string_view text) {
  put(out, static_cast<uint32_t>(text.size()));
  out += text;
}

void put_value(std::string& out, const Value& value) {
  put(out, static_cast<uint8_t>(value.kind()));
  switch (value.kind()) {
    case Value::Kind::NOTHING:
      break;
    case Value::Kind::FLAG:
      put(out, static_cast<uint8_t>(value.flag()));
      break;
    case Value::Kind::WHOLE:
      put(out, value.whole());
      break;
    case Value::Kind::REAL:
      put(out, value.num());
      break;
    case Value::Kind::TEXT:
      put_text(out, value.view());
      break;
    case Value::Kind::LIST: {
      const Views<> list = value.list();
      put(out, static_cast<uint32_t>(list.size()));
      for (const Value& item : list) put_value(out, item);
      break;
    }
    case Value::Kind::DICT: {
      const View<> dict = value.dict();
      put(out, static_cast<uint32_t>(dict.size()));
      for (auto [key, item] : dict) {
        put_text(out, key);
        put_value(out, item);
      }
      break;
    }
  }
}

class Reader {
 public:
  explicit Reader(std::string_view bytes) : bytes_(bytes) {}
  bool read(Value& out, int depth = 0) {
    uint8_t kind = 0;
    if (depth > MAX_DEPTH || !take(kind)) return false;
    switch (static_cast<Value::Kind>(kind)) {
      case Value::Kind::NOTHING:
        return true;
      case Value::Kind::FLAG: {
        uint8_t flag = 0;
        if (!take(flag)) return false;
        out = flag != 0;
        return true;
      }
      case Value::Kind::WHOLE:
        return take_number<int64_t>(out);
      case Value::Kind::REAL:
        return take_number<double>(out);
      case Value::Kind::TEXT: {
        std::string_view text;
        if (!take_text(text)) return false;
        out = text;
        return true;
      }
      case Value::Kind::LIST: {
        uint32_t count = 0;
        if (!take(count) || count > bytes_.size()) return false;
        List list;
        for (uint32_t i = 0; i < count; ++i) {
          Value item;
          if (!read(item, depth + 1)) return false;
          list.add(std::move(item));
        }
        out = list;
        return true;
      }
      case Value::Kind::DICT: {
        uint32_t count = 0;
        if (!take(count) || count > bytes_.size()) return false;
        Dict dict;
        for (uint32_t i = 0; i < count; ++i) {
          std::string_view key;
          Value item;
          if (!take_text(key) || !read(item, depth + 1)) return false;
          dict.set(key, std::move(item));
        }
        out = dict;
        return true;
      }
    }
    return false;
  }
  bool at_end() const { return bytes_.empty(); }

 private:
  template <class T>
  bool take(T& out) {
    if (bytes_.size() < sizeof(T)) return false;
    std::memcpy(&out, bytes_.data(), sizeof(T));
    bytes_.remove_prefix(sizeof(T));
    return true;
  }
  template <class T>
  bool take_number(Value& out) {
    T number{};
    if (!take(number)) return false;
    out = number;
    return true;
  }
  bool take_text(std::string_view& out) {
    uint32_t length = 0;
    if (!take(length) || length > bytes_.size()) return false;
    out = bytes_.substr(0, length);
    bytes_.remove_prefix(length);
    return true;
  }
  std::string_view bytes_;
};

}  // namespace

std::string pack_record(const View<>& record, uint32_t version, bool compressed) {
  std::string body;
  put_value(body, record);
  Header header{{}, FORMAT, version, compressed ? COMPRESSED : 0, body.size(), {}};
  std::memcpy(header.magic, MAGIC.data(), 4);
  const std::string check = sha256(body);
  std::memcpy(header.check, check.data(), sizeof(header.check));
  if (compressed) {
    uLongf size = compressBound(body.size());
    std::string packed(size, '\0');
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size,
              reinterpret_cast<const Bytef*>(body.data()), body.size(), 6);
    packed.resize(size);
    body = std::move(packed);
  }
  return std::string(reinterpret_cast<const char*>(&header), sizeof(header)) + body;
}

std::optional<Dict> unpack_record(std::string_view bytes, uint32_t version) {
  Header header;
  if (bytes.size() < sizeof(header)) return std::nullopt;
  std::memcpy(&header, bytes.data(), sizeof(header));
  std::string_view body = bytes.substr(sizeof(header));
  if (std::string_view(header.magic, 4) != MAGIC || header.format != FORMAT ||
      header.version != version || header.flags > COMPRESSED || header.length > MOST_BYTES) {
    return std::nullopt;
  }
  std::string unpacked;
  if (header.flags & COMPRESSED) {
    unpacked.resize(header.length);
    uLongf size = header.length;
    const int result = uncompress(reinterpret_cast<Bytef*>(unpacked.data()), &size,
                                  reinterpret_cast<const Bytef*>(body.data()), body.size());
    if (result != Z_OK) return std::nullopt;
    body = std::string_view(unpacked).substr(0, size);
  }
  if (body.size() != header.length ||
      sha256(body).substr(0, 16) != std::string_view(header.check, 16)) {
    return std::nullopt;
  }
  Value value;
  Reader reader(body);
  if (!reader.read(value) || !reader.at_end() || !value.is_dict()) return std::nullopt;
  return std::move(value).taken_dict();
}

}  // namespace kelbrin
