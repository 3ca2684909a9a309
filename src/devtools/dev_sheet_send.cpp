// Sending the shown tab to the developer host.
#include "content/content_pack.h"
#include "core/format.h"
#include "core/text.h"
#include "devtools/dev_sheet.h"
#include "devtools/mark_reports.h"
#include "engine/waits.h"

namespace kelbrin {

// The marks travel with the tab that puts them.
void DevSheet::count_changes() {
  const auto page = pages_.find(last_tab_);
  if (page == pages_.end() || !page->second.send) return;
  const int64_t count = changes();
  page->second.send->text(count > 0 ? fill("Отправить вкладку (%d)", {count})
                                    : std::string("Отправить вкладку"));
}

int64_t DevSheet::changes() const {
  const bool marks = last_tab_ == "service" && marks_;
  return current().payload().count + (marks ? int64_t(marks_->marks_count()) : 0);
}

void DevSheet::ask_to_send() {
  if (busy_) return;
  const int64_t count = changes();
  ask({.title = "Отправка",
       .tile = false,
       .body = fill("Отправить вкладку «%s» агенту?", {current().label}),
       .note = count > 0 ? fill("Изменено: %d — уйдут снимок экрана и эти числа.", {count})
                         : std::string("Изменений нет — уйдут снимок экрана и заметка."),
       .action = "Отправить",
       .role = UiKit::RED,
       .cancel = "Cancel"_t},
      [this] { start(send()); });
}

Dict DevSheet::report() const {
  const std::string note = trimmed(note_->text());
  List marks;
  if (last_tab_ == "service" && marks_) {
    marks = marks_->marks();
  } else if (!items_.last_point().empty()) {
    marks.add(Dict{{"n", 1},
                   {"note", note.empty() ? "Настройка" : "Настройка: " + note},
                   {"info", items_.last_point()}});
  }
  Dict report = MarkReports::head();
  report.set("marks", marks);
  report.set("note", note);
  report.set("selected", items_.chosen());
  report.set("tab", last_tab_);
  report.set("tune", current().payload().tune);
  return report;
}

Task<> DevSheet::send() {
  if (busy_) co_return;
  busy_ = true;
  hide_hint();
  const bool with_marks = last_tab_ == "service" && marks_;
  if (with_marks) marks_->commit();
  const View<> written = report();
  std::vector<Element*> hidden = {root_};
  if (marks_) std::ranges::copy(marks_->bars(), std::back_inserter(hidden));
  const Pixels shot = co_await MarkReports::shoot(std::move(hidden));
  flash("отправляю…");
  const auto outcome =
      co_await MarkReports::get().send(ContentPack::dev_host(), MarkReports::body(written, shot));
  busy_ = false;
  using Outcome = MarkReports::Outcome;
  if (outcome != Outcome::LOST && with_marks && marks_) marks_->clear_marks();
  flash(outcome == Outcome::SENT     ? "отправлено агенту (build/marks/…)"
        : outcome == Outcome::QUEUED ? "сервер разработки не ответил — ждёт в телефоне, уйдёт со "
                                       "следующей отправкой"
                                     : "не отправлено и не сохранено: нет места или доступа");
  count_changes();
}

}  // namespace kelbrin
