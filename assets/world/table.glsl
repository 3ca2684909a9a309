// Around the world map, which is a thick board on a dark table: the board's two near sides, its
// shadow, lines on the table. UV counts cells.
//@param texture noise repeat
//@param vec2 map_texels = 129 129

const vec3 GRASS = vec3(0.374, 0.495, 0.229), SOIL = vec3(0.420, 0.320, 0.215);
const vec3 STONE = vec3(0.470, 0.460, 0.440);
const vec3 TABLE = vec3(0.050, 0.150, 0.235), PAGE = vec3(0.004, 0.063, 0.110);
const float MARGIN = 46.0;  // cells of table round the map before it is lost in the dark
const float BOARD = 2.2;    // height of the map's edge over the table, in levels

vec4 spots(vec2 p, float cells) { return texture(noise, p / (16.0 * cells)); }

vec4 paint() {
  vec2 p = UV, size = map_texels - 1.0, past = p - size;
  float pixel = fwidth(p.x + p.y);  // cells under one pixel
  float drop = max(past.x, past.y);
  vec2 top = p - drop;
  vec3 color;
  if (drop > 0.0 && drop < BOARD && min(top.x, top.y) > 0.0) {
    float along = past.x > past.y ? top.y : top.x, depth = drop / BOARD;
    float layer = depth + 0.10 * (spots(vec2(along, 3.0), 2.3).r - 0.5);
    vec3 stone = STONE * (0.9 + 0.2 * spots(vec2(along, 7.0), 1.1).g);
    color = mix(SOIL * 1.15, SOIL * 0.85, smoothstep(0.30, 0.34, layer));
    color = mix(color, stone, smoothstep(0.58, 0.62, layer));
    color = mix(GRASS, color, smoothstep(0.09, 0.12, layer));
    color *= (past.x > past.y ? 0.62 : 0.88) * mix(1.0, 0.72, depth);
  } else {
    float away = length(max(max(BOARD - p, past - BOARD), 0.0));
    vec2 line = abs(fract(p / 16.0 + 0.5) - 0.5) * 16.0;
    float ruled = 1.0 - smoothstep(0.0, pixel * 1.5, min(line.x, line.y));
    color = mix(PAGE, TABLE * (1.0 + 0.30 * ruled), 1.0 - smoothstep(0.0, MARGIN, away));
    color *= mix(0.40, 1.0, smoothstep(0.0, 5.0, away + 1.5 * step(min(p.x, p.y), 0.0)));
  }
  vec2 rim = max(-p, past);
  return blend(vec4(color, smoothstep(-pixel, pixel, max(rim.x, rim.y))));
}
