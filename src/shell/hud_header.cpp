#include "shell/hud_header.h"

#include "core/format.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/picture.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/rules/stats.h"
#include "game/rules/vip_rules.h"
#include "kit/cover_face.h"
#include "kit/popups.h"
#include "kit/ui_kit.h"
#include "shell/client.h"
#include "shell/hud_layout.h"

namespace kelbrin {

namespace {

// Letters, and the width that the longest numbers have, in view units.
constexpr int AMOUNT_SIZE = 23, POWER_SIZE = 20;
constexpr double AMOUNT_ROOM = 78, DIAMONDS_ROOM = 54, POWER_ROOM = 67;

// In smaller letters where the room asks for them; answers their size.
int write_in(double room, Label* label, const std::string& text, int size) {
  TextStyle style = label->text_style();
  style.size = static_cast<float>(size);
  size = fitting_size(size, text_size(text, style).x, room);
  label->font_size(size)->text(text);
  return size;
}

// A fortune keeps all its digits. One that could no longer be read is rounded.
void write_number(Label* label, int64_t number, int size, double room) {
  constexpr int LEAST_SIZE = 14;
  if (write_in(room, label, Chrome::grouped_number(number), size) >= LEAST_SIZE) return;
  write_in(room, label, Res::short_text(double(number)), LEAST_SIZE + 4);
}

// Light ground would swallow what stands on it.
void draw_shade(Canvas& canvas, Vec2 size) {
  const Color dark = Chrome::PAGE.with_opacity(0.66f), clear = Chrome::PAGE.with_opacity(0);
  canvas.quad({Vec2{0, 0}, {size.x, 0}, {size.x, size.y}, {0, size.y}}, {dark, dark, clear, clear});
}

}  // namespace

HudHeader::HudHeader() {
  pointer(Pointer::IGNORE);
  add<Drawing>(draw_shade)->fill();
  row_ = add<Row>()->gap(16);
  for (size_t i = 0; i < Res::ALL.size(); ++i) add_resource(i);
  add_badge();
}

void HudHeader::add_resource(size_t place) {
  constexpr double ICON = 56, STORE = 32;
  const std::string id(Res::ALL[place]);
  Plate* cell = row_->add<Plate>()->name(id)->look("HudPlate")->expand_x();
  cell->pointer(Pointer::STOP)->pointer_shape(PointerShape::HAND);
  // The picture leans out of its cell.
  cell->add(UiKit::icon(Texture::load(Res::icon(id)), ICON))->pin(LEFT, {ICON, ICON}, {-14, -1});
  const bool sold = id == Res::DIAMONDS && Features::screen("screen.store");
  amounts_[place] = cell->add(UiKit::label({}, AMOUNT_SIZE))->font(Font::bold())->clipped();
  amounts_[place]
      ->align(TextAlign::RIGHT)
      ->fill({float(ICON) - 18, 0, sold ? float(STORE) + 4 : 10, 2});
  cell->input.connect(*this, [this, cell, id](InputEvent& event) {
    if (UiKit::released_on(event, cell)) resource_pressed(id);
  });
  if (sold) {
    cell->add<Button>("+")
        ->name("Store")
        ->look("HudStore")
        ->anchors({1, 0, 1, 1})
        ->offsets({-float(STORE), 0, 0, 0})
        ->on_press([this] { store_pressed(); });
  }
  UiCover::add(cell);
}

void HudHeader::add_badge() {
  constexpr double FACE = 96, PLATE_H = 32;
  Column* badge = add<Column>()->gap(-5)->name("Avatar");
  badge->pointer(Pointer::STOP)->pointer_shape(PointerShape::HAND);
  badge_ = badge;
  Plate* frame = badge->add<Plate>()->look("HudFace")->least({FACE, FACE});
  frame->pointer(Pointer::IGNORE);
  face_ = CoverFace::fill(frame, nullptr);

  const auto plate = [badge](std::string_view icon, Label*& text) {
    Panel* panel = badge->add<Panel>()->look("HudFacePlate")->least({FACE, PLATE_H});
    panel->pointer(Pointer::IGNORE);
    Row* row = panel->add<Row>()->gap(3)->align(Fit::CENTRE);
    if (!icon.empty()) row->add(UiKit::icon(Texture::load(icon), 20))->tint(Chrome::GOLD);
    text = row->add(UiKit::label({}, POWER_SIZE))->font(Font::bold());
    return panel;
  };
  plate("ui/icons/bolt.svg", power_)->visible(Features::on("power"));
  vip_plate_ = plate({}, vip_)->visible(Features::on("vip"));
  badge->input.connect(*this, [this, badge](InputEvent& event) {
    if (UiKit::released_on(event, badge)) avatar_pressed();
  });
  UiCover::add(badge);
}

void HudHeader::fit(Vec2 view, const Edges& safe) {
  place(hud_room(HudPart::HEADER, view, safe));
  row_->place(hud_room(HudPart::RESOURCES, view, safe));
  badge_->place(hud_room(HudPart::FACE, view, safe));
}

void HudHeader::refresh() {
  const GameCore& core = game().core;
  for (size_t i = 0; i < Res::ALL.size(); ++i) {
    const double amount = core.res(Res::ALL[i]);
    if (Res::ALL[i] == Res::DIAMONDS) {
      write_number(amounts_[i], to_whole(amount), AMOUNT_SIZE, DIAMONDS_ROOM);
    } else {
      write_in(AMOUNT_ROOM, amounts_[i], Res::short_text(amount), AMOUNT_SIZE);
    }
  }
  face_->texture(Chrome::my_avatar(game().profile()));
  write_number(power_, Stats::power(core), POWER_SIZE, POWER_ROOM);
  vip_->text(kelbrin::fill("VIP %d", {VipRules::level(core)}));
}

Control* HudHeader::amount(std::string_view resource) const {
  size_t place = 0;
  while (place < Res::ALL.size() && Res::ALL[place] != resource) ++place;
  return amounts_[place < Res::ALL.size() ? place : 0];
}

}  // namespace kelbrin
