// Messages on data channels, whole and in parts.
#include "transport/rtc_frames.h"

#include <gtest/gtest.h>

namespace kelbrin {
namespace {

struct Sent {
  RtcChannel channel;
  std::string bytes;
  bool binary;
};
std::vector<Sent> sent(const std::string& text, bool fast) {
  std::vector<Sent> all;
  rtc_split(text, fast, [&](RtcChannel channel, std::string_view bytes, bool binary) {
    all.push_back({channel, std::string(bytes), binary});
  });
  return all;
}

TEST(RtcFrames, long_messages_travel_in_parts_on_the_reliable_channel) {
  struct Case {
    size_t length;
    bool fast;
    std::vector<size_t> pieces;
  };
  for (const Case& row : std::vector<Case>{{60000, false, {60000}},
                                           {60000, true, {60000}},
                                           {60001, true, {60001, 2}},
                                           {120000, false, {60001, 60001}}}) {
    const std::string text(row.length, 'x');
    const auto all = sent(text, row.fast);
    std::vector<size_t> pieces;
    std::string parts, joined;
    for (const Sent& piece : all) {
      pieces.push_back(piece.bytes.size());
      EXPECT_EQ(piece.binary, all.size() > 1);
      EXPECT_EQ(piece.channel,
                row.fast && all.size() == 1 ? RtcChannel::FAST : RtcChannel::RELIABLE);
      std::string message = piece.bytes;
      if (rtc_join(message, parts)) joined = message;
    }
    EXPECT_EQ(pieces, row.pieces) << row.length;
    EXPECT_EQ(joined, text);
  }
}

TEST(RtcFrames, endless_parts_are_dropped) {
  for (const size_t most : {64 << 10, 4 << 20}) {  // of a server and of a client
    std::string parts;
    for (int i = 0; i < 100; ++i) {
      std::string part = "+" + std::string(60000, 'x');
      EXPECT_FALSE(rtc_join(part, parts, most));
      EXPECT_LE(parts.size(), most);
    }
  }
}

TEST(RtcFrames, only_dictionaries_behind_the_prefix_are_signals) {
  EXPECT_TRUE(rtc_parse(rtc_signal({{"start", true}})).flag("start"));
  for (const char* text : {"{\"start\":true}", "rtc:[1]", "rtc:", "rtc:{", ""}) {
    EXPECT_TRUE(rtc_parse(text).empty()) << text;
  }
}

}  // namespace
}  // namespace kelbrin
