// The relief world from afar, all on one level. UV counts cells. The land map holds four texels a
// cell: way to the shore, light, rock, woods; the road map as many: ways to the middle of a road and
// of a bridge.
//@param texture meadow_map
//@param texture stones mipmap repeat
//@param texture noise repeat
//@param texture land
//@param texture roads
//@param vec2 map_texels = 129 129
precision mediump float;

const vec3 GRASS = vec3(0.405, 0.510, 0.225), GRASS_LIGHT = vec3(0.490, 0.580, 0.265);
const vec3 GRASS_DEEP = vec3(0.340, 0.450, 0.208), STRAW = vec3(0.680, 0.655, 0.345);
const vec3 CROWN = vec3(0.215, 0.400, 0.150), UNDER = vec3(0.095, 0.190, 0.100);
const vec3 STONE = vec3(0.520, 0.560, 0.610), JOINT = vec3(0.200, 0.240, 0.290);
const vec3 SAND = vec3(0.800, 0.695, 0.490), FOAM = vec3(0.820, 0.910, 0.900);
const vec3 SHALLOW = vec3(0.300, 0.600, 0.640), DEEP = vec3(0.105, 0.345, 0.490);
const vec3 EARTH = vec3(0.610, 0.500, 0.335), DECK = vec3(0.440, 0.480, 0.525);

vec4 paint() {
  highp vec2 p = UV, size = map_texels - 1.0;
  highp float pixel = fwidth(p.x + p.y);  // cells under one pixel
  highp vec2 at = (clamp(p, vec2(0.0), size) * 4.0 + 0.5) / (size * 4.0 + 1.0);
  vec4 here = texture(land, at);
  vec3 look = texture(meadow_map, p / size).rgb;
  vec4 rough = texture(noise, p / 26.0);
  float light = 0.4 + here.g * 1.2, soft = pixel * 0.6;

  float tone = look.r + (light - 1.0) * 0.55;
  vec3 color = mix(GRASS, GRASS_LIGHT, smoothstep(0.565, 0.610, tone));
  color = mix(color, STRAW, 0.55 * smoothstep(0.745, 0.800, look.g));
  color = mix(GRASS_DEEP, color, smoothstep(0.365, 0.410, tone));

  // Crowns side by side, lit like stones.
  vec4 crown = texture(stones, p / 4.4);
  vec3 woods = mix(UNDER, CROWN * (0.55 + 0.75 * crown.r), smoothstep(0.02, 0.16, crown.g));
  float wooded = here.a + 0.25 * (crown.b - 0.5);
  color = mix(color, woods, smoothstep(0.48, 0.54, wooded) * step(here.b, 0.5));

  vec4 stone = texture(stones, p / 15.0);
  float bare = here.b + (stone.b - 0.5) * 0.30;
  vec3 rock = STONE * (0.55 + 0.66 * stone.r);
  rock = mix(JOINT, rock, smoothstep(0.0, 0.03 + pixel * 0.1, stone.g));
  color = mix(color, rock, smoothstep(0.54, 0.58, bare));
  color *= mix(vec3(0.80, 0.92, 1.10), vec3(1.0), clamp(light, 0.0, 1.0)) * (0.25 + 0.75 * light);

  vec2 road = texture(roads, at).rg * 2.0;  // cells to the middle
  color = mix(color, EARTH, 1.0 - smoothstep(0.62 - soft, 0.62 + soft, road.r));

  float shore = here.r * 6.0 - 3.0 + (rough.r - 0.5) * 0.50;
  color = mix(color, SAND, smoothstep(-0.62 - soft, -0.62 + soft, shore));
  vec3 water = mix(SHALLOW, DEEP, smoothstep(0.25, 1.3, shore));
  water = mix(FOAM, water, smoothstep(0.10, 0.10 + 2.0 * soft, shore));
  color = mix(color, water, smoothstep(-soft, soft, shore));
  color = mix(color, DECK, 1.0 - smoothstep(0.72 - soft, 0.72 + soft, road.g));

  highp vec2 rim = max(-p, p - size);
  color *= 1.0 + 0.35 * smoothstep(-0.25, -0.05, max(rim.x, rim.y));
  return blend(vec4(color, 1.0));
}
