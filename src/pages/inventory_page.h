// The backpack: items by category, what the chosen one is for, and using it.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {item}, with {tab} of a category, or with nothing.
class InventoryPage : public Page {
 public:
  // Opens it in place of that page, at an item. Back leads there again, opened with `with`.
  static void open_from(Page& page, std::string_view item, const View<PageParams>& with);

  Text info_text() const override;
  bool go_back() override { return return_to_opener(); }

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
