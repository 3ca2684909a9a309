// Parts of an explosion. Vertex colour: red the place in the sheet or a mark, green the level, blue what
// it is (0 ball of fire, 0.25 solid, 0.375 light), alpha the opacity, of a ball how fresh its smoke is.
//@param texture sheet
//@param texture noise repeat
//@param texture fire_map
//@param vec2 grid = 8 8
//@param float gmax = 1
//@param float bright = 4
precision mediump float;
const vec3 SOOT = vec3(0.085, 0.105, 0.14), SMOKE = vec3(0.50, 0.54, 0.58);
const vec3 HAZE = vec3(0.80, 0.82, 0.84);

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
  float old = 1.0 - COLOR.a;
  float heat = data.r / gmax * (1.0 - smoothstep(0.25, 0.65, old));
  float thin = old * (1.0 - smoothstep(0.05, 0.25, heat));  // fire does not thin
  float soften = smoothstep(0.0, 0.15, thin), pale = smoothstep(0.15, 0.9, thin);

  // Smoke first loses its dark rim. The paler it gets the less its lumps show, and light comes from above.
  float light = mix(1.5 * data.g - 0.30, 0.9 - 0.6 * UV.y, 0.7 * pale);
  vec3 smoke = mix(mix(SOOT, SMOKE, pale), mix(SMOKE, HAZE, pale), clamp(light, 0.0, 1.0));
  // Embers die softly in the smoke around them.
  float burns = smoothstep(0.15, mix(0.28, 0.50, smoothstep(0.0, 0.4, old)), heat);
  vec3 color = mix(smoke, fire(heat * (0.50 + 0.88 * data.g)), burns);
  color *= mix(0.45, 1.0, max(soften, smoothstep(0.5, 0.66, data.b + 0.3 * heat)));

  // It dissolves from outside and from below, where tanks are, and ever more softly.
  float lump = texture(noise, 0.7 * UV + vec2(0.0, 0.3 * old)).r - 0.5;
  float body = 1.5 - 0.8 * old - length(2.0 * UV - vec2(1.0, 0.75)) + (0.7 + 0.5 * old) * lump;
  float left = smoothstep(0.0, 0.15 + 0.6 * old, body) * min(2.2 * (1.0 - old), 1.0);
  return blend(vec4(color, mix(cover, smoothstep(0.4, 1.0, data.b) * left, soften)));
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
  float glow = max(near * near - 0.06, 0.0) * bright / 4.0;  // nothing beyond 0.76 of the circle
  vec3 light = COLOR.r > 0.02 ? vec3(1.0, 0.93, 0.78) * ring : fire(0.62) * glow;
  return finish(vec4(light * COLOR.a, 0.0));
}
