#include "terrain/plateau_art.h"

#include <algorithm>

#include "core/point_of.h"

namespace kelbrin {

namespace {

constexpr int64_t FAR = 1000;  // no art reaches over more cells

int whole(const Value& value) {
  return int(std::clamp(value.whole(), -FAR, FAR));
}

Cell cell_of(const Value& value) {
  const Views<> pair = value.list();
  return {whole(pair[0]), whole(pair[1])};
}

std::vector<Cell> cells_of(const Views<>& list) {
  std::vector<Cell> cells;
  for (const Value& entry : list) cells.push_back(cell_of(entry));
  return cells;
}

std::optional<CliffPicture> picture_of(const View<>& from, std::string_view folder) {
  const std::string file = from.text("file");
  if (file.empty()) return {};
  return CliffPicture{std::string(folder) + file, point_of(from["anchor"])};
}

EdgeArt edge_of(const View<>& from, std::string_view folder, CliffPicture picture) {
  EdgeArt edge{.kind = whole(from["case"]),
               .picture = std::move(picture),
               .without_rim = picture_of(from.dict("notop"), folder),
               .foot = point_of(from["foot"]),
               .normal = point_of(from["normal"]),
               .water = from.flag("water"),
               .bush = from.flag("bush"),
               .scree = from.flag("scree"),
               .scree_cells = cells_of(from.list("scree_cells")),
               .not_on_ramps = from.has("end"),
               .filled_behind = from.view("h2") != "c",
               .piece = from.text("piece"),
               .part = whole(from["part"]),
               .parts = whole(from["parts"]),
               .a = point_of(from["a"]),
               .b = point_of(from["b"])};
  edge.tail = from.has("tail");
  if (const std::string_view low = from.view("low"); low.size() == 1) edge.low = low[0];
  if (from["number"].is_number()) edge.number = whole(from["number"]);
  if (const Views<> box = from.list("footprint"); box.size() == 4) {
    const Cell from_cell{whole(box[0]), whole(box[1])}, to{whole(box[2]), whole(box[3])};
    edge.footprint = {from_cell.x, from_cell.y, to.x - from_cell.x, to.y - from_cell.y};
  }
  return edge;
}

}  // namespace

PlateauArtSet PlateauArtSet::read(const View<>& set, std::string_view folder) {
  PlateauArtSet art;
  art.scale = std::max(set.num("scale", 1), 0.01);
  for (const auto& [name, value] : set.dict("edges")) {
    const View<> from = value.dict();
    if (auto picture = picture_of(from, folder)) {
      art.edges.emplace(name, edge_of(from, folder, std::move(*picture)));
    }
  }
  for (const auto& [name, value] : set.dict("pieces")) {
    const View<> from = value.dict();
    auto picture = picture_of(from, folder);
    const std::vector<Cell> offsets = cells_of(from.list("tiles"));
    const Views<> kinds = from.list("cases");
    if (!picture || offsets.empty() || kinds.size() != offsets.size()) continue;
    PieceArt piece{.picture = std::move(*picture), .foot = point_of(from["foot"])};
    for (size_t i = 0; i < offsets.size(); ++i) {
      piece.tiles.push_back({offsets[i], whole(kinds[int64_t(i)])});
    }
    art.pieces.emplace(name, std::move(piece));
  }
  return art;
}

const EdgeArt* PlateauArtSet::edge(std::string_view name) const {
  const auto found = edges.find(name);
  return found == edges.end() ? nullptr : &found->second;
}

const PieceArt* PlateauArtSet::piece(std::string_view name) const {
  const auto found = pieces.find(name);
  return found == pieces.end() ? nullptr : &found->second;
}

}  // namespace kelbrin
