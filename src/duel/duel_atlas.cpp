/*
 * Reads the description of the picture sheet into AtlasFrame records and answers lookups on them.
 * DuelAtlas::parse walks the top-level entries and has frame_of build a frame from each
 * dictionary, while edge, edge_bands and relief_cuts are reserved keys with their own readers.
 * Whole-cell values pass through small, and cuts out of range are dropped without stopping the
 * rest.
 */
#include "duel/duel_atlas.h"

#include <algorithm>

#include "core/point_of.h"

namespace kelbrin {

namespace {

// Footprints and offsets in the file are small; larger numbers would only waste memory.
constexpr int64_t MOST_CELLS = 64;

// Clamps in 64 bits before narrowing, so 5000000000 becomes 64 instead of wrapping.
int small(const Value& value) {
  return static_cast<int>(std::clamp<int64_t>(value.whole(), -MOST_CELLS, MOST_CELLS));
}
Rect rect_of(const Value& value) {
  const Views<> sides = value.list();
  return {sides[0].finite(), sides[1].finite(), sides[2].finite(), sides[3].finite()};
}

// All of the picture where the file has none.
std::vector<Vec2> outline_of(const View<>& data) {
  std::vector<Vec2> corners;
  for (const Value& corner : data.list("outline")) corners.push_back(point_of(corner));
  // Fewer than three corners enclose no area, so the rectangle of the picture replaces them,
  // clockwise from its top left corner.
  if (corners.size() >= 3) return corners;
  const Vec2 size = rect_of(data["region"]).size();
  return {{}, {size.x, 0}, size, {0, size.y}};
}

std::vector<CellCut> cuts_of(const Value& value) {
  std::vector<CellCut> cuts;
  for (const Value& entry : value.list()) {
    const Views<> row = entry.list();
    const int corner = small(row[2]), depth = small(row[3]);
    if (corner < 0 || corner > 3 || depth < 1 || depth > 4) continue;
    cuts.push_back({{small(row[0]), small(row[1])}, corner, depth});
  }
  return cuts;
}

// The nested frame is read with with_turned off, which ends the recursion after one level: a
// turned frame has no turned one of its own.
AtlasFrame frame_of(const View<>& data, bool with_turned = true) {
  // Region and offset are filled in either way, so drawable has to be taken from the types in the
  // data.
  AtlasFrame frame{.drawable = data["region"].is_list() && data["offset"].is_list(),
                   .region = rect_of(data["region"]),
                   .offset = point_of(data["offset"]),
                   .outline = outline_of(data),
                   .cuts = cuts_of(data["cuts"]),
                   .shot_cuts = cuts_of(data["shot_cuts"])};
  if (data["size"].is_list()) {
    const Views<> size = data.list("size");
    // At least 1 each way, so that no footprint is empty. Without a size, width() and height()
    // answer 1 themselves.
    frame.size = Vec2(std::max(1, small(size[0])), std::max(1, small(size[1])));
  }
  for (const Value& cell : data.list("cells")) {
    frame.cells.push_back({small(cell.list()[0]), small(cell.list()[1])});
  }
  // Stays unset without data, which tells a frame that is no deck from a deck at height 0.
  if (const View<> surface = data.dict("surface"); !surface.empty()) {
    frame.surface = {surface["top"].finite(), surface["lip"].finite()};
  }
  for (const Value& entry : data.list("parts")) {
    const View<> part = entry.dict();
    frame.parts.push_back({rect_of(part["region"]), point_of(part["offset"]), outline_of(part),
                           part["low"].finite(), part["high"].finite()});
  }
  if (with_turned && data["turned"].is_dict()) {
    frame.turned_frame = std::make_shared<const AtlasFrame>(frame_of(data.dict("turned"), false));
  }
  return frame;
}

}  // namespace

// The pointer leads into the map and is valid only while the atlas keeps that entry.
const AtlasFrame* DuelAtlas::find(std::string_view id) const {
  const auto found = frames.find(id);
  return found == frames.end() ? nullptr : &found->second;
}

// The largest step along either axis, plus one: cuts at (2, -3) and (1, 0) give 4, no cuts give 1.
// It is the larger step and not the sum, so it describes a square around the object.
int DuelAtlas::cut_reach() const {
  int reach = 0;
  for (const ReliefCut& cut : relief_cuts)
    reach = std::max({reach, std::abs(cut.dx), std::abs(cut.dy)});
  return reach + 1;
}

DuelAtlas DuelAtlas::parse(const View<>& data) {
  DuelAtlas atlas;
  for (const auto& [id, value] : data) {
    if (id == "edge" || id == "edge_bands" || id == "relief_cuts" || !value.is_dict()) continue;
    atlas.frames.emplace(id, frame_of(value.dict()));
  }
  const View<> edge = data.dict("edge"), bands = data.dict("edge_bands");
  // Edge pieces have a map of their own, so their ids may repeat those of ordinary frames.
  for (const auto& [id, value] : edge) atlas.edge.emplace(id, frame_of(value.dict()));
  atlas.edge_bands = {.slope = bands["slope"].finite(),
                      .foot = bands["foot"].finite(),
                      .safe = bands["safe"].finite(),
                      .rim = bands["rim"].finite(),
                      .round = bands["round"].finite()};
  for (const Value& entry : data.list("relief_cuts")) {
    const Views<> row = entry.list();
    const int depth = small(row[2]);
    if (depth >= 1 && depth <= 4)
      atlas.relief_cuts.push_back({small(row[0]), small(row[1]), depth});
  }
  return atlas;
}

}  // namespace kelbrin
