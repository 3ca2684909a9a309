// Keeping the rows of a chat.
#include "pages/chat_log.h"

#include <algorithm>

#include "core/clock.h"
#include "core/format.h"
#include "core/text.h"
#include "kit/chat_row.h"
#include "kit/countdown.h"
#include "kit/ui_kit.h"
#include "kit/view_shape.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

constexpr double LINE_GAP = 14, LOW_LINE_GAP = 8;
constexpr double TAP_SLOP = 16;  // lines lie close, so less than elsewhere
constexpr size_t MOST_NAME = 40;

bool same_line(const ChatLine& a, const ChatLine& b) {
  return !a.id.empty() && a.id == b.id && a.at == b.at && a.text == b.text &&
         a.author == b.author && a.avatar == b.avatar;
}

}  // namespace

ChatLog::ChatLog() {
  gap(LINE_GAP);
  intro_ = add<Column>()->visible(false);
  empty_ = add(UiKit::label({}, 22, UiKit::DIM, true))->align(TextAlign::CENTRE);
  rows_ = add<Column>()->gap(LINE_GAP);
}

void ChatLog::on_enter() {
  tree()->view_resized.connect(this, &ChatLog::fit);
  fit();
}

// In a low view rows look different, so they are made anew.
void ChatLog::fit() {
  const bool low = is_low(tree()->view_size());
  if (std::exchange(low_, low) == low) return;
  rows_->gap(low ? LOW_LINE_GAP : LINE_GAP);
  const std::vector<Shown> shown = shown_;
  drop_first(shown_.size());
  for (const Shown& one : shown) add_line(one.line);
}

void ChatLog::set_lines(const std::vector<ChatLine>& lines, const Text& empty_text,
                        const Intro& intro) {
  if (intro != shown_intro_) {
    shown_intro_ = intro;
    intro_->clear();
    intro_->visible(!intro.title.empty());
    Column* about = UiKit::card(intro_, 4);
    about->add(UiKit::label(intro.title, 24))->font(Font::bold())->align(TextAlign::CENTRE);
    about->add(UiKit::label(intro.note, 20, UiKit::DIM, true))->align(TextAlign::CENTRE);
  }
  empty_->text(empty_text)->visible(lines.empty());
  rows_->visible(!lines.empty());

  drop_first(outdated(lines));
  for (size_t i = shown_.size(); i < lines.size(); ++i) add_line(lines[i]);
}

// How many lines on show have left at the top: chats keep their newest ones only. All of them when
// this is another chat, or somebody in it has another name or face.
size_t ChatLog::outdated(const std::vector<ChatLine>& lines) const {
  if (lines.empty()) return shown_.size();
  const auto first = std::ranges::find_if(
      shown_, [&lines](const Shown& shown) { return same_line(shown.line, lines.front()); });
  const size_t kept = shown_.end() - first;
  const bool goes_on =
      kept > 0 && kept <= lines.size() &&
      std::equal(first, shown_.end(), lines.begin(), [](const Shown& shown, const ChatLine& line) {
        return same_line(shown.line, line);
      });
  return goes_on ? first - shown_.begin() : shown_.size();
}

void ChatLog::drop_first(size_t count) {
  for (size_t i = 0; i < count; ++i) {
    if (shown_[i].mark) shown_[i].mark->free();
    shown_[i].row->free();
  }
  shown_.erase(shown_.begin(), shown_.begin() + static_cast<ptrdiff_t>(count));
  if (shown_.empty()) last_time_ = 0;
}

void ChatLog::add_line(const ChatLine& line) {
  Label* mark = nullptr;
  if (line.at > 0) {
    if (last_time_ == 0 || line.at - last_time_ >= PAUSE) {
      mark = rows_->add(chat_mark({}));
      UiKit::keep_current(mark, [at = line.at] { return stamp(at); });
    }
    last_time_ = line.at;
  }
  const std::string author = harmless(line.author, MOST_NAME);
  TileRow face{.id = line.author, .title = author};
  face.texture = line.mine ? Chrome::my_avatar(game().core.section<Profile>("profile"))
                           : Chrome::avatar(line.author, line.avatar);
  const ChatRow::Side side = line.mine      ? ChatRow::Side::MINE
                             : line.mention ? ChatRow::Side::MENTION
                                            : ChatRow::Side::THEIRS;
  auto* row = rows_->add<ChatRow>(side, face, line.mine ? std::string() : author,
                                  harmless(line.text), low_);
  if (!line.mine) hear_taps(*row, line);
  shown_.push_back({line, mark, row});
}

void ChatLog::hear_taps(ChatRow& row, const ChatLine& line) {
  row.pointer(Pointer::PASS);
  row.input.connect(row, [this, &row, from = line.from, author = line.author](InputEvent& event) {
    if (event.left_pressed()) press_ = event.at;
    if (!event.left_released() || event.cancelled) return;
    if (press_.distance(event.at) >= TAP_SLOP) return;
    const Label* name = row.name_label();
    const bool on_author = row.face()->covers(event.at) || (name && name->covers(event.at));
    on_author && !from.empty() ? author_opened(from, author) : author_picked(author);
  });
}

std::string ChatLog::stamp(double unix_time) {
  if (unix_time <= 0) return {};
  const auto local = [](double time) { return calendar_time(time + clock().zone_offset(time)); };
  const CalendarTime then = local(unix_time), now = local(clock().unix_time());
  const std::string hours = kelbrin::fill("%02d:%02d", {then.hour, then.minute});
  if (then.day == now.day && then.month == now.month && then.year == now.year) return hours;
  return kelbrin::fill("%02d.%02d %s", {then.day, then.month, hours});
}

}  // namespace kelbrin
