// The one look of all water: numbers and colours that its shaders share, changed while it is shown.
//
// A value belongs to one of five shaders, named by a key: "shore" the lakes of generated terrain,
// "cliff" wet rock, "falls" the faces of waterfalls, "base" and "layers" the water of the painted
// base. While that is shown, the parameters of "shore" that it knows too belong to it.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "core/failure.h"
#include "core/signal.h"
#include "core/value.h"
#include "draw/material.h"

namespace kelbrin {

class IsoV2WaterLook : public Owner {
 public:
  using Setting = std::variant<double, Color>;
  using Place = std::pair<std::string, std::string>;  // shader key, parameter

  // What a developer may tune; a row without a range is a colour.
  struct Row {
    std::string_view label, shader, parameter;
    double least = 0, greatest = 0;
    bool is_color() const { return least == greatest; }
  };
  static const std::vector<Row>& catalog();

  // The look in use, made at the first call.
  static IsoV2WaterLook& current();

  // From now on the material follows the look.
  void track(const MaterialRef& material, std::string_view shader);
  // The painted water, which takes over what it knows as long as it lives.
  void mark_v3(Owner& painted) { painted_ = &painted; }
  bool v3_on() const { return bool(painted_); }

  Place route(std::string_view shader, std::string_view parameter) const;
  // The parameters of a shader.
  static std::vector<std::string> uniforms(std::string_view shader);
  Setting default_of(std::string_view shader, std::string_view parameter) const;
  Setting value_of(std::string_view shader, std::string_view parameter) const;
  void set_value(std::string_view shader, std::string_view parameter, const Setting& value);

  // What differs from the defaults, as JSON.
  std::string changed_text() const;
  // Keeps all values in the player's folder; development builds begin with them the next time.
  // Answers what went wrong, or an empty text.
  Failure save_user() const;
  // Back to how the water was packaged.
  void reset();

  Signal<> changed;

 private:
  struct Tracked {
    std::weak_ptr<Material> material;
    std::string shader;
  };
  IsoV2WaterLook();
  void read(const View<>& settings);
  void push(const Place& place, const Setting& value);

  std::vector<std::pair<Place, Setting>> values_;
  std::vector<Tracked> tracked_;
  Weak<Owner> painted_;
};

}  // namespace kelbrin
