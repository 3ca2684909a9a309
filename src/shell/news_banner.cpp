#include "shell/news_banner.h"

#include <algorithm>

#include "core/files.h"
#include "core/text.h"
#include "engine/tree.h"
#include "game/catalogue/resources.h"
#include "game/i18n.h"
#include "game/lang.h"
#include "game/unread_news.h"
#include "kit/png_tex.h"
#include "kit/popups.h"
#include "kit/ui_items.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {

// Heights that a card with its loot below and one with its loot beside need.
constexpr double CARD_H = 96, LINE_H = 60;

struct NewsKind {
  std::string_view id, mark;
  Color color;
};
constexpr Color GOOD{0.98f, 0.8f, 0.3f}, BAD{1, 0.42f, 0.36f}, PLAIN{0.86f, 0.9f, 0.95f};
constexpr NewsKind KINDS[] = {
    {"win", "★", GOOD},   {"loss", "✕", BAD},   {"gather", "⛏", {0.55f, 0.88f, 0.5f}},
    {"home", "⌂", PLAIN}, {"info", "!", PLAIN}, {"attack", "!", BAD}};
constexpr NewsKind OTHER{{}, "!", Chrome::TEXT};

const NewsKind& kind_of(const View<NewsItem>& item) {
  const auto found = std::ranges::find(KINDS, item.text("kind", "info"), &NewsKind::id);
  return found == std::end(KINDS) ? OTHER : *found;
}

// Servers name pictures too: only packaged ones are shown.
TextureRef picture(const std::string& path) {
  if (path.empty() || !is_safe_path(path) || !Texture::exists(path)) return nullptr;
  return PngTex::load_png(path);
}

}  // namespace

NewsBanner::NewsBanner() {
  using namespace UiKit;
  pointer(Pointer::IGNORE);
  card_ = add<Panel>()->look("NewsCard")->name("NewsCard")->anchors({0, 0, 1, 0})->visible(false);
  card_->pointer(Pointer::STOP)->pointer_shape(PointerShape::HAND);
  line_ = card_->add(row(12));
  sign_ = line_->add<Control>()->fit_y(Fit::CENTRE)->pointer(Pointer::IGNORE);
  icon_ = sign_->add(icon(nullptr, 0))->fill();
  mark_ = sign_->add(label({}, 42))->align(TextAlign::CENTRE)->fill();
  texts_ = line_->add<Column>()->gap(0)->align(Fit::CENTRE)->expand_x();
  title_ = texts_->add(label({}, 22))->font(Font::bold())->ellipsis()->shrinks();
  text_ = texts_->add(label({}, 19, Color::rgb(0xDFE7F1), true))->ellipsis()->shrinks();
  loot_ = texts_->add(row(14));
}

void NewsBanner::fit(const Rect& room) {
  if (room == room_) return;
  place(room_ = room);
  const bool low = room.h < CARD_H, slim = room.h < LINE_H;
  const double sign = slim ? 38 : low ? 46 : 56;
  card_->look(low ? "NewsLine" : "NewsCard");
  sign_->least({sign, sign});
  title_->font_size(slim ? 19 : low ? 21 : 22);
  text_->font_size(slim ? 17 : 19);
  Element& place = low ? static_cast<Element&>(*line_) : *texts_;
  if (loot_->parent() != &place) loot_->move_under(place, false);
  fill_loot();
}

void NewsBanner::on_ready() {
  UiCover::add(card_);
  lang().changed.connect(*this, [this](const std::string&) { fill_card(); });
  card_->input.connect(*this, [this](InputEvent& event) {
    if (!UiKit::tapped(event)) return;
    event.consume();
    tap();
  });
}

void NewsBanner::push(const View<NewsItem>& item) {
  waiting_.push_back(item);
  UnreadNews::thin_out(waiting_, now());
  if (!card_->visible()) next();
}

void NewsBanner::forget() {
  waiting_.clear();
  slide_.stop();
  if (card_->visible()) next();
}

void NewsBanner::next() {
  leaving_ = false;
  tree()->input().surprise();
  UnreadNews::thin_out(waiting_, now());
  if (waiting_.empty()) {
    item_ = {};
    card_->visible(false);
    frame_steps(false);
    return changed();
  }
  item_ = waiting_.front();
  waiting_.erase(waiting_.begin());
  shown_ = 0;
  fill_card();
  changed();
  constexpr float FROM = -40;
  card_->visible(true)->opacity(0)->offsets({0, FROM, 0, FROM});
  slide(1, 0, Curve::CUBIC_OUT);
  frame_steps(true);
}

void NewsBanner::slide(float opacity, double height, Curve curve) {
  slide_.stop();
  slide_ = animate(this)
               .to(opacity_of(card_), opacity, SLIDE, curve)
               .to(top_of(card_), height, SLIDE, curve)
               .to(bottom_of(card_), height, SLIDE, curve);
}

// A card below the splash or a window waits until it can be read.
void NewsBanner::on_frame(double seconds) {
  if (UnreadNews::is_over(item_, now())) return leave();
  if (UiCover::hides(*card_)) return;
  shown_ += seconds;
  if (shown_ >= HOLD) leave();
}

void NewsBanner::leave() {
  if (leaving_) return;
  leaving_ = true;
  frame_steps(false);
  slide(0, -30, Curve::CUBIC_IN);
  slide_.then([this] { next(); });
}

void NewsBanner::tap() {
  if (leaving_) return;
  const std::string target = item_.text("target");
  leave();
  if (!target.empty()) open_requested(target);
}

void NewsBanner::fill_card() {
  constexpr size_t MOST_TITLE = 80, MOST_TEXT = 200;
  const NewsKind& kind = kind_of(item_);
  title_->text(harmless(I18n::show(item_, I18n::TITLE_FIELDS), MOST_TITLE))->color(kind.color);
  text_->text(harmless(I18n::show(item_, I18n::NOTE_FIELDS), MOST_TEXT));
  const TextureRef shown = picture(item_.text("icon"));
  icon_->texture(shown)->visible(shown != nullptr);
  mark_->text(std::string(kind.mark))->color(kind.color)->visible(!shown);
  fill_loot();
}

// As much as leaves room for the text.
void NewsBanner::fill_loot() {
  constexpr size_t MOST_CHIPS = 4;
  constexpr double CHIP = 30, CHIP_W = 86, TEXT_W = 330;
  const bool beside = loot_->parent() == line_;
  const double room = beside ? room_.w - TEXT_W : room_.w;
  const size_t most = room_.h < LINE_H ? 0 : size_t(std::max(room / CHIP_W, 0.0));
  loot_->clear();
  const RewardBundle loot = item_["loot"].dict();
  std::vector<TileRow> rows = UiItems::bundle(loot);
  if (rows.size() > std::min(most, MOST_CHIPS)) rows.resize(std::min(most, MOST_CHIPS));
  for (const TileRow& item : rows) {
    Row* chip = loot_->add(UiKit::row(2));
    if (!item.icon.empty()) chip->add(UiKit::icon(PngTex::load_png(item.icon), CHIP));
    chip->add(UiKit::label("+" + Res::short_text(double(loot.whole(item.id))), 20, UiKit::GOLD))
        ->font(Font::bold());
  }
  loot_->visible(!rows.empty());
  text_->most_lines(beside || !rows.empty() ? 1 : 2);
}

}  // namespace kelbrin
