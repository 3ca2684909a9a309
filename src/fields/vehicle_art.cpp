/*
 * Reads a vehicle's description once for all its users, and finds and places the pictures of its
 * parts. A heading becomes a step, step and slope become a frame, and the frame goes onto a sprite
 * or a canvas with its pivot at a given point. The turret needs one thing more: the mount offset
 * for the hull's step, added to the hull's point. Frames and mounts fall back to the first slope
 * in the same way, so that the two stay matched.
 */
#include "fields/vehicle_art.h"

#include <algorithm>
#include <cmath>

#include "core/files.h"
#include "core/format.h"
#include "core/json_file.h"
#include "core/log.h"
#include "draw/canvas.h"
#include "engine/sprite.h"

namespace kelbrin {

namespace {

constexpr std::string_view DIR = "iso_v2/art/vehicles/";
constexpr std::string_view PART_NAMES[] = {"shadow", "body", "turret"};
constexpr int MOST_STEPS = 360;

Result<Dict> describe(std::string_view vehicle) {
  return read_json_dict(packaged_files(), std::string(DIR).append(vehicle) + ".json");
}

// Stays empty when the part names no file; with DIR in front it would look like a path.
std::string sheet_path(const View<>& parts, std::string_view part) {
  const std::string file = parts.dict(part).text("file");
  return file.empty() ? file : std::string(DIR) + file;
}

}  // namespace

std::shared_ptr<const IsoV2VehicleArt> IsoV2VehicleArt::named(std::string_view vehicle) {
  // Weak, so the sheets go when the last user lets go, and the next call reads them anew. Failures
  // are not remembered: each call tries again.
  static std::map<std::string, std::weak_ptr<const IsoV2VehicleArt>, std::less<>> known;
  if (const auto found = known.find(vehicle); found != known.end()) {
    if (auto held = found->second.lock()) return held;
  }
  const Result<Dict> from = describe(vehicle);
  if (!from) {
    log_warning("art", fill("no vehicle %s", {vehicle}));
    return nullptr;
  }
  auto art = std::make_shared<IsoV2VehicleArt>();
  // At least 1, as yaw_step and frame take remainders by it.
  art->steps_ = int(std::clamp<int64_t>(from->whole("steps", 32), 1, MOST_STEPS));
  const double scale = from->num("scale", 1), size = from->num("size", 1);
  for (const Value& slope : from->list("slopes")) art->slopes_.push_back(int(slope.whole()));
  // There must be one slope at least: row_of falls back to row 0, and mount_offset reads that
  // entry.
  if (art->slopes_.empty()) art->slopes_.push_back(int(Slope::FLAT));

  const View<> parts = from->dict("parts"), mounts = from->dict("mount");
  for (int part = 0; part < PARTS; ++part) {
    const std::string path = sheet_path(parts, PART_NAMES[part]);
    if (!path.empty()) art->parts_[part].sheet = Texture::load(path, PictureUse::UNSCALED);
    // A part's own scale replaces the common one, while size applies to both: 0.5 and size 2 give
    // 1. The mounts below take size as well, so the turret keeps its seat.
    art->parts_[part].scale = parts.dict(PART_NAMES[part]).num("scale", scale) * size;
    for (const Value& value : parts.dict(PART_NAMES[part]).list("frames")) {
      const Views<> numbers = value.list();
      std::array<double, 6> frame;
      for (size_t i = 0; i < frame.size(); ++i) frame[i] = numbers[i].num();
      art->parts_[part].frames.push_back(frame);
    }
  }
  for (const int slope : art->slopes_) {
    for (int step = 0; step < art->steps_; ++step) {
      // Keys are slope and step, such as "0:5".
      const Views<> at = mounts[std::to_string(slope) + ":" + std::to_string(step)].list();
      art->mounts_[{slope, step}] = Vec2{at[0].num(), at[1].num()} * size;
    }
  }
  known[std::string(vehicle)] = art;
  return art;
}

// Reads the description but loads no picture; the list is empty when there is no description.
std::vector<std::string> IsoV2VehicleArt::texture_paths(std::string_view vehicle) {
  std::vector<std::string> paths;
  const Result<Dict> from = describe(vehicle);
  for (const std::string_view part : PART_NAMES) {
    const std::string path = from ? sheet_path(from->dict("parts"), part) : std::string();
    if (!path.empty()) paths.push_back(path);
  }
  return paths;
}

int IsoV2VehicleArt::yaw_step(double heading) const {
  // With 32 steps, a quarter turn is 8. Just short of a full turn, 31.6 rounds to 32 and wraps to
  // 0.
  return int(modulo(int64_t(std::lround(heading / TAU * steps_)), steps_));
}

// Slopes without pictures of their own are drawn like the first.
int IsoV2VehicleArt::row_of(Slope slope) const {
  const auto found = std::ranges::find(slopes_, int(slope));
  return found == slopes_.end() ? 0 : int(found - slopes_.begin());
}

IsoV2VehicleArt::Frame IsoV2VehicleArt::frame(Part part, int step, Slope slope) const {
  const Sheet& from = parts_[part];
  // The frames lie slope by slope, with all steps of one together: row 1, step 5 of 32 is number
  // 37.
  const size_t number = size_t(row_of(slope) * steps_ + modulo(step, steps_));
  // A list that is too short gives a frame without a sheet, which draw() skips.
  if (number >= from.frames.size()) return {};
  const auto& [x, y, w, h, pivot_x, pivot_y] = from.frames[number];
  return {from.sheet, {x, y, w, h}, {pivot_x, pivot_y}, from.scale};
}

Vec2 IsoV2VehicleArt::mount_offset(int hull_step, Slope slope) const {
  const auto found = mounts_.find({slopes_[row_of(slope)], int(modulo(hull_step, steps_))});
  return found == mounts_.end() ? Vec2() : found->second;
}

void IsoV2VehicleArt::show(Sprite& sprite, const Frame& frame, Vec2 at, double zoom) const {
  // Uncentred and moved back by the pivot, the sprite has its pivot at its own origin, so scaling
  // leaves that point in place.
  sprite.texture(frame.sheet)->region(frame.region)->centred(false)->offset(-frame.pivot);
  sprite.position(at)->scale(frame.scale * zoom);
}

void IsoV2VehicleArt::draw(Canvas& canvas, const Frame& frame, Vec2 at, double zoom,
                           const Color& tint) const {
  if (!frame.sheet) return;
  const double k = frame.scale * zoom;
  // With the point at 100, a pivot of 20 and k of 1.5, the corner lies at 70.
  const Vec2 corner = at - frame.pivot * k, size = frame.region.size() * k;
  canvas.picture(frame.sheet, Rect{corner.x, corner.y, size.x, size.y}, frame.region, tint);
}

// Painted from the ground up, each part over the one before. The tint leaves the shadow out. The
// mount offset already holds the vehicle's size but not the zoom, hence the factor.
void IsoV2VehicleArt::draw_whole(Canvas& canvas, int step, Vec2 at, double zoom,
                                 const Color& tint) const {
  draw(canvas, frame(SHADOW, step), at, zoom);
  draw(canvas, frame(BODY, step), at, zoom, tint);
  draw(canvas, frame(TURRET, step), at + mount_offset(step) * zoom, zoom, tint);
}

}  // namespace kelbrin
