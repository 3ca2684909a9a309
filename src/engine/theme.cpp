// Looks, what they derive, and the items that a control finds.
#include "engine/theme.h"

#include <algorithm>

namespace kelbrin {

namespace {
uint64_t key_of(ItemName name, size_t type) {
  return uint64_t{name.hash} << 3 | type;
}
}  // namespace

Theme& theme() {
  static Theme all;
  return all;
}

void Box::changed() const {
  theme().changed();
}

void LookItems::set(ItemName name, Item item) {
  const uint64_t key = key_of(name, item.index());
  const auto place = std::ranges::lower_bound(entries_, key, {}, &Entry::key);
  if (place != entries_.end() && place->key == key) {
    place->item = std::move(item);
  } else {
    entries_.insert(place, {key, std::move(item)});
  }
}

void LookItems::remove(ItemName name, size_t type) {
  std::erase_if(entries_,
                [key = key_of(name, type)](const Entry& entry) { return entry.key == key; });
}

const LookItems::Item* LookItems::find(ItemName name, size_t type) const {
  const uint64_t key = key_of(name, type);
  const auto place = std::ranges::lower_bound(entries_, key, {}, &Entry::key);
  return place != entries_.end() && place->key == key ? &place->item : nullptr;
}

void LookItems::fill_from(const LookItems& other) {
  for (const Entry& entry : other.entries_) {
    const auto place = std::ranges::lower_bound(entries_, entry.key, {}, &Entry::key);
    if (place == entries_.end() || place->key != entry.key) entries_.insert(place, entry);
  }
}

Look& Look::from(std::string_view other) {
  base_ = other;
  theme().changed();
  return *this;
}

Look& Look::set(std::string_view item, LookItems::Item value) {
  items_.set(item, std::move(value));
  theme().changed();
  return *this;
}

Look& Look::drop_constant(std::string_view item) {
  items_.remove(item, LookItems::Item(0).index());
  theme().changed();
  return *this;
}

Look& Theme::look(std::string_view name) {
  const auto found = looks_.find(name);
  if (found != looks_.end()) return *found->second;
  return *looks_.emplace(name, std::make_unique<Look>(std::string(name))).first->second;
}

const Look* Theme::find(std::string_view name) const {
  const auto found = looks_.find(name);
  return found == looks_.end() ? nullptr : found->second.get();
}

void Theme::changed() {
  ++version_;
  resolved_.clear();
}

void Theme::collect(std::string_view name, LookItems& into) const {
  // Looks that derive from each other in a ring end here.
  constexpr int DEEPEST = 16;
  for (int depth = 0; depth < DEEPEST && !name.empty(); ++depth) {
    const Look* look = find(name);
    if (!look) return;
    into.fill_from(look->items_);
    name = look->base();
  }
}

const LookItems& Theme::resolve(std::string_view look, std::string_view kind) {
  const uint64_t key = uint64_t{text_hash(look)} << 32 | text_hash(kind);
  const auto found = resolved_.find(key);
  if (found != resolved_.end()) return found->second;
  LookItems& items = resolved_[key];
  collect(look, items);
  collect(kind, items);
  return items;
}

}  // namespace kelbrin
