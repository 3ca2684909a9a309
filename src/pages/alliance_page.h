// The player's alliance: its card, members, ranking, and what it does for him. Without one, those
// that he can join or found.
#pragma once

#include <string>
#include <vector>

#include "game/command_names.h"
#include "game/records.h"
#include "kit/page_body.h"
#include "kit/ui_items.h"
#include "pages/purchase.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {tab}: a section's id.
class AlliancePage : public Page {
 public:
  std::string_view kind() const override { return "AlliancePage"; }
  Text info_text() const override;
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  // An alliance of the list: made by players online, simulated offline.
  struct Standing {
    int64_t key;
    std::string name;  // with its tag
    int64_t power;
    View<AllianceRow> record;  // online
  };
  struct Person {
    std::string id, name;
    int64_t rank, power;
    bool online, bot, me;
  };

  void fill();
  static ViewMap<AllianceRow> founded();     // by players
  static std::vector<Standing> standings();  // the strongest first
  static std::string full_name();
  static int64_t place_among(const std::vector<Standing>& all);

  Row* add_alliance(Element* place, const TileRow& alliance, const Text& more = {});
  void show_joining();
  void show_simulated(const std::vector<Standing>& all, bool allowed);
  void show_founded(const std::vector<Standing>& all, bool allowed);
  void show_founding(bool allowed);

  void show_hub();
  void show_card();
  void show_tiles();
  void show_log(size_t most, Text title);
  void show_ranking();

  // Members, in alliance_members.cpp.
  static std::vector<Person> people();
  static int64_t own_rank();  // 0 offline
  void show_members();
  void show_applications();
  void show_call();
  void show_person(Column* rows, const Person& person, int64_t my_rank);
  void show_actions(Column* rows, const Person& person, int64_t my_rank);
  void show_leaving(size_t members, int64_t my_rank);
  static std::string lost_by_leaving();
  void send_call(const std::string& player);
  // `about` says whom it concerns, or what is lost.
  void ask(Text question, Text action, CommandName command, const View<CommandArgs>& args = {},
           const std::string& about = {});

  // What the alliance does for the player, in alliance_sections.cpp.
  void show_rallies();
  void show_rally(Element* place, const View<Rally>& rally);
  void show_help();
  void show_timer(Element* place, const std::string& timer);
  void show_tech();
  void show_gifts();
  void show_store();
  void add_help_all(Text none);

  // A tile of the hub. One without a title of its own leads to another page.
  struct Section {
    std::string_view id;
    MessageId tile;
    std::string_view icon;
    MessageId title = {};
    void (AlliancePage::*show)() = nullptr;
  };
  static const Section SECTIONS[];
  static const Section* section_of(std::string_view id);

  PageBody* body_;
  Purchases purchases_{*this};
  Column* top_ = nullptr;                       // of a section, above or beside its list
  ViewMap<AllianceRow> shown_;                  // of the alliances that players have founded
  std::string new_name_, new_tag_, call_text_;  // being typed
};

}  // namespace kelbrin
