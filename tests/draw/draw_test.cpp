// What reaches the picture: edges, order, materials, colours as data, faults.
#include "draw/card_clock.h"
#include "draw/material.h"
#include "draw/with_screen.h"

namespace kelbrin {
namespace {

// These tests draw small scenes, read the pixels back and compare a few chosen ones with exact or
// nearly exact values. Most record a Canvas and give it to picture() with a transform and a
// DrawState; tests about sorting, batching or targets run the renderer themselves from begin() to
// end() and then read the result. Counters of the renderer tell what a picture cannot, such as the
// number of draw calls. Coordinates are chosen for a screen of 64 by 64 pixels, so another SIDE
// would upset many of the expected numbers.
constexpr Texel BLACK{0, 0, 0, 255}, WHITE{255, 255, 255, 255}, RED{255, 0, 0, 255},
    GREEN{0, 255, 0, 255};
constexpr Color RED_COLOR{1, 0, 0, 1}, GREEN_COLOR{0, 1, 0, 1};

// With the default side the whole picture is the source rectangle {0, 0, 4, 4}, which the sorting
// and batching tests pass by hand.
TextureRef plain_texture(Texel texel, int side = 4) {
  return Texture::from_pixels(Pixels(side, side, texel));
}

class Draw : public WithScreen {};

TEST_F(Draw, crisp_boxes_show_neither_seams_nor_soft_sides) {
  // Neighbours whose common edge falls between two pixels.
  const Transform to_screen{{1.5, 0}, {0, 1.5}, {0.3, 0.7}};
  Canvas canvas;
  canvas.begin(to_screen, true);
  // On the screen the edges lie at 6.3, 16.8, 27.3 and 37.8. They must go to whole pixels, the
  // same for both neighbours, which gives one white run from 6 up to 38.
  for (int i = 0; i < 3; ++i) canvas.box({4 + i * 7.0, 4, 7, 9}, {.fill = {}});
  const Pixels drawn = picture(canvas, to_screen);
  for (int x = 0; x < SIDE; ++x) {
    const bool inside = x >= 6 && x < 38;
    EXPECT_EQ(drawn.at(x, 12), inside ? WHITE : BLACK) << x;
  }
  // Moved by a part of a pixel it stays whole.
  Transform moved = to_screen;
  // The canvas is not recorded again. Its left edge, placed on pixel 6 when recorded, now lies at
  // 6.4, and pixel 6 must neither mix with the ground nor drop out.
  moved.origin += {0.4, 0};
  EXPECT_EQ(picture(canvas, moved).at(6, 12), WHITE);
}

// On small screens the rules between rows are thinner than a pixel.
TEST_F(Draw, thin_lines_are_seen_wherever_they_fall) {
  // At half scale a height of 1.5 is 0.75 of a pixel. The start moves by an eighth of a pixel per
  // round, from 10 to 10.875.
  const Transform to_screen = Transform::scale({0.5, 0.5});
  for (int i = 0; i < 8; ++i) {
    Canvas canvas;
    canvas.begin(to_screen, true);
    canvas.box({0, 20 + i / 4.0, 2.0 * SIDE, 1.5}, {.fill = {}});
    const Pixels drawn = picture(canvas, to_screen);
    int rows = 0;
    // Counts fully white rows in one column. Exactly one is wanted: a line may neither vanish nor
    // spread over two rows.
    for (int y = 0; y < SIDE; ++y) rows += drawn.at(8, y) == WHITE;
    EXPECT_EQ(rows, 1) << i;
  }
}

TEST_F(Draw, what_is_painted_is_counted_inside_of_target_and_clip) {
  Canvas canvas;
  canvas.picture(plain_texture({255, 0, 0, 255}), {-32, 0, 64, 64});
  const MeshRef mesh = std::make_shared<Mesh>(
      Triangles{{{.x = 0, .y = 0}, {.x = 32, .y = 0}, {.x = 0, .y = 32}}, {0, 1, 2}});
  canvas.mesh(mesh, Texture::white());
  // Draws the canvas at double width and returns, for each painted call, its area as a share of
  // the screen.
  const auto screens = [&](const DrawState& state) {
    picture(canvas, Transform::scale({2, 1}), state);
    std::vector<double> each;
    for (const auto& call : screen->renderer().painted()) each.push_back(call.screens);
    return each;
  };
  // The picture spans -64 to 64 across, and the half on the screen fills it. The triangle has legs
  // of 64 and 32, an area of 1024 out of 4096.
  EXPECT_EQ(screens({}), (std::vector<double>{1, 0.25}));
  // The clip has 512 of 4096 pixels. Its corner (32, 16) lies just on the long side of the
  // triangle, so the triangle fills the clip as well and both calls give 0.125.
  EXPECT_EQ(screens({.clipped = true, .clip = {0, 0, 32, 16}}),
            (std::vector<double>{0.125, 0.125}));
}

TEST_F(Draw, rounded_boxes_are_smooth_and_filled) {
  Canvas canvas;
  canvas.begin({}, true);
  canvas.box({8, 8, 48, 48}, {.fill = GREEN_COLOR,
                              .border_color = RED_COLOR,
                              .border = Edges::all(4),
                              .radius = {16, 16, 16, 16}});
  const Pixels drawn = picture(canvas);
  // The box starts here, but its corner of radius 16 leaves this pixel outside.
  EXPECT_EQ(drawn.at(8, 8), BLACK);
  EXPECT_EQ(drawn.at(32, 8), RED);
  // The border takes rows 8 to 11, and the fill begins at 12. Both sides of the change are
  // checked, so a border one pixel off is noticed.
  EXPECT_EQ(drawn.at(32, 11), RED);
  EXPECT_EQ(drawn.at(32, 12), GREEN);
  EXPECT_EQ(drawn.at(32, 32), GREEN);
  int between = 0;
  // Counts pixels of row 10 that are neither black nor full red, within the columns of the corner.
  // A corner without smoothing would have none.
  for (int x = 8; x < 24; ++x) between += drawn.at(x, 10).r > 20 && drawn.at(x, 10).r < 235;
  EXPECT_GT(between, 0) << "the corner has steps";

  canvas.begin({}, true);
  canvas.box({8, 8, 48, 48}, {.fill = GREEN_COLOR,
                              .border_color = RED_COLOR,
                              .border = {0, 0, 0, 4},
                              .radius = {12, 12, 0, 0}});
  const Pixels underlined = picture(canvas);
  // Row 54 lies in the bottom border, rows 52 to 55. It must be red from side to side, as the
  // lower corners are square.
  for (int x = 8; x < 56; ++x) EXPECT_EQ(underlined.at(x, 54), RED) << x;
}

// Overlapping squares show which came last. Keys order the units of one container, a larger key
// comes out above, and the order of adding decides between equal keys.
TEST_F(Draw, sorted_units_come_by_depth_and_equal_ones_as_added) {
  Renderer& renderer = screen->renderer();
  const TextureRef red = plain_texture(RED), green = plain_texture(GREEN),
                   white = plain_texture(WHITE);
  auto draw = [&](const TextureRef& texture, double x) {
    renderer.draw(texture, {x, 0, 20, 20}, {0, 0, 4, 4}, {});
  };
  renderer.begin(screen->target(), SIDE, SIDE);
  renderer.begin_sorted();
  renderer.sort_key(5);
  draw(red, 0);
  renderer.sort_key(-3.5);
  draw(green, 0);  // behind, though added later
  renderer.sort_key(5);
  draw(white, 10);  // equal: above what came before
  // Inside a unit another container sorts for itself, and an empty one does no harm.
  renderer.sort_key(9);
  // The container opened next belongs to this unit. Its keys 1 and 2 are compared with each other
  // and not with the 5 and 7 outside.
  renderer.sort_key(7);
  renderer.begin_sorted();
  renderer.sort_key(2);
  draw(red, 40);
  renderer.sort_key(1);
  draw(green, 40);
  renderer.end_sorted();
  renderer.end_sorted();
  renderer.end();
  const Pixels drawn = screen->capture();
  // Green was added later at the same place but has the smaller key, so red must cover it.
  EXPECT_EQ(drawn.at(5, 5), RED);
  EXPECT_EQ(drawn.at(15, 5), WHITE);
  // Key 2 was added first and still lies above key 1.
  EXPECT_EQ(drawn.at(45, 5), RED);
}

TEST_F(Draw, many_units_keep_their_order) {
  // Each sprite covers the one before it, so the top of every pile must be the deepest, latest one.
  Renderer& renderer = screen->renderer();
  // Far more units than the handful above, with four textures in turn, so neither sorting nor the
  // gathering of draw calls may change what covers what.
  constexpr int COUNT = 3000;
  // A fixed start gives the same sequence in every run. The unsigned product wraps round, which is
  // well defined.
  uint32_t random = 7;
  // The expected winner of each column. The depth starts below any that is used, so the first
  // sprite takes the place. A column without sprites would expect -50 and fail.
  struct Top {
    double y = -1e9;
    int number = -1;
  } tops[SIDE];
  std::vector<TextureRef> textures;
  // The red values 10, 70, 130 and 190 tell which texture a pixel came from.
  for (int i = 0; i < 4; ++i) textures.push_back(plain_texture({uint8_t(60 * i + 10), 0, 0, 255}));
  renderer.begin(screen->target(), SIDE, SIDE);
  renderer.begin_sorted();
  for (int i = 0; i < COUNT; ++i) {
    random = random * 1664525 + 1013904223;
    const int x = int(random >> 8) % SIDE;
    // Just 200 different depths, from -100.5 to 98.5, for 3000 units, so many keys are equal.
    const double y = int(random >> 16) % 200 - 100.5;
    // With >= a later sprite of equal depth wins, as the renderer has to decide too.
    if (y >= tops[x].y) tops[x] = {y, i};
    renderer.sort_key(y);
    renderer.draw(textures[size_t(i % 4)], {double(x), 0, 1, 8}, {0, 0, 4, 4}, {});
  }
  renderer.end_sorted();
  renderer.end();
  const Pixels drawn = screen->capture();
  for (int x = 0; x < SIDE; ++x) EXPECT_EQ(drawn.at(x, 4).r, 60 * (tops[x].number % 4) + 10) << x;
}

// Fourteen sizes of nine letters make 126 different pictures of letters, four vertices each and
// 504 in all. A letter left out for lack of room would lower the count.
TEST_F(Draw, a_screen_of_large_letters_gets_room_for_them_all) {
  constexpr std::string_view LETTERS = "ABDEGHKNO";
  Canvas canvas;
  uint32_t vertices = 0;
  for (int size = 200; size < 256; size += 4) {  // each size has letters of its own
    canvas.text(LETTERS, {}, {.font = &Font::bold(), .size = float(size)}, GREEN_COLOR);
    vertices += 4 * uint32_t(LETTERS.size());
  }
  picture(canvas);  // finds the texture too small
  // Several frames, because the letters must all stay once there is room and not push each other
  // out again.
  for (int frame = 0; frame < 3; ++frame) {
    picture(canvas);
    EXPECT_EQ(screen->renderer().counts().vertices, vertices);
  }
}

TEST_F(Draw, one_call_for_shapes_pictures_and_light_of_one_texture) {
  Canvas canvas;
  const TextureRef texture = plain_texture({100, 100, 100, 255});
  canvas.rect({0, 0, 30, 30}, RED_COLOR);
  canvas.picture(texture, Rect{10, 10, 10, 10});
  canvas.disc({40, 40}, 8, GREEN_COLOR);
  // Glow is switched on in the middle of the canvas and must still not start a new draw call.
  canvas.set_glow(true);
  canvas.picture(texture, Rect{0, 0, 5, 5});
  const Pixels drawn = picture(canvas);
  EXPECT_EQ(screen->renderer().counts().draw_calls, 1u);
  EXPECT_EQ(drawn.at(25, 25), RED);
  EXPECT_EQ(drawn.at(15, 15), (Texel{100, 100, 100, 255}));
  EXPECT_EQ(drawn.at(40, 40), GREEN);
  // Red is already full and stays at 255, while green and blue gain the 100 of the picture.
  EXPECT_EQ(drawn.at(2, 2), (Texel{255, 100, 100, 255})) << "light is added";
}

// Things may be drawn earlier than they were added if nothing they overlap lies between. This
// allows fewer calls without a visible change.
TEST_F(Draw, one_call_for_all_things_of_a_texture_unless_others_lie_between) {
  Renderer& renderer = screen->renderer();
  const TextureRef red = plain_texture(RED), green = plain_texture(GREEN);
  const auto draw = [&](const TextureRef& texture, double x, double y) {
    renderer.draw(texture, {x, y, 20, 20}, {0, 0, 4, 4}, {});
  };
  renderer.begin(screen->target(), SIDE, SIDE);
  // Four pairs, 40 apart and 20 wide, so pairs do not touch. The red squares can go in one call
  // and the green ones in a second, although they were added in turn.
  for (const double x : {0, 40}) {
    for (const double y : {0, 40}) {
      draw(red, x, y);
      draw(green, x, y + 10);
    }
  }
  draw(red, 0, 15);  // above the green one, so it cannot go with the others
  renderer.end();
  // One for the first four red squares, one for the green ones, one for the last red square.
  EXPECT_EQ(renderer.counts().draw_calls, 3u);
  const Pixels drawn = screen->capture();
  EXPECT_EQ(drawn.at(5, 5), RED);
  // Inside a pair green was added after red and must cover it, also when the calls are gathered.
  EXPECT_EQ(drawn.at(5, 12), GREEN);
  EXPECT_EQ(drawn.at(5, 25), RED);
  EXPECT_EQ(drawn.at(45, 45), RED);
  EXPECT_EQ(drawn.at(45, 55), GREEN);
}

// The shader compares for equality, so a value that is clamped or stored with less precision on
// the way turns green to 0. A half float, for example, has steps of 4 near 7200 and would lose the
// 0.25.
TEST_F(Draw, colours_and_tint_reach_shaders_as_they_are) {
  // Birth seconds in the thousands, an opacity above 1, a place far outside the picture.
  const auto shader = Shader::from_source("codes", R"(
    vec4 paint() {
      bool good = COLOR == vec4(7200.25, -3.0, 0.125, 1.4) && UV == vec2(4711.5, -48.0) && TINT.r == 2.25;
      return vec4(0.0, good ? 1.0 : 0.0, TIME > 99.0 ? 1.0 : 0.0, 1.0);
    })");
  const auto material = std::make_shared<Material>(shader);
  Triangles square;
  for (const Vec2 p : {Vec2{0, 0}, {20, 0}, {20, 20}, {0, 20}}) {
    square.vertices.push_back({float(p.x), float(p.y), 4711.5f, -48, {7200.25f, -3, 0.125f, 1.4f}});
  }
  square.indices = {0, 1, 2, 0, 2, 3};
  Canvas canvas;
  // The same square goes in twice, once as loose triangles and once as a mesh moved by 30, because
  // both ways must deliver the same numbers.
  canvas.triangles(square);
  canvas.set_transform(Transform::move({30, 30}));
  canvas.mesh(std::make_shared<Mesh>(square));
  // Shared by all shaders and not part of the material, so it is set before the drawing that reads
  // it.
  shader_globals().time = 100;
  const Pixels drawn = picture(canvas, {}, {.tint = {2.25f, 1, 1, 1}, .material = material.get()});
  EXPECT_EQ(drawn.at(10, 10), (Texel{0, 255, 255, 255}));
  EXPECT_EQ(drawn.at(40, 40), (Texel{0, 255, 255, 255})) << "the mesh";
}

// Parameters declared in comments of the shader become named values of the material. The same
// Material is drawn before and after the changes, which must show at once.
TEST_F(Draw, materials_are_live_and_shared) {
  const auto shader = Shader::from_source("live", R"(
    //@param float strength = 0.5 [0, 1] How strong it is
    //@param vec3 spots[2]
    //@param vec4 area
    //@param texture extra nearest repeat
    vec4 paint() { return vec4(strength, spots[1].y, texture(extra, vec2(7.5)).g, 1.0); })");
  ASSERT_EQ(shader->parameters().size(), 4u);
  EXPECT_EQ(shader->parameter("strength")->label, "How strong it is");
  EXPECT_TRUE(shader->parameter("strength")->ranged);
  Material material(shader);
  Canvas canvas;
  canvas.rect({0, 0, 20, 20}, {});
  // Before anything is set, the declared default 0.5 gives 128, the numbers are 0 and the missing
  // texture reads as white.
  EXPECT_EQ(picture(canvas, {}, {.material = &material}).at(5, 5), (Texel{128, 0, 255, 255}));

  // Two vec3 lie one after the other without gaps, so the fifth number is spots[1].y.
  const float spots[] = {0, 0, 0, 0, 1, 0};
  EXPECT_TRUE(material.set("strength", 1.0f));
  EXPECT_TRUE(material.set("spots", spots));
  EXPECT_TRUE(material.set("extra", plain_texture(RED)));
  EXPECT_TRUE(material.set("area", Rect{1, 2, 3, 4}));
  // A Rect fills a vec4 as x, y, width and height, so the last one is the height.
  EXPECT_EQ(material.get("area")[3], 4);
  EXPECT_FALSE(material.set("unknown", 1.0f));
  // Refused values must leave the old one in place: the picture below still shows strength 1.
  EXPECT_FALSE(material.set("strength", std::numeric_limits<float>::quiet_NaN()));
  EXPECT_EQ(picture(canvas, {}, {.material = &material}).at(5, 5), (Texel{255, 255, 0, 255}));
}

TEST_F(Draw, faulty_shaders_and_pictures_are_named_and_drawn_plain) {
  // Stands before the shader is made, so a message is caught whether it comes then or at the first
  // drawing.
  LogCatcher log;
  const auto broken =
      std::make_shared<Material>(Shader::from_source("broken", "vec4 paint() { return oops; }"));
  Canvas canvas;
  canvas.rect({0, 0, 20, 20}, GREEN_COLOR);
  // A shader that does not compile must not hide the thing: it appears in its own colour.
  EXPECT_EQ(picture(canvas, {}, {.material = broken.get()}).at(5, 5), GREEN);
  ASSERT_EQ(log.lines.size(), 1u);
  EXPECT_NE(log.lines[0].find("broken"), std::string::npos);
  // Files that are not there give null, unlike broken shader text, which still gives a usable
  // material.
  EXPECT_EQ(Material::load("no/such_shader"), nullptr);
  EXPECT_EQ(Texture::load("no/such_picture.png"), nullptr);
  EXPECT_EQ(Texture::load("no/such_picture.png"), nullptr);
  EXPECT_EQ(log.lines.size(), 3u) << "a missing file is logged once";
}

// The shader swaps red and green, so a green texture comes out red. Red therefore shows that both
// the texture and the material took part.
TEST_F(Draw, textures_survive_a_lost_context_and_too_large_ones_shrink) {
  const TextureRef texture = plain_texture(GREEN);
  const auto material = std::make_shared<Material>(
      Shader::from_source("survivor", "vec4 paint() { return picture_color().grba; }"));
  Canvas canvas;
  canvas.picture(texture, Rect{0, 0, 20, 20});
  canvas.text("■", {30, 0}, {.size = 30}, {});
  EXPECT_EQ(picture(canvas, {}, {.material = material.get()}).at(5, 5), RED);
  LogCatcher log;
  screen->renew_context();
  // Whatever the renewal itself logs is dropped, so the count at the end covers what comes after
  // it.
  log.lines.clear();
  const Pixels again = picture(canvas, {}, {.material = material.get()});
  EXPECT_EQ(again.at(5, 5), RED);
  EXPECT_GT(again.at(42, 20).r, 200) << "letters are missing";

  const int most = 16384;  // the software renderer takes no more
  Canvas wide;
  wide.picture(plain_texture(WHITE), Rect{0, 0, 1, 1});
  // Twice as wide as the limit, so it has to be shrunk to be usable at all.
  const TextureRef strip = Texture::from_pixels(Pixels(most * 2, 4, GREEN));
  wide.picture(strip, Rect{0, 0, 20, 20});
  EXPECT_EQ(picture(wide).at(10, 10), GREEN);
  // Repainted in the size it was made with. The caller need not know that the texture is smaller
  // inside.
  strip->repaint(Pixels(most * 2, 4, RED));
  EXPECT_EQ(picture(wide).at(10, 10), RED);
  // The one line is for a picture that is too large. Repainting it does not log again.
  EXPECT_EQ(log.lines.size(), 1u);
}

TEST_F(Draw, small_pictures_look_like_whole_ones_also_after_a_lost_context) {
  // The second one is packaged in double density.
  for (const char* path : {"base/art/buildings/factory_t0.png", "world/art/wreck.png"}) {
    // The same file in two sizes. size() has to agree, so layouts do not change, while the small
    // one holds half the pixels across.
    const TextureRef whole = Texture::load(path), small = Texture::load(path, PictureUse::SMALL);
    ASSERT_TRUE(whole && small) << path;
    EXPECT_EQ(small->size(), whole->size()) << path;
    EXPECT_EQ(small->pixel_width(), whole->pixel_width() / 2) << path;
    const auto drawn = [this](const TextureRef& texture) {
      Canvas canvas;
      canvas.picture(texture, Rect{0, 0, SIDE, SIDE});
      return picture(canvas);
    };
    const Pixels expected = drawn(whole);
    // The context is renewed at the end of a round, so the second round sees the texture after the
    // loss.
    for (const char* when : {"at first", "after a lost context"}) {
      const Pixels seen = drawn(small);
      int difference = 0;
      for (int i = 0; i < SIDE * SIDE; ++i) {
        difference += std::abs(seen.at(i % SIDE, i / SIDE).g - expected.at(i % SIDE, i / SIDE).g);
      }
      // The mean difference in green, of 255 steps. Fewer pixels may soften details, but must not
      // shift or darken the picture.
      EXPECT_LT(difference / double(SIDE * SIDE), 3) << path << " " << when;
      screen->renew_context();
    }
  }
}

TEST_F(Draw, textures_are_repainted_in_place) {
  const TextureRef texture = plain_texture(RED, 8);
  Canvas canvas;
  // Without blending between texels, the border of the repainted part is sharp: texel 4 begins at
  // pixel 8.
  canvas.set_sampling({Sampling::Filter::NEAREST, Sampling::Edge::CLAMP});
  canvas.picture(texture, Rect{0, 0, 16, 16});
  EXPECT_EQ(picture(canvas).at(4, 4), RED);
  const std::vector<uint8_t> part(4 * 4 * 4, 255);
  // Replaces 4 by 4 texels from (4, 4) on. Pixel (4, 4) on the screen is texel 2 and must stay
  // red.
  texture->repaint(part.data(), 4, 4, 4, 4);
  const Pixels drawn = picture(canvas);
  EXPECT_EQ(drawn.at(4, 4), RED);
  EXPECT_EQ(drawn.at(12, 12), WHITE);
  // The copy in main memory has to follow a partial repaint too.
  EXPECT_EQ(texture->pixels()->at(5, 5), WHITE);
  // Whole or in part, colours are given the same way.
  const Pixels half(8, 8, {200, 100, 0, 128});
  texture->repaint(half);
  const Texel whole = picture(canvas).at(4, 4);
  // Over black, 200 at an opacity of 128 gives 200 * 128 / 255, about 100. Colours are thus given
  // without the opacity already multiplied in.
  EXPECT_NEAR(whole.r, 100, 1);
  // Overwrites the texture in between. Otherwise a partial repaint that did nothing would pass the
  // comparison below.
  texture->repaint(Pixels(8, 8));
  texture->repaint(half.data(), 0, 0, 8, 8);
  EXPECT_EQ(picture(canvas).at(4, 4), whole);
  const TextureRef levels = Texture::from_data(TexelFormat::R8, 3, 2, nullptr);
  // A texture with one channel keeps red and ignores the rest: green and blue read as 0 and
  // opacity as full.
  levels->repaint(Pixels(3, 2, {77, 1, 2, 3}));
  canvas.begin();
  canvas.picture(levels, Rect{0, 0, 16, 16});
  EXPECT_EQ(picture(canvas).at(4, 4), (Texel{77, 0, 0, 255}));

  // A million fits neither a byte nor a half float, so reading back exactly 1e6 shows that the
  // data stayed 32-bit floats.
  const float numbers[] = {1e6f, 0.5f};
  Material material(Shader::from_source("numbers", R"(
    //@param texture data
    vec4 paint() { return vec4(texelFetch(data, ivec2(0), 0).r == 1e6 ? 1.0 : 0.0, 0.0, 0.0, 1.0); })"));
  material.set("data", Texture::from_data(TexelFormat::RG32F, 1, 1, numbers));
  EXPECT_EQ(picture(canvas, {}, {.material = &material}).at(4, 4), RED);
}

TEST_F(Draw, data_pictures_have_smaller_levels_on_request) {
  // Single white columns: from afar either a mean, or whichever column is hit.
  std::vector<uint8_t> stripes(64 * 64);
  // The width is even, so each even index lies in an even column and the columns are 200 and 0 in
  // turn, with a mean of 100.
  for (size_t i = 0; i < stripes.size(); i += 2) stripes[i] = 200;
  // UV * 16 puts 16 texels on each pixel. The quarter of a texel moves the sample off the border
  // between two columns, where a linear filter would give 100 even without smaller levels.
  Material material(Shader::from_source("afar", R"(
    //@param texture ground mipmap repeat
    vec4 paint() { return vec4(texture(ground, UV * 16.0 + 0.25 / 64.0).rrr, 1.0); })"));
  Canvas canvas;
  canvas.picture(Texture::white(), Rect{0, 0, 64, 64}, Rect{0, 0, 1, 1});
  const auto drawn = [&](bool levels) {
    material.set("ground", Texture::from_data(TexelFormat::R8, 64, 64, stripes.data(), levels));
    return picture(canvas, {}, {.material = &material}).at(20, 20).r;
  };
  EXPECT_NEAR(drawn(true), 100, 2);
  // At pixel 20 the sample lies at texel 328.25: 150 with a linear filter, 200 with the nearest
  // texel. Both are far from the mean.
  EXPECT_GT(std::abs(drawn(false) - 100), 30);
}

TEST_F(Draw, clips_regions_and_hidden_records) {
  Canvas canvas;
  canvas.rect({0, 0, 64, 64}, GREEN_COLOR);
  // The clip holds columns 10 to 14 and rows 20 to 24, so its first pixel is inside and row 25 is
  // already outside.
  const Pixels drawn = picture(canvas, {}, {.clipped = true, .clip = {10, 20, 5, 5}});
  EXPECT_EQ(drawn.at(10, 20), GREEN);
  EXPECT_EQ(drawn.at(9, 20), BLACK);
  EXPECT_EQ(drawn.at(10, 25), BLACK);
  EXPECT_EQ(drawn.at(10, 19), BLACK);
  picture(canvas, Transform::move({500, 0}));
  // A record wholly outside the target is counted as hidden and costs no draw call.
  EXPECT_EQ(screen->renderer().counts().hidden, 1u);
  EXPECT_EQ(screen->renderer().counts().draw_calls, 0u);
}

// Shaders know where on the field they paint, whatever way the picture takes to the screen.
TEST_F(Draw, shaders_ask_for_their_place_on_the_field) {
  const auto material = std::make_shared<Material>(Shader::from_source("place", R"(
    //@param vec2 origin
    vec4 paint() { return vec4((PLACE - origin) / 100.0, 0.0, 1.0); })"));
  material->set("origin", Vec2{1000, 2000});
  Triangles square;
  for (const Vec2 p : {Vec2{0, 0}, {20, 0}, {20, 20}, {0, 20}}) {
    // NO_PICTURE in place of u marks a vertex that takes its colour alone, without a texture.
    square.vertices.push_back({float(p.x), float(p.y), NO_PICTURE, 0, {}});
  }
  square.indices = {0, 1, 2, 0, 2, 3};
  Canvas canvas;
  canvas.rect({0, 0, 20, 20}, {});
  canvas.set_transform(Transform::move({20, 0}));
  canvas.mesh(std::make_shared<Mesh>(square));
  // Field point (1000, 2000) is at the corner of the screen, and one field unit takes two pixels.
  const Transform field = Transform::scale({2, 2}) * Transform::move({-1000, -2000});
  Renderer& renderer = screen->renderer();
  renderer.begin(screen->target(), SIDE, SIDE);
  // Tells the renderer where the field lies on the screen. PLACE depends on this and not on the
  // transform of the single draw, which here has a further move in it.
  renderer.place_field(field);
  renderer.draw(canvas, field * Transform::move({1005, 2010}), {.material = material.get()});
  renderer.end();
  const Pixels drawn = screen->capture();
  // The rectangle covers columns 10 to 49 and the mesh those from 50 on. Pixel 15 has its centre
  // 7.75 field units from the origin, which makes 7.75 / 100 * 255, about 20.
  for (const int x : {15, 55}) {  // once as a mesh
    EXPECT_NEAR(drawn.at(x, 30).r, 2.55 * (x + 0.5) / 2, 1);
    EXPECT_NEAR(drawn.at(x, 30).g, 2.55 * 30.5 / 2, 1);
  }
}

TEST_F(Draw, masks_let_through_where_their_picture_is_opaque) {
  // The mask is green where opaque, yet red comes through: its opacity counts and not its colour.
  Pixels half(8, 8, GREEN);
  for (int y = 0; y < 8; ++y) {
    for (int x = 4; x < 8; ++x) half.set(x, y, {});
  }
  const TextureRef mask = Texture::from_pixels(half);
  Canvas canvas;
  canvas.rect({0, 0, 64, 64}, GREEN_COLOR);
  canvas.set_transform(Transform::move({10, 10}));
  // The mask is set under the current transform and moves and stretches with it. On the screen it
  // spans 15 to 45, and its opaque half ends at 30.
  canvas.set_mask(mask, {0, 0, 20, 20});
  canvas.rect({0, 0, 20, 20}, RED_COLOR);
  // Ends the mask, so the bar below is drawn across its full width.
  canvas.set_mask(nullptr);
  canvas.rect({0, 30, 20, 5}, RED_COLOR);
  const Pixels drawn =
      picture(canvas, Transform::scale({1.5, 1}), {.clipped = true, .clip = {0, 15, 64, 49}});
  EXPECT_EQ(drawn.at(18, 20), RED);
  EXPECT_EQ(drawn.at(40, 20), GREEN);
  EXPECT_EQ(drawn.at(40, 42), RED);
  EXPECT_EQ(drawn.at(18, 14), BLACK) << "the clip counts too";
}

TEST(Outline, clipping_mixes_picture_coordinates_and_colours) {
  const Vertex triangle[] = {
      {0, 0, 0, 0, {0, 0, 0, 1}}, {10, 0, 1, 0, {1, 0, 0, 1}}, {0, 10, 0, 1, {0, 1, 0, 1}}};
  // The box runs from 2 to 5 across and from -5 to 5 down. What remains is a four-cornered piece:
  // the y of 0 comes from the triangle and the 5 from the box.
  const std::vector<Vertex> part = clipped(triangle, {2, -5, 3, 10});
  ASSERT_EQ(part.size(), 4u);
  for (const Vertex& v : part) {
    EXPECT_TRUE(v.x == 2 || v.x == 5);
    EXPECT_TRUE(v.y == 0 || v.y == 5) << v.y;
    // u was x / 10 and green y / 10 at the three corners, so new corners must follow the same
    // rule.
    EXPECT_FLOAT_EQ(v.u, v.x / 10);
    EXPECT_FLOAT_EQ(v.color.g, v.y / 10);
  }
  // This box overlaps the rectangle around the triangle but lies beyond its long side, where x + y
  // is over 10.
  EXPECT_TRUE(clipped(triangle, {8, 8, 5, 5}).empty());
}

TEST_F(Draw, off_screen_pictures_are_textures) {
  RenderTarget target(16, 16, 4);
  Renderer& renderer = screen->renderer();
  Canvas half;
  half.rect({0, 0, 16, 8}, {1, 0, 0, 0.5f});
  renderer.begin(&target, 16, 16);
  renderer.draw(half, {});
  renderer.end();
  // Reading back gives the full red with its opacity beside it, not a red darkened by the opacity.
  EXPECT_EQ(target.read().at(3, 3), (Texel{255, 0, 0, 128}));
  EXPECT_EQ(target.read().at(3, 12), (Texel{0, 0, 0, 0}));
  Canvas canvas;
  canvas.picture(target.texture(), Rect{0, 0, 16, 16});
  const Pixels drawn = picture(canvas);
  // Over black the half-opaque red becomes 128. If the opacity were applied twice it would be 64.
  // Row 3 red and row 12 black also show that the picture is not upside down.
  EXPECT_EQ(drawn.at(3, 3), (Texel{128, 0, 0, 255}));
  EXPECT_EQ(drawn.at(3, 12), BLACK);
}

TEST_F(Draw, off_screen_pictures_are_clear_after_a_lost_context_and_say_so) {
  RenderTarget target(16, 16);
  Renderer& renderer = screen->renderer();
  Canvas red;
  red.rect({0, 0, 16, 16}, RED_COLOR);
  // Kept as a function because the content has to be painted again after the loss.
  const auto paint = [&] {
    renderer.begin(&target, 16, 16);
    renderer.draw(red, {});
    renderer.end();
  };
  paint();
  Owner owner;
  int lost = 0;
  // Tells the user of the target that its content is gone, so the picture can be painted again.
  target.lost.connect(owner, [&lost] { ++lost; });
  Canvas canvas;
  canvas.rect({0, 0, 64, 64}, GREEN_COLOR);
  canvas.picture(target.texture(), Rect{0, 0, 16, 16});
  EXPECT_EQ(picture(canvas).at(5, 5), RED);
  LogCatcher log;
  screen->renew_context();
  EXPECT_EQ(lost, 1);
  // The target is transparent after the loss, so the green ground shows and not old or random
  // pixels.
  EXPECT_EQ(picture(canvas).at(5, 5), GREEN);
  paint();
  EXPECT_EQ(picture(canvas).at(5, 5), RED);
}

TEST_F(Draw, shadows_of_colour_signs_are_dark) {
  Canvas canvas;
  canvas.rect({0, 0, 64, 64}, {});
  // The sign has colours of its own, but its shadow takes the shadow's colour alone. On the white
  // ground a plain black pixel proves it.
  canvas.text_shadow(TextLayout("🔥", {.size = 40}), {4, 4}, {0, 0, 0, 1});
  EXPECT_EQ(picture(canvas).at(24, 36), BLACK);
}

// Else what fades turns muddy on the way.
TEST_F(Draw, letters_hide_their_outline_also_while_they_fade) {
  // A thick outline at a large size gives enough pixels of both kinds to check.
  const TextStyle style{.font = &Font::bold(), .size = 56, .outline = 5};
  // opacity fades the finished text through the tint, own through the colours of the text itself.
  // Both ways must look alike. The text has a canvas of its own, so the tint does not touch the
  // ground.
  const auto drawn = [&](float opacity, float own) {
    Canvas canvas;
    canvas.rect({0, 0, SIDE, SIDE}, GREEN_COLOR);
    Canvas text;
    text.text("H", {12, 0}, style, Color{1, 1, 0, own}, Color{0, 0, 0, own});
    Renderer& renderer = screen->renderer();
    renderer.begin(screen->target(), SIDE, SIDE, {0, 0, 0, 1});
    renderer.draw(canvas, {}, {});
    renderer.draw(text, {}, {.tint = Color{}.with_opacity(opacity)});
    renderer.end();
    return screen->capture();
  };
  // The text at full opacity serves as a map: yellow pixels belong to the letter, black ones to
  // the outline.
  const Pixels whole = drawn(1, 1);
  for (const auto& [opacity, own] : {std::pair{0.3f, 1.0f}, {1.0f, 0.5f}, {0.9f, 0.8f}}) {
    const Pixels faded = drawn(opacity, own);
    int letter = 0, outline = 0;
    for (int y = 0; y < SIDE; ++y) {
      for (int x = 0; x < SIDE; ++x) {
        const Texel full = whole.at(x, y), seen = faded.at(x, y);
        // The faded outline must still darken the green ground. Otherwise a renderer that simply
        // dropped it would pass.
        outline += full == BLACK && seen.g < 250;
        if (!(full == Texel{255, 255, 0, 255})) continue;
        ++letter;
        EXPECT_NEAR(seen.r, 255 * opacity * own, 2) << x << " " << y;
        // Letter and ground both have full green, so any loss here is the black outline shining
        // through from behind.
        EXPECT_NEAR(seen.g, 255, 2) << x << " " << y;
      }
    }
    // Guards against a test that passes because no pixel was found.
    EXPECT_GT(letter, 200);
    EXPECT_GT(outline, 200);
  }
}

TEST_F(Draw, dashes_run_on_round_corners) {
  const Vec2 corner[] = {{2, 10}, {32, 10}, {32, 40}};
  Canvas canvas;
  // Dash and gap repeat every 27 units along the path. The second dash starts at x 29, uses 3
  // units up to the corner and the other 13 going down, to y 23.
  canvas.dashes(corner, {}, 4, 16, 11, 0, {0, 0, 64, 64});
  const Pixels drawn = picture(canvas);
  EXPECT_EQ(drawn.at(10, 10), WHITE);
  EXPECT_EQ(drawn.at(23, 10), BLACK);  // 18 to 29 is a gap
  EXPECT_EQ(drawn.at(31, 10), WHITE);
  EXPECT_EQ(drawn.at(32, 20), WHITE);  // the second dash ends 13 below the corner
  EXPECT_EQ(drawn.at(32, 27), BLACK);
}

// Only after a question, and some frames later.
TEST_F(Draw, the_card_tells_how_long_it_draws) {
  CardClock clock;
  // Draws six frames between begin() and end() and asks for the time once, after them.
  const auto frames = [&] {
    for (int i = 0; i < 6; ++i) {
      clock.begin();
      picture(Canvas());
      clock.end();
    }
    return clock.seconds();
  };
  // Nobody had asked during these frames, so nothing was measured. The question itself makes the
  // next six frames count.
  EXPECT_EQ(frames(), 0);
  EXPECT_GT(frames(), 0);
}

}  // namespace
}  // namespace kelbrin
