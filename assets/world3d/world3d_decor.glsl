// Tufts and pebbles on the ground of the duel. A vertex's colour holds its map point and the number
// of its tint.
//@param vec3 tints[4]
//@param texture shadows
//@param vec4 shadow_rect = 0 0 1 1
vec4 paint() {
  vec4 picture = texel(UV);
  float shadow = texture(shadows, (COLOR.rg - shadow_rect.xy) / shadow_rect.zw).r;
  vec3 left = max(vec3(0.0), 1.0 - shadow * WORLD_SHADOW * vec3(1.15, 1.05, 0.85));
  return finish(vec4(picture.rgb * tints[int(COLOR.b + 0.5)] * left, picture.a));
}
