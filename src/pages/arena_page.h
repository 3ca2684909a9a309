// Ranked duels: the ranking, the search for an opponent, and the tank that goes into battle.
#pragma once

#include "core/build_facts.h"
#include "kit/page_body.h"
#include "kit/selectors.h"
#include "shell/page.h"

namespace kelbrin {

class ArenaPage : public Page {
 public:
  static constexpr double REFRESH = 10;  // seconds from one request for the ranking to the next

  // Debug builds show an invented ranking with "--arena-demo".
  explicit ArenaPage(bool debug = DEBUG_BUILD) : debug_(debug) {}
  Text info_text() const override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_tank();
  void show_ranking();
  void show_own_place();
  void show_challenge();
  std::unique_ptr<TabStrip> tank_picker();

  PageBody* body_;
  const bool debug_;
  bool online_ = false;  // as the page was opened, whatever becomes of the link
};

}  // namespace kelbrin
