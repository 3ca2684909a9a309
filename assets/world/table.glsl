// Around the world map, which is a thick board on a dark table: the board's two near sides, its
// shadow, lines on the table. UV counts cells.
// With RIVERS the board is cut through where they leave it: water and bed show on its near sides.
//@param texture noise repeat
//@param texture land
//@param vec2 map_texels = 129 129

const vec3 GRASS = vec3(0.374, 0.495, 0.229), SOIL = vec3(0.420, 0.320, 0.215);
const vec3 STONE = vec3(0.470, 0.460, 0.440);
const vec3 TABLE = vec3(0.050, 0.150, 0.235), PAGE = vec3(0.004, 0.063, 0.110);
const float MARGIN = 46.0;  // cells of table round the map before it is lost in the dark
const float BOARD = 2.2;    // height of the map's edge over the table, in levels

vec4 spots(vec2 p, float cells) { return texture(noise, p / (16.0 * cells)); }

#ifdef RIVERS
const vec3 SAND = vec3(0.790, 0.685, 0.485), FOAM = vec3(0.880, 0.955, 0.940);
const vec3 WATER = vec3(0.400, 0.720, 0.760), DEEP = vec3(0.120, 0.400, 0.560);

vec3 add_river(vec3 color, float wet, float depth) {
  float bed = 0.34 * smoothstep(-0.1, 1.0, wet) - depth;
  color = mix(color, SAND, smoothstep(-0.07, -0.04, bed) * step(-0.15, wet));
  return mix(color, mix(WATER, DEEP, depth / 0.34), smoothstep(-0.01, 0.01, bed));
}
#endif

vec4 paint() {
  vec2 p = UV, size = map_texels - 1.0, past = p - size;
  float pixel = fwidth(p.x + p.y);  // cells under one pixel
  float drop = max(past.x, past.y), lip = 0.0;
  vec2 top = p - drop;
#ifdef RIVERS
  // The edge of the water catches the light.
  float wet = texture(land, (clamp(top, vec2(0.0), size) * 4.0 + 0.5) / (size * 4.0 + 1.0)).r * 6.0 - 3.0;
  lip = 0.07 * step(0.0, wet) * step(-1.0, drop);
#endif
  vec3 color;
  if (drop > -lip && drop < BOARD && min(top.x, top.y) > 0.0) {
    float along = past.x > past.y ? top.y : top.x, depth = drop / BOARD;
    float layer = depth + 0.10 * (spots(vec2(along, 3.0), 2.3).r - 0.5);
    vec3 stone = STONE * (0.9 + 0.2 * spots(vec2(along, 7.0), 1.1).g);
    color = mix(SOIL * 1.15, SOIL * 0.85, smoothstep(0.30, 0.34, layer));
    color = mix(color, stone, smoothstep(0.58, 0.62, layer));
    color = mix(GRASS, color, smoothstep(0.09, 0.12, layer));
#ifdef RIVERS
    color = add_river(color, wet, depth);
#endif
    color *= (past.x > past.y ? 0.62 : 0.88) * mix(1.0, 0.72, depth);
#ifdef RIVERS
    color = mix(color, FOAM, 0.9 * step(0.0, wet) * (1.0 - smoothstep(0.05, 0.05 + pixel, abs(drop))));
#endif
  } else {
    float away = length(max(max(BOARD - p, past - BOARD), 0.0));
    vec2 line = abs(fract(p / 16.0 + 0.5) - 0.5) * 16.0;
    float ruled = 1.0 - smoothstep(0.0, pixel * 1.5, min(line.x, line.y));
    color = mix(PAGE, TABLE * (1.0 + 0.30 * ruled), 1.0 - smoothstep(0.0, MARGIN, away));
    color *= mix(0.40, 1.0, smoothstep(0.0, 5.0, away + 1.5 * step(min(p.x, p.y), 0.0)));
  }
  vec2 rim = max(-p, past + lip);
  return blend(vec4(color, smoothstep(-pixel, pixel, max(rim.x, rim.y))));
}
