// What threatens or calls the player right now: urgent calls, a duel challenge, raids on the base
// with its protection, rallies of the alliance.
#pragma once

#include "game/rules/war_alerts.h"
#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

class AlertsPage : public Page {
 public:
  Text info_text() const override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_call(const UrgentCall& call);
  void show_challenge();
  void show_protection();
  void show_raid(const WarAlert& alert);
  void show_rally(const WarAlert& alert);

  // A card with a picture (or none), a title and a text; answers its column, for the rows below.
  Column* add_card(std::string_view icon, Text title, const Color& color, Text text);
  void add_countdown(Column* rows, MessageId prefix, double end);

  PageBody* body_;
  Element* cards_ = nullptr;
};

}  // namespace kelbrin
