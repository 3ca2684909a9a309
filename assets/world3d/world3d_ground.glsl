// The ground of the duel: grass and sandy shores; with WATER defined the lake, with PICTURES those of cliffs and
// bridges, with PLATEAUS the grass up there and pictures it partly hides. Separate programs, because graphics
// cards without branches pay for every branch in every pixel. UV is the map point in cells, for pictures the
// place on the sheet, from 0 to 1; where both meet, map points lie 1000 farther right.
//@param texture layers mipmap repeat Grass, sand and earth in three channels
//@param texture water mipmap repeat
//@param texture blotch mipmap repeat
//@param texture shore_depth
//@param texture shadows
//@param vec4 depth_rect = 0 0 1 1
//@param vec4 shadow_rect = 0 0 1 1
//@param float depth_cells = 16
precision mediump float;
const vec3 GREEN = vec3(0.405, 0.515, 0.232), DRY = vec3(0.575, 0.590, 0.300);
const vec3 TURF = vec3(0.490, 0.560, 0.262);  // as it is painted on the cliffs
const vec3 PETAL = vec3(0.93, 0.90, 0.66);
const vec3 SAND = vec3(0.80, 0.69, 0.49), EARTH = vec3(0.60, 0.48, 0.33);
const vec3 SHALLOW = vec3(0.36, 0.64, 0.64), DEEP = vec3(0.105, 0.34, 0.47);
const vec3 FOAM = vec3(0.86, 0.94, 0.92);

float grain(float detail) { return 0.45 + 1.1 * detail; }

// Only the vertex colour says where grass is dry, so that ground and cliffs agree at their seams.
// `range` is what red against green spans there.
vec3 grass_color(vec3 tint, vec2 range) {
  return mix(GREEN, DRY, smoothstep(range.x, range.y, tint.r / tint.g));
}

vec3 meadow(vec3 detail, vec3 tint) {
  vec3 color = grass_color(tint, vec2(0.86, 1.07)) * (0.02 + 1.96 * detail.r);
  return mix(color, PETAL, smoothstep(0.70, 0.85, detail.r));
}

vec3 land(highp vec2 map, vec3 tint) {
  vec3 detail = texture(layers, map / 8.0).rgb;
  vec3 color = meadow(detail, tint);
  // Toward the water blue sinks against green, further than in any dry patch.
  float inland = tint.b / tint.g + 0.08 * (detail.r - 0.5);
  color = mix(EARTH * grain(detail.b), color, smoothstep(0.70, 0.76, inland));
  return mix(SAND * grain(detail.g), color, smoothstep(0.68, 0.72, inland));
}

float depth(highp vec2 map) {
  return texture(shore_depth, (map - depth_rect.xy) / depth_rect.zw).r * depth_cells;
}

vec3 lake(highp vec2 map) {
  vec3 spots = texture(blotch, map / 9.0).rgb;
  // Spots bend the shoreline, but not where the water ends: that edge would become straight.
  float shore = depth(map);
  shore += (0.85 * (spots.g - 0.42) + 0.25 * (spots.b - 0.5)) * smoothstep(0.0, 0.9, shore);

  highp vec2 drift = TIME * vec2(0.10, 0.06);
  vec3 waves = texture(water, (map + drift) / 7.0).rgb;
  vec2 slope = waves.rg + 0.6 * texture(water, (map.yx - 1.7 * drift) / 3.6).rg - 0.8;
  vec3 color = mix(SHALLOW, DEEP, smoothstep(0.3, 3.6, shore + 0.8 * slope.x));
  color *= 1.0 + 0.42 * dot(slope, vec2(0.8, 0.5));
  color += vec3(0.10, 0.13, 0.13) * smoothstep(0.50, 0.95, waves.b);

  // The beach goes on under the water's edge and is darker where it is wet.
  float swell = 0.10 * sin(TIME * 1.6 + spots.r * 12.0);
  vec3 beach = SAND * grain(texture(layers, map / 8.0).g);
  beach *= mix(vec3(1.0), vec3(0.74, 0.73, 0.74), smoothstep(0.02, 0.20, shore));
  color = mix(beach, color, smoothstep(0.22, 0.42, shore + swell));

  float near_line = 1.0 - smoothstep(0.08, 0.16, abs(shore - 0.46 - swell));
  float far_line = 1.0 - smoothstep(0.04, 0.10, abs(shore - 1.00 + 0.5 * swell));
  float foam = near_line * (0.55 + 0.45 * smoothstep(0.36, 0.50, spots.b)) +
               0.45 * far_line * smoothstep(0.46, 0.56, spots.g);
  return mix(color, FOAM, 0.85 * foam);
}

// Turf on a cliff follows the patches of the ground beside it; rock only takes their tint.
vec4 sheet_picture() {
  vec4 picture = texel(UV);
  vec3 color = picture.rgb / max(picture.a, 0.001);
  float is_turf = smoothstep(0.04, 0.10, (color.g - max(color.r, color.b)) / max(color.g, 0.001));
  bool patched = COLOR.r != COLOR.g;
  vec3 turf = patched ? grass_color(COLOR.rgb, vec2(0.918, 1.042)) / TURF : vec3(1.0);
  return finish(vec4(color * mix(COLOR.rgb, turf, is_turf) * picture.a, picture.a));
}

vec4 paint() {
  highp vec2 map = UV;
#if defined(WATER)
  return blend(vec4(lake(map), 1.0));
#elif defined(PICTURES)
  return sheet_picture();
#elif defined(PLATEAUS)
  if (map.x < 500.0) return sheet_picture();
  map.x -= 1000.0;
  vec3 color = meadow(texture(layers, map / 8.0).rgb, 2.0 * COLOR.rgb);
  // Whatever throws a shadow stands up here.
  float shadow = texture(shadows, (map - shadow_rect.xy) / shadow_rect.zw).r;
  color *= max(vec3(0.0), 1.0 - shadow * WORLD_SHADOW * vec3(1.15, 1.05, 0.85));  // bluish
  return blend(vec4(color, 1.0));
#else
  return blend(vec4(land(map, 2.0 * COLOR.rgb), 1.0));
#endif
}
