// What lies below the title bar of a page: tabs that stay, what scrolls, and the decisive buttons
// at the foot, where the thumb is. The page fills it again whenever its matter has changed; scroll
// place, pressed finger and edited text survive that. It stays above an on-screen keyboard.
//
//   void HeroesPage::on_ready() {
//     body_ = add<PageBody>([this] { fill(); });
//     body_->refresh_on(game().changed, {ChangeTopic::HEROES, ChangeTopic::ALL});
//     body_->open("hub");
//   }
//   void HeroesPage::fill() {
//     if (body_->view() == "hub") …
//     Column* about = UiKit::card(body_->side());
//     body_->column()->add(UiKit::heading("Skills"_t));
//     body_->decide("Recruit"_t, UiKit::GREEN)->on_press([this] { recruit(); });
//   }
//   bool HeroesPage::go_back() { return body_->back_to("hub"); }
//
// From 960 units on, `side` stands beside `column` and each of them scrolls by itself; a foot with
// numbers spans both, numbers left, buttons right. In narrower views all of it lies above each
// other. The gaps and edges of each shape stand in page_room.h.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/scroll_area.h"
#include "kit/page_foot.h"
#include "kit/refresh.h"
#include "kit/ui_kit.h"
#include "kit/view_shape.h"

namespace kelbrin {

class PageBody : public Column {
 public:
  // In view units.
  static constexpr double LINE_WIDTH = 1080;  // lines get hard to read beyond
  static constexpr double SIDE_LEAST = 376, SIDE_MOST = 600;
  // Of side and column together on desktops: longer rows are hard to follow. Phones use all they
  // have.
  static constexpr double DESK_WIDTH = 1280;
  static constexpr double BOTH_WIDTH = 912;  // side and column beside each other need it at least

  explicit PageBody(std::function<void()> fill);
  std::string_view kind() const override { return "PageBody"; }
  // Lets a single column get as wide as side and column together: for grids.
  PageBody* full_width(bool on);
  // Is there room for a side beside the column? The page is filled again when that changes, or the
  // shape of the view.
  bool has_columns() const { return has_columns_; }
  // Of the width, when the side stands beside the column.
  PageBody* side_share(double share);
  // Off: the foot takes no room, whatever lies in it.
  PageBody* with_foot(bool on);

  Column* head() const { return head_; }      // above what scrolls; the only part that stays
  Column* side() const { return side_; }      // what the page is about
  Column* column() const { return column_; }  // what one chooses from, and everything else
  // What may leave the view first: explanations, choices that are rarely changed. Last in the side,
  // or below everything.
  Column* more() const { return more_; }
  // What decides, beside or above the buttons: numbers, and the reason why something cannot be.
  Column* foot() const { return foot_->numbers(); }
  // Adds a decisive button; several share the width.
  Button* decide(Text text, std::string_view role);
  // In place of such a button whose deed is done: the others stay where they are.
  void decided(Text text);

  // Puts an element into its place: the one of that key from the last filling, or a new one. For
  // what moves by itself and must not begin anew whenever something else has changed:
  //   body_->keep("heavy", column, [&] { return std::make_unique<ModelPicture>(…); });
  template <class Make>
  auto* keep(const std::string& key, Element* place, Make make) {
    using T = typename decltype(make())::element_type;
    std::unique_ptr<Element> old = std::move(held_[key]);
    T* element = old ? old->as<T>() : nullptr;
    element ? place->add(std::move(old)) : element = place->add(make());
    kept_[key] = element;
    return element;
  }

  // Fills the page now, for one of its inner views. Each of them keeps its own scroll place.
  void open(std::string view = {});
  // The same from its top: for what one looks into and leaves again, like a letter.
  void enter(std::string view);
  const std::string& view() const { return view_; }
  // Opens that view unless it is open; then false.
  bool back_to(std::string_view view);
  // Fills the same view again as soon as nobody would notice (refresh.h).
  void refresh() { refresh_->ask(); }
  // Never again: the page is sliding away.
  void freeze() { refresh_->stop(); }
  // The same whenever the signal tells one of these topics, or that time has changed something;
  // none stands for all.
  PageBody* refresh_on(Signal<std::string>& changed, std::vector<std::string_view> topics = {});

  ScrollArea* area() const { return area_; }
  // By itself when something is added or the window changes. After hiding all of the head ask for
  // it, so that no gap stays.
  void fit();

 protected:
  void on_enter() override;
  void on_frame(double seconds) override;

 private:
  class Frame;
  std::array<Element*, 5> parts() const;
  void fill();
  double side_width(double room) const;
  Control* edited() const;

  std::function<void()> fill_;
  std::string view_;
  struct Place {
    Vec2 side, column;
  };
  std::map<std::string, Place, std::less<>> places_;
  std::map<std::string, Weak<Element>> kept_;
  std::map<std::string, std::unique_ptr<Element>> held_;  // of `kept_`, while the page is filled
  double side_share_ = 0.41;
  bool full_width_ = false, with_foot_ = true, has_columns_ = false, filling_ = false;
  bool filled_ = false;
  ViewShape shape_ = ViewShape::UPRIGHT;  // that the page was filled for
  double keyboard_ = 0;                   // height of the view that it covers

  Margins* head_room_;
  Column* head_;
  Margins* frame_room_;  // reaches the window's edges
  Frame* frame_;
  ScrollArea* side_area_;
  Column* side_pile_;  // its content
  ScrollArea* area_;
  Column* pile_;  // its content
  Column* side_;
  Column* column_;
  Column* more_;
  Panel* foot_plate_;
  Margins* foot_room_;
  PageFoot* foot_;
  Plate* fade_;  // over what scrolls, above a foot without ground
  Refresh* refresh_;
};

}  // namespace kelbrin
