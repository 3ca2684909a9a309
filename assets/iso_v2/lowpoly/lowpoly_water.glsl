// Water of flat facets. A vertex with a u below 0 is land and shows its own colour. Else UV is the map
// point and COLOR says: r depth, g kind (0 lake, 0.5 river, 1 falling), b nearness of the falls' foot,
// a an eighth of the water's height.
//@param float level_px = 26 px of a unit of height
//@param float z_scale = 0.5 how much heights count for the light

const vec3 SHALLOW = vec3(0.36, 0.68, 0.70), DEEP = vec3(0.10, 0.33, 0.50), FOAM = vec3(0.93, 0.97, 0.96);
const vec3 LIGHT = vec3(-0.596, -0.298, 0.745);
const float FACETS = 2.0;  // a cell, each way: the mesh's own triangles

float hash(vec2 p) { return fract(sin(dot(p, vec2(127.1, 311.7))) * 43758.5); }
// Height of the waves at a facet's corner.
float wave(vec2 corner, float flow) {
  float own = 6.28 * hash(corner);
  return 0.10 * sin(1.7 * TIME + own) + 0.06 * sin(dot(corner, vec2(1.1, 0.7)) - TIME * (1.0 + 3.0 * flow));
}

vec4 paint() {
  if (UV.x < -0.5) return blend(COLOR);
  vec2 facet = floor(UV * FACETS), at = fract(UV * FACETS);
  bool far = at.x + at.y < 1.0;

  // All numbers as they are in the facet's middle, so that it has one colour.
  vec2 middle = (facet + (far ? 1.0 : 2.0) / 3.0) / FACETS;
  vec2 steps = inverse(mat2(dFdx(UV), dFdy(UV))) * (middle - UV);
  vec4 own = COLOR + dFdx(COLOR) * steps.x + dFdy(COLOR) * steps.y;
  float flow = step(0.1, own.g);
  float fall = flow * smoothstep(0.02, 0.16, abs(own.g - 0.5));  // what is neither lake nor river

  float a = wave(facet + vec2(1, 0), flow), b = wave(facet + vec2(0, 1), flow);
  float c = wave(facet + (far ? 0.0 : 1.0), flow);
  vec2 rise = (far ? vec2(a - c, b - c) : vec2(c - b, c - a)) * FACETS * z_scale;
  float light = 0.6 + 0.55 * max(dot(normalize(vec3(-rise, 1.0)), LIGHT), 0.0);
  vec3 color = mix(SHALLOW, DEEP, smoothstep(0.1, 0.9, own.r)) * light;

  // Falling water: columns of their own speed, cut into long pieces.
  float down = (UV.x + UV.y) * 16.0 - COLOR.a * 8.0 * level_px;  // px on the screen
  float column = floor(UV.y * 7.0), pace = hash(vec2(column, 3.0));
  float piece = hash(vec2(column, floor((down - TIME * (70.0 + 40.0 * pace)) / 22.0 + pace)));
  color = mix(color, mix(SHALLOW, FOAM, 0.35 + 0.65 * piece), fall);

  // Facets boil where it comes down.
  float chance = hash(facet + (far ? 0.0 : 0.5) + floor(TIME * 3.0 + hash(facet)));
  if (chance < 1.3 * own.b * own.b) color = mix(color, FOAM, 0.8);
  return blend(vec4(color, step(0.01, COLOR.r) * mix(0.6, 0.96, max(fall, smoothstep(0.0, 0.6, own.r)))));
}
