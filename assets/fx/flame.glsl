// Standing flames and their smoke. Vertex colour: red the phase, green the level, blue what it is (see
// flames.h), alpha the opacity or, for smoke, its life in seconds. Flames on the ground carry their cell
// in the whole part of UV.
//@param texture tank_sheet
//@param texture ground_sheet
//@param texture wreck_sheet
//@param texture noise mipmap repeat
//@param texture fire_map
//@param texture burn_ends nearest
//@param vec3 gain = 1 1 1
//@param vec2 loop_grid = 8 4
//@param float loop_time = 1.3
//@param float smoke_rise = 45
//@param float strength = 1
//@param float burn_now = 0
//@param float burn_fade = 0
const vec3 SOOT = vec3(0.10, 0.125, 0.165), SMOKE = vec3(0.54, 0.58, 0.62);

vec3 hot(float heat, float level) { return texture(fire_map, vec2(heat, 0.1 + 0.8 * level)).rgb; }

vec4 frame(sampler2D sheet, vec2 at, float number) {
  vec2 cell = vec2(mod(number, loop_grid.x), floor(number / loop_grid.x));
  return texture(sheet, (cell + clamp(at, 0.01, 0.99)) / loop_grid, -0.5);
}
vec4 looped(sampler2D sheet, vec2 at) {
  float count = loop_grid.x * loop_grid.y, now = fract(TIME / loop_time + COLOR.r) * count;
  return mix(frame(sheet, at, floor(now)), frame(sheet, at, mod(floor(now) + 1.0, count)), fract(now));
}
// Weak flames shrink into themselves.
vec4 flame(vec4 data, float level, float power) {
  float soft = max(0.75 * fwidth(data.b), 0.02);
  float cover = smoothstep(0.5 - soft, 0.5 + soft, data.b - 0.45 * (1.0 - power));
  float heat = data.r * (0.86 + 0.14 * smoothstep(0.5, 0.74, data.b)) * (0.8 + 0.2 * power);
  return vec4(hot(heat, level), cover);
}

// Round bumps with sharp valleys between them.
float billow(vec2 at) {
  vec2 bumps = abs(2.0 * vec2(texture(noise, at).r, texture(noise, 2.1 * at + 0.37).r) - 1.0);
  return dot(sqrt(bumps + 0.03), vec2(0.75, 0.25));
}
// A heap of lumps, lit from the upper left, that rises and is eaten away by holes.
vec4 smoke(float age, float seed) {
  float size = 0.055 + 0.115 * sqrt(age), climb = min(0.01 * smoke_rise, 0.50) * sqrt(age);
  vec2 middle = vec2(0.42 + 0.20 * age, 0.75 - climb), drift = vec2(3.0 * seed, 0.35 * age);
  vec2 bend = vec2(texture(noise, 0.9 * UV + drift).r, texture(noise, 0.9 * UV.yx - drift).r);
  vec2 at = UV + 0.07 * (bend - 0.5);
  float bump = billow(1.5 * at + drift);
  float relief = bump - billow(1.5 * at + drift + vec2(0.012, 0.024));
  float nearest = -1.0, light = 0.0, cover = 0.0;
  for (int i = 0; i < 9; ++i) {
    float turn = 0.785 * float(i) + 17.0 * seed, own = fract(7.3 * seed + 0.381 * float(i));
    float radius = size * (i == 0 ? 1.05 : 0.42 + 0.38 * own);
    float away_by = i == 0 ? 0.0 : size * (0.80 + 0.35 * own);
    vec2 away = (at - middle - away_by * vec2(cos(turn), 0.8 * sin(turn))) / radius;
    float far = length(away) / (0.76 + 0.36 * bump);
    if (far >= 1.0) continue;
    cover = max(cover, smoothstep(0.0, 0.06, 1.0 - far));
    float height = sqrt(1.0 - far * far) * radius + 0.035 * own - (i == 0 ? 0.02 : 0.0);
    if (height < nearest) continue;
    nearest = height;
    light = 0.42 - 0.30 * away.x - 0.52 * away.y + 2.2 * relief;
  }
  float gone = smoothstep(0.62, 1.0, age);
  cover *= smoothstep(gone - 0.03, gone + 0.03, 0.9 * texture(noise, 2.4 * at + seed).r + 0.06);
  return vec4(mix(SOOT, SMOKE, clamp(light, 0.0, 1.0)), cover * min(1.0, 12.0 * age));
}

vec4 on_ground() {
  vec2 cell = floor(UV), at = (UV - cell) / 0.98;
  vec2 ends = texelFetch(burn_ends, ivec2(cell), 0).rg;
  float left = clamp((ends.r - burn_now) / max(burn_fade, 0.001), 0.0, 1.0);
  vec4 fire = flame(looped(ground_sheet, at), (ends.g - 1.0) / 4.0, left);
  // Warm light round its foot, added to what lies behind.
  float near = max(0.0, 1.0 - length((at - vec2(0.5, 0.80)) * vec2(2.0, 5.0)));
  vec3 light = hot(0.6, 0.0) * near * near * 0.55 * left * (1.0 - fire.a);
  return finish(vec4(light, 0.0)) + blend(vec4(fire.rgb * gain.y, fire.a * COLOR.a));
}

vec4 paint() {
  float kind = COLOR.b;
  if (kind > 0.45) {
    float age = kind > 0.52 ? fract(TIME / COLOR.a + COLOR.r) : (burn_now - COLOR.r) / COLOR.a;
    vec4 puff = smoke(clamp(age, 0.0, 1.0), fract(3.7 * COLOR.r));
    return blend(vec4(puff.rgb, 0.90 * strength * puff.a));
  }
  if (kind > 0.2) return on_ground();
  bool wreck = kind > 0.06;
  vec4 data = wreck ? looped(wreck_sheet, UV) : looped(tank_sheet, UV);
  vec4 fire = flame(data, COLOR.g, strength);
  return blend(vec4(fire.rgb * (wreck ? gain.z : gain.x), fire.a * COLOR.a));
}
