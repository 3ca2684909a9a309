// Browsers from any address, which say what they like.
#pragma once

#include <memory>
#include <string>

#include "server/online_play.h"

namespace kelbrin {

class Crowd : public OnlinePlay {
 protected:
  Crowd() {
    setup.links.web_port = 0;
    setup.storage = user_files().full_path("server.sqlite");
  }
  // As a proxy brings it.
  std::unique_ptr<WebSocket> browser(const std::string& address) {
    return WebSocket::connect("ws://127.0.0.1:" + std::to_string(server->web_port()) +
                              "/ws?ip=" + address);
  }
  static Dict next_of(WebSocket& socket, std::string_view kind) {
    while (socket.waiting() > 0) {
      auto message = parse_json_dict(socket.next());
      if (message && message->view("t") == kind) return *message;
    }
    return {};
  }
  // The next message of this kind; empty when none comes.
  Dict hear(WebSocket& socket, std::string_view kind) {
    Dict message;
    (void)run([&] { return socket.poll(), !(message = next_of(socket, kind)).empty(); }, 20);
    return message;
  }
};

}  // namespace kelbrin
