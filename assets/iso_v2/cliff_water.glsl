// Cliff pieces: their turf takes the tone of the meadow that it borders, and a foot in the lake gets
// wet rock and foam. Along a ramp a straight piece is bent: its rim follows `rim_dst`, the rocks keep
// their size, and what lies under the ramp is cut off.
//@param texture keep
//@param vec2 map_size = 160 160
//@param float top_height = 3
//@param float base_height = 0
//@param bool has_field = false
//@param texture field
//@param vec2 field_origin
//@param vec2 field_size = 1 1
//@param float field_range = 4
//@param texture height_mask
//@param vec4 region_uv = 0 0 1 1
//@param texture variation mipmap repeat
//@param float foam = 0.9 [0, 1]
//@param float wet_dark = 0.5 [0, 1]
//@param float sink_px = 4 [0, 30]
//@param float reach = 0.1 [0, 2]
//@param float line_noise = 1.5 [0, 10]
//@param float wet_px = 12 [0, 20]
//@param float deep_px = 6 [1, 30]
//@param float under_mix = 0.6 [0, 1]
//@param float under_alpha = 0.3 [0, 1]
//@param float deep_fade = 0.8 [0, 1]
//@param vec4 water_tint = 0.160 0.440 0.560 1
//@param bool bent = false
//@param vec4 rim_src Ends of the rim in px of the picture, as the next five
//@param vec4 rim_dst
//@param vec2 face From the rim down to the foot
//@param vec2 face_v
//@param vec2 cliff = 1 1
//@param bool away = false
//@param vec4 floor_line A ramp before a corner hides what lies below

const vec3 GREEN = vec3(0.430, 0.515, 0.228), LIGHT = vec3(0.500, 0.570, 0.255);
const vec3 DEEP = vec3(0.362, 0.458, 0.212), STRAW = vec3(0.600, 0.580, 0.318);
const vec3 TURF = vec3(0.430, 0.515, 0.228);  // in which the pictures are painted
const float FIRST_ROCK = 0.05, LAST_CRACK = 0.93;  // of a piece's width
const vec3 FOAM = vec3(0.900, 0.965, 0.950);

// Soft step between two limits in either order.
float ease(float from, float to, float x) {
  float t = clamp((x - from) / (to - from), 0.0, 1.0);
  return t * t * (3.0 - 2.0 * t);
}

// As in ground.glsl, without single blades.
vec3 meadow(vec2 p) {
  vec2 bent = p + 2.4 * (texture(variation, p / 19.0).bg - 0.5);
  vec3 wide = texture(variation, bent / 37.0).rgb, near = texture(variation, bent.yx / 23.0 + 0.3).rgb;
  float tone = wide.r * 0.55 + near.g * 0.45;
  vec3 color = mix(GREEN, LIGHT, ease(0.60, 0.66, tone));
  color = mix(color, STRAW, 0.62 * ease(0.63, 0.70, wide.g * 0.5 + near.r * 0.5));
  return mix(DEEP, color, ease(0.33, 0.39, tone));
}
vec2 map_point(vec2 place, float level) {
  float across = place.x / 32.0, down = place.y / 16.0 + 2.0 * level;
  return vec2(down + across, down - across) * 0.5;
}

float height_at(vec2 uv) { return texture(height_mask, (uv - region_uv.xy) / region_uv.zw).r * 255.0; }

float area(vec2 a, vec2 b) { return a.x * b.y - a.y * b.x; }

vec4 wall() {
  vec2 size = vec2(textureSize(PICTURE, 0)), along = rim_dst.zw - rim_dst.xy, at = UV * size - rim_dst.xy;
  // Every point is so far along the rim and so far down the face.
  float share = area(at, face) / area(along, face), deep = area(along, at) / area(along, face);
  float end = mix(cliff.x, cliff.y, share);  // how high the wall is here
  // The ramp's upper end has no piece of its own: this one runs on, mirrored before its last crack,
  // until the wall is gone.
  float beyond = cliff.x > cliff.y ? share : 1.0 - share;
  float inside = beyond > LAST_CRACK ? 2.0 * LAST_CRACK - beyond : beyond < FIRST_ROCK ? 2.0 * FIRST_ROCK - beyond : beyond;
  vec2 rim = mix(rim_src.xy, rim_src.zw, cliff.x > cliff.y ? inside : 1.0 - inside), source = rim + deep * face;
  if (any(lessThan(source, vec2(0.0))) || any(greaterThan(source, size))) return vec4(0.0);
  vec4 picture = texel(source / size);
  if (away) return picture * ease(0.15, 0.60, end);  // there is only turf to see, until it is level
  float px = 1.0 / face_v.y, low = ease(0.16, 0.02, end);  // there it turns into a grassy step
  picture.rgb *= mix(0.60, 1.0, ease(0.0, 14.0 * px, end - deep));  // dark where it meets the ramp
  picture = mix(picture, texel((rim + (0.3 * deep - 0.03) * face) / size) * ease(-px, px, deep), low);
  // At the lower end the next piece goes on.
  return picture * ease(-0.08, -0.06, beyond) * step(min(cliff.x, cliff.y), 0.2 + end) * ease(-px, px, end + 0.03 - deep);
}

// 0 where a ramp lies before the piece; a shadow on it ends softly.
float over_floor(float alpha) {
  vec2 at = UV * vec2(textureSize(PICTURE, 0)), along = floor_line.zw - floor_line.xy;
  float share = (at.x - floor_line.x) / along.x, beside = alpha > 0.7 ? step(1.0, share) : ease(0.5, 2.5, share);
  return max(beside, ease(1.0, -1.0, at.y - floor_line.y - share * along.y));
}

vec4 paint() {
  vec4 picture = bent ? wall() : texel(UV);
  if (floor_line != vec4(0.0)) picture *= over_floor(picture.a);
  vec3 color = picture.rgb / max(picture.a, 0.001);
  float green = ease(0.05, 0.13, (color.g - max(color.r, color.b)) / max(color.g, 0.001));
  color *= mix(vec3(1.0), meadow(map_point(PLACE, base_height + top_height)) / TURF, green);
  if (has_field) {
    vec2 size = vec2(textureSize(PICTURE, 0));
    float scale = dFdx(PLACE.x) / dFdx(UV.x * size.x);  // field px of one px of the picture
    float rise = height_at(UV) * scale;
    // Along the slanted side of a piece the lowest px is no foot: there the mask changes fast both ways.
    vec2 step_px = vec2(2.0 / size.x, 0.0);
    float steep = min(abs(height_at(UV + step_px) - height_at(UV)), abs(height_at(UV - step_px) - height_at(UV)));
    vec2 at = (map_point(PLACE + vec2(0.0, rise), 0.0) - field_origin) / field_size;
    float depth = (2.0 * texture(field, at).r - 1.0) * field_range;
    float wet = ease(-reach, 0.15, depth) * step(rise, 100.0) * step(steep, 7.0) * (1.0 - green);
    float line = sink_px + 1.2 * sin(TIME * 1.6 + PLACE.x * 0.07) + line_noise * sin(PLACE.x * 0.31);
    float below = line - rise;  // px under the waterline
    color *= mix(vec3(1.0), vec3(0.55, 0.70, 0.80), 1.6 * wet_dark * wet * ease(-wet_px - 3.0, -3.0, below));
    color = mix(color, water_tint.rgb, under_mix * wet * ease(0.5, 1.5, below));
    float seen = under_alpha * (1.0 - deep_fade * ease(0.0, deep_px, below));
    picture.a *= mix(1.0, seen, wet * ease(0.8, 1.8, below));
    color = mix(color, FOAM, foam * wet * ease(1.6, 0.4, abs(below)));
  }
  return finish(vec4(color * picture.a, picture.a) * COLOR.a);
}
