/*
 * Builds the materials, colour maps and polygons of which fire is drawn. An element's name leads
 * to its sheets, with fire's as the fallback; these go into a material together with noise or a
 * colour map, as its kind needs. Materials from standing() and stream() are kept by shader and
 * element, and their colour maps are repainted when the ramps' version changes. The polygon
 * functions append to the caller's mesh and leave what is already in it alone.
 */
#include "battle/flames.h"

#include <algorithm>
#include <map>

#include "content/element_ramps.h"
#include "content/elements.h"
#include "core/noise.h"

namespace kelbrin::Flames {

namespace {

constexpr std::string_view FIRE = "fire";
const FxShown WHOLE;
constexpr double FOOT = 0.825;  // where a flame stands, from the top of its picture
constexpr std::string_view STANDING = "fx/flame", STREAM = "fx/jet";
constexpr std::array<std::string_view, 3> USES = {"tank_sheet", "ground_sheet", "wreck_sheet"};

struct Sheets {
  std::string folder;
  FxFlame flame;
  TextureRef load(const std::string& file) const {
    return Texture::load(folder + file, PictureUse::COARSE_DATA);
  }
};

const FxKind* fx_of(std::string_view element) {
  const ElementKind* kind = Elements::find(element);
  // The element's own effect comes first, then fire. An effect without a flame is passed over too,
  // so callers may read fx->flame of any result that is not null.
  for (const std::string_view id : {kind ? std::string_view(kind->fx) : FIRE, FIRE}) {
    const FxKind* fx = Fx::find(id);
    if (fx && fx->flame) return fx;
  }
  return nullptr;
}

std::optional<Sheets> sheets_of(std::string_view element) {
  const FxKind* fx = fx_of(element);
  if (!fx) return {};
  return Sheets{"fx/" + fx->id + "/", *fx->flame};
}

Vec2 size_of(const FxGrid& grid) {
  return {double(grid.columns), double(grid.rows)};
}

MaterialRef make_standing(const Sheets& sheets, std::string_view element) {
  MaterialRef material = Material::load(STANDING);
  if (!material) return nullptr;
  std::array<float, 3> gain{};
  // The order of USES must match that of the flame's sheets and gains, as all three share one
  // index.
  for (size_t i = 0; i < USES.size(); ++i) {
    material->set(USES[i], sheets.load(sheets.flame.sheets[i]));
    gain[i] = float(sheets.flame.gain[i]);
  }
  material->set("gain", gain);
  material->set("loop_grid", size_of(sheets.flame.loop_grid));
  material->set("loop_time", float(sheets.flame.loop));
  material->set("fire_map", fire_map(element));
  return material;
}

MaterialRef make_balls(const Sheets& sheets, std::string_view shader) {
  MaterialRef material = Material::load(shader);
  if (!material) return nullptr;
  material->set("sheet", sheets.load(sheets.flame.jet_sheet));
  material->set("grid", size_of(sheets.flame.jet_grid));
  return material;
}

MaterialRef make_stream(const Sheets& sheets, std::string_view element) {
  MaterialRef material = make_balls(sheets, STREAM);
  if (material) material->set("fire_map", fire_map(element));
  return material;
}

// Materials stay for the rest of the program; asking for one also brings its colours up to date.
MaterialRef kept(std::string_view element, std::string_view shader,
                 MaterialRef (*make)(const Sheets&, std::string_view)) {
  // The key holds the shader too, since one element may have both a standing and a stream
  // material. A null result is kept like any other, so a failed one is not tried again.
  static std::map<std::string, MaterialRef, std::less<>> made;
  const std::string key = std::string(shader) + "/" + std::string(element);
  auto found = made.find(key);
  if (found == made.end()) {
    const auto sheets = sheets_of(element);
    found = made.emplace(key, sheets ? make(*sheets, element) : nullptr).first;
  } else {
    // The result is not needed here: the call repaints the map's texture in place, and the
    // material was given that texture when it was made.
    fire_map(element);
  }
  return found->second;
}

}  // namespace

const TextureRef& noise() {
  static const TextureRef made = [] {
    constexpr int SIZE = 128;
    return Texture::from_data(TexelFormat::R8, SIZE, SIZE, seamless_noise(SIZE, 0.04, 3).data(),
                              true);
  }();
  return made;
}

TextureRef fire_map(std::string_view element, bool jet) {
  struct Map {
    TextureRef texture;
    int64_t version = -1;
  };
  static std::map<std::pair<std::string, bool>, Map> maps;
  // The first request for a pair makes an empty entry with version -1, which sends it on to be
  // painted.
  Map& map = maps[{std::string(element), jet}];
  if (map.version == Elements::ramps_version()) return map.texture;
  // Noted before the colours are looked at, so an element without ramps is not asked again until
  // the version changes.
  map.version = Elements::ramps_version();
  const std::vector<Color> colors = Elements::fire_map(element, jet);
  if (colors.empty()) return map.texture;
  std::vector<uint8_t> texels;
  for (const Color& color : colors) {
    for (const float part : {color.r, color.g, color.b, 1.0f}) {
      // Parts outside 0 to 1 are clamped before they become bytes; 0.5 gives 127.5, which rounds
      // to 128.
      texels.push_back(uint8_t(std::lround(clamp01(part) * 255)));
    }
  }
  constexpr int WIDTH = Elements::FIRE_MAP_WIDTH, HEIGHT = Elements::MAX;
  // Repainting keeps the same texture object; a new one would leave kept materials with the old
  // colours.
  if (map.texture) {
    map.texture->repaint(texels.data(), 0, 0, WIDTH, HEIGHT);
  } else {
    map.texture = Texture::from_data(TexelFormat::RGBA8, WIDTH, HEIGHT, texels.data());
  }
  return map.texture;
}

MaterialRef standing(std::string_view element) {
  return kept(element, STANDING, make_standing);
}

MaterialRef stream(std::string_view element) {
  return kept(element, STREAM, make_stream);
}

// Each call makes its material anew from fire's sheets, outside the kept ones, and sets no colour
// map.
MaterialRef balls(std::string_view shader) {
  const auto sheets = sheets_of(FIRE);
  return sheets ? make_balls(*sheets, shader) : nullptr;
}

Resources resources() {
  Resources files{std::string(STANDING) + ".glsl", std::string(STREAM) + ".glsl"};
  // Only fire's sheets are listed; those of other elements are loaded when their material is made.
  if (const auto sheets = sheets_of(FIRE)) {
    for (const std::string& sheet : sheets->flame.sheets) {
      files.emplace_back(sheets->folder + sheet, PictureUse::COARSE_DATA);
    }
    files.emplace_back(sheets->folder + sheets->flame.jet_sheet, PictureUse::COARSE_DATA);
  }
  return files;
}

// Of five levels, the third gives 2 / 4 = 0.5. Levels out of range are clamped first, so 0 counts
// as 1 and gives 0.
float level_share(int level) {
  return float(std::clamp(level, 1, Elements::MAX) - 1) / float(Elements::MAX - 1);
}

void add_quad(Triangles& into, const Rect& rect, const Color& color) {
  // Indices count from the start of the whole mesh, so the new ones begin after the vertices
  // already there.
  const auto first = uint32_t(into.vertices.size());
  for (const Vec2 uv : {Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}, Vec2{0, 1}}) {
    const Vec2 at = rect.position() + rect.size() * uv;
    into.vertices.push_back({float(at.x), float(at.y), float(uv.x), float(uv.y), color});
  }
  for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) into.indices.push_back(first + corner);
}

void add_frame(Triangles& into, const FxShown& shown, const Rect& rect, const Color& color,
               double place_in_sheet, bool mirrored) {
  const auto first = uint32_t(into.vertices.size());
  for (const Vec2 corner : shown.outline(place_in_sheet)) {
    // An outline point is a fraction of the frame, and `kept` is the frame's part of the whole
    // picture. The point therefore serves both as texture coordinate and, scaled by `kept`, as
    // place in `rect`.
    Vec2 place = shown.kept.position() + shown.kept.size() * corner;
    // Only the place is flipped, 0.2 becoming 0.8, while the texture coordinate stays: that is
    // what mirrors the picture.
    if (mirrored) place.x = 1 - place.x;
    const Vec2 at = rect.position() + rect.size() * place;
    into.vertices.push_back({float(at.x), float(at.y), float(corner.x), float(corner.y), color});
  }
  // A fan from the first corner: five corners give three triangles, fewer than three give none.
  // The outline has to be convex for the fan to fill it exactly.
  for (uint32_t i = first + 1; i + 1 < into.vertices.size(); ++i) {
    into.indices.insert(into.indices.end(), {first, i, i + 1});
  }
}

const FxShown& standing_shown(std::string_view element, float kind) {
  const FxKind* fx = fx_of(element);
  // The numbers follow the order of USES: tank, ground, wreck. A kind equal to neither WRECK nor
  // GROUND counts as a tongue.
  return fx ? fx->flame->shown[kind == WRECK ? 2 : kind == GROUND ? 1 : 0] : WHOLE;
}

const FxShown& ball_shown(std::string_view element) {
  const FxKind* fx = fx_of(element);
  return fx ? fx->flame->jet_shown : WHOLE;
}

void add_turned(Triangles& into, Vec2 centre, Vec2 size, double angle, const Color& color) {
  // Laid around the origin first, so that the turn below goes about the quad's own centre; only
  // then is it moved. The loop touches just the four vertices added here.
  add_quad(into, Rect::around({}, size), color);
  for (size_t i = into.vertices.size() - 4; i < into.vertices.size(); ++i) {
    Vertex& vertex = into.vertices[i];
    const Vec2 at = centre + Vec2{vertex.x, vertex.y}.rotated(angle);
    vertex.x = float(at.x);
    vertex.y = float(at.y);
  }
}

Rect standing_on(Vec2 foot, double side) {
  // With a side of 100 the square begins 82.5 above the foot and reaches 17.5 below it.
  return {foot.x - side / 2, foot.y - side * FOOT, side, side};
}

}  // namespace kelbrin::Flames
