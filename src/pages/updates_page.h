// Which content was downloaded, and when. Going back leads to the settings, from where the page is
// opened.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

class UpdatesPage : public Page {
 public:
  Text info_text() const override;
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  void fill();
  PageBody* body_;
};

}  // namespace kelbrin
