#include "pages/purchase.h"

#include "game/catalogue/items.h"
#include "game/i18n.h"
#include "kit/page_body.h"
#include "kit/ui_kit.h"
#include "pages/inventory_page.h"
#include "shell/client.h"
#include "shell/page.h"

namespace kelbrin {

void Purchases::buy(CommandName command, View<CommandArgs> offer, std::string_view item) {
  page_.start(request(command, std::move(offer), std::string(item)));
}

Task<> Purchases::request(CommandName command, View<CommandArgs> offer, std::string item) {
  if (co_await game().request(command, std::move(offer))) {
    game().notice(I18n::fmt("Bought: %s"_t, {Items::name_of(item)}));
    last_ = std::move(item);
  }
}

void Purchases::lead_to_backpack(PageBody& body) {
  body.decide("Backpack"_t, UiKit::DARK)->on_press(body.view(), [this](const auto& tab) {
    InventoryPage::open_from(page_, last_, {{"tab", tab}});
  });
}

}  // namespace kelbrin
