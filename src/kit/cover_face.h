// A face: the picture fills its parent, cut to rounded corners, under the parent's rim.
#pragma once

#include "engine/control.h"

namespace kelbrin {

class CoverFace : public Control {
 public:
  static constexpr int CORNER_STEPS = 6;

  static CoverFace* fill(Control* parent, TextureRef picture);
  explicit CoverFace(TextureRef picture = nullptr);
  std::string_view kind() const override { return "CoverFace"; }
  const TextureRef& texture() const { return texture_; }
  CoverFace* texture(TextureRef picture);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  TextureRef texture_;
};

}  // namespace kelbrin
