// Web requests against a small server in the same thread.
#include "transport/http.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include "content/content_host.h"
#include "core/clock.h"

// The system's look-up, which takes long for one name.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints,
                           addrinfo** found) {
  if (name && std::string_view(name) == "slow.test") {
    sleep(3);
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
    for (int i = 0; i < 3000 && !transfer.answer.given(); ++i) {
      client.poll();
      host.poll();
      if (i > 50) usleep(1000);
    }
    const HttpAnswer* answer = transfer.answer.peek();
    return answer ? *answer : HttpAnswer{.not_started = -1};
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
  for (int i = 0; i < 1000 && !slow->answer.given(); ++i) {
    client.poll();
    usleep(1000);
  }
  ASSERT_TRUE(slow->answer.given());
  EXPECT_NE(slow->answer.peek()->result, 0);
}

TEST_F(HttpTest, a_name_that_takes_long_to_look_up_holds_up_no_frame) {
  double longest = 0;
  const auto timed = [&](const auto& call) {
    const double start = clock().steady();
    call();
    longest = std::max(longest, clock().steady() - start);
  };
  auto other = std::make_unique<HttpClient>();
  const auto late = client.get("http://slow.test/", {.timeout = 0.1});
  const auto dropped = other->get("http://slow.test/");
  other->poll();
  for (int i = 0; i < 1000 && !late->answer.given(); ++i) {
    timed([&] { client.poll(); });
    usleep(1000);
  }
  EXPECT_TRUE(late->answer.given());
  timed([&] { other = nullptr; });
  EXPECT_LT(longest, 1.5);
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
