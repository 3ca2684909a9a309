// The handbook: its topics, and the text of one.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {topic}, or with nothing.
class GuidePage : public Page {
 public:
  Text info_text() const override;
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_topics();
  void add_topic(Element* place, std::string_view id, Text note = {});
  PageBody* body_;
};

}  // namespace kelbrin
