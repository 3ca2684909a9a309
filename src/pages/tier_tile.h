// A tier of troops as a tile: picture, Roman number, and how many there are or what it waits for.
#pragma once

#include "engine/button.h"
#include "engine/label.h"

namespace kelbrin {

class TierTile : public Button {
 public:
  struct Look {
    std::string icon;  // path of a picture; the numeral stands in for a missing one
    std::string_view numeral;
    Text note;
    Color tint;
    bool locked = false, chosen = false;
    bool low = false;  // less high, for low views
  };
  explicit TierTile(const Look& look);
  std::string_view kind() const override { return "Button"; }

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  const Color tint_;
  const bool chosen_;
};

}  // namespace kelbrin
