// A rock that stands in water, or its mirror image: only what rises above the surface is seen.
//@param float waterline = 0.8
//@param bool mirror
vec4 paint() {
  vec2 at = UV;
  if (mirror) at.x += 0.012 * sin(UV.y * 42.0 + TIME * 2.0);
  vec4 color = texel(at) * COLOR * TINT;
  float above = 1.0 - smoothstep(waterline - 0.02, waterline + 0.02, UV.y);
  float strength = mirror ? 0.4 * smoothstep(0.0, waterline, UV.y) : 1.0;
  return color * above * strength;
}
