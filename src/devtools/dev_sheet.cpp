// The sheet itself: opening and closing, its tabs, its height, hints, and who gets the taps.
#include "devtools/dev_sheet.h"

#include <algorithm>

#include "core/command_line.h"
#include "core/json.h"
#include "duel/duel_balance.h"
#include "engine/tree.h"
#include "fields/field_camera.h"
#include "fields/tune.h"
#include "fields/water_look.h"
#include "kit/curtain.h"
#include "kit/dev_mode.h"
#include "kit/modal_card.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

constexpr double FLASH = 5;         // seconds
constexpr double LEAST_SEEN = 140;  // of the sheet, while it is dragged

std::unique_ptr<Label> line_of(const Color& color, int size) {
  return UiKit::label({}, size, color, true);
}

BoxRef hint_box() {
  constexpr Color GROUND{0.96f, 0.9f, 0.77f};
  return std::make_shared<FlatBox>(BoxLook{.fill = GROUND, .radius = {14, 14, 14, 14}},
                                   Edges::all(14));
}

}  // namespace

// The hook on the field's taps, known by its type.
struct DevSheet::Taps {
  DevSheet* sheet;
  void operator()(Vec2 place) const {
    if (sheet->tab() == "item") return sheet->items_.pick(place);
    if (sheet->marks_) sheet->marks_->tap(place);
  }
};

// ── Opening and closing ──────────────────────────────────────────────────────────────────────────

bool DevSheet::allowed() {
  return IsoV2Tune::enabled && (!game().online() || net().session.admin) &&
         !command_line().has("clean");
}

void DevSheet::toggle() {
  if (instance_) return instance_->close();
  if (allowed()) Tree::current().root().add<DevSheet>();
}

Dict DevSheet::report_tune() {
  Dict tune = IsoV2Tune::changed();
  tune.set("water", parse_json_dict(IsoV2WaterLook::current().changed_text()).value_or(Dict()));
  tune.set("balance", DuelBalance::diff());
  return tune;
}

DevSheet::DevSheet() : Layer(UiLayers::DEV_SHEET), items_(*this) {
  name("DevSheet")->pause(Pause::RUNS);
  frame_steps(true)->early_input(true);
  water_save_ = add<LateSave>([] { return IsoV2WaterLook::current().save_user(); });
  root_ = add<Control>()->fill()->pointer(Pointer::IGNORE);
  build_sheet();
  build_top();
  hint_ = root_->add<Panel>()->own("panel", hint_box())->visible(false);
  hint_->anchors({0, 0, 1, 0})->pointer(Pointer::IGNORE);
  hint_text_ = hint_->add(line_of({0.23f, 0.16f, 0.03f}, 22));
  question_ = root_->add<ModalCard>();
  question_->confirmed.connect(*this, [this](const std::string&) {
    if (const auto action = std::exchange(answer_, nullptr)) action();
  });
  question_->closed.connect(*this, [this] { answer_ = nullptr; });
}

void DevSheet::on_enter() {
  if (!IsoV2Tune::enabled || instance_) return later([this] { free(); });
  instance_ = this;
  for (const DevTab& tab : dev_tabs()) {
    if (tab.opened) tab.opened();
  }
  UiCover::add(top_);
  UiCover::add(sheet_);
  UiBack::add(root_, [this] { close(); });
  tree()->view_resized.connect(*this, [this] { place(false); });
  tree()->back_requested.connect(*this, [] { UiBack::back(); });
  top_->least_changed.connect(*this, [this] { later([this] { place(false); }); });
  if (DevMode* switches = DevMode::find()) {
    switches->changed.connect(*this, [this](bool) { refresh(); });
    switches->time_scale_changed.connect(*this, [this](double) { refresh(); });
    switches->display_changed.connect(this, &DevSheet::refresh);
  }
  place(false);
  select_tab(std::string(last_tab_));
}

void DevSheet::on_leave() {
  if (instance_ != this) return;
  instance_ = nullptr;
  if (FieldCamera::tap_hook.target<Taps>()) FieldCamera::tap_hook = nullptr;
  if (marks_) marks_->free();
  items_.drop();
}

void DevSheet::leave_for(std::string_view scene, bool curtain) {
  if (Curtain* change = Curtain::find(); curtain && change) {
    change->change_scene(std::string(scene));
  } else {
    tree()->stage().change(scene);
  }
  close();
}

void DevSheet::on_early_input(InputEvent& event) {
  if (event.is_cancel_key()) {
    event.consume();
    UiBack::back();
  } else if (event.type == InputEvent::Type::BUTTON && event.pressed) {
    hint_closed_ = hint_->visible() ? hint_of_ : Weak<Control>();
    hide_hint();
  }
}

void DevSheet::on_frame(double) {
  if (flash_end_ == 0 || tree()->time().now < flash_end_) return;
  flash_end_ = 0;
  update_top();
}

// ── What it is made of ───────────────────────────────────────────────────────────────────────────

void DevSheet::build_top() {
  top_ = root_->add<Panel>()->look("DropPanel")->anchors({0, 0, 1, 0})->visible(false);
  top_->pointer(Pointer::STOP);
  Column* column = top_->add<Column>()->gap(8);
  status_ = column->add(line_of(DevLook::GROUP, 22))->name("DevStatus")->visible(false);
  note_ = column->add<TextField>()->name("DevNote");
  note_->placeholder("заметка к отправке (можно пусто)")->least({0, 56});
}

void DevSheet::build_sheet() {
  sheet_ = root_->add<Panel>()->look("DropPanel")->anchors({0, 0, 1, 1});
  sheet_->pointer(Pointer::STOP);
  Column* column = sheet_->add<Column>()->gap(4);
  auto* grip = column->add<DevGrip>();
  grip->grabbed.connect(*this, [this] {
    slide_.stop();
    grabbed_top_ = sheet_->offsets().top;
  });
  grip->dragged.connect(*this, [this](double way) {
    const double lowest = tree()->view_size().y - LEAST_SEEN;
    Edges offsets = sheet_->offsets();
    offsets.top = float(std::clamp(grabbed_top_ + way, full_top(), std::max(lowest, full_top())));
    sheet_->offsets(offsets);
  });
  grip->moved.connect(
      *this, [this](double way) { set_full(std::abs(way) < DevGrip::TAP ? !full_ : way < 0); });
  build_header(column);
  pages_host_ = column->add<Column>()->gap(0)->expand_y();
}

void DevSheet::build_header(Column* column) {
  Row* header = column->add<Margins>(Edges{12, 0, 4, 0})->add<Row>()->gap(DevLook::GAP);
  header->add(UiKit::label("DEV", 22, DevLook::GROUP))->font(Font::bold());
  strip_ = header->add<ScrollArea>()->x_scroll(Scroll::NEEDED)->y_scroll(Scroll::OFF);
  strip_->expand_x();
  for (const char* part : {"scroll", "grabber", "grabber_highlight", "grabber_pressed"}) {
    strip_->x_bar().own(part, std::make_shared<Box>());
  }
  Row* row = strip_->add<Row>()->gap(4);
  for (const DevTab& tab : dev_tabs()) {
    auto* button = row->add<Button>(tab.label)->name(tab.id);
    button->font_size(21)->least({0, UiKit::TOUCH});
    button->on_press(tab.id, [this](const auto& id) { select_tab(id); });
    tabs_.push_back(button);
  }
  header->add(UiKit::close_button())->name("DevClose")->on_press([this] { close(); });
}

DevList* DevSheet::add_list(const std::vector<DevRow>& rows, Element* place) {
  auto* list = place->add<DevList>(rows);
  list->changed.connect(*this, [this](bool others) { others ? refresh() : count_changes(); });
  list->hint_asked.connect(this, &DevSheet::show_hint);
  return list;
}

void DevSheet::build_page(const DevTab& tab, Page& page) {
  page.area = pages_host_->add<ScrollArea>()->name(std::string(tab.id) + "Page")->expand_y();
  Column* column = page.area->add<Column>()->gap(0);
  page.chips = tab.chips(*this);
  page.lists.resize(page.chips.size());
  const auto last = last_chip_.find(tab.id);
  size_t chosen = 0;
  if (page.chips.size() > 1) {
    // Whatever the names in this language take.
    Flow* chips = column->add<Margins>(Edges{24, 8, 24, 4})->add<Flow>()->gaps(4, 4);
    for (size_t i = 0; i < page.chips.size(); ++i) {
      const std::string& title = page.chips[i].title;
      if (last != last_chip_.end() && last->second == title) chosen = i;
      auto* button = chips->add<Button>(title);
      button->font_size(18)->least({0, UiKit::TOUCH});
      button->on_press(i, [this](const auto& i) { choose_chip(i); });
      page.buttons.push_back(button);
    }
  }
  page.place = column->add<Column>()->gap(0);
  if (tab.closing) page.closing = add_list(tab.closing(*this), column);
  page.send = column->add<Margins>(Edges{24, 12, 24, 24})
                  ->add(UiKit::button({}, UiKit::LIGHT, {0, 64}, 22))
                  ->name("Send");
  page.send->on_press([this] { ask_to_send(); });
  show_chip(page, chosen);
}

void DevSheet::choose_chip(size_t chip) {
  Page& page = pages_[last_tab_];
  last_chip_[last_tab_] = page.chips[chip].title;
  hide_hint();
  show_chip(page, chip);
  page.area->scroll_to({});
}

void DevSheet::show_chip(Page& page, size_t chip) {
  page.chip = chip;
  if (!page.lists[chip]) page.lists[chip] = add_list(page.chips[chip].rows(), page.place);
  for (size_t i = 0; i < page.lists.size(); ++i) {
    if (page.lists[i]) page.lists[i]->visible(i == chip);
  }
  for (size_t i = 0; i < page.buttons.size(); ++i) {
    page.buttons[i]->look(i == chip ? "SectionTabOn" : "SectionTabOff");
  }
  refresh();
}

// ── Tabs ─────────────────────────────────────────────────────────────────────────────────────────

const DevTab& DevSheet::current() const {
  return *std::ranges::find(dev_tabs(), std::string_view(last_tab_), &DevTab::id);
}

void DevSheet::select_tab(std::string_view id) {
  const auto known = std::ranges::find(dev_tabs(), id, &DevTab::id);
  last_tab_ = known == dev_tabs().end() ? "view" : std::string(id);
  Page& page = pages_[last_tab_];
  if (!page.area) build_page(current(), page);
  for (const auto& [name, other] : pages_) other.area->visible(name == last_tab_);
  for (Button* button : tabs_) {
    const bool on = button->is_named(last_tab_);
    button->look(on ? "SectionTabOn" : "SectionTabOff");
    if (on) later([this, button] { strip_->show(*button); });
  }
  hide_hint();
  update_taps();
  update_top();
  refresh();
}

void DevSheet::refresh() {
  const auto page = pages_.find(last_tab_);
  if (page == pages_.end() || !page->second.send) return;
  if (DevList* list = page->second.lists[page->second.chip]) list->refresh();
  if (DevList* closing = page->second.closing) closing->refresh();
  count_changes();
}

void DevSheet::update_taps() {
  const bool wanted = last_tab_ == "item" || (last_tab_ == "service" && marks_);
  if (wanted) {
    FieldCamera::tap_hook = Taps{this};
  } else if (FieldCamera::tap_hook.target<Taps>()) {
    FieldCamera::tap_hook = nullptr;
  }
  if (!marks_) return;
  for (Element* bar : marks_->bars()) {
    if (bar) bar->visible(last_tab_ == "service");
  }
}

void DevSheet::put_marks(bool on) {
  if (on == bool(marks_)) return;
  if (on) {
    marks_ = tree()->root().add<IsoV2MarkPanel>(true);
    marks_->marks_changed.connect(this, &DevSheet::refresh);
  } else {
    marks_->free();
    marks_ = {};
  }
  update_taps();
  update_top();
}

void DevSheet::reset_water() {
  water_save_->drop();
  IsoV2WaterLook::current().reset();
}

// ── Place ────────────────────────────────────────────────────────────────────────────────────────

// There is always room for a line above the sheet: it would move under the finger when one comes or
// goes.
double DevSheet::full_top() const {
  constexpr double LINE = 64;
  const double room = SafeInsets::margins(tree()).top + LINE;
  return top_->visible() ? std::max(room, top_->rect().bottom()) : room;
}

void DevSheet::place(bool gliding) {
  constexpr double SECONDS = 0.22;
  const Edges safe = SafeInsets::margins(tree());
  top_->offsets({safe.left, safe.top, -safe.right, safe.top});
  const double top = full_ ? full_top() : tree()->view_size().y * (1 - HEIGHT);
  slide_.stop();
  if (gliding) {
    slide_ = animate(this).to(top_of(sheet_), top, SECONDS, Curve::CUBIC_OUT);
  } else {
    sheet_->offsets({safe.left, float(top), -safe.right, -safe.bottom});
  }
}

void DevSheet::set_full(bool on) {
  full_ = on;
  hide_hint();
  place(true);
}

void DevSheet::update_top() {
  const bool item = last_tab_ == "item", taken = last_tab_ == "service" && marks_;
  const bool shown = (item || flash_end_ > 0) && !taken;
  note_->visible(item);
  if (shown == top_->visible()) return;
  top_->visible(shown);
  later([this] { place(false); });
}

// While marks are put, their panel lies where the line would be, and has one of its own.
void DevSheet::flash(const std::string& text) {
  if (last_tab_ == "service" && marks_) return marks_->show_status(text);
  status(text);
  flash_end_ = tree()->time().now + FLASH;
  update_top();
}

// ── Hints and questions ──────────────────────────────────────────────────────────────────────────

// The press that reaches a sign has closed its hint already: then it stays so.
void DevSheet::show_hint(Control* sign, std::string_view text) {
  constexpr float EDGE = 24, ABOVE = 10;
  if (hint_closed_.get() == sign) return;
  hint_of_ = sign;
  hint_text_->text(std::string(text));
  // Above the sheet, or below the sign where the sheet leaves no room.
  const double height = hint_->least_height(tree()->view_size().x - 2 * EDGE);
  double top = sheet_->offsets().top - ABOVE - height;
  if (top < SafeInsets::margins(tree()).top) top = sign->view_rect().bottom() + ABOVE;
  hint_->offsets({EDGE, float(top), -EDGE, float(top + height)})->visible(true);
}

void DevSheet::hide_hint() {
  hint_->visible(false);
}

void DevSheet::ask(const ModalCardData& question, std::function<void()> action) {
  hide_hint();
  question_->show_card(question);
  answer_ = std::move(action);
}

}  // namespace kelbrin
