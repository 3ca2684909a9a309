// One of several: a segmented switch for settings and filters, and the tabs of a page.
//
//   auto* tabs = page->add<TabStrip>();
//   tabs->set_items({{"build", "Building"_t}, {"train", "Training"_t}});  // chooses the first one
//   tabs->selected.connect(this, &FactoryPage::show_tab);
//
// Connect before `set_items` to hear of the first choice too.
#pragma once

#include "engine/button.h"
#include "engine/containers.h"

namespace kelbrin {

struct Option {
  std::string id;
  Text title;
  TextureRef icon = {};  // tabs only
};

// Shared by both: buttons by id, of which one is chosen.
class Selector : public Panel {
 public:
  // Chooses the first one.
  void set_items(std::vector<Option> options);
  void select(const std::string& id);
  const std::string& current() const { return current_; }

  Signal<const std::string&> selected;
  Signal<> selected_again;  // a press on the chosen one: leads back to the top of its content

 protected:
  struct Entry {
    std::string id;
    Button* button;
  };
  Selector();
  const std::vector<Entry>& entries() const { return entries_; }
  Button* entry(std::string_view id) const;
  virtual void build(Button& button, const Option& option) = 0;
  virtual void show_chosen(Button& button, bool on) = 0;
  virtual void changed() {}

 private:
  Row* row_;
  std::vector<Entry> entries_;
  std::string current_;
};

// Hidden while there is nothing to choose from.
class Segmented : public Selector {
 public:
  Segmented();
  std::string_view kind() const override { return "Segmented"; }

 protected:
  void build(Button& button, const Option& option) override;
  void show_chosen(Button& button, bool on) override;
  void changed() override;
};

// All captions share the largest size at which each of them fits. Icons stand above them, in low
// views beside them.
class TabStrip : public Selector {
 public:
  static constexpr int TAB_ON_PX = 60, TAB_OFF_PX = 60;  // heights
  static constexpr int ICON_PX = 44;                     // added by an icon
  static constexpr int FONT_PX = 24, FONT_MIN_PX = 17;

  std::string_view kind() const override { return "TabStrip"; }
  // Look of the chosen tab.
  TabStrip* on_look(std::string_view look);
  // Off: the chosen tab has no arrow below it.
  TabStrip* arrow(bool on) { return arrow_ = on, this; }
  // 0: none; below 0: a plain dot.
  void set_badge(std::string_view id, int count);

 protected:
  void build(Button& button, const Option& option) override;
  void show_chosen(Button& button, bool on) override;
  void changed() override { fit_shape(); }
  void on_enter() override;

 private:
  void fit_shape();
  void fit_captions();
  std::string on_look_ = "SectionTabOn";
  bool arrow_ = true;
  bool fitting_ = false;
};

}  // namespace kelbrin
