// Timed events: a calendar of the coming week, and for each event what scores and what it gives.
#pragma once

#include "content/events.h"
#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {tab}: an event's id.
class EventsPage : public Page {
 public:
  std::string_view kind() const override { return "EventsPage"; }
  Text info_text() const override;
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_calendar();
  void add_entry(Element* place, const std::string& event, bool runs);

  void show_event(const EventKind& event);
  void show_scoring(const EventKind& event);
  void show_goals(const EventKind& event);
  void show_days(const EventKind& event);

  PageBody* body_;
};

}  // namespace kelbrin
