// A ball of fire that swells, rises, turns to smoke and thins. Vertex colour: red its age, green a
// seed, blue the level of the fire from 0.5 to 0.9, alpha the opacity.
//@param texture noise repeat
//@param texture fire_map
precision mediump float;
const vec3 SOOT = vec3(0.085, 0.105, 0.14), SMOKE = vec3(0.50, 0.54, 0.58), HAZE = vec3(0.80, 0.82, 0.84);

vec4 paint() {
  float age = COLOR.r, swollen = 1.0 - pow(1.0 - age, 3.0), thin = smoothstep(0.25, 1.0, age);
  vec2 at = (UV - vec2(0.5, mix(0.80, 0.50, swollen))) / mix(0.10, 0.36, swollen);
  vec2 own = vec2(COLOR.g, 3.7 * COLOR.g), drift = vec2(0.0, 0.25 * age);
  // Round tops with creases between them.
  float coarse = abs(2.0 * texture(noise, 0.22 * at + own + drift).r - 1.0);
  float lump = coarse + 0.5 * abs(2.0 * texture(noise, 0.55 * at + own).r - 1.0) - 0.35;
  float body = 1.0 - length(at) + 0.5 * lump;

  float light = clamp(0.55 - 0.35 * at.y + 1.1 * lump, 0.0, 1.0);
  vec3 smoke = mix(mix(SOOT, SMOKE, thin), mix(SMOKE, HAZE, thin), light);
  float heat = (0.30 + 0.55 * body + 0.35 * lump) * (1.0 - smoothstep(0.15, 0.60, age));
  vec3 fire = texture(fire_map, vec2(clamp(heat + 0.25 * light, 0.01, 0.99), 2.0 * COLOR.b - 0.9)).rgb;
  vec3 color = mix(smoke, fire, smoothstep(0.12, 0.26, heat));
  float cover = smoothstep(0.0, mix(0.05, 0.70, thin), body - 0.35 * thin) * min(2.2 * (1.0 - age), 1.0);
  return blend(vec4(color, cover * COLOR.a));
}
