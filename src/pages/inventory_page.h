// The backpack: items by category, what the chosen one is for, and using it.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {item}, with {tab} of a category, or with nothing. Back leads to the page {from},
// opened with {with}.
class InventoryPage : public Page {
 public:
  Text info_text() const override;
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_item();
  void offer_use(int64_t have);
  Task<> use(std::string item, int64_t count);

  PageBody* body_;
  std::string item_;  // the chosen one
};

}  // namespace kelbrin
