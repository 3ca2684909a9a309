// Parts of an explosion. Vertex colour: red the place in the sheet or a mark, green the level, blue what
// it is (0 ball of fire, 0.25 solid, 0.375 light), alpha the opacity.
//@param texture sheet
//@param texture fire_map
//@param vec2 grid = 8 8
//@param float gmax = 1
//@param float bright = 4
precision mediump float;
const vec3 SOOT = vec3(0.085, 0.105, 0.14), SMOKE = vec3(0.50, 0.54, 0.58);

vec3 fire(float heat) {
  return texture(fire_map, vec2(clamp(heat, 0.01, 0.99), 0.1 + 0.8 * COLOR.g)).rgb;
}
vec4 frame(highp float number) {
  highp vec2 cell = vec2(mod(number, grid.x), floor(number / grid.x));
  return texture(sheet, (cell + clamp(UV, 0.01, 0.99)) / grid, -0.5);
}

// The sheet's alpha is a soft edge: frames are mixed first and cut then, so the outline moves instead
// of fading.
vec4 ball() {
  highp float last = grid.x * grid.y - 1.0, now = clamp(COLOR.r, 0.0, 1.0) * last;
  vec4 data = mix(frame(floor(now)), frame(min(floor(now) + 1.0, last)), fract(now));
  float soft = max(0.75 * fwidth(data.b), 0.02);
  float cover = smoothstep(0.5 - soft, 0.5 + soft, data.b);
  float heat = data.r / gmax;
  vec3 smoke = mix(SOOT, SMOKE, clamp(1.5 * data.g - 0.30, 0.0, 1.0));
  vec3 color = mix(smoke, fire(heat * (0.50 + 0.88 * data.g)), smoothstep(0.15, 0.28, heat));
  color *= mix(0.45, 1.0, smoothstep(0.5, 0.66, data.b + 0.3 * heat));  // a dark rim round smoke
  cover *= 1.0 - smoothstep(0.70, 1.0, COLOR.r);  // what is left thins out
  return blend(vec4(color, cover * COLOR.a));
}

vec4 paint() {
  if (COLOR.b < 0.12) return ball();
  float far = length(2.0 * UV - 1.0);
  if (COLOR.b < 0.3) {  // sparks and the flash are light, shards are solid
    bool hot = COLOR.r > 0.5;
    float cover = (1.0 - smoothstep(0.70, 1.0, far)) * min(COLOR.a, 1.0);
    return finish(vec4((hot ? fire(0.95) : SOOT) * cover, hot ? 0.0 : cover));
  }
  float ring = smoothstep(0.70, 0.92, far) * (1.0 - smoothstep(0.95, 1.0, far));
  float near = max(0.0, 1.0 - far);
  vec3 light = COLOR.r > 0.02 ? vec3(1.0, 0.93, 0.78) * ring : fire(0.62) * near * near * bright / 4.0;
  return finish(vec4(light * COLOR.a, 0.0));
}
