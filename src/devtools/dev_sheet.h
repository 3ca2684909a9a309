// The developer sheet: pulled over whatever is on screen, to tune it, to jump to what is worth
// looking at, and to report what was found. Closing it leaves every tuned value in force.
//
// Its tabs are tables of rows (dev_tabs.h). It lies beside the scenes, so it stays open when they
// change.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "devtools/dev_items.h"
#include "devtools/dev_switch.h"
#include "devtools/dev_tabs.h"
#include "devtools/late_save.h"
#include "devtools/mark_panel.h"
#include "engine/animation.h"
#include "engine/layer.h"
#include "engine/scroll_area.h"
#include "engine/text_field.h"
#include "kit/modal_card.h"

namespace kelbrin {

class DevSheet : public Layer {
 public:
  static constexpr double HEIGHT = 1.0 / 3;  // share of the view that it covers when not full

  // In a debug build, for who plays offline or is an administrator, without "--clean".
  static bool allowed();
  // Closes the open one, or opens one where that is allowed.
  static void toggle();
  static DevSheet* open() { return instance_; }
  // What all stores hold that differs from the code.
  static Dict report_tune();

  DevSheet();
  std::string_view kind() const override { return "DevSheet"; }
  void close() { free(); }

  void select_tab(std::string_view id);
  const std::string& tab() const { return last_tab_; }
  // Has every row in view read its value anew.
  void refresh();
  // A line at the top of the screen, for a few seconds or until the next one.
  void flash(const std::string& text);
  void status(const std::string& text) { status_->text(text)->visible(!text.empty()); }
  void ask(const ModalCardData& question, std::function<void()> action);
  // Closes the sheet and goes to a scene, behind the curtain or at once.
  void leave_for(std::string_view scene, bool curtain = true);

  // The water's look has changed: it is to be kept.
  void keep_water() { water_save_->ask(); }
  void reset_water();
  DevItems& items() { return items_; }
  // Null while no marks are put.
  IsoV2MarkPanel* marks() const { return marks_.get(); }
  void put_marks(bool on);

 protected:
  void on_enter() override;
  void on_leave() override;
  void on_frame(double seconds) override;
  void on_early_input(InputEvent& event) override;

 private:
  struct Taps;
  // What one tab shows; made when it is first selected.
  struct Page {
    ScrollArea* area = nullptr;
    Column* place = nullptr;  // of the lists
    std::vector<DevChip> chips;
    std::vector<Button*> buttons;  // by chip, like the lists
    std::vector<DevList*> lists;   // null until seen
    DevList* closing = nullptr;
    Button* send = nullptr;
    size_t chip = 0;
  };

  const DevTab& current() const;
  void build_top();
  void build_sheet();
  void build_header(Column* column);
  void build_page(const DevTab& tab, Page& page);
  void choose_chip(size_t chip);  // of the shown tab
  void show_chip(Page& page, size_t chip);
  DevList* add_list(const std::vector<DevRow>& rows, Element* place);

  double full_top() const;
  void place(bool gliding);
  void set_full(bool on);
  void update_taps();
  void update_top();
  int64_t changes() const;  // that the shown tab's report would carry
  void count_changes();
  void show_hint(Control* sign, std::string_view text);
  void hide_hint();

  void ask_to_send();
  Task<> send();
  Dict report() const;

  static inline DevSheet* instance_ = nullptr;
  // For the rest of the run.
  static inline std::string last_tab_ = "view";
  static inline std::map<std::string, std::string, std::less<>> last_chip_;
  static inline bool full_ = false;

  LateSave* water_save_;
  Control* root_;
  Panel* top_;
  Label* status_;
  TextField* note_;
  Panel* sheet_;
  ScrollArea* strip_;
  Column* pages_host_;
  Panel* hint_;
  Label* hint_text_;
  ModalCard* question_;
  std::function<void()> answer_;
  std::vector<Button*> tabs_;
  std::map<std::string, Page, std::less<>> pages_;

  Animation slide_;
  double grabbed_top_ = 0;
  double flash_end_ = 0;                 // on the tree's clock; 0: none
  Weak<Control> hint_of_, hint_closed_;  // its sign; the one whose hint the running press closed
  bool busy_ = false;

  DevItems items_;
  Weak<IsoV2MarkPanel> marks_;
};

}  // namespace kelbrin
