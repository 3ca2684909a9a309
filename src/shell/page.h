// What every page of the HUD is: the HUD makes it, sets its two fields, and puts it into the page
// window, where it builds itself. All else is optional. The body (page_body.h) holds what scrolls,
// the decisive buttons, and the second column of wide screens:
//
//   class MailPage : public Page {
//     void on_ready() override {
//       body_ = add<PageBody>([this] { fill(); });
//       body_->refresh_on(game().changed, {ChangeTopic::MAIL, ChangeTopic::ALL});
//       body_->open(params.text("id"));
//     }
//     void fill() {
//       body_->view().empty() ? show_list() : show_letter(body_->view());
//     }
//     bool go_back() override { return body_->back_to(""); }
//   };
//   scenes().add("screens/mail", {[] { return std::make_unique<MailPage>(); }});
#pragma once

#include <string>

#include "engine/containers.h"
#include "game/catalogue/pages.h"

namespace kelbrin {

class Page : public Container {
 public:
  std::string_view kind() const override { return "Page"; }

  PageName section_id;      // under which it was opened
  View<PageParams> params;  // what the opener wants

  Signal<PageName, View<PageParams>> page_requested;  // opens another page in place of this one
  Signal<PlaceName> place_requested;
  Signal<std::string> goto_requested;  // a plot of the base, or "world:" and a key
  Signal<> close_requested;
  Signal<Text> title_changed;

  // An on-screen keyboard leaves so little of a low view that the title bar has gone: what is
  // neither typed nor read then may go, too.
  Signal<bool> squeezed;

  // A hint that the info button shows; empty: none.
  virtual Text info_text() const { return {}; }
  // An icon of the page's own for the info button.
  virtual TextureRef header_action() const { return nullptr; }
  // What that button does. False: it shows the hint.
  virtual bool header_pressed() { return false; }
  // Closes a view inside the page. False: the page itself closes.
  virtual bool go_back() { return false; }

 protected:
  // Leads to the page that opened this one in its own place, if `params` tell of one.
  bool return_to_opener() {
    const PageName from = PageName::find(params.view("from"));
    if (!from.empty()) page_requested(from, params["with"]);
    return !from.empty();
  }
};

}  // namespace kelbrin
