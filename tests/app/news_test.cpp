// The longest news are read to their end, in both languages and wherever the card stands.
#include <gtest/gtest.h>

#include "draw/text_layout.h"
#include "engine/app.h"
#include "game/i18n.h"
#include "game/lang.h"
#include "game/records.h"
#include "kit/services.h"
#include "shell/hud_layout.h"
#include "shell/news_banner.h"

namespace kelbrin {
namespace {

struct News {
  Message title, text;
  View<> loot;
};

std::vector<News> longest_news() {
  const View<> loot{{"gold", 123456}, {"steel", 65432}};
  const Value many = MessageArg::number(4870);
  const Message fort{"%s Lv. %d"_t, {MessageArg::message("Raider fortress"_t), 27}};
  const Value field = MessageArg::message("Oil patch"_t);
  const std::string name = "Great Peregrine";
  return {
      {"Rally victory! "_t + fort, "Your loot share is heading to base."_t, loot},
      {"Rally retreated: "_t + fort, {"Wounded: %s — they wait in the hospital."_t, {many}}, {}},
      {"Defeat: "_t + fort,
       {"The squad retreated. Wounded: %s — they wait in the hospital."_t, {many}},
       {}},
      {"Squad returned"_t, {"From %s: loot is in the warehouse."_t, {fort}}, loot},
      {"An ally holds the field"_t,
       {"An ally is gathering %s — the squad returns."_t, {Message("%s Lv. %d"_t, {field, 5})}},
       {}},
      {"No beds for the wounded"_t, {"%s of the squad's wounded died."_t, {many}}, {}},
      {"Defense held!"_t,
       {"%s repelled. Wounded: %s, killed: %s."_t, {"[NST] Peregrine", many, many}},
       {}},
      {"Squad driven off a field"_t,
       {MessageId::from_data("%s %s"),
        {Message("%s drove your squad off %s Lv. %d."_t, {name, field, 5}),
         Message("Wounded: %s."_t, {many})}},
       {}},
      {"A squad is marching on your base!"_t,
       {"%s Lv. %d reaches your base in %s."_t, {"[NST] Peregrine", 14, "12 min"}},
       {}}};
}

TEST(NewsCard, shows_whole_texts) {
  constexpr Vec2 VIEWS[] = {{720, 960}, {720, 1560}, {960, 720}, {1280, 720}, {1560, 720}};
  constexpr float SMALLEST = 0.75f;  // of its letters
  messages().load_packaged();
  const std::unique_ptr<App> app = App::open({.title = "news", .offscreen = true});
  ASSERT_TRUE(app && start_kit(app->tree()));
  for (const char* language : {"en", "ru"}) {
    lang().set_locale(language);
    for (const Vec2 view : VIEWS) {
      app->tree().view(view, 1);
      for (const HudPart part : {HudPart::NEWS, HudPart::PAGE_NEWS}) {
        for (const News& news : longest_news()) {
          Edit<NewsItem> item{{"kind", "info"}, {"loot", news.loot}};
          news.title.write(item, I18n::TITLE_FIELDS);
          news.text.write(item, I18n::NOTE_FIELDS);
          auto* banner = app->tree().root().add<NewsBanner>();
          banner->fit(hud_room(part, view, {}));
          banner->push(item.copy());
          app->tree().frame(0.01);
          for (const Label* label : banner->all_below<Label>()) {
            const std::string text(label->text().shown());
            TextStyle style = label->text_style();
            style.size *= SMALLEST;
            const TextLayout lines(text, style, {.width = float(label->size().x)});
            EXPECT_LE(lines.size().y, label->size().y + 1)
                << text << " " << view.x << " x " << view.y;
          }
          banner->free();
        }
      }
    }
  }
  lang().set_locale("en");
}

}  // namespace
}  // namespace kelbrin
