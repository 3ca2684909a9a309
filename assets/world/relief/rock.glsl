// Bare rock on the ridges, over the meadow. UV counts cells.
//@param texture stones mipmap repeat
//@param texture detail mipmap repeat
//@param texture land
//@param vec2 map_texels = 129 129
precision mediump float;

const vec3 STONE = vec3(0.520, 0.560, 0.610), LIP = vec3(0.840, 0.815, 0.735), LINE = vec3(0.130, 0.175, 0.225);
const vec3 TURF = vec3(0.300, 0.395, 0.170);

vec4 cover(vec4 below, vec3 color, float amount) { return mix(below, vec4(color, 1.0), amount); }

vec4 paint() {
  highp vec2 p = UV, size = map_texels - 1.0;
  highp float pixel = fwidth(p.x + p.y);
  vec4 here = texture(land, (p * 4.0 + 0.5) / (size * 4.0 + 1.0));
  vec4 stone = texture(stones, p / 10.5);
  float grain = textureLod(detail, p / 8.0, log2(pixel * 50.0)).g - 0.5;
  float light = 0.4 + here.g * 1.2;
  // Whole stones are there or not: their own tone decides, so that the border runs along cracks.
  float rim = smoothstep(0.0, 0.02, here.b + (stone.b - 0.5) * 0.30 - 0.55);
  float edge = stone.g * 0.5 + grain * 0.03;
  // Between the stones lies shade, here and there turf.
  vec4 color = cover(vec4(0.0), mix(LINE, TURF, smoothstep(0.60, 0.75, stone.b)), rim * 0.85);
  vec3 face = STONE * (0.50 + 0.66 * stone.r) * (0.95 + 0.10 * stone.b + 0.45 * grain);
  face = mix(face, LIP, 0.62 * smoothstep(0.15, 0.07, stone.a) * smoothstep(0.56, 0.66, stone.r));
  color = cover(color, face, rim * smoothstep(0.000, 0.010 + pixel * 0.2, edge));
  color.rgb *= mix(vec3(0.84, 0.94, 1.08), vec3(1.0), clamp(light, 0.0, 1.0)) * (0.34 + 0.66 * light);
  return finish(color);
}
