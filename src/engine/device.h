// What the game asks of the device beside drawing, input and sound. Tests put their own device in
// place.
#pragma once

#include <string>
#include <string_view>

#include "core/geometry.h"
#include "engine/text_field.h"

namespace kelbrin {

class Device {
 public:
  virtual ~Device() = default;

  // In screen pixels. On desktops the whole window counts as safe.
  virtual Rect window() const { return {}; }
  virtual Rect safe_area() const { return window(); }
  virtual double screen_height() const { return window().h; }

  // The last text is also kept inside, for systems without a clipboard.
  virtual std::string clipboard() const { return clipboard_; }
  virtual void set_clipboard(std::string_view text) { clipboard_ = text; }
  virtual void open_address(std::string_view) {}
  virtual void vibrate(int /*milliseconds*/) {}

  struct KeyboardRequest {
    explicit KeyboardRequest(const TextField& field);
    std::string text;
    Rect field;  // in view units
    KeyboardKind kind;
    int greatest_length, selection_begin, selection_end;
  };
  virtual bool has_screen_keyboard() const { return false; }
  virtual void show_keyboard(const KeyboardRequest&) {}
  // The game itself has changed the text that is being edited.
  virtual void renew_edited(const KeyboardRequest&) {}
  virtual void hide_keyboard() {}
  virtual double keyboard_height() const { return 0; }  // in screen pixels

  virtual void show_pointer(PointerShape) {}

 private:
  std::string clipboard_;
};

Device& device();
// Puts another device in place, or none again with nullptr; answers the one before.
Device* replace_device(Device* device);

}  // namespace kelbrin
