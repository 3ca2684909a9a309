// A picture that is charred under its fires. Spots are px from the picture's corner, and a size.
//@param texture noise mipmap repeat
//@param vec3 spots[8]
//@param float count = 0
//@param float strength = 1
//@param float ember = 1
//@param vec2 corner
//@param vec2 sheet_size = 1 1
const vec3 CHAR = vec3(0.10, 0.085, 0.08), GLOW = vec3(1.0, 0.45, 0.10);

vec4 paint() {
  vec4 picture = texel(UV);
  vec2 at = UV * sheet_size - corner;
  float rough = texture(noise, at / 90.0).r, fine = texture(noise, at / 31.0).r, black = 0.0;
  for (int i = 0; i < int(count + 0.5); ++i) {
    // Fire climbs: more is burnt above its foot than beside it.
    vec2 away = (at - spots[i].xy + vec2(0.0, 0.12 * spots[i].z)) / (0.34 * spots[i].z);
    black = max(black, 1.0 - length(away * vec2(1.0, 0.8)));
  }
  black = strength * smoothstep(0.05, 0.45, black + 0.7 * (0.6 * rough + 0.4 * fine - 0.5));
  float rim = smoothstep(0.30, 0.50, black) * (1.0 - smoothstep(0.55, 0.80, black)) * step(0.52, fine);
  vec3 color = mix(picture.rgb, CHAR * picture.a * (0.8 + 0.5 * fine), 0.85 * black);
  return finish(vec4(color + GLOW * picture.a * rim * ember * 0.7, picture.a));
}
