// Requests by the page's fetch.
#include <utility>

#include "core/browser_page.h"
#include "core/clock.h"
#include "core/json.h"
#include "transport/http.h"

namespace kelbrin {

namespace {
constexpr int NO_ANSWER = 7;  // of the transfer's results: no connection
}

// `since` and `before` mark the start of a stretch of time and the bytes that had come by then;
// `take_done` judges the speed from there.
struct HttpClient::Request {
  PageLink link;
  double patience;
  double since = clock().steady();  // from then on the bytes are counted
  int64_t before = 0;               // those that had come until then
  std::shared_ptr<HttpTransfer> transfer = std::make_shared<HttpTransfer>();
};

// Defaulted here and not in the header, because the vector of requests needs the whole `Request`
// to destroy them.
HttpClient::HttpClient() = default;
HttpClient::~HttpClient() = default;

std::shared_ptr<HttpTransfer> HttpClient::begin(std::string_view url, const std::string* body,
                                                const HttpOptions& options) {
  Dict headers;
  for (const auto& [name, value] : options.headers) headers.set(name, value);
  const int link =
      page_open_request(body ? "POST" : "GET", std::string(url).c_str(), to_json(headers).c_str(),
                        body ? body->data() : nullptr, body ? static_cast<int>(body->size()) : 0,
                        options.timeout, static_cast<double>(options.most_bytes));
  // A post gets its whole `timeout` as patience, so slowness cannot end it any sooner.
  requests_.push_back(std::unique_ptr<Request>(
      new Request{PageLink(link), body ? options.timeout : options.patience}));
  return requests_.back()->transfer;
}

HttpClient::Done HttpClient::take_done() {
  Done done;
  std::erase_if(requests_, [&](const auto& request) {
    PageLink& link = request->link;
    const auto received = static_cast<int64_t>(page_link_received(link.number()));
    request->transfer->received_ = received;
    if (link.state() != 2) {
      const double now = clock().steady(), waited = now - request->since;
      if (waited < request->patience) return false;
      // The bytes wanted grow with the time that has really passed. With a patience of 10 s, a
      // look after 12 s wants 1500 * 12 = 18000 bytes: if they came, a new stretch begins,
      // otherwise the request ends with `SILENCE`.
      if (static_cast<double>(received - request->before) >=
          static_cast<double>(HttpOptions::NEXT_TO_NOTHING) * waited) {
        request->since = now;
        request->before = received;
        return false;
      }
      done.emplace_back(request->transfer, HttpAnswer{.result = HttpAnswer::SILENCE});
      return true;
    }
    auto body = link.next();
    // Without a body the result is `NO_ANSWER` and the text empty, whatever the status. Members
    // are initialised in their order, so `result` looks at `body` before it is moved away.
    done.emplace_back(request->transfer, HttpAnswer{.result = body ? 0 : NO_ANSWER,
                                                    .status = page_link_status(link.number()),
                                                    .body = std::move(body).value_or("")});
    return true;
  });
  return done;
}

}  // namespace kelbrin
