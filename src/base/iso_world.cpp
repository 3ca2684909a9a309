#include "base/iso_world.h"

#include <algorithm>

#include "base/editor_preview.h"
#include "base/nav.h"
#include "core/projection.h"
#include "draw/canvas.h"
#include "engine/tree.h"
#include "fields/prop_art.h"
#include "kit/dev_mode.h"
#include "terrain/cube_look.h"
#include "terrain/grid_plateau.h"
#include "terrain/map_objects.h"
#include "terrain/plateau_art.h"
#include "terrain/plateau_tier.h"
#include "terrain/terrain.h"
#include "terrain/views/bridge_view.h"
#include "terrain/views/cube_frames_view.h"
#include "terrain/views/cubes_view.h"
#include "terrain/views/falls_view.h"
#include "terrain/views/ground_view.h"
#include "terrain/views/objects_view.h"
#include "terrain/views/overlays.h"
#include "terrain/views/plateau_view.h"
#include "terrain/views/shore.h"
#include "terrain/views/waterline.h"

namespace kelbrin {

namespace {

constexpr Vec2 HOME{192, 2160};  // where the camera begins, in field px
constexpr Color GRID{0.98f, 0.92f, 0.59f};
constexpr int BOLD = 4;  // so many grid lines to a bold one
constexpr std::string_view REDRAWN = "iso_v2_redraw";

// "Plateau", "Plateau2", "Plateau3".
std::string layer_name(std::string_view kind, int level) {
  return std::string(kind) + (level > 1 ? std::to_string(level) : std::string());
}

// Things of one layer, among which buildings may stand.
std::unique_ptr<Element> things(int behind_level) {
  auto layer = std::make_unique<IsoV2ObjectsView>(behind_level);
  layer->add<Element>()->name("Buildings")->depth_sorted(true);
  return layer;
}

}  // namespace

IsoWorld::IsoWorld(Use use)
    : BaseField(std::make_unique<IsoV2GroundView>(), std::make_unique<IsoV2ObjectsView>(0)),
      use_(use),
      land_(*ground_->as<IsoV2GroundView>()) {
  land_.add<IsoV2GridView>()->name("Grid");
}

Resources IsoWorld::resources() {
  Resources files = BaseView::resources();
  for (const std::string_view group : {"trees", "rocks", "crags", "shore", "decor"}) {
    for (const std::string_view name : IsoV2Art::names(group))
      files.push_back(IsoV2Art::path(name));
  }
  if (const PlateauArtSet* cliffs = IsoV2GridPlateau::art()) {
    for (const auto& [name, edge] : cliffs->edges) files.push_back(edge.picture.file);
  }
  std::ranges::move(IsoV2GroundView::resources(), std::back_inserter(files));
  return files;
}

void IsoWorld::on_enter() {
  IsoV2Terrain::use_old_world(true);
}

void IsoWorld::on_leave() {
  if (DevMode* switches = DevMode::find()) {
    switches->changed.disconnect(*this);
    switches->display_changed.disconnect(*this);
    switches->water_switched.disconnect(*this);
  }
  IsoV2Waterline::clear();
  IsoV2Objects::clear();
}

void IsoWorld::on_ready() {
  place_tiers();
  add<IsoV2WaterCellsView>()->name("WaterCells");
  add<IsoV2CubeFramesView>()->name("CubeFrames");
  add<IsoV2BlockedView>([](Cell cell) {
    return IsoV2Nav::shared().is_open(cell);
  })->name("Blocked");
  if (DevMode* switches = DevMode::find()) {
    switches->changed.connect(*this, [this](bool) { redraw_all(); });
    switches->display_changed.connect(*this, [this] { redraw_all(); });
    switches->water_switched.connect(*this, [](bool on) { IsoV2Shore::set_live(on); });
  }
  camera_->set_pan_bounds(IsoV2Terrain::frame_rect(), true);
  camera_->position(HOME);
  camera_->set_input_enabled(true);
  if (use_ == STILL) {
    BaseEditorPreview::build_now(*this);
    return;
  }
  populate(TANK_START);
  view_->plots_changed.connect(land_, [this] {
    land_.refresh_pads();
    child("Blocked")->redraw();
  });
  land_.refresh_pads();
}

// ── Layers ───────────────────────────────────────────────────────────────────────────────────────

// Layers for as many tiers as the map has, each right above the last one.
void IsoWorld::place_tiers() {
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
    const bool there = level <= int(IsoV2GridPlateau::tiers().size());
    keep(layer_name("Behind", level), there, [level] { return things(level); });
    keep(layer_name("Falls", level), there,
         [level] { return std::make_unique<IsoV2FallsView>(level, false); });
    keep(layer_name("Plateau", level), there, [this, level] {
      auto plateau = std::make_unique<IsoV2PlateauView>(level);
      plateau->own_material(land_.own_material());
      plateau->add<IsoV2GridView>()->name("Grid");
      return plateau;
    });
  }
  keep("UnderDeck", true,
       [] { return std::make_unique<IsoV2ObjectsView>(IsoV2Objects::UNDER_DECK); });
  keep("Bridge", true, [] { return std::make_unique<IsoV2BridgeView>(false); });
  // Cubes would cover the falls of their own tier.
  for (IsoV2FallsView* falls : all_below<IsoV2FallsView>()) {
    falls->draw_order(IsoV2Cubes::edges_hidden() ? 1 : 0);
  }
  // Their piers and rails stand in the layers above.
  for (const std::string_view name : {"BridgeUnder", "Bridge"}) {
    child<IsoV2BridgeView>(name)->rebuild();
  }
  IsoV2Shore::build_tops(*this);
}

void IsoWorld::rebuild_terrain() {
  surfaces_.reset();
  place_tiers();
  land_.refresh_terrain();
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

void IsoWorld::redraw_all() {
  for (Element* member : tree()->group(REDRAWN)) member->redraw();
}

// ── Grid ─────────────────────────────────────────────────────────────────────────────────────────

bool IsoWorld::grid_visible() const {
  const DevMode* switches = DevMode::find();
  return switches && switches->enabled() && switches->show_grid();
}

bool IsoWorld::blocked_visible() const {
  const DevMode* switches = DevMode::find();
  return switches && switches->show_blocked();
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
  const auto hidden = [](Cell cell) {
    constexpr double NEARLY = 0.98;  // of the way to the corners
    const Vec2 north{double(cell.x), double(cell.y)};
    return std::ranges::all_of(std::array{Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}, Vec2{0, 1}},
                               [&](Vec2 corner) {
                                 const Vec2 at = cell.centre().lerp(north + corner, NEARLY);
                                 return IsoV2GridPlateau::covers(at);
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
  if (const auto top = IsoV2GridPlateau::surface_under(point)) return *top;
  if (IsoV2GridPlateau::hides(point)) return NOWHERE;
  const Vec2 ground = IsoV2Math::unproject(point);
  // On a cliff's face that would lie inside the rock.
  const bool seen = IsoV2Terrain::contains(Cell::of(ground)) && !IsoV2GridPlateau::covers(ground);
  return seen ? ground : NOWHERE;
}

}  // namespace kelbrin
