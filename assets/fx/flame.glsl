// Standing flames. Vertex colour: red the phase, green the level, blue what it is (see
// flames.h), alpha the opacity. Flames on the ground carry their cell in the whole part of UV.
//@param texture tank_sheet
//@param texture ground_sheet
//@param texture wreck_sheet
//@param texture fire_map
//@param texture burn_ends nearest
//@param vec3 gain = 1 1 1
//@param vec2 loop_grid = 8 4
//@param float loop_time = 1.3
//@param float strength = 1
//@param float burn_now = 0
//@param float burn_fade = 0
precision mediump float;

vec3 hot(float heat, float level) { return texture(fire_map, vec2(heat, 0.1 + 0.8 * level)).rgb; }

vec4 frame(sampler2D sheet, highp vec2 at, highp float number) {
  highp vec2 cell = vec2(mod(number, loop_grid.x), floor(number / loop_grid.x));
  return texture(sheet, (cell + clamp(at, 0.01, 0.99)) / loop_grid, -0.5);
}
vec4 looped(sampler2D sheet, highp vec2 at) {
  highp float count = loop_grid.x * loop_grid.y, now = fract(TIME / loop_time + COLOR.r) * count;
  return mix(frame(sheet, at, floor(now)), frame(sheet, at, mod(floor(now) + 1.0, count)), fract(now));
}
// Weak flames shrink into themselves.
vec4 flame(vec4 data, float level, float power) {
  float soft = max(0.75 * fwidth(data.b), 0.02);
  float cover = smoothstep(0.5 - soft, 0.5 + soft, data.b - 0.45 * (1.0 - power));
  float heat = data.r * (0.86 + 0.14 * smoothstep(0.5, 0.74, data.b)) * (0.8 + 0.2 * power);
  return vec4(hot(heat, level), cover);
}

vec4 on_ground() {
  highp vec2 cell = floor(UV), at = (UV - cell) / 0.98;
  highp vec2 ends = texelFetch(burn_ends, ivec2(cell), 0).rg;
  float left = clamp((ends.r - burn_now) / max(burn_fade, 0.001), 0.0, 1.0);
  vec4 fire = flame(looped(ground_sheet, at), (ends.g - 1.0) / 4.0, left);
  // Warm light round its foot, added to what lies behind.
  float near = max(0.0, 1.0 - length((at - vec2(0.5, 0.72)) * vec2(2.0, 3.6)));
  vec3 light = hot(0.6, 0.0) * near * near * 0.55 * left * (1.0 - fire.a);
  return finish(vec4(light, 0.0)) + blend(vec4(fire.rgb * gain.y, fire.a * COLOR.a));
}

vec4 paint() {
  float kind = COLOR.b;
  if (kind > 0.2) return on_ground();
  bool wreck = kind > 0.06;
  vec4 data = wreck ? looped(wreck_sheet, UV) : looped(tank_sheet, UV);
  vec4 fire = flame(data, COLOR.g, strength);
  return blend(vec4(fire.rgb * (wreck ? gain.z : gain.x), fire.a * COLOR.a));
}
