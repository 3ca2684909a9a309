#include "terrain/volume.h"

#include <algorithm>

namespace kelbrin {

IsoV2Volume IsoV2Volume::from_data(const View<>& data) {
  IsoV2Volume volume{.id = data.text("id")};
  const Views<> size = data.list("size"), anchor = data.list("anchor");
  for (size_t i = 0; i < 3; ++i) volume.size[i] = int(size[i].whole());
  volume.anchor = {int(anchor[0].whole()), int(anchor[1].whole())};
  for (const Value& value : data.list("parts")) {
    Part part{.blocks = {}, .more = value.dict().copy()};
    part.more.remove("cells");
    for (const Value& row : value.dict().list("cells")) {
      const Views<> block = row.list();
      part.blocks.push_back({.cell = {int(block[0].whole()), int(block[1].whole())},
                             .low = int(block[2].whole()),
                             .high = int(block[3].whole())});
    }
    volume.parts.push_back(std::move(part));
  }
  return volume;
}

bool IsoV2Volume::hits(const Rect& foot, double top) const {
  return std::ranges::any_of(parts, [&](const Part& part) {
    return std::ranges::any_of(part.blocks, [&](const Block& block) {
      const Cell cell = block.cell;
      return block.low < top && CellRect{cell.x, cell.y, 1, 1}.real().overlaps(foot);
    });
  });
}

bool IsoV2Volume::part_covers(const Part& part, const Rect& foot) {
  return std::ranges::any_of(part.blocks, [&foot](const Block& block) {
    const Cell cell = block.cell;
    const bool nearer = foot.right() <= cell.x || foot.bottom() <= cell.y,
               farther = cell.x + 1 <= foot.x || cell.y + 1 <= foot.y;
    return nearer || !farther;
  });
}

}  // namespace kelbrin
