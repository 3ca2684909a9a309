// A shader with its parameters.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/owner.h"
#include "draw/shader.h"

namespace kelbrin {

// Shared by all elements that hold it: a parameter set here shows everywhere in the next frame.
class Material : public Owner {
 public:
  explicit Material(ShaderRef shader);
  // A material of that shader with the parameters' own defaults; null when the shader is missing.
  static std::shared_ptr<Material> load(std::string_view shader_name);
  // A private copy that keeps the textures.
  std::shared_ptr<Material> copy() const;

  const ShaderRef& shader() const { return shader_; }
  bool has(std::string_view name) const { return shader_->parameter(name) != nullptr; }

  // Names that the shader does not declare, and numbers that are not finite, are ignored: the
  // answer tells.
  bool set(std::string_view name, float value) { return set(name, std::span(&value, 1)); }
  bool set(std::string_view name, const Vec2& value);
  bool set(std::string_view name, const Color& value);
  bool set(std::string_view name, const Rect& value);  // place, then size
  bool set(std::string_view name, std::array<float, 3> value) {
    return set(name, std::span<const float>(value));
  }
  bool set(std::string_view name, std::span<const float> values);
  bool set(std::string_view name, TextureRef texture);

  // The numbers of a parameter; empty when there is none of that name.
  std::span<const float> get(std::string_view name) const;
  float number(std::string_view name) const;
  TextureRef texture(std::string_view name) const;

 private:
  friend class Renderer;
  int find(std::string_view name) const;

  ShaderRef shader_;
  std::vector<std::vector<float>> numbers_;  // by position of the parameter
  std::vector<TextureRef> textures_;
  uint32_t version_ = 1;
};
using MaterialRef = std::shared_ptr<Material>;

}  // namespace kelbrin
