#include "pages/purchase.h"

#include "game/catalogue/items.h"
#include "game/i18n.h"
#include "kit/page_body.h"
#include "kit/ui_kit.h"
#include "shell/client.h"
#include "shell/page.h"

namespace kelbrin {

Task<> buy(CommandName command, Edit<CommandArgs> offer, std::string item) {
  if (co_await game().request(command, std::move(offer))) {
    game().notice(I18n::fmt("Bought: %s"_t, {Items::name_of(item)}));
  }
}

void lead_to_backpack(Page& page, PageBody& body) {
  body.decide("Backpack"_t, UiKit::DARK)->on_press([&page, &body] {
    const Dict with{{"tab", body.view()}};
    page.page_requested("screen.inventory",
                        {{"from", std::string_view(page.section_id)}, {"with", with}});
  });
}

}  // namespace kelbrin
