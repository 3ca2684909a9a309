#include "pages/guide_page.h"

#include "game/catalogue/features.h"
#include "game/catalogue/guide.h"
#include "kit/page_parts.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

TextureRef picture(const GuideTopic& topic) {
  return Texture::exists(topic.icon) ? Texture::load(topic.icon) : nullptr;
}

}  // namespace

Text GuidePage::info_text() const {
  return "Everything in the game is described here. Tap a topic to read it; \"back\" returns to "
         "the "
         "list."_t;
}

void GuidePage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  const std::string wanted = params.text("topic");
  body_->open(Guide::has(wanted) ? wanted : std::string());
}

bool GuidePage::go_back() {
  return body_->back_to("");
}

void GuidePage::add_topic(Element* place, std::string_view id, Text note) {
  const GuideTopic& topic = *Guide::topic(id);
  place->add(list_button(picture(topic), topic.title, std::move(note)))
      ->on_press(id, [this](const auto& id) { body_->enter(id); });
}

void GuidePage::show_topics() {
  title_changed("Handbook"_t);
  body_->column()->add(remark("Everything about the game, by topic."_t, DIM));
  Column* topics = list(body_->column());
  for (const GuideTopic& topic : Guide::TOPICS) add_topic(topics, topic.id);
}

void GuidePage::fill() {
  const GuideTopic* topic = Guide::topic(body_->view());
  if (!topic) return show_topics();
  title_changed(topic->title);
  Column* about = card(body_->column());
  Row* head = about->add(row());
  if (TextureRef icon = picture(*topic)) head->add(UiKit::icon(std::move(icon), 96));
  head->add(label(topic->title, 30, TEXT, true))->font(Font::bold())->expand_x();

  if (!Features::on(topic->feature)) {
    about->add(label("This part of the game is not open yet."_t, 24, GOLD, true));
  }
  constexpr std::string_view BLANK_LINE = "\n\n";
  const bool online = game().core.shared_world && !topic->text_online.empty();
  const std::string text(messages().text(online ? topic->text_online : topic->text));
  for (size_t from = 0; from < text.size();) {
    const size_t end = std::min(text.find(BLANK_LINE, from), text.size());
    if (end > from) about->add(label(text.substr(from, end - from), 24, TEXT, true));
    from = end + BLANK_LINE.size();
  }

  const size_t next = static_cast<size_t>(topic - Guide::TOPICS.data()) + 1;
  if (next < Guide::TOPICS.size()) {
    add_topic(list(body_->column()), Guide::TOPICS[next].id, "Next topic"_t);
  }
  body_->decide("‹ All topics"_t, DARK)->on_press([this] { go_back(); });
}

}  // namespace kelbrin
