// Drawing models: one light, plain surroundings, metal-rough materials.
#include "draw/model_view.h"

#include <algorithm>
#include <cmath>

#include "draw/model_buffers.h"
#include "draw/shader_program.h"

namespace kelbrin {

namespace {

// `turn` holds cosine and sine, and `turned` rotates about the upright axis; draw() uses the same
// formula for the turret's place, so the two must change together. Each vertex is first moved
// along its own normal by `thinner`, which is zero for whatever is not an outline.
constexpr const char* VERTEX = R"(#version 300 es
layout(location = 0) in vec3 position;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec2 uv;
layout(location = 3) in float open;
uniform mat4 to_picture;
uniform vec3 place;
uniform vec2 turn;
uniform float thinner;
out vec3 point;
out vec3 upright;
out vec2 at;
out float sky;
vec3 turned(vec3 v) { return vec3(turn.x * v.x + turn.y * v.z, v.y, turn.x * v.z - turn.y * v.x); }
void main() {
  point = turned(position + thinner * normal) + place;
  sky = open;
  upright = turned(normal);
  at = uv;
  gl_Position = to_picture * vec4(point, 1.0);
}
)";

// Works in linear light: the polynomial turns the texture's sRGB values into linear ones, and the
// last lines turn the sum back. Back faces get their normal flipped, which relies on the winding
// that draw() sets. The floor of 0.02 under `a` keeps `d` above zero for perfectly smooth
// materials, and the floor under `facing` does the same for `hidden`. Opacity is written as 1, so
// only texels that no triangle touches keep the clear background.
constexpr const char* FRAGMENT = R"(#version 300 es
precision highp float;
uniform vec4 color;
uniform vec3 emission;
uniform vec2 metal_rough;
uniform float shine;
uniform sampler2D picture;
uniform vec3 sun;
uniform float sun_energy;
uniform vec3 ambient;
uniform vec3 ground;
uniform vec4 eye;
in vec3 point;
in vec3 upright;
in vec2 at;
in float sky;
out vec4 painted;
void main() {
  vec3 texel = texture(picture, at).rgb;
  vec3 base = color.rgb * texel * texel * (texel * 0.305306 + 0.682171) + color.rgb * texel * 0.012523;
  vec3 n = normalize(gl_FrontFacing ? upright : -upright);
  vec3 view = normalize(eye.w > 0.0 ? eye.xyz - point : eye.xyz);
  float lit = max(dot(n, sun), 0.0);
  vec3 around = ambient * mix(ground, vec3(1.0), 0.5 + 0.5 * n.y);
  vec3 light = base * (1.0 - metal_rough.x) * sky * (around + sun_energy * lit);
  if (shine > 0.0) {
    vec3 mirror = mix(vec3(0.04), base, metal_rough.x);
    vec3 middle = normalize(sun + view);
    float a = max(metal_rough.y * metal_rough.y, 0.02);
    float d = dot(n, middle) * dot(n, middle) * (a * a - 1.0) + 1.0;
    float rough = (metal_rough.y + 1.0) * (metal_rough.y + 1.0) / 8.0;
    float facing = max(dot(n, view), 0.001);
    float hidden = 1.0 / ((lit * (1.0 - rough) + rough) * (facing * (1.0 - rough) + rough) * 4.0);
    vec3 glare = mirror + (1.0 - mirror) * pow(1.0 - max(dot(view, middle), 0.0), 5.0);
    light += glare * (a * a / (d * d)) * hidden * lit * sun_energy + base * metal_rough.x * around;
  }
  light = min(light + emission, 1.0);
  vec3 dark = light * 12.92, bright = 1.055 * pow(light, vec3(1.0 / 2.4)) - 0.055;
  painted = vec4(mix(dark, bright, step(0.0031308, light)), 1.0);
}
)";

// Column major, as the graphics card wants it. The picture's top row comes first.
struct Projection {
  // Column c, row r lies at c * 4 + r.
  float m[16];
};

// Builds the camera's axes from the upright axis, then one row for each output coordinate. `from`
// and `to` have to differ in x or z: looking straight up or down leaves the cross product for
// `right` without a direction.
Projection projection(const ModelCamera& camera, double aspect) {
  const Vec3 back = (camera.from - camera.to).normalized();
  const Vec3 right = Vec3{0, 1, 0}.cross(back).normalized(), up = back.cross(right);
  constexpr double NEAR = 0.05, FAR = 100;
  const bool flat = camera.height > 0;
  // Scale that brings half the picture's height to 1. A flat height of 4 gives 0.5, so a point 2
  // units above the middle lands on the edge; an angle of 30 gives 1 / tan(15 degrees), about
  // 3.73. Dividing by the aspect keeps units square.
  const double down = flat ? 2 / camera.height : 1 / std::tan(camera.angle * PI / 360),
               across = down / aspect;
  // Rows of the picture's x, y, depth and divisor, each over the point and 1.
  const Vec3 to_eye = camera.from * -1;
  // The fourth number is the shift by the camera's position, so that the row times (point, 1)
  // equals axis · (point - from) * factor.
  auto row = [&](Vec3 axis, double factor) {
    return std::array<double, 4>{axis.x * factor, axis.y * factor, axis.z * factor,
                                 axis.dot(to_eye) * factor};
  };
  // The minus on y puts the top row first in memory. It also mirrors the triangles, which is why
  // draw() has to swap the front face. `back` points away from the scene, so z is negative for
  // what lies ahead.
  const auto x = row(right, across), y = row(up, -down), z = row(back, 1);
  std::array<double, 4> depth = z, divisor = {0, 0, 0, 1};
  // Without perspective the divisor stays 1 and depth is linear: z = -0.05 comes out as -1 and z =
  // -100 as 1.
  if (flat) {
    for (double& part : depth) part *= -2 / (FAR - NEAR);
    depth[3] -= (FAR + NEAR) / (FAR - NEAR);
  } else {
    // Scale the whole row first, its shift included, and only then subtract the constant. At z =
    // -0.05 the result is -0.05, which the divisor 0.05 turns into -1; at z = -100 it is 100 / 100
    // = 1.
    for (double& part : depth) part *= -(FAR + NEAR) / (FAR - NEAR);
    depth[3] -= 2 * FAR * NEAR / (FAR - NEAR);
    // The divisor is the distance ahead of the camera, which makes far things small.
    for (int i = 0; i < 4; ++i) divisor[i] = -z[i];
  }
  Projection result;
  for (int column = 0; column < 4; ++column) {
    result.m[column * 4] = float(x[column]);
    result.m[column * 4 + 1] = float(y[column]);
    result.m[column * 4 + 2] = float(depth[column]);
    result.m[column * 4 + 3] = float(divisor[column]);
  }
  return result;
}

// The program, and where it keeps its numbers.
struct ModelProgram {
  // The graphics context that the names below belong to; compile() builds anew when it differs
  // from the current one.
  uint32_t context = 0;
  GLuint name = 0;
  // A location of -1 is ignored by the glUniform calls.
  GLint to_picture, place, turn, thinner, color, emission, metal_rough, shine, sun, sun_energy,
      ambient, ground, eye;
};

// Shared by all views, so a second view in the same context compiles nothing.
ModelProgram program;

}  // namespace

ModelView::ModelView(int width, int height, const ModelCamera& camera, const ModelLight& light,
                     int samples)
    : target_(width, height, samples, true), camera_(camera), light_(light) {}

// Records the context even when the build yields no program. draw() then leaves the model out, and
// there is no new attempt until the context changes.
bool ModelView::compile() {
  if (program.context == gl::context()) return false;
  const GLuint name = build_program(VERTEX, FRAGMENT, "model");
  // Asking program 0 for a location would raise a GL error, hence the test.
  const auto at = [name](const char* uniform) {
    return name ? glGetUniformLocation(name, uniform) : -1;
  };
  program = {.context = gl::context(),
             .name = name,
             .to_picture = at("to_picture"),
             .place = at("place"),
             .turn = at("turn"),
             .thinner = at("thinner"),
             .color = at("color"),
             .emission = at("emission"),
             .metal_rough = at("metal_rough"),
             .shine = at("shine"),
             .sun = at("sun"),
             .sun_energy = at("sun_energy"),
             .ambient = at("ambient"),
             .ground = at("ground"),
             .eye = at("eye")};
  return true;
}

// Clears the target, draws body and turret if there is a model and a program, and resolves in
// either case, so a missing model gives an empty picture. Does nothing without a graphics context.
void ModelView::draw() {
  if (!gl::context()) return;
  target_.bind();
  glViewport(0, 0, target_.width(), target_.height());
  // A scissor left on by other drawing would also limit glClear and leave old texels at the
  // borders.
  glDisable(GL_SCISSOR_TEST);
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  compile();
  if (model && program.name) {
    // Uploads until nothing is left, because draw_part below needs the vertex arrays of all
    // surfaces at once.
    while (model->upload_part()) {
    }
    glEnable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glFrontFace(GL_CW);  // the picture is drawn upside down
    glUseProgram(program.name);
    const Projection to_picture = projection(camera_, double(target_.width()) / target_.height());
    glUniformMatrix4fv(program.to_picture, 1, GL_FALSE, to_picture.m);
    // The light's direction is the way it shines; the shader wants the way towards it, at unit
    // length.
    const Vec3 sun = (light_.direction * -1).normalized();
    glUniform3f(program.sun, float(sun.x), float(sun.y), float(sun.z));
    glUniform1f(program.sun_energy, float(light_.energy));
    const auto energy = float(light_.ambient_energy);
    glUniform3f(program.ambient, light_.ambient.r * energy, light_.ambient.g * energy,
                light_.ambient.b * energy);
    glUniform3f(program.ground, light_.ground.r, light_.ground.g, light_.ground.b);
    const bool flat = camera_.height > 0;
    // An orthographic picture has one viewing direction for all points, so the shader gets that
    // direction with w = 0; otherwise it gets the camera's position with w = 1.
    const Vec3 eye = flat ? camera_.from - camera_.to : camera_.from;
    glUniform4f(program.eye, float(eye.x), float(eye.y), float(eye.z), flat ? 0.0f : 1.0f);
    // Zero skips the shader's whole mirror part.
    glUniform1f(program.shine, matte ? 0.0f : 1.0f);
    // The sampler "picture" stays what it is at first: unit 0.
    glActiveTexture(GL_TEXTURE0);

    // Draws one list of surfaces at an angle and place. `first` is where the list starts in the
    // buffers, which hold the body's surfaces and then the turret's in one row.
    auto draw_part = [&](const std::vector<ModelSurface>& surfaces, size_t first, double angle,
                         Vec3 place) {
      glUniform2f(program.turn, float(std::cos(angle)), float(std::sin(angle)));
      glUniform3f(program.place, float(place.x), float(place.y), float(place.z));
      for (size_t i = 0; i < surfaces.size(); ++i) {
        const ModelMaterial& material = model->materials()[surfaces[i].material];
        const Color &color = material.color, &emission = material.emission;
        glUniform4f(program.color, color.r, color.g, color.b, color.a);
        glUniform1f(program.thinner, material.is_outline() ? float(thinner) : 0.0f);
        glUniform3f(program.emission, emission.r, emission.g, emission.b);
        // A metal share of 0 gives the base colour its full diffuse light; metals would otherwise
        // turn dark once the mirror part is off.
        glUniform2f(program.metal_rough, matte ? 0.0f : material.metallic,
                    matte ? std::max(material.roughness, 0.8f) : material.roughness);
        // A texel of 1 leaves the material's colour as it is, since the factors in the shader's
        // polynomial add up to 1.
        const Texture& texture = material.texture ? *material.texture : *Texture::white();
        glBindTexture(GL_TEXTURE_2D, texture.gl_name(true));
        // The filter belongs to the bound texture, so it has to follow the bind. It needs a full
        // set of mipmap levels, without which the texture would read as black.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
        if (material.two_sided) {
          glDisable(GL_CULL_FACE);
        } else {
          glEnable(GL_CULL_FACE);
        }
        // The vertex array also holds the index buffer, so the null pointer in the next call means
        // offset 0 in that buffer.
        glBindVertexArray(model->buffers_->surfaces[first + i].vertex_array);
        glDrawElements(GL_TRIANGLES, GLsizei(surfaces[i].indices.size()), GL_UNSIGNED_INT, nullptr);
      }
    };
    draw_part(model->body(), 0, turn, {});
    // The turret's place is given in the model's own space, so it turns with the body. At a
    // quarter turn, c = 0 and s = 1, and a place of (1, 0, 0) becomes (0, 0, -1). The turret's own
    // angle is added to the body's but does not move its place.
    const Vec3 at = model->turret_place();
    const double c = std::cos(turn), s = std::sin(turn);
    draw_part(model->turret(), model->body().size(), turn + turret_turn,
              {c * at.x + s * at.z, at.y, c * at.z - s * at.x});
    // Undoes the vertex array, winding, culling and depth test, which would otherwise disturb the
    // drawing that follows.
    glBindVertexArray(0);
    glFrontFace(GL_CCW);
    glDisable(GL_CULL_FACE);
    glDisable(GL_DEPTH_TEST);
  }
  target_.resolve();
}

}  // namespace kelbrin
