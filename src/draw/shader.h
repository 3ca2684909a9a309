// Shaders: how single pixels are painted.
//
// A shader is a text file in the packaged tree that says how one pixel is painted:
//
//   //@param float strength = 0.5 [0, 1] Strength of the glow
//   //@param texture noise repeat
//   //@param vec3 spots[8]
//   vec4 paint() { return picture_color() * vec4(vec3(strength), 1.0); }
//
// `paint` answers colour × opacity, with opacity; an opacity of 0 adds light. It may read
//   UV COLOR TINT      the vertex's own numbers, and what the element inherits
//   TIME WORLD_SHADOW  the program-wide values
//   PLACE              the point of the field that is being painted, in its px
//   PICTURE            the texture being drawn; texel(uv) reads it, white where there is none
//   picture_color()    what is drawn without a shader: picture × vertex colour × tint
//   blend(color)       a plain colour made ready to be answered, tint included
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "draw/texture.h"

namespace kelbrin {

class Shader;
using ShaderRef = std::shared_ptr<const Shader>;

// What all shaders read as TIME and WORLD_SHADOW; set on the thread that draws.
struct ShaderGlobals {
  double time = 0;             // seconds; the tree sets it to `tree.time().shader` every frame
  float world_shadow = 0.45f;  // how dark the things of a field shade its ground, 0 to 1
};
ShaderGlobals& shader_globals();

struct ShaderParameter {
  enum class Type : uint8_t { FLOAT, INT, BOOL, VEC2, VEC3, VEC4, TEXTURE };
  std::string name;
  Type type = Type::FLOAT;
  int count = 0;  // of an array, else 0
  std::array<float, 4> initial = {0, 0, 0, 0};
  bool ranged = false;
  float least = 0, greatest = 1;
  std::string label;
  Sampling
      sampling;  // of a texture: LINEAR and clamped unless it says "nearest", "mipmap", "repeat" …
};

class Shader {
 public:
  // `name` is the path without ending: "duel/duel_tank"; with ":WORD" after it the file is compiled
  // with that word defined. A missing shader gives null, is logged once, and what uses it is drawn
  // plain. One that does not compile is logged at its first use and drawn plain.
  static ShaderRef load(std::string_view name);
  static ShaderRef from_source(std::string name, std::string_view source);
  // What draws everything without a shader of its own.
  static ShaderRef standard();
  ~Shader();

  const std::string& name() const { return name_; }
  const std::vector<ShaderParameter>& parameters() const { return parameters_; }
  const ShaderParameter* parameter(std::string_view name) const;
  // Does it paint something else every moment?
  bool moves() const { return moves_; }
  // Compiles now instead of at the first drawing. What is drawn through a mask has a program of its
  // own.
  bool compile(bool masked = false) const;

 private:
  friend class Renderer;
  friend class Material;
  Shader();

  std::string name_;
  std::string body_;
  std::vector<ShaderParameter> parameters_;
  struct Program;
  mutable std::unique_ptr<Program> programs_[2];
  bool moves_ = false;
  bool only_colors_ = false;  // needs little precision, but for places
};

}  // namespace kelbrin
