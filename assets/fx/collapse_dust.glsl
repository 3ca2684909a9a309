// Dust of a falling house, drawn twice: behind the house, and its lower half again in front of it.
//@param texture sheet
//@param vec2 grid = 8 4
//@param float frames = 32
//@param float frame = 0
//@param float front = 1
//@param vec3 tint = 1 1 1
const vec3 DARK = vec3(0.47, 0.42, 0.36), PALE = vec3(0.84, 0.79, 0.70);
vec4 picture(float number) {
  vec2 cell = vec2(mod(number, grid.x), floor(number / grid.x));
  return texture(sheet, (cell + clamp(UV, 0.01, 0.99)) / grid, -0.5);
}
vec4 paint() {
  float last = frames - 1.0, now = clamp(frame, 0.0, last);
  vec4 data = mix(picture(floor(now)), picture(min(floor(now) + 1.0, last)), fract(now));
  float cover = 0.85 * smoothstep(0.20, 0.95, data.b);  // dust has no outline
  vec2 rim = min(UV, 1.0 - UV);
  cover *= smoothstep(0.0, 0.06, min(rim.x, rim.y)) * (1.0 - smoothstep(0.40, 1.0, now / last));
  if (front > 0.5) cover *= smoothstep(0.60, 0.74, UV.y);
  vec3 color = mix(DARK, PALE, clamp(1.5 * data.g - 0.20, 0.0, 1.0));
  return blend(vec4(color * tint, cover));
}
