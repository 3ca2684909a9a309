// Pictures of tiles, lists, selectors, cards and drawn controls in their states, in both languages,
// to be looked at: pictures/parts_*.png.
#include "game/catalogue/items.h"
#include "kit/button_spinner.h"
#include "kit/cover_face.h"
#include "kit/kit_slider.h"
#include "kit/level_bar.h"
#include "kit/lists.h"
#include "kit/modal_card.h"
#include "kit/selectors.h"
#include "kit/ui_kit.h"
#include "kit/wheel_picker.h"
#include "kit_app.h"

namespace kelbrin {
namespace {

using namespace UiKit;

// Samples, since the catalogue holds no invented players.
struct Words {
  std::string language;
  std::array<const char*, 3> tabs;
  std::array<const char*, 4> cards, notes;
  std::array<const char*, 4> rows, row_notes;
  const char *claim, *question, *body, *yes;
};
const Words LANGUAGES[] = {
    {"en",
     {"Building", "Training", "Speedups"},
     {"Storm tank", "Field howitzer", "Recruit token", "Rocket launcher Mk. IV"},
     {"Tier IV", "Tier III", "Elite", "Locked"},
     {"World chat", "Train 10 tanks", "Storm Brothers", "Supply drop"},
     {"Kara: who takes the north mine?", "Reward: 1.5K gold", "Alliance · 48 members", "Ready"},
     "Claim",
     "Sign out?",
     "Your base stays on the server. You can sign in again on any device.",
     "Sign out"},
    {"ru",
     {"Здание", "Обучение", "Ускорения"},
     {"Грозовой танк", "Полевая гаубица", "Жетон новобранца", "Ракетная установка Mk. IV"},
     {"Ранг IV", "Ранг III", "Элитный", "Закрыто"},
     {"Общий чат", "Обучить 10 танков", "Братья Шторма", "Груз снабжения"},
     {"Кара: кто займёт северный рудник?", "Награда: 1,5K золота", "Альянс · 48 участников",
      "Готово"},
     "Забрать",
     "Выйти из аккаунта?",
     "База останется на сервере. Войти снова можно с любого устройства.",
     "Выйти"},
};
const RewardBundle BUNDLE{{"gold", 12400},     {"steel", 8200},   {"oil", 3650},
                          {"diamonds", 240},   {"chest_rare", 2}, {"gold_10k", 1},
                          {"recruit_token", 5}};
constexpr std::array ICONS = {"units/troops/tank_4/icon.png", "units/troops/art_3/icon.png",
                              "items/recruit_token/icon.png", "units/troops/art_4/icon.png"};

class PartsSheet : public KitApp {
 protected:
  Column* page(int width, int height) {
    app->background = Chrome::PAGE.mix(Color::rgb(0x2A4A3A), 0.25f);
    app->resize(width * 2, height * 2);
    window = root().add<Panel>()->look("OverlayPage")->fill({16, 16, 16, 16});
    return window->add<Column>()->gap(GAP_TIGHT);
  }
  Panel* window = nullptr;
};

TEST_F(PartsSheet, tiles_lists_and_selectors) {
  for (const Words& words : LANGUAGES) {
    messages().set_language(words.language);
    Column* column = page(720, 1880);
    auto* tabs = column->add<TabStrip>();
    tabs->set_items({{"a", words.tabs[0]}, {"b", words.tabs[1]}, {"c", words.tabs[2]}});
    tabs->set_badge("b", 5);
    tabs->set_badge("c", -1);
    column->add<Spacer>(Vec2{0, 6});

    auto* grid = column->add<TileGrid>(110);
    for (const TileRow& row : UiItems::bundle(BUNDLE)) grid->add<TileIcon>(row);
    for (const Color& grade : Items::GRADE_COLORS) {
      grid->add<TileIcon>(TileRow{.title = "Iron ore", .tint = grade.darken(0.35f)});
    }
    grid->add<TileIcon>(TileRow{.id = "x", .title = "Steel"})->framed(false);
    column->add<RewardRow>(56)->set_rewards(UiItems::bundle(BUNDLE));

    std::vector<TileRow> cards, rows;
    for (int i = 0; i < 4; ++i) {
      const std::string id = std::to_string(i);
      cards.push_back({.id = id,
                       .title = words.cards[i],
                       .icon = ICONS[i],
                       .note = words.notes[i],
                       .locked = i == 3});
      rows.push_back(
          {.id = id, .title = words.rows[i], .icon = ICONS[i], .note = words.row_notes[i]});
    }
    column->add<CardGrid>(4)->set_items(cards);

    auto* segments = column->add<Segmented>();
    segments->set_items({{"a", words.tabs[0]}, {"b", words.tabs[1]}, {"c", words.tabs[2]}});
    segments->select("b");

    rows[0].unread = true;
    rows[1].progress = {6, 10};
    rows[2].value = "12 480";
    rows[3].action = words.claim;
    column->add<RowList>()->set_rows(rows);
    column->add<LevelBar>(7, 1500, 2500, 30);
    column->add<EmptyState>();
    frames(3);
    save("parts_lists_" + words.language);
    window->free();
  }
}

TEST_F(PartsSheet, drawn_controls) {
  Column* column = page(720, 1040);
  Row* dates = column->add<Row>();
  const std::vector<std::string> months{"May", "June", "July", "August", "September"};
  dates->add<WheelPicker>()->expand_x()->setup({12, 13, 14, 15, 16, 17, 18}, 15);
  dates->add<WheelPicker>()->expand_x()->setup({5, 6, 7, 8, 9}, 7, months);
  dates->add<WheelPicker>()->expand_x()->setup({1988, 1989, 1990, 1991, 1992}, 1988);
  for (double value : {0.0, 45.0, 100.0}) column->add<KitSlider>(0, 100, 1, value);
  ButtonSpinner::attach(column->add(button("Sign in", RED)))->visible(true);
  Row* narrow = column->add<Row>()->gap(GAP);
  for (const char* caption : {"×1", "160 ◆", "Collect all"}) {
    ButtonSpinner::attach(narrow->add(button(caption, GOLDEN))->expand_x())->visible(true);
  }
  Row* faces = column->add<Row>()->gap(GAP);
  for (const char* icon : ICONS) {
    Button* face = faces->add<Button>()->look("AvatarButton")->least({128, 128});
    CoverFace::fill(face, Texture::load(icon));
  }
  column->add<LoadingRows>(3, 92, theme().look("CardPanel").box("panel"));
  app->tree().frame(0.5);
  frames();
  save("parts_drawn");
}

TEST_F(PartsSheet, modal_cards) {
  for (const Words& words : LANGUAGES) {
    messages().set_language(words.language);
    page(720, 1280);
    auto* card = window->add<ModalCard>();
    const auto show = [&](const ModalCardData& data, const char* name) {
      card->show_card(data);
      app->tree().frame(0.2);  // until it has appeared
      frames();
      save("parts_" + std::string(name) + "_" + words.language);
    };
    show(ModalCard::confirm_card("x", words.question, words.body, words.yes), "question");
    show({.id = "chest_rare",
          .title = words.rows[3],
          .icon = "items/chest_rare/icon.png",
          .body = words.body,
          .rewards = UiItems::bundle(BUNDLE),
          .note = words.row_notes[1],
          .action = words.claim,
          .role = GOLDEN},
         "reward");
    show({.title = words.rows[2],
          .tile = false,
          .input = "",
          .input_max = 16,
          .placeholder = words.rows[0],
          .action = words.yes,
          .role = GREEN},
         "input");
    app->resize(2560, 1440);
    show({.id = "steel",
          .title = words.rows[2],
          .icon = ICONS[0],
          .body = words.body,
          .action = words.claim},
         "wide");
    window->free();
  }
}

}  // namespace
}  // namespace kelbrin
