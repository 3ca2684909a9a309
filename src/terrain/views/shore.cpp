#include "terrain/views/shore.h"

#include <algorithm>
#include <cmath>

#include "core/json_file.h"
#include "core/projection.h"
#include "draw/canvas.h"
#include "draw/pixels.h"
#include "engine/loader.h"
#include "engine/sprite.h"
#include "fields/water_look.h"
#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"
#include "terrain/lake_field.h"
#include "terrain/map_objects.h"
#include "terrain/terrain.h"
#include "terrain/views/falls_view.h"
#include "terrain/views/reflect_bake.h"

namespace kelbrin::IsoV2Shore {

namespace {

constexpr std::string_view ART = "iso_v2/art/water_shore/", SHADER = "iso_v2/shore",
                           MIRROR = "iso_v2/reflection",
                           RIPPLE = "iso_v2/art/water_shore/tex/ripple.png",
                           MIST = "iso_v2/art/water_shore/tex/mist.png";
constexpr std::string_view MADE_FOR = "terrain_version";

// What a surface draws: below what is mirrored, above it, or both at once.
enum Layer : int { BELOW, ABOVE, WHOLE };

bool live = true;

// Null for what a map may do without.
TextureRef art(std::string_view name) {
  const std::string path = std::string(ART) + std::string(name);
  return Texture::exists(path) ? Texture::load(path, PictureUse::DATA) : nullptr;
}

// That of the lake on the ground, which holds it; others are copies.
std::weak_ptr<Material> lake_material;

// What the lake on the ground is drawn with besides packaged pictures.
struct LakeParts {
  int made_for = IsoV2Terrain::version();
  std::shared_ptr<const LakeField> lake = lake_field();
  std::optional<PlacedPicture> bed, reflection;
  TextureRef islands, plateau, beach;
  MeshRef surface;
};
std::optional<LakeParts> warmed;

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

MeshRef surface(const LakeField& lake) {
  const IsoV2PlateauTier* tier = lake.level ? IsoV2GridPlateau::tier(lake.level) : nullptr;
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

// The large pictures take as long as all the rest.
LakeParts make_parts() {
  LakeParts parts;
  if (!parts.lake) return parts;
  const BackgroundTaskRef bed = Loader::run(
      "lake bed", [&parts](BackgroundTask&) { parts.bed = bake_bed(parts.lake->place); }, true);
  const BackgroundTaskRef mirror = Loader::run(
      "lake mirror", [&parts](BackgroundTask&) { parts.reflection = IsoV2ReflectBake::cached(); },
      true);
  parts.islands = islands(*parts.lake);
  parts.plateau = plateau_map(parts.lake->place);
  parts.beach = beach_map(parts.lake->place);
  parts.surface = surface(*parts.lake);
  bed->join();
  mirror->join();
  return parts;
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
Transform mirrored(const IsoObject& object) {
  const Vec2 at = IsoV2Math::project(object.anchor_at);
  const double s = object.scale;
  const IsoV2PlateauTier* tier = object.is_edge() ? IsoV2GridPlateau::tier(object.level) : nullptr;
  const TierTile* tile = tier ? tier->tile(object.tile) : nullptr;
  if (!tile) return {{s, 0}, {0, -s}, at};
  const Vec2 a = IsoV2Math::project(tile->a), b = IsoV2Math::project(tile->b),
             foot = a.lerp(b, 0.5);
  const double slope = std::abs(b.x - a.x) > 0.01 ? (b.y - a.y) / (b.x - a.x) : 0;
  return {{s, 2 * slope * s}, {0, -s}, {at.x, 2 * foot.y + 2 * slope * (at.x - foot.x) - at.y}};
}

void add_reflections(Element& parent, const LakeField& lake) {
  const MaterialRef material = Material::load(MIRROR);
  if (!material) return;
  material->set("field", lake.picture);
  material->set("field_origin", lake.place.position());
  material->set("field_size", lake.place.size());
  material->set("field_range", float(RANGE));
  material->set("plateau", plateau_map(lake.place));
  material->set("plateau_range", float(PLATEAU_RANGE));
  parent.material(material);
  std::vector<const IsoObject*> found;
  for (const IsoObject& object : IsoV2Objects::catalog()) {
    constexpr double LIFTED = 0.1;  // levels
    if (object.texture && object.kind != "blocker" && object.lift <= LIFTED &&
        IsoV2GridWater::water_depth(object.foot) >= -REFLECT_REACH) {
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
    sprite->transform(mirrored(*object));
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

std::shared_ptr<const LakeField> lake_field(int level) {
  const std::string name = "lake_field" + (level ? "_" + std::to_string(level) : std::string());
  const Result<Dict> meta = read_json_dict(packaged_files(), std::string(ART) + name + ".json");
  auto lake = std::make_shared<LakeField>();
  lake->level = level;
  if (level == 0) {
    lake->place = IsoV2LakeField::field_rect().real();
  } else if (meta) {
    const List origin = meta->list("origin"), size = meta->list("size");
    lake->place = {origin[0].num(), origin[1].num(), size[0].num(), size[1].num()};
  }
  if (lake->place.empty()) return nullptr;
  lake->picture = art(name + ".png");
  lake->pixels = lake->picture ? lake->picture->pixels() : nullptr;
  return lake->pixels && !lake->pixels->empty() ? lake : nullptr;
}

TextureRef variation() {
  return Texture::load("iso_v2/art/ground/spots.png", PictureUse::SCALED_DATA);
}

void warm() {
  warmed = make_parts();
}

void build(Element& ground) {
  const Element* standing = ground.child(NODES[0]);
  if (standing && standing->mark(MADE_FOR).whole() == IsoV2Terrain::version()) return;
  for (const std::string_view name : NODES) {
    if (Element* old = ground.child(name)) old->free();
  }
  if (!warmed || warmed->made_for != IsoV2Terrain::version()) warmed = make_parts();
  // Only the lake holds on to them: other fields need the room.
  const LakeParts parts = std::move(*std::exchange(warmed, std::nullopt));
  const MaterialRef material = parts.lake ? Material::load(SHADER) : nullptr;
  if (!material) return;
  const LakeField& lake = *parts.lake;
  lake_material = material;
  describe(*material, lake, parts.islands);
  material->set("ripple", Texture::load(RIPPLE, PictureUse::SCALED_DATA));
  material->set("mist", Texture::load(MIST, PictureUse::SCALED_DATA));
  material->set("variation", variation());
  set_texture(*material, "bed", parts.bed ? parts.bed->texture : nullptr);
  if (parts.bed) {
    material->set("bed_origin", parts.bed->origin);
    material->set("bed_size", parts.bed->size);
  }
  set_texture(*material, "flow", art("flow_map.png"));
  material->set("plateau", parts.plateau);
  material->set("plateau_range", float(PLATEAU_RANGE));
  set_texture(*material, "beach_map", parts.beach);
  material->set("beach_max", float(BEACH_MAX));
  material->set("live", live ? 1.0f : 0.0f);

  const bool bakes =
      !parts.reflection && IsoV2ReflectBake::can_build() && ground.in_tree() && ground.parent();
  apply_reflection(parts.reflection);
  const bool whole = parts.reflection || bakes;
  ground.add<Surface>(lake, parts.surface, material, whole ? WHOLE : BELOW)
      ->name(NODES[0])
      ->mark(MADE_FOR, IsoV2Terrain::version());
  if (bakes) IsoV2ReflectBake::start(*ground.parent());
  if (whole) return;
  add_reflections(*ground.add<Element>()->name(NODES[1]), lake);
  ground.add<Surface>(lake, parts.surface, material->copy(), ABOVE)->name(NODES[2]);
}

void build_tops(Element& world) {
  for (int level = 1; level <= IsoV2GridPlateau::LEVELS; ++level) {
    const std::string suffix = level > 1 ? std::to_string(level) : std::string();
    Element* view = world.child("Plateau" + suffix);
    if (!view) continue;
    for (const std::string_view name : {"ShoreTop", "FallsTop"}) {
      if (Element* old = view->child(name)) old->free();
    }
    const IsoV2PlateauTier* tier = IsoV2GridPlateau::tier(level);
    if (!tier || tier->flat()) continue;
    const std::shared_ptr<const LakeField> lake = lake_field(level);
    const MaterialRef first = lake_material.lock();
    if (lake && first) {
      const MaterialRef material = first->copy();
      describe(*material, *lake, islands(*lake));
      for (const std::string name : {"bed", "flow", "beach_map"}) {
        set_texture(*material, name, nullptr);
      }
      material->set("has_reflect", 0.0f);
      material->set("plateau", TextureRef());
      view->add<Surface>(*lake, surface(*lake), material, WHOLE)->name("ShoreTop")->move_to(1);
    }
    view->add<IsoV2FallsView>(level, true)->name("FallsTop");
  }
}

void apply_reflection(const std::optional<PlacedPicture>& baked) {
  const MaterialRef material = lake_material.lock();
  if (!material) return;
  material->set("has_reflect", baked ? 1.0f : 0.0f);
  material->set("reflect_map", baked ? baked->texture : nullptr);
  if (!baked) return;
  material->set("reflect_origin", baked->origin);
  material->set("reflect_size", baked->size);
}

void set_live(bool on) {
  live = on;
  if (const MaterialRef material = lake_material.lock()) material->set("live", on ? 1.0f : 0.0f);
}

}  // namespace kelbrin::IsoV2Shore
