// Dust and pieces of something that was hit or broke. Vertex colour: red the seed, green the material / 8
// (0 stone, 1 wood, 2 brick, 3 concrete), blue the age from 0 to 1, alpha how fine it is. The ground point lies at 72.5 % of the
// height.
//@param texture noise mipmap repeat
const vec3 PALE[4] = vec3[4](vec3(0.74, 0.75, 0.75), vec3(0.84, 0.75, 0.62), vec3(0.80, 0.56, 0.45),
                             vec3(0.82, 0.80, 0.75));

float billow(vec2 at) { return sqrt(abs(2.0 * texture(noise, at).r - 1.0) + 0.03); }
float dice(float x) { return fract(sin(x * 12.9898) * 43758.5453); }

// A ring of lumps that rolls outward and is eaten away by holes.
vec4 cloud(vec2 at, vec3 pale, float seed, float age) {
  float grown = 1.0 - pow(1.0 - age, 2.5);
  vec2 drift = vec2(5.0 * seed, 0.3 * age);
  at += 0.06 * (vec2(texture(noise, UV + drift).r, texture(noise, UV.yx - drift).r) - 0.5);
  vec2 fine = 1.6 * COLOR.a * UV + drift;
  float bump = billow(fine), relief = bump - billow(fine + vec2(0.012, 0.024));
  float nearest = -1.0, light = 0.0, cover = 0.0;
  for (int i = 0; i < 12; ++i) {
    float own = dice(9.0 * seed + float(i)), turn = 0.5236 * (float(i) + own);
    vec2 spot = vec2(cos(turn), 0.45 * sin(turn)) * grown * (0.20 + 0.12 * own);
    spot.y -= 0.10 * grown * own + 0.03;
    vec2 away = (at - spot) / (0.035 + 0.085 * grown * (0.7 + 0.6 * own));
    float far = length(away) / (0.76 + 0.36 * bump);
    if (far >= 1.0) continue;
    cover = max(cover, smoothstep(0.0, 0.25, 1.0 - far));
    float height = sqrt(1.0 - far * far) + 2.0 * spot.y;
    if (height <= nearest) continue;
    nearest = height;
    light = 0.45 - 0.28 * away.x - 0.45 * away.y + 1.2 * relief;
  }
  float gone = smoothstep(0.35, 1.0, age);
  cover *= 0.85 * smoothstep(gone - 0.05, gone + 0.05, 0.9 * texture(noise, 2.1 * UV + seed).r + 0.06);
  return vec4(pale * mix(0.48, 1.0, clamp(light, 0.0, 1.0)), 1.0) * cover;
}

vec4 paint() {
  float seed = COLOR.r, age = COLOR.b;
  vec3 pale = PALE[clamp(int(8.0 * COLOR.g + 0.5), 0, 3)];
  vec2 at = UV - vec2(0.5, 0.725);
  vec4 result = cloud(at, pale, seed, age);
  // Pieces that are thrown up and fall back to the ground.
  float time = 1.6 * age;
  for (int i = 0; i < 12; ++i) {
    float own = dice(31.0 * seed + 1.7 * float(i)), turn = mix(0.25, 2.9, dice(seed + 2.3 * float(i)));
    vec2 spot = vec2(cos(turn), -sin(turn)) * time * (0.32 + 0.28 * own) + vec2(0.0, 0.62 * time * time);
    if (spot.y > 0.02) continue;
    float spin = 6.3 * own + 14.0 * age, c = cos(spin), s = sin(spin);
    vec2 local = mat2(c, s, -s, c) * (at - spot) / (0.010 + 0.012 * own);
    float piece = 1.0 - smoothstep(0.85, 1.15, max(abs(local.x), abs(local.y) * (1.3 + own)));
    result = mix(result, vec4(pale * (local.x + local.y < 0.0 ? 0.86 : 0.40), 1.0), piece);
  }
  return finish(result);
}
