// What covers the meadow around the sites of the world map: worn earth, paving, ore and oil.
// UV counts cells. The map holds one texel for each corner of a cell.
//@param texture site_map
//@param texture detail mipmap repeat
//@param texture noise repeat
//@param vec2 map_texels = 129 129
//@param vec2 home = -9 -9
//@param float ore_gold = 1 [0, 1] Share of gold in the ore fields
precision mediump float;

const vec3 EARTH = vec3(0.610, 0.500, 0.335), EARTH_LIP = vec3(0.710, 0.615, 0.430);
const vec3 PAVING = vec3(0.505, 0.520, 0.500), KERB = vec3(0.700, 0.700, 0.655),
           OWN_KERB = vec3(0.200, 0.580, 0.940);
const vec3 ORE = vec3(0.960, 0.760, 0.250), ORE_LINE = vec3(0.290, 0.190, 0.070);
const vec3 OIL_EARTH = vec3(0.300, 0.255, 0.205), OIL = vec3(0.075, 0.085, 0.110);
const vec3 SKY = vec3(0.300, 0.380, 0.460), SHADOW = vec3(0.0);

// Like smoothstep, whose result is undefined when it runs downward.
float ease(highp float from, highp float to, highp float x) {
  highp float t = clamp((x - from) / (to - from), 0.0, 1.0);
  return t * t * (3.0 - 2.0 * t);
}

// Four texels blended here: the card's own filter is too coarse for a crisp edge.
highp vec4 sites_at(highp vec2 p) {
  p = clamp(p, vec2(0.0), map_texels - 1.001);
  ivec2 i = ivec2(p);
  highp vec2 t = fract(p);
  return mix(mix(texelFetch(site_map, i, 0), texelFetch(site_map, i + ivec2(1, 0), 0), t.x),
             mix(texelFetch(site_map, i + ivec2(0, 1), 0), texelFetch(site_map, i + 1, 0), t.x),
             t.y);
}
// Cells to the edge of a zone, negative inside.
highp float reach(highp float texel) { return 3.0 - 6.0 * texel; }

// Colours are premultiplied: what is left of the meadow shines through.
vec4 cover(vec4 below, vec3 color, float amount) { return mix(below, vec4(color, 1.0), amount); }

vec4 paint() {
  highp vec2 p = UV;
  vec4 tile = textureLod(detail, p / 8.0, log2(fwidth(p.x + p.y) * 50.0));
  highp vec4 sites = sites_at(p);
  highp float ore = reach(sites.r), oil = reach(sites.g), pad = reach(sites.b);
  float grain = tile.g - 0.5;

  // Earth with a dark rim and a pale lip.
  vec4 rough = texture(noise, p / 8.5);
  float ragged = (rough.r - 0.5) * 0.34 + grain * 0.35, earth = reach(sites.a) + ragged;
  vec4 color = vec4(SHADOW, 0.20 * ease(0.55, 0.05, earth));
  color = cover(color, EARTH_LIP * (1.0 + grain * 0.5), ease(0.04, -0.04, earth));
  color = cover(color, EARTH * (1.0 + grain * 0.7), ease(-0.06, -0.40, earth));

  // Ore: lumps with a dark line and a light side.
  float lump = tile.a * ease(0.05, -0.15, ore + ragged * 1.5);
  color = cover(color, ORE_LINE, smoothstep(0.10, 0.22, lump) * 0.85);
  vec3 gold = mix(EARTH, ORE, ore_gold) * (0.45 + 0.62 * lump);
  color = cover(color, gold, smoothstep(0.34, 0.48, lump));

  // Oil: dark ground with pools that mirror the sky.
  color = cover(color, OIL_EARTH * (1.0 + grain), ease(0.05, -0.45, oil + ragged));
  float pool = rough.b * 0.8 + rough.a * 0.2 - smoothstep(-0.55, -0.05, oil + ragged);
  color = cover(color, OIL, smoothstep(0.42, 0.46, pool));
  color = cover(color, SKY, 0.8 * smoothstep(0.70, 0.74, pool));

  // Paving with a pale kerb and a short shadow to the right.
  float shade = reach(texture(site_map, (p + vec2(0.16, 0.67)) / map_texels).b);
  color = cover(color, SHADOW, 0.30 * ease(0.10, -0.10, shade));
  vec3 slab = PAVING * (1.0 + (tile.b - 0.5) * 0.9) * mix(0.80, 1.0, smoothstep(-1.9, -0.7, pad));
  bool own = distance(p, home) < 4.5;
  slab = mix(slab, own ? OWN_KERB : KERB, smoothstep(-0.13, -0.11, own ? pad + 0.07 : pad));
  return finish(cover(color, slab, ease(0.012, -0.012, pad)));
}
