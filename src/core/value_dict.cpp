// Dictionary blocks: members in order of insertion, with a small hash index once there are many.
#include <bit>

#include "core/value_blocks.h"

namespace kelbrin::detail {

namespace {

uint32_t hash_key(std::string_view key) {
  // Eight bytes a step; keys are short.
  uint64_t hash = key.size() * 0x9E3779B97F4A7C15ull;
  const char* bytes = key.data();
  size_t left = key.size();
  while (left >= 8) {
    uint64_t part;
    std::memcpy(&part, bytes, 8);
    hash = (std::rotl(hash, 5) ^ part) * 0x9E3779B97F4A7C15ull;
    bytes += 8, left -= 8;
  }
  uint64_t part = 0;
  if (left >= 4) {
    uint32_t head, tail;
    std::memcpy(&head, bytes, 4);
    std::memcpy(&tail, bytes + left - 4, 4);
    part = (uint64_t{tail} << 32) | head;
  } else if (left) {
    part = static_cast<unsigned char>(bytes[0]) |
           (static_cast<unsigned char>(bytes[left / 2]) << 8) |
           (static_cast<unsigned char>(bytes[left - 1]) << 16);
  }
  hash = (std::rotl(hash, 5) ^ part) * 0x9E3779B97F4A7C15ull;
  return static_cast<uint32_t>(hash >> 32);
}

}  // namespace

void DictBlock::destroy(DictBlock* block) {
  for (size_t i = 0; i < block->size; ++i) block->entries[i].~Entry();
  if (block->entries != Storage<DictBlock, Entry>::inner(block)) std::free(block->entries);
  std::free(block->index);
  std::free(block);
}

bool DictBlock::equal(const DictBlock& a, const DictBlock& b) {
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
      if (entries[i].key.view() == key) return i;
    }
    return size;
  }
  if (!index) make_index();
  for (uint32_t spot = hash_key(key) & index_mask;; spot = (spot + 1) & index_mask) {
    const uint32_t place = index[spot];
    if (place == 0) return size;
    if (entries[place - 1].key.view() == key) return place - 1;
  }
}

void DictBlock::put_in_index(size_t place) {
  uint32_t spot = hash_key(entries[place].key.view()) & index_mask;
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
  while (size) {
    --size;
    Entry gone{std::move(entries[size].key), std::move(entries[size].value)};
  }
}

}  // namespace kelbrin::detail
