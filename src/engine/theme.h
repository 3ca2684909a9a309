// The theme: looks by name, each a set of boxes, colours, numbers, fonts and pictures.
//
//   theme().look("ButtonPrimary").from("Button").box("normal", red).color("font_color", WHITE);
//   button->look("ButtonPrimary");
//
// A control finds an item in its own overrides, its look, the looks that one derives from, then the
// look of its kind ("Button") and what that derives from.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <variant>
#include <vector>

#include "core/hashes.h"
#include "draw/box.h"
#include "draw/font.h"
#include "draw/texture.h"

namespace kelbrin {

// The name of an item as a number, worked out by the compiler.
struct ItemName {
  uint32_t hash;
  constexpr ItemName(const char* name) : ItemName(std::string_view(name)) {}
  ItemName(const std::string& name) : ItemName(std::string_view(name)) {}
  constexpr ItemName(std::string_view name) : hash(text_hash(name)) {}
};

// A few items, found by name and type: "panel" as box and as colour are two.
class LookItems {
 public:
  using Item = std::variant<BoxRef, Color, int, const Font*, TextureRef>;

  void set(ItemName name, Item item);
  void remove(ItemName name, size_t type);
  template <class T>
  const T* find(ItemName name) const {
    const Item* item = find(name, type_of<T>(static_cast<Item*>(nullptr)));
    return item ? std::get_if<T>(item) : nullptr;
  }
  // Takes over what is missing here.
  void fill_from(const LookItems& other);
  bool empty() const { return entries_.empty(); }
  void clear() { entries_.clear(); }

 private:
  // Position of a type among those that an item can have.
  template <class T, class... Types>
  static constexpr size_t type_of(const std::variant<Types...>*) {
    size_t position = 0;
    (void)((std::is_same_v<T, Types> || (++position, false)) || ...);
    return position;
  }
  struct Entry {
    uint64_t key;  // type and name
    Item item;
  };
  const Item* find(ItemName name, size_t type) const;
  std::vector<Entry> entries_;  // by key
};

class Look {
 public:
  explicit Look(std::string name) : name_(std::move(name)) {}
  const std::string& name() const { return name_; }

  // Derives from another look, which may be defined later and switched while the program runs.
  Look& from(std::string_view other);
  const std::string& base() const { return base_; }
  Look& box(std::string_view item, BoxRef box) { return set(item, std::move(box)); }
  Look& color(std::string_view item, const Color& color) { return set(item, color); }
  Look& constant(std::string_view item, int value) { return set(item, value); }
  Look& drop_constant(std::string_view item);
  Look& font(const Font& font) { return set("font", &font); }
  Look& font_size(int size) { return set("font_size", size); }
  Look& picture(std::string_view item, TextureRef texture) { return set(item, std::move(texture)); }

  // This look's own items, without those it derives; null when missing.
  const int* constant(std::string_view item) const { return items_.find<int>(item); }
  BoxRef box(std::string_view item) const {
    const BoxRef* found = items_.find<BoxRef>(item);
    return found ? *found : nullptr;
  }

 private:
  friend class Theme;
  Look& set(std::string_view item, LookItems::Item value);
  std::string name_, base_;
  LookItems items_;
};

class Theme {
 public:
  // The look of that name, made when missing. References stay valid.
  Look& look(std::string_view name);
  const Look* find(std::string_view name) const;

  // All items that a control of this look and kind finds. Valid until the theme changes.
  const LookItems& resolve(std::string_view look, std::string_view kind);
  // Items of a look for drawing by hand.
  const LookItems& items(std::string_view look) { return resolve(look, {}); }

  // Counts changes. The tree passes them on at the end of the frame.
  uint32_t version() const { return version_; }
  void changed();

 private:
  void collect(std::string_view name, LookItems& into) const;
  std::map<std::string, std::unique_ptr<Look>, std::less<>> looks_;
  std::unordered_map<uint64_t, LookItems> resolved_;
  uint32_t version_ = 1;
};

// The program's one theme.
Theme& theme();

}  // namespace kelbrin
