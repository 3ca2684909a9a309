/*
 * Holds the settings of the water shaders and passes them on to the materials that use them. A
 * setting has a place, made of a shader's short name and a parameter, and at most one value there.
 * Packaged settings are read first and, in debug builds, the user's own over them. Setters and
 * getters find the place through route(), which may turn a lake parameter into one of the painted
 * water, so both must use it to meet at the same value. A material gets the stored values when it
 * is tracked and later changes through push().
 */
#include "fields/water_look.h"

#include <algorithm>

#include "core/build_facts.h"
#include "core/files.h"
#include "core/json.h"
#include "core/json_file.h"

namespace kelbrin {

namespace {

constexpr std::string_view USER_FILE = "water_look.json", PACKAGED = "iso_v2/water_look";

// The short names also stand before the colon in the settings files, so a renamed one no longer
// finds its saved values.
constexpr std::pair<std::string_view, std::string_view> SHADERS[] = {
    {"shore", "iso_v2/shore"},
    {"cliff", "iso_v2/cliff_water"},
    {"falls", "iso_v2/falls"},
    {"base", "iso_v2/base_map/base_water"},
    {"layers", "iso_v2/base_map/base_water_layers"}};

// What the lakes' parameters are called in the painted water.
constexpr std::pair<std::string_view, std::string_view> BASE_ALIAS[] = {
    {"reflect_strength", "reflect_shore"},
    {"reflect_darken", "reflect_dark"},
    {"reflect_wobble_px", "reflect_wobble"}};

// Null for shaders that this build does not have.
ShaderRef shader_of(std::string_view key) {
  // The file is looked for first, so that a shader this build lacks gives null and is never
  // loaded.
  for (const auto& [known, file] : SHADERS) {
    if (known == key && packaged_files().exists(std::string(file) + ".glsl")) {
      return Shader::load(file);
    }
  }
  return nullptr;
}

// Works on the parameter of a shader, if it has it.
template <class Call>
auto with_parameter(std::string_view shader, std::string_view name, Call call) {
  // Held until the call is over, since the parameter belongs to the shader; the call must not keep
  // the pointer. It gets null when shader or parameter is lacking.
  const ShaderRef found = shader_of(shader);
  const ShaderParameter* parameter = found ? found->parameter(name) : nullptr;
  return call(parameter);
}

bool declares(std::string_view shader, std::string_view name) {
  return with_parameter(shader, name, [](const ShaderParameter* p) { return p != nullptr; });
}

// A value that no shader of this build has changes nothing.
bool is_declared(const IsoV2WaterLook::Place& place) {
  const auto& [shader, name] = place;
  // Parameters of "layers" may be kept under "base", as route() does it, so both are asked.
  return declares(shader, name) || (shader == "base" && declares("layers", name));
}

IsoV2WaterLook::Setting declared_value(std::string_view shader, std::string_view name) {
  // The same rule as in is_declared: what "base" does not have itself is looked up in "layers".
  if (shader == "base" && !declares(shader, name)) shader = "layers";
  return with_parameter(shader, name, [](const ShaderParameter* p) -> IsoV2WaterLook::Setting {
    using Type = ShaderParameter::Type;
    // An unknown parameter counts as the number 0. Of types other than the two colours below, the
    // first component alone is taken.
    if (!p) return 0.0;
    const auto& [r, g, b, a] = p->initial;
    if (p->type == Type::VEC3) return Color{r, g, b};
    if (p->type == Type::VEC4) return Color{r, g, b, a};
    return double(r);
  });
}

bool nearly_same(const IsoV2WaterLook::Setting& a, const IsoV2WaterLook::Setting& b) {
  // A number and a colour are never the same; past this line both hold the same kind, which the
  // std::get calls rely on.
  if (a.index() != b.index()) return false;
  if (const double* number = std::get_if<double>(&a)) {
    return nearly_equal(*number, std::get<double>(b));
  }
  const Color &p = std::get<Color>(a), &q = std::get<Color>(b);
  return nearly_equal(p.r, q.r) && nearly_equal(p.g, q.g) && nearly_equal(p.b, q.b) &&
         nearly_equal(p.a, q.a);
}

// Rounded to thousandths to keep the text short: 0.12345 becomes 0.123. Colours are written with
// all four parts.
Value written(const IsoV2WaterLook::Setting& setting) {
  constexpr double STEP = 0.001;
  if (const double* number = std::get_if<double>(&setting)) return snapped(*number, STEP);
  const Color& color = std::get<Color>(setting);
  return List{snapped(color.r, STEP), snapped(color.g, STEP), snapped(color.b, STEP),
              snapped(color.a, STEP)};
}

// Nothing for what is no finite number.
std::optional<IsoV2WaterLook::Setting> read_setting(const Value& value) {
  if (!value.is_list()) {
    return std::isfinite(value.num()) ? std::optional<IsoV2WaterLook::Setting>(value.num())
                                      : std::nullopt;
  }
  const Views<> parts = value.list();
  // Parts that are lacking become 0, and alpha 1: a list of 0.2 and 0.4 gives 0.2, 0.4, 0, 1.
  const auto part = [&parts](size_t i, double otherwise) { return float(parts[i].num(otherwise)); };
  return Color{part(0, 0), part(1, 0), part(2, 0), part(3, 1)};
}

}  // namespace

IsoV2WaterLook& IsoV2WaterLook::current() {
  static IsoV2WaterLook look;
  return look;
}

IsoV2WaterLook::IsoV2WaterLook() {
  // The later read wins where both name a place. A file that cannot be read counts as empty.
  read(read_json_dict(packaged_files(), PACKAGED).value_or(Dict()));
  if (DEBUG_BUILD) read(read_json_dict(user_files(), USER_FILE).value_or(Dict()));
}

void IsoV2WaterLook::read(const View<>& settings) {
  for (const auto& [key, value] : settings) {
    const size_t colon = key.find(':');
    const std::optional<Setting> setting = read_setting(value);
    // A bad entry is passed over and the rest still apply. Keys name the final place, so they go
    // to push() without route().
    if (colon == std::string_view::npos || !setting) continue;
    push({std::string(key.substr(0, colon)), std::string(key.substr(colon + 1))}, *setting);
  }
}

// ── Materials ───────────────────────────────────────────────────────────────────────────────────

void IsoV2WaterLook::track(const MaterialRef& material, std::string_view shader) {
  // Clears out materials that are gone, so the list does not grow with each new one.
  std::erase_if(tracked_, [](const Tracked& entry) { return entry.material.expired(); });
  if (!material) return;
  // Held weakly: tracking does not keep a material alive.
  tracked_.push_back({material, std::string(shader)});
  // Brings a new material up to date with what was set before it came.
  for (const auto& [place, value] : values_) {
    if (place.first != shader) continue;
    std::visit([&](const auto& v) { material->set(place.second, v); }, value);
  }
}

// Stores a value and hands it to the materials; those that do not know it leave it.
void IsoV2WaterLook::push(const Place& place, const Setting& value) {
  // Looks for the place first, so that it is overwritten and not listed twice.
  const auto found = std::ranges::find(values_, place, &std::pair<Place, Setting>::first);
  if (found == values_.end()) {
    values_.emplace_back(place, value);
  } else {
    found->second = value;
  }
  for (const Tracked& entry : tracked_) {
    const MaterialRef material = entry.material.lock();
    if (!material || entry.shader != place.first) continue;
    std::visit([&](const auto& v) { material->set(place.second, v); }, value);
  }
}

// ── Values ──────────────────────────────────────────────────────────────────────────────────────

IsoV2WaterLook::Place IsoV2WaterLook::route(std::string_view shader,
                                            std::string_view parameter) const {
  // While v3_on() holds, "reflect_strength" of "shore" is looked for as "reflect_shore" and kept
  // under "base" if the painted water has it. Otherwise it stays with "shore" under its own name.
  if (shader == "shore" && v3_on()) {
    std::string_view name = parameter;
    for (const auto& [lake, painted] : BASE_ALIAS) {
      if (lake == parameter) name = painted;
    }
    if (declares("base", name) || declares("layers", name)) return {"base", std::string(name)};
  }
  return {std::string(shader), std::string(parameter)};
}

std::vector<std::string> IsoV2WaterLook::uniforms(std::string_view shader) {
  std::vector<std::string> names;
  if (const ShaderRef found = shader_of(shader)) {
    for (const ShaderParameter& parameter : found->parameters()) names.push_back(parameter.name);
  }
  return names;
}

IsoV2WaterLook::Setting IsoV2WaterLook::default_of(std::string_view shader,
                                                   std::string_view parameter) const {
  const Place place = route(shader, parameter);
  return declared_value(place.first, place.second);
}

IsoV2WaterLook::Setting IsoV2WaterLook::value_of(std::string_view shader,
                                                 std::string_view parameter) const {
  const Place place = route(shader, parameter);
  const auto found = std::ranges::find(values_, place, &std::pair<Place, Setting>::first);
  // Where nothing is set, the shader's own initial value answers.
  return found == values_.end() ? declared_value(place.first, place.second) : found->second;
}

void IsoV2WaterLook::set_value(std::string_view shader, std::string_view parameter,
                               const Setting& value) {
  // The materials have the new value before changed() is called.
  push(route(shader, parameter), value);
  changed();
}

// ── Keeping ─────────────────────────────────────────────────────────────────────────────────────

std::string IsoV2WaterLook::changed_text() const {
  Dict text;
  for (const auto& [place, value] : values_) {
    // Compared with the shader's initial value, not the packaged one, so packaged settings that
    // differ from it are listed too.
    if (nearly_same(value, declared_value(place.first, place.second)) || !is_declared(place))
      continue;
    text.set(place.first + ":" + place.second, written(value));
  }
  return to_json(text);
}

// Writes every value, even those equal to the shader's own: one that was set back to it must still
// win over a packaged setting at the next start.
Failure IsoV2WaterLook::save_user() const {
  Dict text;
  for (const auto& [place, value] : values_) {
    text.set(place.first + ":" + place.second, written(value));
  }
  return user_files().write(USER_FILE, to_json(text));
}

void IsoV2WaterLook::reset() {
  if (user_files().exists(USER_FILE)) (void)user_files().remove(USER_FILE);
  // Goes over a copy, as push() writes into values_. Clearing the list alone would leave the
  // materials with their old values, so each is first set back to its initial one.
  for (const auto& [place, value] : std::vector(values_)) {
    push(place, declared_value(place.first, place.second));
  }
  values_.clear();
  // Packaged settings come last, or the step above would undo them.
  read(read_json_dict(packaged_files(), PACKAGED).value_or(Dict()));
  changed();
}

}  // namespace kelbrin
