#include "terrain/views/falls.h"

#include <algorithm>
#include <array>
#include <map>

#include "core/projection.h"
#include "terrain/terrain.h"

namespace kelbrin::Falls {

namespace {

constexpr int SPLIT = 4;        // faces of an edge
constexpr double BESIDE = 0.8;  // cells from the edge to the water above and below it
constexpr double CELL_PX = 32;  // height of a level, and of a cell of curtain
constexpr double BAND_FROM = 0.35, BAND_TO = 0.65;    // of the picture's own length, repeats
constexpr double ABOVE = 40, BELOW = 310, CREST = 6;  // rows round the crest line
constexpr double ACROSS_OVERLAP = 24, DOWN_OVERLAP = 30;

// Ends within an eighth of a cell meet, if their faces look the same way.
using End = std::array<int64_t, 3>;
End end_of(Vec2 point, bool away) {
  return {std::llround(point.x * 8), std::llround(point.y * 8), away};
}

}  // namespace

std::vector<Face> faces(const IsoV2Terrain& terrain) {
  std::vector<Face> found;
  for (const IsoV2PlateauTier& tier : terrain.plateau.tiers()) {
    for (const TierTile& tile : tier.tiles()) {
      if (tile.part != TierTile::Part::FULL || !tier.falls_at(tile.tile)) continue;
      const Vec2 normal = PlateauCases::case_normal(tile.kind);
      const std::vector<Vec2> path = PlateauCases::edge_path(tile);
      for (size_t i = 0; i + 1 < path.size(); ++i) {
        for (int k = 0; k < SPLIT; ++k) {
          const Vec2 a = path[i].lerp(path[i + 1], double(k) / SPLIT),
                     b = path[i].lerp(path[i + 1], double(k + 1) / SPLIT), middle = a.lerp(b, 0.5);
          const Vec2 beside = normal * BESIDE;
          if (!terrain.in_water(middle + beside) || !terrain.in_water(middle - beside)) continue;
          found.push_back({.a = a,
                           .b = b,
                           .normal = normal,
                           .top = tier.flat() ? PlateauCases::HEIGHT : tier.top(),
                           .low = tier.flat() ? 0 : tier.base(),
                           .away = PlateauCases::faces_away(normal),
                           .flat = tier.flat(),
                           .level = tier.level()});
        }
      }
    }
  }
  return found;
}

std::vector<Face> chains(std::span<const Face> faces) {
  std::map<End, std::vector<size_t>> meeting;
  for (size_t i = 0; i < faces.size(); ++i) {
    meeting[end_of(faces[i].a, faces[i].away)].push_back(i);
    meeting[end_of(faces[i].b, faces[i].away)].push_back(i);
  }
  std::vector<bool> taken(faces.size());
  std::vector<Face> result;
  const auto follow = [&](size_t next, Vec2 at) {
    const size_t first = result.size();
    double length = 0;
    while (next < faces.size()) {
      taken[next] = true;
      Face& face = result.emplace_back(faces[next]);
      if (face.a.distance(at) > 0.01) std::swap(face.a, face.b);
      at = face.b;
      length += face.a.distance(face.b);
      const std::vector<size_t>& here = meeting[end_of(at, face.away)];
      const auto free = std::ranges::find_if(here, [&](size_t i) { return !taken[i]; });
      next = free == here.end() ? faces.size() : *free;
    }
    double before = 0;
    for (size_t i = first; i < result.size(); ++i) {
      Face& face = result[i];
      face.run = length;
      face.u0 = before / length;
      before += face.a.distance(face.b);
      face.u1 = before / length;
    }
  };
  const auto ends_at = [&](const Face& face, Vec2 point) {
    return meeting[end_of(point, face.away)].size() == 1;
  };
  // Open chains from one of their ends, then what closes to a ring.
  for (size_t i = 0; i < faces.size(); ++i) {
    if (taken[i]) continue;
    if (ends_at(faces[i], faces[i].a)) {
      follow(i, faces[i].a);
    } else if (ends_at(faces[i], faces[i].b)) {
      follow(i, faces[i].b);
    }
  }
  for (size_t i = 0; i < faces.size(); ++i) {
    if (!taken[i]) follow(i, faces[i].a);
  }
  return result;
}

std::vector<Run> runs(std::span<const Face> chained) {
  std::vector<Run> result;
  for (const Face& face : chained) {
    if (face.away) continue;
    if (!result.empty()) {
      Run& last = result.back();
      if (last.normal == face.normal && last.b.distance(face.a) < 0.01 && last.top == face.top) {
        last.b = face.b;
        continue;
      }
    }
    result.push_back({face.a, face.b, face.normal, face.top, face.low, face.flat, face.level});
  }
  return result;
}

// ── The painted curtain ──────────────────────────────────────────────────────────────────────────

Kit Kit::read(const View<>& from) {
  const Views<> rect = from.list("rect"), crest = from.list("crest"),
                across = from.list("curtain_x");
  return {.rect = {rect[0].num(), rect[1].num(), rect[2].num() - rect[0].num(),
                   rect[3].num() - rect[1].num()},
          .crest = {crest[0].num(), crest[1].num()},
          .slope = from.num("slope"),
          .left = across[0].num(),
          .right = across[1].num(),
          .height = from.num("curtain_h")};
}

std::vector<Slice> slices(const Span& picture, double length, double overlap) {
  const auto [start, low, high, end] = picture;
  const double natural = high - low, band = natural * (BAND_TO - BAND_FROM);
  const double half = std::min(length, natural) / 2, lap = std::min(overlap, half);
  const auto whole = [&](double from, double to, double shift) {
    return Slice{from, to, from - low + shift, to - low + shift};
  };
  if (std::abs(length - natural) < 0.01) return {whole(start, end, 0)};
  if (length > natural && band <= lap) {
    const double stretch = length / natural;
    return {{start, end, (start - low) * stretch, (end - low) * stretch}};
  }
  std::vector<Slice> result;
  // Each slice but the first fades in over the one before it.
  const auto add = [&](double from, double to, double shift) {
    Slice fading = whole(from, from + lap, shift);
    fading.seen_from = 0;
    result.push_back(fading);
    result.push_back(whole(from + lap, to, shift));
  };
  result.push_back(whole(start, low + half + lap / 2, 0));
  const double until = length - half, from = low + natural * BAND_FROM;
  for (double at = half; at < until - 0.01;) {
    const double width = std::min(band - lap, until - at);
    add(from - lap / 2, from + width + lap / 2, at - (from - low));
    at += width;
  }
  add(high - half - lap / 2, end, length - natural);
  return result;
}

void add_curtain(Triangles& mesh, const Kit& kit, const Run& run, double drop, bool crest_only) {
  Vec2 left = IsoV2Math::project(run.a, run.top), right = IsoV2Math::project(run.b, run.top);
  if (left.x > right.x) std::swap(left, right);
  // The picture's crest falls to the right: along an edge that rises it is mirrored.
  const bool mirrored = right.y < left.y;
  const Vec2 start = mirrored ? right : left;
  const double side = mirrored ? -1 : 1;
  const std::vector<Slice> columns =
      slices({kit.rect.x, kit.left, kit.right, kit.rect.right()}, right.x - left.x, ACROSS_OVERLAP);
  const std::vector<Slice> rows =
      slices({-ABOVE, 0, kit.height, BELOW}, (run.top - run.low + drop) * CELL_PX, DOWN_OVERLAP);
  for (Slice row : rows) {
    if (crest_only) {
      if (row.from >= CREST) continue;
      if (row.to > CREST) {
        row.end = row.at + (CREST - row.from) * (row.end - row.at) / (row.to - row.from);
        row.to = CREST;
      }
    }
    for (const Slice& column : columns) {
      const auto first = uint32_t(mesh.vertices.size());
      const auto corner = [&](double x, double across, float seen, double depth, double down) {
        const Vec2 at = start + Vec2{side * across, across * kit.slope + down};
        const double y = kit.crest.y + (x - kit.crest.x) * kit.slope + depth;
        mesh.vertices.push_back({float(at.x),
                                 float(at.y),
                                 float((x - kit.rect.x) / kit.rect.w),
                                 float((y - kit.rect.y) / kit.rect.h),
                                 {1, 1, 1, seen}});
      };
      corner(column.from, column.at, column.seen_from * row.seen_from, row.from, row.at);
      corner(column.to, column.end, column.seen_to * row.seen_from, row.from, row.at);
      corner(column.to, column.end, column.seen_to * row.seen_to, row.to, row.end);
      corner(column.from, column.at, column.seen_from * row.seen_to, row.to, row.end);
      for (const uint32_t k : {0, 1, 2, 0, 2, 3}) mesh.indices.push_back(first + k);
    }
  }
}

}  // namespace kelbrin::Falls
