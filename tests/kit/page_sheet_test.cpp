// Pictures of pages made of the kit's pieces, upright and wide, in both languages, to be looked at:
// pictures/page_*.png.
#include "engine/text_field.h"
#include "game/i18n.h"
#include "kit/amount_row.h"
#include "kit/chat_row.h"
#include "kit/level_bar.h"
#include "kit/lists.h"
#include "kit/page_body.h"
#include "kit/page_parts.h"
#include "kit/selectors.h"
#include "kit/spread.h"
#include "kit/timer_bar.h"
#include "kit_app.h"

namespace kelbrin {
namespace {

using namespace UiKit;

// Builds four sample pages from the kit's pieces and saves a picture of each in three shapes. Each
// page is a function that fills the parts of a PageBody with fixed sample values. The test at the
// end sets language and size, has a body call that function, runs three frames, saves and frees
// the window. It compares nothing; the pictures are for the eye.
std::unique_ptr<Picture> art(std::string_view path, double size) {
  return icon(Texture::load(path), size);
}

// Cards are made in the side or the column first and then filled through the pointer that card()
// returns. decide() puts its buttons into the foot, so they do not scroll with the rest.
void building(PageBody& body) {
  Column* about = card(body.side(), GAP_TIGHT);
  about->add(art("base/art/buildings/hq_t2.png", 300))->fit_x(Fit::CENTRE);
  about->add(title_row("HQ"_t, I18n::fmt("Lv. %d → %d"_t, {21, 22}), GOLD, 30));
  about->add(
      label("Maps, field telephones and the last working coffee machine: no building on the "
            "base can outgrow its HQ."_t,
            22, DIM, true));
  Column* page = body.column();
  page->add(heading("Effect"_t));
  Column* effect = card(page, GAP_TIGHT);
  effect->add(pair("Building level cap"_t, "21 → 22", TEXT));
  effect->add(pair("Building power"_t, "52 920", TEXT));
  page->add(heading("Requirements"_t));
  Column* needs = card(page, GAP_TIGHT);
  // Only the unmet requirement gets a button, added to the row that requirement() returns, so both
  // kinds can be compared.
  needs->add(requirement(false, I18n::fmt("%s Lv. %d"_t, {"Tank Factory", 21})))
      ->add(small_button("Go"_t, GREEN));
  needs->add(requirement(true, I18n::fmt("%s Lv. %d"_t, {"Power Plant", 21})));
  page->add(heading("Cost"_t));
  Column* cost = card(page, GAP_TIGHT);
  cost->add(pair("Time"_t, "3h 24m", TEXT));
  // The time left is a constant, so the bar stands at 40 of 100 in each run and does not finish.
  cost->add<TimerBar>(100, [] { return 40.0; });
  cost->add(button(I18n::fmt("Buy the missing for %d ◆"_t, {156}), GOLDEN, {0, CONTROL_H}, 24));
  page->add(
      remark("All builders are busy. A second builder comes with VIP 2 or the \"Second "
             "builder\" item."_t));
  body.decide(I18n::fmt("Instant · %d ◆"_t, {104}), GOLDEN);
  // Disabled in line with the remark above, so the sheet also has a button in that state.
  body.decide("Upgrade"_t, LIGHT)->disabled(true);
}

// Shows both ways to make an AmountRow: four rows with a Troop inside a card, and one with numbers
// alone straight in the column.
void march(PageBody& body) {
  Column* target =
      head_card(body.side(), {.title = I18n::fmt("%s · Lv. %d"_t, {"Raider camp", 14})});
  target->add(pair("Raider power"_t, "2 840", LACK));
  target->add(pair("One-way trip"_t, "00:02:36", TEXT));
  Column* troops = card(body.column(), GAP_TIGHT);
  Row* head = troops->add(row(GAP_TIGHT));
  // The label takes the spare width and so pushes both buttons to the end of the line.
  head->add(label("Troops"_t, 26))->font(Font::bold())->expand_x();
  head->add(small_button("Auto"_t));
  head->add(small_button("Clear"_t));
  for (const char* id : {"inf_4", "inf_3", "tank_3", "art_2"}) {
    // Only the icon changes with the id, as in units/troops/inf_4/icon.png; name and numbers are
    // the same in the four rows.
    troops->add<AmountRow>(
        AmountRow::Troop{Texture::load("units/troops/" + std::string(id) + "/icon.png"),
                         "Grenadier"_t, I18n::fmt("%s · have %s"_t, {"", 240})},
        240, 184);
  }
  Column* sum = card(body.column(), GAP_TIGHT);
  sum->add(pair("Soldiers in squad"_t, "500 / 500"));
  sum->add(pair("Battle forecast"_t, I18n::fmt("victory, ~%s wounded"_t, {34}), OK));
  body.column()->add<AmountRow>(1, 120, 75);
  body.decide("March"_t, RED);
}

void alliance(PageBody& body) {
  Column* about = head_card(
      body.side(), {.title = "[STL] Steel Dawn", .picture = art("ui/emblem/storm_gear.png", 140)});
  about->add(pair("Leader"_t, "Granite", TEXT));
  about->add(pair("Alliance power"_t, "1 284 300", TEXT));
  about->add(pair("Your rank"_t, "R3 · Veteran", TEXT));
  about->add(pair("Your alliance points"_t, "3 480"));
  body.side()->add<LevelBar>(6, 1240, 2000, 20);
  Spread* tiles = body.column()->add<Spread>(280);
  // The last argument is 2, 5 and -1, and the fourth tile leaves it out, so the sheet shows a tile
  // with each.
  tiles->add(
      wide_tile(Texture::load("ui/hud_icons_actions/activity.png"), "Rallies"_t, {}, 104, 2));
  tiles->add(wide_tile(Texture::load("items/builder_48h/icon.png"), "Help"_t, {}, 104, 5));
  tiles->add(wide_tile(Texture::load("items/xp/icon.png"), "Tech"_t, {}, 104, -1));
  tiles->add(wide_tile(Texture::load("ui/hud_icons/chat.png"), "Chat"_t));
  TileRow item{.id = "speed_1h",
               .title = "Speedup 1h",
               .icon = "items/speed/icon.png",
               .count = "×3",
               .tag = "1h",
               .note = "Have: 3 · cuts 1h"};
  // item_row() returns the row it has added, so the two buttons land on the line of the item.
  Row* row = item_row(body.column(), item);
  row->add(small_button("×1"));
  row->add(small_button("×2", GREEN));
  body.column()->add<EmptyState>("No wounded."_t);
}

// Puts the tabs in the head and the text field in the foot, so only the messages scroll.
void chat(PageBody& body) {
  using enum ChatRow::Side;
  auto* tabs = body.head()->add<TabStrip>();
  tabs->set_items({{"world", "World"_t}, {"alliance", "Alliance"_t}, {"private", "Private"_t}});
  tabs->set_badge("alliance", -1);
  Column* log = body.column()->gap(14);
  const auto face = [](const char* name) {
    return TileRow{.id = name, .title = name, .texture = Chrome::avatar(name)};
  };
  log->add(chat_mark("18:02"));
  log->add<ChatRow>(THEIRS, face("Boar"), "[WLF] Boar",
                    "Fort at the river is back. Level 24, who brings artillery?");
  log->add<ChatRow>(THEIRS, face("Vega"), "Vega", "My guns are home in 5 minutes");
  // Own lines come without a name. Long and short texts, down to a bare ok, show how the bubble
  // follows its text.
  log->add<ChatRow>(MINE, face("Kestrel"), "",
                    "I take 400 tanks. Start the rally when Vega is ready");
  log->add<ChatRow>(
      MENTION, face("Granite"), "[STL] Granite",
      "@Kestrel good, wait for my call. Everybody else: keep your shields up tonight, "
      "somebody is raiding north of the ore fields");
  log->add<ChatRow>(MINE, face("Kestrel"), "", "ok");
  Row* say = body.foot()->add(row(10));
  say->add<TextField>()->placeholder("Tap to type"_t)->expand_x();
  say->add(small_button("➤", LIGHT));
}

using PageSheet = KitApp;

TEST_F(PageSheet, pages_made_of_the_kits_pieces) {
  struct Shape {
    const char* name;
    const char* language;
    int width, height;
  };
  const std::pair<const char*, void (*)(PageBody&)> pages[] = {
      {"building", building}, {"march", march}, {"alliance", alliance}, {"chat", chat}};
  for (const Shape& shape :
       {Shape{"en", "en", 720, 1560}, {"ru", "ru", 720, 1560}, {"wide", "ru", 1560, 720}}) {
    // Language and size come before the page is built, so its texts and layout are made for them.
    messages().set_language(shape.language);
    app->resize(shape.width, shape.height);
    for (const auto& [name, fill] : pages) {
      Panel* window = root().add<Panel>()->look("OverlayPage")->fill();
      PageBody* body = nullptr;
      // The filler holds body by reference and would read null if it ran inside add(); it first
      // runs in open(), when body is set.
      body = window->add<PageBody>([&] { fill(*body); });
      body->open();
      frames(3);
      save("page_" + std::string(name) + "_" + shape.name);
      // Without this the window would stay in the tree and be drawn along with the next page.
      window->free();
    }
  }
}

}  // namespace
}  // namespace kelbrin
