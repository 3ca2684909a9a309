// Web requests against a small server in the same thread.
#include "transport/http.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include "content/content_host.h"
#include "wait.h"

// The system's look-up. For one name it takes until nobody waits for it any more, or for ever.
static std::atomic<bool> let_go = false, waited_for = false;
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints,
                           addrinfo** found) {
  if (name && std::string_view(name) == "slow.test") {
    for (int i = 0; i < 5000 && !let_go; ++i) usleep(1000);
    if (!let_go) waited_for = true;
    return EAI_AGAIN;
  }
  static const auto system =
      reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  return system(name, service, hints, found);
}

namespace kelbrin {
namespace {

class HttpTest : public testing::Test {
 protected:
  HttpAnswer finish(const HttpTransfer& transfer) {
    const bool given = wait_until([&] { return transfer.answer.given(); },
                                  [this] {
                                    client.poll();
                                    host.poll();
                                    usleep(100);
                                  });
    return given ? *transfer.answer.peek() : HttpAnswer{.not_started = -1};
  }
  ContentHost host;
  HttpClient client;
};

TEST_F(HttpTest, three_separate_outcomes) {
  host.pages["/page"] = std::string(100000, 'x');
  const auto page = client.get(host.url + "/page");
  const HttpAnswer good = finish(*page);
  EXPECT_TRUE(good.ok());
  EXPECT_EQ(good.body.size(), 100000u);
  EXPECT_EQ(page->received(), 100000);

  const HttpAnswer missing = finish(*client.get(host.url + "/nothing"));
  EXPECT_EQ(missing.result, 0);
  EXPECT_EQ(missing.status, 404);
  EXPECT_NE(finish(*client.get("file:///etc/passwd")).result, 0);
  EXPECT_NE(finish(*client.get("http://127.0.0.1:1/")).result, 0);
  host.cut_off = "/page";
  EXPECT_FALSE(finish(*client.get(host.url + "/page")).ok());
}

TEST_F(HttpTest, limits_end_a_transfer) {
  host.pages["/page"] = std::string(100000, 'x');
  const HttpAnswer large = finish(*client.get(host.url + "/page", {.most_bytes = 5000}));
  EXPECT_NE(large.result, 0);
  // Nobody answers.
  const auto slow = client.get(host.url + "/page", {.timeout = 0.1});
  ASSERT_TRUE(wait_until([&] { return slow->answer.given(); }, [this] { client.poll(); }));
  EXPECT_NE(slow->answer.peek()->result, 0);
}

// A host that only trickles is as good as silent; a slow one is not.
TEST_F(HttpTest, next_to_nothing_counts_as_silence) {
  host.pages["/page"] = std::string(12'000, 'x');
  const auto load = [this](int bytes_a_second) {
    host.bytes_a_second = bytes_a_second;
    return finish(*client.get(host.url + "/page", {.patience = 2})).result;
  };
  EXPECT_EQ(load(HttpOptions::NEXT_TO_NOTHING / 2), HttpAnswer::SILENCE);
  EXPECT_EQ(load(HttpOptions::NEXT_TO_NOTHING * 2), 0);
}

TEST_F(HttpTest, a_name_that_takes_long_to_look_up_holds_up_no_frame) {
  let_go = waited_for = false;
  auto other = std::make_unique<HttpClient>();
  const auto late = client.get("http://slow.test/", {.timeout = 0.1});
  const auto dropped = other->get("http://slow.test/");
  other->poll();
  EXPECT_TRUE(wait_until([&] { return late->answer.given(); }, [this] { client.poll(); }));
  other = nullptr;
  EXPECT_FALSE(waited_for);
  let_go = true;
}

TEST_F(HttpTest, reports_carry_headers_and_outlive_nobody) {
  host.pages["/mark"] = "thanks";
  const HttpOptions options{.headers = {{"X-Kelbrin-Id", "ann"}}};
  EXPECT_EQ(finish(*client.post(host.url + "/mark", "report", options)).body, "thanks");
  EXPECT_NE(host.last_request.find("X-Kelbrin-Id: ann"), std::string::npos);
  EXPECT_NE(host.last_request.find("POST /mark"), std::string::npos);
  auto short_lived = std::make_unique<HttpClient>();
  const auto dropped = short_lived->get(host.url + "/mark");
  short_lived->poll();
  short_lived = nullptr;
  EXPECT_FALSE(dropped->answer.given());
}

}  // namespace
}  // namespace kelbrin
