// Pictures to look at: pictures/drawing_*.png shows every primitive, texts, a depth-sorted field
// with mixed materials, a model and particles, each at three densities. They are compared loosely.
#include "core/noise.h"
#include "core/projection.h"
#include "draw/model_view.h"
#include "draw/particles.h"
#include "draw/with_screen.h"

namespace kelbrin {
namespace {

// One gallery page of 1280 by 900 units is drawn at three densities, and each capture is shrunk to
// a quarter of that page so the three can be compared. Density enters through the transform to the
// screen and the pixel sizes of the targets, while the drawing functions keep to page units. Field
// draws straight into the renderer with depth sorting; shapes, texts and the model card are
// recorded in one Canvas that is drawn over it. Field is built once before the loop, so all
// densities show the same tanks and the same moment of the particles.
constexpr int WIDTH = 1280, HEIGHT = 900;
constexpr Color GROUND = Color::rgb(0x0d1a26), PANEL = Color::rgb(0x14283a),
                EDGE = Color::rgb(0x35546e);
// WHITE has no value because a default Color is opaque white.
constexpr Color WHITE, DIM = Color::rgb(0x9fb0c0), GOLD = Color::rgb(0xf2c33f),
                       BLUE = Color::rgb(0x3fa0e8);
constexpr Color GREEN = Color::rgb(0x4fc07a), RED = Color::rgb(0xe0503a);

// Returned by value, so card() can add a shadow to its own copy.
BoxLook plate() {
  return {.fill = PANEL, .border_color = EDGE, .border = Edges::all(2), .radius = {14, 14, 14, 14}};
}

void card(Canvas& canvas, const Rect& rect, const char* title) {
  BoxLook look = plate();
  look.shadow_color = {0, 0, 0, 0.5f};
  look.shadow_size = 16;
  look.shadow_offset = {0, 5};
  canvas.box(rect, look);
  canvas.text(title, {rect.x + 18, rect.y + 10}, {.font = &Font::bold(), .size = 17}, DIM);
}

// Coordinates are page units. The function ends with the transform reset, because draw_texts()
// starts in page coordinates without a reset of its own.
void draw_shapes(Canvas& canvas, const TextureRef& icon) {
  card(canvas, {20, 20, 610, 400}, "Shapes");
  const Vec2 zigzag[] = {{44, 130}, {90, 70}, {130, 125}, {190, 66}, {200, 130}};
  canvas.stroke(zigzag, GOLD, 1.3);
  // Returns shifted copies, so the four lines share one form and lie 50 to 55 units apart.
  auto moved = [&zigzag](double x, double y) {
    std::vector<Vec2> points;
    for (const Vec2 point : zigzag) points.push_back(point + Vec2{x, y});
    return points;
  };
  canvas.stroke(moved(0, 50), BLUE, 4);
  canvas.dashes(moved(0, 105), GOLD, 4, 16, 11, 0, {0, 0, WIDTH, HEIGHT});
  const Color rainbow[] = {RED, GOLD, GREEN, BLUE, WHITE};
  // One colour for each of the five points, blended along the line.
  canvas.shaded_line(moved(0, 160), rainbow, 9);

  canvas.disc({260, 90}, 26, GREEN);
  canvas.ring({330, 90}, 25, RED, 3);
  canvas.arc({400, 90}, 24, -PI / 2, PI * 0.9, 40, BLUE, 7);
  canvas.ellipse({470, 90}, {36, 18}, GOLD.with_opacity(0.8f));
  std::vector<Vec2> star;
  // Ten corners, 36 degrees apart, with radius 30 and 13 in turn. Angles start at -PI / 2, which
  // is up because y grows downwards: the first corner is at (560, 62).
  for (int i = 0; i < 10; ++i)
    star.push_back(Vec2{560, 92} + Vec2::from_angle(i * PI / 5 - PI / 2) * (i % 2 ? 13 : 30));
  canvas.polygon(star, GOLD);
  // A fill closes by itself, but a stroke is open like the zigzag above, so the outline needs its
  // first point again at the end.
  star.push_back(star.front());
  canvas.stroke(star, WHITE, 2);

  const Vec2 at{236, 140};
  // A radius of 28 is half the height of 56, so both ends become half circles.
  canvas.box({at.x, at.y, 110, 56}, {.fill = BLUE.darken(0.4f),
                                     .border_color = BLUE,
                                     .border = Edges::all(2),
                                     .radius = {28, 28, 28, 28}});
  // A border on the bottom side alone, and round corners at the top alone.
  canvas.box({at.x + 126, at.y, 110, 56}, {.fill = RED.darken(0.5f),
                                           .border_color = RED,
                                           .border = {0, 0, 0, 4},
                                           .radius = {12, 12, 0, 0}});
  canvas.box({at.x + 252, at.y, 110, 56},
             {.border_color = GOLD, .border = Edges::all(1), .radius = {0, 20, 0, 20}});
  // Touching boxes and bars: no line between them may show.
  for (int i = 0; i < 9; ++i) canvas.box({at.x + i * 13.3, at.y + 72, 13.3, 20}, {.fill = GREEN});
  // The same row with rect() instead of box(). A width of 13.3 puts the first seam at 379.3,
  // 568.95 and 758.6 pixels in the three densities, so it falls inside a pixel each time.
  for (int i = 0; i < 9; ++i) canvas.rect({at.x + 130 + i * 13.3, at.y + 72, 13.3, 20}, GREEN);
  // Corners go round from the top left, with the colours in the same order.
  canvas.quad({Vec2{at.x + 262, at.y + 72},
               {at.x + 362, at.y + 72},
               {at.x + 362, at.y + 92},
               {at.x + 262, at.y + 92}},
              {BLUE, RED, GOLD, GREEN});
  // The icon at seven sizes from 14 to 50. Places are 50 apart, so even the largest does not reach
  // over another.
  for (int i = 0; i < 7; ++i)
    canvas.picture(icon, Rect{at.x + i * 50.0, at.y + 108, 14.0 + i * 6, 14.0 + i * 6});
  canvas.nine_patch(icon, {at.x, at.y + 175, 200, 60}, Edges::all(24), BLUE);
  canvas.picture(icon, Rect{at.x + 300, at.y + 175, -60, 60}, GOLD);
  // The right factor applies first: the box, centred on the origin, turns about its own middle and
  // is then moved into place.
  canvas.set_transform(Transform::move({at.x + 335, at.y + 205}) * Transform::rotate(0.5));
  canvas.box({-26, -26, 52, 52},
             {.fill = RED, .border_color = WHITE, .border = Edges::all(2), .radius = {8, 8, 8, 8}});
  canvas.text("7", {-7, -18}, {.font = &Font::bold(), .size = 30}, WHITE);
  canvas.reset_transform();
}

// Leaves the turned transform of its last text set. The caller has to reset it before drawing
// anything else in page coordinates.
void draw_texts(Canvas& canvas) {
  card(canvas, {650, 20, 610, 400}, "Texts");
  double y = 50;
  // The sizes add up to 86, so y ends near 50 + 86 * 1.35 = 166. What follows hangs on that y, and
  // another size here moves it all down.
  for (const float size : {11.0f, 13.0f, 16.0f, 20.0f, 26.0f}) {
    canvas.text("Steel 1 790 · Сталь, уровень 12 — «Щит» №7", {668, y}, {.size = size}, WHITE);
    y += size * 1.35;
  }
  canvas.text("Победа! 👍🏽 🔥💎🏆 ★★★☆☆ ✓ ⚡ ⛏ → ↺", {668, y}, {.font = &Font::bold(), .size = 24},
              GOLD);
  canvas.text("Outline Обводка 40%", {668, y + 36},
              {.font = &Font::bold(), .size = 36, .outline = 4}, WHITE, RED.darken(0.5f));
  // The same width as the frame drawn below at the same x, so a line that is too long or off
  // centre shows against it.
  const TextBox centred{.width = 270, .align = TextAlign::CENTRE};
  const char* story =
      "Съешь ещё этих мягких французских булок, да выпей чаю; andthiswordisfartoolongforitsline.";
  canvas.rect_outline({668, y + 96, 270, 106}, EDGE, 1);
  canvas.text(TextLayout(story, {.size = 18}, centred), {668, y + 98}, DIM);
  canvas.text(TextLayout("A title that has no room", {.size = 18},
                         {.width = 150, .wrap = false, .ellipsis = true}),
              {960, y + 98}, DIM);
  // Three words share one line from 960 to 1240. They differ in alignment alone and must not
  // touch.
  canvas.text_line("right", {960, y + 148}, {.size = 18}, GREEN, TextAlign::RIGHT, 280);
  canvas.text_line("centred", {960, y + 148}, {.size = 18}, GREEN, TextAlign::CENTRE, 280);
  canvas.text_line("left", {960, y + 148}, {.size = 18}, GREEN, TextAlign::LEFT, 280);
  canvas.set_transform(Transform::move({1010, y + 190}) * Transform::rotate(-0.12));
  canvas.text("Turned Повёрнут", {0, 0}, {.font = &Font::bold(), .size = 24}, BLUE);
}

// Puffs with a soft edge, and a wall block as map pictures have it.
TextureRef puff() {
  // White with varying opacity, so the colours of the particles decide how a puff looks.
  Pixels pixels(64, 64);
  for (int y = 0; y < 64; ++y) {
    for (int x = 0; x < 64; ++x) {
      // 31.5 is the middle of 64 pixels. Next to it d is 0.022 and opacity 0.97; in the corners d
      // reaches 1.39. Without the clamp a negative base would go into pow() with a broken exponent
      // and give NaN.
      const double d = std::hypot(x - 31.5, y - 31.5) / 32;
      pixels.set_color(x, y, {1, 1, 1, float(std::pow(clamp01(1 - d), 1.5))});
    }
  }
  return Texture::from_pixels(pixels);
}

// Owns what the field is made of. The constructor does the slow work once: it renders the tanks to
// textures, builds the material and advances the particles. draw() can then be called for one
// density after another.
class Field {
 public:
  // The smoke's opacity runs from 0 to 0.55 and back to 0, so puffs neither appear nor vanish at a
  // stroke. Fire starts bright, shrinks and is drawn as glow.
  Field()
      : smoke_({.texture = puff(),
                .amount = 26,
                .life = 3,
                .ahead = 4,
                .spread = 14,
                .speed_least = 18,
                .speed_most = 34,
                .acceleration = {9, 0},
                .scale_least = 0.3,
                .scale_most = 0.45,
                .grow_from = 1,
                .grow_to = 3.2,
                .colors = {{0, {0.25f, 0.25f, 0.27f, 0}},
                           {0.15, {0.25f, 0.25f, 0.27f, 0.55f}},
                           {1, {0.6f, 0.6f, 0.62f, 0}}}}),
        fire_({.texture = puff(),
               .amount = 30,
               .life = 0.8,
               .ahead = 2,
               .spread = 10,
               .speed_least = 20,
               .speed_most = 60,
               .scale_least = 0.3,
               .scale_most = 0.5,
               .grow_from = 1,
               .grow_to = 0.3,
               .colors = {{0, {1, 0.75f, 0.3f, 0.9f}}, {1, {0.9f, 0.1f, 0, 0}}},
               .half_extents = {9, 3},
               .glow = true}) {
    // The eye stands on the diagonal, 17.32 away on the ground and 10 up, so it looks down at 30
    // degrees.
    ModelView view(512, 512, {.from = {12.247, 10, 12.247}, .to = {0, 0, 0}, .height = 6.43},
                   {.direction = {4, -9, -2},
                    .energy = 1.25,
                    .ambient = {0.75f, 0.78f, 0.85f},
                    .ambient_energy = 0.7},
                   4);
    for (int i = 0; i < 4; ++i) {
      constexpr const char* KINDS[] = {"heavy", "flame", "acid", "laser"};
      view.model = Model::load("units/tanks/" + std::string(KINDS[i]) + "/model.glb");
      view.turn = -i * 1.9;
      view.turret_turn = i * 0.8;
      view.draw();
      // The one view is painted over by the next tank, so its pixels are read into a texture of
      // their own. Density 2 makes 512 pixels count as 256 units, the source size draw() uses.
      tanks_.push_back(Texture::from_pixels(view.read(), 2));
    }
    // Noise from 0.35 to 0.6 turns paint into soot. The ember term is largest halfway: at burnt
    // 0.5 the colour is multiplied by 0.59 and gains (0.225, 0.075, 0.0125). Multiplying by
    // color.a keeps embers from showing outside the tank.
    scorched_ = std::make_shared<Material>(Shader::from_source("scorched", R"(
      //@param texture noise repeat
      vec4 paint() {
        vec4 color = picture_color();
        float burnt = smoothstep(0.35, 0.6, texture(noise, UV * 0.9 + 0.3).r);
        return vec4(color.rgb * mix(1.0, 0.18, burnt) + color.a * vec3(0.9, 0.3, 0.05) * burnt * (1.0 - burnt), color.a);
      })"));
    // UV * 0.9 + 0.3 reaches 1.2, so the shader reads past the edge and repeats. Noise with
    // matching edges keeps that from showing as a line.
    const std::vector<uint8_t> noise = seamless_noise(128, 0.04, 3);
    scorched_->set("noise", Texture::from_data(TexelFormat::R8, 128, 128, noise.data()));
    // The particles are stepped here and not in draw(). A step per density would make the three
    // pictures differ.
    smoke_.step(0.02);
    fire_.step(0.02);
  }

  // Blocks, tanks, flames and smoke in one order of depth, with materials that alternate.
  void draw(Renderer& renderer, const Transform& to_screen, double pixel) {
    // Cell corner (0, 0) lands at (430, 470) on the page. Things of the field are placed through
    // this transform, while sort keys stay in field units and so do not depend on density.
    const Transform field = to_screen * Transform::move({430, 470});
    Canvas ground;
    // begin() is told the scale for which to record, but does not apply it. The transform given to
    // renderer.draw() does that.
    ground.begin(Transform::scale({pixel, pixel}));
    std::vector<Vec2> map;
    for (const Vec2 corner : {Vec2{0, 0}, {12, 0}, {12, 12}, {0, 12}})
      map.push_back(IsoV2Math::project(corner));
    ground.polygon(map, Color::rgb(0x4f6a3a));
    // Twelve cells need thirteen lines in each direction, hence <=.
    for (int i = 0; i <= 12; ++i) {
      ground.segment(IsoV2Math::project({double(i), 0}), IsoV2Math::project({double(i), 12}),
                     {0, 0, 0, 0.15f}, 1.3);
      ground.segment(IsoV2Math::project({0, double(i)}), IsoV2Math::project({12, double(i)}),
                     {0, 0, 0, 0.15f}, 1.3);
    }
    // Drawn before begin_sorted(), so it lies beneath everything that is sorted.
    renderer.draw(ground, field);

    Canvas block, flames, clouds;
    block.begin(Transform::scale({pixel, pixel}));
    // Takes corners in units of a cell and moves them by half a cell, so the block is centred on
    // the origin and can be placed at the middle of a cell.
    auto wall = [&block](std::initializer_list<Vec3> corners, const Color& color) {
      std::vector<Vec2> points;
      for (const Vec3 c : corners)
        points.push_back(IsoV2Math::project({c.x - 0.5, c.y - 0.5}, c.z));
      block.polygon(points, color);
    };
    constexpr Color STONE = Color::rgb(0xb9b2a2);
    // Two sides and the top are enough for a block seen from one direction. Different shades tell
    // the faces apart.
    wall({{0, 1, 0}, {1, 1, 0}, {1, 1, 1.2}, {0, 1, 1.2}}, STONE.darken(0.3f));
    wall({{1, 0, 0}, {1, 1, 0}, {1, 1, 1.2}, {1, 0, 1.2}}, STONE.darken(0.5f));
    wall({{0, 0, 1.2}, {1, 0, 1.2}, {1, 1, 1.2}, {0, 1, 1.2}}, STONE);
    // Smoke and flames are recorded once and drawn at several cells, each time with that cell's
    // transform.
    flames.begin();
    fire_.draw(flames);
    clouds.begin();
    smoke_.draw(clouds);

    // The loops go row by row, which is not the order of depth. The keys given before each thing
    // decide what covers what.
    renderer.begin_sorted();
    for (int y = 0; y < 12; ++y) {
      for (int x = 0; x < 12; ++x) {
        const Vec2 place = IsoV2Math::project({x + 0.5, y + 0.5});
        const Transform there = field * Transform::move(place);
        if ((x * 7 + y * 5) % 11 == 0) {
          renderer.sort_key(place.y);
          renderer.draw(block, there, {.tint = (x + y) % 3 ? WHITE : Color{0.85f, 0.9f, 1.1f, 1}});
        }
        // Cell (11, 0) gets both a block and a tank with the same key. Equal keys keep the order
        // of adding, so the tank comes out on top.
        if ((x * 5 + y * 3) % 17 == 4) {
          const TextureRef& tank = tanks_[size_t(x + y) % tanks_.size()];
          renderer.sort_key(place.y);
          // The tank at cell (5, 10) has a tint above 1 and is the single one so bright. Tanks at
          // an odd x + y wear the scorched material, so plain and special drawing alternate within
          // the sorted order.
          renderer.draw(tank, {-128, -128, 256, 256}, {0, 0, 256, 256}, there,
                        {.tint = x == 5 ? Color{2.2f, 2.2f, 2.2f, 1} : WHITE,
                         .material = (x + y) % 2 ? scorched_.get() : nullptr});
        }
        if ((x * 5 + y * 9) % 31 == 7) {
          // The small addition puts smoke and flames above things at the same depth. Both follow
          // one key and form a unit, with the flames over the smoke.
          renderer.sort_key(place.y + 0.1);
          renderer.draw(clouds, there);
          renderer.draw(flames, there);
        }
      }
    }
    renderer.end_sorted();
  }

 private:
  std::vector<TextureRef> tanks_;
  // draw() passes a bare pointer to the renderer; ownership stays here.
  MaterialRef scorched_;
  Particles smoke_, fire_;
};

class DrawGallery : public WithScreen {};

TEST_F(DrawGallery, everything_that_can_be_drawn) {
  const TextureRef icon = Texture::load("ui/icons/coin.svg");
  ASSERT_TRUE(icon);
  Field field;
  Renderer& renderer = screen->renderer();
  std::vector<Pixels> pictures;
  for (const double density : {1.0, 1.5, 2.0}) {
    const int width = int(WIDTH * density), height = int(HEIGHT * density);
    screen->resize(width, height);
    const Transform to_screen = Transform::scale({density, density});
    // The model's picture comes first: it has a target of its own.
    ModelView preview(int(400 * density), int(400 * density),
                      {.from = {4, 3, 4}, .to = {0, 0.25, 0}},
                      {.direction = {0.37, -0.77, -0.53},
                       .energy = 1.3,
                       .ambient = {0.62f, 0.64f, 0.7f},
                       .ambient_energy = 0.9},
                      4);
    preview.model = Model::load("units/tanks/heavy/model.glb");
    preview.matte = true;
    preview.turn = -0.5;
    preview.draw();

    Canvas page;
    page.begin(to_screen, true);
    draw_shapes(page, icon);
    draw_texts(page);
    // draw_texts() ends with a turned transform, which would tilt the model card.
    page.reset_transform();
    card(page, {850, 440, 410, 440}, "Model");
    // The view has 400 * density pixels for 400 units, so one texel meets one pixel on the screen.
    page.picture(preview.texture(), Rect{855, 470, 400, 400});

    // The page is drawn after the field, so the cards cover whatever of it reaches beneath them.
    renderer.begin(screen->target(), width, height, GROUND);
    field.draw(renderer, to_screen, density);
    renderer.draw(page, to_screen);
    renderer.end();
    const Pixels drawn = screen->capture();
    keep_picture(drawn, "drawing_" + std::to_string(int(density * 100)));
    // Each density ends at 320 by 225, so pixels can be compared one to one.
    pictures.push_back(drawn.scaled(WIDTH / 4, HEIGHT / 4));
  }
  // Starts at 1 because the picture at density 1.0 is the measure for the others.
  for (size_t i = 1; i < pictures.size(); ++i) {
    double difference = 0;
    for (int y = 0; y < HEIGHT / 4; ++y) {
      for (int x = 0; x < WIDTH / 4; ++x) {
        const Color a = pictures[0].color(x, y), b = pictures[i].color(x, y);
        difference += std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b);
      }
    }
    // The mean over three channels of 72,000 pixels. A limit of 0.02 allows a sum of 4,320 and so
    // forgives edges that are smoothed differently, but not a missing card.
    EXPECT_LT(difference / (3.0 * WIDTH * HEIGHT / 16), 0.02) << "densities differ";
  }
}

}  // namespace
}  // namespace kelbrin
