// Choosing a number with a slider that shows it beside: soldiers of a batch or a squad, with or
// without their picture.
//
//   auto* row = card->add<AmountRow>(AmountRow::Troop{icon, "Grenadier", " · have 96"}, 96);
//   row->chosen.connect(*this, [=, this](int64_t amount) { row->show(allowed(id, amount)); });
#pragma once

#include "engine/containers.h"
#include "engine/label.h"
#include "kit/kit_slider.h"

namespace kelbrin {

class AmountRow : public Row {
 public:
  struct Troop {
    TextureRef picture;
    Text name;
    Text note = {};  // right behind the name, dimmer
  };
  AmountRow(int64_t least, int64_t greatest, int64_t amount);
  // From 0 on.
  AmountRow(Troop troop, int64_t greatest, int64_t amount = 0);
  std::string_view kind() const override { return "AmountRow"; }

  int64_t amount() const;
  void show(int64_t amount);  // raises nothing
  KitSlider* slider() const { return slider_; }

  Signal<int64_t> chosen;  // by the player

 private:
  void build(Element* place, int64_t least, int64_t greatest, int64_t amount, int font_size);
  KitSlider* slider_ = nullptr;
  Label* number_ = nullptr;
};

}  // namespace kelbrin
