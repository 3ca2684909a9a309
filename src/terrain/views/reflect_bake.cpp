#include "terrain/views/reflect_bake.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/clock.h"
#include "core/command_line.h"
#include "core/files.h"
#include "core/format.h"
#include "core/log.h"
#include "core/projection.h"
#include "draw/canvas.h"
#include "draw/material.h"
#include "draw/render_target.h"
#include "engine/app.h"
#include "engine/waits.h"
#include "terrain/views/bridge_view.h"
#include "terrain/views/map_host.h"

namespace kelbrin::IsoV2ReflectBake {

namespace {

constexpr std::string_view SHADER = "iso_v2/reflection_bake";
constexpr int PASSES = 4;

Times times;

IsoV2BakeCache::Entry entry(const Frame& frame) {
  return {"reflect", 1, List{frame.origin.x, frame.origin.y, frame.width, frame.height, SCALE}};
}

IsoV2Shore::PlacedPicture placed(const Frame& frame, const Pixels& picture) {
  return {Texture::from_pixels(picture), frame.origin, frame.place().size()};
}

// ── Pictures of the field ────────────────────────────────────────────────────────────────────────

// Water mirrors neither itself nor what comes and goes.
bool is_mirrored(const Element& element) {
  constexpr std::string_view LEFT_OUT[] = {"Units",
                                           "Overlays",
                                           "Blocked",
                                           "WaterCells",
                                           "CubeFrames",
                                           "Grid",
                                           "Buildings",
                                           IsoV2Shore::NODES[0],
                                           IsoV2Shore::NODES[1],
                                           IsoV2Shore::NODES[2],
                                           "ShoreTop"};
  if (std::ranges::any_of(LEFT_OUT, [&](std::string_view name) { return element.is_named(name); }))
    return false;
  if (element.name().starts_with("Bridge")) return false;
  // Whatever else is sorted among the things of the field has come there by itself.
  return !element.parent()->depth_sorted() || element.has_mark("iso_object");
}

// One frame for each tile, so that the game runs on.
Task<Pixels> shot(Element& world, Frame frame, bool flat) {
  const Element* ground = world.child("Ground");
  const auto shown = [&world, ground, flat](const Element& element) {
    if (&element == &world) return true;
    if (flat && element.parent() == &world && &element != ground) return false;
    return is_mirrored(element);
  };
  Pixels picture(frame.width, frame.height);
  for (int y = 0; y < frame.height; y += TILE) {
    for (int x = 0; x < frame.width; x += TILE) {
      co_await next_frame();
      const Vec2 corner = frame.origin + Vec2{double(x), double(y)} / SCALE;
      const Vec2 size{double(std::min(TILE, frame.width - x)),
                      double(std::min(TILE, frame.height - y))};
      App& app = *App::current();
      picture.copy(
          app.painter().picture(world, {corner.x, corner.y, size.x / SCALE, size.y / SCALE}, SCALE,
                                shown, app.screen().renderer()),
          x, y);
    }
  }
  co_return picture;
}

// ── The mirror ───────────────────────────────────────────────────────────────────────────────────

TextureRef water_cells(const GridLayer& water) {
  const Cell size{std::max(water.longest_row(), 1), std::max(int(water.mask.size()), 1)};
  std::vector<uint8_t> cells;
  for (int y = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x) cells.push_back(water.at({x, y}) == 'W' ? 255 : 0);
  }
  return Texture::from_data(TexelFormat::R8, size.x, size.y, cells.data());
}

Pixels mirror(const IsoV2Terrain& terrain, const Frame& frame, const Pixels& dry,
              const Pixels& flat) {
  const MaterialRef material = Material::load(SHADER);
  const GridLayer* water = terrain.map.grid("water");
  if (!material || !water) return {};
  const TextureRef cells = water_cells(*water);
  material->set("dry", Texture::from_pixels(dry));
  material->set("ground_only", Texture::from_pixels(flat));
  material->set("cells", cells);
  material->set("size", Vec2{double(frame.width), double(frame.height)});
  material->set("origin", frame.origin);
  material->set("scale", float(SCALE));
  material->set("cell_origin", Vec2{double(water->origin.x), double(water->origin.y)});
  material->set("cell_count", Vec2{double(cells->pixel_width()), double(cells->pixel_height())});
  Canvas canvas;
  canvas.picture(Texture::white(), Rect{0, 0, double(frame.width), double(frame.height)});
  Renderer& renderer = App::current()->screen().renderer();
  std::unique_ptr<RenderTarget> last;
  for (int pass = 0; pass < PASSES; ++pass) {
    auto target = std::make_unique<RenderTarget>(frame.width, frame.height);
    material->set("pass_id", float(pass));
    material->set("prev", last ? last->texture() : nullptr);
    renderer.begin(target.get(), frame.width, frame.height);
    renderer.draw(canvas, {}, {.material = material.get()});
    renderer.end();
    last = std::move(target);
  }
  return last->read();
}

// For those who want to see why the lake mirrors what it does.
void dump(const Pixels& dry, const Pixels& flat, const Pixels& reflection) {
  std::string map = IsoV2MapData::file_path();
  map = map.substr(map.find_last_of('/') + 1);
  for (const std::string& path : command_line().values("reflect-dump")) {
    const Folder folder = Folder(path).inner(map.substr(0, map.rfind('.')));
    for (const auto& [name, picture] :
         {std::pair{"dry.png", &dry}, {"flat.png", &flat}, {"reflect.png", &reflection}}) {
      const std::vector<uint8_t> png = picture->png();
      const Failure failure =
          folder.write(name, {reinterpret_cast<const char*>(png.data()), png.size()});
      if (failure) log_warning("terrain", failure.about(path).reason());
    }
  }
}

// The field may go while it is being baked, or show another scenery.
struct Baking {
  const SceneryRef scenery;
  explicit Baking(SceneryRef of) : scenery(std::move(of)) { scenery->lake().baking = true; }
  Baking(const Baking&) = delete;
  ~Baking() { scenery->lake().baking = false; }
};

Task<> bake(Element& world, SceneryRef scenery) {
  const Baking until_end(scenery);
  const IsoV2Terrain& terrain = *scenery->terrain;
  const std::optional<Frame> frame = IsoV2ReflectBake::frame(terrain);
  const auto stale = [&] { return dynamic_cast<MapHost&>(world).scenery() != scenery; };
  co_await frames(3);
  if (!frame || stale()) co_return;
  const double begin = clock().steady();
  const Pixels dry = co_await shot(world, *frame, false), flat = co_await shot(world, *frame, true);
  if (stale()) co_return;
  const double taken = clock().steady();
  const Pixels reflection = mirror(terrain, *frame, dry, flat);
  times = {(taken - begin) * 1000, (clock().steady() - taken) * 1000};
  log_info("terrain", fill("reflect_bake: отражение %dx%d за %d мс (снимки %d, зеркало %d)",
                           {frame->width, frame->height, int(times.total()), int(times.shots),
                            int(times.mirror)}));
  dump(dry, flat, reflection);
  if (reflection.empty()) co_return;
  scenery->bakes.store_image(entry(*frame), reflection);
  scenery->lake().mirror(placed(*frame, reflection));
}

}  // namespace

std::optional<Frame> frame(const IsoV2Terrain& terrain) {
  const GridLayer* water = terrain.map.grid("water");
  if (!water) return std::nullopt;
  Rect wet;
  for (int y = 0; y < int(water->mask.size()); ++y) {
    for (int x = 0; x < water->longest_row(); ++x) {
      if (water->at({x, y}) != 'W') continue;
      const Vec2 top = IsoV2Math::project(
          Vec2{double(water->corner({x, y}).x), double(water->corner({x, y}).y)});
      const Vec2 square = IsoV2Math::HALF_CELL * 4;
      wet = wet.united({top.x - square.x / 2, top.y, square.x, square.y});
    }
  }
  // A map may have water far beyond the world.
  constexpr Cell WORLD = IsoV2Terrain::SIZE;
  wet = wet.clipped({IsoV2Math::project({0, double(WORLD.y)}).x, 0,
                     (WORLD.x + WORLD.y) * IsoV2Math::HALF_CELL.x,
                     (WORLD.x + WORLD.y) * IsoV2Math::HALF_CELL.y});
  if (wet.empty()) return std::nullopt;
  const Vec2 low{std::floor(wet.x - SIDE), std::floor(wet.y - ABOVE)},
      size = (wet.end() + Vec2{SIDE, SIDE} - low) * SCALE;
  return Frame{low, int(std::ceil(size.x)), int(std::ceil(size.y))};
}

bool can_build(const IsoV2Terrain& terrain) {
  return App::current() && frame(terrain);
}

std::optional<IsoV2Shore::PlacedPicture> cached(const Scenery& scenery) {
  const std::optional<Frame> place = frame(*scenery.terrain);
  const Pixels picture = place ? scenery.bakes.cached_image(entry(*place)) : Pixels();
  return picture.empty() ? std::nullopt : std::optional(placed(*place, picture));
}

void start(Element& world, SceneryRef scenery) {
  world.start(bake(world, std::move(scenery)));
}

const Times& last_ms() {
  return times;
}

}  // namespace kelbrin::IsoV2ReflectBake
