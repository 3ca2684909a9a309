#include "pages/mail_page.h"

#include <algorithm>

#include "game/catalogue/troops.h"
#include "game/i18n.h"
#include "game/rules/mail_rules.h"
#include "kit/content_button.h"
#include "kit/countdown.h"
#include "kit/modal_card.h"
#include "kit/page_parts.h"
#include "kit/selectors.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr std::string_view ALL = "all", ARCHIVE = "archive";
const std::vector<Option> TABS = {
    {"all", "All"_t}, {"report", "Reports"_t}, {"system", "System"_t}};

// An archived letter lies nowhere else.
bool lies_in(const View<Letter>& letter, std::string_view list) {
  if (MailRules::archived(letter)) return list == ARCHIVE;
  return list == ALL || list == letter.text("kind", "system");
}

bool claimed(const View<Letter>& letter) {
  return letter.flag("claimed");
}

std::string note_of(const View<Letter>& letter) {
  const double age = std::max(game().now() - letter.num("time"), 0.0);
  std::string note = I18n::fmt("%s ago"_t, {duration_text(age)});
  if (!claimed(letter)) note += I18n::text(" · has attachment"_t);
  return note;
}

std::unique_ptr<ContentButton> letter_row(const View<Letter>& letter) {
  constexpr double ICON = 44, GIFT = 52;
  const bool unread = !letter.flag("read"), battle = letter.view("kind") == "report";
  auto row = std::make_unique<ContentButton>();
  row->padding({20, 16, 20, 16})->look("Card");
  Strip* line = row->content();
  line->set_gap(18);
  line->add(icon(Texture::load(battle ? "ui/icons/bolt.svg" : "ui/icons/mail.svg"), ICON))
      ->tint(unread ? GOLD : DIM)
      ->fit_y(Fit::CENTRE);
  Column* texts = line->add<Column>()->gap(2)->align(Fit::CENTRE)->expand_x();
  texts->add(label(I18n::show(letter, I18n::TITLE_FIELDS), 24, unread ? GOLD : TEXT, true))
      ->font(Font::bold());
  keep_current(texts->add(label({}, 20, DIM, true)), [letter] { return note_of(letter); });
  if (!claimed(letter)) {
    line->add(icon(Texture::load("items/chest_common/icon.png"), GIFT))->fit_y(Fit::CENTRE);
  }
  if (unread) {
    line->add<Plate>()
        ->look("NoticeDot")
        ->least({18, 18})
        ->pointer(Pointer::IGNORE)
        ->fit_y(Fit::CENTRE);
  }
  return row;
}

void show_army(Column* card, Text title, const Color& color, const View<>& troops,
               const View<>& losses) {
  card->add(label(std::move(title), 22, color))->font(Font::bold());
  for (const auto& [troop, count] : troops) {
    std::string text = Chrome::grouped_number(count.whole());
    if (const int64_t lost = losses.whole(troop); lost > 0)
      text += " (−" + Chrome::grouped_number(lost) + ")";
    card->add(pair(Troops::name_of(troop), text, TEXT));
  }
  if (losses.empty() && !troops.empty()) card->add(label("No losses."_t, 22, DIM));
}

}  // namespace

void MailPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  tabs_ = body_->head()->add<TabStrip>();
  tabs_->set_items(TABS);
  tabs_->selected.connect(this, &MailPage::open_list);
  tabs_->selected_again.connect(*this, [this] { open_list(list_); });
  body_->refresh_on(game().changed, {ChangeTopic::MAIL, ChangeTopic::ALL});
  const int64_t wanted = params.whole("id", -1);
  MailRules::find(game().core, wanted).empty() ? open_list(list_) : open_letter(wanted);
}

void MailPage::open_list(const std::string& list) {
  list_ = list;
  letter_ = -1;
  body_->open(list_);
}

void MailPage::open_letter(int64_t id) {
  letter_ = id;
  game().act("mail_read", {{"id", id}, {"quiet", true}});
  body_->enter("letter " + std::to_string(id));
}

void MailPage::fill() {
  for (const Option& tab : TABS) {
    int unread = 0;
    for (const View<Letter> letter : game().core.list<Letter>("mail")) {
      unread += !letter.flag("read") && lies_in(letter, tab.id);
    }
    tabs_->set_badge(tab.id, unread);
  }
  tabs_->visible(list_ != ARCHIVE);
  const View<Letter> letter = letter_ < 0 ? View<Letter>() : MailRules::find(game().core, letter_);
  if (letter.empty()) letter_ = -1;  // an open one may have gone meanwhile
  letter.empty() ? show_list() : show_letter(letter);
}

// ── Lists ───────────────────────────────────────────────────────────────────────────────────────

void MailPage::show_list() {
  const bool archive = list_ == ARCHIVE;
  title_changed(archive ? "Archive"_t : "Mail"_t);
  bool any = false, deletable = false, claimable = false;
  Column* rows = body_->column()->add<Column>()->gap(GAP_LIST);
  for (const View<Letter> letter : game().core.list<Letter>("mail")) {
    if (!lies_in(letter, list_)) continue;
    any = true;
    (claimed(letter) ? deletable : claimable) = true;
    rows->add(letter_row(letter))->on_press(letter.whole("id"), [this](const auto& id) {
      open_letter(id);
    });
  }
  if (!any) rows->add(empty("No mail."_t));

  body_->decide("Delete all"_t, DARK)
      ->disabled(!deletable)
      ->on_press(archive, [this](const auto& archive) {
        if (!archive) return void(game().act("mail_delete_all"));
        ask("Clear the archive?"_t, "All archived letters will be gone for good."_t,
            [] { game().act("mail_delete_all", {{"archive", true}}); });
      });
  if (archive) return;
  body_->decide("Claim all"_t, GOLDEN)->disabled(!claimable)->on_press([] {
    game().act("mail_claim_all");
  });
}

// ── A letter ────────────────────────────────────────────────────────────────────────────────────

void MailPage::show_letter(const View<Letter>& letter) {
  title_changed(I18n::show(letter, I18n::TITLE_FIELDS));
  const View<BattleReport> report = letter.record<BattleReport>("report");
  const View<> attach = letter.dict("attach");
  // A letter alone keeps the width that reads well.
  Column* text = card(report.empty() ? body_->column() : body_->side(), GAP_TIGHT);
  text->add(label(I18n::show(letter, I18n::TITLE_FIELDS), 26, TEXT, true))->font(Font::bold());
  text->add(label(I18n::show(letter, I18n::BODY_FIELDS), 22, TEXT, true));
  if (!attach.empty()) text->add(tiles_flow(attach, 80));
  if (!report.empty()) show_battle(report);

  const int64_t id = letter.whole("id");
  body_->decide("Delete"_t, DARK)
      ->disabled(!claimed(letter) || removing_)
      ->on_press(id, MailRules::archived(letter), [this](const auto& id, const auto& archived) {
        if (!archived) return start(remove(id));
        ask("Delete forever?"_t, "The letter will be gone for good."_t,
            [this, id] { start(remove(id)); });
      });
  const bool taken = claimed(letter) && !attach.empty();
  body_->decide(taken ? "Received"_t : "Claim"_t, GOLDEN)
      ->disabled(attach.empty() || taken)
      ->on_press(id, [](const auto& id) { game().act("mail_claim", {{"id", id}}); });
}

void MailPage::show_battle(const View<BattleReport>& report) {
  const std::string result = I18n::text(report.flag("win") ? "victory"_t : "defeat"_t);
  Column* armies = section(body_->column(), I18n::fmt("Battle result: %s"_t, {result}));
  show_army(armies, "Our squad"_t, Chrome::BLUE_EDGE, report.dict("mine"), report.dict("a_losses"));
  armies->add<Plate>()->look("RowRule")->pointer(Pointer::IGNORE);
  show_army(armies, "Enemy"_t, LACK, report.dict("enemy"), report.dict("b_losses"));
}

void MailPage::ask(Text title, Text body, std::function<void()> on_yes) {
  ModalCard::ask(this, std::move(title), std::move(body), "Delete"_t, std::move(on_yes));
}

Task<> MailPage::remove(int64_t id) {
  if (std::exchange(removing_, true)) co_return;
  body_->refresh();
  const CommandResult result = co_await game().request("mail_delete", {{"id", id}});
  removing_ = false;
  if (letter_ != id) co_return;
  result ? open_list(list_) : body_->refresh();
}

// ── Ways out ────────────────────────────────────────────────────────────────────────────────────

TextureRef MailPage::header_action() const {
  return Texture::load("ui/icons/archive.svg");
}

bool MailPage::header_pressed() {
  const bool on_archive = list_ == ARCHIVE && letter_ < 0;
  open_list(on_archive ? tabs_->current() : std::string(ARCHIVE));
  return true;
}

bool MailPage::go_back() {
  if (letter_ >= 0) return open_list(list_), true;
  if (list_ == ARCHIVE) return open_list(tabs_->current()), true;
  return false;
}

}  // namespace kelbrin
