// Particles as part of the tree.
#pragma once

#include "draw/particles.h"
#include "engine/element.h"

namespace kelbrin {

class Emitter : public Element {
 public:
  explicit Emitter(ParticleLook look = {}, uint32_t seed = 1) : particles_(std::move(look), seed) {
    frame_steps(true);
    steps_when_seen(true);
  }
  std::string_view kind() const override { return "Emitter"; }

  ParticleLook& look() { return particles_.look; }
  bool emitting() const { return particles_.emitting; }
  Emitter* emitting(bool on) {
    particles_.emitting = on;
    return this;
  }
  size_t alive() const { return particles_.alive(); }
  // Particles stay behind on the canvas when the emitter moves away from them.
  Emitter* leaves_behind(bool on) {
    leaves_behind_ = on;
    return this;
  }

 protected:
  void on_frame(double seconds) override {
    const size_t before = particles_.alive();
    if (leaves_behind_) {
      particles_.step(seconds, canvas_transform());
    } else {
      particles_.step(seconds);
    }
    if (before || particles_.alive()) redraw();
  }
  void on_draw(Canvas& canvas) override { particles_.draw(canvas); }

 private:
  Particles particles_;
  bool leaves_behind_ = false;
};

}  // namespace kelbrin
