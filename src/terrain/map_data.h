// The file that describes the generated base world: its land, water and bridges as layers of marks,
// and lists of what stands there. Every entry may be missing; its reader then takes what is built
// in.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/failure.h"
#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin {

// Rows of marks, one letter for each square of 2 × 2 cells of the map. "Square" means such a place
// of the layer, counted from its origin. The layers of one map lie on one lattice.
struct GridLayer {
  Cell origin;  // in cells of the map
  std::vector<std::string> mask;

  // '.' beyond the rows.
  char at(Cell square) const {
    if (square.y < 0 || square.x < 0 || size_t(square.y) >= mask.size()) return '.';
    const std::string& row = mask[size_t(square.y)];
    return size_t(square.x) < row.size() ? row[size_t(square.x)] : '.';
  }
  Cell square_at(Vec2 point) const {
    return Cell::of((point - Vec2{double(origin.x), double(origin.y)}) / 2);
  }
  char under(Vec2 point) const { return at(square_at(point)); }
  // The north corner of a square, and its middle, on the map.
  Cell corner(Cell square) const { return {origin.x + 2 * square.x, origin.y + 2 * square.y}; }
  Vec2 centre(Cell square) const {
    const Cell at = corner(square);
    return {at.x + 1.0, at.y + 1.0};
  }
  // The first row tells the width, the longest one where every mark has to be seen.
  Cell size() const { return {mask.empty() ? 0 : int(mask[0].size()), int(mask.size())}; }
  int longest_row() const;
  bool operator==(const GridLayer&) const = default;
};

class IsoV2MapData {
 public:
  static constexpr std::string_view PATH = "iso_v2/map/base_world.json";
  // What "--map-file=" names, else the packaged file. Paths are full, or relative to the folder
  // that the program was started in.
  static std::string file_path();
  // A missing or broken file makes a map without entries.
  static IsoV2MapData read(const std::string& path = file_path());

  IsoV2MapData() = default;
  // Keeps numbers and texts, nothing of the dictionary: many threads may read one map.
  explicit IsoV2MapData(const View<>& entries);

  // Was the map drawn from cells? Then it lists everything itself.
  bool from_cells() const { return from_cells_; }
  // Null without such a layer. One without rows is a layer all the same: it says that nothing is
  // there.
  const GridLayer* grid(std::string_view key) const;

  // What stands on a cell: a picture or a mark by its name, a size or a variant in numbers.
  struct Row {
    Cell cell;  // off the map when the row names none
    std::string name;
    Vec2 numbers;
    bool flag = false;
  };
  bool has(std::string_view key) const { return lists_.contains(key); }
  std::span<const Row> list(std::string_view key) const;
  // Cells marked with a letter: "s" and "S" rocks, "t" trees, "u" bushes, "c" reeds.
  std::vector<Cell> marks(char kind) const;

  std::optional<Cell> slot(std::string_view id) const;
  // The cliff picture chosen by hand for a tile; empty where none is.
  std::string_view edge(std::string_view tile_key) const;
  // Changes with anything in the file.
  const std::string& digest() const { return digest_; }

  // The same map with one other plateau in place of all its own.
  IsoV2MapData with_plateau(GridLayer plateau) const;

  // Writes a map in a layout that people can edit.
  static Failure save(const View<>& entries, const std::string& path = file_path());

 private:
  template <class T>
  using Named = std::map<std::string, T, std::less<>>;

  bool from_cells_ = false;
  std::string digest_;
  Named<GridLayer> layers_;
  Named<std::vector<Row>> lists_;
  Named<Cell> slots_;
  Named<std::string> edges_;
};

}  // namespace kelbrin
