// Pictures of every kind of control in every state, to look at: pictures/controls_*.png. The test
// itself compares loosely: each control leaves its marks, and nothing is cut off between densities.

#include "core/files.h"
#include "core/message_id.h"
#include "engine/app.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/layer.h"
#include "engine/picture.h"
#include "engine/scroll_area.h"
#include "engine/text_field.h"
#include "headless.h"
#include "keep_picture.h"

namespace kelbrin {
namespace {

constexpr Color GOLD{0.949f, 0.765f, 0.247f}, DIM{0.624f, 0.69f, 0.753f}, WHITE{};
constexpr Color GROUND{0.004f, 0.063f, 0.11f};

BoxRef plate(Color fill, Color edge, float radius, Edges margin) {
  return std::make_shared<FlatBox>(BoxLook{.fill = fill,
                                           .border_color = edge,
                                           .border = Edges::all(2),
                                           .radius = {radius, radius, radius, radius}},
                                   margin);
}

void make_looks() {
  const Color blue{0.024f, 0.384f, 0.804f}, edge{0.275f, 0.647f, 0.91f},
      dark{0.043f, 0.133f, 0.208f};
  const Edges inner{24, 12, 24, 12};
  theme()
      .look("Button")
      .box("normal", plate(blue, edge, 10, inner))
      .box("hover", plate(blue.lighten(0.15f), edge, 10, inner))
      .box("pressed", plate(blue.darken(0.3f), edge, 10, inner))
      .box("disabled", plate(dark, dark.lighten(0.2f), 10, inner))
      .color("font_disabled_color", DIM)
      .constant("h_separation", 10)
      .font_size(24);
  theme()
      .look("ToggleButton")
      .from("Button")
      .box("pressed", plate(GOLD.darken(0.4f), GOLD, 10, inner));
  theme().look("CheckBox").font_size(22).constant("h_separation", 12);
  theme().look("Link").font_size(22).color("font_color", GOLD);
  theme().look("Label").font_size(22);
  theme().look("Panel").box("panel",
                            plate({0.027f, 0.11f, 0.18f}, dark.lighten(0.2f), 14, Edges::all(20)));
  theme()
      .look("TextField")
      .box("normal", plate(GROUND, dark.lighten(0.3f), 8, {16, 8, 16, 8}))
      .box("focus", plate(GROUND, GOLD, 8, {16, 8, 16, 8}))
      .box("read_only", plate(dark, dark, 8, {16, 8, 16, 8}))
      .font_size(24);
  theme()
      .look("ProgressBar")
      .box("ground", plate(GROUND, dark.lighten(0.3f), 8, Edges::all(4)))
      .box("fill", std::make_shared<FlatBox>(BoxLook{.fill = edge, .radius = {5, 5, 5, 5}}));
  theme()
      .look("Slider")
      .box("track",
           std::make_shared<FlatBox>(BoxLook{.fill = dark.lighten(0.2f), .radius = {4, 4, 4, 4}},
                                     Edges{0, 4, 0, 4}))
      .box("fill", std::make_shared<FlatBox>(BoxLook{.fill = GOLD, .radius = {4, 4, 4, 4}},
                                             Edges{0, 4, 0, 4}));
  const auto bar = [](Color color) {
    return std::make_shared<FlatBox>(BoxLook{.fill = color, .radius = {5, 5, 5, 5}},
                                     Edges{5, 0, 5, 0});
  };
  theme()
      .look("ScrollBar")
      .box("scroll", bar(dark))
      .box("grabber", bar(DIM))
      .box("grabber_pressed", bar(GOLD));
  theme().look("ScrollArea").constant("scrollbar_h_separation", 12);
}

Panel* card(Element* column, const char* title) {
  Panel* panel = column->add<Panel>();
  panel->add<Column>()->gap(14)->add<Label>(title, 18, DIM);
  return panel;
}
Column* inside(Panel* panel) {
  return static_cast<Column*>(panel->children()[0]);
}

TextureRef shield() {
  Pixels pixels(64, 64);
  for (int y = 0; y < 64; ++y) {
    for (int x = 0; x < 64; ++x) {
      const double d = std::hypot(x - 31.5, y - 31.5);
      if (d < 30)
        pixels.set_color(x, y,
                         GOLD.darken(d > 24 ? 0.4f : 0.0f).with_opacity(float(clamp01(30 - d))));
    }
  }
  return Texture::from_pixels(std::move(pixels));
}

void build_gallery(Element* root) {
  Column* page = root->add<Column>()->gap(16)->fill({24, 24, 24, 24});

  Column* buttons = inside(card(page, "Buttons: plain, hovered, held, disabled, with icons"));
  Row* row = buttons->add<Row>()->gap(12);
  row->add<Button>("Train")->name("plain")->expand_x();
  row->add<Button>("Hover")->name("hovered")->expand_x();
  row->add<Button>("Hold")->name("held")->expand_x();
  row->add<Button>("Later")->disabled(true);
  row = buttons->add<Row>()->gap(12);
  const TextureRef icon = shield();
  row->add<Button>("Left")->icon(icon)->icon_fits()->own("icon_max_width", 32);
  row->add<Button>("Above")
      ->icon(icon)
      ->icon_side(Button::Icon::ABOVE)
      ->icon_fits()
      ->least({0, 110});
  row->add<Button>("Right")->icon(icon)->icon_side(Button::Icon::RIGHT)->own("icon_max_width", 32);
  row->add<Button>()
      ->icon(icon)
      ->icon_side(Button::Icon::MIDDLE)
      ->icon_fits()
      ->least({76, 76})
      ->fit_y(Fit::CENTRE);

  Column* toggles = inside(card(page, "Toggles, check boxes, links"));
  row = toggles->add<Row>()->gap(0);
  auto group = std::make_shared<ButtonGroup>();
  for (const char* name : {"World", "Alliance", "Private"}) {
    row->add<ToggleButton>(name)->group(group)->expand_x()->on(std::string_view(name) ==
                                                               "Alliance");
  }
  row = toggles->add<Row>()->gap(24);
  row->add<CheckBox>("Sound")->on(true);
  row->add<CheckBox>("Vibration");
  row->add<Link>("Forgot the password?");

  Column* texts = inside(card(page, "Texts"));
  texts
      ->add<Label>(
          "Съешь ещё этих мягких французских булок, да выпей чаю. A long text wraps at words and "
          "breaksinsideonethatisfartoolongforthelinethatitstandsinandgoesonandon.")
      ->wrap();
  row = texts->add<Row>()->gap(16);
  row->add<Label>("Outline 40%", 30, WHITE)->outline(5, {0.7f, 0.05f, 0.07f});
  row->add<Label>("👍🎖🔥 ★★★☆☆", 30, GOLD);
  row->add<Label>("This one is cut because there is no room", 22, DIM)->ellipsis()->expand_x();

  Column* fields = inside(card(page, "Fields, bars, sliders"));
  row = fields->add<Row>()->gap(12);
  row->add<TextField>("Жуков")->name("edited")->least({0, 60})->expand_x();
  row->add<TextField>()->placeholder("3 to 16 characters")->least({0, 60})->expand_x();
  row->add<TextField>("secret")->masked(true)->least({0, 60})->expand_x();
  row = fields->add<Row>()->gap(12);
  ProgressBar* bar = row->add<ProgressBar>(37, 100)->least({0, 34})->expand_x();
  bar->add<Label>("37 / 100", 19, WHITE)->align(TextAlign::CENTRE)->outline(3, GROUND)->fill();
  row->add<Slider>()->range(0, 10, 1)->value(7)->expand_x();

  row = page->add<Row>()->gap(16)->expand_y();
  Panel* list = row->add<Panel>()->expand_x();
  Column* rows = list->add<ScrollArea>()->add<Column>()->gap(8);
  for (int i = 1; i <= 20; ++i) {
    Row* line = rows->add<Row>();
    line->add<Label>("Row " + std::to_string(i))->expand_x();
    line->add<Label>(std::to_string(i * 100), 22, GOLD);
  }
  Panel* pictures = row->add<Panel>()->expand_x();
  Grid* grid = pictures->add<Grid>(2)->gaps(12, 12);
  for (PictureFit fit :
       {PictureFit::KEEP, PictureFit::KEEP_TOP, PictureFit::COVER, PictureFit::STRETCH}) {
    Plate* frame =
        grid->add<Plate>()->own("panel", plate(GROUND, DIM, 0, {}))->expand_x()->expand_y();
    frame->add<Picture>(icon)->picture_fit(fit)->fill({4, 4, 4, 4});
  }
  Layer* layer = root->add<Layer>(50);
  layer->add<Panel>()
      ->pin(BOTTOM_RIGHT, {}, {-40, -40})
      ->rotation(-0.06)
      ->add<Label>("A layer above", 24, GOLD);
}

TEST(Controls, every_control_in_every_state) {
  make_looks();
  auto app = App::open({.title = "gallery", .width = 720, .height = 1280, .offscreen = true});
  ASSERT_TRUE(app) << "no way to draw";
  app->background = GROUND;
  build_gallery(&app->tree().root());
  const auto find = [&](const char* name) { return app->tree().root().find<Control>(name); };

  std::vector<Pixels> pictures;
  for (double density : {1.0, 1.5, 2.0}) {
    app->resize(int(720 * density), int(1280 * density));
    app->frame(1.0 / 60);
    find("edited")->take_focus();
    Input& input = app->tree().input();
    input.button(find("held")->view_rect().centre(), true);
    app->frame(1.0 / 60);
    Pixels picture = app->picture();
    keep_picture(picture, "controls_" + std::to_string(int(density * 100)));
    EXPECT_EQ(picture.width(), int(720 * density));
    pictures.push_back(picture.scaled(180, 320));
    input.button({0, 0}, false);
    input.motion(find("hovered")->view_rect().centre());
  }
  // The same page at every density: after scaling down only the edges differ a little.
  for (size_t i = 1; i < pictures.size(); ++i) {
    double difference = 0;
    for (int y = 0; y < 320; ++y) {
      for (int x = 0; x < 180; ++x) {
        const Color a = pictures[0].color(x, y), b = pictures[i].color(x, y);
        difference += std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b);
      }
    }
    EXPECT_LT(difference / (3 * 180 * 320), 0.03);
  }
  // An idle page costs nothing but the picture.
  find("edited")->drop_focus();
  app->frame(1.0 / 60);
  app->frame(1.0 / 60);
  EXPECT_EQ(app->tree().counts().arranged, 0u);
  EXPECT_EQ(app->tree().counts().recorded, 0u);
}

// What stands in front of the text, like the name of a chat, has the margin of its own.
TEST(Controls, a_long_text_ends_where_its_field_has_a_margin) {
  constexpr double MARGIN = 100;
  auto app = App::open({.title = "field", .width = 720, .height = 720, .offscreen = true});
  ASSERT_TRUE(app) << "no way to draw";
  app->background = GROUND;
  auto* field = app->tree().root().add<TextField>(std::string(60, 'W'));
  field->own("normal", std::make_shared<Box>(Edges{MARGIN, 8, 16, 8}))->own("font_color", WHITE);
  field->place({0, 0, 300, 60});
  app->frame(1.0 / 60);
  const Pixels picture = app->picture();
  int before = 0, after = 0;  // the margin's end
  for (int x = 0; x < 300; ++x) {
    for (int y = 0; y < 60; ++y) (x < MARGIN - 4 ? before : after) += picture.at(x, y).r > 128;
  }
  EXPECT_EQ(before, 0);
  EXPECT_GT(after, 500);
}

}  // namespace
}  // namespace kelbrin
