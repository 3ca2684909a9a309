// Tells the player what his saved game needs him to know: it cannot be read, cannot be written, or
// is open in another program.
#pragma once

#include "engine/layer.h"
#include "kit/modal_card.h"

namespace kelbrin {

class SaveNotice : public Layer {
 public:
  SaveNotice();
  std::string_view kind() const override { return "SaveNotice"; }

 protected:
  void on_frame(double seconds) override;

 private:
  void tell(Text title, Text body, const std::string& note, Text action = "Got it"_t);

  ModalCard* card_ = nullptr;  // once there is something to tell
  bool leaving_ = false;       // the game belongs to another program
  bool told_aside_ = false, told_unsaved_ = false;
};

}  // namespace kelbrin
