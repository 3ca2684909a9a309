#include "shell/hud_header.h"

#include "core/format.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/rules/stats.h"
#include "game/rules/vip_rules.h"
#include "kit/cover_face.h"
#include "kit/popups.h"
#include "kit/ui_kit.h"
#include "shell/client.h"

namespace kelbrin {

namespace {
constexpr double EDGE = 12, GAP = 8, CELL_H = 48, AVATAR = 84;
// A wide view has room for both beside each other.
constexpr double WIDE_ROW = 700;
}  // namespace

HudHeader::HudHeader() {
  pointer(Pointer::IGNORE);
  row_ = add<Row>()->gap(GAP);
  for (size_t i = 0; i < Res::ALL.size(); ++i) add_resource(i);
  add_badge();
}

void HudHeader::add_resource(size_t place) {
  constexpr double ICON = 50;
  const std::string id(Res::ALL[place]);
  Plate* cell = row_->add<Plate>()->name(id)->look("HudCell")->least({0, CELL_H})->expand_x();
  cell->pointer(Pointer::STOP)->pointer_shape(PointerShape::HAND);
  // The picture leans out of its cell.
  cell->add(UiKit::icon(Texture::load(Res::icon(id)), ICON))->pin(LEFT, {ICON, ICON}, {-1, 0});
  amounts_[place] = cell->add(UiKit::label({}, 25))->font(Font::bold())->clipped();
  amounts_[place]->align(TextAlign::RIGHT)->fill({float(ICON), 0, 12, 2});
  cell->input.connect(*this, [this, cell, id](InputEvent& event) {
    if (UiKit::released_on(event, cell)) resource_pressed(id);
  });
  UiCover::add(cell);
}

void HudHeader::add_badge() {
  constexpr double PLATE_H = 38;
  Row* badge = add<Row>()->gap(0)->name("Avatar");
  badge->pointer(Pointer::STOP)->pointer_shape(PointerShape::HAND);
  badge_ = badge;
  Plate* frame = badge->add<Plate>()->look("HudCell")->least({AVATAR, AVATAR});
  frame->pointer(Pointer::IGNORE);
  frame->own("rim", BoxRef(std::make_shared<FlatBox>(BoxLook{.border_color = Chrome::GOLD,
                                                             .border = {2, 2, 2, 2},
                                                             .radius = {10, 10, 10, 10}})));
  face_ = CoverFace::fill(frame, nullptr);

  Column* plates = badge->add<Column>()->gap(4)->fit_y(Fit::END);
  const auto plate = [plates](std::string_view icon, Label*& text) {
    Panel* panel = plates->add<Panel>()->look("HudCell")->least({0, PLATE_H})->fit_x(Fit::BEGIN);
    panel->pointer(Pointer::IGNORE);
    Row* row = panel->add<Row>()->gap(4);
    if (!icon.empty()) row->add(UiKit::icon(Texture::load(icon), 20))->tint(Chrome::GOLD);
    text = row->add(UiKit::label({}, 20))->font(Font::bold());
    return panel;
  };
  vip_plate_ = plate({}, vip_)->visible(Features::on("vip"));
  plate("ui/icons/bolt.svg", power_)->visible(Features::on("power"));
  badge->input.connect(*this, [this, badge](InputEvent& event) {
    if (UiKit::released_on(event, badge)) avatar_pressed();
  });
  UiCover::add(badge);
}

void HudHeader::fit(Vec2 view, const Edges& safe) {
  const double width = view.x - safe.left - safe.right;
  const Vec2 corner{EDGE + safe.left, EDGE + safe.top};
  const bool wide = view.x > view.y;
  const double row = wide ? std::min(WIDE_ROW, width - 2 * EDGE) : width - 2 * EDGE;
  row_->place({view.x - safe.right - EDGE - row, corner.y, row, CELL_H});
  badge_->place({corner.x, wide ? corner.y : corner.y + CELL_H + GAP, 0, 0});
}

void HudHeader::refresh() {
  const GameCore& core = game().core;
  for (size_t i = 0; i < Res::ALL.size(); ++i) {
    const double amount = core.res(Res::ALL[i]);
    amounts_[i]->text(Res::ALL[i] == Res::DIAMONDS ? Chrome::grouped_number(int64_t(amount))
                                                   : Res::short_text(amount));
  }
  face_->texture(Chrome::my_avatar(game().profile()));
  power_->text(Chrome::grouped_number(Stats::power(core)));
  vip_->text(kelbrin::fill("VIP %d", {VipRules::level(core)}));
}

}  // namespace kelbrin
