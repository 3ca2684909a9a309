#include "terrain/views/objects_view.h"

#include "core/projection.h"
#include "draw/canvas.h"
#include "engine/sprite.h"
#include "fields/tune.h"
#include "terrain/views/ground_view.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

IsoV2ObjectsView::IsoV2ObjectsView(int behind_level) : behind_level_(behind_level) {
  name(IsoV2Objects::layer_of(behind_level))->depth_sorted(true);
}

void IsoV2ObjectsView::rebuild() {
  const std::vector<Element*> before(children().begin(), children().end());
  for (Element* child : before) {
    if (child->has_mark("iso_object")) child->free();
  }
  const MapHost& field = *above<MapHost>();
  const IsoV2Terrain& terrain = terrain_of(*this);
  for (const IsoObject& object : field.scenery()->objects) {
    if (object.behind != behind_level_ || !object.texture) continue;
    if (object.is_edge() && terrain.look.art_hidden()) continue;
    const bool in_use =
        object.slot.empty() || terrain.layout.slot_active(object.slot, field.built_slots());
    add(make_sprite(*field.scenery(), object))->visible(in_use);
  }
}

namespace {

// Soil and turf behind a cliff, anchored to the world so that neighbours go on without a seam.
class Backing : public Element {
 public:
  Backing(const IsoObject& cliff, const Transform& from_field)
      : faces_(cliff.backing), turf_(cliff.turf), from_field_(from_field) {
    behind_parent(true);
  }

 protected:
  void on_draw(Canvas& canvas) override {
    constexpr Color RIM{0.8f, 0.78f, 0.74f}, FOOT{0.55f, 0.52f, 0.48f};
    constexpr Color TURF{0.65f, 0.64f, 0.57f};  // in the shade of the rim
    const TextureRef fill = Texture::load("iso_v2/art/cliff_fill.png");
    if (!fill) return;
    canvas.set_sampling({Sampling::Filter::MIPMAP, Sampling::Edge::MIRROR});
    IsoV2CanvasBatch batch;
    const auto add = [&](const Quad& quad, const std::array<Color, 4>& colors) {
      const double density = 2;  // px of the picture in one of the field
      std::array<Vec2, 4> points, uvs;
      for (size_t i = 0; i < 4; ++i) {
        points[i] = from_field_ * quad[i];
        uvs[i] = {quad[i].x * density / fill->size().x, quad[i].y * density / fill->size().y};
      }
      batch.shaded(points, colors, uvs);
    };
    for (const Quad& quad : faces_) add(quad, {RIM, RIM, FOOT, FOOT});
    for (const Quad& quad : turf_) add(quad, {TURF, TURF, TURF, TURF});
    batch.draw(canvas, fill);
  }

 private:
  std::vector<Quad> faces_, turf_;
  Transform from_field_;
};

// The ground before a cliff, painted back over its picture.
class Cover : public Element {
 public:
  Cover(Triangles ground, TextureRef picture, const Rect& place)
      : ground_(std::move(ground)), picture_(std::move(picture)), place_(place) {}

 protected:
  void on_draw(Canvas& canvas) override {
    canvas.set_material(material_of_ground());
    canvas.set_mask(picture_, place_);
    canvas.triangles(ground_);
  }

 private:
  // That of the plateau in the same field.
  MaterialRef material_of_ground() const {
    for (const Element* field = parent(); field; field = field->parent()) {
      for (const char* name : {"Plateau", "Ground"}) {
        if (const Element* view = field->child(name)) return view->own_material();
      }
    }
    return nullptr;
  }

  Triangles ground_;
  TextureRef picture_;
  Rect place_;
};

// In px of the picture, as far as it reaches.
Triangles ground_before(const IsoObject& cliff, const Rect& frame, const Transform& from_field) {
  Triangles ground;
  for (const OccluderTriangle& triangle : cliff.occluders) {
    std::array<Vertex, 3> corners;
    for (size_t i = 0; i < 3; ++i) {
      const Vec2 at = from_field * triangle.screen[i], map = triangle.map[i];
      corners[i] = {float(at.x), float(at.y), float(map.x), float(map.y),
                    IsoV2GroundView::shade_color(triangle.light[i])};
    }
    const std::vector<Vertex> piece = clipped(corners, frame);
    const auto first = uint32_t(ground.vertices.size());
    ground.vertices.insert(ground.vertices.end(), piece.begin(), piece.end());
    for (uint32_t i = 2; i < piece.size(); ++i) {
      ground.indices.insert(ground.indices.end(), {first, first + i - 1, first + i});
    }
  }
  return ground;
}

// A cliff's material for a wall beside a ramp.
MaterialRef at_ramp(const MaterialRef& cliff, const IsoObject& object) {
  if (!cliff) return nullptr;
  MaterialRef material = cliff->copy();
  const auto set_line = [&material](std::string_view name, const std::array<Vec2, 2>& line) {
    const float ends[] = {float(line[0].x), float(line[0].y), float(line[1].x), float(line[1].y)};
    material->set(name, std::span<const float>(ends));
  };
  if (object.floor_line) set_line("floor_line", *object.floor_line);
  if (!object.wedge) return material;
  const CliffWedge& wedge = *object.wedge;
  set_line("rim_src", wedge.rim_from);
  set_line("rim_dst", wedge.rim_to);
  material->set("face", wedge.face);
  material->set("face_v", wedge.face_down);
  material->set("cliff", wedge.cliff);
  material->set("away", object.away ? 1.0f : 0.0f);
  material->set("bent", 1.0f);
  material->set("has_field", 0.0f);  // its foot lies on the ramp
  return material;
}

// A sprite that developers shift while they look at it.
class TunedSprite : public Sprite, public Tuned {
 public:
  TunedSprite(const IsoObject& object, Vec2 offset)
      : Sprite(object.texture), name_(object.name), kind_(object.kind), offset_(offset) {
    scale(object.scale)->join(IsoV2Tune::SPRITE_GROUP);
    tune_changed();
  }
  void tune_changed() override {
    offset(offset_ + IsoV2Tune::sprite_shift(name_, kind_) / scale().x);
  }

 private:
  std::string name_;
  std::string_view kind_;
  Vec2 offset_;
};

std::unique_ptr<Sprite> sprite_of(const IsoObject& object, Vec2 offset) {
  if (IsoV2Tune::enabled) return std::make_unique<TunedSprite>(object, offset);
  auto sprite = std::make_unique<Sprite>(object.texture);
  sprite->offset(offset);
  return sprite;
}

}  // namespace

std::unique_ptr<Sprite> IsoV2ObjectsView::make_sprite(Scenery& scenery, const IsoObject& object) {
  const Vec2 place = IsoV2Math::project(object.foot) + Vec2{0, object.order};
  const Vec2 target = IsoV2Math::project(object.anchor_at, object.lift);
  auto sprite = sprite_of(object, (target - place) / object.scale - object.anchor);
  sprite->mark("iso_object", object.kind)->centred(false)->region(object.region);
  sprite->position(place)->scale(object.scale);
  if (!object.texture) return sprite;
  MaterialRef material = scenery.waterline.material_for(object);
  if (object.wedge || object.floor_line) material = at_ramp(material, object);
  if (material) sprite->own_material(std::move(material));
  if (object.wedge) return sprite;

  const Transform from_field = sprite->local_transform().inverse();
  if (!object.backing.empty() || !object.turf.empty()) {
    sprite->add<Backing>(object, from_field);
  }
  if (!object.occluders.empty() && !scenery.terrain->look.art_hidden()) {
    const Rect frame = sprite->drawn_rect();
    Triangles ground = ground_before(object, frame, from_field);
    if (!ground.empty()) sprite->add<Cover>(std::move(ground), object.texture, frame);
  }
  return sprite;
}

}  // namespace kelbrin
