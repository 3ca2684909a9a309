// Storage of the dynamic value: reference-counted blocks for long texts, lists and dictionaries.
#include "core/value.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <new>

#include "core/text.h"
#include "core/value_blocks.h"

namespace kelbrin {

using detail::DictBlock;
using detail::ListBlock;
using detail::TextBlock;

const Value NOTHING;

// ── Value ───────────────────────────────────────────────────────────────────────────────────────

Value::Value(std::string_view text) {
  clear_bytes();
  kind_ = Kind::TEXT;
  if (text.size() <= SMALL) {
    if (!text.empty()) std::memcpy(reinterpret_cast<char*>(this), text.data(), text.size());
    length_ = static_cast<uint8_t>(text.size());
  } else {
    slot_.text = TextBlock::make(text);
    length_ = LONG_TEXT;
  }
}

Value::Value(const Views<>& list) noexcept : Value(Views<>(list)) {}
Value::Value(const View<>& dict) noexcept : Value(View<>(dict)) {}
Value::Value(List& list) noexcept : Value(List(list)) {}
Value::Value(Dict& dict) noexcept : Value(Dict(dict)) {}

// What nobody else holds is no loan.
Value::Value(Views<>&& list) noexcept {
  clear_bytes();
  kind_ = Kind::LIST;
  slot_.list = std::exchange(list.block_, nullptr);
  if (slot_.list->references > 1) length_ = LENT;
}

Value::Value(View<>&& dict) noexcept {
  clear_bytes();
  kind_ = Kind::DICT;
  slot_.dict = std::exchange(dict.block_, nullptr);
  if (slot_.dict->references > 1) length_ = LENT;
}

Value::Value(List&& list) noexcept : Value(static_cast<Views<>&&>(list)) {
  length_ = 0;
}

Value::Value(Dict&& dict) noexcept : Value(static_cast<View<>&&>(dict)) {
  length_ = 0;
}

void Value::share() noexcept {
  switch (kind_) {
    case Kind::TEXT:
      if (length_ == LONG_TEXT) ++slot_.text->references;
      break;
    case Kind::LIST:
      ++slot_.list->references;
      length_ = LENT;
      break;
    case Kind::DICT:
      ++slot_.dict->references;
      length_ = LENT;
      break;
    default:
      break;
  }
}

void Value::release() noexcept {
  switch (kind_) {
    case Kind::TEXT:
      if (length_ == LONG_TEXT && --slot_.text->references == 0) std::free(slot_.text);
      break;
    case Kind::LIST:
      if (--slot_.list->references == 0) ListBlock::destroy(slot_.list);
      break;
    case Kind::DICT:
      if (--slot_.dict->references == 0) DictBlock::destroy(slot_.dict);
      break;
    default:
      break;
  }
}

std::string_view Value::view() const {
  if (kind_ != Kind::TEXT) return {};
  if (length_ == LONG_TEXT) return slot_.text->view();
  return {reinterpret_cast<const char*>(this), length_};
}

int64_t Value::whole(int64_t otherwise) const {
  if (kind_ == Kind::WHOLE) return slot_.whole;
  return kind_ == Kind::REAL ? to_whole(slot_.real, otherwise) : otherwise;
}

Views<> Value::list() const {
  if (kind_ != Kind::LIST) return {};
  ++slot_.list->references;
  return Views<>(slot_.list);
}

View<> Value::dict() const {
  if (kind_ != Kind::DICT) return {};
  ++slot_.dict->references;
  return View<>(slot_.dict);
}

Dict Value::taken_dict() && {
  if (kind_ != Kind::DICT) return {};
  Dict taken = slot_.dict->references == 1 ? own_dict() : dict().deep_copy();
  *this = Value();
  return taken;
}

void Value::end_loan() {
  if (kind_ < Kind::LIST || length_ != LENT) return;
  if (kind_ == Kind::LIST && slot_.list->references > 1) *this = list().copy();
  if (kind_ == Kind::DICT && slot_.dict->references > 1) *this = dict().copy();
  length_ = 0;
}

List Value::own_list() {
  if (kind_ != Kind::LIST) *this = List();
  end_loan();
  return List(list());
}

Dict Value::own_dict() {
  if (kind_ != Kind::DICT) *this = Dict();
  end_loan();
  return Dict(dict());
}

bool Value::operator==(const Value& other) const {
  if (is_number() && other.is_number()) {
    if (kind_ == Kind::WHOLE && other.kind_ == Kind::WHOLE) return slot_.whole == other.slot_.whole;
    return num() == other.num();
  }
  if (kind_ != other.kind_) return false;
  switch (kind_) {
    case Kind::FLAG:
      return slot_.flag == other.slot_.flag;
    case Kind::TEXT:
      return view() == other.view();
    case Kind::LIST:
      return slot_.list == other.slot_.list || ListBlock::equal(*slot_.list, *other.slot_.list);
    case Kind::DICT:
      return slot_.dict == other.slot_.dict || DictBlock::equal(*slot_.dict, *other.slot_.dict);
    default:
      return true;
  }
}

Value Value::deep_copy() const {
  if (kind_ == Kind::LIST) return list().deep_copy();
  if (kind_ == Kind::DICT) return dict().deep_copy();
  return *this;
}

Value* Value::inside(std::string_view step) const {
  if (kind_ == Kind::DICT) return slot_.dict->find(step);
  if (kind_ != Kind::LIST) return nullptr;
  const int64_t index = read_whole(step, -1);
  return index >= 0 && index < slot_.list->size ? &slot_.list->items[index] : nullptr;
}

const Value& Value::at_path(std::string_view path) const {
  const size_t dot = path.find('.');
  const Value* place = inside(path.substr(0, dot));
  if (!place) return NOTHING;
  return dot == std::string_view::npos ? *place : place->at_path(path.substr(dot + 1));
}

Value* Value::own_at_path(std::string_view path) {
  end_loan();
  const size_t dot = path.find('.');
  Value* place = inside(path.substr(0, dot));
  return place && dot != std::string_view::npos ? place->own_at_path(path.substr(dot + 1)) : place;
}

// ── Lists ───────────────────────────────────────────────────────────────────────────────────────

Views<>::Views() : block_(ListBlock::make(0)) {}
Views<>::Views(std::initializer_list<Value> values) : block_(ListBlock::make(values.size())) {
  for (const Value& value : values) block_->add(Value::as_given(value));
}
Views<>::Views(const Views& other) noexcept : block_(other.block_) {
  ++block_->references;
}
Views<>& Views<>::operator=(Views other) noexcept {
  std::swap(block_, other.block_);
  return *this;
}
void Views<>::release() noexcept {
  if (--block_->references == 0) ListBlock::destroy(block_);
}

size_t Views<>::size() const {
  return block_->size;
}
const Value& Views<>::operator[](int64_t index) const {
  const auto size = static_cast<int64_t>(block_->size);
  if (index < 0) index += size;
  return index >= 0 && index < size ? block_->items[index] : NOTHING;
}
bool Views<>::contains(const Value& value) const {
  return find(value) >= 0;
}
int64_t Views<>::find(const Value& value) const {
  for (size_t i = 0; i < block_->size; ++i) {
    if (block_->items[i] == value) return static_cast<int64_t>(i);
  }
  return -1;
}
const Value* Views<>::begin() const {
  return block_->items;
}
const Value* Views<>::end() const {
  return block_->items + block_->size;
}
List Views<>::copy() const {
  List made(ListBlock::make(block_->size));
  for (const Value& value : *this) made.add(value);
  return made;
}
List Views<>::deep_copy() const {
  List made(ListBlock::make(block_->size));
  for (const Value& value : *this) made.add(value.deep_copy());
  return made;
}
bool Views<>::equals(const Views& other) const {
  return block_ == other.block_ || ListBlock::equal(*block_, *other.block_);
}

List& List::operator=(List other) noexcept {
  std::swap(block_, other.block_);
  return *this;
}
Value& List::at(size_t index) {
  return block_->items[index];
}
Dict List::own_dict(size_t index) {
  return at(index).own_dict();
}
void List::add(Value value) {
  block_->add(std::move(value));
}
void List::insert(size_t index, Value value) {
  block_->add(std::move(value));
  index = std::min<size_t>(index, block_->size - 1);
  std::rotate(block_->items + index, block_->items + block_->size - 1,
              block_->items + block_->size);
}
void List::remove(size_t index) {
  if (index >= block_->size) return;
  // The removed value dies last: its end may reach this very list again.
  Value gone;
  gone.swap(block_->items[index]);
  std::rotate(block_->items + index, block_->items + index + 1, block_->items + block_->size);
  --block_->size;
}
void List::clear() {
  resize(0);
}
void List::resize(size_t size) {
  while (block_->size > size) {
    Value gone;
    gone.swap(block_->items[--block_->size]);
  }
  while (block_->size < size) block_->add(Value());
}
Value* List::begin() {
  return block_->items;
}
Value* List::end() {
  return block_->items + block_->size;
}

// ── Dictionaries ────────────────────────────────────────────────────────────────────────────────

namespace {

void set_member(DictBlock& block, std::string_view key, Value value) {
  if (Value* place = block.find(key)) {
    place->swap(value);
  } else {
    block.add(Value(key), std::move(value));
  }
}

}  // namespace

View<>::View() : block_(DictBlock::make(0)) {}
View<>::View(std::initializer_list<std::pair<std::string_view, Value>> items)
    : block_(DictBlock::make(items.size())) {
  for (const auto& [key, value] : items) set_member(*block_, key, Value::as_given(value));
}
View<>::View(const View& other) noexcept : block_(other.block_) {
  ++block_->references;
}
View<>& View<>::operator=(View other) noexcept {
  std::swap(block_, other.block_);
  return *this;
}
void View<>::release() noexcept {
  if (--block_->references == 0) DictBlock::destroy(block_);
}

size_t View<>::size() const {
  return block_->opened().size;
}
const Value* View<>::find(std::string_view key) const {
  return block_->find(key);
}
const Value& View<>::operator[](std::string_view key) const {
  const Value* value = block_->find(key);
  return value ? *value : NOTHING;
}
View<>::Iterator<const View<>::Entry, View<>::ConstItem> View<>::begin() const {
  return {block_->opened().entries};
}
View<>::Iterator<const View<>::Entry, View<>::ConstItem> View<>::end() const {
  const DictBlock& block = block_->opened();
  return {block.entries + block.size};
}
View<>::ConstItem View<>::item(size_t index) const {
  const Entry& entry = block_->opened().entries[index];
  return {entry.key.view(), entry.value};
}
std::vector<std::string> View<>::keys() const {
  std::vector<std::string> keys;
  keys.reserve(size());
  for (auto [key, value] : *this) keys.emplace_back(key);
  return keys;
}
Dict View<>::copy() const {
  Dict made(DictBlock::make(block_->opened().size));
  for (size_t i = 0; i < block_->size; ++i) {
    made.block_->add(Value(block_->entries[i].key), Value(block_->entries[i].value));
  }
  return made;
}
Dict View<>::deep_copy() const {
  Dict made(DictBlock::make(block_->opened().size));
  for (size_t i = 0; i < block_->size; ++i) {
    made.block_->add(Value(block_->entries[i].key), block_->entries[i].value.deep_copy());
  }
  return made;
}
bool View<>::equals(const View& other) const {
  return block_ == other.block_ || DictBlock::equal(*block_, *other.block_);
}

Dict Dict::for_size(size_t members) {
  return Dict(DictBlock::make(members));
}
Dict& Dict::operator=(Dict other) noexcept {
  std::swap(block_, other.block_);
  return *this;
}
Value* Dict::find(std::string_view key) {
  return block_->find(key);
}
Value& Dict::slot(std::string_view key) {
  Value* value = block_->find(key);
  return value ? *value : block_->add(Value(key), Value());
}
void Dict::set(std::string_view key, Value value) {
  set_member(*block_, key, std::move(value));
}
bool Dict::remove(std::string_view key) {
  return block_->remove(key);
}
void Dict::clear() {
  block_->clear();
}
List Dict::own_list(std::string_view key) {
  return slot(key).own_list();
}
Dict Dict::own_dict(std::string_view key) {
  return slot(key).own_dict();
}
double Dict::add(std::string_view key, double amount) {
  Value& value = slot(key);
  const double sum = value.num() + amount;
  value = sum;
  return sum;
}
void Dict::merge(const View<>& other) {
  if (same(other)) return;
  for (auto [key, value] : other) set(key, value);
}
Dict::Iterator<Dict::Entry, Dict::Item> Dict::begin() {
  return {block_->opened().entries};
}
Dict::Iterator<Dict::Entry, Dict::Item> Dict::end() {
  const DictBlock& block = block_->opened();
  return {block.entries + block.size};
}

// ── Numbers ─────────────────────────────────────────────────────────────────────────────────────

int64_t to_whole(double number, int64_t otherwise) {
  if (!std::isfinite(number)) return otherwise;
  // 2^63 itself is a real, the largest whole number is not.
  if (number >= 9223372036854775808.0) return INT64_MAX;
  if (number < -9223372036854775808.0) return INT64_MIN;
  return static_cast<int64_t>(number);
}

int64_t to_nearest(double number, int64_t otherwise) {
  return to_whole(std::round(number), otherwise);
}

std::string number_text(double number) {
  char buffer[40];
  if (std::abs(number) < 1e15 && number == std::trunc(number)) {
    const auto end =
        std::to_chars(buffer, buffer + sizeof(buffer), static_cast<int64_t>(number)).ptr;
    return std::string(buffer, end);
  }
  const auto end = std::to_chars(buffer, buffer + sizeof(buffer), number).ptr;
  return std::string(buffer, end);
}

}  // namespace kelbrin
