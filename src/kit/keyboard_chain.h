// One on-screen keyboard for all text fields of a form: it stays up while the focus moves from
// field to field.
#pragma once

#include <vector>

#include "engine/element.h"
#include "engine/text_field.h"

namespace kelbrin {

class KeyboardChain : public Element {
 public:
  static KeyboardChain* attach(Element* host, const std::vector<TextField*>& fields);
  std::string_view kind() const override { return "KeyboardChain"; }

  Signal<TextField*> shown;  // the keyboard was asked for, for this field

 protected:
  void on_leave() override;

 private:
  explicit KeyboardChain(const std::vector<TextField*>& fields);
  void begin(TextField& field);
  void show(TextField& field);
  void hide_unless_edited();

  std::vector<Weak<TextField>> fields_;
  bool open_ = false;
  int shown_kind_ = -1;
};

}  // namespace kelbrin
