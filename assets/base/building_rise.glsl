// A building that is still half in the ground: nothing shows below the two front edges of its plot.
// Both parameters count in px of the picture.
//@param vec2 south
//@param vec2 size
vec4 paint() {
  vec2 at = UV * size;
  float ground = south.y - abs(at.x - south.x) * 0.5;
  return picture_color() * step(at.y, ground);
}
