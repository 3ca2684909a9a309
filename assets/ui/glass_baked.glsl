// Frosted glass behind a plate: light from above and a fine grain. The vertex colour's red is the
// share of light.
//@param vec4 tone = 0.16 0.42 0.64 0.6 Colour of the glass
//@param float grain = 0.8 [0, 4] Strength of the grain
precision mediump float;
vec4 paint() {
  float light = mix(0.35, 1.0, COLOR.r * COLOR.r) + (texel(UV).r - 0.5) * grain;
  return blend(vec4(tone.rgb * light, tone.a));
}
