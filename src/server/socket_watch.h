// Tells which of many sockets can go on, so that those which rest cost nothing.
#pragma once

#include <vector>

namespace kelbrin {

class SocketWatch {
 public:
  SocketWatch();
  ~SocketWatch();
  SocketWatch(const SocketWatch&) = delete;
  SocketWatch& operator=(const SocketWatch&) = delete;

  // `who` is named when there is something to read and, where that is asked for, room to write.
  // A socket that is closed is forgotten by itself.
  void add(int socket, void* who = nullptr);
  void ask_for_room(int socket, void* who, bool asked);

  // Those that can go on now; whoever does not is named again the next time.
  std::vector<void*> ready() const;
  // Until one of them can, or the time is over.
  void wait(double seconds) const;

 private:
  int watch_;
};

}  // namespace kelbrin
