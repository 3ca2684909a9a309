// Training troops, a tab for each class, and healing the wounded.
#pragma once

#include "kit/page_body.h"
#include "kit/selectors.h"
#include "kit/view_shape.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {tab} or {cls}: a troop class or "hospital".
class TroopsPage : public Page {
 public:
  Text info_text() const override;

 protected:
  void on_ready() override;

 private:
  ViewShape shape() const;
  void open_tab(const std::string& tab);
  void fill();

  void show_class(std::string_view cls);
  void show_tiers(std::string_view cls);
  void show_tier(std::string_view cls);
  void show_training(const std::string& troop, int64_t batch);
  void show_price(const std::string& troop);
  void add_cost(Element& place, const ResourceCost& price);

  void show_hospital();
  void show_wounded();

  // What the class tabs and the hospital have in common.
  void show_missing(Column* about, std::string_view slot, MessageId text);
  void show_job(Column* about, Text title, const std::string& timer);

  PageBody* body_;
  TabStrip* tabs_;
  Column* tiers_;       // above both columns, where there are two
  int64_t tier_ = 1;    // chosen
  int64_t count_ = 1;   // to train
  int64_t chosen_ = 0;  // by the player; up to 1 stands for a full batch
  // Of the chosen count.
  Column* price_ = nullptr;
  Label* time_ = nullptr;
  Label* power_ = nullptr;
  Button* train_ = nullptr;
};

}  // namespace kelbrin
