#include "terrain/plateau_edges.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <utility>

#include "core/hashes.h"
#include "core/projection.h"

namespace kelbrin::PlateauEdges {

using namespace PlateauCases;

namespace {

constexpr uint32_t RUN_CHANCE = 45;  // percent of the fitting tiles where a run of modules begins

// A module with its name. Lists of them are in the order of names.
using Variant = std::pair<std::string_view, const EdgeArt*>;
using Variants = std::vector<Variant>;

Variants without(Variants variants, bool EdgeArt::* property) {
  std::erase_if(variants, [=](const Variant& variant) { return variant.second->*property; });
  return variants;
}

// Only those with a property, where that is wanted and there are any; else only those without it.
Variants parted(const Variants& variants, bool EdgeArt::* property, bool wanted) {
  Variants with = variants;
  std::erase_if(with, [=](const Variant& variant) { return !(variant.second->*property); });
  return wanted && !with.empty() ? with : without(variants, property);
}

// The module that the map file asks for, or its twin with stones at the foot; else one by the
// tile's place.
const Variant& pick(const IsoV2MapData& map, const Variants& variants, const TierTile& tile) {
  if (const std::string_view wish = map.edge(edge_key(tile.tile, tile.level)); !wish.empty()) {
    for (const std::string& name : {std::string(wish), std::string(wish) + "_scree"}) {
      const auto found = std::ranges::find(variants, name, &Variant::first);
      if (found != variants.end()) return *found;
    }
  }
  const Cell origin = Cell::of(tile.origin);
  const int64_t seed =
      floor_div(origin.x, 2) * 7 + floor_div(origin.y, 2) * 13 + int64_t(tile.level) * 31;
  return variants[size_t(modulo(seed, int64_t(variants.size())))];
}

class Builder {
 public:
  Builder(const IsoV2Terrain& terrain, const IsoV2PlateauTier& tier, const PlateauArtSet& art)
      : terrain_(terrain), tier_(tier), art_(art) {}

  std::vector<IsoObject> build() {
    const std::vector<PlacedPiece> placed = pieces(terrain_.map, tier_, art_);
    for (const PlacedPiece& piece : placed) {
      for (const PieceArt::Tile& part : piece.art->tiles)
        taken_[key(piece.tile + part.offset)] = "";
    }
    find_runs();
    using Part = TierTile::Part;
    for (const TierTile& tile : tier_.tiles()) {
      if (tile.part == Part::FULL) add_cliff(tile);
    }
    for (const TierTile& tile : tier_.tiles()) {
      if (tile.part == Part::END) add_ramp_wall(tile);
    }
    for (const PlacedPiece& piece : placed) {
      const Vec2 origin = tier_.tile_origin(piece.tile);
      add(piece.name, piece.art->picture, origin, piece.tile).foot = origin + piece.art->foot;
    }
    return std::move(objects_);
  }

 private:
  static std::pair<int, int> key(Cell tile) { return {tile.x, tile.y}; }

  // Does the water come near a tile?
  bool wet(const TierTile& tile) const {
    for (int y = -1; y <= 2; ++y) {
      for (int x = -1; x <= 2; ++x) {
        const Vec2 centre = tile.origin + Vec2{x + 0.5, y + 0.5};
        if (terrain_.water.water_depth(centre) > -0.5) return true;
      }
    }
    return false;
  }

  // ── Runs: modules that belong side by side ────────────────────────────────────────────────────

  bool may_run(Cell at, int kind) const {
    const TierTile* tile = tier_.tile(at);
    return tile && tile->part == TierTile::Part::FULL && tile->kind == kind &&
           !taken_.contains(key(at)) && !tier_.line_end(*tile) && !tier_.falls_at(at) &&
           !tier_.under_bridge(at) && !wet(*tile);
  }

  void find_runs() {
    std::map<int, Variants> runs;  // first modules by case
    for (const auto& [name, edge] : art_.edges) {
      if (!edge.piece.empty() && edge.part == 0) runs[edge.kind].emplace_back(edge.piece, &edge);
    }
    if (runs.empty() || tier_.level() != 1) return;
    for (const TierTile& tile : tier_.tiles()) {
      const auto of_case = runs.find(tile.kind);
      if (of_case == runs.end() || !may_run(tile.tile, tile.kind)) continue;
      const uint32_t roll = number_hash(tile.tile.x, tile.tile.y, tier_.level());
      if (roll % 100 < RUN_CHANCE) begin_run(tile, of_case->second, roll / 100);
    }
  }

  // The first run from a rolled one on that has room and does not follow itself.
  void begin_run(const TierTile& tile, const Variants& runs, size_t rolled) {
    const Cell step = tile.kind == 9 ? Cell{0, 1} : Cell{1, 0};
    const auto before = taken_.find(key(tile.tile - step));
    for (size_t i = 0; i < runs.size(); ++i) {
      const auto& [name, first] = runs[(rolled + i) % runs.size()];
      const std::string part = std::string(name) + "_p";
      if (before != taken_.end() && before->second.starts_with(part)) continue;
      std::vector<Cell> tiles = {tile.tile};
      while (int(tiles.size()) < first->parts) tiles.push_back(tiles.back() + step);
      if (!std::ranges::all_of(tiles, [&](Cell at) { return may_run(at, tile.kind); })) continue;
      for (size_t k = 0; k < tiles.size(); ++k) taken_[key(tiles[k])] = part + std::to_string(k);
      return;
    }
  }

  // ── Modules ───────────────────────────────────────────────────────────────────────────────────

  // Those that close a cliff line on a side; with 0 those that go on.
  Variants of_case(int kind, char low) const {
    Variants variants;
    for (const auto& [name, edge] : art_.edges) {
      const bool fits = low ? edge.tail && edge.low == low : !edge.tail;
      if (edge.kind == kind && edge.piece.empty() && fits) variants.emplace_back(name, &edge);
    }
    return variants;
  }

  // Plants and stones keep away from the water, and only the first tier stands in it.
  Variants for_ground(Variants variants, const TierTile& tile, bool stones) const {
    const bool by_water = wet(tile), lowest = tier_.level() == 1;
    if (by_water || !lowest) variants = without(std::move(variants), &EdgeArt::bush);
    variants = parted(variants, &EdgeArt::water, by_water && lowest);
    return parted(variants, &EdgeArt::scree, stones && has_dry_foot(variants, tile));
  }

  bool has_dry_foot(const Variants& variants, const TierTile& tile) const {
    if (tier_.flat() || tier_.under_bridge(tile.tile)) return false;
    for (const auto& [name, edge] : variants) {
      for (const Cell offset : edge->scree_cells) {
        if (terrain_.is_water(Cell::of(tile.origin) + offset)) return false;
      }
    }
    return true;
  }

  // ── Records ───────────────────────────────────────────────────────────────────────────────────

  IsoObject& add(std::string_view name, const CliffPicture& picture, Vec2 origin, Cell tile) {
    objects_.push_back({.kind = "edge",
                        .name = std::string(name),
                        .texture = Texture::load(picture.file),
                        .anchor = picture.anchor,
                        .anchor_at = origin,
                        .scale = art_.scale,
                        .lift = tier_.base(),
                        .cells = {},
                        .tile = tile,
                        .level = tier_.level()});
    return objects_.back();
  }

  IsoObject& add(const TierTile& tile, std::string_view name, const EdgeArt& art,
                 const CliffPicture& picture) {
    IsoObject& object = add(name, picture, tile.origin, tile.tile);
    object.away = faces_away(art.normal);
    object.fall = tier_.falls_at(tile.tile);
    object.foot = tile.origin + art.foot;
    if (tier_.flat() && object.away) {  // the ridge's far sides lie on the ground behind it
      object.foot = near_foot(edge_path(tile), art.normal);
      object.lift -= sink(art.normal, true);
    }
    object.behind = layer(tile, object.foot, art.normal);
    return object;
  }

  // Cliffs with water falling over them lie under it, in the layer of their own tier. Others are
  // drawn before a higher tier that hides any of them.
  int layer(const TierTile& tile, Vec2 foot, Vec2 normal) const {
    if (tier_.under_bridge(tile.tile)) return IsoV2Objects::UNDER_DECK;
    if (tier_.flat()) return edge_layer(normal, true);
    if (!faces_away(normal) && tier_.falls_at(tile.tile)) return tier_.level();
    for (const IsoV2PlateauTier& tier : std::views::reverse(terrain_.plateau.tiers())) {
      if (tier.level() <= tier_.level()) break;
      for (const double lift : {tier_.base(), tier_.top()}) {
        if (tier.hides(IsoV2Math::project(foot, lift), lift)) return tier.level();
      }
    }
    return 0;
  }

  void add_cliff(const TierTile& tile) {
    const auto taken = taken_.find(key(tile.tile));
    const EdgeArt* part = taken == taken_.end() ? nullptr : art_.edge(taken->second);
    if (taken != taken_.end() && taken->second.empty()) return;

    const char end = tier_.line_end(tile);
    Variants variants = end ? of_case(tile.kind, end) : Variants();
    const bool tail = !variants.empty();
    if (!tail) variants = of_case(tile.kind, 0);
    variants = for_ground(std::move(variants), tile, true);
    if (variants.empty() && !part) return;
    const auto [name, art] =
        part ? Variant(taken->second, part) : pick(terrain_.map, variants, tile);
    if (faces_away(art->normal) && tier_.falls_at(tile.tile)) return;

    IsoObject& object = add(tile, name, *art, art->picture);
    object.face_rims = tier_.face_rims(tile);
    object.occluders = tier_.occluders(tile);
    if (tier_.flat() || tail) return;
    if (art->filled_behind) object.backing = tier_.backing(tile, art->normal);
    object.turf = tier_.turf(tile);
  }

  // A wall beside a ramp. Where only a corner of it is left, its neighbour runs on.
  void add_ramp_wall(const TierTile& tile) {
    const bool straight = is_straight(tile.kind);
    if (taken_.contains(key(tile.tile))) return;
    if (!straight && std::max(tile.cliff[0], tile.cliff[2]) < HEIGHT / 2) return;
    Variants variants = without(of_case(tile.kind, 0), &EdgeArt::not_on_ramps);
    variants = for_ground(std::move(variants), tile, false);
    if (variants.empty()) return;
    const auto [name, art] = pick(terrain_.map, variants, tile);

    const CliffPicture& picture = art->without_rim ? *art->without_rim : art->picture;
    IsoObject& object = add(tile, name, *art, picture);
    if (object.behind == 0 && !object.away && leads_away(tile)) object.behind = tier_.level();
    if (straight) {
      object.wedge = wedge(tile, art->normal, picture);
      // The rim comes to lie below the picture's own lower border.
      if (object.away && object.texture) {
        const Vec2 size = object.texture->size();
        object.region = {0, 0, size.x, size.y + HEIGHT * IsoV2Math::LEVEL_HEIGHT / art_.scale};
      }
    } else if (!object.away) {
      object.floor_line = floor_line(tile, picture);
      object.face_rims = tier_.face_rims(tile);
    }
  }

  // Is it the side of an outer ramp that runs down behind the plateau, whose top then hides it?
  bool leads_away(const TierTile& tile) const {
    return std::ranges::any_of(CORNER, [&](Cell corner) {
      const TierRamp* ramp = tier_.ramp_of(tile.tile + corner);
      return ramp && !ramp->internal && faces_away(ramp->dir);
    });
  }

  // The foot of the half that stands at a ramp, from the tile's border to its middle.
  std::optional<std::array<Vec2, 2>> floor_line(const TierTile& tile,
                                                const CliffPicture& picture) const {
    const Vec2 end = tile.cliff[0] < tile.cliff[2] ? tile.a : tile.b;
    const Vec2 middle = tile.origin + Vec2{1, 1}, along = end - middle;
    for (int k = 0; k < 4; ++k) {
      const TierRamp* ramp = tier_.ramp_of(tile.tile + CORNER[k]);
      if (!ramp || tile.kind >> k & 1) continue;
      Vec2 out{along.y, -along.x};
      if (out.dot(CORNER_AT[k] - Vec2{1, 1}) < 0) out = -out;
      if (faces_away(out)) return {};
      const auto foot = [&](Vec2 point) {
        const Vec2 at = point - tile.origin + out * DROP;
        return picture.anchor +
               IsoV2Math::project(at, ramp_floor(*ramp, point) - tile.base) / art_.scale;
      };
      return std::array{foot(end), foot(middle)};
    }
    return {};
  }

  CliffWedge wedge(const TierTile& tile, Vec2 normal, const CliffPicture& picture) const {
    const auto rim = [&](Vec2 end, double height) {
      return picture.anchor + IsoV2Math::project(end - tile.origin, height) / art_.scale;
    };
    const Vec2 out = IsoV2Math::project(normal * DROP) / art_.scale;
    const Vec2 down = -IsoV2Math::project({}, HEIGHT) / art_.scale;
    return {.rim_from = {rim(tile.a, HEIGHT), rim(tile.b, HEIGHT)},
            .rim_to = {rim(tile.a, tile.rim[0] - tile.base), rim(tile.b, tile.rim[1] - tile.base)},
            .face = out + down,
            .face_down = down,
            .cliff = Vec2{tile.cliff[0], tile.cliff[2]} / HEIGHT};
  }

  const IsoV2Terrain& terrain_;
  const IsoV2PlateauTier& tier_;
  const PlateauArtSet& art_;
  // Tiles whose module is settled: that of a run, or nothing under a piece of several tiles.
  std::map<std::pair<int, int>, std::string> taken_;
  std::vector<IsoObject> objects_;
};

}  // namespace

std::vector<IsoObject> objects(const IsoV2Terrain& terrain, const IsoV2PlateauTier& tier,
                               const PlateauArtSet& art) {
  return Builder(terrain, tier, art).build();
}

std::vector<PlacedPiece> pieces(const IsoV2MapData& map, const IsoV2PlateauTier& tier,
                                const PlateauArtSet& art) {
  std::vector<PlacedPiece> placed;
  if (tier.level() != 1) return placed;
  for (const auto& [at, name, numbers, flag] : map.list("pieces")) {
    const auto found = art.pieces.find(name);
    if (found == art.pieces.end()) continue;
    const bool fits =
        std::ranges::all_of(found->second.tiles, [&, at = at](const PieceArt::Tile& part) {
          const TierTile* tile = tier.tile(at + part.offset);
          return tile && tile->part == TierTile::Part::FULL && tile->kind == part.kind;
        });
    if (fits) placed.push_back({found->first, at, &found->second});
  }
  return placed;
}

std::string edge_key(Cell tile, int level) {
  std::string key = "t" + std::to_string(tile.x) + "_" + std::to_string(tile.y);
  if (level > 1) key += "@" + std::to_string(level);
  return key;
}

}  // namespace kelbrin::PlateauEdges
