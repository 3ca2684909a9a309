#include "world/world_icons.h"

#include <array>

#include "core/projection.h"
#include "draw/canvas.h"
#include "engine/camera.h"
#include "game/catalogue/bots.h"
#include "game/catalogue/resources.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/world_map.h"
#include "shell/client.h"
#include "world/world_columns.h"

namespace kelbrin {

namespace {

constexpr Color HOME{0.45f, 0.8f, 1}, ALLY{0.6f, 1, 0.6f}, CAMP{0.95f, 0.32f, 0.26f},
    SHIELDED{0.5f, 0.75f, 1};
constexpr Color BETWEEN_SITES{0.78f, 0.84f, 0.9f};  // where late players camp
constexpr Color OUTLINE{0.02f, 0.05f, 0.08f, 0.9f};
constexpr float FADED = 0.35f, FULL = 0.95f;  // what is beaten or empty, and all others
constexpr double LEVELS_FROM = 0.08;          // zoom from which bases show their level

Color resource_color(std::string_view resource) {
  if (resource == Res::GOLD) return {0.98f, 0.8f, 0.3f};
  if (resource == Res::STEEL) return {0.78f, 0.82f, 0.88f};
  return resource == Res::OIL ? Color{0.2f, 0.18f, 0.16f} : Color{};
}

void diamond(Canvas& canvas, double half, const Color& fill, double line) {
  const std::array<Vec2, 4> corners{{{0, -half}, {half, 0}, {0, half}, {-half, 0}}};
  canvas.polygon(corners, fill);
  const Vec2 middle = corners[0].lerp(corners[1], 0.5);
  canvas.stroke(std::array{middle, corners[1], corners[2], corners[3], corners[0], middle}, OUTLINE,
                line);
}

Color color_of(const WorldSite& base) {
  return WorldIcons::alliance_color(Bots::general(base.general, 0).alliance);
}

void draw_level(Canvas& canvas, int64_t level, double zoom) {
  if (zoom < LEVELS_FROM) return;
  canvas.text_line(std::to_string(level), {0, -12}, {.size = 15}, {1, 1, 1, FULL},
                   TextAlign::CENTRE);
}

void draw_site(Canvas& canvas, const WorldSite& site, const GameCore& core, double zoom) {
  switch (site.kind) {
    case WorldSite::Kind::BASE: {
      const bool shielded = MarchRules::shield_left(core, site.id) > 0;
      diamond(canvas, 9, color_of(site).mix(SHIELDED, shielded ? 0.6f : 0), 2);
      draw_level(canvas, site.level, zoom);
      break;
    }
    case WorldSite::Kind::CAMP:
      canvas.disc({}, 4, CAMP.with_opacity(MarchRules::camp_ready(core, site.id) ? FULL : FADED));
      break;
    case WorldSite::Kind::FIELD: {
      const float opacity = MarchRules::field_left(core, site.id) > 0 ? FULL : FADED;
      canvas.rect({-3.5, -3.5, 7, 7}, resource_color(site.res).with_opacity(opacity));
      break;
    }
  }
}

// Its letters stand on that line.
void draw_name(Canvas& canvas, const std::string& name, const Color& color, float size,
               double line) {
  const TextLayout text(name, {.size = size});
  const double width = text.size().x;
  canvas.rect({-width / 2 - 6, line - size, width + 12, size + 7}, {0.02f, 0.05f, 0.08f, 0.85f});
  canvas.text(text, {-width / 2, line - text.ascent()}, color);
}

}  // namespace

Color WorldIcons::alliance_color(int64_t alliance) {
  const double hue = 0.02 + 0.113 * double(alliance);
  return Color::hsv(float(hue - std::floor(hue)), 0.62f, 0.96f);
}

void WorldIcons::refresh() {
  scale(1 / std::max(camera_.zoom(), 0.01))->redraw();
}

void WorldIcons::on_draw(Canvas& canvas) {
  constexpr double REACH = 80;  // view units around a point that its sign may cover
  const GameCore& core = game().core;
  const double zoom = std::max(camera_.zoom(), 0.01);
  const Rect seen = camera_.seen_rect().grown(REACH / zoom);
  const auto stand_at = [&](Vec2 point) {
    const Vec2 place = IsoV2Math::project(point);
    canvas.set_transform(Transform::move(place * zoom));
    return seen.contains(place);
  };
  for (const WorldSite& site : WorldMap::sites()) {
    if (!WorldMap::hidden(core, site) && stand_at(site.cell.centre())) {
      draw_site(canvas, site, core, zoom);
    }
  }
  // Friends find each other by name, as long as there is room for names.
  constexpr size_t MOST_NAMES = 12;
  const ViewMap<GuildMember> allies = AllianceRules::guild(core).map<GuildMember>("people");
  for (const bool named : {false, true}) {
    for (const auto& [id, player] : net().others.players) {
      const bool friendly = allies.size() <= MOST_NAMES && allies.has(id);
      if (friendly != named || !stand_at(WorldRoutes::player_point(player))) continue;
      const WorldSite* site = WorldMap::site(player.view("site"));
      diamond(canvas, 9, site ? color_of(*site) : BETWEEN_SITES, 2);
      if (named) {
        draw_name(canvas, player.text("name", tr("Player"_t)), ALLY, 15, -16);
      } else {
        draw_level(canvas, std::max<int64_t>(player.whole("hq"), 1), zoom);
      }
    }
  }
  if (stand_at(WorldRoutes::home_point(core))) {
    diamond(canvas, 16, HOME, 3);
    draw_name(canvas, core.section<Profile>("profile").text("name", tr("General"_t)), HOME, 19,
              -24);
  }
  canvas.reset_transform();
}

}  // namespace kelbrin
