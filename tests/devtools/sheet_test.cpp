// The developer sheet as a developer uses it: every tab opened, every control moved once, and the
// values found where the game reads them.
#include "content/element_ramps.h"
#include "dev_app.h"
#include "devtools/map_point.h"
#include "devtools/theme_tune.h"
#include "draw/shader.h"
#include "duel/duel_balance.h"
#include "engine/theme.h"
#include "fields/water_look.h"
#include "kit/ui_kit.h"

namespace kelbrin {
namespace {

class SheetTest : public DevApp {
 protected:
  void TearDown() override {
    if (DevSheet::open()) DevSheet::toggle();
    DuelBalance::apply({});
    IsoV2WaterLook::current().reset();
    DevThemeTune::reset();
    Elements::reset_ramps();
    shader_globals() = {};
    DevApp::TearDown();
  }
  // A row's own button or switch.
  Control& part(Element& view, std::string_view name) {
    auto* found = view.find<Control>(name);
    EXPECT_TRUE(found) << name;
    return *found;
  }
  void move(const DevSlider& row, Element& view) {
    SCOPED_TRACE(row.title);
    const double before = row.get(), height = static_cast<Control&>(view).size().y;
    press(part(view, before < row.greatest ? "More" : "Less"));
    EXPECT_EQ(static_cast<Control&>(view).size().y, height) << "another row comes under the finger";
    EXPECT_NE(row.get(), before);
    EXPECT_GE(row.get(), row.least);
    EXPECT_LE(row.get(), row.greatest);
    if (nearly_equal(row.get(), row.base())) return;
    press(part(view, "Reset"));
    EXPECT_TRUE(nearly_equal(row.get(), row.base()));
    ++moved_;
  }
  void move(const DevColor& row, Element& view) {
    SCOPED_TRACE(row.title);
    if (!row.open) press(part(view, "Swatch"));
    const Color before = row.get();
    const auto sliders = view.all_below<KitSlider>();
    ASSERT_EQ(sliders.size(), 3u);
    sliders[1]->set_value(before.g > 0.5 ? 0.1 : 0.9);
    EXPECT_NE(row.get(), before);
    press(part(view, "Reset"));
    EXPECT_EQ(row.get(), row.base());
    ++moved_;
  }
  void move(const DevToggle& row, Element& view) {
    SCOPED_TRACE(row.title);
    const bool before = row.get();
    for (const bool expected : {!before, before}) {
      press(*view.all_below<DevSwitch>().front());
      EXPECT_EQ(row.get(), expected);
    }
    ++moved_;
  }
  void move(const DevChoice& row, Element& view) {
    const double before = row.get();
    const auto buttons = view.all_below<Button>();
    for (size_t i = 0; i < buttons.size(); ++i) {
      SCOPED_TRACE(row.options[i].first);
      press(*buttons[i]);
      EXPECT_TRUE(nearly_equal(row.get(), row.options[i].second));
    }
    row.set(before);
    ++moved_;
  }
  template <class Other>
  void move(const Other&, Element&) {}

  void move_all(const std::vector<DevRow>& rows, DevList& list) {
    ASSERT_EQ(list.child_count(), rows.size());
    for (size_t i = 0; i < rows.size(); ++i) {
      Element& view = *list.children()[i];
      std::visit([&](const auto& row) { move(row, view); }, rows[i]);
    }
  }
  DevList* shown_list() {
    for (DevList* list : DevSheet::open()->all_below<DevList>()) {
      if (list->seen()) return list;
    }
    return nullptr;
  }
  int moved_ = 0;
};

TEST_F(SheetTest, every_control_of_every_tab_reaches_the_game_and_can_be_put_back) {
  DevSheet& sheet = open_sheet();
  press(*sheet.all_below<DevGrip>().front());
  frames(30);
  for (const DevTab& tab : dev_tabs()) {
    SCOPED_TRACE(tab.id);
    press(part(sheet, tab.id));
    EXPECT_EQ(sheet.tab(), tab.id);
    if (tab.id == "item") {
      const IsoObject& drill = field->scenery()->objects.front();
      sheet.items().pick(MapPoint::frame_of(drill).centre());
      EXPECT_FALSE(sheet.items().chosen().empty());
    }
    for (const DevChip& chip : tab.chips(sheet)) {
      SCOPED_TRACE(chip.title);
      Element* page = sheet.find(std::string(tab.id) + "Page");
      for (Button* choose : page->all_below<Button>()) {
        if (!chip.title.empty() && choose->text().value() == chip.title) press(*choose);
      }
      ASSERT_TRUE(shown_list());
      move_all(chip.rows(), *shown_list());
    }
    save(std::string(tab.id));
  }
  EXPECT_GT(moved_, 300);
  // Everything has been put back.
  for (const DevTab& tab : dev_tabs()) EXPECT_EQ(tab.payload().count, 0) << tab.id;
}

TEST_F(SheetTest, numbers_are_found_where_the_game_reads_them) {
  DevSheet& sheet = open_sheet();
  const auto set = [&](std::string_view tab, std::string_view chip, std::string_view title,
                       double value) {
    sheet.select_tab(tab);
    for (const DevTab& row : dev_tabs()) {
      if (row.id != tab) continue;
      for (const DevChip& part : row.chips(sheet)) {
        if (part.title != chip) continue;
        for (const DevRow& entry : part.rows()) {
          const auto* slider = std::get_if<DevSlider>(&entry);
          if (slider && slider->title == title) return slider->set(value);
        }
      }
    }
    FAIL() << title;
  };
  const auto tables = DuelBalance::tables();
  const std::string tank = dev_tabs()[6].chips(sheet)[0].title;
  set("balance", tank, "Прочность", 222);
  EXPECT_EQ(DuelBalance::tables()->tanks[0].hp, 222);
  EXPECT_NE(tables->tanks[0].hp, 222) << "a fight keeps the numbers that it began with";
  set("view", "", "Сила теней", 0.8);
  EXPECT_FLOAT_EQ(shader_globals().world_shadow, 0.8f);
  set("falls", "Форма", "Спуск: тень провала до, клеток", 1.25);
  EXPECT_EQ(IsoV2Tune::num("falls", "GAP", 0.55), 1.25);
  set("ui", "Кнопки", "Поля по бокам", 33);
  EXPECT_EQ(UiKit::button("x", UiKit::RED)->look_box("normal")->margin.left, 33);
  set("water", "Рябь", "Скорость", 5);
  const auto water = root().find("Water")->all_below<Element>();
  ASSERT_FALSE(water.empty());
  EXPECT_EQ(water.front()->material()->number("ripple_speed"), 5);
}

// The server judges what "Применить" sends; a slider it refuses would be of no use.
TEST_F(SheetTest, servers_take_every_number_that_a_slider_can_reach) {
  DevSheet& sheet = open_sheet("balance");
  int sliders = 0;
  for (const DevChip& chip : dev_tabs()[6].chips(sheet)) {
    for (const DevRow& row : chip.rows()) {
      const auto* slider = std::get_if<DevSlider>(&row);
      if (!slider) continue;
      for (const double value : {slider->least, slider->greatest}) {
        slider->set(value);
        EXPECT_EQ(DuelBalance::problem(DuelBalance::diff()), "") << chip.title << slider->title;
      }
      slider->set(slider->base());
      ++sliders;
    }
  }
  EXPECT_GT(sliders, 100);
}

TEST_F(SheetTest, closing_keeps_what_was_tuned_and_opening_remembers_the_place) {
  open_sheet("balance");
  press("Огонь");
  DuelBalance::set_value("shot", "shot", "pad", 1);
  press(part(*DevSheet::open(), "DevClose"));
  EXPECT_FALSE(DevSheet::open());
  EXPECT_EQ(DuelBalance::value("shot", "shot", "pad"), 1);
  DevSheet::toggle();
  frames();
  EXPECT_EQ(DevSheet::open()->tab(), "balance");
  ASSERT_TRUE(button("Отправить вкладку (1)"));
  EXPECT_TRUE(shown_list()->children()[0]->all_below<Label>().front()->text().value().starts_with(
      "Цвет меняется"));
  tree().input().key(Key::ESCAPE), frames();
  EXPECT_FALSE(DevSheet::open());

  set_command_line(CommandLine({"--clean"}));
  DevSheet::toggle();
  EXPECT_FALSE(DevSheet::open());
  set_command_line({});
  IsoV2Tune::enabled = false;
  DevSheet::toggle();
  EXPECT_FALSE(DevSheet::open());
}

TEST_F(SheetTest, hints_open_and_close_by_their_sign_in_every_view) {
  for (const auto& [width, height] : {std::pair{1560, 720}, {720, 1280}, {1560, 720}}) {
    app->resize(width, height);
    open_sheet("view");
    frames();
    press(*DevSheet::open()->all_below<DevGrip>().front());
    frames(30);
    const Rect view{0, 0, tree().view_size().x, tree().view_size().y};
    const auto said = [&]() -> Label* {
      for (Label* label : DevSheet::open()->all_below<Label>()) {
        if (label->seen() && label->text().value() == dev_hint("view_mode")) return label;
      }
      return nullptr;
    };
    Control& sign = part(*shown_list(), "Hint");
    press(sign);
    ASSERT_TRUE(said()) << width;
    EXPECT_TRUE(view.encloses(said()->view_rect())) << width;
    save("hint_" + std::to_string(width));
    press(sign);
    EXPECT_FALSE(said()) << width;
  }
}

TEST_F(SheetTest, the_grip_pulls_it_up_and_down) {
  DevSheet& sheet = open_sheet();
  Control& grip = *sheet.all_below<DevGrip>().front();
  const auto pull = [&](double way) {
    const Vec2 at = grip.view_rect().centre();
    tree().input().button(at, true), frames(1);
    tree().input().motion(at + Vec2{0, way}), frames(1);
    tree().input().button(at + Vec2{0, way}, false), frames(30);
    return grip.view_rect().y < tree().view_size().y / 3;
  };
  EXPECT_TRUE(pull(-200));
  EXPECT_FALSE(pull(200));
  EXPECT_TRUE(pull(5));
  EXPECT_FALSE(pull(-5));
}

TEST_F(SheetTest, what_destroys_a_game_needs_two_presses_in_time) {
  open_sheet("game");
  const int64_t gold = int64_t(game().core.res("gold"));
  const auto press_new = [&] {
    press(button("Новая игра с нуля") ? "Новая игра с нуля"
                                      : "Точно? Нажмите ещё раз — прогресс сотрётся");
  };
  press_new();
  frames(5 * 60);
  press_new();
  EXPECT_EQ(int64_t(game().core.res("gold")), gold);
  press_new();
  EXPECT_LT(int64_t(game().core.res("gold")), gold);
}

TEST_F(SheetTest, taps_on_the_field_belong_to_the_tabs_that_want_them) {
  DevSheet& sheet = open_sheet("item");
  EXPECT_TRUE(FieldCamera::tap_hook);
  sheet.select_tab("view");
  EXPECT_FALSE(FieldCamera::tap_hook);
  sheet.select_tab("service");
  EXPECT_FALSE(FieldCamera::tap_hook);
  sheet.put_marks(true);
  for (const double x : {0.0, 34.0, 30.0}) {
    const Vec2 at = tree().view_size() / 2 + Vec2{x, -200};
    FieldCamera::tap_hook(tree().camera_transform().inverse() * at);
  }
  EXPECT_EQ(sheet.marks()->marks_count(), 2u);
  press("Убрать последнюю пометку");
  EXPECT_EQ(sheet.marks()->marks_count(), 1u);
  EXPECT_TRUE(button("Отправить вкладку (1)"));
  save("marks");
  sheet.select_tab("view");
  EXPECT_FALSE(FieldCamera::tap_hook);
  DevSheet::toggle();
  frames();
  EXPECT_FALSE(root().child("MarkPanel"));
}

TEST_F(SheetTest, marks_go_along_between_the_sheet_and_their_own_panel) {
  const auto panels = [this] { return root().all_below<IsoV2MarkPanel>(); };
  open_sheet("service").put_marks(true);
  FieldCamera::tap_hook({});
  press("Пометки без этого листа");
  EXPECT_FALSE(DevSheet::open());
  ASSERT_EQ(panels().size(), 1u);
  EXPECT_EQ(panels()[0]->marks_count(), 1u);
  EXPECT_TRUE(FieldCamera::tap_hook);
  open_sheet("service").put_marks(true);
  frames();
  EXPECT_EQ(panels().size(), 1u) << "two would lie over each other";
  EXPECT_EQ(DevSheet::open()->marks()->marks_count(), 1u);
}

TEST_F(SheetTest, resetting_puts_every_store_back) {
  DevSheet& sheet = open_sheet("service");
  press("Сбросить все настройки (0)");
  EXPECT_FALSE(button("Сбросить"));
  DuelBalance::set_value("shot", "shot", "pad", 1);
  IsoV2Tune::set_num("falls", "GAP", 1, 0.55);
  IsoV2Tune::set_shift("kind:tree", {3, 0});
  IsoV2WaterLook::current().set_value("base", "ripple_speed", 7.0);
  DevThemeTune::set_value("TabCell", DevThemeTune::Knob::RADIUS, 3.0);
  sheet.refresh();
  press("Сбросить все настройки (5)");
  press("Сбросить");
  for (const DevTab& tab : dev_tabs()) EXPECT_EQ(tab.payload().count, 0) << tab.id;
  EXPECT_FALSE(user_files().exists(IsoV2Tune::USER));
}

}  // namespace
}  // namespace kelbrin
