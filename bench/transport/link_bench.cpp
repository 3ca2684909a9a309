// What one player's traffic costs the server: a datagram in and an answer out, with DTLS and
// compression.
#include <cstdlib>

#include <benchmark/benchmark.h>

#include "core/build_facts.h"
#include "core/files.h"
#include "core/random.h"
#include "thread_time.h"
#include "transport/certificate.h"
#include "transport/enet_link.h"
#include "transport/net_link.h"
#include "transport/secure_sockets.h"

namespace kelbrin {
namespace {

void datagram_in_and_out(benchmark::State& state) {
  char name[] = "/tmp/kelbrin-bench-XXXXXX";
  set_file_roots(BENCH_ASSETS, mkdtemp(name));
  const ServerCertificate certificate = make_certificate(TLS_NAME);
  if (user_files().write(NetLink::DEV_CERT, certificate.certificate)) std::abort();
  start_enet();
  const ENetAddress any{ENET_HOST_ANY, 0};
  ENetHost* host = enet_host_create(&any, 8, ENET_CHANNELS, 0, 0);
  set_up_host(host);
  if (secure_server(host->socket, certificate)) std::abort();
  NetLink link;
  link.connect_to("127.0.0.1:" + std::to_string(host->address.port));
  ENetEvent event;
  ENetPeer* peer = nullptr;
  while (!peer || link.state() != NetLink::State::OPEN) {
    if (enet_host_service(host, &event, 1) > 0) peer = event.peer;
    link.poll();
  }
  // Mostly numbers, like the messages of a duel.
  Random random;
  const auto numbers = [&](size_t length) {
    std::string text = "{";
    while (text.size() < length) text += "\"n\":" + std::to_string(random.below(60'000)) + ",";
    return text;
  };
  const std::string input = numbers(150), snapshot = numbers(700);
  for (auto _ : state) {
    link.send_text(input, true);
    const double start = thread_time();
    while (enet_host_service(host, &event, 0) > 0) {
      if (event.type != ENET_EVENT_TYPE_RECEIVE) continue;
      enet_packet_destroy(event.packet);
      send_to_peer(peer, snapshot, true);
    }
    enet_host_flush(host);
    state.SetIterationTime(thread_time() - start);
    link.poll();
    while (link.waiting()) link.next_message();
  }
  enet_host_destroy(host);
  (void)Folder("/tmp").remove_tree(std::string(name).substr(5));
}
BENCHMARK(datagram_in_and_out)->UseManualTime();

}  // namespace
}  // namespace kelbrin
