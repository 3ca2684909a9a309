// The shop: packs and diamonds for money (test purchases that charge nothing), supplies for
// diamonds, the merchant's changing stock, and what the VIP level gives.
#pragma once

#include "kit/page_body.h"
#include "pages/purchase.h"
#include "shell/page.h"

namespace kelbrin {

class Label;
class TabStrip;

// Opened with {tab}, or with nothing.
class StorePage : public Page {
 public:
  Text info_text() const override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_packs();
  void show_diamonds();
  void show_supplies();
  void show_merchant();
  void show_vip();

  PageBody* body_;
  Purchases purchases_{*this};
};

}  // namespace kelbrin
