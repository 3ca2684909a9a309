// What is painted of the pictures of fire.
#include "battle/flames.h"

#include <gtest/gtest.h>

#include "draw/pixels.h"

namespace kelbrin {
namespace {

// Counts what a sheet shows outside of its outlines.
int lost_pixels(const std::string& file, const FxGrid& grid, const FxShown& shown) {
  constexpr int SEEN = 128;  // shaders cut there
  const std::optional<Pixels> sheet = Pixels::load("fx/fire/" + file);
  // No count can be negative, so a sheet that does not load fails the comparison with 0 instead of
  // passing as one without losses.
  if (!sheet) return -1;
  const int width = sheet->width() / grid.columns, height = sheet->height() / grid.rows;
  int lost = 0;
  for (int frame = 0; frame < grid.frames(); ++frame) {
    // Frames run along the rows: with 4 columns, frame 6 starts at column 2 of row 1.
    const Cell corner{frame % grid.columns * width, frame / grid.columns * height};
    // Runs from 0 at the first frame to 1 at the last, so a grid needs at least two frames.
    const double place = double(frame) / (grid.frames() - 1);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        // The outline is in fractions of a frame, so the pixel's middle is scaled to 0..1 before
        // the test.
        lost += sheet->at(corner.x + x, corner.y + y).a >= SEEN &&
                !point_in_polygon({(x + 0.5) / width, (y + 0.5) / height}, shown.outline(place));
      }
    }
  }
  return lost;
}

TEST(Flames, outlines_hold_all_that_the_sheets_show) {
  const FxKind* fire = Fx::find("fire");
  ASSERT_TRUE(fire && fire->flame && fire->boom);
  const FxFlame& flame = *fire->flame;
  // A sheet and its outline share an index, while one grid serves all the loops.
  for (size_t i = 0; i < flame.sheets.size(); ++i) {
    EXPECT_EQ(lost_pixels(flame.sheets[i], flame.loop_grid, flame.shown[i]), 0) << flame.sheets[i];
  }
  EXPECT_EQ(lost_pixels(flame.jet_sheet, flame.jet_grid, flame.jet_shown), 0);
  for (const FxBoomSheet& sheet : fire->boom->sheets) {
    EXPECT_EQ(lost_pixels(sheet.file, sheet.grid, sheet.shown), 0) << sheet.file;
  }
}

}  // namespace
}  // namespace kelbrin
