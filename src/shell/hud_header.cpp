#include "shell/hud_header.h"

#include <algorithm>

#include "core/format.h"
#include "core/text.h"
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
  amounts_[place] = cell->add(UiKit::label({}))->font(Font::bold())->clipped();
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
    text = row->add(UiKit::label({}, 20))->font(Font::bold());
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
  place_hud_part(HudPart::HEADER, this, view, safe);
  place_hud_part(HudPart::RESOURCES, row_, view, safe);
  place_hud_part(HudPart::FACE, badge_, view, safe);
}

void HudHeader::refresh() {
  const GameCore& core = game().core;
  for (size_t i = 0; i < Res::ALL.size(); ++i) {
    const double amount = core.res(Res::ALL[i]);
    const std::string text = Res::ALL[i] == Res::DIAMONDS ? Chrome::grouped_number(to_whole(amount))
                                                          : Res::short_text(amount);
    // A fortune in diamonds keeps all its digits.
    constexpr int SIZE = 23, ROOM = 122;  // font size times characters
    amounts_[i]->text(text)->font_size(std::min(SIZE, ROOM / int(to_characters(text).size())));
  }
  face_->texture(Chrome::my_avatar(game().profile()));
  power_->text(Chrome::grouped_number(Stats::power(core)));
  vip_->text(kelbrin::fill("VIP %d", {VipRules::level(core)}));
}

Control* HudHeader::amount(std::string_view resource) const {
  size_t place = 0;
  while (place < Res::ALL.size() && Res::ALL[place] != resource) ++place;
  return amounts_[place < Res::ALL.size() ? place : 0];
}

}  // namespace kelbrin
