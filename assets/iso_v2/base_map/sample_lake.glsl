// A sample lake on which looks of water are tried out. UV runs over its part of the map; the red of
// `shape` tells how far the bank is.
//@param texture shape
//@param texture ripple repeat
//@param texture mist repeat
//@param vec2 size_cells = 12 10
//@param float shape_range = 3
//@param vec4 rocks[4]
//@param float lake_depth_reach = 2.6 [0.5, 6] Where the blue begins to be full, cells
//@param float lake_clear = 0.55 [0, 1] How clear it is at the bank
//@param float lake_deep_alpha = 0.96 [0.3, 1] How dense it is far from it
//@param float lake_turquoise = 0.7 [0, 1] Turquoise of the shallows
//@param float lake_shelf = 0.5 [0, 2] Unevenness of the shallows, cells
//@param float lake_emerald = 0.25 [0, 1] Green belt between shallows and depth
//@param float lake_patches = 0.12 [0, 1] Light and dark patches
//@param float lake_ripple_size = 420 [60, 900] Size of the waves, px
//@param float lake_ripple_speed = 1 [0, 8] Speed of the waves
//@param float lake_ripple_warp = 0.4 [0, 1] How much the wave lines bend
//@param float lake_ripple_light = 0.12 [0, 0.5] Light on the slopes of the waves
//@param float lake_refraction = 0.1 [0, 0.5] How far the waves move the bottom, cells
//@param float lake_sky = 0.5 [0, 1] Strength of the wave lines
//@param float lake_glint = 0.7 [0, 2] Strength of the glints
//@param float lake_glint_size = 0.75 [0.5, 0.99] The higher, the rarer
//@param float lake_glint_patch = 0.5 [0, 1] Only where the wave lines are
//@param float lake_caustic = 0.35 [0, 1] Net of light on the bottom
//@param float lake_ring = 0.4 [0, 1] Rings round the rocks
//@param float lake_ring_spacing = 11 [3, 30] Way from ring to ring, px
//@param float lake_ring_speed = 0.3 [0, 2] Rings a second
//@param float lake_foam = 0.8 [0, 1] Foam at the edge
//@param float lake_foam_width = 0.08 [0.01, 0.5] Its width, cells
//@param float lake_lap = 0.6 [0, 1] Waves that run up to it
//@param float lake_lap_speed = 0.2 [0, 1] How often a second
//@param float lake_sand = 0.9 [0, 1] Sand along the bank
//@param float lake_sand_width = 0.6 [0, 2] Its width, cells
//@param float lake_sand_under = 0.9 [0, 3] How far it goes on under water, cells
//@param float lake_stones = 0.4 [0, 1] Stones on the bottom
//@param float lake_wet = 0.35 [0, 1] Wet strip beside the water
const vec3 SAND = vec3(0.80, 0.72, 0.53), BOTTOM = vec3(0.42, 0.45, 0.36);
const vec3 SHALLOW = vec3(0.24, 0.62, 0.64), DEEP = vec3(0.05, 0.27, 0.42);
const vec3 EMERALD = vec3(0.10, 0.50, 0.42), FOAM = vec3(0.92, 0.97, 0.95);

// A line: solid up to half its width, then fading.
float stroke(float away, float half_width, float soft) {
  return 1.0 - smoothstep(half_width, half_width + soft, abs(away));
}

float from_bank(vec2 uv) { return (texture(shape, uv).r * 2.0 - 1.0) * shape_range; }

// Rings run out from each rock's waterline.
float rings() {
  float all = 0.0;
  for (int i = 0; i < 4; ++i) {
    float away = length((PLACE - rocks[i].xy) * vec2(1.0, 2.0)) - rocks[i].z;
    float ring = stroke(fract(away / lake_ring_spacing - TIME * lake_ring_speed) - 0.5, 0.04, 0.14);
    all = max(all, ring * smoothstep(-2.0, 2.0, away) * clamp(1.0 - away / 40.0, 0.0, 1.0));
  }
  return all * lake_ring;
}

vec4 paint() {
  float time = TIME * lake_ripple_speed;
  vec2 ground = PLACE * vec2(1.0, 1.7);
  vec3 near = texture(ripple, ground / lake_ripple_size + time * vec2(0.008, 0.012)).rgb - 0.5;
  vec3 far = texture(ripple, ground.yx / 1100.0 - time * vec2(0.004, -0.006)).rgb - 0.5;
  float shore = from_bank(UV), pixel = fwidth(shore);
  if (shore < 0.0) {
    float dry = smoothstep(-lake_sand_width - 0.15, -lake_sand_width + 0.15, shore + far.b * 0.5);
    vec3 bank = SAND * (1.0 + near.b * 0.18) * (1.0 - lake_wet * smoothstep(-0.22, -0.05, shore));
    return blend(vec4(bank, dry * lake_sand * step(0.001, lake_sand_width)));
  }

  float depth = smoothstep(0.0, lake_depth_reach, shore + lake_shelf * far.b * 2.0);
  float moved = from_bank(UV + near.rg * lake_refraction / size_cells);
  vec3 bottom = mix(SAND, BOTTOM, smoothstep(0.0, max(lake_sand_under, 0.01), moved));
  float stones = smoothstep(0.12, 0.2, texture(mist, ground / 90.0).r - 0.5);
  bottom *= 1.0 - 0.35 * stones * lake_stones;
  float net = stroke(fract(near.b * 6.0 + far.r * 4.0 + time * 0.1) - 0.5, 0.03, 0.1);
  bottom += 0.3 * net * lake_caustic * (1.0 - depth);

  vec3 water = mix(mix(BOTTOM, SHALLOW, lake_turquoise), DEEP, depth);
  water = mix(water, EMERALD, lake_emerald * stroke(depth - 0.4, 0.05, 0.3));
  vec3 color = mix(bottom, water, mix(1.0 - lake_clear, lake_deep_alpha, depth));
  color *= 1.0 + far.b * lake_patches * 2.0 + (near.r + near.g) * lake_ripple_light * 2.0;

  float patches = smoothstep(0.0, 0.22, far.b * 0.5 + near.g * 0.8);
  float crest = fract(PLACE.y / 15.0 + near.b * 2.5 * lake_ripple_warp - time * 0.15) - 0.5;
  color += 0.3 * lake_sky * patches * stroke(crest, 0.05 * patches, 0.08);
  float spark = smoothstep(lake_glint_size, 1.0, 0.5 + near.r + near.b + 0.2 * sin(TIME + far.g * 40.0));
  color += spark * lake_glint * mix(1.0, patches, lake_glint_patch);

  float turn = fract(TIME * lake_lap_speed + far.b * 1.9);
  float lap = stroke(shore - mix(0.5, 0.08, turn), 0.015, 0.05) * sin(turn * 3.1416) * lake_lap;
  float rim = stroke(shore, lake_foam_width * (0.6 + near.g), 0.04 + pixel) * lake_foam;
  return blend(vec4(mix(color, FOAM, clamp(max(max(rim, lap), rings()), 0.0, 1.0)), 1.0));
}
