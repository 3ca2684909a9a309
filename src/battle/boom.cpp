#include "battle/boom.h"

#include <array>
#include <cmath>

#include "battle/flames.h"
#include "content/fx.h"
#include "core/geometry.h"

namespace kelbrin::Boom {

namespace {

// What a quad is: the blue of its vertex colour.
constexpr float FIRE = 0, SOLID = 0.25f, GLOW = 0.375f;
constexpr double RING = 0.7;  // where rings begin, see the shader
constexpr std::string_view FX = "fire", SHADER = "fx/boom";

struct Facts {
  std::string_view sheet;
  double power;
  bool in_air = false;
  // Shares of the sheet: where its smoke begins to thin, and the last frame that has no holes.
  double thins = 0.36, whole = 0.6;

  double life() const { return lerp(0.7, 2.4, power); }
  double fire_life() const { return lerp(0.45, 2.0, power); }            // of the ball
  double smoke_life() const { return lerp(0.7, 2.1, power); }            // with the fire before it
  double radius() const { return lerp(20, 170, std::pow(power, 1.1)); }  // px
  double mushroom() const { return soft_step(clamp01((power - 0.4) / 0.55)); }
  double height() const { return in_air ? AIR_HEIGHT : 0.3 * radius(); }
};
constexpr std::array<Facts, 4> KINDS = {
    {{"frag", 0.08, true}, {"hit", 0.2}, {"death", 0.55}, {"nuke", 1.0, false, 0.3, 0.66}}};

const Facts& facts(Kind kind) {
  return KINDS[size_t(kind)];
}
const FxBoomSheet* sheet_of(Kind kind) {
  const FxKind* fx = Fx::find(FX);
  return fx && fx->boom ? fx->boom->sheet(facts(kind).sheet) : nullptr;
}
std::string file_of(const FxBoomSheet& sheet) {
  return "fx/" + std::string(FX) + "/" + sheet.file;
}

double ease_out(double x) {
  return 1 - (1 - x) * (1 - x);
}
double dice(double x) {
  const double h = std::sin(12.9898 * x) * 43758.5453;
  return h - std::floor(h);
}

// Eight corners around a circle that fills the rectangle, as the picture of a quad; nothing in its
// middle when it has a hole, a share of it.
void add_round(Triangles& into, Vec2 centre, Vec2 size, const Color& color, double hole = 0) {
  constexpr int CORNERS = 8;
  // From the circle to the corners around it. The shader ends light without a hole at 0.76 of it.
  const double out = hole > 0 ? 1.0824 : 0.76 * 1.0824;
  const auto first = uint32_t(into.vertices.size());
  const auto add = [&](int corner, double far) {
    const Vec2 way = Vec2::from_angle(TAU * corner / CORNERS) * (far / 2), at = centre + way * size;
    into.vertices.push_back(
        {float(at.x), float(at.y), float(0.5 + way.x), float(0.5 + way.y), color});
  };
  for (int i = 0; i < CORNERS; ++i) {
    add(i, out);
    if (hole > 0) add(i, hole);
  }
  if (hole <= 0) {
    for (uint32_t i = 1; i + 1 < CORNERS; ++i) {
      into.indices.insert(into.indices.end(), {first, first + i, first + i + 1});
    }
    return;
  }
  for (uint32_t i = 0; i < 2 * CORNERS; ++i) {
    const uint32_t next = (i + 1) % (2 * CORNERS), last = (i + 2) % (2 * CORNERS);
    into.indices.insert(into.indices.end(), {first + i, first + next, first + last});
  }
}

class Builder {
 public:
  Builder(Triangles& into, Kind kind, double age, const Look& look)
      : into_(into), facts_(facts(kind)), radius_(facts_.radius()), age_(age), look_(look) {}

  void build(const FxBoomSheet* sheet) {
    if (look_.extras && !facts_.in_air) add_ground_light();
    if (sheet) add_ball(*sheet);
    if (look_.extras && facts_.in_air) add_shards();
    if (look_.extras) add_sparks();
    if (look_.extras) add_flash();
  }

 private:
  Color color(float red, float kind, double opacity) const {
    return {red, look_.level, kind, float(opacity)};
  }
  // Light is round, and a ring of it hollow.
  void put_light(Vec3 at, Vec2 size, const Color& color, double hole = 0) {
    add_round(into_, on_screen(at), size * look_.scale, color, hole);
  }
  // Height up, depth toward the viewer, both in px at scale 1.
  Vec2 on_screen(Vec3 at) const { return look_.foot + Vec2{at.x, at.z / 2 - at.y} * look_.scale; }
  void put(Vec3 at, Vec2 size, double angle, const Color& color) {
    Flames::add_turned(into_, on_screen(at), size * look_.scale, angle, color);
  }

  void add_ground_light() {
    const double k = age_ / facts_.life(), glow = 1 - k / 0.4, ring = k / 0.3;
    if (glow > 0) {
      const double width =
          4.5 * radius_ * (0.6 + 0.4 * ease_out(std::min(4 * k, 1.0))) * (0.5 + 0.5 * glow);
      put_light({}, {width, width / 2}, color(0, GLOW, 0.8 * glow));
    }
    if (ring < 1) {
      const double width = 2 * radius_ * (3.5 + 4 * facts_.mushroom()) * ease_out(ring);
      put_light({}, {width, width / 2}, color(0.05f, GLOW, 0.6 * (1 - ring)), RING);
    }
  }

  void add_ball(const FxBoomSheet& sheet) {
    // Once there is more smoke than fire the sheet runs slower and slower: instead of falling to
    // pieces the cloud swells, rises and drifts off.
    const double begin = facts_.thins * facts_.fire_life();
    const double old = (age_ - begin) / (facts_.smoke_life() - begin);
    if (old >= 1) return;
    const double thin = std::max(old, 0.0), eased = 1 - std::pow(1 - thin, 3);
    const double shown =
        old < 0 ? age_ / facts_.fire_life() : lerp(facts_.thins, facts_.whole, eased);
    const auto [from, to] = sheet.span;
    const double now = (shown - from) / std::max(to - from, 0.001);
    if (now < 0 || now > 1) return;
    const auto [x, y, width, height] = sheet.rect;
    const bool mirrored = dice(look_.seed) > 0.5;
    const double swells = lerp(0.15, 0, facts_.mushroom()) * ease_out(thin);
    const double scale = look_.scale * (1 + swells);
    const Vec2 drift = Vec2{0.3, -0.3} * (thin * radius_ * look_.scale);
    const Vec2 corner = look_.foot + drift + Vec2{mirrored ? -x - width : x, y} * scale;
    Flames::add_frame(into_, sheet.shown, {corner.x, corner.y, width * scale, height * scale},
                      color(float(now), FIRE, 1 - thin), now, mirrored);
  }

  void add_shards() {
    constexpr int SHARDS = 30;
    constexpr double LIFE = 0.5;
    const double f = age_ / LIFE;
    for (int i = 0; i < SHARDS && f < 1; ++i) {
      const double turn = TAU * dice(look_.seed + 201 + 1.31 * i);
      const double up = lerp(-0.7, 0.9, dice(look_.seed + 202 + 2.17 * i));
      const Vec3 way = Vec3{std::cos(turn), up, std::sin(turn)}.normalized();
      const double flown =
          radius_ * lerp(3, 5, dice(look_.seed + 203 + i)) * (1 - std::exp(-6 * age_));
      put(Vec3{0, facts_.height(), 0} + way * flown, Vec2{0.18, 0.06} * radius_,
          std::atan2(way.z / 2 - way.y, way.x), color(i % 3 == 0, SOLID, 1 - f * f));
    }
  }

  void add_sparks() {
    constexpr double LIFE = 0.55;
    const double f = age_ / LIFE, fall = 6 * radius_;
    const int count = int(std::lround(lerp(6, 18, facts_.power)));
    for (int i = 0; i < count && f < 1; ++i) {
      const double turn = TAU * dice(look_.seed + 301 + 1.31 * i);
      const double rise = lerp(0.2, 1.3, dice(look_.seed + 302 + 2.17 * i));
      const double speed = radius_ * lerp(6, 10, dice(look_.seed + 303 + i));
      const Vec3 start{std::cos(rise) * std::cos(turn) * speed, std::sin(rise) * speed,
                       std::cos(rise) * std::sin(turn) * speed};
      const Vec3 at{start.x * age_, facts_.height() + (start.y - fall * age_ / 2) * age_,
                    start.z * age_};
      const Vec2 way{start.x, start.z / 2 - (start.y - fall * age_)};
      put(at, {std::max(0.2 * radius_, 0.04 * way.length()), 0.04 * radius_}, way.angle(),
          color(1, SOLID, 1 - f * f));
    }
  }

  void add_flash() {
    constexpr double LIFE = 0.12;
    const double f = age_ / LIFE;
    if (f >= 1) return;
    const Vec3 centre{0, facts_.height(), 0};
    const double halo = 3.6 * radius_ * (0.6 + 0.4 * f), core = 1.3 * radius_ * (1 - 0.5 * f);
    put_light(centre, {halo, halo}, color(0, GLOW, 1.4 * (1 - f)));
    put(centre, {core, core}, 0, color(1, SOLID, 1 - f * f));
  }

  Triangles& into_;
  const Facts& facts_;
  double radius_, age_;
  const Look& look_;
};

}  // namespace

double life(Kind kind) {
  return facts(kind).life();
}

MaterialRef material(Kind kind) {
  static std::array<MaterialRef, KINDS.size()> made;
  MaterialRef& material = made[size_t(kind)];
  if (material) {
    Flames::fire_map(FX);  // brings its colours up to date
    return material;
  }
  material = Material::load(SHADER);
  if (!material) return nullptr;
  material->set("fire_map", Flames::fire_map(FX));
  material->set("noise", Flames::noise());
  if (const FxBoomSheet* sheet = sheet_of(kind)) {
    material->set("sheet", Texture::load(file_of(*sheet), PictureUse::COARSE_DATA));
    material->set("grid", Vec2{double(sheet->grid.columns), double(sheet->grid.rows)});
    material->set("gmax", float(sheet->gmax));
    material->set("bright", float(Fx::find(FX)->boom->bright));
  }
  return material;
}

Resources resources() {
  Resources files{std::string(SHADER) + ".glsl"};
  for (size_t kind = 0; kind < KINDS.size(); ++kind) {
    if (const FxBoomSheet* sheet = sheet_of(Kind(kind))) {
      files.emplace_back(file_of(*sheet), PictureUse::COARSE_DATA);
    }
  }
  return files;
}

void add(Triangles& into, Kind kind, double age, const Look& look) {
  if (age < 0 || age >= life(kind)) return;
  Builder(into, kind, age, look).build(sheet_of(kind));
}

void add_glow(Triangles& into, Vec2 at, double radius, double strength) {
  add_round(into, at, Vec2{2, 2} * radius, {0, 0, GLOW, float(strength)});
}

void add_muzzle(Triangles& into, double share, Vec2 at, Vec2 way, double size) {
  struct Tongue {
    double turn, length, width;
  };
  constexpr Tongue TONGUES[] = {{0, 64, 20}, {0.6, 36, 12}, {-0.6, 36, 12}};
  const double left = 1 - share * share;
  add_glow(into, at + way * 14 * size, (62 - 16 * share) * size, 1.5 * (1 - share));
  for (const Tongue& tongue : TONGUES) {
    const Vec2 toward = way.rotated(tongue.turn);
    const double length = tongue.length * (1 - 0.6 * share) * size;
    Flames::add_turned(into, at + toward * (0.42 * length + 18 * share * size),
                       {length, tongue.width * (1 - 0.6 * share) * size}, toward.angle(),
                       {1, 0, SOLID, float(left)});
  }
}

void add_spark(Triangles& into, double share, Vec2 at, double size, double seed) {
  constexpr int RAYS = 9;
  const double left = 1 - share * share, core = 26 * (1 - 0.8 * share) * size;
  add_glow(into, at, (44 + 14 * share) * size, 1.5 * (1 - share));
  Flames::add_quad(into, Rect::around(at, {core, core}), {1, 0, SOLID, float(left)});
  for (int i = 0; i < RAYS; ++i) {
    const double own = dice(seed + 1.7 * i);
    const Vec2 way = Vec2::from_angle(TAU * (i + 0.8 * own) / RAYS) * Vec2{1, 0.8};
    const double flown = (6 + (26 + 26 * own) * ease_out(share)) * size;
    const Vec2 ray = Vec2{20 - 13 * share, 4.5 - 2.5 * share} * size;
    Flames::add_turned(into, at + way * flown, ray, way.angle(), {1, 0, SOLID, float(left)});
  }
}

}  // namespace kelbrin::Boom
