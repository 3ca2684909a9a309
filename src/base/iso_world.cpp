#include "base/iso_world.h"

#include <algorithm>

#include "base/editor_preview.h"
#include "core/projection.h"
#include "draw/canvas.h"
#include "engine/tree.h"
#include "fields/prop_art.h"
#include "kit/dev_mode.h"
#include "terrain/cube_look.h"
#include "terrain/plateau_art.h"
#include "terrain/views/bridge_view.h"
#include "terrain/views/cube_frames_view.h"
#include "terrain/views/cubes_view.h"
#include "terrain/views/falls_view.h"
#include "terrain/views/ground_view.h"
#include "terrain/views/markings_view.h"
#include "terrain/views/objects_view.h"
#include "terrain/views/overlays.h"
#include "terrain/views/plateau_view.h"

namespace kelbrin {

namespace {

constexpr Vec2 HOME{192, 2160};  // where the camera begins, in field px
constexpr Color GRID{0.98f, 0.92f, 0.59f};
constexpr int BOLD = 4;  // so many grid lines to a bold one

// "Plateau", "Plateau2", "Plateau3".
std::string layer_name(std::string_view kind, int level) {
  return std::string(kind) + (level > 1 ? std::to_string(level) : std::string());
}

// The packaged land as developers want to see it at present.
SceneryRef scenery_now() {
  return std::make_shared<Scenery>(IsoV2Terrain::generated(IsoV2Cubes::chosen_look()));
}

// Things of one layer, among which buildings may stand.
std::unique_ptr<Element> things(int behind_level) {
  auto layer = std::make_unique<IsoV2ObjectsView>(behind_level);
  layer->add<Element>()->name("Buildings")->depth_sorted(true);
  return layer;
}

}  // namespace

IsoWorld::IsoWorld(Use use, IsoV2Warmup::Ready ready)
    : BaseField(ready.scenery ? std::move(ready.scenery) : scenery_now(),
                std::make_unique<IsoV2GroundView>(), std::make_unique<IsoV2ObjectsView>(0)),
      use_(use),
      land_(*ground_->as<IsoV2GroundView>()) {
  traffic_ = std::move(ready.traffic);
  land_.add<IsoV2MarkingsView>()->name("Markings");
  land_.add<IsoV2GridView>()->name("Grid");
}

Resources IsoWorld::resources() {
  Resources files = BaseView::resources();
  for (const std::string_view group : {"trees", "rocks", "crags", "shore", "decor"}) {
    for (const std::string_view name : IsoV2Art::names(group))
      files.push_back(IsoV2Art::path(name));
  }
  if (const PlateauArtSet* cliffs = PlateauArtSet::packaged(true)) {
    for (const auto& [name, edge] : cliffs->edges) files.push_back(edge.picture.file);
  }
  std::ranges::move(IsoV2GroundView::resources(), std::back_inserter(files));
  return files;
}

void IsoWorld::on_leave() {
  BaseField::on_leave();
  if (DevMode* switches = DevMode::find()) {
    switches->water_switched.disconnect(*this);
    switches->land_look_changed.disconnect(*this);
  }
}

void IsoWorld::on_ready() {
  place_tiers();
  add<IsoV2WaterCellsView>()->name("WaterCells");
  add<IsoV2CubeFramesView>()->name("CubeFrames");
  BaseField::on_ready();
  if (DevMode* switches = DevMode::find()) {
    switches->water_switched.connect(*this, [this](bool on) {
      if (const MaterialRef& water = scenery_->lake().material)
        water->set("live", on ? 1.0f : 0.0f);
    });
    switches->land_look_changed.connect(*this, [this] {
      show(std::make_shared<Scenery>(
          std::make_shared<const IsoV2Terrain>(scenery_->terrain->map, IsoV2Cubes::chosen_look())));
    });
  }
  camera_->set_pan_bounds(IsoV2Terrain::frame_rect(), true);
  camera_->position(HOME);
  camera_->set_input_enabled(true);
  if (use_ == STILL) {
    BaseEditorPreview::build_now(*this, *scenery_);
    return;
  }
  populate(TANK_START);
  view_->plots_changed.connect(land_, [this] { land_.refresh_pads(); });
  land_.refresh_pads();
}

// ── Layers ───────────────────────────────────────────────────────────────────────────────────────

// Layers for as many tiers as the map has, each right above the last one.
void IsoWorld::place_tiers() {
  const IsoV2Terrain& terrain = *scenery_->terrain;
  const Element* below = &land_;
  const auto keep = [&](const std::string& name, bool wanted, auto make) {
    Element* layer = child(name);
    if (!wanted) {
      if (layer) layer->free();
      return;
    }
    if (!layer) layer = add(std::unique_ptr<Element>(make()))->name(name);
    layer->move_behind(*below);
    below = layer;
  };
  keep("BridgeUnder", true, [] { return std::make_unique<IsoV2BridgeView>(true); });
  for (int level = 1; level <= IsoV2GridPlateau::LEVELS; ++level) {
    const bool there = level <= int(terrain.plateau.tiers().size());
    keep(layer_name("Behind", level), there, [level] { return things(level); });
    keep(layer_name("Falls", level), there,
         [level] { return std::make_unique<IsoV2FallsView>(level, false); });
    keep(layer_name("Plateau", level), there, [this, level] {
      auto plateau = std::make_unique<IsoV2PlateauView>(level);
      plateau->own_material(land_.own_material());
      if (level == 1) plateau->add<IsoV2MarkingsView>(true)->name("Markings");
      plateau->add<IsoV2GridView>()->name("Grid");
      return plateau;
    });
  }
  keep("UnderDeck", true,
       [] { return std::make_unique<IsoV2ObjectsView>(IsoV2Objects::UNDER_DECK); });
  keep("Bridge", true, [] { return std::make_unique<IsoV2BridgeView>(false); });
  // Cubes would cover the falls of their own tier.
  for (IsoV2FallsView* falls : all_below<IsoV2FallsView>()) {
    falls->draw_order(terrain.look.art_hidden() ? 1 : 0);
  }
  // Their piers and rails stand in the layers above.
  for (const std::string_view name : {"BridgeUnder", "Bridge"}) {
    child<IsoV2BridgeView>(name)->rebuild();
  }
  IsoV2Shore::build_tops(*this, *scenery_);
}

void IsoWorld::show(SceneryRef scenery) {
  scenery_ = std::move(scenery);
  surfaces_.reset();
  land_.refresh_terrain();  // with the lake, whose look those on the tops take over
  place_tiers();
  for (Element* layer : std::vector(children().begin(), children().end())) {
    if (auto* objects = layer->as<IsoV2ObjectsView>()) objects->rebuild();
    if (auto* falls = layer->as<IsoV2FallsView>()) falls->rebuild();
    if (auto* plateau = layer->as<IsoV2PlateauView>()) {
      plateau->redraw();
      for (Element* child : plateau->children()) child->redraw();
    }
  }
  redraw_all();
}

void IsoWorld::terrain_art(std::vector<IsoV2TerrainPatch> patches) {
  if (Element* old = land_.child("Patches")) old->free();
  land_.add<IsoV2PatchesView>(std::move(patches))->name("Patches");
}

// ── Grid ─────────────────────────────────────────────────────────────────────────────────────────

bool IsoWorld::grid_visible() const {
  const DevMode* switches = DevMode::find();
  return switches && switches->enabled() && switches->show_grid();
}

void IsoWorld::draw_grid_line(Canvas& canvas, const TerrainLine& line) const {
  const bool bold = line.line % BOLD == 0;
  canvas.line(IsoV2Math::project(line.from, line.from_height),
              IsoV2Math::project(line.to, line.to_height), GRID.with_opacity(bold ? 0.72f : 0.2f),
              bold ? 2 : 1);
}

std::vector<Cell> IsoWorld::surfaces() {
  if (surfaces_) return *surfaces_;
  surfaces_.emplace();
  const IsoV2GridPlateau& plateau = scenery_->terrain->plateau;
  const auto hidden = [&plateau](Cell cell) {
    constexpr double NEARLY = 0.98;  // of the way to the corners
    const Vec2 north{double(cell.x), double(cell.y)};
    return std::ranges::all_of(std::array{Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}, Vec2{0, 1}},
                               [&](Vec2 corner) {
                                 const Vec2 at = cell.centre().lerp(north + corner, NEARLY);
                                 return plateau.covers(at);
                               });
  };
  back_to_front(IsoV2Terrain::SIZE, [&](Cell cell) {
    if (!hidden(cell)) surfaces_->push_back(cell);
  });
  return *surfaces_;
}

// ── Points ───────────────────────────────────────────────────────────────────────────────────────

Vec2 IsoWorld::surface_at(Vec2 canvas_point) const {
  constexpr Vec2 NOWHERE{-1, -1};
  const Vec2 point = canvas_transform().inverse() * canvas_point;
  const IsoV2Terrain& terrain = *scenery_->terrain;
  if (const auto top = terrain.plateau.surface_under(point)) return *top;
  if (terrain.plateau.hides(point)) return NOWHERE;
  const Vec2 ground = IsoV2Math::unproject(point);
  // On a cliff's face that would lie inside the rock.
  const bool seen = terrain.contains(Cell::of(ground)) && !terrain.plateau.covers(ground);
  return seen ? ground : NOWHERE;
}

}  // namespace kelbrin
