// Balls of a flame thrower and of fire on a hull. Vertex colour: red the place in the sheet, green the
// level, alpha the opacity.
//@param texture sheet
//@param texture fire_map
//@param vec2 grid = 8 4
precision mediump float;
vec4 frame(highp float number) {
  highp vec2 cell = vec2(mod(number, grid.x), floor(number / grid.x));
  return texture(sheet, (cell + clamp(UV, 0.01, 0.99)) / grid, -0.5);
}
vec4 paint() {
  highp float last = grid.x * grid.y - 1.0, now = clamp(COLOR.r, 0.0, 1.0) * last;
  vec4 data = mix(frame(floor(now)), frame(min(floor(now) + 1.0, last)), fract(now));
  float soft = max(0.75 * fwidth(data.b), 0.02);
  float cover = smoothstep(0.5 - soft, 0.5 + soft, data.b) * COLOR.a;
  float heat = data.r * (0.62 + 0.42 * data.g) * (0.62 + 0.38 * smoothstep(0.5, 0.95, data.b));
  vec3 color = texture(fire_map, vec2(heat, 0.1 + 0.8 * COLOR.g)).rgb;
  // A part of it is added: where balls overlap the stream grows white, at its edge it stays red.
  return finish(vec4(color * cover, 0.62 * cover));
}
