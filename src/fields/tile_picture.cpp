#include "fields/tile_picture.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/json_file.h"
#include "core/log.h"
#include "draw/canvas.h"
#include "draw/late_picture.h"
#include "engine/camera.h"
#include "engine/tree.h"

namespace kelbrin {

// ── Tile table ──────────────────────────────────────────────────────────────────────────────────

Rect TileGrating::core(int row, int column) const {
  // There is one border more than there are cells, so the last row and column still find their far
  // edge. Row and column must lie below rows() and columns().
  return Rect::between({xs[column], ys[row]}, {xs[column + 1], ys[row + 1]});
}

// With a name ending in "tile_", row 2 and column 3 give "tile_2_3.png".
std::string TileGrating::file(int row, int column) const {
  return name + std::to_string(row) + "_" + std::to_string(column) + ".png";
}

namespace {

// Compared with the product of the border counts, not of the cells: 64 by 64 borders make 4096 and
// are refused.
constexpr int MOST_TILES = 4096;

// Gives the cuts back only when they run from exactly 0 to exactly `end`; an empty list tells the
// caller that they are no use.
std::vector<double> borders(const Value& list, double end) {
  std::vector<double> result;
  for (const Value& value : list.list()) result.push_back(value.num());
  // With less_equal, equal neighbours count as unsorted, so 0, 512, 512, 1024 is refused and no
  // tile has zero width. A picture of size 0 fails too, as two rising numbers cannot both be 0.
  const bool sound = result.size() >= 2 && result.front() == 0 && result.back() == end &&
                     std::ranges::is_sorted(result, std::less_equal());
  return sound ? result : std::vector<double>{};
}

// Fills the grating even when it returns false, so the caller must then throw it away.
bool read_grating(const View<>& from, Vec2 size, TileGrating& grating) {
  grating.xs = borders(from["xs"], size.x);
  grating.ys = borders(from["ys"], size.y);
  grating.pad = std::max(from.num("pad"), 0.0);
  return !grating.xs.empty() && !grating.ys.empty() &&
         grating.xs.size() * grating.ys.size() < MOST_TILES;
}

}  // namespace

std::optional<TileTable> TileTable::load(std::string_view folder) {
  const std::string path = std::string(folder) + "tiles.json";
  const Result<Dict> dict = read_json_dict(packaged_files(), path);
  TileTable table;
  table.whole = std::string(folder) + "whole.png";
  TileGrating single{.name = std::string(folder) + "tile_"};
  if (dict) {
    const Views<> size = dict->list("size");
    table.size = {size[0].num(), size[1].num()};
  }
  // The test of `dict` has to come first: it keeps a failed read from being dereferenced.
  if (!dict || !read_grating(*dict, table.size, single)) {
    log_error("terrain", dict ? path + " describes no picture" : dict.failure().reason());
    return {};
  }
  // The place in the list is the number that grating_for returns: 0 for this one, 1 for the finer.
  table.gratings.push_back(std::move(single));
  TileGrating fine{.density = 2, .name = std::string(folder) + "fine_"};
  // An unsound "fine" part is left out quietly, and the table works on with one density.
  if (dict->has("fine") && read_grating(dict->dict("fine"), table.size, fine)) {
    table.gratings.push_back(std::move(fine));
  }
  return table;
}

int TileTable::grating_for(Vec2 view, double scale) const {
  constexpr double FINE_FROM = 1.15, SOFT_FROM = 1.4;
  if (gratings.size() < 2 || scale <= FINE_FROM) return 0;
  if (scale > SOFT_FROM) return 1;
  // In between, large views do without: they would fill the budget alone.
  const TileGrating& fine = gratings[1];
  const Vec2 tile{size.x / fine.columns(), size.y / fine.rows()};
  // A view that is not in line with the cuts touches one more tile each way. With tiles of 512 by
  // 512, a view of 1600 by 900 may touch (4 + 1) * (2 + 1) = 15. At density 2 each takes 4,194,304
  // bytes, together 62,914,560, which is over BUDGET, so the coarse grating is used.
  const double most_tiles = (std::ceil(view.x / tile.x) + 1) * (std::ceil(view.y / tile.y) + 1);
  const double texels = tile.x * tile.y * fine.density * fine.density;
  return most_tiles * texels * 4 <= BUDGET ? 1 : 0;
}

Resources TileTable::files(const Rect& part, double scale) const {
  const TileGrating& grating = gratings[grating_for(part.size(), scale)];
  // The small picture is always listed, since it stands in for tiles that are not there yet.
  Resources files = {{whole, PictureUse::UNSCALED}};
  for (int row = 0; row < grating.rows(); ++row) {
    for (int column = 0; column < grating.columns(); ++column) {
      if (!grating.core(row, column).overlaps(part)) continue;
      files.emplace_back(grating.file(row, column), PictureUse::UNSCALED);
    }
  }
  return files;
}

// ── Loading ─────────────────────────────────────────────────────────────────────────────────────

namespace {

constexpr double MARGIN = 200;  // px around the view that are kept ready
// Seconds until these are asked for: where files travel, first comes what is seen.
constexpr double MARGIN_AFTER = BROWSER_BUILD ? 2 : 0;
// At 1000 px a second this looks 350 px ahead.
constexpr double AHEAD = 0.35;         // seconds of movement that are loaded ahead
constexpr double MOST_AHEAD = 1200;    // px
constexpr double UPLOAD_TIME = 0.002;  // seconds of a frame

}  // namespace

// Shared with the worker that reads the file.
struct TilePicture::Request {
  // Atomic, because drop() clears it while a worker may be reading it.
  std::atomic<bool> wanted{true};
  // Written by the worker without a lock, so it may be read only once the task is done.
  TextureRef texture;
};

TilePicture::TilePicture(TileTable table)
    : table_(std::move(table)), whole_(Texture::load(table_.whole, PictureUse::UNSCALED)) {
  for (int g = 0; g < int(table_.gratings.size()); ++g) {
    const TileGrating& grating = table_.gratings[g];
    for (int row = 0; row < grating.rows(); ++row) {
      for (int column = 0; column < grating.columns(); ++column) {
        const Rect core = grating.core(row, column);
        // The pad is part of the file and so counts towards the bytes; each texel takes four.
        const Vec2 texels = core.grown(grating.pad).size() * grating.density;
        tiles_.push_back({g, row, column, core, size_t(texels.x * texels.y) * 4});
      }
    }
  }
  // After cameras and whatever else moves the view.
  frame_order(100);
  frame_steps(true);
}

TilePicture::~TilePicture() {
  for (Tile& tile : tiles_) drop(tile);
}

// The changed scale carries the next choose_tiles past its early return, and also keeps it from
// measuring a movement since the last visit.
void TilePicture::on_enter() {
  scale_ = 0;  // looks at everything anew
}

// Does nothing for a tile that is loaded, on its way or known to be missing, so a file that failed
// is not asked for again on each frame.
void TilePicture::ask_for(Tile& tile, bool urgent) {
  if (tile.texture || tile.request || tile.missing) return;
  auto request = std::make_shared<Request>();
  std::string path = table_.gratings[tile.grating].file(tile.row, tile.column);
  // The work holds its own share of the request and a copy of the path, never the tile, which may
  // be gone by the time a worker gets to it.
  tile.task = Loader::run(
      "tile " + path,
      [request, path](BackgroundTask&) {
        if (request->wanted) request->texture = Texture::load(path, PictureUse::UNSCALED);
      },
      urgent, path);
  tile.request = std::move(request);
  waiting_ = true;
}

// A worker that has not begun sees the flag and skips the file; one that has begun finishes into a
// request that nobody reads.
void TilePicture::drop(Tile& tile) {
  if (tile.request) tile.request->wanted = false;
  tile.request = nullptr;
  tile.task = nullptr;
  tile.texture = nullptr;
}

// Textures go to the graphics card one by one: together they would hold up the frame.
void TilePicture::take_arrivals(double seconds) {
  const double end = clock().steady() + seconds;
  waiting_ = false;
  for (Tile& tile : tiles_) {
    if (!tile.request) continue;
    const TextureRef& arrived = tile.request->texture;
    // done() must be asked first, as only then may the texture be looked at. Time is checked
    // before each tile, so the last upload may run past the end. What is left over sets waiting_
    // again for the next frame.
    if (!tile.task->done() || (arrived && is_coming(*arrived)) || clock().steady() >= end) {
      waiting_ = true;
      continue;
    }
    tile.texture = std::move(tile.request->texture);
    tile.request = nullptr;
    tile.task = nullptr;
    // Dropped tiles have no request and never get here, so an empty texture means that the load
    // brought nothing.
    tile.missing = !tile.texture;
    if (tile.texture) tile.texture->upload();
    redraw();
  }
}

void TilePicture::load_view() {
  // No time passes, which counts as a jump: nothing is loaded ahead.
  choose_tiles(0);
  // The other density may come later.
  for (const Tile& tile : tiles_) {
    if (tile.request && tile.grating == shown_ && tile.core.overlaps(view_)) tile.task->join();
  }
  take_arrivals(1e9);
}

size_t TilePicture::texture_bytes() const {
  size_t sum = 0;
  // Tiles on their way count in full, just as choose_tiles counts them.
  for (const Tile& tile : tiles_) sum += tile.texture || tile.request ? tile.bytes : 0;
  if (whole_) sum += size_t(whole_->pixel_width()) * whole_->pixel_height() * 4;
  return sum;
}

// ── What the view needs ─────────────────────────────────────────────────────────────────────────

void TilePicture::on_frame(double seconds) {
  // Goes first, so that no upload time is spent on a tile that has just been dropped.
  choose_tiles(seconds);
  if (waiting_) take_arrivals(UPLOAD_TIME);
}

void TilePicture::choose_tiles(double seconds) {
  const Camera* camera = tree()->camera();
  if (!camera) return;
  const Transform from_field = canvas_transform().inverse();
  const Rect view = from_field.bounds(camera->seen_rect());
  // With 2 pixels a unit, a view 1280 wide and 1600 px of picture in it, the scale is 1.6.
  const double scale = tree()->pixels() * tree()->view_size().x / std::max(view.w, 1e-3);
  // Compared before and after the time is added: in the frame where the age passes MARGIN_AFTER, a
  // resting view goes on too and gets its margin.
  const bool alone = age_ < MARGIN_AFTER;
  age_ += seconds;
  if (view == view_ && scale == scale_ && alone == (age_ < MARGIN_AFTER)) {
    speed_ = {};
    return;
  }

  // Movement beyond what a hand can do is a jump: nothing lies ahead of it.
  const Vec2 step = scale == scale_ ? view.centre() - view_.centre() : Vec2{};
  const bool jumped = step.length() > view.size().length() / 2 || seconds <= 0;
  // Smoothed over frames: from rest, a steady 1000 px a second gives 300, then 510.
  speed_ = jumped ? Vec2{} : speed_.lerp(step / seconds, 0.3);
  view_ = view;
  scale_ = scale;

  Vec2 way = speed_ * AHEAD;
  way = way.normalized() * std::min(way.length(), MOST_AHEAD);
  const Rect around = view.grown(age_ < MARGIN_AFTER ? 0 : MARGIN).united(view.moved(way));
  const int density = table_.grating_for(view.size(), scale);

  // What is in view comes first, then what will be, then the other density, which a pinch may ask
  // for at any moment, and last what was used lately.
  const uint64_t now = tree()->time().number;
  // 0 is in view at the right density, 1 around it, 2 in view at the other density, 3 all the
  // rest.
  const auto rank = [&](const Tile& tile) {
    const bool right = tile.grating == density;
    if (tile.core.overlaps(view)) return right ? 0 : 2;
    if (right && tile.core.overlaps(around)) return 1;
    return 3;
  };
  std::vector<std::pair<int, Tile*>> order;
  order.reserve(tiles_.size());
  for (Tile& tile : tiles_) order.emplace_back(rank(tile), &tile);
  const Vec2 middle = view.centre();
  std::ranges::sort(order, [&](const auto& a, const auto& b) {
    if (a.first != b.first) return a.first < b.first;
    if (a.first == 3 && a.second->last_use != b.second->last_use) {
      return a.second->last_use > b.second->last_use;
    }
    return a.second->core.centre().distance(middle) < b.second->core.centre().distance(middle);
  });

  size_t bytes = 0;
  bool changed = density != shown_;
  std::vector<Tile*> to_load;
  for (const auto& [place, tile] : order) {
    const bool held = tile->texture || tile->request;
    // A finer tile is loaded only when the view asks for it; coarse ones also stand beneath it.
    const bool needed = place <= 1 || (place == 2 && tile->grating == 0 && age_ >= MARGIN_AFTER);
    // Tiles in view at the right density are taken even beyond BUDGET, so that the view has no
    // holes; the others must fit into what is left.
    const bool fits = place == 0 || bytes + tile->bytes <= TileTable::BUDGET;
    const bool wanted = needed && fits;
    changed |= wanted != tile->wanted;
    tile->wanted = wanted;
    if (wanted) tile->last_use = now;
    // A loaded tile that is no longer wanted stays while there is room, and is there at once when
    // the view returns.
    if (!fits || (!wanted && !held)) {
      if (held) drop(*tile);
      continue;
    }
    bytes += tile->bytes;
    if (!held) to_load.push_back(tile);
  }
  // Urgent work is taken from the front of the queue, so the most urgent comes last.
  std::ranges::reverse(to_load);
  for (Tile* tile : to_load) ask_for(*tile, true);

  shown_ = density;
  if (changed) redraw();
}

// ── Drawing ─────────────────────────────────────────────────────────────────────────────────────

void TilePicture::on_draw(Canvas& canvas) {
  // Single texels come close to single pixels at every zoom: smaller levels would only blur them.
  canvas.set_sampling({Sampling::Filter::LINEAR, Sampling::Edge::CLAMP});
  // A tile whose file is missing stays without texture, so the picture counts as incomplete while
  // that tile is wanted, and the whole keeps filling its place.
  complete_ = std::ranges::all_of(tiles_, [this](const Tile& tile) {
    return !tile.wanted || tile.grating != shown_ || tile.texture;
  });
  const auto draw = [&](bool right_density) {
    for (const Tile& tile : tiles_) {
      if (!tile.texture || !tile.wanted || (tile.grating == shown_) != right_density) continue;
      const double pad = table_.gratings[tile.grating].pad;
      // The core begins behind the pad, except at the left and top edges: with a pad of 2, a core
      // at 512 starts at 2 and a core at 0 starts at 0.
      const Vec2 core_at{std::min(tile.core.x, pad), std::min(tile.core.y, pad)};
      canvas.picture(tile.texture, tile.core, Rect{core_at.x, core_at.y, tile.core.w, tile.core.h});
    }
  };
  // Painted from coarse to right: the whole, then tiles of the other density, then those of the
  // shown one over them.
  if (!complete_) {
    if (whole_) canvas.picture(whole_, Rect{0, 0, size().x, size().y});
    draw(false);
  }
  draw(true);
}

}  // namespace kelbrin
