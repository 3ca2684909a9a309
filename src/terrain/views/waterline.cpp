#include "terrain/views/waterline.h"

#include <algorithm>

#include "core/projection.h"
#include "draw/pixels.h"
#include "fields/water_look.h"
#include "terrain/views/shore.h"

namespace kelbrin {

namespace {

constexpr std::string_view PROP_SHADER = "iso_v2/waterline", CLIFF_SHADER = "iso_v2/cliff_water";
constexpr double RIM_SLACK = 6;  // px below a cliff's rim from which its foot counts
constexpr double FOOT_OUT = 24;  // px
constexpr double LIFTED = 0.1;   // levels
constexpr uint8_t OPAQUE = 127;

using HeightMask = IsoV2Waterline::HeightMask;

using Rim = std::pair<Vec2, Vec2>;  // in px of the picture's region

Rect region_of(const IsoObject& object) {
  return object.region.empty() ? Rect{{}, {}, object.texture->size().x, object.texture->size().y}
                               : object.region;
}

// Where the picture's px (0, 0) lies on the field.
Vec2 corner_of(const IsoObject& object) {
  return IsoV2Math::project(object.anchor_at, object.lift) - object.anchor * object.scale;
}

// A column of a cliff counts only where it reaches below the rim over its face. The foot stands
// out, so it goes on a little beside the rim.
bool below_rim(std::span<const Rim> rims, int column, int bottom) {
  const double x = column + 0.5;
  return std::ranges::any_of(rims, [&](const Rim& rim) {
    const auto [a, b] = rim.first.x < rim.second.x ? rim : Rim{rim.second, rim.first};
    if (x < a.x - FOOT_OUT || x > b.x + FOOT_OUT || a.x == b.x) return false;
    return bottom > a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x) + RIM_SLACK;
  });
}

IsoV2Waterline::HeightMaskRef make_mask(const IsoObject& object, const Rect& region,
                                        std::span<const Rim> rims) {
  const std::shared_ptr<const Pixels> whole = object.texture->pixels();
  if (!whole || whole->empty()) return nullptr;
  const double density = object.texture->density();
  const int left = int(region.x * density), top = int(region.y * density),
            width = int(region.w * density), height = int(region.h * density);
  auto mask = std::make_shared<HeightMask>();
  mask->bottoms.assign(size_t(width), -1);
  std::vector<uint8_t> heights(size_t(width) * size_t(height), IsoV2Waterline::MAX_HEIGHT);
  for (int x = 0; x < width; ++x) {
    int bottom = height - 1;
    while (bottom >= 0 && whole->at(left + x, top + bottom).a <= OPAQUE) --bottom;
    if (bottom < 0 || (object.is_edge() && !below_rim(rims, x, bottom))) continue;
    mask->bottoms[size_t(x)] = bottom;
    for (int y = std::max(bottom - IsoV2Waterline::MAX_HEIGHT, 0); y <= bottom; ++y) {
      heights[size_t(y) * size_t(width) + size_t(x)] = uint8_t(bottom - y);
    }
  }
  mask->texture = Texture::from_data(TexelFormat::R8, width, height, heights.data());
  const Vec2 size = object.texture->size();
  mask->region_uv = {region.x / size.x, region.y / size.y, region.w / size.x, region.h / size.y};
  return mask;
}

}  // namespace

IsoV2Waterline::IsoV2Waterline(const IsoV2Terrain& terrain)
    : terrain_(terrain), lake_(terrain.cell_map ? nullptr : IsoV2Shore::lake_field(terrain)) {}

void IsoV2Waterline::set_field(Material& material, const HeightMask& mask) const {
  material.set("height_mask", mask.texture);
  material.set("region_uv", mask.region_uv);
  material.set("field", lake_->picture);
  material.set("field_origin", lake_->place.position());
  material.set("field_size", lake_->place.size());
  material.set("field_range", float(IsoV2Shore::RANGE));
}

IsoV2Waterline::HeightMaskRef IsoV2Waterline::mask_for(const IsoObject& object) {
  if (!object.texture) return nullptr;
  const Rect region = region_of(object);
  const Vec2 corner = corner_of(object);
  std::vector<Rim> rims;
  std::vector<double> numbers;
  for (const auto& [a, b] : object.face_rims) {
    const auto in_region = [&](Vec2 p) { return (p - corner) / object.scale - region.position(); };
    rims.emplace_back(in_region(a), in_region(b));
    for (const Vec2 p : {rims.back().first, rims.back().second}) {
      numbers.push_back(std::round(p.x * 8));
      numbers.push_back(std::round(p.y * 8));
    }
  }
  HeightMaskRef& mask =
      masks_[{object.texture->serial(), {region.x, region.y, region.w, region.h}, numbers}];
  if (!mask) mask = make_mask(object, region, rims);
  return mask;
}

bool IsoV2Waterline::touches_water(const IsoObject& object) const {
  return object.texture && !object.is_edge() && object.kind != "blocker" && object.lift <= LIFTED &&
         lake_ && terrain_.water.water_depth(object.foot) > -REACH;
}

MaterialRef IsoV2Waterline::material_for(const IsoObject& object) {
  // The painted water lies below everything that stands on it.
  if (terrain_.cell_map || !object.texture) return nullptr;
  if (object.is_edge()) return cliff_material(object);
  const HeightMaskRef mask = touches_water(object) ? mask_for(object) : nullptr;
  if (!mask) return nullptr;
  MaterialRef& material = props_[mask.get()];
  if (!material && (material = Material::load(PROP_SHADER))) set_field(*material, *mask);
  return material;
}

MaterialRef IsoV2Waterline::cliff_material(const IsoObject& edge) {
  const bool wet = edge.level == 1 && !edge.away && lake_ &&
                   terrain_.water.water_depth(edge.foot) > -CLIFF_REACH;
  const HeightMaskRef mask = wet ? mask_for(edge) : nullptr;
  MaterialRef& material = cliffs_[{edge.level, edge.away, mask.get()}];
  if (material) return material;
  material = Material::load(CLIFF_SHADER);
  if (!material) return nullptr;
  const IsoV2PlateauTier* tier = terrain_.plateau.tier(edge.level);
  material->set("top_height", float(PlateauCases::HEIGHT));
  material->set("base_height", tier ? float(tier->base()) : 0.0f);
  material->set("variation", IsoV2Shore::variation());
  if (mask) {
    material->set("has_field", 1.0f);
    set_field(*material, *mask);
  }
  IsoV2WaterLook::current().track(material, "cliff");
  return material;
}

std::vector<Vec2> IsoV2Waterline::contact_points(const IsoObject& object, int step) {
  std::vector<Vec2> points;
  const HeightMaskRef mask = mask_for(object);
  if (!mask) return points;
  const Vec2 corner = corner_of(object) + region_of(object).position() * object.scale;
  for (size_t x = 0; x < mask->bottoms.size(); x += size_t(step)) {
    if (mask->bottoms[x] < 0) continue;
    const Vec2 foot = Vec2{double(x) + 0.5, double(mask->bottoms[x])} / object.texture->density();
    points.push_back(IsoV2Math::unproject(corner + foot * object.scale));
  }
  return points;
}

}  // namespace kelbrin
