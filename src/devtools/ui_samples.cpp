#include "devtools/ui_samples.h"

#include "core/clock.h"
#include "devtools/dev_sheet.h"
#include "engine/theme.h"
#include "game/catalogue/resources.h"
#include "kit/lists.h"
#include "kit/selectors.h"
#include "kit/ui_kit.h"
#include "pages/chat_log.h"

namespace kelbrin::UiSamples {

namespace {

struct Sample {
  const char *look, *text;
};
constexpr double HEIGHT = 76, HEADER = 72;

void caption(Column& box, const std::string& text) {
  box.add(UiKit::label(text, 18, DevLook::MUTED, true));
}

Button* add_button(Element& place, const Sample& sample, double height = HEIGHT) {
  auto* button = place.add<Button>(sample.text)->look(sample.look);
  button->least({0, height})->expand_x();
  return button;
}

Button* add_header_button(Row& row, const char* icon) {
  auto* button = row.add<Button>()->look("HeaderAction");
  button->icon(Texture::load(icon))->icon_side(Button::Icon::MIDDLE)->least({HEADER, HEADER});
  return button;
}

ChatLine said(const char* id, const char* author, const char* text, double ago) {
  ChatLine line;
  line.id = id;
  line.author = author;
  line.text = text;
  line.at = clock().unix_time() - ago;
  return line;
}

}  // namespace

void buttons(Column& box) {
  constexpr Sample BUTTONS[] = {
      {"ButtonPrimary", "В бой"}, {"ButtonAccent", "Забрать"}, {"ButtonSwitch", "Улучшить"},
      {"ButtonGo", "Ускорить"},   {"ButtonDark", "Отмена"},    {"ButtonNavy", "Плитка"},
      {"ButtonOutline", "Выйти"},
  };
  for (const Sample& sample : BUTTONS) {
    caption(box, sample.look);
    add_button(box, sample);
  }
  caption(box, "ButtonCta — «В бой» крупнее");
  add_button(box, {"ButtonCta", "НАЧАТЬ"}, 100);

  caption(box, "ButtonSelected (нажата) · ButtonPrimary выключена");
  Row* pair = box.add(UiKit::row(UiKit::GAP_TIGHT));
  pair->add<ToggleButton>("Выбрано")
      ->on(true)
      ->look("ButtonSelected")
      ->least({0, HEIGHT})
      ->expand_x();
  add_button(*pair, {"ButtonPrimary", "Нельзя"})->disabled(true);

  caption(box, "ButtonSwitchPic (выбрана) · ButtonNavyPic (UiKit.pic_button)");
  Row* pictures = box.add(UiKit::row(UiKit::GAP_TIGHT));
  for (const bool on : {true, false}) {
    pictures->add(UiKit::pic_button("Золото", Texture::load(Res::icon("gold")), on, {0, 140}))
        ->expand_x();
  }

  caption(box, "HeaderAction — шапка раздела: назад и «i» без подложки");
  Row* header = box.add(UiKit::row(UiKit::GAP_TIGHT));
  add_header_button(*header, "ui/icons/arrow_left.svg");
  header->add(UiKit::label("Раздел", 30))->align(TextAlign::CENTRE)->expand_x();
  add_header_button(*header, "ui/icons/info_circle.svg");
}

void headings(Column& box) {
  constexpr Sample HEADINGS[] = {
      {"HeadingRule", "лента, гаснущая к краям (сейчас в игре)"},
      {"HeadingAltA", "A — сплошная тёмная лента"},
      {"HeadingAltB", "B — золотые черты сверху и снизу"},
  };
  for (const Sample& sample : HEADINGS) {
    caption(box, std::string("UiKit.heading · ") + sample.look + " — " + sample.text);
    box.add(UiKit::heading("Задания дня"))->look(sample.look);
  }
  caption(box, "UiKit.section_title · SectionTitle + SectionRule (без фона)");
  box.add(UiKit::section_title("Main missions"));
}

void cards(Column& box) {
  caption(box, "UiKit.card + UiKit.pair");
  Column* card = UiKit::card(&box);
  card->add(UiKit::label("Средний танк", 26));
  card->add(UiKit::pair("Атака", "120"));
  card->add(UiKit::pair("Броня", "80", UiKit::OK));
  card->add(UiKit::pair("Нужно золота", "5 000", UiKit::LACK));

  caption(box, "Card · CardOn (выбранная)");
  Row* row = box.add(UiKit::row(UiKit::GAP_TIGHT));
  add_button(*row, {"Card", "Обычная"}, 96);
  add_button(*row, {"CardOn", "Выбрана"}, 96);

  caption(box, "Полосы · ExpProgress / TaskProgress / LoadingProgress (3 %, 55 %, 100 %)");
  for (const char* look : {"ExpProgress", "TaskProgress", "LoadingProgress"}) {
    for (const double share : {0.03, 0.55, 1.0}) {
      box.add<ProgressBar>(share, 1)->look(look)->least({0, 22});
    }
  }
}

void tabs(Column& box) {
  caption(box, "TabStrip · SectionTabOn / SectionTabOff");
  auto* strip = box.add<TabStrip>();
  strip->set_items({{"line", "Линия"}, {"fire", "Огонь"}, {"supply", "Обеспечение"}});
  strip->set_badge("fire", 3);
  caption(box, "Segmented · SegmentTrack / SegmentOff / SectionTabOn");
  box.add<Segmented>()->set_items(
      {{"all", "Все"}, {"private", "Приватный"}, {"group", "Групповой"}});
  caption(box, "TabCell (ячейка заданий)");
  add_button(box, {"TabCell", "Ежедневные"}, 64);
}

void chat(Column& box) {
  caption(box, "ChatLog · ChatBubble / ChatBubbleMine / ChatBubbleMention / ChatTime");
  ChatLine first = said("1", "Командир", "Кто в арену? Собираю отряд.", 900);
  ChatLine call = said("1a", "Командир", "@Я ты с нами?", 400);
  ChatLine mine = said("2", "Я", "Иду, жди минуту", 60);
  ChatLine joined = said("3", "", "Кто-то вступил в альянс", 30);
  call.mention = mine.mine = true;
  Panel* feed = box.add<Panel>()->look("ChatFeed")->pointer(Pointer::PASS);
  feed->add<ChatLog>()->set_lines({first, call, mine, joined});
}

void windows(Column& box, DevSheet& sheet) {
  caption(box, "ModalCard — окно «Точно?»");
  add_button(box, {"ButtonDark", "Открыть окно"})->on_press([&sheet] {
    ModalCardData window = ModalCard::confirm_card(
        {}, "Окно ModalCard", "Так выглядит окно подтверждения игры.", "Понятно");
    window.note = "Пояснение мелким шрифтом.";
    sheet.ask(window, [] {});
  });
  caption(box, "LoadingRows — строки, пока список грузится");
  constexpr double ROW = 92;
  const Look* row = theme().find("QuestRow");
  box.add<LoadingRows>(2, ROW, row ? row->box("panel") : nullptr);
}

}  // namespace kelbrin::UiSamples
