#include "world/route_layer.h"

#include <algorithm>
#include <array>
#include <ranges>

#include "core/projection.h"
#include "draw/canvas.h"
#include "engine/camera.h"
#include "fields/base_fx.h"
#include "fields/vehicle_art.h"
#include "game/catalogue/march_skins.h"
#include "game/catalogue/troops.h"
#include "game/rules/march_rules.h"
#include "game/rules/world_map.h"
#include "game/time_text.h"
#include "shell/client.h"
#include "world/ground_point.h"
#include "world/world_ground.h"
#include "world/world_look.h"

namespace kelbrin {

namespace {

// In view units, whatever the zoom.
constexpr double ICON_RADIUS = 26, BADGE_RISE = 70;
// What a parked badge stands on: its time or its own edge, and the plate of the site.
constexpr double TIME_FOOT = 55, EDGE_FOOT = 31, PLATE = 37;
constexpr double PARKED_LIFT = 1.2;  // levels
constexpr double DASH = 16, DASH_STEP = 27, CRAWL = 36, WAY_WIDTH = 9;
constexpr Color DARK{0.01f, 0.04f, 0.08f, 0.95f};

// Few rafts are near a point of a way: squares of the map know theirs.
constexpr double FADE_REACH = Pontoon::HALF_LENGTH + 1;  // cells from a raft
constexpr int SQUARE = 4, SQUARES = WorldMap::SIZE / SQUARE;
int square_at(double place) {
  return int(std::clamp(place, 0.0, WorldMap::SIZE - 1.0)) / SQUARE;
}

// A dash on its dark band, to be repeated.
const TextureRef& dash_picture() {
  static const TextureRef made = [] {
    constexpr int DENSITY = 4;
    constexpr double BAND = 7, LINE = 4;
    Pixels pixels(int(DASH_STEP) * DENSITY, int(WAY_WIDTH) * DENSITY);
    for (int y = 0; y < pixels.height(); ++y) {
      const double off = std::abs((y + 0.5) / DENSITY - WAY_WIDTH / 2);
      for (int x = 0; x < pixels.width(); ++x) {
        if (off < LINE / 2 && x < DASH * DENSITY) {
          pixels.set(x, y, {255, 255, 255, 255});
        } else {
          pixels.set(x, y, {0, 0, 0, uint8_t(off < BAND / 2 ? 90 : 0)});
        }
      }
    }
    return Texture::from_pixels(pixels, DENSITY);
  }();
  return made;
}

void draw_flag(Canvas& canvas, Vec2 at, double size, const Color& color) {
  if (size < 1) canvas.disc(at, 17 * size, DARK);
  const Vec2 top = at + Vec2{-6, -14} * size;
  canvas.segment(top, at + Vec2{-6, 14} * size, {0.92f, 0.94f, 0.97f}, 3 * size);
  const std::array cloth{top, at + Vec2{12, -7} * size, at + Vec2{-6, 0} * size};
  canvas.polygon(cloth, color);
  canvas.stroke(std::array{cloth[0], cloth[1], cloth[2], cloth[0]}, DARK, 1.5);
}

void draw_time(Canvas& canvas, double seconds) {
  const TextLayout text(clock_text(std::max(seconds, 0.0)), {.size = 18});
  const double width = text.size().x;
  canvas.rect({-width / 2 - 7, 31, width + 14, 24}, {0.02f, 0.07f, 0.12f, 0.82f});
  canvas.text(text, {-width / 2, 49 - text.ascent()}, {1, 1, 1});
}

// Shadow, disc and ring; of the player's own squads also main troop, time and work done.
void draw_badge(Canvas& canvas, const RouteColumn& column, const GameCore& core) {
  canvas.disc({0, 3}, ICON_RADIUS + 3, {0, 0, 0, 0.35f});
  canvas.disc({}, ICON_RADIUS, {0.03f, 0.09f, 0.15f, 0.95f});
  const View<March>& march = column.march;
  if (const std::string_view troop = MarchRules::main_troop(march); !troop.empty()) {
    constexpr double SIDE = 2 * 0.86 * ICON_RADIUS;
    canvas.picture(Texture::load(Troops::icon_path(troop)), Rect::around({}, {SIDE, SIDE}));
  }
  canvas.ring({}, ICON_RADIUS, column.color, 3);
  if (march.empty()) return;
  const double left = WorldRoutes::march_left(core, march);
  if (MarchRules::phase(march) == "work") {
    const double end = march.num("work_end"), start = march.num("work_start", core.now());
    const double done = clamp01(1 - left / std::max(end - start, 1.0));
    if (done > 0) {
      canvas.arc({}, ICON_RADIUS + 5, -PI / 2, -PI / 2 + TAU * done, 40, WorldRoutes::GATHER, 4);
    }
  }
  draw_time(canvas, left);
}

bool is_others(const RouteColumn& column) {
  return column.color == WorldRoutes::ALLY;
}

// The more squads of others are out, the quieter each of them shows: their ways would cover the map
// and what concerns the player.
double loudness(const std::vector<RouteColumn>& columns) {
  constexpr double MANY = 12;
  return std::min(1.0, MANY / std::max(1.0, double(std::ranges::count_if(columns, is_others))));
}

// From afar what drives near home stands beside the sign of the base instead of on it, on the side
// where it comes from or goes to.
Vec2 clear_of(Vec2 home, const RouteColumn& column, double zoom) {
  constexpr double ROOM = 78;                     // view units
  const Vec2 at = IsoV2Math::project(column.at);  // from afar the land is level
  if (at.distance(home) * zoom >= ROOM) return at;
  const Vec2 way = IsoV2Math::project(column.to) - IsoV2Math::project(column.from);
  const bool comes = IsoV2Math::project(column.to) == home;
  return home + (column.moving && column.from != column.to ? way.normalized() : Vec2{1, 0}) *
                    (comes ? -ROOM : ROOM) / zoom;
}

}  // namespace

// Counts in view units: the layer scales it back.
class RouteLayer::Badges : public Element {
 public:
  explicit Badges(const RouteLayer& routes) : routes_(routes) { name("Badges"); }

 protected:
  void on_draw(Canvas& canvas) override {
    const double zoom = std::max(routes_.camera_.zoom(), 0.01);
    const bool far = routes_.level_ == WorldLevel::FAR;
    const bool near = routes_.level_ == WorldLevel::NEAR;
    // Signs keep their size while the map shrinks under them.
    const double others_size = near ? 1 : lerp(0.5, 1, routes_.loudness_);
    const Rect seen = routes_.camera_.seen_rect().grown(100 / zoom);
    const GameCore& core = game().core;
    const Vec2 home = routes_.seen_at(WorldRoutes::home_point(core));
    place_all(home, zoom);
    for (size_t i = places_.size(); i-- > 0;) {
      const RouteColumn& column = routes_.columns_[i];
      const bool own = !column.march.empty(), raid = column.color == WorldRoutes::ENEMY;
      const Vec2 at = places_[i];
      // The sign of the player's own base stays free.
      if (far && !own && !raid && at.distance(home) * zoom < 45) continue;
      if (!seen.contains(at)) continue;
      double size = is_others(column) ? others_size : 1;
      if (far && column.parked && !own) size /= 2;  // as small as the signs of bases
      canvas.set_transform(Transform::move(at * zoom) * Transform::scale({size, size}));
      if (own || column.parked) {
        draw_badge(canvas, column, core);
        if (column.parked) {
          constexpr double ASIDE = 0.72 * ICON_RADIUS;
          draw_flag(canvas, own ? Vec2{ASIDE, -ASIDE} : Vec2{-2, 0}, own ? 0.8 : 1.25,
                    column.color);
        }
      } else if (far) {
        canvas.disc({}, 7, column.color);
      }
    }
    canvas.reset_transform();
  }

 private:
  // Where the badges stand, in field px.
  void place_all(Vec2 home, double zoom) {
    const bool far = routes_.level_ == WorldLevel::FAR, near = routes_.level_ == WorldLevel::NEAR;
    places_.clear();
    taken_.assign(1, routes_.home_sign_);
    for (const RouteColumn& column : routes_.columns_) {
      const bool own = !column.march.empty(), raid = column.color == WorldRoutes::ENEMY;
      Vec2 at = routes_.seen_at(column.at);
      if (column.parked && !far) {
        const double rise = (own ? TIME_FOOT : EDGE_FOOT) + (near ? PLATE : 0);
        at = routes_.seen_at(column.to, PARKED_LIFT) - Vec2{0, rise / zoom};
      } else if (own || (raid && far)) {
        at = far ? clear_of(home, column, zoom) : at - Vec2{0, BADGE_RISE / zoom};
      }
      places_.push_back(own ? beside_others(at * zoom) / zoom : at);
    }
  }
  // Beside the sign of the base and the badges before it, in view units. It steps aside the shorter
  // way, so that nothing jumps while squads drive.
  Vec2 beside_others(Vec2 at) {
    constexpr Rect BADGE{-44, -30, 88, 87};  // with its time
    for (size_t tries = 0; tries <= taken_.size(); ++tries) {
      for (const Rect& taken : taken_) {
        const Rect badge = BADGE.moved(at), shared = badge.clipped(taken);
        if (shared.empty()) continue;
        const Vec2 off = badge.centre() - taken.centre();
        if (shared.w < shared.h) {
          at.x += off.x < 0 ? -shared.w : shared.w;
        } else {
          at.y += off.y < 0 ? -shared.h : shared.h;
        }
      }
    }
    taken_.push_back(BADGE.moved(at));
    return at;
  }

  const RouteLayer& routes_;  // goes with the same field
  std::vector<Vec2> places_;  // of the badges, in field px
  std::vector<Rect> taken_;
};

// Counts in field px, from the place by which it is sorted.
class RouteLayer::Vehicle : public Element {
 public:
  explicit Vehicle(const RouteLayer& routes) : routes_(routes) {}
  void stand(size_t column, Vec2 point) {
    column_ = column;
    point_ = point;
    visible(true)->position(IsoV2Math::project(point))->redraw();
  }

 protected:
  void on_draw(Canvas& canvas) override {
    canvas.set_transform(Transform::move(-position()));
    routes_.draw_vehicle(canvas, routes_.columns_[column_], point_);
  }

 private:
  const RouteLayer& routes_;
  size_t column_ = 0;
  Vec2 point_;
};

RouteLayer::Line::Line(std::vector<Vec2> way) : points(std::move(way)) {
  for (size_t i = 0; i < points.size(); ++i) {
    const Vec2 before = points[i > 0 ? i - 1 : 0];
    const Vec2 along = points[std::min(i + 1, points.size() - 1)] - before;
    sides.push_back(Vec2{-along.y, along.x}.normalized());
    lengths.push_back(i > 0 ? lengths.back() + before.distance(points[i]) : 0);
    bounds = bounds.united(Rect::around(points[i], {2, 2}));
  }
}

RouteLayer::RouteLayer(const Camera& camera, Element& above)
    : camera_(camera), near_rafts_(size_t(SQUARES) * SQUARES) {
  badges_ = above.add(std::make_unique<Badges>(*this));
  for (const MarchSkin& skin : MarchSkins::SKINS) {
    vehicles_.emplace(skin.vehicle, IsoV2VehicleArt::named(skin.vehicle));
  }
  frame_steps(true);
}

void RouteLayer::drive_among(Element& things, WorldGround& ground) {
  things_ = &things;
  ground_ = &ground;
}

void RouteLayer::on_frame(double seconds) {
  clock_ += seconds;
  const bool drawn = !columns_.empty() || !shields_.empty();
  const auto before = std::exchange(columns_, WorldRoutes::columns(game().core, net().others));
  for (size_t i = 0; i < std::min(before.size(), columns_.size()); ++i) {
    if (before[i].to == columns_[i].to)
      tree()->field_moves(IsoV2Math::project(before[i].at), IsoV2Math::project(columns_[i].at));
  }
  lay_ways();
  shields_ = WorldRoutes::shields(game().core);
  loudness_ = loudness(columns_);
  if (!drawn && columns_.empty() && shields_.empty()) return;
  redraw();
  badges_->scale(1 / std::max(camera_.zoom(), 0.01))->redraw();
  if (things_) place_vehicles();
}

// A way stays where it is as long as its squad drives.
void RouteLayer::lay_ways() {
  const auto over_bridges = [](Vec2 point) {
    const auto [lift, afloat] = WorldLook::now().footing(point);
    return afloat ? 0 : lift;
  };
  ways_.resize(columns_.size());
  for (size_t i = 0; i < columns_.size(); ++i) {
    const Vec2 from = columns_[i].from, to = columns_[i].to;
    if (ways_[i].from == from && ways_[i].to == to) continue;
    ways_[i] = {from, to, Line(way_on_ground(from, to, over_bridges)),
                Line({IsoV2Math::project(from), IsoV2Math::project(to)})};
  }
}

void RouteLayer::place_vehicles() {
  constexpr double REACH = 200;  // field px that a vehicle, its dust and the hill below it take
  const Rect near = camera_.seen_rect().grown(REACH);
  size_t count = 0;
  std::vector<Pontoon> rafts;
  for (size_t i = 0; i < columns_.size() && level_ != WorldLevel::FAR; ++i) {
    if (columns_[i].parked) continue;
    for (const Vec2 point : WorldRoutes::convoy_points(columns_[i])) {
      if (!near.contains(IsoV2Math::project(point))) continue;
      if (count == among_things_.size()) among_things_.push_back(things_->add<Vehicle>(*this));
      among_things_[count++]->stand(i, point);
      if (!WorldLook::now().footing(point).afloat) continue;
      rafts.push_back({point, (columns_[i].to - columns_[i].from).normalized(), clock_});
    }
  }
  for (size_t i = count; i < among_things_.size(); ++i) among_things_[i]->visible(false);
  for (std::vector<Vec2>& near : near_rafts_) near.clear();
  for (const Vec2 at : rafts | std::views::transform(&Pontoon::at)) {
    for (int y = square_at(at.y - FADE_REACH); y <= square_at(at.y + FADE_REACH); ++y) {
      for (int x = square_at(at.x - FADE_REACH); x <= square_at(at.x + FADE_REACH); ++x)
        near_rafts_[size_t(y * SQUARES + x)].push_back(at);
    }
  }
  // The nearer one covers the farther one.
  std::ranges::sort(rafts, {}, [](const Pontoon& raft) { return raft.at.x + raft.at.y; });
  ground_->set_rafts(std::move(rafts));
}

// From afar everything lies on the level of the small picture.
Vec2 RouteLayer::seen_at(Vec2 point, double lift) const {
  return level_ == WorldLevel::FAR ? IsoV2Math::project(point, lift) : on_ground(point, lift);
}

void RouteLayer::on_draw(Canvas& canvas) {
  for (const Vec2 centre : shields_) draw_dome(canvas, centre);
  // The player's own squads, the first ones, lie on top. No way runs over a squad.
  const auto columns = std::views::reverse(columns_);
  for (size_t i = columns_.size(); i-- > 0;) {
    if (columns_[i].moving && !columns_[i].parked) draw_way(canvas, i);
  }
  if (level_ == WorldLevel::FAR || things_) return;
  for (const RouteColumn& column : columns) {
    if (column.parked) continue;
    std::vector<Vec2> points = WorldRoutes::convoy_points(column);
    std::ranges::sort(points, {}, [](Vec2 point) { return point.x + point.y; });
    for (const Vec2 point : points) draw_vehicle(canvas, column, point);
  }
}

void RouteLayer::draw_dome(Canvas& canvas, Vec2 centre) const {
  constexpr double RADIUS = 3.4;  // cells
  constexpr int POINTS = 48;
  constexpr Vec2 HALF{45.25 * RADIUS, 36 * RADIUS};
  constexpr double RISE = 16 * RADIUS;
  const Vec2 ground = seen_at(centre);
  if (!camera_.seen_rect().overlaps(Rect::around(ground, HALF * 2.5))) return;
  std::array<Vec2, POINTS + 1> dome, ring;
  for (int i = 0; i <= POINTS; ++i) {
    const Vec2 way = Vec2::from_angle(TAU * i / POINTS);
    dome[size_t(i)] = ground + way * HALF - Vec2{0, RISE};
    ring[size_t(i)] = seen_at(centre + way * RADIUS);
  }
  const double pulse = 0.5 + 0.5 * std::sin(2.2 * clock_), line = 3 / camera_.zoom();
  constexpr Color SHIELD = WorldRoutes::SHIELD;
  canvas.polygon(std::span(dome).first(POINTS), SHIELD.with_opacity(float(0.13 + 0.05 * pulse)));
  canvas.stroke(dome, SHIELD.with_opacity(0.55f), line);
  canvas.stroke(ring, SHIELD.with_opacity(0.8f), line);
}

// Dashes that crawl to where the column is heading.
void RouteLayer::draw_way(Canvas& canvas, size_t number) const {
  constexpr double SHORTEST = 0.5;  // cells
  const RouteColumn& column = columns_[number];
  if (column.from.distance(column.to) < SHORTEST) return;
  const double zoom = camera_.zoom();
  const Rect seen = camera_.seen_rect().grown(10 / zoom);
  const Way& way = ways_[number];
  const Line& line = level_ == WorldLevel::FAR ? way.from_afar : way.on_ground;
  if (!seen.overlaps(line.bounds)) return;
  const double quietest = level_ == WorldLevel::NEAR ? 0.5 : 0.2;
  const Color color =
      column.color.with_opacity(is_others(column) ? float(lerp(quietest, 1, loudness_)) : 1);
  // It fades out before rafts, which lie below it.
  const auto color_at = [&](size_t i) {
    const Vec2 point = column.from.lerp(column.to, double(i) / double(line.points.size() - 1));
    double shown = 1;
    for (const Vec2 raft : near_rafts_[size_t(square_at(point.y) * SQUARES + square_at(point.x))])
      shown = std::min(shown, clamp01(point.distance(raft) - Pontoon::HALF_LENGTH));
    return color.with_opacity(color.a * float(shown));
  };
  const double turns = -clock_ * CRAWL / DASH_STEP, first = turns - std::floor(turns);
  static Triangles band;
  band.clear();
  const auto add = [&](size_t i) {
    const Vec2 point = line.points[i], side = line.sides[i] * (WAY_WIDTH / 2 / zoom);
    const Vec2 left = point - side, right = point + side;
    const auto dashes = float(first + line.lengths[i] * zoom / DASH_STEP);
    const Color shown = color_at(i);
    band.vertices.push_back({float(left.x), float(left.y), dashes, 0, shown});
    band.vertices.push_back({float(right.x), float(right.y), dashes, 1, shown});
  };
  size_t last = line.points.size();  // that was added
  for (size_t i = 1; i < line.points.size(); ++i) {
    if (!seen.overlaps(Rect::between(line.points[i - 1], line.points[i]).grown(1))) continue;
    if (last != i - 1) add(i - 1);
    add(last = i);
    const auto end = uint32_t(band.vertices.size());
    band.indices.insert(band.indices.end(), {end - 3, end - 4, end - 2, end - 2, end - 1, end - 3});
  }
  canvas.set_sampling({.edge = Sampling::Edge::REPEAT});
  canvas.triangles(band, dash_picture());
  canvas.set_sampling({});
}

void RouteLayer::draw_vehicle(Canvas& canvas, const RouteColumn& column, Vec2 point) const {
  constexpr double REACH = 120;  // field px around a vehicle that it and its dust may cover
  const MarchSkin& skin = MarchSkins::of(column.skin);
  const auto& art = vehicles_.at(skin.vehicle);
  if (!art || !art->is_ready()) return;
  const auto [lift, afloat] = WorldLook::now().footing(point);
  const Vec2 ground = on_ground(point, lift);
  if (!camera_.seen_rect().grown(REACH).contains(ground)) return;
  const Vec2 way = column.to - column.from;
  if (!afloat && column.moving && skin.dust) {
    // Each puff falls behind, grows and fades.
    constexpr int PUFFS = 9;
    const Vec2 back = IsoV2Math::project(-way.normalized());
    for (int i = 0; i < PUFFS; ++i) {
      const double age = std::fmod(clock_ * 0.8 + double(i) / PUFFS, 1.0);
      const Vec2 drift{7 * std::sin(i * 2.4), 4 * std::cos(i * 1.7) - 10 * age};
      const double opacity = 0.85 * std::min(age * 6, 1.0) * (1 - age);
      BaseFx::draw(canvas, BaseFx::Picture::CLOUD, ground + back * (0.9 + 1.8 * age) + drift,
                   26 + 34 * age, Color{0.85f, 0.78f, 0.62f, float(opacity)});
    }
  }
  art->draw_whole(canvas, art->yaw_step(way.angle()), ground, 1, skin.tint);
}

}  // namespace kelbrin
