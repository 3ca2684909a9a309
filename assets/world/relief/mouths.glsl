// Where rivers leave the map, its board is cut through: their water and their bed show on its near
// sides. UV counts cells.
//@param texture land
//@param vec2 map_texels = 129 129

const vec3 SAND = vec3(0.790, 0.685, 0.485), FOAM = vec3(0.880, 0.955, 0.940);
const vec3 WATER = vec3(0.400, 0.720, 0.760), DEEP = vec3(0.120, 0.400, 0.560);
const float BOARD = 2.2;  // as in world/table.glsl

vec4 cover(vec4 below, vec3 color, float amount) { return mix(below, vec4(color, 1.0), amount); }

vec4 paint() {
  vec2 p = UV, size = map_texels - 1.0, past = p - size;
  float pixel = fwidth(p.x + p.y);  // cells under one pixel
  float drop = max(past.x, past.y), depth = drop / BOARD;
  float wet = texture(land, (clamp(p - drop, vec2(0.0), size) * 4.0 + 0.5) / (size * 4.0 + 1.0)).r * 6.0 - 3.0;
  float bed = 0.34 * smoothstep(-0.1, 1.0, wet) - depth;
  vec4 color = cover(vec4(0.0), SAND, smoothstep(-0.07, -0.04, bed) * step(-0.15, wet));
  color = cover(color, mix(WATER, DEEP, depth / 0.34), smoothstep(-0.01, 0.01, bed));
  color.rgb *= (past.x > past.y ? 0.62 : 0.88) * mix(1.0, 0.72, depth);
  // The edge of the water catches the light.
  float lip = 0.07 * step(0.0, wet);
  color = cover(color, FOAM, 0.9 * step(0.0, wet) * (1.0 - smoothstep(0.05, 0.05 + pixel, abs(drop))));
  return finish(color * smoothstep(-pixel, pixel, drop + lip));
}
