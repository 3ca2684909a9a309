#include "terrain/views/bridge_view.h"

#include <algorithm>
#include <array>

#include "core/hashes.h"
#include "core/projection.h"
#include "draw/canvas.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

namespace {

// Heights in levels, lengths in cells unless a name says px.
constexpr double FACE = 0.35, THICK = 0.2;  // of the whole deck, of its planks
constexpr int PLANKS = 6;
constexpr double RAIL_HEIGHT = 0.4;
constexpr double PIER_WIDTH = 0.45, PIER_SINK = 0.3;
constexpr Vec2 SHADOW_SHIFT{0.7, 0.5};
constexpr float SHADOW = 0.3f, MIRROR = 0.3f;
constexpr double SHADOW_SOFT = 0.9, MIRROR_DEPTH = 0.45;

constexpr Color WOOD{0.5f, 0.4f, 0.28f}, GAP{0.27f, 0.21f, 0.14f}, SIDE{0.33f, 0.25f, 0.17f},
    BEAM{0.24f, 0.18f, 0.12f}, RAIL{0.29f, 0.22f, 0.15f}, RAIL_LIGHT{0.55f, 0.45f, 0.32f},
    PIER_LIT{0.38f, 0.32f, 0.25f}, PIER_DARK{0.22f, 0.18f, 0.14f}, DUSK{0.02f, 0.06f, 0.1f};

using IsoV2Math::project;

Vec2 real(Cell cell) {
  return {double(cell.x), double(cell.y)};
}

// One cell of a bridge: a square of 2 × 2 map cells.
struct Deck {
  const IsoV2Bridge* bridge;
  Cell cell, span;
  std::array<Vec2, 4> corners;
  double height, water;
  bool over_water;

  Deck(const IsoV2Bridge& of, Cell at)
      : bridge(&of),
        cell(at),
        span(of.span(at)),
        height(of.deck(at)),
        water(std::min(height - FACE, 0.0)),
        over_water(of.over_water(at)) {
    const Vec2 corner = real(of.corner(at));
    corners = {corner, corner + Vec2{2, 0}, corner + Vec2{2, 2}, corner + Vec2{0, 2}};
  }

  struct Flank {
    Vec2 a, b, out;  // its ends, and the way away from the deck
    Cell step;
  };
  // The side from each corner to the next one.
  Flank flank(size_t i) const {
    constexpr Cell STEPS[] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};
    return {corners[i], corners[(i + 1) % 4], real(STEPS[i]), STEPS[i]};
  }
  bool along(const Flank& side) const { return side.step.x * span.x + side.step.y * span.y == 0; }
  bool open(const Flank& side) const { return !bridge->is_bridge(cell + side.step); }
  // Those on which rails and piers stand; the front ones face the viewer.
  std::vector<Flank> flanks(bool front) const {
    std::vector<Flank> found;
    for (size_t i = 0; i < 4; ++i) {
      const Flank side = flank(i);
      if (along(side) && open(side) && (side.step.x + side.step.y > 0) == front) {
        found.push_back(side);
      }
    }
    return found;
  }
  // On dry ground a bridge at its height shows planks alone.
  bool has_face() const { return over_water || height >= 0.1; }
};

std::vector<Deck> decks(const IsoV2Bridge& bridge) {
  std::vector<Deck> all;
  for (const Cell cell : bridge.cells()) all.emplace_back(bridge, cell);
  std::ranges::stable_sort(all, {}, [](const Deck& deck) { return deck.cell.x + deck.cell.y; });
  return all;
}

// An upright face between two points of the map.
void face(Canvas& canvas, Vec2 a, Vec2 b, double top, double foot, const Color& upper,
          const Color& lower) {
  canvas.quad({project(a, top), project(b, top), project(b, foot), project(a, foot)},
              {upper, upper, lower, lower});
}

void draw_deck(Canvas& canvas, const Deck& deck) {
  const double d = deck.height;
  if (deck.has_face()) {
    for (const Deck::Flank& side : deck.flanks(true)) {
      face(canvas, side.a, side.b, d, d - THICK, SIDE, SIDE);
      face(canvas, side.a, side.b, d - THICK, d - FACE, BEAM, BEAM);
      canvas.line(project(side.a, d - THICK), project(side.b, d - THICK), GAP, 1);
    }
  }
  const Vec2 ahead = real(deck.span) * 2, across = Vec2{2, 2} - ahead;
  for (int k = 0; k < PLANKS; ++k) {
    const Vec2 from = deck.corners[0] + ahead * (double(k) / PLANKS),
               to = deck.corners[0] + ahead * (double(k + 1) / PLANKS);
    const Cell plank{PLANKS * deck.cell.x + k * deck.span.x,
                     PLANKS * deck.cell.y + k * deck.span.y};
    const float worn = float(number_hash(plank.x, plank.y) % 1000) / 1000;
    const Color wood = WOOD.darken(0.12f * worn).lighten(0.06f * (1 - worn));
    canvas.quad(
        {project(from, d), project(to, d), project(to + across, d), project(from + across, d)},
        {wood, wood, wood, wood});
    canvas.line(project(from, d), project(from + across, d), GAP, 1);
  }
}

void draw_rail(Canvas& canvas, const IsoV2BridgeView::Rail& rail) {
  constexpr Vec2 LEFT{-1, 0}, UP{0, -1};
  for (const double share : {0.0, 0.5, 1.0}) {
    const Vec2 post = rail.a.lerp(rail.b, share), top = project(post, rail.height + RAIL_HEIGHT);
    canvas.line(project(post, rail.height), top, RAIL, 3);
    canvas.line(top + LEFT, top + LEFT - UP * 3, RAIL_LIGHT, 1);
  }
  for (const double height : {RAIL_HEIGHT, RAIL_HEIGHT / 2}) {
    const Vec2 a = project(rail.a, rail.height + height), b = project(rail.b, rail.height + height);
    canvas.line(a, b, RAIL, 2.5);
    canvas.line(a + UP, b + UP, RAIL_LIGHT, 1);
  }
}

void draw_pier(Canvas& canvas, const IsoV2BridgeView::Pier& pier) {
  Vec2 left = pier.middle - pier.along, right = pier.middle + pier.along;
  if (project(left).x > project(right).x) std::swap(left, right);
  face(canvas, left, pier.middle, pier.top, pier.foot, PIER_LIT, PIER_LIT);
  face(canvas, pier.middle, right, pier.top, pier.foot, PIER_DARK, PIER_DARK);
  face(canvas, left, right, pier.foot, pier.foot - PIER_SINK, PIER_DARK, PIER_DARK.with_opacity(0));
}

void draw_shadow(Canvas& canvas, const Deck& deck) {
  const Color dark = DUSK.with_opacity(SHADOW), clear = DUSK.with_opacity(0);
  const Vec2 shift = SHADOW_SHIFT * (0.5 + (deck.height - deck.water) / 2);
  const auto at = [&](Vec2 point) { return project(point + shift, deck.water); };
  canvas.quad({at(deck.corners[0]), at(deck.corners[1]), at(deck.corners[2]), at(deck.corners[3])},
              {dark, dark, dark, dark});
  const auto outer = [&deck](const Deck::Flank& side) {
    return deck.open(side) || !deck.bridge->over_water(deck.cell + side.step);
  };
  for (size_t i = 0; i < 4; ++i) {
    const Deck::Flank side = deck.flank(i), next = deck.flank((i + 1) % 4);
    if (!outer(side)) continue;
    const Vec2 n = side.out * SHADOW_SOFT, m = next.out * SHADOW_SOFT;
    canvas.quad({at(side.a), at(side.b), at(side.b + n), at(side.a + n)},
                {dark, dark, clear, clear});
    if (!outer(next)) continue;
    canvas.quad({at(side.b), at(side.b + n), at(side.b + n + m), at(side.b + m)},
                {dark, clear, clear, clear});
  }
}

void draw_mirrored_beam(Canvas& canvas, const Deck& deck) {
  const Color beam = BEAM.darken(0.3f);
  for (const Deck::Flank& side : deck.flanks(true)) {
    face(canvas, side.a, side.b, deck.water, deck.water - MIRROR_DEPTH, beam.with_opacity(MIRROR),
         beam.with_opacity(0));
  }
}

// A rail or a pier as a thing among others: its place decides what covers it.
template <class Part>
class Segment : public Element {
 public:
  Segment(const Part& part, Vec2 middle, void (*draw)(Canvas&, const Part&))
      : part_(part), draw_(draw) {
    position(project(middle));
  }

 protected:
  void on_draw(Canvas& canvas) override {
    canvas.set_transform(Transform::move(-position()));
    draw_(canvas, part_);
  }

 private:
  Part part_;
  void (*draw_)(Canvas&, const Part&);
};

void free_marked(Element& layer, std::string_view mark) {
  const std::vector<Element*> children(layer.children().begin(), layer.children().end());
  for (Element* child : children) {
    if (child->has_mark(mark)) child->free();
  }
}

}  // namespace

std::vector<IsoV2BridgeView::Rail> IsoV2BridgeView::rails_of(const IsoV2Bridge& bridge, Cell cell,
                                                             bool front) {
  const Deck deck(bridge, cell);
  std::vector<Rail> rails;
  for (const Deck::Flank& side : deck.flanks(front)) {
    const Vec2 middle = side.a.lerp(side.b, 0.5);
    rails.push_back({side.a, middle, deck.height});
    rails.push_back({middle, side.b, deck.height});
  }
  return rails;
}

std::vector<IsoV2BridgeView::Pier> IsoV2BridgeView::piers_of(const IsoV2Bridge& bridge, Cell cell) {
  const Deck deck(bridge, cell);
  std::vector<Pier> piers;
  if (!deck.over_water) return piers;
  for (const bool front : {false, true}) {
    for (const Deck::Flank& side : deck.flanks(front)) {
      piers.push_back({side.a.lerp(side.b, 0.5), (side.b - side.a).normalized() * (PIER_WIDTH / 2),
                       deck.height - FACE, deck.water - PIER_SINK});
    }
  }
  return piers;
}

void IsoV2BridgeView::rebuild() {
  redraw();
  if (under_) {
    place_piers();
  } else {
    place_rails();
  }
}

void IsoV2BridgeView::place_rails() {
  Element* objects = parent()->child("Objects");
  if (!objects) return;
  free_marked(*objects, RAIL_META);
  const IsoV2Bridge& bridge = terrain_of(*this).bridge;
  for (const Cell cell : bridge.cells()) {
    for (const Rail& rail : rails_of(bridge, cell, true)) {
      objects->add<Segment<Rail>>(rail, rail.a.lerp(rail.b, 0.5), &draw_rail)
          ->mark(RAIL_META, true);
    }
  }
}

// A pier lies below the deck, or behind the plateau that hides its foot.
void IsoV2BridgeView::place_piers() {
  for (Element* layer : parent()->children()) free_marked(*layer, PIER_META);
  const IsoV2Terrain& terrain = terrain_of(*this);
  for (const Cell cell : terrain.bridge.cells()) {
    for (const Pier& pier : piers_of(terrain.bridge, cell)) {
      const int behind = IsoV2Objects::behind_level(terrain, pier.middle, 0);
      Element* layer = parent()->child(behind ? IsoV2Objects::layer_of(behind) : "UnderDeck");
      if (!layer) continue;
      layer->add<Segment<Pier>>(pier, pier.middle, &draw_pier)->mark(PIER_META, true);
    }
  }
}

void IsoV2BridgeView::on_draw(Canvas& canvas) {
  const IsoV2Bridge& bridge = terrain_of(*this).bridge;
  const std::vector<Deck> all = decks(bridge);
  if (under_) {
    for (const Deck& deck : all) {
      if (deck.over_water) draw_shadow(canvas, deck);
    }
    for (const Deck& deck : all) {
      if (deck.over_water) draw_mirrored_beam(canvas, deck);
    }
    return;
  }
  for (const Deck& deck : all) draw_deck(canvas, deck);
  for (const Deck& deck : all) {
    for (const Rail& rail : rails_of(bridge, deck.cell, false)) draw_rail(canvas, rail);
  }
}

}  // namespace kelbrin
