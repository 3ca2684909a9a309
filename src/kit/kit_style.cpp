// Drawing the decorations of a box.
#include "kit/kit_style.h"

#include <algorithm>
#include <cmath>

#include "core/hashes.h"
#include "engine/element.h"
#include "kit/round_outline.h"

namespace kelbrin {

namespace {

double radius_of(const FlatBox* base, const Rect& rect) {
  return base ? std::min<double>(base->look.radius[0], std::min(rect.w, rect.h) / 2) : 0;
}

struct RimPoint {
  Vec2 place;
  double at;  // way along the rim
};

// Clockwise round a rounded rectangle, from the left end of its top edge; not closed.
struct Rim {
  std::vector<RimPoint> points;
  double length = 0;

  Rim(const Rect& rect, double radius) {
    const double w = rect.w - 2 * radius, h = rect.h - 2 * radius;
    const Vec2 centres[] = {{rect.right() - radius, rect.y + radius},
                            {rect.right() - radius, rect.bottom() - radius},
                            {rect.x + radius, rect.bottom() - radius},
                            {rect.x + radius, rect.y + radius}};
    const Vec2 along[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    for (int side = 0; side < 4; ++side) {
      const double straight = side % 2 ? h : w, arc = PI / 2 * radius;
      const Vec2 out{along[side].y, -along[side].x};
      const Vec2 corner = centres[side] + out * radius;
      add(straight, [&](double share) { return corner - along[side] * (straight * (1 - share)); });
      add(arc, [&](double share) { return centres[side] + out.rotated(PI / 2 * share) * radius; });
    }
  }

 private:
  template <class Place>
  void add(double part, Place place) {
    const int steps = std::max(1, int(std::ceil(part / KitStyle::FLARE_STEP)));
    for (int i = 0; i < steps; ++i) {
      const double share = double(i) / steps;
      points.push_back({place(share), length + part * share});
    }
    length += part;
  }
};

// White-hot in the middle, running out into its colour both ways.
void draw_flare(Canvas& canvas, const Rim& rim, double width, const Color& color, double centre,
                double back, double forward, double strength) {
  const double whole = rim.length;
  const auto wrapped = [whole](double at) { return at - std::floor(at / whole) * whole; };
  const double start = wrapped(centre - 3 * back);
  const auto first = std::ranges::find_if(
      rim.points, [start](const RimPoint& point) { return point.at >= start; });
  const size_t offset = first == rim.points.end() ? 0 : size_t(first - rim.points.begin());

  std::vector<Vec2> places;
  std::vector<Color> colors;
  for (size_t i = 0; i < rim.points.size(); ++i) {
    const RimPoint& point = rim.points[(offset + i) % rim.points.size()];
    const double away = wrapped(point.at - centre + whole / 2) - whole / 2;
    const double reach = away > 0 ? forward : back;
    const double shine = std::exp(-(away / reach) * (away / reach));
    if (shine < 0.02) {
      if (places.empty()) continue;
      break;
    }
    const double core = clamp01(1.4 * shine - 0.25) * KitStyle::FLARE_PEAK * strength;
    const double halo = clamp01(2 * shine) * KitStyle::FLARE_PEAK * strength * color.a;
    const double opacity = core + halo * (1 - core);
    const double tinted = halo * (1 - core) / std::max(opacity, 0.001);
    places.push_back(point.place);
    colors.push_back(Color{}
                         .mix(color.with_opacity(1), static_cast<float>(tinted))
                         .with_opacity(static_cast<float>(opacity)));
  }
  if (places.size() >= 2) canvas.shaded_line(places, colors, width);
}

}  // namespace

BoxRef KitStyle::copy() const {
  auto copy = std::make_shared<KitStyle>(*this);
  if (base) copy->base = base->copy();
  return copy;
}

void KitStyle::draw(Canvas& canvas, const Rect& rect, const Element& element) const {
  const auto* flat = dynamic_cast<const FlatBox*>(base.get());
  const Rect shape = flat ? flat->shape(rect) : rect;
  const double radius = radius_of(flat, shape);
  if (fill) {
    draw_fill(canvas, shape, radius);
  } else if (base) {
    base->draw(canvas, rect, element);
  }
  if (wear) draw_wear(canvas, shape, radius, element);
  if (sheen) canvas.nine_patch(sheen, rect, Edges::all(sheen_margin), light);
  if (tip) draw_tip(canvas, rect);
  if (flare_color.a > 0) draw_flares(canvas, shape, radius);
}

// The strip's body is stretched along the bar, its head stays as it is, and both ends are round.
void KitStyle::draw_fill(Canvas& canvas, const Rect& shape, double radius) const {
  if (shape.w <= 0 || shape.h <= 0) return;
  const double width = fill->size().x, head = std::min<double>(fill_tip, shape.w);
  const double head_share = fill_tip / width, body = shape.w - head;

  std::vector<double> columns = {body};
  for (int i = 0; i <= WEAR_STEPS; ++i) {
    const double x = radius * (1 - std::cos(PI / 2 * i / WEAR_STEPS));
    columns.push_back(x);
    columns.push_back(shape.w - x);
  }
  std::ranges::sort(columns);

  Triangles strip;
  for (double x : columns) {
    const double edge = std::min(x, shape.w - x), rest = radius - edge;
    const double inset =
        edge < radius ? radius - std::sqrt(std::max(radius * radius - rest * rest, 0.0)) : 0;
    double u =
        x < body ? x / std::max(body, 1.0) * (1 - head_share) : 1 - head_share + (x - body) / width;
    u = std::clamp(u, 0.5 / width, 1 - 0.5 / width);
    const auto point = [&](double y) {
      return Vertex{float(shape.x + x), float(shape.y + y), float(u), 0.5f, {}};
    };
    const auto next = static_cast<uint32_t>(strip.vertices.size());
    strip.vertices.push_back(point(inset));
    strip.vertices.push_back(point(shape.h - inset));
    if (next == 0) continue;
    strip.indices.insert(strip.indices.end(), {next - 2, next - 1, next, next - 1, next + 1, next});
  }
  canvas.triangles(strip, fill);
}

void KitStyle::draw_wear(Canvas& canvas, const Rect& shape, double radius,
                         const Element& element) const {
  const Vec2 shift = wear_shift(element.name(), wear_place(element)), size = wear->size();
  const std::vector<Vec2> points = round_outline(shape, radius, WEAR_STEPS);
  std::vector<Vec2> uvs;
  for (Vec2 point : points) {
    const Vec2 at = point - shape.position() + shift;
    uvs.push_back({at.x / size.x, at.y / size.y});
  }
  const std::vector<Color> colors(points.size(), wear_tone.with_opacity(wear_strength));
  canvas.set_sampling({Sampling::Filter::MIPMAP, Sampling::Edge::REPEAT});
  canvas.polygon(points, colors, uvs, wear);
  canvas.set_sampling({});
}

void KitStyle::draw_tip(Canvas& canvas, const Rect& rect) const {
  const Vec2 size = tip->size();
  const double growth = clamp01((rect.w - size.x) / (2 * size.x));
  if (growth <= 0) return;
  const Vec2 middle{rect.right(), rect.y + rect.h / 2};
  canvas.picture(tip, Rect::around(middle, {size.x, rect.h + size.y}),
                 tip_color.with_opacity(tip_color.a * static_cast<float>(growth)));
}

void KitStyle::draw_flares(Canvas& canvas, const Rect& shape, double radius) const {
  const auto* flat = dynamic_cast<const FlatBox*>(base.get());
  const double width = flat ? flat->look.border.top : 1;
  const double inner = std::max(radius - width / 2, 0.0);
  const Rim rim(shape.grown(-width / 2), inner);
  if (rim.length <= 0) return;
  constexpr double PAST_CORNER = 4;
  draw_flare(canvas, rim, width, flare_color, PAST_CORNER, FLARE_DROP, FLARE_LEN, 1);

  const double across = shape.w - width, down = shape.h - width;
  const double bottom = (across - 2 * inner) + PI * inner + (down - 2 * inner);
  const double low = bottom + (across - inner - across * FLARE_LOW_AT);
  if (low < rim.length) {
    draw_flare(canvas, rim, width, flare_color, low, FLARE_LOW_LEN, FLARE_LOW_LEN, FLARE_LOW);
  }
}

// ── Wear ────────────────────────────────────────────────────────────────────────────────────────

Vec2 KitStyle::wear_shift(std::string_view name, int64_t place) {
  // An automatic name is the kind and a serial number, which differs from run to run.
  const std::string fixed(name.substr(0, name.find('#')));
  const uint32_t hash = text_hash(fixed + std::to_string(place));
  return {double(hash & WEAR_SHIFT_MASK), double(hash >> WEAR_SHIFT_BITS & WEAR_SHIFT_MASK)};
}

int64_t KitStyle::wear_place(const Element& element) {
  int64_t place = 0;
  const Element* current = &element;
  for (int level = 0; level < WEAR_PLACE_LEVELS && current->parent(); ++level) {
    place = place * 31 + current->index();
    current = current->parent();
  }
  return place;
}

}  // namespace kelbrin
