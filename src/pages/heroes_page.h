// The player's heroes: all of them with their skills, the lineup that leads the troops, recruiting.
#pragma once

#include "game/rules/hero_rules.h"
#include "kit/page_body.h"
#include "kit/selectors.h"
#include "shell/page.h"

namespace kelbrin {

struct Hero;
namespace HeroRules {
struct RecruitMode;
}

// Opened with {tab}: "roster", "squad" or "recruit". Its inner views are these, the choice of one
// more hero for the lineup, and each hero's id for his card.
class HeroesPage : public Page {
 public:
  Text info_text() const override;
  bool go_back() override { return body_->back_to(tabs_->current()); }

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_roster();

  void show_hero(const Hero& hero);
  void show_training(const Hero& hero);
  void show_skills(const Hero& hero);

  void show_lineup();
  void show_place(Element* places, std::string_view hero, bool free_heroes);
  void show_free_heroes();

  void show_recruiting();
  void show_results();
  void show_mode(Element* modes, const HeroRules::RecruitMode& mode, Text title);
  Task<> recruit(std::string mode, int64_t times);

  PageBody* body_;
  TabStrip* tabs_;
  Views<HeroRules::RecruitPull> results_;  // of the last recruiting on this page
};

}  // namespace kelbrin
