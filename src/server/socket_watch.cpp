#include "server/socket_watch.h"

#include <cmath>

#include <sys/epoll.h>
#include <unistd.h>

namespace kelbrin {

SocketWatch::SocketWatch() : watch_(epoll_create1(EPOLL_CLOEXEC)) {}
SocketWatch::~SocketWatch() {
  if (watch_ >= 0) close(watch_);
}

void SocketWatch::add(int socket, void* who) {
  epoll_event event{.events = EPOLLIN, .data = {.ptr = who}};
  epoll_ctl(watch_, EPOLL_CTL_ADD, socket, &event);
}

void SocketWatch::ask_for_room(int socket, void* who, bool asked) {
  epoll_event event{.events = asked ? EPOLLIN | EPOLLOUT : EPOLLIN, .data = {.ptr = who}};
  epoll_ctl(watch_, EPOLL_CTL_MOD, socket, &event);
}

std::vector<void*> SocketWatch::ready() const {
  epoll_event events[256];
  const int count = epoll_wait(watch_, events, std::size(events), 0);
  std::vector<void*> able;
  for (int i = 0; i < count; ++i) {
    void* who = events[i].data.ptr;  // its place is not aligned
    able.push_back(who);
  }
  return able;
}

void SocketWatch::wait(double seconds) const {
  epoll_event event;
  epoll_wait(watch_, &event, 1, static_cast<int>(std::ceil(seconds * 1000)));
}

}  // namespace kelbrin
