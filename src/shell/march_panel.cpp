#include "shell/march_panel.h"

#include "core/message_id.h"
#include "engine/picture.h"
#include "engine/range.h"
#include "game/rules/march_rules.h"
#include "kit/png_tex.h"
#include "kit/popups.h"
#include "kit/refresh.h"
#include "kit/selectors.h"
#include "kit/ui_kit.h"
#include "shell/client.h"
#include "shell/hud_badge.h"
#include "shell/hud_layout.h"
#include "shell/march_rows.h"

namespace kelbrin {

namespace {

using namespace UiKit;

constexpr double ROW_H = 62, MAX_ROWS_H = 470;
constexpr double BLEED = 16;       // of the body, beyond the edge of the view
constexpr double TAB_OVERLAP = 2;  // of handle and body

// One thing to look at. It stays when the list is filled again, so that no tap gets lost.
class DrawerEntry : public Button {
 public:
  DrawerEntry() {
    constexpr double ICON = 48;
    look("DrawerRow")->least({0, ROW_H});
    Row* line = add<Row>()->gap(10)->fill({6, 0, 10, 0});
    line->pointer(Pointer::IGNORE);
    icon_ = line->add(UiKit::icon(nullptr, ICON))->fit_y(Fit::CENTRE);
    Column* texts = line->add<Column>()->gap(0)->align(Fit::CENTRE)->expand_x();
    texts->pointer(Pointer::IGNORE);
    title_ = texts->add(label({}, TITLE))->font(Font::bold())->ellipsis();
    title_->resized.connect(*this, [this] { fit(title_, TITLE); });
    Row* about = texts->add<Row>()->gap(8);
    about->pointer(Pointer::IGNORE);
    text_ = about->add(label({}, TEXT_SIZE, DIM))->ellipsis();
    text_->expand_x()->resized.connect(*this, [this] { fit(text_, TEXT_SIZE); });
    time_ = about->add(label({}, TEXT_SIZE, DIM));
    bar_ = texts->add<ProgressBar>(0, 1)->look("DrawerBar")->least({0, 6});
  }
  std::string_view kind() const override { return "DrawerEntry"; }
  const std::string& target() const { return target_; }
  // An entry shows one row after another: where it leads is what a press means.
  PressMark press_mark() const override {
    return PressMark([] {}, target_);
  }

  void show(const DrawerRow& row) {
    target_ = row.target;
    title_->text(row.title);
    fit(title_, TITLE);
    text_->text(row.text);
    fit(text_, TEXT_SIZE);
    time_->text(row.time)->visible(!row.time.empty());
    if (row.icon != icon_path_) {
      icon_path_ = row.icon;
      icon_->texture(row.icon.empty() ? nullptr : PngTex::load_png(row.icon));
    }
    bar_->visible(row.share >= 0);
    if (row.share < 0) return;
    bar_->value(row.share);
    if (row.color == color_) return;
    color_ = row.color;
    bar_->own("fill", std::make_shared<FlatBox>(BoxLook{.fill = color_, .radius = {3, 3, 3, 3}}));
  }

 private:
  static constexpr int TITLE = 20, TEXT_SIZE = 18, LEAST = 13;  // letters

  // Long names get smaller letters: how many there are stands behind them.
  static void fit(Label* label, int letters) {
    TextStyle style = label->text_style();
    style.size = float(letters);
    const double width = text_size(label->text().shown(), style).x;
    label->font_size(fitting_size(letters, width, label->size().x, LEAST));
  }

  Picture* icon_;
  Label *title_, *text_, *time_;
  ProgressBar* bar_;
  std::string target_, icon_path_;
  Color color_{0, 0, 0, 0};
};

}  // namespace

MarchPanel::MarchPanel() {
  pointer(Pointer::IGNORE);
  cover_ = add<Control>()->pointer(Pointer::IGNORE)->visible(false);
  body_ =
      add<Panel>()->look("DrawerBody")->name("DrawerBody")->pointer(Pointer::STOP)->visible(false);
  content_ = body_->add<Margins>();
  Column* column = content_->add<Column>()->gap(8);
  pages_ = column->add<Segmented>();
  pages_->set_items({{std::string(PAGE_BASE), "Base"_t}, {std::string(PAGE_WORLD), "World"_t}});
  scroll_ = column->add<ScrollArea>();
  list_ = scroll_->add<Column>()->gap(6);
  empty_ = column->add(label({}, 21, DIM, true))->align(TextAlign::CENTRE);

  handle_ = add<Button>()->look("DrawerHandle")->name("DrawerHandle");
  handle_->icon_side(Button::Icon::RIGHT)->icon_fits()->own("icon_max_width", 28);
  handle_->on_press([this] { set_open(!open_); });
  count_ = handle_->add<Control>()->fill()->pointer(Pointer::IGNORE);
  refresh_ = add<Refresh>([this] { list_rows(); });
}

void MarchPanel::on_ready() {
  pages_->selected.connect(*this, [this](const std::string& page) {
    page_ = page;
    refresh();
  });
  UiCover::add(cover_);
  UiCover::add(handle_);
  TapOutside::attach(body_, [this] { set_open(false); }, {handle_});
  refresh();
}

// ── Place ───────────────────────────────────────────────────────────────────────────────────────

void MarchPanel::fit(Vec2 view, const Edges& safe) {
  fill();
  const Rect room = hud_room(HudPart::DRAWER, view, safe);
  room_ = {0, room.y, room.right(), room.h};
  content_->margins({static_cast<float>(room.x), 0, 0, 0});
  handle_room_ = hud_room(HudPart::HANDLE, view, safe);
  slide_.stop();  // it leads to where the drawer stood in the view before
  body_->visible(open_);
  place_now();
  fit_body();
}

// As high as its rows, as far as there is room.
void MarchPanel::fit_body() {
  if (!in_tree()) return;
  constexpr double EMPTY_H = 120;
  const double width = room_.w + BLEED;
  scroll_->least({0, 0});
  empty_->least({0, EMPTY_H});
  if (scroll_->visible()) {
    const double inner =
        width - body_->look_box("panel")->margin_size().x - content_->margins().left;
    const double room = room_.h - body_->least_height(width);
    scroll_->least({0, std::min({list_->least_height(inner), MAX_ROWS_H, room})});
  }
  const Edges before = body_->offsets();
  Edges offsets = before;
  offsets.top = static_cast<float>(room_.y);
  offsets.bottom = static_cast<float>(room_.y + body_->least_height(width));
  body_->offsets(offsets);
  cover_->place({0, offsets.top, room_.w, offsets.bottom - offsets.top});
  if (offsets != before) changed();
}

bool MarchPanel::covers(const Rect& room) const {
  const Edges& body = body_->offsets();
  return open_ && room.overlaps({0, body.top, room_.w, body.bottom - body.top});
}

void MarchPanel::place_now() {
  constexpr double SHADOW = 8;
  const double right = open_ ? room_.w : -SHADOW;
  Edges place = body_->offsets();
  place.left = static_cast<float>(right - room_.w - BLEED);
  place.right = static_cast<float>(right);
  body_->offsets(place);
  cover_->visible(open_);
  // Closed it reaches to the edge of the view, also where the device takes some of that.
  const double width = open_ ? handle_room_.w : handle_room_.right();
  handle_->place({(open_ ? room_.w : 0) - TAB_OVERLAP, handle_room_.y, width, handle_room_.h});
  handle_->icon(Texture::load(open_ ? "ui/icons/chevron_left.svg" : "ui/icons/chevron_right.svg"));
}

void MarchPanel::set_open(bool open) {
  if (open == open_) return;
  slide_.stop();
  const Edges body = body_->offsets(), handle = handle_->offsets();
  open_ = open;
  place_now();
  body_->visible(true);
  if (open_) refresh();
  const auto slide = [this](Control* part, const Edges& from) {
    const Edges to = part->offsets();
    slide_.to(left_of(part), to.left, SLIDE_SEC, Curve::CUBIC_OUT)
        .from(from.left)
        .to(right_of(part), to.right, SLIDE_SEC, Curve::CUBIC_OUT)
        .from(from.right);
  };
  slide_ = animate(this);
  slide(body_, body);
  slide(handle_, handle);
  slide_.then([this] { body_->visible(open_); });
  changed();
}

// ── Content ─────────────────────────────────────────────────────────────────────────────────────

void MarchPanel::show_page(std::string_view page) {
  page_ = page;
  pages_->select(page_);
  refresh();
}

void MarchPanel::refresh() {
  look_for_new_squads();
  if (open_) refresh_->ask();
}

void MarchPanel::look_for_new_squads() {
  std::set<int64_t> present;
  for (const View<March> march : MarchRules::marches(game().core))
    present.insert(march.whole("id"));
  const bool fresh = knows_squads_ && !std::ranges::includes(squads_, present);
  knows_squads_ = true;
  squads_ = std::move(present);
  show_badge(count_, int64_t(squads_.size()), true);
  if (!fresh) return;
  tree()->input().surprise();
  show_page(PAGE_WORLD);
  set_open(true);
}

void MarchPanel::list_rows() {
  const GameCore& core = game().core;
  const bool at_home = page_ == PAGE_BASE;
  const std::vector<DrawerRow> rows = at_home ? DrawerRows::base(core) : DrawerRows::world(core);
  for (size_t i = 0; i < rows.size(); ++i) {
    Element* present = i < list_->child_count() ? list_->children()[i] : nullptr;
    const bool is_heading = !rows[i].head.empty();
    if (present && present->is(Kind::LABEL) != is_heading) {
      present->free();
      present = nullptr;
    }
    if (is_heading) {
      auto* heading = present ? static_cast<Label*>(present)
                              : list_->add(label({}, 18, GOLD), int(i))->font(Font::bold());
      heading->text(rows[i].head);
      continue;
    }
    auto* entry = static_cast<DrawerEntry*>(present);
    if (!entry) {
      entry = list_->add(std::make_unique<DrawerEntry>(), int(i));
      entry->pressed.connect(*entry, [this, entry] { goto_requested(entry->target()); });
    }
    entry->show(rows[i]);
  }
  while (list_->child_count() > rows.size()) list_->children().back()->free();
  scroll_->visible(!rows.empty());
  empty_->visible(rows.empty())
      ->text(at_home ? Text("No queues, all collected."_t)
                     : Text("No squads out. Squads are sent from the world map."_t));
  fit_body();
}

}  // namespace kelbrin
