#include "devtools/dev_items.h"

#include "core/format.h"
#include "core/projection.h"
#include "devtools/dev_sheet.h"
#include "devtools/map_point.h"
#include "engine/tree.h"
#include "fields/field_camera.h"
#include "fields/tune.h"
#include "terrain/cube_look.h"
#include "terrain/plateau_art.h"
#include "terrain/views/cube_frames_view.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

namespace {

constexpr Color SIL_FRAME{0.75f, 0.75f, 0.75f}, SIL_TOP{0.35f, 0.9f, 0.45f},
    SIL_LOW{0.3f, 0.85f, 0.85f}, SIL_WALL{1, 0.78f, 0.2f}, SIL_PRISM{1, 1, 1, 0.75f},
    SIL_FOOT{1, 0.1f, 0.1f};
constexpr Vec2 CORNERS[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

}  // namespace

// The frame of a picture and the cells below it, above everything on the field.
class Silhouette : public Element {
 public:
  Silhouette() { draw_order(4095); }
  std::string_view kind() const override { return "Silhouette"; }
  void show(const std::optional<IsoObject>& item) {
    item_ = item;
    redraw();
  }

 protected:
  void on_draw(Canvas& canvas) override {
    if (!item_) return;
    const PlateauArtSet* art = item_->is_edge() ? terrain_of(*this).plateau.art() : nullptr;
    const EdgeArt* module = art ? art->edge(item_->name) : nullptr;
    if (module && module->footprint) {
      draw_module(canvas, *module);
    } else {
      for (const Cell cell : item_->cells) draw_cell(canvas, cell);
    }
    if (item_->texture) canvas.rect_outline(MapPoint::frame_of(*item_), SIL_FRAME, 1.5);
    canvas.disc(IsoV2Math::project(item_->anchor_at, item_->lift), 2.5, SIL_FOOT);
  }

 private:
  // A box as high as the thing, in whole levels.
  void draw_cell(Canvas& canvas, Cell cell) const {
    const double ground = std::max(0.0, terrain_of(*this).height_at(cell.centre()));
    const double top = ground + IsoV2CubeFramesView::box_height(*item_);
    std::vector<Vec2> low, above;
    for (int i = 0; i <= 4; ++i) {
      const Vec2 corner = Vec2{double(cell.x), double(cell.y)} + CORNERS[i % 4];
      low.push_back(IsoV2Math::project(corner, ground));
      above.push_back(IsoV2Math::project(corner, top));
      canvas.segment(low.back(), above.back(), Color{}.with_opacity(0.5f), 1);
    }
    canvas.stroke(low, SIL_LOW, 1.5);
    canvas.stroke(above, SIL_TOP, 1.5);
  }

  // A cliff: the squares of its tile that are up or low, its wall, and the room around it.
  void draw_module(Canvas& canvas, const EdgeArt& module) const {
    constexpr double HIGH = PlateauCases::HEIGHT;
    const CellRect room = *module.footprint;
    for (int y = room.y; y < room.bottom(); ++y) {
      for (int x = room.x; x < room.right(); ++x) {
        const int corner = y < 1 ? (x < 1 ? 1 : 2) : (x < 1 ? 8 : 4);
        const bool up = module.kind & corner;
        const std::vector<Vec2> square = outline({double(x), double(y), 1, 1}, up ? HIGH : 0);
        const Color color = up ? SIL_TOP : SIL_LOW;
        canvas.polygon(std::span(square).first(4), color.with_opacity(0.18f));
        canvas.stroke(square, color.with_opacity(0.8f), 1);
      }
    }
    std::vector<Vec2> wall = {module.a, {1, 1}, module.b};
    if (PlateauCases::is_straight(module.kind)) wall.erase(wall.begin() + 1);
    for (size_t i = 0; i + 1 < wall.size(); ++i) {
      const std::array face = {at(wall[i], HIGH), at(wall[i + 1], HIGH), at(wall[i + 1], 0),
                               at(wall[i], 0), at(wall[i], HIGH)};
      canvas.polygon(std::span(face).first(4), SIL_WALL.with_opacity(0.22f));
      canvas.stroke(face, SIL_WALL, 2);
    }
    const std::vector<Vec2> low = outline(room.real(), 0), above = outline(room.real(), HIGH + 1);
    canvas.stroke(low, SIL_PRISM, 1.5);
    canvas.stroke(above, SIL_PRISM, 1.5);
    for (size_t i = 0; i < 4; ++i) {
      canvas.segment(low[i], above[i], SIL_PRISM.with_opacity(0.5f), 1);
    }
  }
  // Points and closed outlines in cells from the thing's own place, at a height above it.
  Vec2 at(Vec2 point, double height) const {
    return IsoV2Math::project(item_->anchor_at + point, item_->lift + height);
  }
  std::vector<Vec2> outline(const Rect& cells, double height) const {
    std::vector<Vec2> points;
    for (int i = 0; i <= 4; ++i) {
      points.push_back(at(cells.position() + CORNERS[i % 4] * cells.size(), height));
    }
    return points;
  }

  std::optional<IsoObject> item_;
};

void DevItems::drop() {
  if (silhouette_) silhouette_->free();
}

void DevItems::pick(Vec2 place) {
  constexpr double SAME = 30;  // view units between taps that mean the same point
  const MapPoint::SeenField seen = MapPoint::seen_field();
  if (!seen) return;
  const Transform to_view = sheet_.tree()->camera_transform();
  const bool again = last_tap_ && (to_view * *last_tap_).distance(to_view * place) < SAME;
  index_ = again ? index_ + 1 : 0;
  last_tap_ = place;
  last_point_ = MapPoint::describe(seen, place);

  const Views<> cell = last_point_.list("cell");
  const Vec2 local = seen.field->canvas_transform().inverse() * place;
  const Scenery* scenery = seen.scenery();
  const auto found = scenery ? MapPoint::items_at(*scenery, local) : std::vector<MapPoint::Hit>();
  if (found.empty()) {
    item_.reset();
    sheet_.status(fill("Под пальцем нет предмета · клетка %s,%s", {cell[0], cell[1]}));
  } else {
    index_ %= found.size();
    item_ = *found[index_].item;
    sheet_.status(fill("Выбран %d из %d под пальцем · клетка %s,%s",
                       {index_ + 1, found.size(), cell[0], cell[1]}));
  }
  name_ = item_ ? item_->name : std::string();
  if (!silhouette_ || silhouette_->parent() != seen.field) {
    if (silhouette_) silhouette_->free();
    silhouette_ = seen.field->add<Silhouette>();
  }
  redraw();
  sheet_.refresh();
}

std::string DevItems::title() const {
  if (!item_) {
    return "Коснитесь предмета на карте. Ещё тап туда же — следующий под пальцем.";
  }
  const bool modules = IsoV2Cubes::chosen_look().on;
  const PlateauArtSet* art = item_->is_edge() ? PlateauArtSet::packaged(modules) : nullptr;
  const EdgeArt* module = art ? art->edge(name_) : nullptr;
  return fill("%s · вид %s · %s%s",
              {name_.empty() ? "?" : name_, IsoV2Tune::kind_key(name_, item_->kind), item_->kind,
               module && module->number >= 0 ? fill(" · лист №%03d", {module->number}) : ""});
}

std::string DevItems::key() const {
  return whole_kind_ ? "kind:" + IsoV2Tune::kind_key(name_, item_->kind) : "sprite:" + name_;
}

double DevItems::shift(double Vec2::* axis) const {
  return item_ ? IsoV2Tune::shift_of(key()).*axis : 0;
}

void DevItems::set_shift(double Vec2::* axis, double px) {
  if (!item_) return;
  Vec2 shift = IsoV2Tune::shift_of(key());
  shift.*axis = px;
  IsoV2Tune::set_shift(key(), shift);
  sheet_.tree()->each_in_group<Tuned>(IsoV2Tune::SPRITE_GROUP,
                                      [](Tuned& sprite) { sprite.tune_changed(); });
  redraw();
}

void DevItems::show_space(bool on) {
  shows_space_ = on;
  redraw();
}

void DevItems::redraw() {
  if (silhouette_) silhouette_->show(shows_space_ ? item_ : std::nullopt);
}

}  // namespace kelbrin
