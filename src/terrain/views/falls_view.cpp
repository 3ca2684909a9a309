#include "terrain/views/falls_view.h"

#include "core/json_file.h"
#include "core/projection.h"
#include "draw/canvas.h"
#include "fields/water_look.h"
#include "fields/water_tuning.h"
#include "terrain/views/falls.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

namespace {

constexpr std::string_view FOLDER = "iso_v2/art/fall_v3/", WAVES = "iso_v2/base_map/art/",
                           SHADER = "iso_v2/falls", CURTAIN_SHADER = "iso_v2/base_map/base_water";

// What the shader is told by the vertex colour's red.
constexpr float LIP = 0, SHADE = 0.1f, MIST = 0.25f, FOAM = 0.5f;

const Falls::Kit& kit() {
  static const Falls::Kit read = Falls::Kit::read(
      read_json_dict(packaged_files(), std::string(FOLDER) + "kit.json").value_or(Dict()));
  return read;
}

TextureRef texture(std::string_view folder, std::string_view name, PictureUse use) {
  return Texture::load(std::string(folder) + std::string(name), use);
}

// One for all curtains, while any is there.
MaterialRef curtain_material() {
  static std::weak_ptr<Material> shared;
  if (MaterialRef held = shared.lock()) return held;
  MaterialRef material = Material::load(CURTAIN_SHADER);
  if (!material) return nullptr;
  material->set("kit_uv", 1.0f);
  material->set("map_origin", kit().rect.position());
  material->set("picture_size", kit().rect.size());
  material->set("water_map", texture(FOLDER, "water_map.png", PictureUse::DATA));
  material->set("fall_map", texture(FOLDER, "fall_map.png", PictureUse::DATA));
  material->set("water_clean", texture(FOLDER, "water_clean.png", PictureUse::UNSCALED));
  material->set("ripple", texture(WAVES, "ripple.png", PictureUse::DATA));
  material->set("mist", texture(WAVES, "mist.png", PictureUse::DATA));
  for (const auto& [name, value] : WaterTuningValues::load_saved()) {
    if (!name.starts_with(WaterTuningValues::LAKE)) material->set(name, float(value.num()));
  }
  IsoV2WaterLook::current().track(material, "base");
  shared = material;
  return material;
}

class Curtain : public Element {
 public:
  void show(Triangles triangles) {
    mesh_ = triangles.empty() ? nullptr : std::make_shared<Mesh>(std::move(triangles));
    if (mesh_ && !picture_) picture_ = texture(FOLDER, "kit.png", PictureUse::SCALED);
    redraw();
  }

 protected:
  void on_draw(Canvas& canvas) override {
    if (mesh_ && picture_) canvas.mesh(mesh_, picture_);
  }

 private:
  MeshRef mesh_;
  TextureRef picture_;
};

// A strip along a face: from one line beside the edge to another, each at a height.
struct Border {
  double out, height, v;  // cells along the normal, levels, picture coordinate
};
void add_strip(Triangles& mesh, const Falls::Face& face, float kind, const Border& near,
               const Border& far) {
  const auto first = uint32_t(mesh.vertices.size());
  const Color data{kind, float(clamp01(face.run / IsoV2FallsView::MAX_RUN)), 0, 1};
  const auto corner = [&](Vec2 end, double u, const Border& border) {
    const Vec2 at = IsoV2Math::project(end + face.normal * border.out, border.height);
    mesh.vertices.push_back({float(at.x), float(at.y), float(u), float(border.v), data});
  };
  corner(face.a, face.u0, near);
  corner(face.b, face.u1, near);
  corner(face.b, face.u1, far);
  corner(face.a, face.u0, far);
  for (const uint32_t k : {0, 1, 2, 0, 2, 3}) mesh.indices.push_back(first + k);
}

// Where water tips over. It begins and ends a little beyond the chain.
void add_lip(Triangles& mesh, Falls::Face face) {
  const double longer = IsoV2Tune::falls("LIP_EXTEND");
  const Vec2 along = (face.b - face.a).normalized() * longer;
  if (face.u0 == 0) {
    face.a = face.a - along;
    face.u0 -= longer / face.run;
  }
  if (face.u1 == 1) {
    face.b = face.b + along;
    face.u1 += longer / face.run;
  }
  const double height = face.flat ? 0 : face.top;
  add_strip(mesh, face, LIP, {-IsoV2Tune::falls("LIP_NEAR"), height, 0},
            {IsoV2Tune::falls("LIP_FAR"), height, 1});
}

// Foam in the pool, and the dark gap before it where the ground is level.
void add_pool(Triangles& mesh, const Falls::Face& face) {
  if (!face.flat) {
    const double hidden = face.top - face.low;
    add_strip(mesh, face, FOAM, {hidden - 0.3, face.low, 0.4}, {hidden + 2.4, face.low, 1});
    return;
  }
  add_strip(mesh, face, FOAM, {IsoV2Tune::falls("FOAM_FROM"), face.low, 0},
            {IsoV2Tune::falls("FOAM_TO"), face.low, 1});
  add_strip(mesh, face, SHADE, {IsoV2Tune::falls("LIP_FAR"), face.low, 0},
            {IsoV2Tune::falls("GAP"), face.low, 1});
}

void add_mist(Triangles& mesh, const Falls::Face& face) {
  if (!face.flat) {
    add_strip(mesh, face, MIST, {0.5, face.top + 1.1, 0}, {1.3, face.low, 1});
    return;
  }
  const double from = IsoV2Tune::falls("FOAM_FROM");
  add_strip(mesh, face, MIST, {from + 0.6, face.low + (face.top - face.low) / 2, 0},
            {from + 0.4, face.low, 1});
}

}  // namespace

IsoV2FallsView::IsoV2FallsView(int level, bool crest_only)
    : level_(level), crest_only_(crest_only) {
  if (MaterialRef material = Material::load(SHADER)) {
    IsoV2WaterLook::current().track(material, "falls");
    own_material(std::move(material));
  }
  curtain_ = add<Curtain>()->name("Kit");
  join(IsoV2Tune::FALLS_GROUP);
}

void IsoV2FallsView::on_enter() {
  rebuild();
}

void IsoV2FallsView::rebuild() {
  std::vector<Falls::Face> faces = Falls::faces(terrain_of(*this));
  std::erase_if(faces, [this](const Falls::Face& face) { return face.level != level_; });
  faces = Falls::chains(faces);

  Triangles curtains;
  if (kit().there()) {
    for (const Falls::Run& run : Falls::runs(faces)) {
      if (!crest_only_ || !run.flat)
        Falls::add_curtain(curtains, kit(), run, IsoV2Tune::falls("DROP"), crest_only_);
    }
  }
  if (!curtains.empty()) curtain_->material(curtain_material());
  static_cast<Curtain*>(curtain_)->show(std::move(curtains));

  std::erase_if(faces, [](const Falls::Face& face) { return !face.away; });
  Triangles water;
  if (!crest_only_) {
    for (const Falls::Face& face : faces) add_pool(water, face);
  }
  for (const Falls::Face& face : faces) {
    if (face.flat != crest_only_) add_lip(water, face);
  }
  if (!crest_only_) {
    for (const Falls::Face& face : faces) add_mist(water, face);
  }
  mesh_ = water.empty() ? nullptr : std::make_shared<Mesh>(std::move(water));
  redraw();
}

void IsoV2FallsView::on_draw(Canvas& canvas) {
  if (mesh_) canvas.mesh(mesh_);
}

}  // namespace kelbrin
