// Requests to web servers that never hold up a frame. Answers arrive inside `poll`, on the thread
// that calls it.
//
//   auto transfer = http.get(host + "/modules.json", {.timeout = 6});
//   const HttpAnswer answer = co_await transfer->answer;
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/task.h"

namespace kelbrin {

struct HttpAnswer {
  static constexpr int SILENCE = 28;  // a result: nothing came for too long

  int not_started = 0;  // why the request could not even begin; 0: it did
  int result = 0;       // how the transfer went; 0: well
  int status = 0;       // what the server said
  std::string body;
  bool ok() const { return not_started == 0 && result == 0 && status == 200; }
};

struct HttpOptions {
  static constexpr int64_t NEXT_TO_NOTHING = 1500;  // bytes a second

  double timeout = 30;  // seconds for everything
  int patience = 10;    // seconds in which next to nothing comes; only `get` looks at it
  int64_t most_bytes = 64 << 20;
  // They may be secret: a request that carries some is never sent on to another address.
  std::vector<std::pair<std::string, std::string>> headers;
};

class HttpTransfer {
 public:
  Answer<HttpAnswer> answer;
  int64_t received() const { return received_; }

 private:
  friend class HttpClient;
  int64_t received_ = 0;
};

class HttpClient {
 public:
  HttpClient();
  // Requests under way are dropped; nobody hears of them again.
  ~HttpClient();
  HttpClient(const HttpClient&) = delete;
  HttpClient& operator=(const HttpClient&) = delete;

  std::shared_ptr<HttpTransfer> get(std::string_view url, const HttpOptions& options = {}) {
    return begin(url, nullptr, options);
  }
  std::shared_ptr<HttpTransfer> post(std::string_view url, const std::string& body,
                                     const HttpOptions& options = {}) {
    return begin(url, &body, options);
  }

  // Once a frame; never waits. Who waits for an answer may begin requests or destroy this client.
  void poll() {
    for (auto& [transfer, answer] : take_done()) transfer->answer.give(std::move(answer));
  }
  bool busy() const { return !requests_.empty(); }

 private:
  struct Request;
  using Done = std::vector<std::pair<std::shared_ptr<HttpTransfer>, HttpAnswer>>;
  std::shared_ptr<HttpTransfer> begin(std::string_view url, const std::string* body,
                                      const HttpOptions& options);
  Done take_done();

  [[maybe_unused]] void* multi_ = nullptr;  // curl's
  std::vector<std::unique_ptr<Request>> requests_;
};

}  // namespace kelbrin
