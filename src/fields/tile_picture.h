// A large painted picture, cut into tiles of two densities. Worker threads load the tiles that the
// view needs and those ahead of its movement; what is far away is let go, so that the picture takes
// no more than BUDGET on the graphics card. Where a tile is not there yet, a small picture of
// the whole shows instead.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/element.h"
#include "engine/loader.h"

namespace kelbrin {

// One density: where the cuts run, in px of the picture, and how the files are named.
struct TileGrating {
  std::vector<double> xs, ys;
  double pad = 0;    // what each file carries around its core, cut off at the left and top edges
  int density = 1;   // texels of a px
  std::string name;  // of the files, without row and column

  int rows() const { return int(ys.size()) - 1; }
  int columns() const { return int(xs.size()) - 1; }
  Rect core(int row, int column) const;
  std::string file(int row, int column) const;
};

struct TileTable {
  // Bytes of texels. Buildings, letters and signs need room on the graphics card too.
  static constexpr size_t BUDGET = 62'000'000;

  Vec2 size;
  std::vector<TileGrating> gratings;  // single density, then double where there is one
  std::string whole;                  // file of all in one small picture

  // Reads a packaged tiles.json; nothing, and one line in the log, when it is no use.
  static std::optional<TileTable> load(std::string_view folder);
  // The grating that shows a view of that size (in px) at a scale (screen pixels of a px): the
  // finer one where the other would look soft.
  int grating_for(Vec2 view, double scale) const;
  // Files that show this part of the picture at a scale.
  Resources files(const Rect& part, double scale) const;
};

class TilePicture : public Element {
 public:
  explicit TilePicture(TileTable table);
  ~TilePicture() override;
  std::string_view kind() const override { return "TilePicture"; }

  Vec2 size() const { return table_.size; }
  // Waits for the tiles in view, so that the first frame shows them.
  void load_view();
  // Does the view show every tile it needs, at the right density?
  bool complete() const { return complete_; }
  size_t texture_bytes() const;

 protected:
  void on_enter() override;
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  struct Request;
  struct Tile {
    int grating, row, column;
    Rect core;
    size_t bytes;
    TextureRef texture;  // null until it is on the graphics card
    std::shared_ptr<Request> request;
    BackgroundTaskRef task;  // while there is a request
    bool missing = false;    // there is no such file
    bool wanted = false;     // by the view or its surroundings
    uint64_t last_use = 0;   // frame
  };

  void choose_tiles(double seconds);
  void ask_for(Tile& tile, bool urgent);
  void drop(Tile& tile);
  void take_arrivals(double seconds);

  TileTable table_;
  std::vector<Tile> tiles_;
  Rect view_;         // in picture px
  double scale_ = 0;  // screen pixels of a picture px
  Vec2 speed_;        // px a second
  double age_ = 0;    // seconds
  int shown_ = 0;     // the density in use
  bool complete_ = false, waiting_ = false;

  TextureRef whole_;
};

}  // namespace kelbrin
