// The shared blocks behind lists, dictionaries and long texts. Only value.cpp and the JSON reader
// use them.
#pragma once

#include <cstdlib>
#include <cstring>
#include <new>

#include "core/value.h"

namespace kelbrin::detail {

struct TextBlock {
  uint32_t references;
  uint32_t length;

  char* data() { return reinterpret_cast<char*>(this + 1); }
  std::string_view view() const { return {reinterpret_cast<const char*>(this + 1), length}; }
  static TextBlock* make(std::string_view text) {
    auto* block = static_cast<TextBlock*>(std::malloc(sizeof(TextBlock) + text.size()));
    block->references = 1;
    block->length = static_cast<uint32_t>(text.size());
    std::memcpy(block->data(), text.data(), text.size());
    return block;
  }
};

// Both containers start with room for their first members behind the block itself, so that a
// container read from a file costs one allocation. Values may be moved by copying their bytes.
template <class Block, class Item>
struct Storage {
  static Block* make(size_t capacity) {
    void* memory = std::malloc(sizeof(Block) + capacity * sizeof(Item));
    auto* block = new (memory) Block();
    block->references = 1;
    block->capacity = static_cast<uint32_t>(capacity);
    return block;
  }
  static Item* inner(Block* block) { return reinterpret_cast<Item*>(block + 1); }
  static void grow(Block* block, Item*& items) {
    const size_t capacity = block->capacity < 4 ? 4 : size_t{block->capacity} * 2;
    auto* memory = static_cast<Item*>(std::malloc(capacity * sizeof(Item)));
    if (block->size) std::memcpy(static_cast<void*>(memory), items, block->size * sizeof(Item));
    if (items != inner(block)) std::free(items);
    items = memory;
    block->capacity = static_cast<uint32_t>(capacity);
  }
};

struct ListBlock {
  uint32_t references = 1;
  uint32_t size = 0;
  uint32_t capacity = 0;
  Value* items = Storage<ListBlock, Value>::inner(this);

  static ListBlock* make(size_t capacity) { return Storage<ListBlock, Value>::make(capacity); }
  static void destroy(ListBlock* block) {
    for (size_t i = 0; i < block->size; ++i) block->items[i].~Value();
    if (block->items != Storage<ListBlock, Value>::inner(block)) std::free(block->items);
    std::free(block);
  }
  void add(Value value) {
    if (size == capacity) Storage<ListBlock, Value>::grow(this, items);
    new (&items[size++]) Value(std::move(value));
  }
  static bool equal(const ListBlock& a, const ListBlock& b) {
    if (a.size != b.size) return false;
    for (size_t i = 0; i < a.size; ++i) {
      if (!(a.items[i] == b.items[i])) return false;
    }
    return true;
  }
};

struct DictBlock {
  using Entry = Dict::Entry;
  // Up to this many members a look-up simply compares keys.
  static constexpr uint32_t PLAIN = 8;

  uint32_t references = 1;
  uint32_t size = 0;
  uint32_t capacity = 0;
  uint32_t index_mask = 0;  // places of the index - 1
  Entry* entries = Storage<DictBlock, Entry>::inner(this);
  // Open addressing over positions + 1, made at the first look-up of a larger dictionary.
  uint32_t* index = nullptr;
  // Of a sealed record: all members as JSON, until somebody looks at them.
  TextBlock* sealed = nullptr;

  static DictBlock* make(size_t capacity) { return Storage<DictBlock, Entry>::make(capacity); }
  static void destroy(DictBlock* block);
  static bool equal(const DictBlock& a, const DictBlock& b);
  static uint32_t hash(std::string_view key);

  Value* find(std::string_view key) {
    const size_t place = position(key);
    return place < size ? &entries[place].value : nullptr;
  }
  // The key must not be there yet.
  Value& add(Value key, Value value);
  bool remove(std::string_view key);
  void clear();
  DictBlock& opened() {
    if (sealed) [[unlikely]]
      open();
    return *this;
  }
  static Value seal(std::string_view json);
  // The text of a record that is still sealed; else empty.
  static std::string_view seal_of(const Value& record) {
    const TextBlock* text = record.slot_.dict->sealed;
    return text ? text->view() : std::string_view();
  }

 private:
  void open();
  // The key's text. Unlike Value::view it is no call: look-ups spend most of their time here.
  static std::string_view text_of(const Value& key) {
    if (key.length_ == Value::LONG_TEXT) return key.slot_.text->view();
    return {reinterpret_cast<const char*>(&key), key.length_};
  }
  size_t position(std::string_view key);
  void make_index();
  void drop_index() {
    std::free(index);
    index = nullptr;
  }
  void put_in_index(size_t place);
};

}  // namespace kelbrin::detail
