// How much of the target each draw call paints.
#include <algorithm>
#include <cmath>

#include "draw/draw_stream.h"
#include "draw/material.h"

namespace kelbrin {

namespace {

// Cuts the triangle to the visible rectangle and sums the cross products around the outline.
// Corners (0,0), (4,0), (0,3) give 12, so an area of 6. The absolute value accepts either winding,
// and a triangle wholly outside gives 0.
double area_in(const std::array<Vertex, 3>& triangle, const Rect& seen) {
  const std::vector<Vertex> part = clipped(triangle, seen);
  double twice = 0;
  for (size_t i = 0; i < part.size(); ++i) {
    const Vertex &a = part[i], &b = part[(i + 1) % part.size()];
    twice += double(a.x) * b.y - double(b.x) * a.y;
  }
  return std::abs(twice) / 2;
}

// Plain calls and those without a texture go by the shader's name alone.
std::string name_of(const DrawKey& key) {
  const std::string shader = key.material ? key.material->shader()->name() : "standard";
  if (key.plain || !key.texture) return shader;
  return shader + " · " + (key.texture->path().empty() ? "(made)" : key.texture->path());
}

}  // namespace

// Adds up triangle areas as shares of the target. Overlapping triangles count each time, so a call
// can exceed 1.
std::vector<Renderer::Painted> Renderer::painted() const {
  std::vector<Painted> calls;
  for (const DrawCall& call : stream_->calls) {
    Rect seen{0, 0, double(width_), double(height_)};
    if (call.key.clip >= 0 && !stream_->clips[size_t(call.key.clip)].everywhere) {
      const auto& [left, top, right, bottom] = stream_->clips[size_t(call.key.clip)].sides;
      // Clips are stored as four sides, while Rect takes a corner and a size.
      seen = seen.clipped({double(left), double(top), double(right - left), double(bottom - top)});
    }
    double area = 0;
    // `corner` gives the vertex for a running index; this hides whether it comes from a mesh or
    // from cards. An incomplete last triangle is left out.
    const auto add = [&](size_t count, auto&& corner) {
      for (size_t i = 0; i + 3 <= count && !seen.empty(); i += 3) {
        area += area_in({corner(i), corner(i + 1), corner(i + 2)}, seen);
      }
    };
    if (call.mesh >= 0) {
      const MeshDraw& draw = stream_->meshes[size_t(call.mesh)];
      const Triangles& mesh = draw.mesh->triangles_;
      const auto& [xx, xy, yx, yy] = draw.axes;
      // Mesh vertices are in the mesh's own space and need the call's axes and origin.
      add(mesh.indices.size(), [&](size_t i) {
        const Vertex& v = mesh.vertices[mesh.indices[i]];
        return Vertex{.x = xx * v.x + yx * v.y + draw.origin[0],
                      .y = xy * v.x + yy * v.y + draw.origin[1]};
      });
    } else {
      add(call.index_count, [&](size_t i) {
        const CardVertex& v = stream_->vertices[stream_->joined[call.first_index + i]];
        return Vertex{.x = v.x, .y = v.y};
      });
    }
    // On a 200 x 100 target, two triangles of 2500 each give 5000 / 20000 = 0.25.
    calls.push_back({name_of(call.key), area / (double(width_) * height_)});
  }
  return calls;
}

}  // namespace kelbrin
