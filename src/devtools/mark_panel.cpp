#include "devtools/mark_panel.h"

#include <algorithm>

#include "content/content_pack.h"
#include "core/command_line.h"
#include "core/format.h"
#include "core/message_id.h"
#include "core/projection.h"
#include "core/text.h"
#include "devtools/map_point.h"
#include "devtools/mark_reports.h"
#include "engine/waits.h"
#include "fields/field_camera.h"
#include "kit/safe_insets.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"

namespace kelbrin {

namespace {

constexpr Color RING_COLOR{1, 0.25f, 0.2f}, CELL_COLOR{1, 0.9f, 0.2f, 0.9f};
constexpr Color GROUND{0.03f, 0.06f, 0.1f, 0.88f}, STATUS{1, 0.82f, 0.4f};

// "--mark-host=" or, without it, the host of this build.
std::string mark_host() {
  std::string host = command_line().value("mark-host");
  while (host.ends_with('/')) host.pop_back();
  return host.empty() ? ContentPack::dev_host() : host;
}

BoxRef bar_box(float top) {
  return std::make_shared<FlatBox>(BoxLook{.fill = GROUND}, Edges{12, 12 + top, 12, 12});
}

}  // namespace

// The hook on the field's taps, known by its type.
struct IsoV2MarkPanel::Taps {
  IsoV2MarkPanel* panel;
  void operator()(Vec2 place) const { panel->tap(place); }
};

IsoV2MarkPanel::IsoV2MarkPanel(bool embedded)
    : Layer(UiLayers::DEV_TOOLS), embedded_(embedded), host_(mark_host()) {
  name("MarkPanel")->pause(Pause::RUNS);
  overlay_ = add<Drawing>([this](Canvas& canvas, Vec2) { draw(canvas); });
  overlay_->fill();
  build_bars();
}

void IsoV2MarkPanel::build_bars() {
  top_ = add<Panel>()->anchors({0, 0, 1, 0})->pointer(Pointer::STOP);
  Column* column = top_->add<Column>()->gap(8);
  column->add(
      UiKit::label("Пометка: коснитесь места на карте — встанет номер. Карта двигается как "
                   "обычно. Касание номера — изменить подпись.",
                   20, UiKit::TEXT, true));
  status_ = column->add(UiKit::label({}, 20, STATUS, true));
  editor_ = column->add<Column>()->gap(6)->visible(false);
  editor_title_ = editor_->add(UiKit::label({}, 20, UiKit::TEXT));
  Row* line = editor_->add<Row>()->gap(8);
  note_ = line->add<TextField>()->name("MarkNote");
  note_->placeholder("что не так (можно пусто)")->least({0, 64})->expand_x();
  note_->submitted.connect(*this, [this](const std::string&) { commit(); });
  line->add(UiKit::button("Done"_t, UiKit::LIGHT, {140, 64}))->name("MarkDone")->on_press([this] {
    commit();
  });
  if (embedded_) return;

  bottom_ = add<Panel>()->anchors({0, 1, 1, 1})->growth({0, 1})->pointer(Pointer::STOP);
  bottom_->own("panel", bar_box(0));
  Row* buttons = bottom_->add<Row>()->gap(8);
  const auto add_button = [&](const char* text, std::string_view role) {
    return buttons->add(UiKit::button(text, role, {0, 72}, 22))->expand_x();
  };
  add_button("Убрать последнюю", UiKit::DARK)->on_press([this] { undo(); });
  add_button("Отправить", UiKit::LIGHT)->on_press([this] { start(send()); });
  add_button("Закрыть", UiKit::DARK)->on_press([this] { free(); });
}

void IsoV2MarkPanel::on_enter() {
  take_over();
  fit();
  tree()->view_resized.connect(this, &IsoV2MarkPanel::fit);
  if (!embedded_) FieldCamera::tap_hook = Taps{this};
  show_status();
  start(send_waiting());
}

// Two would lie over each other: whoever comes later goes on with the marks of the first.
void IsoV2MarkPanel::take_over() {
  for (IsoV2MarkPanel* other : tree()->root().all_below<IsoV2MarkPanel>()) {
    if (other == this) continue;
    other->commit();
    if (!other->busy_) marks_ = std::move(other->marks_);
    other->free();
  }
  frame_steps(!marks_.empty());
}

void IsoV2MarkPanel::on_leave() {
  if (FieldCamera::tap_hook.target<Taps>()) FieldCamera::tap_hook = nullptr;
}

void IsoV2MarkPanel::fit() {
  top_->own("panel", bar_box(SafeInsets::margins(tree()).top));
}

// ── Marks ────────────────────────────────────────────────────────────────────────────────────────

void IsoV2MarkPanel::tap(Vec2 place) {
  constexpr double REACH = 1.3 * RING;
  if (busy_) return;
  commit();
  const Transform to_view = tree()->camera_transform();
  const auto near = std::ranges::find_if(marks_, [&](const Mark& mark) {
    return (to_view * mark.at).distance(to_view * place) <= REACH;
  });
  if (near != marks_.end()) return edit(int(near - marks_.begin()));
  const MapPoint::SeenField seen = MapPoint::seen_field();
  if (!seen) return;
  marks_.push_back({place, {}, MapPoint::describe(seen, place), seen.field});
  edit(int(marks_.size()) - 1);
  changed();
}

void IsoV2MarkPanel::edit(int mark) {
  edited_ = mark;
  editor_title_->text(fill("Подпись к пометке %d", {mark + 1}));
  note_->text(marks_[mark].note);
  editor_->visible(true);
  note_->take_focus();
}

void IsoV2MarkPanel::commit() {
  const int mark = std::exchange(edited_, -1);
  if (mark >= 0 && mark < int(marks_.size())) marks_[mark].note = trimmed(note_->text());
  editor_->visible(false);
  note_->drop_focus();
  overlay_->redraw();
}

void IsoV2MarkPanel::undo() {
  if (marks_.empty() || busy_) return;
  edited_ = -1;
  commit();
  marks_.pop_back();
  changed();
}

void IsoV2MarkPanel::clear_marks() {
  edited_ = -1;
  commit();
  marks_.clear();
  changed();
}

void IsoV2MarkPanel::changed() {
  frame_steps(!marks_.empty());
  overlay_->redraw();
  show_status();
  marks_changed();
}

List IsoV2MarkPanel::marks() const {
  List list;
  for (const Mark& mark : marks_) {
    list.add(Dict{{"n", list.size() + 1}, {"note", mark.note}, {"info", mark.info}});
  }
  return list;
}

void IsoV2MarkPanel::show_status(const std::string& extra) {
  std::string text = fill("Пометок: %d", {marks_.size()});
  if (const size_t waiting = MarkReports::waiting()) {
    text += fill(" · ждут отправки: %d", {waiting});
  }
  status_->text(extra.empty() ? text : text + " · " + extra);
}

// ── Drawing ──────────────────────────────────────────────────────────────────────────────────────

// Marks follow the camera.
void IsoV2MarkPanel::on_frame(double) {
  overlay_->redraw();
}

void IsoV2MarkPanel::draw(Canvas& canvas) const {
  constexpr size_t LONGEST = 28;  // characters of a note
  constexpr Color WHITE, BLACK{0, 0, 0, 1};
  if (!in_tree()) return;
  for (size_t i = 0; i < marks_.size(); ++i) {
    const Mark& mark = marks_[i];
    draw_cell(canvas, mark);
    const Vec2 at = tree()->camera_transform() * mark.at;
    canvas.ring(at, RING, BLACK.with_opacity(0.7f), 7);
    canvas.ring(at, RING, RING_COLOR, 4);
    canvas.disc(at, 3, RING_COLOR);
    canvas.text_line(std::to_string(i + 1), at + Vec2{RING, -RING} * 0.75,
                     {.size = 34, .outline = 4}, WHITE, TextAlign::LEFT, 0, BLACK);
    if (mark.note.empty()) continue;
    const bool long_note = character_count(mark.note) > LONGEST;
    const std::string note = long_note ? first_characters(mark.note, LONGEST - 1) + "…" : mark.note;
    canvas.text_line(note, at + Vec2{-RING, 2 * RING}, {.size = 22, .outline = 3}, WHITE,
                     TextAlign::LEFT, 0, BLACK);
  }
}

void IsoV2MarkPanel::draw_cell(Canvas& canvas, const Mark& mark) const {
  const Element* field = mark.field.get();
  if (!field || !field->in_tree()) return;
  const Views<> cell = mark.info.list("cell");
  const double height = mark.info.num("height");
  std::vector<Vec2> corners;
  for (const Vec2 step : {Vec2{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}}) {
    const Vec2 corner = Vec2{cell[0].num(), cell[1].num()} + step;
    corners.push_back(field->view_transform() * IsoV2Math::project(corner, height));
  }
  canvas.stroke(corners, CELL_COLOR, 2);
}

// ── Sending ──────────────────────────────────────────────────────────────────────────────────────

Task<> IsoV2MarkPanel::send_waiting() {
  co_await next_frame();
  if (busy_ || MarkReports::waiting() == 0) co_return;
  busy_ = true;
  show_status("отправляю ждущие…");
  co_await MarkReports::get().flush(host_);
  busy_ = false;
  show_status();
}

Task<> IsoV2MarkPanel::send() {
  if (busy_) co_return;
  commit();
  if (marks_.empty()) {
    show_status("сначала коснитесь места на карте");
    co_return;
  }
  busy_ = true;
  const Pixels shot = co_await MarkReports::shoot(bars());
  Dict report = MarkReports::head();
  report.set("marks", marks());
  show_status("отправляю…");
  const auto outcome = co_await MarkReports::get().send(host_, MarkReports::body(report, shot));
  busy_ = false;
  if (outcome == MarkReports::Outcome::LOST) {
    show_status("не отправлено и не сохранено: нет места или доступа — пометки остались");
    co_return;
  }
  clear_marks();
  show_status(outcome == MarkReports::Outcome::SENT
                  ? "отправлено — ушло"
                  : "сервер разработки не ответил — пометка ждёт в телефоне и уйдёт со следующей "
                    "отправкой");
}

}  // namespace kelbrin
