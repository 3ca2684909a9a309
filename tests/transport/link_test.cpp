// Links over real sockets on this machine: certificates, forged traffic, WebSockets.
#include <functional>
#include <thread>

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <malloc.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <unistd.h>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/files.h"
#include "core/log.h"
#include "core/random.h"
#include "own_port.h"
#include "server/relay.h"
#include "transport/address.h"
#include "transport/certificate.h"
#include "transport/enet_address.h"
#include "transport/enet_link.h"
#include "transport/ip_socket.h"
#include "transport/message_pack.h"
#include "transport/net_link.h"
#include "transport/secure_sockets.h"
#include "transport/tls.h"
#include "transport/web_socket.h"
#include "wait.h"

namespace kelbrin {
namespace {

class Server {
 public:
  explicit Server(const ServerCertificate& certificate, int port = 0) {
    start_enet();
    const ENetAddress any{ENET_HOST_ANY, static_cast<enet_uint16>(port)};
    host = enet_host_create(&any, 8, ENET_CHANNELS, 0, 0);
    set_up_host(host);
    EXPECT_EQ(secure_server(host->socket, certificate).reason(), "");
  }
  ~Server() { enet_host_destroy(host); }
  void poll() {
    ENetEvent event;
    while (enet_host_service(host, &event, 0) > 0) {
      if (event.type == ENET_EVENT_TYPE_CONNECT) ++connected;
      if (event.type == ENET_EVENT_TYPE_DISCONNECT) ++disconnected;
      if (event.type != ENET_EVENT_TYPE_RECEIVE) continue;
      send_to_peer(event.peer,
                   {reinterpret_cast<char*>(event.packet->data), event.packet->dataLength},
                   event.channelID == FAST_CHANNEL);
      enet_packet_destroy(event.packet);
    }
    enet_host_flush(host);
  }
  std::string address(const char* name) const {
    return std::string(name) + ":" + std::to_string(host->address.port);
  }

  ENetHost* host;
  int connected = 0, disconnected = 0;
};

bool run(const std::function<void()>& frame, const std::function<bool()>& done) {
  return wait_until(done, [&frame] {
    frame();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  });
}

class LinkTest : public testing::Test {
 protected:
  void trust(const ServerCertificate& certificate) {
    EXPECT_FALSE(user_files().write(NetLink::DEV_CERT, certificate.certificate));
  }
};

TEST_F(LinkTest, messages_travel_encrypted_both_ways) {
  const ServerCertificate certificate = make_certificate(TLS_NAME);
  trust(certificate);
  Server server(certificate);
  for (const char* name : {"127.0.0.1", "localhost"}) {
    NetLink link;
    ASSERT_TRUE(link.connect_to("enet://" + server.address(name) + "/path"));
    const auto frame = [&] { server.poll(), link.poll(); };
    ASSERT_TRUE(run(frame, [&] { return link.state() == NetLink::State::OPEN; })) << link.failure();
    Random random;  // nothing to compress
    std::string large(300'000, '\0');
    for (char& byte : large) byte = static_cast<char>(random.next());
    link.send_text("{\"t\":\"a\"}");
    link.send_text(large);
    link.send_text("fast", true);
    ASSERT_TRUE(run(frame, [&] { return link.waiting() == 3; }));
    std::vector<std::string> heard{link.next_message(), link.next_message(), link.next_message()};
    EXPECT_NE(std::find(heard.begin(), heard.end(), large), heard.end());
    EXPECT_NE(std::find(heard.begin(), heard.end(), "fast"), heard.end());
    EXPECT_TRUE(link.link_stats());
    const int gone = server.disconnected;
    link.close();
    EXPECT_TRUE(run([&] { server.poll(); }, [&] { return server.disconnected > gone; }));
  }
}

TEST_F(LinkTest, wrong_certificates_are_refused_with_a_reason) {
  const ServerCertificate right = make_certificate(TLS_NAME),
                          wrong_name = make_certificate("other.game"),
                          stranger = make_certificate(TLS_NAME);
  struct Case {
    const ServerCertificate& trusted;
    const ServerCertificate& shown;
    const char* reason;
  } cases[] = {{wrong_name, wrong_name, "mismatch"}, {right, stranger, "certificate"}};
  for (const auto& test : cases) {
    trust(test.trusted);
    Server server(test.shown);
    NetLink link;
    ASSERT_TRUE(link.connect_to(server.address("127.0.0.1")));
    ASSERT_TRUE(run([&] { server.poll(), link.poll(); },
                    [&] { return link.state() == NetLink::State::CLOSED; }));
    EXPECT_NE(link.failure().find(test.reason), std::string::npos) << link.failure();
    EXPECT_TRUE(link.untrusted());
    EXPECT_EQ(server.connected, 0);
  }
}

// A new certificate for other days than today's, counted from now; an authority, or signed by one.
ServerCertificate dated(const char* name, long first_day, long last_day, bool is_authority = false,
                        const ServerCertificate* authority = nullptr) {
  ServerCertificate made = make_certificate(name);
  const Held<X509> certificate = read_certificate(made.certificate);
  const std::string& signs = authority ? authority->key : made.key;
  const Held<BIO> key_text(BIO_new_mem_buf(signs.data(), int(signs.size()))),
      written(BIO_new(BIO_s_mem()));
  const Held<EVP_PKEY> key(PEM_read_bio_PrivateKey(key_text.get(), nullptr, nullptr, nullptr));
  X509_gmtime_adj(X509_getm_notBefore(certificate.get()), first_day * 86400);
  X509_gmtime_adj(X509_getm_notAfter(certificate.get()), last_day * 86400);
  if (is_authority) {
    X509_EXTENSION* rights =
        X509V3_EXT_conf_nid(nullptr, nullptr, NID_basic_constraints, "critical,CA:TRUE");
    X509_add_ext(certificate.get(), rights, -1);
    X509_EXTENSION_free(rights);
  }
  if (authority) {
    X509_set_issuer_name(certificate.get(),
                         X509_get_subject_name(read_certificate(authority->certificate).get()));
  }
  X509_sign(certificate.get(), key.get(), EVP_sha256());
  PEM_write_bio_X509(written.get(), certificate.get());
  char* text = nullptr;
  const long length = BIO_get_mem_data(written.get(), &text);
  made.certificate.assign(text, size_t(length));
  return made;
}

TEST_F(LinkTest, a_wrong_clock_locks_nobody_out_of_his_own_server) {
  const ServerCertificate future = dated(TLS_NAME, 300, 4000), past = dated(TLS_NAME, -4000, -300),
                          authority = dated("authority", -9, 9, true),
                          expired = dated("authority", -9, -1, true);
  struct Case {
    const ServerCertificate& trusted;
    ServerCertificate shown;
    bool opens;
  } cases[] = {{future, future, true},
               {past, past, true},
               {authority, dated(TLS_NAME, -1, 1, false, &authority), true},
               {authority, dated(TLS_NAME, -2, -1, false, &authority), false},
               {expired, dated(TLS_NAME, -1, 1, false, &expired), false}};
  for (const Case& test : cases) {
    SCOPED_TRACE(&test - cases);
    trust(test.trusted);
    Server server(test.shown);
    NetLink link;
    ASSERT_TRUE(link.connect_to(server.address("127.0.0.1")));
    ASSERT_TRUE(run([&] { server.poll(), link.poll(); },
                    [&] { return link.state() != NetLink::State::CONNECTING; }));
    EXPECT_EQ(link.state() == NetLink::State::OPEN, test.opens) << link.failure();
    EXPECT_EQ(link.untrusted(), !test.opens);
  }
}

TEST_F(LinkTest, a_friends_server_is_known_by_its_fingerprint) {
  const ServerCertificate right = make_certificate(TLS_NAME), stranger = make_certificate(TLS_NAME);
  for (const bool ipv4_only : {false, true}) {
    no_ipv6 = ipv4_only;
    for (const ServerCertificate* shown : {&right, &stranger}) {
      Server server(*shown);
      NetLink link;
      // One of this machine's other addresses: the answers must come from there.
      ASSERT_TRUE(link.connect_to(server.address("127.0.0.2"), fingerprint(right.certificate)));
      ASSERT_TRUE(run([&] { server.poll(), link.poll(); },
                      [&] { return link.state() != NetLink::State::CONNECTING; }));
      EXPECT_EQ(link.state() == NetLink::State::OPEN, shown == &right) << link.failure();
      EXPECT_EQ(link.untrusted(), shown == &stranger);
    }
  }
  no_ipv6 = false;
}

TEST_F(LinkTest, a_flood_of_rubbish_leaves_room_for_players) {
  const ServerCertificate certificate = make_certificate(TLS_NAME);
  trust(certificate);
  Server server(certificate);
  NetLink link;
  ASSERT_TRUE(link.connect_to(server.address("127.0.0.1")));
  ASSERT_TRUE(run([&] { server.poll(), link.poll(); },
                  [&] { return link.state() == NetLink::State::OPEN; }));
  const int socket = open_socket(SOCK_DGRAM);
  sockaddr_in6 target = socket_address({htonl(INADDR_LOOPBACK), server.host->address.port});
  const LogSink quiet = replace_log_sink([](LogLevel, std::string_view) {});
  for (int i = 0; i < 400; ++i) send_datagram(socket, {target}, "rubbish");
  link.send_text("hello");
  // One look at the socket reads past all of it.
  ENetEvent event;
  EXPECT_GT(enet_host_service(server.host, &event, 0), 0);
  if (event.type == ENET_EVENT_TYPE_RECEIVE) enet_packet_destroy(event.packet);
  replace_log_sink(quiet);
  close(socket);
}

TEST_F(LinkTest, plain_text_peers_are_refused_with_a_reason) {
  std::vector<std::string> lines;
  const LogSink before =
      replace_log_sink([&](LogLevel, std::string_view line) { lines.emplace_back(line); });
  const int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  bind(socket, reinterpret_cast<sockaddr*>(&address), sizeof(address));
  socklen_t size = sizeof(address);
  getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);

  // A server that answers in the clear hears no more than a greeting.
  NetLink link;
  ASSERT_TRUE(link.connect_to("127.0.0.1:" + std::to_string(ntohs(address.sin_port))));
  EXPECT_TRUE(run(
      [&] {
        link.poll();
        char bytes[2048];
        sockaddr_in from{};
        if (recvfrom(socket, bytes, sizeof(bytes), 0, reinterpret_cast<sockaddr*>(&from), &size) >
            0)
          sendto(socket, "{\"t\":\"hello\"}", 13, 0, reinterpret_cast<sockaddr*>(&from), size);
      },
      [&] { return link.state() == NetLink::State::CLOSED; }));
  EXPECT_EQ(link.failure(), "the server does not speak DTLS");

  // A client that speaks in the clear is named once and ignored.
  Server server(make_certificate(TLS_NAME));
  address.sin_port = htons(server.host->address.port);
  lines.clear();
  for (int i = 0; i < 20; ++i) {
    sendto(socket, "{\"t\":\"login\"}", 13, 0, reinterpret_cast<sockaddr*>(&address), size);
    server.poll();
  }
  EXPECT_EQ(lines, std::vector<std::string>{"[net] 127.0.0.1 does not speak DTLS and is ignored"});
  EXPECT_EQ(server.connected, 0);
  replace_log_sink(before);
  close(socket);
}

TEST_F(LinkTest, forged_datagrams_do_not_disturb_others) {
  const ServerCertificate certificate = make_certificate(TLS_NAME);
  trust(certificate);
  Server server(certificate);
  NetLink link;
  ASSERT_TRUE(link.connect_to(server.address("127.0.0.1")));
  // Anybody may send anything, also what looks like a greeting or a record.
  const int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
  sockaddr_in target{};
  target.sin_family = AF_INET;
  target.sin_port = htons(server.host->address.port);
  target.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  Random random(4);
  const auto forge = [&] {
    std::string bytes(static_cast<size_t>(random.below(1400)) + 1, '\0');
    for (char& byte : bytes) byte = static_cast<char>(random.next());
    if (random.unit() < 0.7 && bytes.size() > 20) {
      const unsigned char head[] = {
          22, 0xFE, 0xFD, 0, 0, 0, 0, 0, 0, 0, 0, 0, static_cast<unsigned char>(bytes.size() - 13),
          1};
      std::memcpy(bytes.data(), head, sizeof(head));
      if (random.unit() < 0.3) bytes[0] = 23;
    }
    sendto(socket, bytes.data(), bytes.size(), 0, reinterpret_cast<sockaddr*>(&target),
           sizeof(target));
  };
  int echoes = 0;
  ASSERT_TRUE(run(
      [&] {
        for (int i = 0; i < 20; ++i) forge();
        server.poll(), link.poll();
        if (link.state() == NetLink::State::OPEN) link.send_text("hello");
        while (link.waiting() && link.next_message() == "hello") ++echoes;
      },
      [&] { return echoes > 100; }));
  EXPECT_EQ(server.connected, 1);
  close(socket);
}

// Through a relay that changes nothing.
class RelayedLinkTest : public LinkTest {
 protected:
  RelayedLinkTest() { trust(certificate); }
  // From one port; false when there is no answer.
  static bool opens(NetLink& link, Server& server, Relay& relay, double limit = 120) {
    relay.delay = relay.loss = relay.doubled = relay.late = 0;
    EXPECT_TRUE(link.connect_to(relay.address()));
    return wait_until([&] { return link.state() != NetLink::State::CONNECTING; },
                      [&] { relay.poll(), server.poll(), link.poll(); }, limit) &&
           link.state() == NetLink::State::OPEN;
  }
  const ServerCertificate certificate = make_certificate(TLS_NAME);
};

TEST_F(RelayedLinkTest, no_forged_or_late_datagram_ends_it) {
  Server server(certificate);
  Relay relay(server.host->address.port);
  NetLink link;
  ASSERT_TRUE(opens(link, server, relay));
  for (std::string late : relay.first_words) {
    relay.pass(true, late);
    late[30] ^= 1;  // another greeting with the same cookie
    relay.pass(true, late);
  }
  for (char length = 0; length < 60; ++length) {
    for (const char kind : {20, 21, 22, 23}) {
      std::string record{kind, '\xFE', '\xFD', 0, 1, 0, 0, 0, 0, 1, length, 0, length};
      record.resize(record.size() + static_cast<size_t>(length), '\2');
      // Also inside another one that is not for this session, or longer than it can be.
      const std::string other_version{22, '\xFE', '\xFF', 0, 0, 0, 0, 0, 0, 0, 9, 0, 60},
          too_long{23, '\xFE', '\xFD', 0, 0, 0, 0, 0, 0, 0, 9, '\x7F', 0};
      for (const std::string& before : {std::string(), other_version, too_long}) {
        for (const bool to_server : {false, true}) relay.pass(to_server, before + record);
      }
    }
  }
  link.send_text("hello");
  EXPECT_TRUE(run([&] { relay.poll(), server.poll(), link.poll(); },
                  [&] { return link.waiting() || link.state() == NetLink::State::CLOSED; }));
  EXPECT_EQ(link.next_message(), "hello");
  EXPECT_EQ(server.connected, 1);
}

TEST_F(RelayedLinkTest, who_breaks_off_begins_anew_from_the_same_port) {
  Server server(certificate);
  Relay relay(server.host->address.port);
  {
    NetLink gone;
    ASSERT_TRUE(gone.connect_to(relay.address()));
    relay.delay = relay.loss = relay.doubled = relay.late = 0;
    ASSERT_TRUE(run([&] { relay.poll(), server.poll(), gone.poll(); },
                    [&] { return relay.first_words.size() == 2; }));
    server.poll();
  }
  NetLink link;
  EXPECT_TRUE(opens(link, server, relay)) << link.failure();
}

TEST_F(RelayedLinkTest, a_server_that_starts_anew_meanwhile_keeps_nobody_waiting) {
  const int port = own_port();
  auto server = std::make_unique<Server>(certificate, port);
  Relay relay(port);
  relay.delay = relay.loss = relay.doubled = relay.late = 0;
  NetLink link;
  ASSERT_TRUE(link.connect_to(relay.address()));
  // The second greeting brings the cookie along, and nobody hears it.
  const auto greeted = [&] { return relay.first_words.size() == 2; };
  ASSERT_TRUE(
      run([&] { relay.poll(), greeted() ? void() : server->poll(), link.poll(); }, greeted));
  server.reset();
  server = std::make_unique<Server>(certificate, port);
  EXPECT_TRUE(run([&] { relay.poll(), server->poll(), link.poll(); },
                  [&] { return link.state() != NetLink::State::CONNECTING; }));
  EXPECT_EQ(link.state(), NetLink::State::OPEN) << link.failure();
}

TEST_F(RelayedLinkTest, whoever_began_with_the_server_before_soon_begins_anew) {
  const int port = own_port();
  auto server = std::make_unique<Server>(certificate, port);
  Relay relay(port);
  relay.delay = relay.loss = relay.doubled = relay.late = 0;
  NetLink link;
  ASSERT_TRUE(link.connect_to(relay.address()));
  // After two greetings the client sends its key, and nobody hears it.
  const auto sent_key = [&] { return relay.first_words.size() == 3; };
  ASSERT_TRUE(
      run([&] { relay.poll(), sent_key() ? void() : server->poll(), link.poll(); }, sent_key));
  server.reset();
  server = std::make_unique<Server>(certificate, port);
  EXPECT_TRUE(wait_until([&] { return link.state() == NetLink::State::CLOSED; },
                         [&] { relay.poll(), server->poll(), link.poll(); }, 10));
  NetLink next;
  EXPECT_TRUE(opens(next, *server, relay)) << next.failure();
}

TEST_F(RelayedLinkTest, who_never_finishes_a_handshake_takes_up_little_memory) {
  Server server(certificate);
  Relay relay(server.host->address.port);
  relay.delay = relay.loss = relay.doubled = relay.late = 0;
  NetLink eve;
  ASSERT_TRUE(eve.connect_to(relay.address()));
  ASSERT_TRUE(run([&] { relay.poll(), server.poll(), eve.poll(); },
                  [&] { return relay.first_words.size() == 2; }));
  server.poll();
  const size_t before = mallinfo2().uordblks;
  for (char number = 0; number < 100; ++number) {
    // Encrypted, before there is a key.
    relay.pass(true, std::string("\x16\xFE\xFD\0\1\0\0\0\0\0", 10) + std::string{number, 0, 24} +
                         std::string(24, '\2'));
    server.poll();
  }
  EXPECT_LT(mallinfo2().uordblks, before + (1 << 19));
}

TEST_F(RelayedLinkTest, nobody_waits_for_those_who_begin_all_the_time) {
  ManualClock still;
  const ClockInUse in_use(still);
  Server server(certificate);
  int begun = 0;
  for (const char* address : {"127.0.0.2", "127.0.0.3", "127.0.0.4", "127.0.0.5", "127.0.0.6"}) {
    Relay relay(server.host->address.port, 1, address);
    for (bool heard = true; heard && begun < 1000; begun += heard) {
      NetLink link;
      heard = opens(link, server, relay, 0.5);
    }
  }
  EXPECT_LT(begun, 1000);
  Relay elsewhere(server.host->address.port, 1, "127.0.0.7");
  NetLink link;
  EXPECT_TRUE(opens(link, server, elsewhere)) << link.failure();
}

TEST_F(LinkTest, addresses_that_cannot_be_used) {
  NetLink link;
  EXPECT_FALSE(link.connect_to("somewhere"));
  EXPECT_FALSE(link.connect_to(":10567"));
  EXPECT_EQ(link.state(), NetLink::State::CLOSED);
  EXPECT_EQ(split_address(" enet://[::1]:10567/a:b ").host, "::1");
  EXPECT_EQ(split_address("host:99999").port, 0);
  EXPECT_EQ(NetLink::web_url("ws://example.org/ws"), "") << "keys never travel in the clear";
  EXPECT_EQ(NetLink::web_url("ws://127.0.0.1:8770/ws"), "ws://127.0.0.1:8770/ws");
}

TEST_F(LinkTest, all_networks_of_a_home_count_as_one) {
  EXPECT_EQ(household("2001:db8:1:2ff:1:2:3:4"), household("2001:db8:1:200::5"));
  EXPECT_NE(household("2001:db8:1:2ff:1:2:3:4"), household("2001:db8:1:300::5"));
  EXPECT_NE(household("203.0.113.7"), household("203.0.113.8"));
  EXPECT_EQ(household("::ffff:203.0.113.7"), household("203.0.113.7"));
}

TEST_F(LinkTest, web_sockets_carry_messages_of_all_sizes) {
  WebSocketListener listener;
  ASSERT_EQ(listener.listen(0).reason(), "");
  auto client =
      WebSocket::connect("ws://127.0.0.1:" + std::to_string(listener.port()) + "/ws?ip=1.2.3.4");
  std::unique_ptr<WebSocket> server;
  const auto frame = [&] {
    if (!server) server = listener.take();
    if (server) {
      server->poll();
      while (server->waiting()) server->send(server->next());
      server->poll();
    }
    client->poll();
  };
  ASSERT_TRUE(run(frame, [&] { return client->state() == WebSocket::State::OPEN; }))
      << client->failure();
  EXPECT_EQ(server->request_path(), "/ws?ip=1.2.3.4");
  EXPECT_EQ(server->peer_address(), "127.0.0.1");
  std::string heard;
  for (const size_t size : {0, 1, 125, 126, 65535, 65536, 2'000'000}) {
    const std::string text(size, 'y');
    client->send(text);
    ASSERT_TRUE(run(frame, [&] { return client->waiting() > 0; })) << size;
    EXPECT_EQ(client->next(), text);
  }
  client->close();
  EXPECT_TRUE(run(frame, [&] { return server->state() == WebSocket::State::CLOSED; }));
}

const std::string request =
    "GET /ws HTTP/1.1\r\nHost: x\r\nUpgrade: websocket\r\nConnection: "
    "Upgrade\r\nSec-WebSocket-Version: 13\r\n"
    "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n\r\n";

int connect_plainly(int port) {
  const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in target{};
  target.sin_family = AF_INET;
  target.sin_port = htons(static_cast<uint16_t>(port));
  target.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  EXPECT_EQ(connect(socket, reinterpret_cast<sockaddr*>(&target), sizeof(target)), 0);
  return socket;
}

TEST_F(LinkTest, broken_web_socket_peers_are_dropped) {
  WebSocketListener listener;
  ASSERT_EQ(listener.listen(0).reason(), "");
  const std::string huge = "\x82\xFF\x7F\xFF\xFF\xFF\xFF\xFF\xFF\xFF";
  for (const std::string& bytes :
       {std::string("GET / HTTP/1.1\r\n\r\n"), std::string(40000, 'a'), request + huge,
        request + std::string("\x81\x01z"), request + std::string("\xF1\x80\0\0\0\0", 6)}) {
    const int socket = connect_plainly(listener.port());
    ASSERT_EQ(send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL),
              static_cast<ssize_t>(bytes.size()));
    std::unique_ptr<WebSocket> server;
    EXPECT_TRUE(run(
        [&] {
          if (!server) server = listener.take();
          if (server) server->poll();
        },
        [&] { return server && server->state() == WebSocket::State::CLOSED; }));
    close(socket);
  }
}

// As browsers do it; a short message may stand for an endless one.
TEST_F(LinkTest, web_socket_peers_may_pack_their_messages) {
  WebSocketListener listener;
  ASSERT_EQ(listener.listen(0).reason(), "");
  const std::string offer = "Sec-WebSocket-Extensions: permessage-deflate\r\n\r\n";
  const struct {
    size_t size;
    uint8_t first;  // byte of its frame
    bool heard;
  } cases[] = {{20'000, 0xC1, true}, {5 << 20, 0xC1, false}, {20'000, 0xD1, false}};
  for (const auto& [size, first, heard] : cases) {
    const std::string text(size, 'x'), packed(pack_message(text));
    ASSERT_LT(packed.size(), 65536);
    std::string bytes = request.substr(0, request.size() - 2) + offer;
    bytes += {char(first), char(0xFE), char(packed.size() >> 8), char(packed.size()), 0, 0, 0, 0};
    bytes += packed;
    const int socket = connect_plainly(listener.port());
    ASSERT_EQ(send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL), ssize_t(bytes.size()));
    std::unique_ptr<WebSocket> server;
    EXPECT_TRUE(run(
        [&] {
          if (!server) server = listener.take();
          if (server) server->poll();
        },
        [&] {
          return server && (server->waiting() > 0 || server->state() == WebSocket::State::CLOSED);
        }));
    EXPECT_EQ(server->next() == text, heard) << size;
    close(socket);
  }
}

// Whoever talks without listening must not fill the memory, nor outstay the goodbye.
TEST_F(LinkTest, web_socket_peers_that_never_read_are_dropped) {
  WebSocketListener listener;
  ASSERT_EQ(listener.listen(0).reason(), "");
  const WebSocketLimits limits{.outbound_bytes = 16 << 20, .handshake_time = 2};
  std::string pings;
  while (pings.size() < 60'000) pings += std::string("\x89\xFD\0\0\0\0", 6) + std::string(125, 'x');
  for (const bool we_close : {false, true}) {
    const int socket = connect_plainly(listener.port());
    ASSERT_EQ(send(socket, request.data(), request.size(), MSG_NOSIGNAL),
              static_cast<ssize_t>(request.size()));
    const auto server = listener.take(limits);
    ASSERT_TRUE(server);
    ASSERT_TRUE(
        run([&] { server->poll(); }, [&] { return server->state() == WebSocket::State::OPEN; }));
    if (we_close) {
      server->send(std::string(15 << 20, 'y'));  // more than the system's own buffers hold
      server->close();
    }
    size_t at = 0;  // in the middle of a ping the next bytes must follow
    EXPECT_TRUE(run(
        [&] {
          const ssize_t sent = we_close ? 0
                                        : send(socket, pings.data() + at, pings.size() - at,
                                               MSG_NOSIGNAL | MSG_DONTWAIT);
          if (sent > 0) at = (at + static_cast<size_t>(sent)) % pings.size();
          server->poll();
        },
        [&] { return server->state() == WebSocket::State::CLOSED; }));
    EXPECT_EQ(server->failure(), we_close ? "no answer" : "the other end does not read");
    close(socket);
  }
}

}  // namespace
}  // namespace kelbrin
