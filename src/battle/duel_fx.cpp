#include "battle/duel_fx.h"

#include <algorithm>
#include <cmath>

#include "battle/duel_fragments.h"
#include "battle/duel_items.h"
#include "battle/duel_tune.h"
#include "battle/flames.h"
#include "content/elements.h"
#include "core/projection.h"
#include "duel/duel_effects.h"
#include "duel/world3d_layer.h"
#include "duel/world3d_map.h"
#include "engine/animation.h"
#include "fields/base_fx.h"

namespace kelbrin {

namespace {

constexpr double SHELL_TAIL = 1.2;                // cells
constexpr double SCORCH = 20, DEATH_SCORCH = 60;  // px, of a blast of calibre 1 and of a tank
constexpr double DUST_LIFE = 1.1;                 // seconds
constexpr std::string_view GAS_SHADER = "duel/duel_gas", BIG = "nuke";
constexpr double ROCK_DUST = 190, HIT_DUST = 70,
                 BREAK_DUST = 160;  // px a cell, air around it included

const ElementLook& big_fire() {
  static const ElementLook USUAL{.hot = {1, 0.82f, 0.4f}, .cold = {0.9f, 0.32f, 0.06f}};
  const ElementKind* fire = Elements::find("fire");
  return fire ? fire->looks[DuelFx::big_level() - 1] : USUAL;
}

// Every picture is put together in the same place.
Triangles& quads() {
  static Triangles quads;
  return quads;
}

// An outline on the ground: half as high as wide.
void draw_ring(Canvas& canvas, Vec2 at, double radius, const Color& color, double width = 2) {
  constexpr int POINTS = 24;
  std::array<Vec2, POINTS + 1> ring;
  for (int i = 0; i <= POINTS; ++i) {
    ring[i] = at + Vec2::from_angle(TAU * i / POINTS) * Vec2{radius, radius / 2};
  }
  ring[POINTS] = ring[0];
  canvas.stroke(ring, color, width);
}

}  // namespace

const DuelFx::Kind DuelFx::KINDS[] = {
    {.name = "hit", .life = 0.8, .boom = Boom::Kind::HIT, .scorch = 1},
    {.name = "blast", .life = 0.7, .boom = Boom::Kind::HIT, .scale = 0.85, .scorch = 0.8},
    {.name = "death", .life = 1.6, .boom = Boom::Kind::DEATH},
    {.name = "frag", .life = 1.4, .boom = Boom::Kind::FRAG},
    {.name = BIG, .life = 1.2, .boom = Boom::Kind::NUKE, .draw = &DuelFx::draw_big_flash},
    {.name = "shot", .life = 0.18, .draw = &DuelFx::draw_shot, .light = true},
    {.name = "spark", .life = 0.25, .draw = &DuelFx::draw_spark, .light = true},
    {.name = "fade", .life = 0.5, .draw = &DuelFx::draw_fade},
    {.name = "acid", .life = 0.7, .draw = &DuelFx::draw_acid},
    {.name = "pick", .life = 0.5, .draw = &DuelFx::draw_pick},
};

int DuelFx::big_level() {
  return std::clamp(DuelEffects::weapon_look(BIG).fire_level.value_or(Elements::MAX), 1,
                    Elements::MAX);
}

Resources DuelFx::resources() {
  Resources files = Boom::resources();
  std::ranges::copy(Flames::resources(), std::back_inserter(files));
  files.push_back(std::string(GAS_SHADER) + ".glsl");
  return files;
}

DuelFx::DuelFx(World3dField& field, DuelSeat seat)
    : beams(*seat.sim),
      jets(*seat.sim,
           [seat](Vec2 point) { return seat.sim->grid().shot_blocked(seat.point(point)); }),
      burn(field, *seat.sim, seat.side == 1),
      field_(field),
      sim_(*seat.sim),
      marks_(field.marks().add(std::make_unique<DuelMarks>(), 0)),  // below the burnt ground
      depth_(field.units()),
      gas_material_(Flames::balls(GAS_SHADER)) {
  frame_steps(true);
}

// ── What happens ────────────────────────────────────────────────────────────────────────────────

void DuelFx::burst(std::string_view kind, Vec2 at, int star, int tank, Vec2 way) {
  std::string item;
  if (kind.starts_with("pick_")) {
    item = kind.substr(5);
    kind = "pick";
  }
  // The bullets of one star only spark.
  if (star == 1 && (kind == "hit" || kind == "blast" || kind == "fade")) kind = "spark";
  const auto* found = std::ranges::find(KINDS, kind, &Kind::name);
  if (found == std::end(KINDS)) return;
  bursts_.push_back({found, at, 0, star, tank, way, std::move(item)});
  if (found->scorch > 0) {
    marks_->add_scorch(on_ground(at), SCORCH * caliber(bursts_.back()) * found->scorch);
  }
}

void DuelFx::death(Vec2 at, int fire_level) {
  burst("death", at);
  bursts_.back().fire_level = fire_level;
  marks_->add_scorch(on_ground(at), DEATH_SCORCH);
}

Smolder* DuelFx::wreck(Vec2 at, int fire_level) {
  constexpr FireSpot ON_HULL[] = {{{-6, -26}, 36}, {{15, -22}, 35}, {{-25, -18}, 30}};
  auto* fire = field_.objects().add<Smolder>(Smolder::Look{.smoke = 2.2, .flame = Flames::WRECK},
                                             fire_level);
  // Right before its tank in the order of depth.
  fire->position({IsoV2Math::project(at).x, World3dMap::sort_y(at) + 1});
  std::vector<FireSpot> spots;
  for (const FireSpot& spot : ON_HULL) {
    spots.push_back({on_ground(at) - fire->position() + spot.at, spot.size});
  }
  fire->burn(std::move(spots), ON_HULL[0].size, true);
  // First there is nothing but the blast; its smoke hides how the fire begins.
  constexpr double BLAST = 0.7, GROWS = 0.8;  // seconds
  fire->strength(0);
  animate(fire)
      .to({fire, "strength", [] { return 0.0; }, [fire](double now) { fire->strength(now); }}, 1,
          GROWS)
      .delay(BLAST);
  return fire;
}

void DuelFx::cloud(Vec2 at, double radius, double seconds, int tank, std::string_view look) {
  const TankLook& paint = DuelEffects::tank(sim_.tables().tanks[tank].id);
  clouds_.push_back({.at = at,
                     .radius = radius,
                     .left = seconds,
                     .color = paint.ultimate.value_or(Color{}),
                     .gas = look == "gas"});
}

void DuelFx::dust(Vec2 at, double cells, std::string_view material, bool broke) {
  const auto* found = std::ranges::find(MATERIALS, material);
  const int look = found == std::end(MATERIALS) ? 0 : int(found - MATERIALS);
  add_dust(at, (broke ? BREAK_DUST : HIT_DUST) * std::max(cells, 1.0), look);
}

void DuelFx::rock_break(Vec2 at, double cells) {
  add_dust(at, ROCK_DUST * std::max(cells, 1.0), 0);
}

void DuelFx::add_dust(Vec2 at, double size, int look) {
  dusts_.push_back({.at = at, .size = size, .seed = random_.unit(), .look = look});
}

void DuelFx::crater(Vec2 at, double cells, std::string_view key) {
  constexpr double STEP = 0.5;
  for (double size = cells; size > 0 && size >= cells / 2; size -= STEP) {
    if (is_open(at, size / 2)) return marks_->add_crater(on_ground(at), size, key);
  }
}

// Objects that hold the point itself do not count: a building's crater may lie on its own ground.
bool DuelFx::is_open(Vec2 at, double radius) const {
  const DuelMap& map = field_.map();
  std::vector<CellRect> taken;
  for (size_t n = 0; n < map.placed.size(); ++n) {
    const PlacedObject& row = map.placed[n];
    const AtlasFrame* frame = World3dLayer::row_frame(row, field_.stage(int(n)));
    if (!frame) continue;
    const CellRect box{row.x, row.y, frame->width(), frame->height()};
    if (!box.contains(Cell::of(at))) taken.push_back(box);
  }
  const Cell low = Cell::of(at - Vec2{radius, radius}), high = Cell::of(at + Vec2{radius, radius});
  for (int y = low.y; y <= high.y; ++y) {
    for (int x = low.x; x <= high.x; ++x) {
      const Vec2 nearest{std::clamp(at.x, double(x), x + 1.0),
                         std::clamp(at.y, double(y), y + 1.0)};
      if (nearest.distance(at) >= radius) continue;
      if (x < 0 || y < 0 || x >= map.size || y >= map.size) return false;
      if (map.ground[size_t(y) * map.size + x] != DuelArena::MARK_OPEN) return false;
      const Cell cell{x, y};
      if (std::ranges::any_of(taken, [cell](const CellRect& box) { return box.contains(cell); })) {
        return false;
      }
    }
  }
  return true;
}

void DuelFx::stop_fight() {
  shells.clear();
  clouds_.clear();
  beams.stop_fight();
  jets.stop_fight();
  burn.extinguish();
}

// ── Each frame ──────────────────────────────────────────────────────────────────────────────────

void DuelFx::on_frame(double seconds) {
  clock_ += seconds;
  shells.step(seconds);
  for (Burst& burst : bursts_) burst.age += seconds;
  std::erase_if(bursts_, [](const Burst& b) { return b.age >= b.kind->whole_life(); });
  for (Cloud& cloud : clouds_) {
    cloud.left -= seconds;
    cloud.age += seconds;
  }
  std::erase_if(clouds_, [](const Cloud& cloud) { return cloud.left <= 0; });
  for (Dust& dust : dusts_) dust.age += seconds;
  std::erase_if(dusts_, [](const Dust& dust) { return dust.age >= DUST_LIFE; });
  beams.step(seconds);
  jets.step(seconds);
  burn.step(seconds);
  gather();
}

// What is drawn refers to the lists: they stay as they are until the next frame.
void DuelFx::gather() {
  constexpr int LIGHT_PASS = DuelDepth::BOOM + int(Boom::Kind::HIT);
  const MaterialRef light = Boom::material(Boom::Kind::HIT);
  for (const Item& item : items) {
    depth_.add(item.at, [this, item](Canvas& canvas) { draw_item(canvas, item); });
  }
  // A shell lies behind everything that either of its ends is behind.
  for (const Shell& shell : shells.all()) {
    const double depth = std::min(World3dMap::sort_y(shell.at),
                                  World3dMap::sort_y(shell.at - shell.way * SHELL_TAIL));
    depth_.add_at(depth, [this, shell](Canvas& canvas) { draw_shell(canvas, shell); });
    depth_.add_at(
        depth, [this, shell](Canvas& canvas) { draw_glow(canvas, shell); }, LIGHT_PASS, light);
  }
  for (const Cloud& cloud : clouds_) {
    depth_.add(
        cloud.at, [this, cloud](Canvas& canvas) { draw_cloud(canvas, cloud); }, DuelDepth::GAS,
        gas_material_);
  }
  for (const Burst& burst : bursts_) {
    if (const auto draw = burst.kind->draw) {
      // What is picked up is seen before the tank that stands on it.
      const double nearer = burst.item.empty() ? 0 : 1.2;
      depth_.add(
          burst.at + Vec2{nearer, nearer},
          [this, draw, burst](Canvas& canvas) { (this->*draw)(canvas, burst); },
          burst.kind->light ? LIGHT_PASS : int(DuelDepth::PLAIN),
          burst.kind->light ? light : nullptr);
    }
    if (const auto boom = burst.kind->boom; boom && burst.age < Boom::life(*boom)) {
      depth_.add(
          burst.at, [this, burst](Canvas& canvas) { draw_boom(canvas, burst); },
          DuelDepth::BOOM + int(*boom), Boom::material(*boom));
    }
    if (burst.kind->boom == Boom::Kind::FRAG) {
      const DuelFragments::Look look{.at = in_air(burst.at),
                                     .caliber = caliber(burst),
                                     .reach = weapon(burst).radius,
                                     .seed = burst.at.x * 3.7 + burst.at.y};
      depth_.add(
          burst.at,
          [look, age = burst.age](Canvas& canvas) { DuelFragments::draw(canvas, age, look); },
          DuelDepth::FRAGMENTS);
    }
  }
  for (const Dust& dust : dusts_) {
    depth_.add(dust.at, [this, dust](Canvas& canvas) { draw_dust(canvas, dust); });
  }
  beams.gather(depth_);
  jets.gather(depth_);
  burn.gather(depth_);
  depth_.flush();
}

const DuelWeapon& DuelFx::weapon(int star, int tank) const {
  return sim_.tables().weapon(std::max(tank, 0), std::max(star, 1));
}

// The big blast is one weapon's, whoever is named with it.
const DuelWeapon& DuelFx::weapon(const Burst& burst) const {
  const int big = burst.kind->name == BIG ? sim_.tables().weapon_index(BIG) : -1;
  return big >= 0 ? sim_.tables().weapons[big] : weapon(burst.star, burst.tank);
}

// How large a weapon's explosions are.
double DuelFx::caliber(const Burst& burst) const {
  if (burst.kind->name == "death") return 1;
  const DuelWeapon& gun = weapon(burst);
  return DuelEffects::weapon_look(gun.id).boom.value_or(
      std::clamp(std::sqrt(std::max(gun.dmg, 0.0) / 6), 0.75, 1.5));
}

Vec2 DuelFx::on_ground(Vec2 at) const {
  return IsoV2Math::project(at, field_.map().height_at(at));
}

Vec2 DuelFx::in_air(Vec2 at) const {
  return IsoV2Math::project(at, field_.map().level + DuelTune::now().flight);
}

// ── Shells ──────────────────────────────────────────────────────────────────────────────────────

void DuelFx::draw_shell(Canvas& canvas, const Shell& shell) const {
  constexpr double RADII[] = {3, 2.2, 5, 5, 5, 12};  // px, by star
  const DuelWeapon& gun = weapon(shell.star, shell.tank);
  const WeaponLook& look = DuelEffects::weapon_look(gun.id);
  const double radius = look.shell.value_or(RADII[std::clamp(shell.star, 0, 5)]);
  const Vec2 head = in_air(shell.at);
  if (look.size && look.color) {
    return draw_fireball(canvas, shell, *look.size, look.color->lighten(0.3f),
                         look.color->darken(0.75f));
  }
  if (gun.id == BIG) {
    const ElementLook& fire = big_fire();
    return draw_fireball(canvas, shell, radius, fire.hot, fire.cold.darken(0.4f));
  }
  if (shell.star == 1 && !look.shell) {
    canvas.segment(in_air(shell.at - shell.way * 0.8), head, {1, 0.85f, 0.35f, 0.8f}, 2.5);
    canvas.disc(head, radius, {1, 0.97f, 0.8f});
    return;
  }
  const Color color = DuelEffects::tank(sim_.tables().tanks[shell.tank].id).shell.value_or(Color{});
  const std::array<Vec2, 2> trail{in_air(shell.at - shell.way * SHELL_TAIL), head};
  const std::array<Color, 2> fading{color.with_opacity(0), color.with_opacity(0.75f)};
  canvas.shaded_line(trail, fading, 0.8 * radius);
  canvas.disc(head, radius + 1.5, Color{0.25f, 0.1f, 0.02f, 0.8f});
  canvas.disc(head, radius, color);
}

void DuelFx::draw_glow(Canvas& canvas, const Shell& shell) const {
  quads().clear();
  Boom::add_glow(quads(), in_air(shell.at), 30, 0.9);
  canvas.triangles(quads(), Texture::white());
}

void DuelFx::draw_fireball(Canvas& canvas, const Shell& shell, double radius, Color hot,
                           Color cold) const {
  constexpr int TAIL = 7;
  const double flicker = 0.85 + 0.15 * std::sin(40 * clock_ + 3 * shell.at.x);
  for (int i = TAIL; i >= 1; --i) {
    const double k = double(i) / TAIL;
    const Vec2 sway =
        Vec2{std::sin(30 * clock_ + 1.7 * i), std::cos(25 * clock_ + 2.3 * i)} * 2 * k;
    canvas.disc(in_air(shell.at - shell.way * 0.45 * i) + sway,
                radius * (1.25 - 0.75 * k) * flicker,
                hot.mix(cold, float(k)).with_opacity(float(0.75 * (1 - 0.8 * k))));
  }
  const Vec2 head = in_air(shell.at);
  canvas.disc(head, 2.1 * radius * flicker, hot.mix(cold, 0.3f).with_opacity(0.35f));
  canvas.disc(head, 1.3 * radius, hot.mix(cold, 0.15f));
  canvas.disc(head, 0.75 * radius, hot.lighten(0.6f));
}

// ── Bursts ──────────────────────────────────────────────────────────────────────────────────────

void DuelFx::draw_boom(Canvas& canvas, const Burst& burst) const {
  const Boom::Kind kind = *burst.kind->boom;
  const bool in_sky = kind == Boom::Kind::FRAG;
  const double scale = caliber(burst) * burst.kind->scale;
  Boom::Look look{
      .foot = in_sky ? in_air(burst.at) + Vec2{0, Boom::AIR_HEIGHT * scale} : on_ground(burst.at),
      .scale = scale,
      .level = Flames::level_share(burst.fire_level),
      .seed = burst.at.x * 3.7 + burst.at.y,
      .extras = !in_sky && kind != Boom::Kind::NUKE};
  if (kind == Boom::Kind::NUKE) look.level = Flames::level_share(big_level());
  quads().clear();
  Boom::add(quads(), kind, burst.age, look);
  canvas.triangles(quads(), Texture::white());
}

void DuelFx::draw_shot(Canvas& canvas, const Burst& burst) const {
  const Vec2 way = IsoV2Math::project(burst.way).normalized();
  quads().clear();
  Boom::add_muzzle(quads(), burst.age / burst.kind->life, in_air(burst.at), way, caliber(burst));
  canvas.triangles(quads(), Texture::white());
}

void DuelFx::draw_spark(Canvas& canvas, const Burst& burst) const {
  quads().clear();
  Boom::add_spark(quads(), burst.age / burst.kind->life, in_air(burst.at), caliber(burst),
                  burst.at.x);
  canvas.triangles(quads(), Texture::white());
}

// A shell that ran out of range.
void DuelFx::draw_fade(Canvas& canvas, const Burst& burst) const {
  const double k = burst.age / burst.kind->life;
  draw_ring(canvas, IsoV2Math::project(burst.at, field_.map().level), 6 + 26 * k,
            {0.85f, 0.95f, 1, float(0.8 * (1 - k))});
}

void DuelFx::draw_acid(Canvas& canvas, const Burst& burst) const {
  const double k = burst.age / burst.kind->life;
  const double radius = weapon(burst).radius;
  const double size = std::clamp((radius > 0 ? radius : 1.6) / 1.6, 0.5, 2.5);
  const Vec2 at = in_air(burst.at);
  draw_ring(canvas, on_ground(burst.at), (20 + 50 * k) * size,
            {0.5f, 1, 0.2f, float(0.9 * (1 - k))});
  canvas.disc(at, (14 + 24 * k) * size, {0.55f, 1, 0.25f, float(0.7 * (1 - k))});
  for (int i = 0; i < 8; ++i) {
    canvas.disc(at + Vec2::from_angle(TAU * i / 8 + burst.at.x) * (10 + 40 * k) * size,
                4 * (1 - k) + 1, {0.6f, 1, 0.3f, float(1 - k)});
  }
}

void DuelFx::draw_pick(Canvas& canvas, const Burst& burst) const {
  DuelItems::draw_pick(canvas, burst.item, on_ground(burst.at), burst.age / burst.kind->life);
}

// The light of the big blast on the ground, its shock ring and the first white moment.
void DuelFx::draw_big_flash(Canvas& canvas, const Burst& burst) const {
  constexpr double RING = 0.6, CORE = 0.25;  // seconds
  const Color hot = big_fire().hot;
  const double age = burst.age, glow = clamp01(1 - age / burst.kind->life);
  const double cells = weapon(burst).radius;
  const double radius = cells * 32 * std::numbers::sqrt2;
  const auto ease = [](double x) { return 1 - (1 - x) * (1 - x); };
  const Vec2 at = IsoV2Math::project(burst.at, field_.map().level);
  const double lit = radius * (0.55 + 0.45 * ease(std::min(age / 0.5, 1.0))) * (0.5 + 0.5 * glow);
  canvas.ellipse(at, {lit, lit / 2}, hot.with_opacity(float(0.28 * glow)));
  const Color core = hot.lighten(0.65f);
  if (const double w = age / RING; w < 1) {
    draw_ring(canvas, at, radius * ease(w), core.with_opacity(float(1 - w)), 7 * (1 - w) + 1.5);
  }
  if (const double f = age / CORE; f < 1) {
    const Vec2 above = at - Vec2{0, 0.2 * radius};
    canvas.disc(above, radius * (0.25 + 0.4 * f), core.with_opacity(float(0.9 * (1 - f))));
    canvas.disc(above, radius * (0.12 + 0.15 * f), Color{}.with_opacity(float(1 - f)));
  }
}

// ── Things on the field ─────────────────────────────────────────────────────────────────────────

void DuelFx::draw_item(Canvas& canvas, const Item& item) const {
  const double height = field_.map().height_at(item.at);
  const Vec2 ground = IsoV2Math::project(item.at, height);
  const Vec2 at =
      IsoV2Math::project(item.at, height + 0.8 + 0.15 * std::sin(3 * clock_ + item.at.x));
  DuelItems::draw(canvas, item.kind, ground, at, clock_);
}

void DuelFx::draw_cloud(Canvas& canvas, const Cloud& cloud) const {
  constexpr double LIFT = 0.4, FADE = 1.5, BORN = 0.4;  // levels; its last and first seconds
  constexpr double FULL = 14, GONE = 29, LAST = 31;     // frames; a puff is eaten away between two
  const int puffs = cloud.gas ? 9 : 7;
  const double base = field_.map().height_at(cloud.at) + LIFT;
  const double left = clamp01(cloud.left / FADE), grown = clamp01(cloud.age / BORN);
  const float opacity = (cloud.gas ? 0.25f : 0.5f) * float(grown);
  const FxShown& ball = Flames::ball_shown("fire");
  quads().clear();
  for (int i = 0; i < puffs; ++i) {
    const double angle = TAU * i / puffs + 0.25 * clock_ + 0.6 * std::sin(1.9 * i);
    const double share = 0.618 * i - std::floor(0.618 * i);
    const Vec2 drift{std::sin(0.6 * clock_ + 2.1 * i), std::cos(0.5 * clock_ + 1.3 * i)};
    const Vec2 point =
        cloud.at + Vec2::from_angle(angle) * cloud.radius * (0.25 + 0.55 * share) + drift * 0.25;
    const double height = base + 0.25 * std::sin(0.8 * clock_ + 1.7 * i) + (i % 3 == 0 ? 0.3 : 0);
    const double side = (cloud.gas ? 100 : 90) * (0.8 + 0.2 * std::sin(1.2 * clock_ + i)) *
                        std::clamp(cloud.radius / 1.6, 0.8, 2.2) * (0.6 + 0.4 * grown);
    const double frame = lerp(GONE, FULL + i % 4, left),
                 eighths = std::floor(8 * (frame - std::floor(frame)));
    const float shade = i % 2 == 0 ? 0.0f : 0.15f;
    const size_t first = quads().vertices.size();
    Flames::add_frame(quads(), ball, Rect::around({}, {side, side}),
                      cloud.color.darken(shade).with_opacity(opacity), frame / LAST);
    const Vec2 middle = IsoV2Math::project(point, height);
    const double turn = 0.35 * std::sin(0.7 * clock_ + 2.3 * i);
    for (size_t k = first; k < quads().vertices.size(); ++k) {
      Vertex& vertex = quads().vertices[k];
      const Vec2 at = middle + Vec2{vertex.x, vertex.y}.rotated(turn);
      vertex.x = float(at.x);
      vertex.y = float(at.y);
      vertex.u = float(std::floor(frame) + 0.98 * vertex.u);
      vertex.v = float(eighths + 0.98 * vertex.v);
    }
  }
  canvas.triangles(quads(), Texture::white());
}

void DuelFx::draw_dust(Canvas& canvas, const Dust& dust) const {
  // Of stone, wood, brick and concrete.
  constexpr Color PALE[] = {Color::rgb(0xD2D4D5), Color::rgb(0xE0CBA8), Color::rgb(0xDDA58A),
                            Color::rgb(0xDCD8CC)};
  constexpr int CLOUDS = 9, PIECES = 10;
  constexpr double FILLED = 0.8;  // of its room
  const Color pale = PALE[dust.look];
  const Vec2 foot = on_ground(dust.at);
  const double size = FILLED * dust.size;
  const double age = dust.age / DUST_LIFE, grown = 1 - std::pow(1 - age, 2.5);
  const auto dice = [&dust](double number) {
    const double x = 43758.5453 * std::sin(12.9898 * (9 * dust.seed + number));
    return x - std::floor(x);
  };
  // A ring that rolls outward and thins; the far side first.
  const double opacity = 0.9 * std::min(age / 0.06, clamp01((1 - age) / 0.6));
  for (int i = 0; i < CLOUDS; ++i) {
    const double own = dice(i);
    const double turn = -PI / 2 + (i % 2 ? PI : -PI) * (i + own) / CLOUDS;
    const Vec2 out = Vec2::from_angle(turn) * Vec2{1, 0.45} * (grown * lerp(0.22, 0.34, own));
    BaseFx::draw(
        canvas, BaseFx::Picture::CLOUD, foot + (out - Vec2{0, 0.05 + 0.14 * grown * own}) * size,
        size * (0.12 + 0.30 * grown * lerp(0.7, 1.2, own)), pale.with_opacity(float(opacity)), i);
  }
  // Pieces are thrown up and fall back to the ground.
  const double time = 1.6 * age;
  for (int i = 0; i < PIECES; ++i) {
    const double own = dice(31 + i), turn = lerp(0.25, 2.9, dice(57 + i));
    const Vec2 flown = Vec2{std::cos(turn), -std::sin(turn)} * (time * lerp(0.32, 0.60, own)) +
                       Vec2{0, 0.62 * time * time};
    if (flown.y > 0.02) continue;
    const Vec2 at = foot + flown * size;
    const Vec2 side = Vec2::from_angle(6.3 * own + 14 * age) * (1 + 2 * own);
    const Vec2 edge = Vec2{-side.y, side.x} * 0.7;
    canvas.polygon(
        std::array{at - side - edge, at + side - edge, at + side + edge, at - side + edge},
        pale.darken(i % 2 ? 0.25f : 0.6f));
  }
}

}  // namespace kelbrin
