// Cliffs around plateaus, on small maps with decks of the packaged sheet.
#include "duel/world3d_edge.h"
#include "duel/world3d_layer.h"
#include "duel_fixture.h"

namespace kelbrin {
namespace {

using World3dEdge::Span;

class EdgeTest : public DuelTest {
 protected:
  static std::shared_ptr<DuelMap> plateau(const Rect& top, std::vector<Rect> decks = {}) {
    auto map = std::make_shared<DuelMap>();
    map->size = 64;
    map->level = 3;
    map->tops = {top};
    for (const Rect& area : decks) map->decks.push_back({area});
    return map;
  }
  // Shapes of the pieces with their base points, without the view's number.
  static std::string shapes(const std::vector<World3dEdge::Piece>& pieces) {
    std::string text;
    for (const auto& piece : pieces) {
      text += piece.name.substr(0, piece.name.find('_')) + "(" +
              std::to_string(std::lround(piece.at.x)) + "," +
              std::to_string(std::lround(piece.at.y)) + ") ";
    }
    return text;
  }
  const DuelAtlas& atlas = World3dLayer::atlas();
};

TEST_F(EdgeTest, pieces_close_the_cliff_except_where_decks_cross) {
  const Rect top(10, 20, 12, 10);
  EXPECT_EQ(shapes(World3dEdge::pieces(*plateau(top), top, atlas)),
            "cn(10,20) ne4(12,20) ne4(16,20) nw4(10,22) nw2(10,26) ce(22,20) cw(10,30) "
            "se4(22,22) se2(22,26) sw4(12,30) sw4(16,30) cs(22,30) ");
  const auto crossed = plateau(top, {{21, 24, 8, 2}});
  EXPECT_EQ(shapes(World3dEdge::pieces(*crossed, top, atlas)),
            "cn(10,20) ne4(12,20) ne4(16,20) nw4(10,22) nw2(10,26) ce(22,20) cw(10,30) "
            "se2(22,22) se2(22,26) sw4(12,30) sw4(16,30) cs(22,30) ");
  EXPECT_EQ(shapes(World3dEdge::under_decks(*crossed, top, atlas)), "se2(22,24) ");
  EXPECT_EQ(World3dEdge::deck_rims(*crossed, top), std::vector<Rect>{Rect(21, 24, 1, 2)});
}

TEST_F(EdgeTest, decks_that_overlap_make_one_gap) {
  const auto map = plateau({10, 20, 12, 10}, {{21, 25, 4, 3}, {20, 23, 4, 3}, {30, 22, 4, 9}});
  EXPECT_EQ(World3dEdge::gaps(*map, 22, 22, 27, true), (std::vector<Span>{{23, 27}}));
  EXPECT_TRUE(World3dEdge::gaps(*map, 10, 22, 27, true).empty());
}

TEST_F(EdgeTest, nothing_hangs_in_the_air) {
  size_t high = 0, low = 0;
  for (const Rect& top : map->tops) {
    for (const auto& item : World3dEdge::decor(*map, top, atlas.edge_bands)) {
      EXPECT_TRUE(atlas.find(item.id)) << item.id;
      // What stands at the plateau's height stands on it; the rest beside it.
      EXPECT_EQ(top.contains(item.at), item.height > 0) << item.id << item.at.x << " " << item.at.y;
      ++(item.height > 0 ? high : low);
    }
  }
  EXPECT_GT(high, 20u);
  EXPECT_GT(low, 50u);
}

TEST_F(EdgeTest, the_packaged_cliffs_have_no_holes) {
  for (const Rect& top : map->tops) {
    double length = 0, covered = 0;
    for (const auto& piece : World3dEdge::pieces(*map, top, atlas)) {
      EXPECT_TRUE(atlas.edge.contains(piece.name)) << piece.name;
      length += piece.name[0] == 'c' ? 2 * World3dEdge::CORNER : piece.name[2] - '0';
    }
    for (const bool along_y : {true, false}) {
      const Span side =
          along_y ? Span{top.y + 2, top.bottom() - 2} : Span{top.x + 2, top.right() - 2};
      for (const double line :
           along_y ? std::array{top.x, top.right()} : std::array{top.y, top.bottom()}) {
        for (const Span& gap : World3dEdge::gaps(*map, line, side.low, side.high, along_y))
          covered += gap.high - gap.low;
      }
    }
    EXPECT_EQ(length + covered, 2 * (top.w + top.h)) << top.x << " " << top.y;
  }
}

}  // namespace
}  // namespace kelbrin
