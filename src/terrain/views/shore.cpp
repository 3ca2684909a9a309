#include "terrain/views/shore.h"

#include <algorithm>
#include <cmath>

#include "core/projection.h"
#include "draw/canvas.h"
#include "draw/pixels.h"
#include "engine/loader.h"
#include "engine/sprite.h"
#include "fields/water_look.h"
#include "kit/dev_mode.h"
#include "terrain/lake_field.h"
#include "terrain/views/falls_view.h"
#include "terrain/views/map_host.h"
#include "terrain/views/reflect_bake.h"

namespace kelbrin::IsoV2Shore {

namespace {

constexpr std::string_view ART = "iso_v2/art/water_shore/", SHADER = "iso_v2/shore",
                           MIRROR = "iso_v2/reflection",
                           RIPPLE = "iso_v2/art/water_shore/tex/ripple.png",
                           MIST = "iso_v2/art/water_shore/tex/mist.png";

// What a surface draws: below what is mirrored, above it, or both at once.
enum Layer : int { BELOW, ABOVE, WHOLE };

// Null for what a map may do without.
TextureRef art(std::string_view name) {
  const std::string path = std::string(ART) + std::string(name);
  return Texture::exists(path) ? Texture::load(path, PictureUse::DATA) : nullptr;
}

void set_texture(Material& material, const std::string& name, TextureRef texture) {
  material.set("has_" + name, texture ? 1.0f : 0.0f);
  material.set(name, std::move(texture));
}

void describe(Material& material, const LakeField& lake, TextureRef islands) {
  material.set("field_origin", lake.place.position());
  material.set("field_size", lake.place.size());
  material.set("field_range", float(RANGE));
  material.set("islands", std::move(islands));
}

// A square counts when it has water, or lies beside some.
bool near_water(const LakeField& lake, const Rect& square) {
  constexpr int DRY = 5;  // of 255
  const double per_cell = lake.pixels->width() / lake.place.w;
  const int step = std::max(1, int(per_cell / 2));
  const auto px = [&](double cells, int most) {
    return std::clamp(int(cells * per_cell), 0, most);
  };
  const Rect near = square.grown(1).moved(-lake.place.position());
  const int right = px(near.right(), lake.pixels->width() - 1),
            bottom = px(near.bottom(), lake.pixels->height() - 1);
  for (int y = px(near.y, bottom); y <= bottom; y += step) {
    for (int x = px(near.x, right); x <= right; x += step) {
      if (lake.pixels->at(x, y).r > DRY) return true;
    }
  }
  return false;
}

MeshRef surface_of(const IsoV2GridPlateau& plateau, const LakeField& lake) {
  const IsoV2PlateauTier* tier = lake.level ? plateau.tier(lake.level) : nullptr;
  const double height = tier ? tier->top() : 0;
  Triangles mesh;
  for (int y = 0; y < lake.place.h; y += FIELD_STEP) {
    for (int x = 0; x < lake.place.w; x += FIELD_STEP) {
      const Rect square =
          Rect{lake.place.x + x, lake.place.y + y, FIELD_STEP, FIELD_STEP}.clipped(lake.place);
      if ((tier && !tier->filled(tier->cell_at(square.centre()))) || !near_water(lake, square)) {
        continue;
      }
      const auto first = uint32_t(mesh.vertices.size());
      for (const Vec2 corner : {square.position(), Vec2{square.right(), square.y}, square.end(),
                                Vec2{square.x, square.bottom()}}) {
        const Vec2 at = IsoV2Math::project(corner, height), share = corner - lake.place.position();
        mesh.vertices.push_back({float(at.x),
                                 float(at.y),
                                 float(share.x / lake.place.w),
                                 float(share.y / lake.place.h),
                                 {}});
      }
      for (const uint32_t k : {0, 1, 2, 0, 2, 3}) mesh.indices.push_back(first + k);
    }
  }
  return std::make_shared<Mesh>(std::move(mesh));
}

class Surface : public Element {
 public:
  Surface(const LakeField& lake, MeshRef mesh, MaterialRef look, Layer layer)
      : mesh_(std::move(mesh)), picture_(lake.picture) {
    look->set("layer", float(layer));
    IsoV2WaterLook::current().track(look, "shore");
    own_material(std::move(look));
  }

 protected:
  void on_draw(Canvas& canvas) override {
    if (mesh_->index_count()) canvas.mesh(mesh_, picture_);
  }

 private:
  MeshRef mesh_;
  TextureRef picture_;
};

// ── What is mirrored, sprite by sprite ───────────────────────────────────────────────────────────

// Upside down about the line on which a cliff meets the water, or the foot of a thing.
Transform mirrored(const IsoV2GridPlateau& plateau, const IsoObject& object) {
  const Vec2 at = IsoV2Math::project(object.anchor_at);
  const double s = object.scale;
  const IsoV2PlateauTier* tier = object.is_edge() ? plateau.tier(object.level) : nullptr;
  const TierTile* tile = tier ? tier->tile(object.tile) : nullptr;
  if (!tile) return {{s, 0}, {0, -s}, at};
  const Vec2 a = IsoV2Math::project(tile->a), b = IsoV2Math::project(tile->b),
             foot = a.lerp(b, 0.5);
  const double slope = std::abs(b.x - a.x) > 0.01 ? (b.y - a.y) / (b.x - a.x) : 0;
  return {{s, 2 * slope * s}, {0, -s}, {at.x, 2 * foot.y + 2 * slope * (at.x - foot.x) - at.y}};
}

void add_reflections(const Scenery& scenery, Element& parent, const LakeField& lake) {
  const IsoV2Terrain& terrain = *scenery.terrain;
  const MaterialRef material = Material::load(MIRROR);
  if (!material) return;
  material->set("field", lake.picture);
  material->set("field_origin", lake.place.position());
  material->set("field_size", lake.place.size());
  material->set("field_range", float(RANGE));
  material->set("plateau", plateau_map(scenery, lake.place));
  material->set("plateau_range", float(PLATEAU_RANGE));
  parent.material(material);
  std::vector<const IsoObject*> found;
  for (const IsoObject& object : scenery.objects) {
    constexpr double LIFTED = 0.1;  // levels
    if (object.texture && object.kind != "blocker" && object.lift <= LIFTED &&
        terrain.water.water_depth(object.foot) >= -REFLECT_REACH) {
      found.push_back(&object);
    }
  }
  std::ranges::stable_sort(found, {}, [](const IsoObject* object) {
    return std::pair(object->is_edge(), object->foot.x + object->foot.y);
  });
  for (const IsoObject* object : found) {
    Sprite* sprite = parent.add<Sprite>(object->texture);
    if (!object->region.empty()) sprite->region(object->region);
    sprite->centred(false)->offset(-object->anchor);
    sprite->transform(mirrored(terrain.plateau, *object));
  }
}

}  // namespace

double LakeField::depth_at(Vec2 point) const {
  if (!place.contains(point)) return -RANGE;
  const Vec2 at = point - place.position();
  const Texel texel =
      pixels->at(int(at.x * pixels->width() / place.w), int(at.y * pixels->height() / place.h));
  return (2 * texel.r / 255.0 - 1) * RANGE;
}

namespace {

// Has the packaged picture water just where the map has it? It was painted for the packaged map.
// Below higher land and past the edge of a top it may be either way.
bool fits(const IsoV2Terrain& terrain, const LakeField& lake) {
  const GridLayer& layer = terrain.water.layer();
  const Cell from = layer.square_at(lake.place.position()), to = layer.square_at(lake.place.end());
  for (int y = from.y; y < to.y; ++y) {
    for (int x = from.x; x < to.x; ++x) {
      const Vec2 middle = layer.centre({x, y});
      if (terrain.in_water(middle) != (lake.depth_at(middle) > 0) &&
          IsoV2LakeField::tops_at(terrain.plateau, middle) == lake.level) {
        return false;
      }
    }
  }
  return true;
}

// From the squares of the water, with corners rounded off. It goes on below a cliff that stands
// over the shore, and past the lip of a fall.
std::shared_ptr<const Pixels> painted_field(const IsoV2Terrain& terrain, const LakeField& lake) {
  constexpr int RES = 8, SOFT = 6;  // px a cell; px that flow together
  const Cell size{int(lake.place.w) * RES, int(lake.place.h) * RES};
  std::vector<Vec2> wet, dry;
  for (int y = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x) {
      const Vec2 point = lake.place.position() + Cell{x, y}.centre() / RES;
      if (IsoV2LakeField::tops_at(terrain.plateau, point) > lake.level) continue;
      (terrain.in_water(point) ? wet : dry).push_back(point);
    }
  }
  const auto to_wet = seed_distances(wet, lake.place, size, RES),
             to_dry = seed_distances(dry, lake.place, size, RES);
  Pixels field(size.x, size.y);
  for (int y = 0, i = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x, ++i) {
      const double depth = (to_dry[size_t(i)] - to_wet[size_t(i)]) / RES;
      const auto grey = uint8_t(std::lround(clamp01(0.5 + depth / (2 * RANGE)) * 255));
      field.set(x, y, {grey, grey, grey, 255});
    }
  }
  return std::make_shared<const Pixels>(
      field.scaled(std::max(1, size.x / SOFT), std::max(1, size.y / SOFT))
          .scaled(size.x, size.y, Scaling::CUBIC));
}

}  // namespace

std::shared_ptr<const LakeField> lake_field(const IsoV2Terrain& terrain, int level) {
  auto lake = std::make_shared<LakeField>();
  lake->level = level;
  lake->place = IsoV2LakeField::field_rect(terrain.water, terrain.plateau, level).real();
  if (lake->place.empty()) return nullptr;
  lake->picture =
      art("lake_field" + (level ? "_" + std::to_string(level) : std::string()) + ".png");
  lake->pixels = lake->picture ? lake->picture->pixels() : nullptr;
  if (lake->pixels && !lake->pixels->empty() && fits(terrain, *lake)) return lake;
  lake->pixels = painted_field(terrain, *lake);
  lake->picture = Texture::from_data(*lake->pixels);
  return lake;
}

TextureRef variation() {
  return Texture::load("iso_v2/art/ground/spots.png", PictureUse::SCALED_DATA);
}

// The large pictures take as long as all the rest.
Lake::Lake(Scenery& scenery) {
  const std::shared_ptr<const LakeField>& field = scenery.waterline.lake();
  if (!field) return;
  const IsoV2Terrain& terrain = *scenery.terrain;
  const BackgroundTaskRef low = Loader::run(
      "lake bed", [&](BackgroundTask&) { bed = bake_bed(terrain, field->place); }, true);
  const BackgroundTaskRef mirror = Loader::run(
      "lake mirror", [&](BackgroundTask&) { reflection = IsoV2ReflectBake::cached(scenery); },
      true);
  islands = IsoV2Shore::islands(scenery, *field);
  plateau = plateau_map(scenery, field->place);
  beach = beach_map(terrain, field->place);
  surface = surface_of(terrain.plateau, *field);
  low->join();
  mirror->join();
}

void Lake::mirror(const PlacedPicture& baked) {
  reflection = baked;
  material->set("has_reflect", 1.0f);
  material->set("reflect_map", baked.texture);
  material->set("reflect_origin", baked.origin);
  material->set("reflect_size", baked.size);
}

namespace {

MaterialRef make_material(const Lake& lake, const LakeField& field) {
  const MaterialRef material = Material::load(SHADER);
  if (!material) return nullptr;
  describe(*material, field, lake.islands);
  material->set("ripple", Texture::load(RIPPLE, PictureUse::SCALED_DATA));
  material->set("mist", Texture::load(MIST, PictureUse::SCALED_DATA));
  material->set("variation", variation());
  set_texture(*material, "bed", lake.bed ? lake.bed->texture : nullptr);
  if (lake.bed) {
    material->set("bed_origin", lake.bed->origin);
    material->set("bed_size", lake.bed->size);
  }
  set_texture(*material, "flow", art("flow_map.png"));
  material->set("plateau", lake.plateau);
  material->set("plateau_range", float(PLATEAU_RANGE));
  set_texture(*material, "beach_map", lake.beach);
  material->set("beach_max", float(BEACH_MAX));
  const DevMode* switches = DevMode::find();
  material->set("live", !switches || switches->show_water() ? 1.0f : 0.0f);
  return material;
}

}  // namespace

void build(Element& ground) {
  for (const std::string_view name : NODES) {
    if (Element* old = ground.child(name)) old->free();
  }
  Scenery& scenery = scenery_of(ground);
  const std::shared_ptr<const LakeField>& field = scenery.waterline.lake();
  if (!field) return;
  Lake& lake = scenery.lake();
  lake.material = make_material(lake, *field);
  if (!lake.material) return;
  if (lake.reflection) lake.mirror(PlacedPicture(*lake.reflection));
  const bool bakes = !lake.reflection && IsoV2ReflectBake::can_build(*scenery.terrain) &&
                     ground.in_tree() && ground.parent();
  const bool whole = lake.reflection || bakes;
  ground.add<Surface>(*field, lake.surface, lake.material, whole ? WHOLE : BELOW)->name(NODES[0]);
  if (bakes && !lake.baking) {
    IsoV2ReflectBake::start(*ground.parent(), ground.above<MapHost>()->scenery());
  }
  if (whole) return;
  add_reflections(scenery, *ground.add<Element>()->name(NODES[1]), *field);
  ground.add<Surface>(*field, lake.surface, lake.material->copy(), ABOVE)->name(NODES[2]);
}

void build_tops(Element& world, Scenery& scenery) {
  const IsoV2GridPlateau& plateau = scenery.terrain->plateau;
  for (int level = 1; level <= IsoV2GridPlateau::LEVELS; ++level) {
    const std::string suffix = level > 1 ? std::to_string(level) : std::string();
    Element* view = world.child("Plateau" + suffix);
    if (!view) continue;
    for (const std::string_view name : {"ShoreTop", "FallsTop"}) {
      if (Element* old = view->child(name)) old->free();
    }
    const IsoV2PlateauTier* tier = plateau.tier(level);
    if (!tier || tier->flat()) continue;
    const std::shared_ptr<const LakeField> field = lake_field(*scenery.terrain, level);
    const MaterialRef first = scenery.lake().material;
    if (field && first) {
      const MaterialRef material = first->copy();
      describe(*material, *field, islands(scenery, *field));
      for (const std::string name : {"bed", "flow", "beach_map"}) {
        set_texture(*material, name, nullptr);
      }
      material->set("has_reflect", 0.0f);
      material->set("plateau", TextureRef());
      view->add<Surface>(*field, surface_of(plateau, *field), material, WHOLE)
          ->name("ShoreTop")
          ->move_to(1);
    }
    view->add<IsoV2FallsView>(level, true)->name("FallsTop");
  }
}

}  // namespace kelbrin::IsoV2Shore
