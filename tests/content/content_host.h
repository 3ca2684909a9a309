// A content host inside the test: serves files over HTTP between two frames, well or badly.
#pragma once

#include <map>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>
#include <zip.h>

#include "core/digest.h"
#include "core/json.h"
#include "local_host.h"

namespace kelbrin {

// Serves pages from memory to a client that runs on the same thread. publish() puts an archive
// into the pages and its entry into the list; poll(), called between the client's frames, turns
// the list into /modules.json, gathers requests and hands complete ones to answer(). Sending
// happens on threads of its own, because a blocking send here would keep the client from reading.
// Tests set the public fields to make answers fail, stall or crawl.
class ContentHost : public LocalHost {
 public:
  using Files = std::vector<std::pair<std::string, std::string>>;

  static std::string zip(const Files& files) {
    zip_error_t error;
    zip_error_init(&error);
    zip_source_t* source = zip_source_buffer_create(nullptr, 0, 0, &error);
    // Closing the archive gives up its hold on the source; this extra one keeps the written bytes
    // readable until zip_source_free().
    zip_source_keep(source);
    zip_t* archive = zip_open_from_source(source, ZIP_CREATE | ZIP_TRUNCATE, &error);
    for (const auto& [name, bytes] : files) {
      zip_file_add(archive, name.c_str(), zip_source_buffer(archive, bytes.data(), bytes.size(), 0),
                   0);
    }
    // The entries are written here from borrowed memory, so the files must live until this call.
    zip_close(archive);
    zip_source_open(source);
    // An archive has to fit into these 4 MiB; the string is then cut to what was read.
    std::string bytes(4 << 20, '\0');
    bytes.resize(zip_source_read(source, bytes.data(), bytes.size()));
    zip_source_close(source);
    zip_source_free(source);
    return bytes;
  }

  // Lists a module and serves its archive.
  Dict publish(const std::string& key, const std::string& hash, const Files& files,
               int framework = 1) {
    const std::string archive = zip(files);
    pages["/modules/" + key + ".zip"] = archive;
    Dict entry{{"hash", hash},
               {"sha256", sha256(archive)},
               {"size", archive.size()},
               {"framework", framework}};
    list.set(key, entry);
    return entry;
  }

  // Takes requests and answers them; never waits.
  void poll() {
    if (!down) pages["/modules.json"] = to_json(Dict{{"modules", list}});
    accept_clients();
    for (auto client = clients_.begin(); client != clients_.end();) {
      char bytes[4096];
      const ssize_t got = read(client->first, bytes, sizeof(bytes));
      if (got > 0) client->second.append(bytes, got);
      // A negative read means nothing has come yet, and a partial request waits for its blank
      // line. Zero means the client has finished sending, so the entry is answered and dropped.
      if (client->second.find("\r\n\r\n") == std::string::npos && got != 0) {
        ++client;
        continue;
      }
      answer(client->first, client->second);
      close(client->first);
      client = clients_.erase(client);
    }
  }

  Dict list;
  std::map<std::string, std::string> pages;
  std::string cut_off;     // this page ends in the middle
  std::string silent;      // nobody ever gets an answer to this
  bool down = false;       // every answer is an error
  int bytes_a_second = 0;  // 0: as fast as it can
  std::vector<std::string> asked;
  std::string last_request;

 private:
  void answer(int client, const std::string& request) {
    // "GET /modules.json HTTP/1.1" gives "/modules.json", the text between the first two spaces.
    const size_t start = request.find(' ') + 1;
    const std::string path = request.substr(start, request.find(' ', start) - start);
    asked.push_back(path);
    last_request = request;
    if (path == silent) {
      // The duplicate keeps the connection open after poll() closes its own descriptor.
      sending_.emplace_back([line = dup(client)](const std::stop_token& stop) {
        while (!stop.stop_requested()) usleep(1000);
        close(line);
      });
      return;
    }
    const auto page = pages.find(path);
    const bool found = !down && page != pages.end();
    const std::string body = found ? page->second : "";
    std::string text = "HTTP/1.1 " + std::string(found ? "200 OK" : "404 Not Found") +
                       "\r\nConnection: close\r\nContent-Length: " + std::to_string(body.size()) +
                       "\r\n\r\n" + body;
    // The header still announces the whole body: of 100 bytes the last 50 are missing.
    if (path == cut_off) text.resize(text.size() - body.size() / 2);
    fcntl(client, F_SETFL, 0);
    // Large files wait for the reader, who runs on this thread.
    const int line = dup(client);
    sending_.emplace_back([line, text = std::move(text), pace = bytes_a_second] {
      for (size_t sent = 0; sent < text.size();) {
        const size_t part =
            pace > 0 ? std::min<size_t>(pace / 10, text.size() - sent) : text.size() - sent;
        // MSG_NOSIGNAL turns a client that has left into an error here, where SIGPIPE would end
        // the test program.
        const ssize_t more = send(line, text.data() + sent, part, MSG_NOSIGNAL);
        if (more <= 0) break;
        sent += more;
        if (pace > 0) usleep(100'000);
      }
      shutdown(line, SHUT_WR);
      close(line);
    });
  }

  // Destroying a jthread requests its stop and joins it, which is what ends a silent answer.
  std::vector<std::jthread> sending_;
};

}  // namespace kelbrin
