/*
 * Works out what is drawn along the sides of a plateau and reports maps whose plateaus leave no
 * room for it. Everything rests on gaps, which tells where decks cross a side: pieces leaves those
 * stretches bare, under_decks fills just them, deck_rims lays strips there, and decor keeps away
 * from them along the sides. Layer turns stretches into named pieces, while Dice takes its chances
 * from coordinates. Nothing is kept between calls, so a redraw gives the same picture.
 */
#include "duel/world3d_edge.h"

#include <algorithm>
#include <cmath>

#include "core/format.h"
#include "core/hashes.h"

namespace kelbrin::World3dEdge {

namespace {

constexpr double DENSITY = 1.2;  // multiplies every chance of decor

struct Range {
  double low, high;
  double at(double share) const { return lerp(low, high, share); }
};
// How far decor stands from its side, as shares of the foot and rim bands.
constexpr Range FOOT_SPAN = {0.15, 0.75}, RIM_SPAN = {0.45, 0.85};

// A table's weights add up to 1, so each one is the chance of its plant. The ids are literals, so
// the views in Decor stay valid.
struct Plant {
  std::string_view id;
  double weight;
};
constexpr Plant FOOT[] = {{"stone_big", 0.16}, {"scree", 0.14},      {"stones_pair", 0.14},
                          {"bush_big", 0.16},  {"bush_small", 0.12}, {"tuft", 0.16},
                          {"tuft_dry", 0.12}};
constexpr Plant RIM[] = {{"rim_grass", 0.42},
                         {"tuft", 0.22},
                         {"tuft_dry", 0.14},
                         {"stones_pair", 0.12},
                         {"bush_small", 0.1}};

// Walks the running sum: in FOOT a roll of 0.2 passes stone_big at 0.16 and stops at scree, whose
// sum is 0.30. The last entry catches a roll that rounding leaves above the total.
std::string_view choose(std::span<const Plant> table, double roll) {
  double sum = 0;
  for (const Plant& plant : table) {
    sum += plant.weight;
    if (roll < sum) return plant.id;
  }
  return table.back().id;
}

// Rolls that depend on the place only.
class Dice {
 public:
  explicit Dice(const Rect& top) : key_(7.13 * top.x + 3.31 * top.y) {}
  // Keeps the fraction of a large sine, so tiny changes of the input give unrelated results; floor
  // brings negatives into range too, -2.3 giving 0.7. Decisions at one place need different salts,
  // or they would rise and fall together.
  double roll(double u, int side, int salt) const {
    const double wave = std::sin(12.9898 * u + 78.233 * side + 37.719 * salt + key_) * 43758.5453;
    return wave - std::floor(wave);
  }
  // Changes slowly along a side, so that decor stands in groups.
  double smooth(double x) const {
    // Blends the rolls of the two whole numbers around x. Callers pass 0.4 * u, so the density
    // goes from one roll to the next over 2.5 cells. Side 99 is used nowhere else.
    const double i = std::floor(x), f = x - i;
    return lerp(roll(i, 99, 0), roll(i + 1, 99, 0), soft_step(f));
  }

 private:
  double key_;
};

std::string rect_text(const Rect& rect) {
  return fill("(%s, %s, %s, %s)", {rect.x, rect.y, rect.w, rect.h});
}

std::string view_name(std::string_view shape, uint32_t view) {
  return fill("%s_%d", {shape, view});
}

// Lays pieces along the sides of one top.
class Layer {
 public:
  Layer(const DuelMap& map, const DuelAtlas& atlas) : map_(map), atlas_(atlas) {}

  // One of the views that the sheet has of a shape.
  void add(std::string_view shape, Vec2 at) {
    // Views are counted from _0 up to the first missing number.
    uint32_t views = 0;
    while (atlas_.edge.contains(view_name(shape, views))) ++views;
    const uint32_t hash = number_hash(to_whole(at.x), to_whole(at.y));
    // The place picks the view, so it does not change between calls. The max avoids a division by
    // zero when the sheet has no view of the shape.
    pieces.push_back({view_name(shape, hash % std::max(views, 1u)), at});
  }
  // Fills a stretch of a side; a rest shorter than the short piece stays bare.
  void fill_side(std::string_view kind, double line, Span span, bool along_y) {
    const auto put = [&](const char* length) {
      add(std::string(kind) + length, along_y ? Vec2(line, span.low) : Vec2(span.low, line));
    };
    // A stretch of 7 cells gets one piece of 4 and one of 2, and its last cell stays bare. An
    // empty stretch gets nothing.
    for (; span.high - span.low >= PIECE; span.low += PIECE) put("4");
    if (span.high - span.low >= SHORT) put("2");
  }
  // A whole side between its corners, except where decks cross it.
  void run(std::string_view kind, double line, Span span, bool along_y) {
    // Relies on gaps being sorted and apart. A side from 2 to 14 with a deck over 6 to 8 is filled
    // from 2 to 6 and from 8 to 14.
    for (const Span& gap : gaps(map_, line, span.low, span.high, along_y)) {
      fill_side(kind, line, {span.low, gap.low}, along_y);
      span.low = gap.high;
    }
    fill_side(kind, line, span, along_y);
  }

  std::vector<Piece> pieces;

 private:
  const DuelMap& map_;
  const DuelAtlas& atlas_;
};

// The two coordinates of a point beside a side, in the side's own terms.
Vec2 beside(double line, double along, bool along_y) {
  return along_y ? Vec2(line, along) : Vec2(along, line);
}

// Half a cell is added at both ends of a gap, so decor does not crowd the deck's edge.
bool near_gap(std::span<const Span> gaps, double at) {
  return std::ranges::any_of(
      gaps, [&](const Span& gap) { return at > gap.low - 0.5 && at < gap.high + 0.5; });
}

}  // namespace

std::vector<std::string> map_errors(const DuelMap& map, const EdgeBands& bands) {
  std::vector<std::string> errors;
  const double reach = bands.reach();
  for (const Rect& top : map.tops) {
    const int64_t width = to_whole(top.w), height = to_whole(top.h);
    // Corners take 2 cells each and pieces are 4 or 2 long, so an odd side cannot be closed: 9 - 4
    // leaves 5, and one cell stays bare.
    if (width % 2 != 0 || height % 2 != 0) {
      errors.push_back(
          fill("плато %s: стороны верха %d × %d — нужны чётные", {rect_text(top), width, height}));
    }
    const Rect grown = top.grown(reach);
    // One land rectangle must hold the grown top by itself; two that only cover it together do not
    // count.
    if (std::ranges::none_of(map.land, [&](const Rect& land) { return land.encloses(grown); })) {
      errors.push_back(fill("плато %s: суша вокруг уже края (%.2f клетки) — подножие в воде",
                            {rect_text(top), reach}));
    }
    for (const Rect& other : map.tops) {
      // Both tops are grown, so they need twice the reach between them. The comparison skips the
      // top itself, and a clashing pair is reported once from each side.
      if (!(other == top) && grown.overlaps(other.grown(reach))) {
        errors.push_back(fill("плато %s и %s: края налезают", {rect_text(top), rect_text(other)}));
      }
    }
  }
  if (!map.tops.empty() && map.rim < bands.rim) {
    errors.push_back(
        fill("rim %d уже кромки края %.1f — танк заедет на кромку", {map.rim, bands.rim}));
  }
  return errors;
}

std::vector<Span> gaps(const DuelMap& map, double line, double low, double high, bool along_y) {
  std::vector<Span> found;
  for (const Deck& deck : map.decks) {
    const Span columns{deck.area.x, deck.area.right()}, rows{deck.area.y, deck.area.bottom()};
    const Span &across = along_y ? columns : rows, &along = along_y ? rows : columns;
    // A deck whose edge merely touches the line does not cross it, nor does one that ends where
    // the stretch begins.
    if (line <= across.low || line >= across.high || along.high <= low || along.low >= high)
      continue;
    found.push_back({std::max(along.low, low), std::min(along.high, high)});
  }
  std::ranges::sort(found, {}, &Span::low);
  std::vector<Span> merged;
  for (const Span& gap : found) {
    // Spans that touch are joined too. The max matters when one lies inside another: 2 to 9
    // followed by 3 to 5 must still end at 9.
    if (!merged.empty() && gap.low <= merged.back().high) {
      merged.back().high = std::max(merged.back().high, gap.high);
    } else {
      merged.push_back(gap);
    }
  }
  return merged;
}

// A side of 10 cells loses 2 to each corner, and the 6 between take a piece of 4 and one of 2. The
// order of the calls is the drawing order, so keep the near corner last.
std::vector<Piece> pieces(const DuelMap& map, const Rect& top, const DuelAtlas& atlas) {
  Layer layer(map, atlas);
  const Span columns{top.x + CORNER, top.right() - CORNER},
      rows{top.y + CORNER, top.bottom() - CORNER};
  layer.add("cn", top.position());
  layer.run("ne", top.y, columns, false);
  layer.run("nw", top.x, rows, true);
  layer.add("ce", {top.right(), top.y});
  layer.add("cw", {top.x, top.bottom()});
  layer.run("se", top.right(), rows, true);
  layer.run("sw", top.bottom(), columns, false);
  layer.add("cs", top.end());
  // A member of a local object is not moved out on return by itself; without std::move the list
  // would be copied.
  return std::move(layer.pieces);
}

std::vector<Piece> under_decks(const DuelMap& map, const Rect& top, const DuelAtlas& atlas) {
  Layer layer(map, atlas);
  for (const Span& gap : gaps(map, top.right(), top.y + CORNER, top.bottom() - CORNER, true))
    layer.fill_side("se", top.right(), gap, true);
  for (const Span& gap : gaps(map, top.bottom(), top.x + CORNER, top.right() - CORNER, false))
    layer.fill_side("sw", top.bottom(), gap, false);
  return std::move(layer.pieces);
}

std::vector<Rect> deck_rims(const DuelMap& map, const Rect& top) {
  std::vector<Rect> strips;
  for (const double line : {top.x, top.right()}) {
    // Strips on the far lines start one cell earlier to stay inside: a top from x = 10 to 18 gets
    // them at 10 and 17.
    for (const Span& gap : gaps(map, line, top.y, top.bottom(), true))
      strips.push_back({line == top.x ? line : line - 1, gap.low, 1, gap.high - gap.low});
  }
  for (const double line : {top.y, top.bottom()}) {
    for (const Span& gap : gaps(map, line, top.x, top.right(), false))
      strips.push_back({gap.low, line == top.y ? line : line - 1, gap.high - gap.low, 1});
  }
  return strips;
}

std::vector<Decor> decor(const DuelMap& map, const Rect& top, const EdgeBands& bands) {
  const Dice dice(top);
  std::vector<Decor> items;
  // Foot decor is measured outward from the side, past the slope; rim decor is measured inward.
  const auto foot_at = [&](double roll) { return bands.slope + bands.foot * FOOT_SPAN.at(roll); };
  const auto rim_at = [&](double roll) { return bands.rim * RIM_SPAN.at(roll); };
  const auto stretch = [&](bool along_y) {
    return along_y ? Span{top.y + bands.round, top.bottom() - bands.round}
                   : Span{top.x + bands.round, top.right() - bands.round};
  };

  // Sides that face the viewer: stones and bushes below the cliff, grass along its rim.
  for (const int side : {0, 1}) {
    const bool along_y = side == 0;
    const double line = along_y ? top.right() : top.bottom();
    const Span span = stretch(along_y);
    const auto covered = gaps(map, line, span.low, span.high, along_y);
    for (double u = span.low; u < span.high; u += 0.3) {
      // The shift is at most 0.15 either way, half a step, so neighbours do not change places.
      const double along = u + 0.3 * (dice.roll(u, side, 7) - 0.5);
      // Low values of the slow noise leave whole stretches bare, which makes the groups.
      if (dice.smooth(0.4 * u + 17 * side) <= 0.3 || near_gap(covered, along)) continue;
      if (dice.roll(u, side, 1) < 0.8 * DENSITY) {
        items.push_back({choose(FOOT, dice.roll(u, side, 2)),
                         beside(line + foot_at(dice.roll(u, side, 3)), along, along_y)});
      }
      // Rolled apart from the foot, so one step may give both, either or neither. The chances are
      // 0.96 below and 0.36 on the rim, which is raised to the map's level.
      if (dice.roll(u, side, 4) < 0.3 * DENSITY) {
        items.push_back({choose(RIM, dice.roll(u, side, 5)),
                         beside(line - rim_at(dice.roll(u, side, 6)), along, along_y), map.level});
      }
    }
  }

  // Around the corner nearest to the viewer.
  const Vec2 centre = top.end() - Vec2(bands.round, bands.round);
  // Seven places, 15 degrees apart, on a quarter circle around the corner's own centre. Dividing
  // by 6.0 keeps the fraction that whole numbers would drop.
  for (int k = 0; k <= 6; ++k) {
    const double turn = k / 6.0 * PI / 2;
    if (dice.roll(turn, 7, 1) >= 0.8 * DENSITY) continue;
    items.push_back(
        {choose(FOOT, dice.roll(turn, 7, 3)),
         centre + Vec2::from_angle(turn) * (bands.round + foot_at(dice.roll(turn, 7, 2)))});
  }

  // Sides that face away: only their rim is seen.
  for (const int side : {0, 1}) {
    const bool along_y = side == 0;
    const double line = along_y ? top.x : top.y;
    const Span span = stretch(along_y);
    const auto covered = gaps(map, line, span.low, span.high, along_y);
    for (double u = span.low; u < span.high; u += 0.5) {
      if (dice.smooth(0.4 * u + 40 + side) <= 0.35 || near_gap(covered, u)) continue;
      // Adding 8 to the side keeps these rolls apart from those of the front sides and the corner.
      // The chance is 0.18 * 1.2 = 0.216.
      if (dice.roll(u, side + 8, 1) >= 0.18 * DENSITY) continue;
      items.push_back({choose(RIM, dice.roll(u, side + 8, 3)),
                       beside(line + rim_at(dice.roll(u, side + 8, 2)), u, along_y), map.level});
    }
  }
  // A smaller x + y is farther from the viewer. Equal sums keep the order in which they were
  // added, so the result is repeatable.
  std::ranges::stable_sort(items, {}, [](const Decor& item) { return item.at.x + item.at.y; });
  return items;
}

}  // namespace kelbrin::World3dEdge
