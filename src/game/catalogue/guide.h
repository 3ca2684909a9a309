// The handbook: topics in reading order, and which topic explains which page.
#pragma once

#include <array>
#include <string_view>

#include "core/message_id.h"
#include "game/catalogue/pages.h"

namespace kelbrin {

struct GuideTopic {
  std::string_view id;
  MessageId title;
  std::string_view icon;
  MessageId text;                 // paragraphs parted by blank lines
  MessageId text_online = {};     // where the shared world has other rules
  std::string_view feature = {};  // that it tells of, when a build may lack it
};

namespace Guide {

extern const std::array<GuideTopic, 19> TOPICS;

// Null when there is none.
const GuideTopic* topic(std::string_view id);
bool has(std::string_view id);
// The topic that explains a page; empty when none does.
std::string_view topic_of_screen(PageName page);

}  // namespace Guide
}  // namespace kelbrin
