// Dictionary blocks: members in order of insertion, with a small hash index once there are many.
#include <bit>

#include "core/json.h"
#include "core/value_blocks.h"

namespace kelbrin::detail {

namespace {

template <class T>
T load(const char* bytes) {
  T value;
  std::memcpy(&value, bytes, sizeof(T));
  return value;
}

// The first and the last bytes of a text of 1 to 16, overlapping in the middle: together with the
// length they tell texts apart without a loop.
struct Ends {
  uint64_t first, last;
  bool operator==(const Ends&) const = default;
};
Ends ends_of(const char* text, size_t length) {
  if (length >= 8) return {load<uint64_t>(text), load<uint64_t>(text + length - 8)};
  if (length >= 4) return {load<uint32_t>(text), load<uint32_t>(text + length - 4)};
  if (length == 0) return {0, 0};
  const auto byte = [text](size_t at) { return uint64_t{static_cast<unsigned char>(text[at])}; };
  return {byte(0) | byte(length / 2) << 8, byte(length - 1)};
}

bool same_text(std::string_view a, std::string_view b) {
  if (a.size() != b.size()) return false;
  if (a.size() > 16) return std::memcmp(a.data(), b.data(), a.size()) == 0;
  return ends_of(a.data(), a.size()) == ends_of(b.data(), b.size());
}

}  // namespace

uint32_t DictBlock::hash(std::string_view key) {
  // Strangers choose names: they must not know which ones meet, nor which make a factor 0. The
  // system loads the program somewhere else each time.
  const uint64_t secret = reinterpret_cast<uintptr_t>(&NOTHING);
  // Both halves of a long product together depend on every bit of both numbers.
  const auto mix = [secret](uint64_t a, uint64_t b) {
    const auto product = static_cast<unsigned __int128>(a ^ secret ^ 0x9E3779B97F4A7C15ull) *
                         (b ^ secret ^ 0xD6E8FEB86659FD93ull);
    return static_cast<uint64_t>(product) ^ static_cast<uint64_t>(product >> 64);
  };
  uint64_t hash = key.size();
  for (; key.size() > 16; key.remove_prefix(8)) hash = mix(hash, load<uint64_t>(key.data()));
  const Ends ends = ends_of(key.data(), key.size());
  return static_cast<uint32_t>(mix(hash ^ ends.first, ends.last));
}

void DictBlock::destroy(DictBlock* block) {
  for (size_t i = 0; i < block->size; ++i) block->entries[i].~Entry();
  if (block->entries != Storage<DictBlock, Entry>::inner(block)) std::free(block->entries);
  std::free(block->index);
  std::free(block->sealed);
  std::free(block);
}

bool DictBlock::equal(const DictBlock& a, const DictBlock& b) {
  if (a.sealed && b.sealed && a.sealed->view() == b.sealed->view()) return true;
  const_cast<DictBlock&>(a).opened();
  const_cast<DictBlock&>(b).opened();
  if (a.size != b.size) return false;
  for (size_t i = 0; i < a.size; ++i) {
    const Value* other = const_cast<DictBlock&>(b).find(a.entries[i].key.view());
    if (!other || !(a.entries[i].value == *other)) return false;
  }
  return true;
}

size_t DictBlock::position(std::string_view key) {
  if (size <= PLAIN) {
    for (size_t i = 0; i < size; ++i) {
      if (same_text(text_of(entries[i].key), key)) return i;
    }
    if (!sealed) [[likely]]
      return size;
    open();
    return position(key);
  }
  if (!index) make_index();
  for (uint32_t spot = hash(key) & index_mask;; spot = (spot + 1) & index_mask) {
    const uint32_t place = index[spot];
    if (place == 0) return size;
    if (same_text(text_of(entries[place - 1].key), key)) return place - 1;
  }
}

void DictBlock::put_in_index(size_t place) {
  uint32_t spot = hash(entries[place].key.view()) & index_mask;
  while (index[spot]) spot = (spot + 1) & index_mask;
  index[spot] = static_cast<uint32_t>(place + 1);
}

void DictBlock::make_index() {
  const uint32_t places = std::bit_ceil(size * 2 + 2);
  index = static_cast<uint32_t*>(std::calloc(places, sizeof(uint32_t)));
  index_mask = places - 1;
  for (size_t i = 0; i < size; ++i) put_in_index(i);
}

Value& DictBlock::add(Value key, Value value) {
  if (size == capacity) Storage<DictBlock, Entry>::grow(this, entries);
  Entry* entry = new (&entries[size]) Entry{std::move(key), std::move(value)};
  ++size;
  if (index) {
    if (size * 3 > index_mask * 2) {
      drop_index();
    } else {
      put_in_index(size - 1);
    }
  }
  return entry->value;
}

bool DictBlock::remove(std::string_view key) {
  const size_t place = position(key);
  if (place >= size) return false;
  // The removed member dies last: its end may reach this very dictionary again.
  Entry gone{std::move(entries[place].key), std::move(entries[place].value)};
  drop_index();
  --size;
  std::memmove(static_cast<void*>(&entries[place]), &entries[place + 1],
               (size - place) * sizeof(Entry));
  return true;
}

void DictBlock::clear() {
  drop_index();
  std::free(std::exchange(sealed, nullptr));
  while (size) {
    --size;
    Entry gone{std::move(entries[size].key), std::move(entries[size].value)};
  }
}

Value DictBlock::seal(std::string_view json) {
  Value record;
  record.kind_ = Value::Kind::DICT;
  record.slot_.dict = make(0);
  record.slot_.dict->sealed = TextBlock::make(json);
  return record;
}

void DictBlock::open() {
  TextBlock* text = std::exchange(sealed, nullptr);
  const Result<Value> read = parse_json(text->view());
  std::free(text);
  DictBlock& from = *read->slot_.dict;
  size = capacity = from.size;
  entries = static_cast<Entry*>(std::malloc(size * sizeof(Entry)));
  std::memcpy(static_cast<void*>(entries), from.entries, size * sizeof(Entry));
  from.size = 0;
}

}  // namespace kelbrin::detail
