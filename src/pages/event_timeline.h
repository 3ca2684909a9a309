// The coming seven days with a bar for every run of an event. A tap on an event's row tells its id.
#pragma once

#include <string>
#include <vector>

#include "engine/control.h"

namespace kelbrin {

class EventTimeline : public Control {
 public:
  static constexpr int DAYS = 7;
  // In view units.
  static constexpr double HEAD = 64, ROW = 78, BAR = 30, PAD = 6;

  explicit EventTimeline(const std::vector<std::string>& events);
  std::string_view kind() const override { return "EventTimeline"; }

  Signal<const std::string&> selected;

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  struct Row {
    std::string event;
    TextureRef icon;
  };
  void draw_days(Canvas& canvas) const;
  void draw_title(Canvas& canvas, const Row& row, double top) const;
  void draw_bars(Canvas& canvas, const Row& row, double top) const;

  std::vector<Row> rows_;
};

}  // namespace kelbrin
