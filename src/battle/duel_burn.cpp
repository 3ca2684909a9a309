#include "battle/duel_burn.h"

#include <algorithm>
#include <cmath>

#include "battle/flames.h"
#include "content/elements.h"
#include "content/fx.h"
#include "core/hashes.h"
#include "core/projection.h"
#include "fields/base_fx.h"

namespace kelbrin {

namespace {

constexpr float UNBURNT = -1000;
constexpr double SWEEP_EVERY = 1, PAINT_EVERY = 0.1, SMOKE_EVERY = 0.3;  // seconds
constexpr double FLAME_SIDE = 140, SMOKE_SIDE = 80, SMOKE_LIFE = 3.2;    // px, seconds
constexpr size_t LEAST_SMOKE = 3, MOST_SMOKE = 8, CELLS_FOR_SMOKE = 3;
constexpr int COVER = 2;  // cells around a flame that need none of their own

// Large fires show a flame on every fifth cell.
bool on_lattice(Cell cell) {
  return (cell.x + 2 * cell.y) % 5 == 0;
}

bool has_flames(std::string_view element) {
  const ElementKind* kind = Elements::find(element);
  const FxKind* fx = kind ? Fx::find(kind->fx) : nullptr;
  return fx && fx->flame;
}

}  // namespace

// Every cell that was burnt, with its neighbours: the shader lets the black end raggedly.
class DuelBurn::Earth : public Element {
 public:
  explicit Earth(const DuelMap& map) : map_(map) {
    MaterialRef material = Material::load("duel/duel_burn_char");
    if (!material) return;
    material->set("noise", Flames::noise());
    material->set("fire_map", Flames::fire_map("fire"));
    material->set("char_life", float(CHAR_LIFE));
    own_material(std::move(material));
  }
  void set_ends(const TextureRef& ends) {
    if (own_material()) own_material()->set("burn_ends", ends);
  }
  void set_now(double now) {
    if (own_material()) own_material()->set("burn_now", float(now));
  }
  void show(const std::vector<int>& cells) {
    std::vector<bool> shown(size_t(map_.size) * map_.size);
    ground_.clear();
    for (const int cell : cells) {
      const CellRect around = CellRect{cell % map_.size - 1, cell / map_.size - 1, 3, 3}.clipped(
          {0, 0, map_.size, map_.size});
      for (int y = around.y; y < around.bottom(); ++y) {
        for (int x = around.x; x < around.right(); ++x) {
          const size_t i = size_t(y) * map_.size + x;
          if (!shown[i]) add_cell({x, y});
          shown[i] = true;
        }
      }
    }
    redraw();
  }

 protected:
  void on_draw(Canvas& canvas) override { canvas.triangles(ground_, Texture::white()); }

 private:
  void add_cell(Cell cell) {
    const double height = map_.height_at(cell.centre());
    const auto first = uint32_t(ground_.vertices.size());
    for (const Vec2 corner : {Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}, Vec2{0, 1}}) {
      const Vec2 point = Vec2{double(cell.x), double(cell.y)} + corner;
      const Vec2 at = IsoV2Math::project(point, height);
      ground_.vertices.push_back(
          {float(at.x), float(at.y), float(point.x), float(point.y), Color{}});
    }
    for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) ground_.indices.push_back(first + corner);
  }
  const DuelMap& map_;
  Triangles ground_;
};

DuelBurn::DuelBurn(World3dField& field, const DuelSim& sim, bool mirrored)
    : sim_(sim),
      ground_(field.map()),
      map_(ground_.size, ground_.size),
      earth_(field.marks().add<Earth>(ground_)),
      ends_(map_.mask.size(), {UNBURNT, 1}),
      active_(map_.mask.size()) {
  map_.mask = sim.burn.mask;
  if (mirrored) std::ranges::reverse(map_.mask);  // half a turn
  ends_texture_ = Texture::from_data(TexelFormat::RG32F, map_.width, map_.height, ends_.data());
  earth_->set_ends(ends_texture_);
  if (const MaterialRef fire = Flames::standing("fire")) {
    flame_material_ = fire->copy();
    flame_material_->set("burn_ends", ends_texture_);
    flame_material_->set("burn_fade", float(FADE));
  }
}

void DuelBurn::paint(Vec2 from, Vec2 to, double radius, int element, int level, int side) {
  if (element < 0 || size_t(element) >= sim_.tables().elements.size()) return;
  const DuelElement& kind = sim_.tables().elements[element];
  const double until = now_ + kind.at(level).time;
  const bool shown = has_flames(kind.id);
  for (const int cell : map_.paint(from, to, radius, element, level, side, until)) {
    ends_[cell] = {shown ? float(until) : UNBURNT, float(level)};
    if (!shown) continue;
    if (!active_[cell]) cells_.push_back(cell);
    active_[cell] = true;
    changed_ = true;
  }
}

void DuelBurn::mushroom(Vec2 at, int level, double size, double life) {
  if (!puff_material_) {
    puff_material_ = Material::load("duel/duel_burn_puff");
    if (!puff_material_) return;
    puff_material_->set("noise", Flames::noise());
    puff_material_->set("fire_map", Flames::fire_map("fire"));
  }
  puffs_.push_back({at, now_, life, size, random_.unit(), Flames::level_share(level)});
}

void DuelBurn::extinguish() {
  const auto limit = float(now_ + FADE);
  for (const int cell : cells_) {
    map_.ends[cell] = std::min(map_.ends[cell], limit);
    ends_[cell][0] = std::min(ends_[cell][0], limit);
  }
  changed_ = true;
}

void DuelBurn::step(double seconds) {
  now_ += seconds;
  earth_->set_now(now_);
  if (flame_material_) flame_material_->set("burn_now", float(now_));
  std::erase_if(smokes_, [this](const Smoke& smoke) { return now_ >= smoke.born + smoke.life; });
  std::erase_if(puffs_, [this](const Puff& puff) { return now_ >= puff.born + puff.life; });
  next_sweep_ -= seconds;
  next_paint_ -= seconds;
  next_smoke_ -= seconds;
  if (next_sweep_ <= 0 && !cells_.empty()) sweep();
  if (changed_ && next_paint_ <= 0) {
    changed_ = false;
    next_paint_ = PAINT_EVERY;
    ends_texture_->repaint(ends_.data(), 0, 0, map_.width, map_.height);
    earth_->show(cells_);
    place_flames();
  }
  if (next_smoke_ <= 0) add_smoke();
}

// What has been black for long enough is grass again; what burns no more needs no flame.
void DuelBurn::sweep() {
  next_sweep_ = SWEEP_EVERY;
  std::erase_if(cells_, [this](int cell) {
    if (end_of(cell) + CHAR_LIFE > now_) return false;
    active_[cell] = false;
    ends_[cell][0] = UNBURNT;
    return true;
  });
  changed_ = true;
}

void DuelBurn::place_flames() {
  flames_.clear();
  const auto burns = [this](Cell cell) {
    return CellRect{0, 0, map_.width, map_.height}.contains(cell) && active_[index(cell)] &&
           ends_[index(cell)][0] > now_;
  };
  const auto is_covered = [&](Cell cell) {
    for (int y = -COVER; y <= COVER; ++y) {
      for (int x = -COVER; x <= COVER; ++x) {
        const Cell other = cell + Cell{x, y};
        if (on_lattice(other) && burns(other)) return true;
      }
    }
    return false;
  };
  for (const int number : cells_) {
    const Cell cell{number % map_.width, number / map_.width};
    if (!burns(cell) || (!on_lattice(cell) && is_covered(cell))) continue;
    const uint32_t dice = number_hash(cell.x, cell.y);
    const double a = (dice & 255) / 255.0, b = (dice >> 8 & 255) / 255.0;
    const int element = map_.slots[number] - 1;
    const double size = sim_.tables().elements[element].at(map_.levels[number]).size;
    flames_.push_back(
        {.cell = cell,
         .point = Vec2{double(cell.x), double(cell.y)} + Vec2{0.25 + 0.5 * a, 0.25 + 0.5 * b},
         .side = FLAME_SIDE * (0.8 + 0.2 * size) * (0.85 + 0.3 * b),
         .phase = 0.7 * a + 0.3 * b,
         .opacity = 0.9 + 0.1 * a,
         .mirrored = (dice >> 16 & 1) != 0});
  }
}

// Share of its usual size.
double DuelBurn::height_of(const Flame& flame) const {
  constexpr double LOWEST = 0.42, BEHIND = -0.6, NEAR = 0.7, FAR = 2.3;  // cells
  double share = 1;
  for (const Vec2 tank : tanks) {
    const Vec2 gap = flame.point - tank;
    if (gap.x + gap.y < BEHIND) continue;
    share = std::min(share, lerp(LOWEST, 1, clamp01((gap.length() - NEAR) / (FAR - NEAR))));
  }
  return share;
}

// Share of its strength that smoke keeps, so that tanks behind it can be seen.
double DuelBurn::clear_of_tanks(Vec2 at, Vec2 middle, double size) const {
  constexpr double LEAST = 0.2, BEHIND = -0.6;  // cells
  double share = 1;
  for (const Vec2 tank : tanks) {
    const Vec2 before = at - tank;
    if (before.x + before.y < BEHIND) continue;
    const double gap = IsoV2Math::project(tank, ground_.height_at(tank)).distance(middle);
    share = std::min(share, lerp(LEAST, 1, clamp01(2 * gap / size - 1)));
  }
  return share;
}

void DuelBurn::add_smoke() {
  if (flames_.empty() ||
      smokes_.size() >= std::clamp(cells_.size() / CELLS_FOR_SMOKE, LEAST_SMOKE, MOST_SMOKE)) {
    return;
  }
  const Flame& flame = flames_[size_t(random_.below(int64_t(flames_.size())))];
  if (ends_[index(flame.cell)][0] <= now_) return;
  next_smoke_ = SMOKE_EVERY;
  smokes_.push_back({.at = flame.point,
                     .born = now_,
                     .life = SMOKE_LIFE * random_.between(0.8, 1.2),
                     .size = SMOKE_SIDE * random_.between(0.75, 1.2),
                     .mirrored = random_.unit() > 0.5});
}

// A few clouds that rise, spread and grow pale.
void DuelBurn::draw_smoke(Canvas& canvas, const Smoke& smoke) const {
  constexpr int CLOUDS = 3;
  constexpr Color YOUNG = Color::rgb(0x4B515A), OLD = Color::rgb(0xA8AEB5);
  constexpr double FOOT = 30, RISE = 95, DRIFT = 40, BORN = 0.12, FADE = 0.45;  // px, shares
  const double age = clamp01((now_ - smoke.born) / smoke.life), way = std::sqrt(age);
  const double opacity = std::min(age / BORN, clamp01((1 - age) / FADE));
  const Vec2 foot = IsoV2Math::project(smoke.at, ground_.height_at(smoke.at));
  const Vec2 middle = foot + Vec2{DRIFT * age, -FOOT - RISE * way};
  const double size = smoke.size * lerp(0.45, 1.15, way);
  const Color color =
      YOUNG.mix(OLD, float(way))
          .with_opacity(float(0.9 * opacity * clear_of_tanks(smoke.at, middle, size)));
  for (int i = 0; i < CLOUDS; ++i) {
    const Vec2 out = Vec2::from_angle(TAU * i / CLOUDS + smoke.born) * (0.32 * way * smoke.size);
    BaseFx::draw(canvas, BaseFx::Picture::CLOUD, middle + out, size * (1 - 0.12 * i), color,
                 i + (smoke.mirrored ? 1 : 0));
  }
}

void DuelBurn::draw_puff(Canvas& canvas, const Puff& puff) const {
  constexpr double FOOT = 0.95;  // of its height
  const double age = clamp01((now_ - puff.born) / puff.life);
  const Vec2 foot = IsoV2Math::project(puff.at, ground_.level);
  static Triangles quad;
  quad.clear();
  Flames::add_quad(
      quad, {foot.x - puff.size / 2, foot.y - FOOT * puff.size, puff.size, puff.size},
      {float(age), float(puff.seed), 0.5f + 0.4f * puff.level, float(std::min(12 * age, 1.0))});
  canvas.triangles(quad, Texture::white());
}

void DuelBurn::gather(DuelDepth& depth) const {
  for (const Puff& puff : puffs_) {
    depth.add(
        puff.at, [this, puff](Canvas& canvas) { draw_puff(canvas, puff); }, DuelDepth::PUFF,
        puff_material_);
  }
  for (const Smoke& smoke : smokes_) {
    depth.add(smoke.at, [this, smoke](Canvas& canvas) { draw_smoke(canvas, smoke); });
  }
  for (const Flame& flame : flames_) {
    depth.add(
        flame.point,
        [this, flame](Canvas& canvas) {
          const Vec2 foot = IsoV2Math::project(flame.point, ground_.height_at(flame.point));
          static Triangles quad;
          quad.clear();
          Flames::add_frame(quad, Flames::standing_shown("fire", Flames::GROUND),
                            Flames::standing_on(foot, flame.side * height_of(flame)),
                            Flames::tongue(flame.phase, 0, Flames::GROUND, flame.opacity), 0,
                            flame.mirrored);
          // The whole part of the picture's coordinates names the cell.
          for (Vertex& vertex : quad.vertices) {
            vertex.u = float(flame.cell.x + 0.98 * vertex.u);
            vertex.v = float(flame.cell.y + 0.98 * vertex.v);
          }
          canvas.triangles(quad, Texture::white());
        },
        DuelDepth::GROUND_FIRE, flame_material_);
  }
}

}  // namespace kelbrin
