// A building that is still half in the ground: nothing shows below the two front edges of its plot.
// The edge crumbles a little, and the last px over it are dusted with earth.
// Both parameters count in px of the picture.
//@param vec2 south
//@param vec2 size
vec4 paint() {
  vec2 at = UV * size;
  float crumbs = 2.5 * sin(at.x * 0.41) * sin(at.x * 0.17 + 1.0);
  float above = south.y - abs(at.x - south.x) * 0.5 + crumbs - at.y;
  vec4 color = picture_color();
  float dusted = 0.8 * (1.0 - smoothstep(0.0, 22.0, above));
  color.rgb = mix(color.rgb, vec3(0.50, 0.40, 0.26) * color.a, dusted);
  return color * smoothstep(-0.8, 0.8, above);
}
