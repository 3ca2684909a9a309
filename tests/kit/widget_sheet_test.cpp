// Pictures of every widget of the kit in both languages, to be looked at: pictures/widget_*.png.
#include "game/game_core.h"
#include "kit/curtain.h"
#include "kit/ui_kit.h"
#include "kit_app.h"

namespace kelbrin {
namespace {

using namespace UiKit;

// The sheet's own texts; it needs no catalogue.
const View<> RUSSIAN = {
    {"Tank Factory", "Танковый завод"},
    {"Level", "Уровень"},
    {"Builds tanks from light scouts to rolling fortresses. Higher levels train larger batches.",
     "Собирает танки: от лёгких разведчиков до крепостей на гусеницах. Чем выше уровень, тем "
     "больше "
     "партия."},
    {"Building", "Здание"},
    {"Training", "Обучение"},
    {"Speedups", "Ускорения"},
    {"Effect", "Действие"},
    {"Cost", "Цена"},
    {"Training batch", "Размер партии"},
    {"Building power", "Мощь здания"},
    {"Requirements", "Требования"},
    {"Help", "Помощь"},
    {"Speed up", "Ускорить"},
    {"Info", "Сведения"},
    {"Instant", "Сразу"},
    {"Upgrade", "Улучшить"},
    {"Claim", "Забрать"},
    {"Train", "Обучить"},
    {"Heavy tank", "Тяжёлый танк"},
    {"Rewards", "Награды"},
    {"Ready to claim", "Можно забрать"},
    {"Events", "События"},
    {"Ends in 2 d 4 h", "До конца 2 д 4 ч"},
    {"Exit", "Выход"},
    {"Forgot the password?", "Забыли пароль?"},
    {"Storm crews report every hour.", "Штурмовые расчёты докладывают каждый час."},
};

class WidgetSheet : public KitApp, public testing::WithParamInterface<const char*> {
 protected:
  void SetUp() override {
    KitApp::SetUp();
    messages().add_language("ru", RUSSIAN);
    messages().set_language(GetParam());
    app->background = Chrome::PAGE.mix(Color::rgb(0x5A683C), 0.35f);
  }
  void TearDown() override { messages().set_language("en"); }
  // The page window of a screen, as the shell has it.
  Column* window(int height) {
    app->resize(1440, height * 2);
    Panel* window = root().add<Panel>()->look("OverlayPage")->fill({16, 16, 16, 16});
    return window->add<Column>()->name("OverlayContent")->look("UiColumn");
  }
};

Text t(std::string_view english) {
  return MessageId::from_data(english);
}

void build_page(Column* page) {
  // The title bar reaches over the window's padding.
  Row* title =
      page->add<Margins>(Edges{-42, -26, -42, 0})->add<Panel>()->look("PageHeader")->add(row(8));
  title->add(close_button())->icon(Texture::load("ui/icons/chevron_left.svg"));
  title->add<Label>(t("Tank Factory"), 33)
      ->font(Font::bold())
      ->outline(0, Chrome::PAGE)
      ->align(TextAlign::CENTRE)
      ->expand_x();
  title->add(close_button());

  Row* hero = page->add(row(12));
  hero->add(icon(Texture::load("base/art/buildings/factory_t0.png"), 300));
  Column* about = hero->add<Column>()->gap(8)->align(Fit::CENTRE)->expand_x();
  about->add(label(t("Level"), 21, DIM))->align(TextAlign::CENTRE);
  about->add<Label>("9 → 10", 48)->font(Font::bold())->align(TextAlign::CENTRE);

  Row* tabs = page->add(row(8));
  for (const char* name : {"Building", "Training", "Speedups"}) {
    const bool on = tabs->child_count() == 0;
    Button* tab =
        tabs->add(button(t(name), on ? "SectionTabOn" : "SectionTabOff", {0, CONTROL_H}, 22));
    tab->expand_x();
    tab_arrow(tab, on);
  }
  page->add(label(t("Builds tanks from light scouts to rolling fortresses. Higher levels train "
                    "larger batches."),
                  20, Chrome::LINE, true));

  page->add(section_title(t("Effect")));
  Column* effect = card(page, GAP_TIGHT);
  effect->add(pair(t("Training batch"), "120 → 140", OK));
  effect->add<Plate>()->look("RowRule");
  effect->add(pair(t("Building power"), "1 820 → 2 140", OK));

  page->add(section_title(t("Cost")));
  GameCore core;
  core.state.own_dict("res").set("gold", 12400);
  core.state.own_dict("res").set("steel", 8200);
  core.state.own_dict("res").set("oil", 650);
  card(page)->add(cost(core, {{"gold", 9600}, {"steel", 6400}, {"oil", 2100}}));

  Row* queue = card(page)->add(row(16));
  queue->add(icon(Texture::load("ui/hud_icons_tasks/construction.png"), 60));
  queue->add(progress(64, 100, "1 h 24 m"))->expand_x()->fit_y(Fit::CENTRE);
  queue->add(button(t("Help"), LIGHT, {0, 60}, 22));
  queue->add(button(t("Speed up"), GOLDEN, {0, 60}, 22));

  Row* foot = page->add(row(12));
  foot->add(button(t("Info")));
  foot->add(button(t("Instant"), GOLDEN))->note("240 ◆")->expand_x();
  foot->add(button(t("Upgrade"), RED))->note("2 h 40 m")->expand_x(1.25);
}

// A whole screen: resources above, a page window, the quest strip and the footer.
TEST_P(WidgetSheet, building_page) {
  app->resize(1440, 3200);
  Column* screen = root().add<Column>()->gap(14)->fill();
  Row* chips = screen->add<Margins>(Edges{16, 16, 16, 0})->add(row(10));
  constexpr std::pair<const char*, const char*> STOCK[] = {
      {"gold", "12.4K"}, {"silver", "8 200"}, {"oil", "650"}, {"diamonds", "240"}};
  for (const auto& [name, amount] : STOCK) {
    Row* chip = chips->add<Panel>()->look("HudCell")->expand_x()->add(row(4));
    chip->add(icon(Texture::load(std::string("ui/hud_icons/resource_") + name + ".png"), 34));
    chip->add<Label>(amount, 23)->font(Font::bold())->align(TextAlign::RIGHT)->expand_x();
  }

  Column* page = screen->add<Margins>(Edges{16, 0, 16, 0})
                     ->expand_y()
                     ->add<Panel>()
                     ->look("OverlayPage")
                     ->add<Column>()
                     ->gap(16);
  build_page(page);

  Row* quest =
      screen->add<Margins>(Edges{16, 0, 16, 0})->add<Panel>()->look("QuestRow")->add(row(14));
  quest->add(icon(Texture::load("ui/hud_icons/quests.png"), 48));
  Column* task = quest->add<Column>()->gap(0)->expand_x();
  task->add(label(t("Requirements"), 17, GOLD));
  task->add<Label>(t("Train"), 22)->font(Font::bold());
  quest->add(button(t("Claim"), GREEN, {0, 52}, 23));

  Row* tabs = screen->add<Panel>()->look("FooterBar")->add(row(0));
  for (const char* role : {"field_base", "field_world", "tab_troops", "tab_alliance", "quests"}) {
    tabs->add(button(t("Training"), tabs->child_count() == 0 ? "FooterTabOn" : "FooterTab",
                     {0, 100}, 17))
        ->icon(Texture::load("ui/hud_icons_mono/" + std::string(role) + ".png"))
        ->icon_side(Button::Icon::ABOVE)
        ->icon_fits()
        ->expand_x();
  }
  tabs->children()[3]->add(badge_dot(2));
  frames();
  save(std::string("widget_page_") + GetParam());
}

TEST_P(WidgetSheet, every_factory) {
  Column* page = window(1780);
  const TextureRef gift = Texture::load("ui/hud_icons/rewards.png"),
                   steel = Texture::load("ui/hud_icons/resource_silver.png");
  page->add(heading(t("Tank Factory")));
  Row* roles = page->add(row(12));
  for (std::string_view role : {RED, GOLDEN, LIGHT, GREEN}) {
    roles->add(button(t("Train"), role, {0, BUTTON_H}, 24))->expand_x();
  }
  roles = page->add(row(12));
  for (std::string_view role : {DARK, NAVY, OUTLINE}) {
    roles->add(button(t("Exit"), role, {0, BUTTON_H}, 24))->expand_x();
  }
  roles->add(button(t("Claim"), GOLDEN, {0, BUTTON_H}, 24))->disabled(true)->expand_x();

  Row* pictures = page->add(row(12));
  for (int i = 0; i < 3; ++i) {
    pictures->add(pic_button(t("Heavy tank"), steel, i == 0, {0, 120}, 22))->expand_x();
  }
  Row* tiles = page->add(row(12));
  tiles->add(wide_tile(gift, t("Rewards"), t("Ready to claim"), 104, 3));
  tiles->add(wide_tile(steel, t("Events"), {}, 104, -1));
  page->add(list_button(gift, t("Events"), t("Ends in 2 d 4 h"), 120));

  Column* rows = list(page);
  rows->add(button(t("Info")))->align(TextAlign::LEFT);
  rows->add(button(t("Help")))->align(TextAlign::LEFT);
  rows->add(button(t("Exit")))->align(TextAlign::LEFT);

  pair_grid(card(page),
            {{t("Level"), "9"}, {t("Training batch"), "140", OK}, {t("Building power"), "2 140"}});
  page->add(label(t("Storm crews report every hour.")));
  Row* last = page->add(row());
  last->add(label(stars(3), 30, GOLD));
  last->add(link(t("Forgot the password?")));
  Button* chat = last->add(close_button());
  chat->icon(Texture::load("ui/hud_icons/chat.png"))->own("icon_max_width", 48);
  last->add(progress(37, 100, "37 / 100"))->expand_x()->fit_y(Fit::CENTRE);
  frames();
  place_at_icon(*chat, static_cast<Control*>(chat->add(badge_dot(7))), 26);
  frames();
  save(std::string("widget_sheet_") + GetParam());
}

using CurtainSheet = KitApp;

// Also when the device is turned behind them.
TEST_F(CurtainSheet, closed_clouds_are_round_and_leave_no_hole) {
  app->background = {1, 0, 1};
  CloudCurtain* clouds = root().add<CloudCurtain>();
  clouds->start(clouds->close());
  frames(30);
  for (const Vec2 size : {Vec2{720, 1680}, Vec2{1680, 720}}) {
    app->resize(int(size.x), int(size.y));
    frames(2);
    const Pixels picture = app->picture();
    int seen = 0;
    for (int y = 0; y < picture.height(); ++y) {
      for (int x = 0; x < picture.width(); ++x) {
        const Texel texel = picture.at(x, y);
        seen += texel.r > texel.g + 60 && texel.b > texel.g + 60;
      }
    }
    EXPECT_EQ(seen, 0) << size.x;
    const Rect half = clouds->child<Control>("Left")->view_rect();
    EXPECT_NEAR(half.w, half.h, 1) << "they are painted on a square";
    save(size.x < size.y ? "widget_curtain_upright" : "widget_curtain_wide");
  }
}

INSTANTIATE_TEST_SUITE_P(Languages, WidgetSheet, testing::Values("en", "ru"));

}  // namespace
}  // namespace kelbrin
