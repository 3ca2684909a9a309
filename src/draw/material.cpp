// Parameters of materials.
#include "draw/material.h"

#include <algorithm>
#include <cmath>

namespace kelbrin {

namespace {
// How many floats a parameter takes: the size of its type, times its count for arrays. A count of
// 0 is taken as 1, so a type of size 3 takes 3 floats, and with count 2 it takes 6.
int size_of(const ShaderParameter& parameter) {
  constexpr int SIZES[] = {1, 1, 1, 2, 3, 4, 0};
  return SIZES[int(parameter.type)] * std::max(parameter.count, 1);
}
}  // namespace

// Both lists run parallel to the shader's parameters, so one index from find() serves all three.
// The shader must not be null.
Material::Material(ShaderRef shader) : shader_(std::move(shader)) {
  const auto& parameters = shader_->parameters();
  numbers_.resize(parameters.size());
  textures_.resize(parameters.size());
  for (size_t i = 0; i < parameters.size(); ++i) {
    numbers_[i].resize(size_of(parameters[i]));
    // Initial values cover four floats at most; in a longer array the rest stay 0 from resize().
    for (size_t k = 0; k < std::min<size_t>(numbers_[i].size(), 4); ++k) {
      numbers_[i][k] = parameters[i].initial[k];
    }
  }
}

std::shared_ptr<Material> Material::load(std::string_view shader_name) {
  ShaderRef shader = Shader::load(shader_name);
  return shader ? std::make_shared<Material>(std::move(shader)) : nullptr;
}

// The copy shares the shader and the textures but has numbers of its own, so setting them leaves
// this material alone.
std::shared_ptr<Material> Material::copy() const {
  auto other = std::make_shared<Material>(shader_);
  other->numbers_ = numbers_;
  other->textures_ = textures_;
  return other;
}

int Material::find(std::string_view name) const {
  const auto& parameters = shader_->parameters();
  for (size_t i = 0; i < parameters.size(); ++i) {
    if (parameters[i].name == name) return int(i);
  }
  return -1;
}

bool Material::set(std::string_view name, const Vec2& value) {
  // As a named array this goes to the overload for spans, which does the checking.
  const float numbers[] = {float(value.x), float(value.y)};
  return set(name, numbers);
}

bool Material::set(std::string_view name, const Color& value) {
  const float numbers[] = {value.r, value.g, value.b, value.a};
  return set(name, numbers);
}

bool Material::set(std::string_view name, const Rect& value) {
  const float numbers[] = {float(value.x), float(value.y), float(value.w), float(value.h)};
  return set(name, numbers);
}

// Refuses unknown names, parameters without numbers, and any infinite or NaN value before a thing
// is written. Too many values are cut off; with too few, the rest of the parameter keeps what it
// had.
bool Material::set(std::string_view name, std::span<const float> values) {
  const int index = find(name);
  if (index < 0 || numbers_[index].empty()) return false;
  if (!std::all_of(values.begin(), values.end(), [](float v) { return std::isfinite(v); }))
    return false;
  std::vector<float>& numbers = numbers_[index];
  const size_t count = std::min(values.size(), numbers.size());
  // Equal values count as success but leave version_ as it is, so it rises only when a number
  // really changes.
  if (std::equal(values.begin(), values.begin() + count, numbers.begin())) return true;
  std::copy_n(values.begin(), count, numbers.begin());
  ++version_;
  return true;
}

bool Material::set(std::string_view name, TextureRef texture) {
  const int index = find(name);
  if (index < 0 || shader_->parameters()[index].type != ShaderParameter::Type::TEXTURE)
    return false;
  textures_[index] = std::move(texture);
  return true;
}

// A view into the material's own numbers, not a copy: it must not outlive the material, and a
// later set() shows through it.
std::span<const float> Material::get(std::string_view name) const {
  const int index = find(name);
  return index < 0 ? std::span<const float>() : numbers_[index];
}

// An unknown name gives 0, the same as a parameter that is 0.
float Material::number(std::string_view name) const {
  const auto numbers = get(name);
  return numbers.empty() ? 0 : numbers[0];
}

TextureRef Material::texture(std::string_view name) const {
  const int index = find(name);
  return index < 0 ? nullptr : textures_[index];
}

}  // namespace kelbrin
