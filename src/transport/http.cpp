// Requests by libcurl's interface for many transfers at once.
#include "transport/http.h"

#include <algorithm>

#include <curl/curl.h>

namespace kelbrin {

namespace {

constexpr const char* PROTOCOLS = "http,https";
constexpr long MOST_REDIRECTS = 5;
// The header names this number without including curl; here the two are held together.
static_assert(HttpAnswer::SILENCE == CURLE_OPERATION_TIMEDOUT);

struct CurlLibrary {
  CurlLibrary() { curl_global_init(CURL_GLOBAL_DEFAULT); }
  ~CurlLibrary() { curl_global_cleanup(); }
};

}  // namespace

// One transfer. It stays at one address, because curl keeps pointers to it, to its headers and to
// the bytes of `sent`. Its handle must have left `multi_` before it is destroyed.
struct HttpClient::Request {
  ~Request() {
    curl_slist_free_all(headers);
    if (handle) curl_easy_cleanup(handle);
  }
  static size_t write(char* bytes, size_t size, size_t count, void* request_pointer) {
    auto& request = *static_cast<Request*>(request_pointer);
    const size_t length = size * count;
    // A body of exactly `most_bytes` still fits. Taking fewer bytes than offered makes curl fail
    // the transfer, so its result is not 0.
    if (request.body.size() + length > static_cast<size_t>(request.most_bytes))
      return 0;  // ends the transfer
    request.body.append(bytes, length);
    request.transfer->received_ = static_cast<int64_t>(request.body.size());
    return length;
  }

  CURL* handle = nullptr;
  curl_slist* headers = nullptr;
  std::string sent, body;
  int64_t most_bytes = 0;
  std::shared_ptr<HttpTransfer> transfer = std::make_shared<HttpTransfer>();
};

HttpClient::HttpClient() {
  // The first client starts curl for the whole process. The static is complete before that client
  // is, so even a static client is destroyed before curl's clean-up.
  static CurlLibrary library;
  multi_ = curl_multi_init();
}

HttpClient::~HttpClient() {
  // The order matters to curl: handles leave `multi_`, then they are cleaned up with their
  // requests, and `multi_` goes last.
  for (const auto& request : requests_) curl_multi_remove_handle(multi_, request->handle);
  requests_.clear();
  curl_multi_cleanup(multi_);
}

std::shared_ptr<HttpTransfer> HttpClient::begin(std::string_view url, const std::string* body,
                                                const HttpOptions& options) {
  auto request = std::make_unique<Request>();
  // Kept apart, since `request` dies on an early return and is moved away at the end.
  const auto transfer = request->transfer;
  request->most_bytes = options.most_bytes;
  request->handle = curl_easy_init();
  CURL* handle = request->handle;
  if (!handle) {
    transfer->answer.give({.not_started = CURLE_FAILED_INIT});
    return transfer;
  }
  curl_easy_setopt(handle, CURLOPT_URL, std::string(url).c_str());
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, PROTOCOLS);
  curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR, PROTOCOLS);
  // On a redirect, curl may repeat custom headers at the new address. So with headers the redirect
  // itself is the answer, with a status such as 302, and `ok()` is false.
  curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, options.headers.empty() ? 1L : 0L);
  curl_easy_setopt(handle, CURLOPT_MAXREDIRS, MOST_REDIRECTS);
  // curl takes 0 for no limit at all, so the shortest time is 0.1 s, which is 100 ms.
  curl_easy_setopt(handle, CURLOPT_TIMEOUT_MS,
                   static_cast<long>(std::clamp(options.timeout, 0.1, 3600.0) * 1000));
  curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT, static_cast<long>(options.patience));
  // 0 switches the check of speed off for a post. A get that stays below 1500 bytes a second for
  // `patience` seconds ends with `SILENCE`.
  curl_easy_setopt(handle, CURLOPT_LOW_SPEED_TIME, body ? 0L : static_cast<long>(options.patience));
  curl_easy_setopt(handle, CURLOPT_LOW_SPEED_LIMIT,
                   static_cast<long>(HttpOptions::NEXT_TO_NOTHING));
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  // Without this, the end of a request waits for its name's look-up, however long that takes.
  curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);
  curl_easy_setopt(handle, CURLOPT_ACCEPT_ENCODING, "");
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, &Request::write);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, request.get());
  for (const auto& [name, value] : options.headers) {
    request->headers = curl_slist_append(request->headers, (name + ": " + value).c_str());
  }
  if (request->headers) curl_easy_setopt(handle, CURLOPT_HTTPHEADER, request->headers);
  if (body) {
    // curl does not copy the bytes it gets as POSTFIELDS, so the request keeps them. With the size
    // given, zero bytes in the body are sent too.
    request->sent = *body;
    curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE,
                     static_cast<curl_off_t>(request->sent.size()));
    curl_easy_setopt(handle, CURLOPT_POSTFIELDS, request->sent.data());
  }
  // A request that curl refuses has its answer before the caller has the transfer. It is freed on
  // return and never enters `requests_`.
  if (const CURLMcode code = curl_multi_add_handle(multi_, handle); code != CURLM_OK) {
    transfer->answer.give({.not_started = code});
    return transfer;
  }
  requests_.push_back(std::move(request));
  return transfer;
}

HttpClient::Done HttpClient::take_done() {
  if (requests_.empty()) return {};
  int running = 0;
  curl_multi_perform(multi_, &running);
  // Answers are only collected here. `poll` gives them afterwards from its own vector, so that
  // whoever hears one may change `requests_` or destroy the client.
  Done done;
  int left = 0;
  while (CURLMsg* message = curl_multi_info_read(multi_, &left)) {
    if (message->msg != CURLMSG_DONE) continue;
    // Copied now, because the message is no longer valid once its handle is removed.
    const CURLcode result = message->data.result;
    const auto found =
        std::ranges::find(requests_, message->easy_handle, [](const auto& r) { return r->handle; });
    curl_multi_remove_handle(multi_, message->easy_handle);
    if (found == requests_.end()) continue;
    Request& request = **found;
    long status = 0;
    curl_easy_getinfo(request.handle, CURLINFO_RESPONSE_CODE, &status);
    done.emplace_back(request.transfer, HttpAnswer{.result = result,
                                                   .status = static_cast<int>(status),
                                                   .body = std::move(request.body)});
    requests_.erase(found);
  }
  return done;
}

}  // namespace kelbrin
