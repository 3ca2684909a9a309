// What both ends of an ENet link share: compression, time-outs, channels.
#pragma once

#include <string_view>

#include <enet/enet.h>

namespace kelbrin {

inline constexpr size_t ENET_CHANNELS = 2;
inline constexpr uint8_t RELIABLE_CHANNEL = 0;
inline constexpr uint8_t FAST_CHANNEL = 1;
inline constexpr uint32_t TIMEOUT_MIN = 5000;   // ms
inline constexpr uint32_t TIMEOUT_MAX = 10000;  // ms

// Starts the ENet library once; false, with a log line, when it cannot be used safely.
bool start_enet();
// ZSTD compression, and datagrams that leave room for encryption.
void set_up_host(ENetHost* host);
void set_peer_timeouts(ENetPeer* peer);
// One message: on the fast channel it may be lost, doubled or overtaken.
void send_to_peer(ENetPeer* peer, std::string_view text, bool fast = false);

}  // namespace kelbrin
