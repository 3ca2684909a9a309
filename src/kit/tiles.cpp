// Tiles, and laying them out.
#include "kit/tiles.h"

#include <algorithm>
#include <cmath>

#include "kit/png_tex.h"
#include "kit/tile_ground.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {
constexpr int TAG_SIZE = 14;
}

// ── One tile ────────────────────────────────────────────────────────────────────────────────────

TileIcon::TileIcon(const TileRow& row, double least_side) {
  pointer(Pointer::IGNORE);
  if (least_side > 0) least({least_side, least_side});
  art_ = add<Picture>()->name(ART_PATH);
  letters_ = add<Label>()->name(LETTERS_PATH)->align(TextAlign::CENTRE)->font(Font::bold())->fill();
  letters_->outline(3, Chrome::PAGE.with_opacity(0.6f));
  count_ = add<Label>()->name(COUNT_PATH)->align(TextAlign::RIGHT, Fit::END)->font(Font::bold());
  count_->ellipsis()->shrinks()->outline(3, Chrome::PAGE)->fill({0, 0, 6, 2});
  cover_art(false);
  set_item(row);
}

void TileIcon::set_item(const TileRow& row) {
  id_ = row.id;
  TextureRef picture = row.texture;
  if (!picture && !row.icon.empty()) picture = PngTex::load_png(row.icon);
  tint_ = row.tint.value_or(picture ? Chrome::TILE_NEUTRAL : Chrome::tile_tint(row.id));
  letters_->text(row.letters.empty() ? Chrome::tile_letters(row.title.shown()) : row.letters)
      ->visible(!picture);
  count_->text(row.count)->visible(!row.count.empty());
  show_tag(picture ? row.tag : std::string());
  art_->visible(picture != nullptr)->texture(std::move(picture));
  redraw();
}

void TileIcon::show_tag(const std::string& tag) {
  if (tag_) tag_->free();
  tag_ = nullptr;
  if (tag.empty()) return;
  const BoxLook chip{.fill = bright_tone(tint_), .radius = {4, 4, 4, 4}};
  tag_ = add<Label>(tag, TAG_SIZE, Chrome::PAGE);
  tag_->font(Font::bold())
      ->own("panel", std::make_shared<FlatBox>(chip, Edges{5, 0, 5, 1}))
      ->pin(TOP_LEFT, {}, {6, 6});
}

TileIcon* TileIcon::framed(bool on) {
  framed_ = on;
  redraw();
  return this;
}

TileIcon* TileIcon::cover_art(bool on) {
  constexpr float MARGIN = 0.04f;  // share of the side; tile pictures have a margin of their own
  art_->picture_fit(on ? PictureFit::COVER : PictureFit::KEEP);
  on ? art_->fill({3, 3, 3, 3})
     : art_->anchors({MARGIN, MARGIN, 1 - MARGIN, 1 - MARGIN})->offsets({});
  return this;
}

// Texts keep their share of the tile.
void TileIcon::on_resized() {
  const double side = std::min(size().x, size().y);
  const auto fit = [side](Label* label, double share, double least, double greatest) {
    const int font = static_cast<int>(std::lround(std::clamp(side * share, least, greatest)));
    if (label->text_style().size != static_cast<float>(font)) label->font_size(font);
  };
  fit(letters_, 0.36, 14, 56);
  fit(count_, 0.2, 15, 28);
  if (tag_) fit(tag_, 0.17, 12, 22);
}

void TileIcon::on_draw(Canvas& canvas) {
  draw_tile_ground(canvas, own_rect(), tint_, framed_);
}

// ── Grid ────────────────────────────────────────────────────────────────────────────────────────

TileGrid::TileGrid(double cell) : cell_(cell) {
  look("UiFlow");
}

TileGrid* TileGrid::cell(double side) {
  cell_ = side;
  content_changed();
  return this;
}

TileGrid::Layout TileGrid::layout(double width) const {
  const double gap = look_constant("h_separation");
  const int columns = std::max(1, static_cast<int>((width + gap) / (cell_ + gap)));
  return {columns, (width - (columns - 1) * gap) / columns, gap};
}

double TileGrid::width_of(bool natural) const {
  const size_t count = placed_count();
  if (!natural || count == 0) return cell_;
  return count * (cell_ + look_constant("h_separation")) - look_constant("h_separation");
}

double TileGrid::measure_height(double width) const {
  const int count = static_cast<int>(placed_count());
  if (count == 0) return 0;
  const Layout grid = layout(std::max(width, cell_));
  const int rows = (count + grid.columns - 1) / grid.columns;
  return rows * grid.side + (rows - 1) * grid.gap;
}

void TileGrid::arrange() {
  const Layout grid = layout(size().x);
  const double step = grid.side + grid.gap;
  int i = 0;
  each_placed([&](Control& tile) {
    put(tile, {(i % grid.columns) * step, (i / grid.columns) * step, grid.side, grid.side});
    ++i;
  });
}

// ── Rewards ─────────────────────────────────────────────────────────────────────────────────────

RewardRow::RewardRow(double side) : side_(side) {
  gaps(UiKit::GAP_TIGHT, UiKit::GAP_TIGHT);
  visible(false);
}

RewardRow* RewardRow::set_rewards(const std::vector<TileRow>& rows) {
  clear();
  for (const TileRow& row : rows) add<TileIcon>(row, side_);
  return visible(!rows.empty());
}

// ── Factories ───────────────────────────────────────────────────────────────────────────────────

namespace UiKit {

std::unique_ptr<TileGrid> tiles(const RewardBundle& bundle, double size) {
  auto grid = std::make_unique<TileGrid>(size);
  for (const TileRow& row : UiItems::bundle(bundle)) grid->add<TileIcon>(row, size);
  return grid;
}

std::unique_ptr<Flow> tiles_flow(const View<>& bundle, double size) {
  auto flow = std::make_unique<Flow>();
  flow->look("UiFlow");
  for (const TileRow& row : UiItems::bundle(bundle)) flow->add<TileIcon>(row, size);
  return flow;
}

}  // namespace UiKit

}  // namespace kelbrin
