// A blast that plays once, for trying out new sheets beside those of the game.
//@param texture sheet
//@param texture ramp
//@param float age = 0
//@param float fade = 1
const vec3 SOOT = vec3(0.085, 0.105, 0.14), SMOKE = vec3(0.50, 0.54, 0.58);
const vec2 GRID = vec2(8.0);

vec4 frame(float number) {
  vec2 cell = vec2(mod(number, GRID.x), floor(number / GRID.x));
  return texture(sheet, (cell + clamp(UV, 0.01, 0.99)) / GRID, -0.5);
}
vec4 paint() {
  float last = GRID.x * GRID.y - 1.0, now = clamp(age, 0.0, 1.0) * last;
  vec4 data = mix(frame(floor(now)), frame(min(floor(now) + 1.0, last)), fract(now));
  float soft = max(0.75 * fwidth(data.a), 0.02);
  float cover = smoothstep(0.5 - soft, 0.5 + soft, data.a) * fade;
  vec3 fire = texture(ramp, vec2(clamp(data.r * (0.50 + 0.88 * data.g), 0.01, 0.99), 0.5)).rgb;
  vec3 smoke = mix(SOOT, SMOKE, clamp(1.5 * data.g - 0.30, 0.0, 1.0));
  return blend(vec4(mix(smoke, fire, smoothstep(0.15, 0.28, data.r)), cover));
}
