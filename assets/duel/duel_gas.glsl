// A puff of gas: one of the rolling balls of a stream, in a colour of its own and without an edge. The
// whole parts of UV are the frame, and how far it has turned into the next one, in eighths.
//@param texture sheet
//@param vec2 grid = 8 4
vec4 frame(float number, vec2 at) {
  vec2 cell = vec2(mod(number, grid.x), floor(number / grid.x));
  return texture(sheet, (cell + clamp(at, 0.01, 0.99)) / grid, -0.5);
}
vec4 paint() {
  vec2 whole = floor(UV), at = (UV - whole) / 0.98;
  vec4 data = mix(frame(whole.x, at), frame(whole.x + 1.0, at), whole.y / 8.0);
  float cover = smoothstep(0.40, 0.85, data.b) * COLOR.a;
  return blend(vec4(COLOR.rgb * mix(0.55, 1.25, clamp(1.5 * data.g - 0.25, 0.0, 1.0)), cover));
}
