// Reading .glb files: glTF 2.0 with everything in one file.
#include "draw/model.h"

#include <cmath>
#include <cstring>
#include <map>

#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "draw/model_buffers.h"
#include "draw/resource_cache.h"

namespace kelbrin {

namespace {

// Row major; the last row is always 0 0 0 1.
struct Matrix {
  // Starts as the identity: three columns of turn and scale, then the move in the fourth.
  double m[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};

  // The product applies `inner` first, then this matrix. The unstored last row of `inner` is why
  // only the fourth column takes this matrix's own move: scale 3 and move 10 around an inner move
  // of 2 give 3 * 2 + 10 = 16.
  Matrix operator*(const Matrix& inner) const {
    Matrix result;
    for (int row = 0; row < 3; ++row) {
      for (int column = 0; column < 4; ++column) {
        double sum = column == 3 ? m[row][3] : 0;
        for (int k = 0; k < 3; ++k) sum += m[row][k] * inner.m[k][column];
        result.m[row][column] = sum;
      }
    }
    return result;
  }
  Vec3 row(int i) const { return {m[i][0], m[i][1], m[i][2]}; }
  Vec3 origin() const { return {m[0][3], m[1][3], m[2][3]}; }
  Vec3 point(Vec3 p) const { return Vec3{row(0).dot(p), row(1).dot(p), row(2).dot(p)} + origin(); }
  // Directions that stand on surfaces keep standing on them, also under uneven scales.
  Vec3 normal(Vec3 n) const {
    const Vec3 a = row(1).cross(row(2)), b = row(2).cross(row(0)), c = row(0).cross(row(1));
    return Vec3{a.dot(n), b.dot(n), c.dot(n)}.normalized();
  }
  // The sign of the determinant: negative when an odd number of axes is turned over, as with the
  // scale -1 1 1.
  bool mirrors() const { return row(0).dot(row(1).cross(row(2))) < 0; }
};

// Copies the bytes, since `at` need not be aligned for a 32 bit number. The caller makes sure that
// four bytes are there.
uint32_t word(std::span<const uint8_t> bytes, size_t at) {
  uint32_t value = 0;
  std::memcpy(&value, &bytes[at], 4);
  return value;
}

// A list with fewer than three entries counts as absent as a whole; further entries are ignored.
Vec3 vector(const Views<>& list, Vec3 otherwise) {
  if (list.size() < 3) return otherwise;
  return {list[0].num(otherwise.x), list[1].num(otherwise.y), list[2].num(otherwise.z)};
}

// Three entries give an opaque colour, a fourth is the opacity. Parts are held between 0 and 1.
Color color(const Views<>& list, const Color& otherwise) {
  if (list.size() < 3) return otherwise;
  auto part = [&](int64_t i) { return float(clamp01(list[i].num(1))); };
  return {part(0), part(1), part(2), list.size() > 3 ? part(3) : 1};
}

}  // namespace

// Every step answers false for a fault and leaves its text in `error`.
class GlbReader {
 public:
  explicit GlbReader(std::span<const uint8_t> file) : file_(file) {}

  std::string error;

  // The order matters: parts check their material against the finished list of materials, and
  // nodes place meshes that are already read. After a fault the half-filled model is not handed
  // out.
  ModelRef read() {
    if (!open() || !read_materials() || !read_meshes() || !read_nodes()) return nullptr;
    if (model_->body_.empty() && model_->turret_.empty()) {
      fail("nothing to see in it");
      return nullptr;
    }
    return model_;
  }

 private:
  // Many parts may name the same numbers and pictures: a small file must not become a huge model.
  static constexpr size_t MOST_INDICES = 3 * Model::MOST_VERTICES, MOST_PICTURES = 16;

  // A run of equal elements in the buffer, checked to lie inside it.
  struct Run {
    // Points into the caller's file at the first element; nothing is copied until the numbers are
    // read.
    const uint8_t* data = nullptr;
    // The stride counts bytes from the start of one element to the start of the next, so that
    // interleaved vertices can be read too.
    size_t count = 0, stride = 0;
    int64_t kind = 0;  // 5121, 5123, 5125 whole numbers of 1, 2, 4 bytes; 5126 reals
  };
  struct Part {
    // Position in the model's list of materials, already brought into range.
    size_t material;
    std::vector<ModelVertex> vertices;
    std::vector<uint32_t> indices;
  };

  // Keeps the first reason, which is nearest to the cause. The answer is false so that a caller
  // can return it directly.
  bool fail(std::string_view reason) {
    if (error.empty()) error = reason;
    return false;
  }

  bool open() {
    // The header takes 12 bytes and the head of the first chunk 8, so the fixed places read below
    // exist once there are 20 bytes.
    if (file_.size() < 20 || std::memcmp(file_.data(), "glTF", 4) != 0 || word(file_, 4) != 2) {
      return fail("no .glb file of version 2");
    }
    // Taken from the file, so it is compared with what remains after those 20 bytes before any
    // text is read.
    const size_t json_size = word(file_, 12);
    if (std::memcmp(&file_[16], "JSON", 4) != 0 || json_size > file_.size() - 20)
      return fail("cut off");
    const auto* text = reinterpret_cast<const char*>(&file_[20]);
    const auto json = parse_json_dict({text, json_size});
    if (!json) return fail("damaged description");
    json_ = *json;
    const size_t next = 20 + json_size;
    // The binary chunk may be absent. Then the buffer stays empty and any view into it fails
    // later. The comparison of four bytes includes the zero that ends "BIN".
    if (next + 8 <= file_.size() && std::memcmp(&file_[next + 4], "BIN", 4) == 0) {
      const size_t size = word(file_, next);
      if (size > file_.size() - next - 8) return fail("cut off");
      buffer_ = file_.subspan(next + 8, size);
    }
    for (const Value& buffer : json_.list("buffers")) {
      if (buffer.dict().has("uri")) return fail("refers to another file");
    }
    return true;
  }

  bool read_view(int64_t index, std::span<const uint8_t>& bytes, size_t* stride = nullptr) {
    const Views<> views = json_.list("bufferViews");
    if (index < 0 || index >= int64_t(views.size()))
      return fail("a buffer view that does not exist");
    const View<> view = views[index].dict();
    const int64_t offset = view.whole("byteOffset"), length = view.whole("byteLength");
    // The length is compared with what is left after the offset, since the sum of two numbers from
    // the file could overflow. In a buffer of 100 bytes, offset 90 with length 20 fails because 20
    // > 10.
    if (view.whole("buffer") != 0 || offset < 0 || length <= 0 ||
        offset > int64_t(buffer_.size()) || length > int64_t(buffer_.size()) - offset) {
      return fail("a buffer view outside the file");
    }
    bytes = buffer_.subspan(size_t(offset), size_t(length));
    // 0 stands for elements without gaps; read_run then puts in their own size. The upper limit
    // keeps the products there small.
    if (stride) *stride = size_t(std::clamp<int64_t>(view.whole("byteStride"), 0, 252));
    return true;
  }

  // Turns an accessor into a run whose elements all lie inside its buffer view. real_at and
  // whole_at do no checks of their own, so they may only be used on a run that passed here, with
  // an index below its count.
  bool read_run(const Value& which, std::string_view type, Run& run) {
    const Views<> accessors = json_.list("accessors");
    const int64_t index = which.whole(-1);
    if (index < 0 || index >= int64_t(accessors.size()))
      return fail("an accessor that does not exist");
    const View<> accessor = accessors[index].dict();
    if (accessor.text("type") != type) return fail("an accessor of another type");
    run.kind = accessor.whole("componentType");
    const size_t part = run.kind == 5121                       ? 1
                        : run.kind == 5123                     ? 2
                        : run.kind == 5125 || run.kind == 5126 ? 4
                                                               : 0;
    const size_t parts = type == "VEC3" ? 3 : type == "VEC2" ? 2 : 1;
    const int64_t count = accessor.whole("count"), offset = accessor.whole("byteOffset");
    // An unknown component type has size 0 and ends here. A count of at least 1 is needed below,
    // where 1 is subtracted from it.
    if (part == 0 || count <= 0 || count > int64_t(MOST_INDICES) || offset < 0) {
      return fail("an impossible accessor");
    }
    std::span<const uint8_t> bytes;
    if (!read_view(accessor.whole("bufferView", -1), bytes, &run.stride)) return false;
    if (run.stride == 0) run.stride = part * parts;
    run.count = size_t(count);
    // The last element needs only its own size, not a full stride. Three tight positions at offset
    // 12 end at 12 + 12 * 2 + 12 = 48, so a view of 48 bytes is just enough.
    if (uint64_t(offset) + run.stride * (run.count - 1) + part * parts > bytes.size()) {
      return fail("an accessor outside its buffer view");
    }
    run.data = bytes.data() + offset;
    return true;
  }

  // For runs of kind 5126 only; `part` picks the number within the element.
  static float real_at(const Run& run, size_t i, size_t part) {
    float value = 0;
    std::memcpy(&value, run.data + i * run.stride + part * 4, 4);
    return value;
  }
  static uint32_t whole_at(const Run& run, size_t i) {
    // Starts at zero because shorter kinds fill only one or two of its bytes.
    uint32_t value = 0;
    std::memcpy(&value, run.data + i * run.stride, run.kind == 5121 ? 1 : run.kind == 5123 ? 2 : 4);
    return value;
  }

  bool read_texture(int64_t index, TextureRef& texture) {
    const int64_t source = json_.list("textures")[index].dict().whole("source", -1);
    const View<> image = json_.list("images")[source].dict();
    if (index < 0 || source < 0 || image.has("uri")) return fail("a picture outside the file");
    // Materials that name the same picture share one texture. The entry is made before decoding;
    // if that fails it stays empty, but then the whole reading ends as well.
    const auto [place, fresh] = pictures_.try_emplace(source);
    if (!fresh) return texture = place->second, true;
    // The new entry is already counted, so the sixteenth picture passes and the seventeenth fails.
    if (pictures_.size() > MOST_PICTURES) return fail("too many pictures");
    std::span<const uint8_t> bytes;
    if (!read_view(image.whole("bufferView", -1), bytes)) return false;
    // The decoder gets `error` itself, so a failure here returns without another text.
    const auto pixels = Pixels::decode(bytes, &error);
    if (!pixels) return false;
    if (std::max(pixels->width(), pixels->height()) > Model::MOST_TEXTURE_SIDE) {
      return fail("a picture that is too large");
    }
    texture = place->second = Texture::from_pixels(*pixels);
    return true;
  }

  bool read_materials() {
    const Views<> materials = json_.list("materials");
    // Checked before the loop, so that no picture is decoded for a file that is refused anyway.
    if (materials.size() > 256) return fail("too many materials");
    for (const Value& entry : materials) {
      const View<> material = entry.dict(), looks = material.dict("pbrMetallicRoughness");
      ModelMaterial& made = model_->materials_.emplace_back();
      made.color = color(looks.list("baseColorFactor"), {});
      made.metallic = float(clamp01(looks.num("metallicFactor", 1)));
      made.roughness = float(clamp01(looks.num("roughnessFactor", 1)));
      made.emission = color(material.list("emissiveFactor"), made.emission);
      made.two_sided = material.flag("doubleSided");
      const View<> texture = looks.dict("baseColorTexture");
      if (texture.has("index") && !read_texture(texture.whole("index"), made.texture)) return false;
    }
    model_->materials_.emplace_back();  // for what names none
    return true;
  }

  // Reads one primitive into vertices and triangles that later steps can use unchecked: indices
  // are in range, their number is a multiple of three, and the material exists.
  bool read_part(const View<>& primitive, Part& part) {
    const View<> attributes = primitive.dict("attributes");
    Run positions, normals, uvs, open;
    if (!read_run(attributes["POSITION"], "VEC3", positions)) return false;
    const bool has_normals = attributes.has("NORMAL"), has_uvs = attributes.has("TEXCOORD_0");
    if (has_normals && !read_run(attributes["NORMAL"], "VEC3", normals)) return false;
    if (has_uvs && !read_run(attributes["TEXCOORD_0"], "VEC2", uvs)) return false;
    const bool has_open = attributes.has("_OPEN");  // of our own: 255 sees the whole sky
    if (has_open && !read_run(attributes["_OPEN"], "SCALAR", open)) return false;
    // Positions and normals must be reals, and there must be a normal for every position, as the
    // loop below reads both with the same index.
    if (positions.kind != 5126 ||
        (has_normals && (normals.kind != 5126 || normals.count < positions.count))) {
      return fail("vertices of an unknown kind");
    }
    // Picture coordinates and openness of another kind, or too few of them, do not spoil the
    // model: the vertices then keep 0 and 1 in their place.
    const bool usable_uvs = has_uvs && uvs.kind == 5126 && uvs.count >= positions.count;
    const bool usable_open = has_open && open.kind == 5121 && open.count >= positions.count;
    // Summed over all parts of the file, and before the vertices take any memory.
    vertex_count_ += positions.count;
    if (vertex_count_ > Model::MOST_VERTICES) return fail("too many vertices");

    part.vertices.resize(positions.count);
    for (size_t i = 0; i < positions.count; ++i) {
      ModelVertex& vertex = part.vertices[i];
      for (size_t k = 0; k < 3; ++k) {
        vertex.position[k] = real_at(positions, i, k);
        vertex.normal[k] = has_normals ? real_at(normals, i, k) : 0;
        if (!std::isfinite(vertex.position[k]) || !std::isfinite(vertex.normal[k])) {
          return fail("numbers that are not finite");
        }
      }
      for (size_t k = 0; k < 2; ++k) vertex.uv[k] = usable_uvs ? real_at(uvs, i, k) : 0;
      // A byte of 51 gives 51 / 255 = 0.2.
      if (usable_open) vertex.open = float(whole_at(open, i)) / 255;
    }

    if (primitive.has("indices")) {
      Run indices;
      if (!read_run(primitive["indices"], "SCALAR", indices)) return false;
      if (indices.kind == 5126) return fail("indices of an unknown kind");
      index_count_ += indices.count;
      if (index_count_ > MOST_INDICES) return fail("too many triangles");
      // Drops an incomplete last triangle: 8 indices become 6. Later loops go in steps of three
      // and read two further on.
      part.indices.resize(indices.count / 3 * 3);
      for (size_t i = 0; i < part.indices.size(); ++i) {
        part.indices[i] = whole_at(indices, i);
        // flatten reads vertices through these indices, so they are checked before it runs.
        if (part.indices[i] >= positions.count) return fail("an index without a vertex");
      }
    } else {
      // Without indices, each three vertices in a row make a triangle.
      part.indices.resize(positions.count / 3 * 3);
      for (size_t i = 0; i < part.indices.size(); ++i) part.indices[i] = uint32_t(i);
    }
    if (!has_normals) flatten(part);
    const auto last = int64_t(model_->materials_.size()) - 1;
    // A missing or impossible number leads to the plain material that read_materials added at the
    // end. With two materials in the file that is number 2.
    const int64_t material = primitive.whole("material", last);
    part.material = size_t(material < 0 || material > last ? last : material);
    return true;
  }

  // Without normals every triangle is flat, with vertices of its own.
  static void flatten(Part& part) {
    // One vertex for each index, so that neighbours no longer share any: a square of 4 vertices
    // and 6 indices ends with 6 vertices and the indices 0 to 5.
    std::vector<ModelVertex> vertices(part.indices.size());
    for (size_t i = 0; i < part.indices.size(); i += 3) {
      Vec3 corner[3];
      for (size_t k = 0; k < 3; ++k) {
        vertices[i + k] = part.vertices[part.indices[i + k]];
        const float* p = vertices[i + k].position;
        corner[k] = {p[0], p[1], p[2]};
        part.indices[i + k] = uint32_t(i + k);
      }
      // Corners that run counterclockwise give a normal towards the viewer: (0,0,0), (1,0,0),
      // (0,1,0) give (0,0,1).
      const Vec3 normal = (corner[1] - corner[0]).cross(corner[2] - corner[0]).normalized();
      for (size_t k = 0; k < 3; ++k) {
        vertices[i + k].normal[0] = float(normal.x);
        vertices[i + k].normal[1] = float(normal.y);
        vertices[i + k].normal[2] = float(normal.z);
      }
    }
    part.vertices = std::move(vertices);
  }

  bool read_meshes() {
    for (const Value& mesh : json_.list("meshes")) {
      // Added even if no primitive is kept, since nodes name meshes by their position.
      std::vector<Part>& parts = meshes_.emplace_back();
      for (const Value& primitive : mesh.dict().list("primitives")) {
        if (primitive.dict().whole("mode", 4) != 4) continue;  // points and lines are not drawn
        if (!read_part(primitive.dict(), parts.emplace_back())) return false;
      }
    }
    return true;
  }

  // The place of a node relative to its parent. A full matrix wins over separate move, turn and
  // scale.
  static Matrix place_of(const View<>& node) {
    Matrix place;
    const Views<> matrix = node.list("matrix");
    // The file stores columns one after another: row 1 of column 3, the move along y, is entry 13.
    // The last row is left out.
    if (matrix.size() == 16) {
      for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 4; ++column)
          place.m[row][column] = matrix[column * 4 + row].num();
      }
      return place;
    }
    const Vec3 move = vector(node.list("translation"), {}),
               scale = vector(node.list("scale"), {1, 1, 1});
    const Views<> turn = node.list("rotation");
    double x = turn[0].num(), y = turn[1].num(), z = turn[2].num(),
           w = turn.size() == 4 ? turn[3].num() : 1;
    const double size = std::sqrt(x * x + y * y + z * z + w * w);
    // The formulas below need a quaternion of length 1. One of length 0 is left alone and gives
    // the identity, instead of a division by zero.
    if (size > 0) x /= size, y /= size, z /= size, w /= size;
    // A quarter turn about y, (0, 0.7071, 0, 0.7071), makes the first column (0, 0, -1): what
    // pointed along +x then points along -z.
    const double rotation[3][3] = {
        {1 - 2 * (y * y + z * z), 2 * (x * y - z * w), 2 * (x * z + y * w)},
        {2 * (x * y + z * w), 1 - 2 * (x * x + z * z), 2 * (y * z - x * w)},
        {2 * (x * z - y * w), 2 * (y * z + x * w), 1 - 2 * (x * x + y * y)}};
    const double scales[3] = {scale.x, scale.y, scale.z}, moves[3] = {move.x, move.y, move.z};
    for (int row = 0; row < 3; ++row) {
      for (int column = 0; column < 3; ++column) {
        // Scaling whole columns means that the scale acts first, along the node's own axes, and
        // the turn after it.
        place.m[row][column] = rotation[row][column] * scales[column];
      }
      place.m[row][3] = moves[row];
    }
    return place;
  }

  // Puts a copy of the part into the surface of its material, so that parts of one material end up
  // in one surface. Positions are measured from `from`.
  static void add(std::vector<ModelSurface>& surfaces, const Part& part, const Matrix& place,
                  Vec3 from) {
    auto surface = std::find_if(surfaces.begin(), surfaces.end(),
                                [&](const ModelSurface& s) { return s.material == part.material; });
    if (surface == surfaces.end()) {
      surface = surfaces.insert(surfaces.end(), ModelSurface{part.material, {}, {}});
    }
    // Indices of the part count from its own first vertex. If the surface already holds 100
    // vertices, index 2 becomes 102.
    const auto base = uint32_t(surface->vertices.size());
    // Works on copies, since another node may place the same part again.
    for (ModelVertex vertex : part.vertices) {
      const Vec3 p =
          place.point({vertex.position[0], vertex.position[1], vertex.position[2]}) - from;
      const Vec3 n = place.normal({vertex.normal[0], vertex.normal[1], vertex.normal[2]});
      const double numbers[6] = {p.x, p.y, p.z, n.x, n.y, n.z};
      for (int k = 0; k < 3; ++k) {
        vertex.position[k] = float(numbers[k]);
        vertex.normal[k] = float(numbers[3 + k]);
      }
      surface->vertices.push_back(vertex);
    }
    // A mirroring place reverses the direction in which corners run, so two of them change places
    // to restore it.
    const bool mirrored = place.mirrors();
    for (size_t i = 0; i < part.indices.size(); i += 3) {
      const uint32_t a = base + part.indices[i], b = base + part.indices[i + 1],
                     c = base + part.indices[i + 2];
      surface->indices.insert(surface->indices.end(), {a, mirrored ? c : b, mirrored ? b : c});
    }
  }

  bool read_nodes() {
    const Views<> nodes = json_.list("nodes");
    if (nodes.size() > Model::MOST_NODES) return fail("too many nodes");
    // `child` marks nodes that have a parent. The first pass also checks all child numbers, which
    // the walk below then uses without a check.
    std::vector<bool> child(nodes.size(), false), seen(nodes.size(), false);
    for (const Value& node : nodes) {
      for (const Value& index : node.dict().list("children")) {
        const int64_t i = index.whole(-1);
        if (i < 0 || i >= int64_t(nodes.size())) return fail("a node that does not exist");
        // One parent at most keeps the nodes a set of trees. A node listed twice by the same
        // parent fails too.
        if (child[size_t(i)]) return fail("a node with two parents");
        child[size_t(i)] = true;
      }
    }

    struct Step {
      size_t node;
      Matrix place;
      bool turret;
    };
    std::vector<Step> steps;
    // Nodes without a parent are the roots. Nodes that form a ring all have parents, so the walk
    // does not reach them and they are not drawn.
    for (size_t i = nodes.size(); i-- > 0;) {
      if (!child[i]) steps.push_back({i, {}, false});
    }
    bool found = false;
    size_t drawn = 0;
    // Walks with a list of its own instead of recursion, so deep trees do not use up the call
    // stack. A parent is handled before its children, which need its place and its turret mark.
    while (!steps.empty()) {
      const Step step = steps.back();
      steps.pop_back();
      if (seen[step.node]) continue;
      seen[step.node] = true;
      const View<> node = nodes[int64_t(step.node)].dict();
      const Matrix place = step.place * place_of(node);
      bool turret = step.turret;
      // Only the first node of that name counts. Its origin is stored before any turret mesh is
      // added, as add measures from it.
      if (!found && node.text("name") == "turret_root") {
        found = turret = true;
        model_->turret_place_ = place.origin();
      }
      if (node.has("mesh")) {
        const int64_t mesh = node.whole("mesh", -1);
        if (mesh < 0 || mesh >= int64_t(meshes_.size())) return fail("a mesh that does not exist");
        for (const Part& part : meshes_[size_t(mesh)]) {
          // A mesh may stand at many nodes, so the sum is limited too.
          drawn += part.vertices.size();
          if (drawn > Model::MOST_VERTICES) return fail("too many vertices");
          add(turret ? model_->turret_ : model_->body_, part, place,
              turret ? model_->turret_place_ : Vec3{});
        }
      }
      const Views<> children = node.list("children");
      // Pushed backwards, so that the first child is taken first and nodes are met in the order of
      // the file.
      for (size_t i = children.size(); i-- > 0;) {
        steps.push_back({size_t(children[int64_t(i)].whole()), place, turret});
      }
    }
    return true;
  }

  // Both look into the caller's bytes, which must stay until reading is done.
  std::span<const uint8_t> file_, buffer_;
  View<> json_;
  // Model's constructor is private. This class is a friend and may call it, while std::make_shared
  // could not.
  std::shared_ptr<Model> model_{new Model};
  std::vector<std::vector<Part>> meshes_;
  std::map<int64_t, TextureRef> pictures_;  // by their number in the file
  // Sums over the whole file, not for one mesh.
  size_t vertex_count_ = 0, index_count_ = 0;
};

// Defined here because model.h only declares Buffers, and deleting `buffers_` needs the complete
// type.
Model::~Model() = default;

ModelRef Model::from_glb(std::span<const uint8_t> file, std::string* error) {
  GlbReader reader(file);
  ModelRef model = reader.read();
  // Also written after success, when it is empty.
  if (error) *error = reader.error;
  return model;
}

ModelRef Model::load(std::string_view path) {
  static ResourceCache<const Model> cache;
  return cache.get(path, [&]() -> ModelRef {
    const auto file = packaged_files().read(path);
    // Stays only if the file cannot be read; otherwise from_glb replaces it.
    std::string error = "missing";
    ModelRef model;
    if (file)
      model = from_glb({reinterpret_cast<const uint8_t*>(file->data()), file->size()}, &error);
    if (!model)
      log_warning("draw",
                  "model " + std::string(path) + ": " + error + "; nothing is shown for it");
    return model;
  });
}

}  // namespace kelbrin
