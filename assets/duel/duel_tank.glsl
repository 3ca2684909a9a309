// The picture of a tank with its shadow on the ground. The own tank's paint turns to the team's hue;
// greys, tracks and lights keep theirs.
//@param bool recolor = false
//@param float team_hue = 0.6
precision mediump float;
vec3 pure(float hue) {
  return clamp(abs(fract(hue + vec3(0.0, 2.0, 1.0) / 3.0) * 6.0 - 3.0) - 1.0, 0.0, 1.0);
}

vec3 team_paint(vec3 color) {
  float high = max(color.r, max(color.g, color.b)), low = min(color.r, min(color.g, color.b));
  float strength = (high - low) / max(high, 0.001);
  vec3 painted = 1.06 * high * mix(vec3(1.0), pure(team_hue - 0.03), min(0.86, 1.55 * strength));
  return mix(color, painted, smoothstep(0.16, 0.30, strength));
}

// The colour of fire or acid only plays over the team's paint: multiplied it would turn blue to mud.
// Black outlines stay black.
vec3 lit(vec3 color) {
  vec3 light = COLOR.rgb;
  float high = max(light.r, max(light.g, light.b)), low = min(light.r, min(light.g, light.b));
  float glow = recolor ? smoothstep(0.15, 0.45, (high - low) / max(high, 0.001)) : 0.0;
  float bright = smoothstep(0.15, 0.5, max(color.r, max(color.g, color.b)));
  return color * mix(light, vec3(high), 0.6 * glow) + 0.2 * glow * bright * light;
}

vec4 paint() {
  vec4 picture = texel(UV);
  vec3 color = picture.rgb / max(picture.a, 0.001);
  if (recolor) color = team_paint(color);
  // The same outline again and again, each time a little farther to the lower right.
  float shadow = 0.0;
  for (int i = 1; i <= 6; ++i) {
    shadow = max(shadow, texture(PICTURE, UV - vec2(0.0085, 0.006) * float(i)).a);
  }
  float below = 0.42 * shadow * (1.0 - picture.a);
  return finish(vec4(lit(color) * picture.a, picture.a + below) * COLOR.a);
}
