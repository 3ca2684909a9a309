#include "battle/world3d_ground.h"

#include <algorithm>
#include <cstdlib>

#include "battle/world3d_shore.h"
#include "core/format.h"
#include "core/log.h"
#include "core/noise.h"
#include "core/projection.h"
#include "draw/canvas.h"
#include "duel/world3d_edge.h"
#include "duel/world3d_layer.h"

namespace kelbrin {

namespace {

constexpr const char *LAYERS = "world3d/ground/ground_layers.png",
                     *WAVES = "world3d/ground/water.png", *BLOTCH = "world3d/ground/blotch.png";
constexpr int DEPTH_PX = 2;         // of the lake's depths, a cell
constexpr double DEPTH_CELLS = 16;  // the greatest depth
constexpr double TILE = 4;          // cells; ground is coloured at the corners of such tiles
constexpr double SHORE_CELLS = 4;   // width of the sand
constexpr double PATCH_CELLS = 28;  // size of the dry and green patches
constexpr float PATCH = 0.6f, PATCH_SPRITE = 0.35f;  // their strength on ground and on cliffs
constexpr Color SAND{1.28f, 1.12f, 0.78f}, DRY{1.12f, 1.02f, 0.74f}, GREEN{0.82f, 1.04f, 0.86f};
constexpr float GROUND_GAIN = 0.5f;  // keeps tints above 1 apart from those of pictures
constexpr double CLEAR_OF_OBJECTS = 0.3, CLEAR_OF_DECOR = 0.8;  // cells

struct Look {
  double layer = World3dGround::GRASS;
  bool sandy = false;  // toward the water
};
constexpr Look SHORE{World3dGround::GRASS, true}, LAKE{World3dGround::WATER, true}, MEADOW{};

class GroundBuilder {
 public:
  GroundBuilder(const DuelMap& map, const DuelAtlas& atlas, Vec2 sheet)
      : map_(map), atlas_(atlas), sheet_(sheet) {}

  // The order of building is the order of drawing.
  Triangles build(GroundStage stage) {
    add_water_and_land();
    add_rounded_shores();
    if (stage >= GroundStage::PLATEAUS) add_walls_under_decks();
    if (stage >= GroundStage::ALL) add_parts(false);
    if (stage >= GroundStage::PLATEAUS) add_plateaus();
    if (stage >= GroundStage::ALL) add_parts(true);
    return std::move(mesh_);
  }

 private:
  void add_water_and_land() {
    const double outer = map_.size + map_.margin;
    const Rect whole{-map_.margin, -map_.margin, outer + map_.margin, outer + map_.margin};
    if (!map_.lake) {
      add_area(whole, 0, SHORE);
    } else {
      const Rect lake = *map_.lake;
      add_area(lake, 0, LAKE);
      add_area({whole.x, whole.y, whole.w, lake.y - whole.y}, 0, SHORE);
      add_area({whole.x, lake.bottom(), whole.w, outer - lake.bottom()}, 0, SHORE);
      add_area({whole.x, lake.y, lake.x - whole.x, lake.h}, 0, SHORE);
      add_area({lake.right(), lake.y, outer - lake.right(), lake.h}, 0, SHORE);
    }
    for (const Rect& land : map_.land) add_area(land, 0, SHORE);
  }

  void add_rounded_shores() {
    for (const World3dShore::Fillet& fillet : World3dShore::fillets(map_)) {
      const Look look = fillet.water ? LAKE : SHORE;
      const auto first = uint32_t(mesh_.vertices.size());
      const std::vector<Vec2> ring = World3dShore::ring(fillet);
      for (const Vec2 point : ring) add_corner(point, 0, look);
      for (uint32_t i = 1; i + 1 < ring.size(); ++i) {
        mesh_.indices.insert(mesh_.indices.end(), {first, first + i, first + i + 1});
      }
    }
  }

  void add_walls_under_decks() {
    for (const Rect& top : map_.tops) {
      for (const auto& wall : World3dEdge::under_decks(map_, top, atlas_)) add_piece(wall);
    }
  }

  void add_plateaus() {
    for (const Rect& top : map_.tops) {
      add_area(top.grown(-1), map_.level, MEADOW);  // the edge pieces bring the outermost cell
      for (const Rect& rim : World3dEdge::deck_rims(map_, top)) add_area(rim, map_.level, MEADOW);
      for (const auto& piece : World3dEdge::pieces(map_, top, atlas_)) add_piece(piece);
      for (const auto& decor : World3dEdge::decor(map_, top, atlas_.edge_bands)) {
        const AtlasFrame* frame = atlas_.find(decor.id);
        if (!frame || !frame->drawable || !is_free(decor.at)) continue;
        const Vec2 corner = decor.at - Vec2{0.5, 0.5};
        add_picture(frame->region, IsoV2Math::project(corner, decor.height) + frame->offset,
                    PATCH_SPRITE, decor.height);
      }
    }
  }

  // Objects in several pieces, such as bridges: what lies below the plateaus is drawn before them.
  void add_parts(bool above) {
    for (const PlacedObject& row : map_.placed) {
      const AtlasFrame* frame = atlas_.find(row.id);
      if (!frame) continue;
      const Vec2 base = IsoV2Math::project({double(row.x), double(row.y)});
      for (const AtlasPart& part : frame->parts) {
        if (!above && part.low < map_.level && part.high > map_.level) {
          log_error("battle", fill("a part of %s crosses the plateaus' height", {row.id}));
        }
        if ((part.low >= map_.level) == above) add_picture(part.region, base + part.offset);
      }
    }
  }

  void add_piece(const World3dEdge::Piece& piece) {
    const auto frame = atlas_.edge.find(piece.name);
    if (frame == atlas_.edge.end() || !frame->second.drawable) return;
    add_picture(frame->second.region, IsoV2Math::project(piece.at) + frame->second.offset,
                PATCH_SPRITE, map_.level);
  }

  // Cut along the tiles, so that neighbouring areas have the same colours where they meet.
  void add_area(const Rect& area, double height, Look look) {
    if (area.empty()) return;
    for (double y = std::floor(area.y / TILE) * TILE; y < area.bottom(); y += TILE) {
      for (double x = std::floor(area.x / TILE) * TILE; x < area.right(); x += TILE) {
        const Rect part = Rect{x, y, TILE, TILE}.clipped(area);
        if (part.empty()) continue;
        add_quad_indices();
        for (const Vec2 corner : {part.position(), Vec2{part.right(), part.y}, part.end(),
                                  Vec2{part.x, part.bottom()}}) {
          add_corner(corner, height, look);
        }
      }
    }
  }

  void add_corner(Vec2 point, double height, Look look) {
    const Vec2 at = IsoV2Math::project(point, height);
    mesh_.vertices.push_back({float(at.x), float(at.y),
                              float(point.x + World3dGround::LAYER_STEP * look.layer),
                              float(point.y), ground_color(point, look)});
  }

  // Patches are coloured as if the picture lay on the ground at that height.
  void add_picture(const Rect& region, Vec2 at, float patches = 0, double height = 0) {
    add_quad_indices();
    for (const Vec2 corner : {Vec2{}, Vec2{region.w, 0}, region.size(), Vec2{0, region.h}}) {
      const Vec2 place = at + corner, on_sheet = region.position() + corner;
      const Color color =
          patches > 0 ? patch(IsoV2Math::unproject(place, height), patches) : Color{};
      mesh_.vertices.push_back({float(place.x), float(place.y), float(on_sheet.x / sheet_.x),
                                float(on_sheet.y / sheet_.y), color});
    }
  }

  // For the four vertices that follow.
  void add_quad_indices() {
    const auto first = uint32_t(mesh_.vertices.size());
    for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) mesh_.indices.push_back(first + corner);
  }

  Color ground_color(Vec2 point, Look look) const {
    const double grain = std::sin(0.31 * point.x) * std::cos(0.23 * point.y) * 3.7;
    const auto grey = float(0.94 + 0.12 * (grain - std::floor(grain)));
    Color color{grey, grey, grey};
    if (look.sandy) {
      color = color * Color{}.mix(SAND, float(clamp01(1 - from_water(point) / SHORE_CELLS)));
    }
    color = color * patch(point, PATCH);
    return color * Color{GROUND_GAIN, GROUND_GAIN, GROUND_GAIN};
  }

  // How far inland a point lies; negative in the water.
  double from_water(Vec2 point) const {
    const auto inside = [point](const Rect& area) {
      return std::min(
          {point.x - area.x, area.right() - point.x, point.y - area.y, area.bottom() - point.y});
    };
    double gap = map_.lake ? -inside(*map_.lake) : SHORE_CELLS;
    for (const Rect& land : map_.land) gap = std::max(gap, inside(land));
    return gap;
  }

  Color patch(Vec2 point, float strength) const {
    const Vec2 at = point / PATCH_CELLS;
    const double green = clamp01((noise_.octaves(at.x, at.y, 2) * 0.5 + 0.5 - 0.3) / 0.4);
    return Color{}.mix(DRY.mix(GREEN, float(green * green * (3 - 2 * green))), strength);
  }

  bool is_free(Vec2 point) const {
    if (World3dShore::is_water(map_, point)) return false;
    for (const PlacedObject& row : map_.placed) {
      const AtlasFrame* frame = atlas_.find(row.id);
      const Rect footprint{double(row.x), double(row.y), double(frame ? frame->width() : 1),
                           double(frame ? frame->height() : 1)};
      if (footprint.grown(CLEAR_OF_OBJECTS).contains(point)) return false;
    }
    return std::ranges::none_of(map_.items, [point](const DecorItem& item) {
      return Cell{item.x, item.y}.centre().distance(point) < CLEAR_OF_DECOR;
    });
  }

  const DuelMap& map_;
  const DuelAtlas& atlas_;
  Vec2 sheet_;
  GradientNoise noise_{7};
  Triangles mesh_;
};

GroundStage wanted_stage() {
  const char* text = std::getenv("W3_STAGE");
  return text ? GroundStage(std::clamp(std::atoi(text), 1, int(GroundStage::ALL)))
              : GroundStage::ALL;
}

}  // namespace

Triangles ground_mesh(const DuelMap& map, const DuelAtlas& atlas, Vec2 sheet, GroundStage stage) {
  return GroundBuilder(map, atlas, sheet).build(stage);
}

Resources World3dGround::resources() {
  return {{World3dLayer::SHEET, PictureUse::TAPPED},  // fires look for places in it
          std::string(SHADER) + ".glsl",
          {LAYERS, PictureUse::SCALED_DATA},
          {WAVES, PictureUse::SCALED_DATA},
          {BLOTCH, PictureUse::SCALED_DATA}};
}

World3dGround::World3dGround(const DuelMap& map) : sheet_(Texture::load(World3dLayer::SHEET)) {
  if (!sheet_) return;
  mesh_ = std::make_shared<Mesh>(
      ground_mesh(map, World3dLayer::atlas(), sheet_->size(), wanted_stage()));
  MaterialRef material = Material::load(SHADER);
  if (!material) return;
  material->set("layers", Texture::load(LAYERS, PictureUse::SCALED_DATA));
  material->set("water", Texture::load(WAVES, PictureUse::SCALED_DATA));
  material->set("blotch", Texture::load(BLOTCH, PictureUse::SCALED_DATA));
  const World3dShore::Depths depths = World3dShore::depth_image(map, DEPTH_PX, DEPTH_CELLS);
  material->set("shore_depth", Texture::from_data(TexelFormat::R8, depths.width, depths.height,
                                                  depths.bytes.data()));
  material->set("lake_rect", map.lake.value_or(Rect{0, 0, 1, 1}));
  material->set("depth_cells", float(DEPTH_CELLS));
  own_material(std::move(material));
}

void World3dGround::on_draw(Canvas& canvas) {
  if (mesh_) canvas.mesh(mesh_, sheet_);
}

}  // namespace kelbrin
