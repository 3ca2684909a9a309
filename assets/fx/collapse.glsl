// A falling house: its picture sinks into the ground, shaken and leaning, torn into uneven columns. All
// lengths are px of the sheet, measured from the picture's corner; the three points are corners of the
// footprint, of which the two near edges hide what lies below them.
//@param vec4 region
//@param vec2 sheet_size = 1 1
//@param vec2 c_left
//@param vec2 c_bottom
//@param vec2 c_right
//@param float sink = 0
//@param float shift = 0
//@param float tilt = 0
//@param vec2 shake
//@param float distort = 0
//@param float t = 0
vec4 paint() {
  vec2 at = UV * sheet_size - region.xy;
  vec2 corner = at.x < c_bottom.x ? c_left : c_right;
  float share = clamp((at.x - c_bottom.x) / (corner.x - c_bottom.x), 0.0, 1.0);
  float ground = mix(c_bottom.y, corner.y, share);
  if (at.y > ground + 2.0) return vec4(0.0);
  vec2 from = at - shake - vec2(shift, 0.0);
  float column = floor(from.x / 14.0), own = fract(sin(column * 12.9898) * 43758.5453);
  from.y -= sink * (0.75 + 0.5 * own) + 3.0 * distort * sin(40.0 * t + column);
  from.x += (from.y - ground) * sin(tilt);
  bool outside = any(lessThan(from, vec2(0.0))) || any(greaterThan(from, region.zw));
  return outside ? vec4(0.0) : finish(texel((region.xy + from) / sheet_size));
}
