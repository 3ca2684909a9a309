#include "pages/updates_page.h"

#include "game/i18n.h"
#include "kit/page_parts.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

Text UpdatesPage::info_text() const {
  return "What was downloaded from the developer's machine. A pack comes whole, each line "
         "describes "
         "the change it was built from."_t;
}

bool UpdatesPage::go_back() {
  page_requested("screen.settings", {});
  return true;
}

void UpdatesPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  Client::get().content.notice.connect(*body_, [this](const Text&) { body_->refresh(); });
  body_->open();
}

void UpdatesPage::fill() {
  struct Download {
    View<PackUpdate> entry;
    int times = 1;
  };
  std::vector<Download> downloads;
  for (const View<PackUpdate> entry : ContentPack::history()) {
    const bool again =
        !downloads.empty() && downloads.back().entry.text("sha") == entry.text("sha");
    again ? void(++downloads.back().times) : downloads.push_back({entry});
  }

  Column* rows = body_->column()->add<Column>()->gap(GAP_LIST);
  for (const auto& [entry, times] : downloads) {
    constexpr double MEGABYTE = 1048576;
    const std::string note = entry.text("note");
    std::string details =
        I18n::fmt("%s · %.1f MB · %s"_t,
                  {entry.text("time"), entry.num("size") / MEGABYTE, entry.text("sha")});
    if (times > 1) details += " · ×" + std::to_string(times);
    Column* about = card(rows, 4);
    about->add(label(note.empty() ? Text("Content update"_t) : Text(note), 24, TEXT, true));
    about->add(label(details, 20, DIM, true));
  }
  if (downloads.empty()) rows->add(empty("Empty for now"_t));
}

}  // namespace kelbrin
