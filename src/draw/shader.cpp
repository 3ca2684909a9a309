// Reading shader files and compiling them.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <set>

#include "core/files.h"
#include "core/log.h"
#include "core/text.h"
#include "draw/resource_cache.h"
#include "draw/shader_program.h"

namespace kelbrin {

namespace {

constexpr const char* SHARED = R"(#version 300 es
precision highp float;
precision highp int;
precision highp sampler2D;
layout(std140) uniform Shared {
  vec4 to_square;
  float TIME;
  float WORLD_SHADOW;
  vec2 FIELD_ORIGIN;
  vec4 FIELD_AXES;
};
)";

// The engine's own words are capitals, so that parameters may have any other name.
constexpr const char* VERTEX = R"(
layout(location = 0) in vec2 point;
layout(location = 1) in vec2 uv;
layout(location = 2) in vec4 color;
layout(location = 3) in vec4 tint;
uniform vec4 MESH_AXES;
uniform vec2 MESH_ORIGIN;
out vec2 UV;
out vec4 COLOR;
out vec2 PLACE;
#ifdef MASKED
uniform vec4 MASK_AXES;
uniform vec2 MASK_ORIGIN;
out vec2 MASK_UV;
#endif
flat out vec4 inherited;
void main() {
  UV = uv;
  COLOR = color;
  inherited = tint / 4096.0;
  vec2 place = MESH_AXES.xy * point.x + MESH_AXES.zw * point.y + MESH_ORIGIN;
  PLACE = FIELD_AXES.xy * place.x + FIELD_AXES.zw * place.y + FIELD_ORIGIN;
#ifdef MASKED
  MASK_UV = MASK_AXES.xy * place.x + MASK_AXES.zw * place.y + MASK_ORIGIN;
#endif
  gl_Position = vec4(place * to_square.xy + to_square.zw, 0.0, 1.0);
}
)";

// A negative inherited opacity marks drawing that adds light. Pictures are premultiplied; the
// slight bias keeps them crisp when they are scaled down. Phones paint twice as fast with numbers
// of half the precision, which is plenty for colours but not for places. Shaders that say
// "precision mediump float;" below their parameters get pictures and vertex colours so, too, and
// mark what needs more with highp.
constexpr const char* FRAGMENT = R"(
#ifdef ONLY_COLORS
#define TONE mediump
#else
#define TONE highp
#endif
uniform TONE sampler2D PICTURE;
in vec2 UV;
in TONE vec4 COLOR;
in vec2 PLACE;
flat in TONE vec4 inherited;
out TONE vec4 painted;
#ifdef MASKED
uniform mediump sampler2D MASK;
in vec2 MASK_UV;
#define SEEN texture(MASK, MASK_UV).a
#else
#define SEEN 1.0
#endif
#define TINT vec4(inherited.rgb, abs(inherited.a))
TONE vec4 texel(vec2 uv) { return uv.x < -1e8 ? vec4(1.0) : texture(PICTURE, uv, -0.5); }
TONE vec4 finish(TONE vec4 color) {
  color *= vec4(TINT.rgb * TINT.a, TINT.a);
  return vec4(color.rgb, inherited.a < 0.0 ? 0.0 : color.a);
}
TONE vec4 blend(TONE vec4 color) { return finish(vec4(color.rgb * color.a, color.a)); }
TONE vec4 picture_color() { return finish(texel(UV) * vec4(COLOR.rgb * COLOR.a, COLOR.a)); }
)";

struct TypeFacts {
  std::string_view name;
  int size;
  const char* declared;
};
// By ShaderParameter::Type.
constexpr TypeFacts TYPES[] = {{"float", 1, "float"},      {"int", 1, "int"},   {"bool", 1, "bool"},
                               {"vec2", 2, "vec2"},        {"vec3", 3, "vec3"}, {"vec4", 4, "vec4"},
                               {"texture", 0, "sampler2D"}};

// "//@param TYPE NAME[COUNT] = 1 2 3 [LEAST, GREATEST] Label"; of a texture, words on how it is
// read.
bool read_parameter(std::string_view line, ShaderParameter& parameter) {
  std::vector<std::string> words;
  for (const std::string& word : split(line, ' ')) {
    if (!word.empty()) words.push_back(word);
  }
  if (words.size() < 2) return false;
  const auto type = std::find_if(std::begin(TYPES), std::end(TYPES),
                                 [&](const TypeFacts& facts) { return facts.name == words[0]; });
  if (type == std::end(TYPES)) return false;
  parameter.type = ShaderParameter::Type(type - std::begin(TYPES));
  parameter.name = words[1];
  if (size_t open = parameter.name.find('['); open != std::string::npos) {
    parameter.count = std::clamp(
        int(read_whole(parameter.name.substr(open + 1, parameter.name.size() - open - 2))), 1, 64);
    parameter.name.resize(open);
  }
  size_t next = 2;
  if (parameter.type == ShaderParameter::Type::TEXTURE) {
    parameter.sampling = {Sampling::Filter::LINEAR, Sampling::Edge::CLAMP};
    for (; next < words.size(); ++next) {
      if (words[next] == "nearest") parameter.sampling.filter = Sampling::Filter::NEAREST;
      if (words[next] == "mipmap") parameter.sampling.filter = Sampling::Filter::MIPMAP;
      if (words[next] == "repeat") parameter.sampling.edge = Sampling::Edge::REPEAT;
      if (words[next] == "mirror") parameter.sampling.edge = Sampling::Edge::MIRROR;
    }
    return true;
  }
  if (next < words.size() && words[next] == "=") {
    ++next;
    for (float& number : parameter.initial) {
      if (next >= words.size() || words[next][0] == '[') break;
      if (words[next] == "true") {
        number = 1;
      } else {
        char* end = nullptr;
        number = std::strtof(words[next].c_str(), &end);
        if (end == words[next].c_str()) break;
      }
      ++next;
    }
  }
  if (next + 1 < words.size() && words[next][0] == '[') {
    parameter.ranged = true;
    parameter.least = float(read_real(words[next].substr(1, words[next].find(',') - 1)));
    parameter.greatest = float(read_real(words[next + 1].substr(0, words[next + 1].find(']'))));
    next += 2;
  }
  for (; next < words.size(); ++next) {
    if (!parameter.label.empty()) parameter.label += ' ';
    parameter.label += words[next];
  }
  return true;
}

GLuint compile_stage(GLuint program, GLenum stage, const char* source) {
  const GLuint shader = glCreateShader(stage);
  glShaderSource(shader, 1, &source, nullptr);
  glCompileShader(shader);
  glAttachShader(program, shader);
  return shader;
}

}  // namespace

// Every question waits until the graphics card has done all it was asked before, so there is one
// unless something is wrong.
GLuint build_program(const char* vertex, const char* fragment, std::string_view name) {
  const GLuint program = glCreateProgram();
  const GLuint stages[] = {compile_stage(program, GL_VERTEX_SHADER, vertex),
                           compile_stage(program, GL_FRAGMENT_SHADER, fragment)};
  glLinkProgram(program);
  GLint good = 0;
  glGetProgramiv(program, GL_LINK_STATUS, &good);
  if (!good) {
    std::string reasons;
    char reason[1000] = "";
    for (const GLuint stage : stages) {
      glGetShaderInfoLog(stage, sizeof(reason), nullptr, reason);
      reasons += reason;
    }
    glGetProgramInfoLog(program, sizeof(reason), nullptr, reason);
    log_error("draw", "shader " + std::string(name) + " does not compile: " + reasons + reason);
  }
  for (const GLuint stage : stages) glDeleteShader(stage);
  if (good) return program;
  glDeleteProgram(program);
  return 0;
}

void describe_vertices(GLsizei stride) {
  constexpr GLint SIZES[] = {2, 2, 4};
  size_t offset = 0;
  for (GLuint place = GLuint(Attribute::POINT); place <= GLuint(Attribute::COLOR); ++place) {
    glEnableVertexAttribArray(place);
    glVertexAttribPointer(place, SIZES[place], GL_FLOAT, GL_FALSE, stride,
                          reinterpret_cast<const void*>(offset));
    offset += size_t(SIZES[place]) * sizeof(float);
  }
}

ShaderGlobals& shader_globals() {
  static ShaderGlobals values;
  return values;
}

Shader::Program::~Program() {
  if (name && context == gl::context()) glDeleteProgram(name);
}

Shader::Shader() = default;
Shader::~Shader() = default;

ShaderRef Shader::load(std::string_view name) {
  // All of them stay: compiled again, they would hold up each change between two fields. They go
  // with the process, whose graphics driver may end before its other parts.
  static Lock lock;
  static auto& kept = *new std::set<ShaderRef>;
  static ResourceCache<const Shader> cache;
  const ShaderRef found = cache.get(name, [&]() -> ShaderRef {
    const size_t colon = std::min(name.find(':'), name.size());
    const auto source = packaged_files().read(std::string(name.substr(0, colon)) + ".glsl");
    if (source && colon < name.size()) {
      const std::string word(name.substr(colon + 1));
      return from_source(std::string(name), "#define " + word + "\n#line 1\n" + *source);
    }
    if (source) return from_source(std::string(name), *source);
    log_warning("draw", "shader " + std::string(name) + " is missing; what uses it is drawn plain");
    return nullptr;
  });
  const Locked locked(lock);
  if (found) kept.insert(found);
  return found;
}

ShaderRef Shader::standard() {
  return from_source("standard",
                     "precision mediump float; vec4 paint() { return picture_color(); }");
}

ShaderRef Shader::from_source(std::string name, std::string_view source) {
  std::shared_ptr<Shader> shader(new Shader);
  shader->name_ = std::move(name);
  shader->body_ = source;
  shader->moves_ = source.contains("TIME");
  shader->only_colors_ = source.contains("precision mediump float;");
  constexpr std::string_view MARK = "//@param ";
  for (size_t start = source.find(MARK); start != source.npos; start = source.find(MARK, start)) {
    start += MARK.size();
    const std::string_view line = source.substr(start, source.find('\n', start) - start);
    ShaderParameter parameter;
    if (read_parameter(line, parameter)) {
      shader->parameters_.push_back(std::move(parameter));
    } else {
      log_warning("draw",
                  "shader " + shader->name_ + ": no parameter in \"" + std::string(line) + "\"");
    }
  }
  return shader;
}

const ShaderParameter* Shader::parameter(std::string_view name) const {
  for (const ShaderParameter& parameter : parameters_) {
    if (parameter.name == name) return &parameter;
  }
  return nullptr;
}

bool Shader::compile(bool masked) const {
  if (!gl::context()) return false;
  std::unique_ptr<Program>& program = programs_[masked];
  if (program && program->context == gl::context()) return !program->broken;
  program = std::make_unique<Program>();
  program->context = gl::context();
  const std::string shared = std::string(SHARED) + (masked ? "#define MASKED\n" : "");
  std::string fragment = shared + (only_colors_ ? "#define ONLY_COLORS\n" : "") + FRAGMENT;
  for (const ShaderParameter& parameter : parameters_) {
    fragment +=
        std::string("uniform ") + TYPES[int(parameter.type)].declared + " " + parameter.name;
    if (parameter.count) fragment += "[" + std::to_string(parameter.count) + "]";
    fragment += ";\n";
  }
  // Faults are reported with the line numbers of the file.
  fragment += "#line 1\n" + body_ + "\nvoid main() { painted = paint() * SEEN; }\n";
  program->name = build_program((shared + VERTEX).c_str(), fragment.c_str(), name_);
  program->broken = program->name == 0;
  if (program->broken) return false;

  const GLuint name = program->name;
  glUniformBlockBinding(name, glGetUniformBlockIndex(name, "Shared"), SHARED_BINDING);
  program->axes = glGetUniformLocation(name, "MESH_AXES");
  program->origin = glGetUniformLocation(name, "MESH_ORIGIN");
  glUseProgram(name);
  glUniform1i(glGetUniformLocation(name, "PICTURE"), 0);
  if (masked) {
    program->mask_axes = glGetUniformLocation(name, "MASK_AXES");
    program->mask_origin = glGetUniformLocation(name, "MASK_ORIGIN");
    glUniform1i(glGetUniformLocation(name, "MASK"), MASK_UNIT);
  }
  GLint unit = 1;
  for (const ShaderParameter& parameter : parameters_) {
    const GLint place = glGetUniformLocation(name, parameter.name.c_str());
    program->places.push_back(place);
    if (parameter.type == ShaderParameter::Type::TEXTURE) glUniform1i(place, unit++);
  }
  return true;
}

}  // namespace kelbrin
