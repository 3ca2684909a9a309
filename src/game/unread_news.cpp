#include "game/unread_news.h"

#include <algorithm>

namespace kelbrin::UnreadNews {

namespace {

constexpr size_t MOST = 4;

// What ends by itself matters least, a loss that no letter tells most.
int worth(const View<NewsItem>& item) {
  if (item.has("until")) return 0;
  return item.view("kind") == "loss" && !item.has("target") ? 2 : 1;
}

}  // namespace

bool is_over(const View<NewsItem>& item, double now) {
  return item.has("until") && item.num("until") <= now;
}

void thin_out(std::vector<View<>>& news, double now) {
  std::erase_if(news, [now](const View<NewsItem>& item) { return is_over(item, now); });
  while (news.size() > MOST) news.erase(std::ranges::min_element(news, {}, worth));  // the oldest
}

}  // namespace kelbrin::UnreadNews
