// Everything that piles up by itself and waits to be taken, one section each.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

class RewardsPage : public Page {
 public:
  Text info_text() const override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_login(Element* place);
  void show_chests(Element* place);
  void show_vip(Element* place);
  void show_trophies(Element* place);
  void show_gifts(Element* place);
  void show_mail(Element* place);
  void lead(Element* place, Text text, PageName screen, const View<PageParams>& with = {});

  PageBody* body_;
};

}  // namespace kelbrin
