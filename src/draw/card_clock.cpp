#include "draw/card_clock.h"

#include <algorithm>
#include <string_view>

#include "draw/gl.h"

namespace kelbrin {

namespace {
constexpr GLenum TIME_ELAPSED = 0x88BF;  // of the timer extension, in nanoseconds

bool keeps_time() {
  const auto* names = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
  return names && std::string_view(names).contains("disjoint_timer_query");
}
}  // namespace

double CardClock::seconds() {
  constexpr int MEASURED = 240;  // frames after a question
  if (frames_left_ == 0) seconds_ = 0;
  frames_left_ = MEASURED;
  return seconds_;
}

void CardClock::begin() {
  if (frames_left_ == 0) return;
  --frames_left_;
  if (context_ != gl::context()) {
    context_ = gl::context();
    able_ = keeps_time();
    asked_ = 0;
    if (able_) glGenQueries(GLsizei(questions_.size()), questions_.data());
  }
  if (!able_) return;
  read();
  running_ = asked_ < questions_.size();
  if (running_) glBeginQuery(TIME_ELAPSED, questions_[asked_]);
}

void CardClock::end() {
  if (!running_) return;
  running_ = false;
  glEndQuery(TIME_ELAPSED);
  ++asked_;
}

void CardClock::read() {
  constexpr double SHARE = 0.1;  // of the newest frame
  while (asked_ > 0) {
    GLuint told = 0, nanoseconds = 0;
    glGetQueryObjectuiv(questions_[0], GL_QUERY_RESULT_AVAILABLE, &told);
    if (!told) return;
    glGetQueryObjectuiv(questions_[0], GL_QUERY_RESULT, &nanoseconds);
    // The greatest number stands for a time that the card could not take.
    if (nanoseconds != UINT32_MAX) {
      const double last = nanoseconds * 1e-9;
      seconds_ += (last - seconds_) * (seconds_ > 0 ? SHARE : 1);
    }
    std::ranges::rotate(questions_, questions_.begin() + 1);
    --asked_;
  }
}

}  // namespace kelbrin
