// News that wait for their reader: he is not called to what is over, and of all else he gets the
// few that matter most.
#pragma once

#include <vector>

#include "game/records.h"

namespace kelbrin::UnreadNews {

bool is_over(const View<NewsItem>& item, double now);
// Drops what is over, and then the least until so many are left as anybody reads.
void thin_out(std::vector<View<>>& news, double now);

}  // namespace kelbrin::UnreadNews
