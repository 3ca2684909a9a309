/*
 * Builds the ground of a map as a short list of meshes and draws them in that order. The builder
 * walks from the lowest surfaces to the highest and appends polygons and pictures; a new part
 * begins when the kind changes, so neighbours in the order share a mesh. Areas are cut and
 * coloured in map cells and projected only when they enter a mesh. Lowest ground that later layers
 * cover is cut away beforehand, so what hides and what is built must agree for each stage. The
 * element pairs every part with the material of its kind.
 */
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
constexpr double SAND_SWAY = 0.07;  // how unevenly the sand ends
constexpr double PATCH_CELLS = 28;  // size of the dry and green patches
constexpr float PATCH = 0.6f, PATCH_SPRITE = 0.35f;  // their strength on ground and on cliffs
constexpr Color SAND{1.28f, 1.12f, 0.78f}, DRY{1.12f, 1.02f, 0.74f}, GREEN{0.82f, 1.04f, 0.86f};
constexpr double SEAM = 0.01;  // cells that tiles overlap: no gaps where corners meet sides
constexpr float BESIDE_PICTURES = 1000;  // tells map points from places of the sheet
constexpr float GROUND_GAIN = 0.5f;      // keeps tints above 1 apart from those of pictures
constexpr double CLEAR_OF_OBJECTS = 0.3, CLEAR_OF_DECOR = 0.8;  // cells

using Kind = GroundPart::Kind;
// The kind is the index here and in the materials, so the order must follow the enum.
constexpr std::string_view VARIANTS[] = {"", ":WATER", ":PLATEAUS", ":PICTURES"};  // by kind

struct Look {
  Kind kind = Kind::LAND;
  bool sandy = false;  // toward the water
};
constexpr Look SHORE{Kind::LAND, true}, LAKE{Kind::WATER, true}, MEADOW{Kind::PLATEAUS};

// Keeps references to the map and the atlas, which must outlive it. It serves for one build(), as
// the parts are moved out at the end.
class GroundBuilder {
 public:
  GroundBuilder(const DuelMap& map, const DuelAtlas& atlas, Vec2 sheet, GroundStage stage)
      : map_(map),
        atlas_(atlas),
        sheet_(sheet),
        stage_(stage),
        fillets_(World3dShore::fillets(map)) {}

  // The order of building is the order of drawing.
  std::vector<GroundPart> build() {
    add_water_and_land();
    add_bays();
    if (stage_ >= GroundStage::PLATEAUS) add_walls_under_decks();
    if (stage_ >= GroundStage::ALL) add_parts(false);
    if (stage_ >= GroundStage::PLATEAUS) add_plateaus();
    if (stage_ >= GroundStage::ALL) add_parts(true);
    return std::move(parts_);
  }

 private:
  void add_water_and_land() {
    // Size 64 with margin 8 gives an area from -8 to 72, 80 cells wide.
    const double outer = map_.size + map_.margin;
    const Rect whole{-map_.margin, -map_.margin, outer + map_.margin, outer + map_.margin};
    if (!map_.lake) {
      add_area(whole, 0, SHORE);
    } else {
      const Rect lake = *map_.lake;
      add_area(lake, 0, LAKE);
      // Four strips frame the lake: two over the full width, two only as high as the lake, so none
      // overlap. A strip without extent is dropped by add_area().
      add_area({whole.x, whole.y, whole.w, lake.y - whole.y}, 0, SHORE);
      add_area({whole.x, lake.bottom(), whole.w, outer - lake.bottom()}, 0, SHORE);
      add_area({whole.x, lake.y, lake.x - whole.x, lake.h}, 0, SHORE);
      add_area({lake.right(), lake.y, outer - lake.right(), lake.h}, 0, SHORE);
    }
    // Land inside the lake comes after the water, which still lies under its rounded corners.
    for (const Rect& land : map_.land) add_area(land, 0, SHORE);
  }

  void add_bays() {
    for (const World3dShore::Fillet& fillet : fillets_) {
      // Fillets of land fill corners of the water. The others cut corners off the land and are
      // handled in outline_of().
      if (!fillet.water) add_polygon(World3dShore::ring(fillet), 0, SHORE);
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
    }
    // From here on pictures go into parts of their own; those before shared the mesh of the
    // plateaus and its material.
    pictures_ = Kind::PICTURES;
    for (const Rect& top : map_.tops) {
      for (const auto& piece : World3dEdge::pieces(map_, top, atlas_)) add_piece(piece);
      for (const auto& decor : World3dEdge::decor(map_, top, atlas_.edge_bands)) {
        const AtlasFrame* frame = atlas_.find(decor.id);
        if (!frame || !frame->drawable || !is_free(decor.at)) continue;
        // The point is the middle of a cell, but pictures are placed from its corner.
        const Vec2 corner = decor.at - Vec2{0.5, 0.5};
        add_picture(*frame, IsoV2Math::project(corner, decor.height), PATCH_SPRITE, decor.height);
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
        // Only the first pass reports this, so each such part is logged once.
        if (!above && part.low < map_.level && part.high > map_.level) {
          log_error("battle", fill("a part of %s crosses the plateaus' height", {row.id}));
        }
        // The lower end alone decides. At level 3 a part from 0 to 3 is drawn before the plateaus,
        // one from 3 to 5 after them.
        if ((part.low >= map_.level) == above) add_picture(part, base);
      }
    }
  }

  void add_piece(const World3dEdge::Piece& piece) {
    const auto frame = atlas_.edge.find(piece.name);
    if (frame == atlas_.edge.end() || !frame->second.drawable) return;
    // The height steers only the patch colours; the place itself is projected without it.
    add_picture(frame->second, IsoV2Math::project(piece.at), PATCH_SPRITE, map_.level);
  }

  // Cut along the tiles, so that neighbouring areas have the same colours where they meet. What
  // something else hides is left out.
  void add_area(const Rect& area, double height, Look look) {
    if (area.empty()) return;
    const std::vector<Vertex> outline = outline_of(area, height == 0 && look.kind == Kind::LAND);
    // Tiles lie on multiples of 4 cells, not on the area's own corner: an area from 6 to 13 is cut
    // into 6 to 8, 8 to 12 and 12 to 13. That gives neighbouring areas common corners.
    for (double y = std::floor(area.y / TILE) * TILE; y < area.bottom(); y += TILE) {
      for (double x = std::floor(area.x / TILE) * TILE; x < area.right(); x += TILE) {
        const Rect tile = Rect{x, y, TILE, TILE}.clipped(area);
        if (tile.empty()) continue;
        // The tile is widened, but the outline is not, so tiles overlap inside the area while its
        // outer border stays exact.
        std::vector<Vertex> points = clipped(outline, tile.grown(SEAM));
        for (Vertex& point : points) {
          // Colours are taken at the place without the overlap, or two tiles would differ along
          // their common side.
          point.color = ground_color({without_seam(point.x), without_seam(point.y)}, look);
        }
        // Only the lowest ground is cut by what covers it; seen_parts() knows nothing of raised
        // areas.
        if (height > 0) {
          add_polygon(points, height, look);
          continue;
        }
        for (const Rect& seen : seen_parts(tile, look)) {
          add_polygon(clipped(points, seen.grown(SEAM)), height, look);
        }
      }
    }
  }

  // Areas begin and end at halves of cells.
  static double without_seam(double place) {
    // 8.01 becomes 8, while a point at 7.8 on a rounded corner stays where it is.
    const double near = std::round(2 * place) / 2;
    return std::abs(near - place) < 2 * SEAM ? near : place;
  }

  // Capes of land are rounded.
  std::vector<Vertex> outline_of(const Rect& area, bool rounded) const {
    std::vector<Vertex> outline;
    const auto add = [&outline](Vec2 point) {
      outline.push_back({.x = float(point.x), .y = float(point.y)});
    };
    for (const Vec2 corner :
         {area.position(), Vec2{area.right(), area.y}, area.end(), Vec2{area.x, area.bottom()}}) {
      // The centre must lie within this area, since another area may touch the same corner from
      // outside. Corners are compared exactly.
      const auto cape = std::ranges::find_if(fillets_, [&](const World3dShore::Fillet& fillet) {
        return rounded && fillet.water && fillet.corner == corner && area.contains(fillet.centre());
      });
      if (cape == fillets_.end()) {
        add(corner);
        continue;
      }
      std::vector<Vec2> arc = World3dShore::ring(*cape);
      // The first point, from which the fan of a bay spreads, is no part of the cape's edge; the
      // rest replaces the corner.
      arc.erase(arc.begin());
      // The arc must run the same way round as the outline. In two of the four quarters it comes
      // the other way, and unturned it would make the outline cross itself.
      if (cape->quarter.x != cape->quarter.y) std::ranges::reverse(arc);
      for (const Vec2 point : arc) add(point);
    }
    return outline;
  }

  // For whole rings: each point gets its own colour, with no cutting along tiles.
  void add_polygon(const std::vector<Vec2>& points, double height, Look look) {
    std::vector<Vertex> corners;
    for (const Vec2 point : points) {
      corners.push_back(
          {.x = float(point.x), .y = float(point.y), .color = ground_color(point, look)});
    }
    add_polygon(corners, height, look);
  }

  // Of map points.
  void add_polygon(const std::vector<Vertex>& points, double height, Look look) {
    Triangles& mesh = part(look.kind);
    const auto first = uint32_t(mesh.vertices.size());
    for (const Vertex& point : points) {
      const Vec2 at = IsoV2Math::project({point.x, point.y}, height);
      // The texture place of ground is its map point. The mesh of the plateaus also holds
      // pictures, whose u runs from 0 to 1, so its ground is moved far away: 12.5 becomes 1012.5.
      const float u = point.x + (look.kind == Kind::PLATEAUS ? BESIDE_PICTURES : 0);
      mesh.vertices.push_back({float(at.x), float(at.y), u, point.y, point.color});
    }
    add_fan(mesh, first);
  }

  // What is left of a tile of the lowest ground when land, plateaus and bridges are drawn.
  std::vector<Rect> seen_parts(const Rect& tile, Look look) const {
    // Starts with the whole tile and takes one cover after another away from what is left.
    std::vector<Rect> seen{tile};
    const auto hide = [&seen](const Rect& cover) {
      // The old list is taken out and lives through the loop, so remains can be added to the
      // emptied one meanwhile.
      for (const Rect& part : std::exchange(seen, {})) {
        const Rect hidden = part.clipped(cover);
        if (hidden.empty()) {
          seen.push_back(part);
          continue;
        }
        // A hole of 2 by 2 in the middle of a tile of 4 by 4 leaves strips of 4 by 1 above and
        // below and pieces of 1 by 2 at the sides.
        for (const Rect& rest :
             {Rect{part.x, part.y, part.w, hidden.y - part.y},
              Rect{part.x, hidden.bottom(), part.w, part.bottom() - hidden.bottom()},
              Rect{part.x, hidden.y, hidden.x - part.x, hidden.h},
              Rect{hidden.right(), hidden.y, part.right() - hidden.right(), hidden.h}}) {
          if (!rest.empty()) seen.push_back(rest);
        }
      }
    };
    // At level 3 the top's point (10, 10) covers the ground at (7, 7).
    const Vec2 behind = Vec2{-1, -1} * map_.level;  // seen at the same place as what is up there
    for (const Rect& top : map_.tops) {
      // What this stage does not build must not hide anything, or holes would show.
      if (stage_ < GroundStage::PLATEAUS) break;
      hide(top.moved(behind).grown(-1));  // by its grass
      hide(top.grown(-0.5));              // by its rounded cliffs
    }
    for (const PlacedObject& row : map_.placed) {
      if (stage_ < GroundStage::ALL) break;
      const AtlasFrame* frame = atlas_.find(row.id);
      // Only objects with a surface count; their decks are taken to lie at the plateaus' level.
      if (!frame || !frame->surface) continue;
      const Rect deck{double(row.x), double(row.y), double(frame->width()),
                      double(frame->height())};
      hide(deck.moved(behind).grown(-frame->surface->lip));
    }
    // A rounded cape leaves water visible inside the land's rectangle, so tiles there keep their
    // water.
    const bool at_cape = std::ranges::any_of(fillets_, [&](const World3dShore::Fillet& fillet) {
      return fillet.water && Rect::between(fillet.corner, fillet.centre()).overlaps(tile);
    });
    if (look.kind == Kind::WATER && !at_cape) std::ranges::for_each(map_.land, hide);
    return seen;
  }

  // A frame of the sheet or a part of one. Patches are coloured as if the picture lay on the ground
  // at that height.
  void add_picture(const auto& picture, Vec2 base, float patches = 0, double height = 0) {
    // Goes to the part that pictures_ names at this moment, so calls before and after the switch
    // in add_plateaus() land in different kinds.
    Triangles& mesh = part(pictures_);
    const auto first = uint32_t(mesh.vertices.size());
    for (const Vec2 corner : picture.outline) {
      // Outline corners count from the picture's top left corner, both on the sheet and, after the
      // offset, on the ground.
      const Vec2 place = base + picture.offset + corner,
                 on_sheet = picture.region.position() + corner;
      const Color color =
          patches > 0 ? patch(IsoV2Math::unproject(place, height), patches) : Color{};
      mesh.vertices.push_back({float(place.x), float(place.y), float(on_sheet.x / sheet_.x),
                               float(on_sheet.y / sheet_.y), color});
    }
    add_fan(mesh, first);
  }

  // Of what has come since; all of it can be seen from its first point.
  static void add_fan(Triangles& mesh, uint32_t first) {
    // Points 8 to 12 give the triangles 8 9 10, 8 10 11 and 8 11 12. Fewer than three points, as
    // clipping may leave, give none.
    for (uint32_t i = first + 1; i + 1 < mesh.vertices.size(); ++i) {
      mesh.indices.insert(mesh.indices.end(), {first, i, i + 1});
    }
  }

  // What is drawn next, of that kind.
  Triangles& part(Kind kind) {
    // The reference holds only until the next new part, which may move the list.
    if (parts_.empty() || parts_.back().kind != kind) parts_.push_back({kind, {}});
    return parts_.back().mesh;
  }

  Color ground_color(Vec2 point, Look look) const {
    // The fraction of a wave gives a grey between 0.94 and 1.06. It depends on the point alone, so
    // areas that share a point agree there.
    const double grain = std::sin(0.31 * point.x) * std::cos(0.23 * point.y) * 3.7;
    const auto grey = float(0.94 + 0.12 * (grain - std::floor(grain)));
    Color color{grey, grey, grey};
    if (look.sandy) {
      // Full sand at the water's edge and in the water, three quarters of it one cell inland, none
      // from four cells on.
      color = color * Color{}.mix(SAND, float(clamp01(1 - from_water(point) / SHORE_CELLS)));
      color.b *= float(1 + SAND_SWAY * noise_.octaves(point.x / 9, point.y / 9, 1));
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
    // Two cells inside the lake give -2. Without a lake the start is the full width of the shore,
    // so no sand appears.
    double gap = map_.lake ? -inside(*map_.lake) : SHORE_CELLS;
    // The largest value wins: a point 1.5 cells inside an island counts as 1.5, however deep in
    // the lake the island lies.
    for (const Rect& land : map_.land) gap = std::max(gap, inside(land));
    return gap;
  }

  Color patch(Vec2 point, float strength) const {
    const Vec2 at = point / PATCH_CELLS;
    // The middle of the noise is stretched: 0.3 and less is dry, 0.7 and more is green. A noise of
    // 0.2 becomes 0.6 and then 0.75.
    const double green = clamp01((noise_.octaves(at.x, at.y, 2) * 0.5 + 0.5 - 0.3) / 0.4);
    return Color{}.mix(DRY.mix(GREEN, float(soft_step(green))), strength);
  }

  bool is_free(Vec2 point) const {
    if (World3dShore::is_water(map_, point)) return false;
    for (const PlacedObject& row : map_.placed) {
      const AtlasFrame* frame = atlas_.find(row.id);
      // An object without a frame still blocks its one cell.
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
  GroundStage stage_;
  GradientNoise noise_{7};
  std::vector<World3dShore::Fillet> fillets_;
  std::vector<GroundPart> parts_;
  Kind pictures_ = Kind::PLATEAUS;
};

// With a border of land. Real numbers, as some graphics cards answer with no finer steps than the
// picture has: a byte's are a sixteenth of a cell, and the shore would get teeth.
TextureRef depth_picture(const DuelMap& map) {
  const World3dShore::Depths depths = World3dShore::depth_image(map, DEPTH_PX, DEPTH_CELLS);
  // One texel more on each side; as the texels start at zero, the border needs no filling.
  const int width = depths.width + 2, height = depths.height + 2;
  std::vector<std::array<float, 4>> texels(size_t(width) * height);
  for (int y = 0; y < depths.height; ++y) {
    for (int x = 0; x < depths.width; ++x) {
      // Only the first channel is used. A byte of 51 becomes 0.2, which is 3.2 of the 16 cells.
      texels[size_t(y + 1) * width + x + 1][0] =
          float(depths.bytes[size_t(y) * depths.width + x]) / 255;
    }
  }
  return Texture::from_data(TexelFormat::RGBA16F, width, height, texels.data());
}

GroundStage wanted_stage() {
  const char* text = std::getenv("W3_STAGE");
  // Text that is no number reads as 0 and becomes the first stage; numbers above the last become
  // the last.
  return text ? GroundStage(std::clamp(std::atoi(text), 1, int(GroundStage::ALL)))
              : GroundStage::ALL;
}

}  // namespace

std::vector<GroundPart> ground_parts(const DuelMap& map, const DuelAtlas& atlas, Vec2 sheet,
                                     GroundStage stage) {
  return GroundBuilder(map, atlas, sheet, stage).build();
}

Resources World3dGround::resources() {
  Resources files{{World3dLayer::SHEET, PictureUse::TAPPED},  // fires look for places in it
                  {LAYERS, PictureUse::SCALED_DATA},
                  {WAVES, PictureUse::SCALED_DATA},
                  {BLOTCH, PictureUse::SCALED_DATA}};
  for (const std::string_view variant : VARIANTS) {
    // The constructor loads its materials by the same names without the ending, so both must
    // change together.
    files.emplace_back(std::string(SHADER) + std::string(variant) + ".glsl");
  }
  return files;
}

World3dGround::World3dGround(const DuelMap& map, const World3dShadows& shadows)
    : sheet_(Texture::load(World3dLayer::SHEET)) {
  // Without the sheet, or below without one of the materials, no part is added and the element
  // draws nothing.
  if (!sheet_) return;
  const TextureRef depths = depth_picture(map);
  std::array<MaterialRef, std::size(VARIANTS)> materials;
  for (size_t kind = 0; kind < materials.size(); ++kind) {
    MaterialRef& material = materials[kind];
    material = Material::load(std::string(SHADER) + std::string(VARIANTS[kind]));
    if (!material) return;
    material->set("layers", Texture::load(LAYERS, PictureUse::SCALED_DATA));
    material->set("water", Texture::load(WAVES, PictureUse::SCALED_DATA));
    material->set("blotch", Texture::load(BLOTCH, PictureUse::SCALED_DATA));
    material->set("shore_depth", depths);
    // The rectangle grows by half a cell, which is the one texel of border in the depth picture.
    // Without a lake a unit square stands in.
    material->set("depth_rect", map.lake.value_or(Rect{0, 0, 1, 1}).grown(1.0 / DEPTH_PX));
    material->set("depth_cells", float(DEPTH_CELLS));
    shadows.bind(*material);
  }
  // The order of the parts is kept, as later ones cover earlier ones.
  for (GroundPart& part :
       ground_parts(map, World3dLayer::atlas(), sheet_->size(), wanted_stage())) {
    parts_.push_back({std::make_shared<Mesh>(std::move(part.mesh)), materials[size_t(part.kind)]});
  }
}

void World3dGround::on_draw(Canvas& canvas) {
  for (const Part& part : parts_) {
    canvas.set_material(part.material);
    canvas.mesh(part.mesh, sheet_);
  }
}

}  // namespace kelbrin
