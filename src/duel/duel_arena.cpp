/*
 * Builds the character grid of a duel map in two layers: GroundMarks lays down the terrain, then
 * stamp writes the cells of the objects over it. object resolves an id and a stage to blocking
 * layers and an atlas frame, cells_of turns those into cells, and stamp marks them, so a single
 * object can also be stamped into an existing grid. Where two writes meet, the later one wins.
 */
#include "duel/duel_arena.h"

#include "core/format.h"
#include "core/log.h"
#include "duel/duel_map.h"
#include "duel/world3d_map.h"

namespace kelbrin::DuelArena {

namespace {

constexpr Cell SIDES[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};

// Corner and size are cut to whole numbers, each on its own.
CellRect whole_rect(const Rect& rect, int size) {
  const CellRect cut{static_cast<int>(to_whole(rect.x)), static_cast<int>(to_whole(rect.y)),
                     static_cast<int>(to_whole(rect.w)), static_cast<int>(to_whole(rect.h))};
  return cut.clipped({0, 0, size, size});
}

class GroundMarks {
 public:
  // The order decides the result. Land covers the lake, and tops cover the land. Decks are raised
  // before open_tops, so that a top joined to a deck has no rim there, but painted open after it,
  // so that they can be driven on up to their edges. mark_drops comes last because it looks for
  // high cells that ended up open.
  GroundMarks(const DuelMap& map, const DuelAtlas& atlas)
      : map_(map),
        size_(map.size),
        marks_(static_cast<size_t>(size_) * size_, MARK_OPEN),
        high_(marks_.size()) {
    if (map.lake) paint(*map.lake, MARK_WATER);
    for (const Rect& land : map.land) paint(land, MARK_LEDGE);
    for (const Rect& top : map.tops) {
      paint(top, MARK_LEDGE);
      raise(top);
    }
    const std::vector<Deck> decks = World3dMap::decks_of(map, atlas);
    for (const Deck& deck : decks) raise(deck.area);
    open_tops();
    for (const Deck& deck : decks) paint(deck.area, MARK_OPEN);
    mark_drops();
  }
  // Moves the text out, so it can be taken only once; ground does so from a temporary.
  std::string take() { return std::move(marks_); }

 private:
  size_t index(Cell c) const { return static_cast<size_t>(c.y) * size_ + c.x; }
  bool inside(Cell c) const { return c.x >= 0 && c.y >= 0 && c.x < size_ && c.y < size_; }
  void paint(const Rect& rect, char mark) {
    whole_rect(rect, size_).each([&](Cell c) { marks_[index(c)] = mark; });
  }
  void raise(const Rect& rect) {
    whole_rect(rect, size_).each([&](Cell c) { high_[index(c)] = 1; });
  }
  // Tanks keep off the rim of high ground.
  void open_tops() {
    CellRect{0, 0, size_, size_}.each([&](Cell c) {
      if (!high_[index(c)]) return;
      // With a rim of 2, one low or outside cell among the two next cells in any of the four
      // directions leaves this cell's mark as it was. The return ends this cell only, not the walk
      // over the map.
      for (const Cell side : SIDES) {
        for (int step = 1; step <= map_.rim; ++step) {
          const Cell near{c.x + side.x * step, c.y + side.y * step};
          if (!inside(near) || !high_[index(near)]) return;
        }
      }
      marks_[index(c)] = MARK_OPEN;
    });
  }
  void mark_drops() {
    CellRect{0, 0, size_, size_}.each([&](Cell c) {
      if (!high_[index(c)] || marks_[index(c)] != MARK_OPEN) return;
      for (const Cell side : SIDES) {
        const Cell near = c + side;
        // Water and open ground beside a height keep their marks. A drop is never itself high, so
        // what is changed here cannot make further drops.
        if (inside(near) && !high_[index(near)] && marks_[index(near)] == MARK_LEDGE) {
          marks_[index(near)] = MARK_DROP;
        }
      }
    });
  }

  const DuelMap& map_;
  int size_;
  std::string marks_;
  std::vector<uint8_t> high_;
};

// Whatever does not stop movement becomes MARK_SHOT, so it must not be asked about layers that
// block nothing; cells_of gives no cells for those.
char mark_of(ObjectLayers layers) {
  if (layers.move) return layers.shot ? MARK_ROCK : MARK_LEDGE;
  return MARK_SHOT;
}

}  // namespace

std::string ground(const DuelMap& map, const DuelAtlas& atlas) {
  return GroundMarks(map, atlas).take();
}

std::vector<std::string> build(const DuelMap& map, const DuelAtlas& atlas) {
  std::string marks = ground(map, atlas);
  for (const ArenaObject& object : map.objects(atlas)) stamp(marks, map.size, object);
  std::vector<std::string> rows;
  for (int y = 0; y < map.size; ++y)
    rows.push_back(marks.substr(static_cast<size_t>(y) * map.size, map.size));
  return rows;
}

ArenaObject object(const DuelAtlas& atlas, const std::string& id, Cell cell, int n, int stage,
                   int turn) {
  // Starts as a single cell without a frame. If it is returned like that, cells_of finds nothing
  // to block.
  ArenaObject result{.id = id,
                     .n = n,
                     .stage = stage,
                     .turn = turn,
                     .layers = World3dObjects::block(id, stage),
                     .box = {cell.x, cell.y, 1, 1}};
  const std::string frame = World3dObjects::frame(id, stage);
  if (frame.empty()) return result;
  const AtlasFrame* found = atlas.find(frame);
  if (!found) {
    log_error("duel", fill("DuelArena: кадра «%s» нет в атласе", {frame}));
    return result;
  }
  // Points into the atlas, which must therefore outlive the object. The box is sized by the turned
  // variant, while its corner stays at the given cell.
  result.frame = &found->turned(turn);
  result.box.w = result.frame->width();
  result.box.h = result.frame->height();
  return result;
}

std::vector<Cell> cells_of(const ArenaObject& object) {
  std::vector<Cell> cells;
  if (!object.layers.any() || !object.frame) return cells;
  // Listed cells count from the corner of the box: offset (1, 0) of an object at (5, 7) blocks (6,
  // 7).
  const Cell corner{object.box.x, object.box.y};
  for (const Cell offset : object.frame->cells) cells.push_back(corner + offset);
  if (cells.empty()) object.box.each([&](Cell cell) { cells.push_back(cell); });
  return cells;
}

void stamp(std::string& marks, int size, const ArenaObject& object, std::optional<CellRect> area) {
  // Clipped to the grid even when an area is given, because the index below relies on it; cells
  // that hang over the border are skipped.
  const CellRect allowed = area ? area->clipped({0, 0, size, size}) : CellRect{0, 0, size, size};
  for (const Cell cell : cells_of(object)) {
    if (allowed.contains(cell))
      marks[static_cast<size_t>(cell.y) * size + cell.x] = mark_of(object.layers);
  }
}

}  // namespace kelbrin::DuelArena
