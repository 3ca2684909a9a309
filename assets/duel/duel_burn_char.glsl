// Burnt ground: black with a ragged rim, thin glowing cracks while it burns. UV are map cells.
//@param texture noise mipmap repeat
//@param texture fire_map
//@param texture burn_ends nearest
//@param float burn_now = 0
//@param float char_life = 10
precision mediump float;
const vec3 BROWN = vec3(0.26, 0.19, 0.12), BLACK = vec3(0.10, 0.085, 0.08);

highp vec2 ends(ivec2 cell) {
  return texelFetch(burn_ends, clamp(cell, ivec2(0), textureSize(burn_ends, 0) - 1), 0).rg;
}
float burnt(ivec2 cell) {
  highp float end = ends(cell).r;
  return end < -500.0 ? 0.0 : clamp((end + char_life - burn_now) / (0.4 * char_life), 0.0, 1.0);
}

vec4 paint() {
  ivec2 cell = ivec2(floor(UV - 0.5));
  vec2 share = fract(UV - 0.5);
  float above = mix(burnt(cell), burnt(cell + ivec2(1, 0)), share.x);
  float below = mix(burnt(cell + ivec2(0, 1)), burnt(cell + ivec2(1, 1)), share.x);
  vec3 rough = vec3(texture(noise, UV / 5.3).r, texture(noise, UV / 2.1 + 0.4).r, texture(noise, UV / 0.83).r);
  float black = mix(above, below, share.y) + 0.95 * (dot(rough, vec3(0.5, 0.3, 0.2)) - 0.5);

  float fine = texture(noise, UV / 1.37 + 0.3).r;
  vec3 color = mix(BROWN, BLACK, smoothstep(0.40, 0.85, black)) * (0.80 + 0.45 * fine);
  float crack = (1.0 - smoothstep(0.015, 0.055, abs(fine - 0.56))) * smoothstep(0.45, 0.70, black);
  float glow = ends(ivec2(floor(UV))).r > burn_now ? 0.9 : 0.18;
  color = mix(color, texture(fire_map, vec2(0.30 + 0.50 * black, 0.3)).rgb, crack * glow);
  return blend(vec4(color, 0.92 * smoothstep(0.26, 0.62, black)));
}
