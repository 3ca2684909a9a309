// ENet settings of both ends.
#include "transport/enet_link.h"

#include <algorithm>
#include <cstring>

#include <zstd.h>

#include "core/format.h"
#include "core/log.h"
#include "transport/secure_sockets.h"

namespace kelbrin {

namespace {

constexpr uint32_t DATAGRAM_BYTES = 1200;
// The first fast level: less than half the time of level 1 for a datagram, which then has a third
// of its size instead of a quarter.
constexpr int COMPRESSION = -1;

// The zstd contexts of one host, kept so that a datagram does not pay for new ones. ENet hands
// them to the callbacks as `context`.
struct Compression {
  ZSTD_CCtx* writer = ZSTD_createCCtx();
  ZSTD_DCtx* reader = ZSTD_createDCtx();
  ~Compression() {
    ZSTD_freeCCtx(writer);
    ZSTD_freeDCtx(reader);
  }
};

size_t ENET_CALLBACK compress(void* context, const ENetBuffer* buffers, size_t count, size_t length,
                              enet_uint8* out, size_t limit) {
  // zstd wants its input in one piece, while ENet hands over a datagram as several buffers.
  char joined[4096];
  if (length > sizeof(joined)) return 0;
  size_t at = 0;
  for (size_t i = 0; i < count && at < length; ++i) {
    // Never goes past `length`, so the check above also guards `joined`: with 100 bytes to go and
    // a buffer of 300, only 100 are copied.
    const size_t part = std::min(buffers[i].dataLength, length - at);
    if (part > 0) std::memcpy(joined + at, buffers[i].data, part);  // an empty message has no bytes
    at += part;
  }
  const size_t written = ZSTD_compressCCtx(static_cast<Compression*>(context)->writer, out, limit,
                                           joined, at, COMPRESSION);
  return ZSTD_isError(written) ? 0 : written;  // 0: the datagram travels as it is
}

size_t ENET_CALLBACK decompress(void* context, const enet_uint8* data, size_t length,
                                enet_uint8* out, size_t limit) {
  const size_t read =
      ZSTD_decompressDCtx(static_cast<Compression*>(context)->reader, out, limit, data, length);
  return ZSTD_isError(read) ? 0 : read;  // 0: the datagram is dropped
}

void ENET_CALLBACK destroy(void* context) {
  delete static_cast<Compression*>(context);
}

}  // namespace

bool start_enet() {
  // The initialiser of a static runs once, so a failure is final: later calls answer false without
  // another try or log line.
  static const bool usable = [] {
    if (enet_initialize() != 0) {
      log_error("net", "the ENet library does not start");
      return false;
    }
    if (!sockets_are_ours()) {
      log_error("net", "the ENet library does not use our encrypted sockets");
      return false;
    }
    return true;
  }();
  return usable;
}

void set_up_host(ENetHost* host) {
  // ENet copies this struct, so it may be local. The `Compression` belongs to the host from here
  // on and ends when ENet calls `destroy`.
  const ENetCompressor compressor{new Compression, compress, decompress, destroy};
  enet_host_compress(host, &compressor);
  host->mtu = DATAGRAM_BYTES;
}

void set_peer_timeouts(ENetPeer* peer) {
  enet_peer_timeout(peer, 0, TIMEOUT_MIN, TIMEOUT_MAX);
}

void send_to_peer(ENetPeer* peer, std::string_view text, bool fast) {
  // Without the fragment flag, ENet would send a fast message that is too large for one datagram
  // reliably.
  const uint32_t flags = fast ? ENET_PACKET_FLAG_UNRELIABLE_FRAGMENT : ENET_PACKET_FLAG_RELIABLE;
  ENetPacket* packet = enet_packet_create(text.data(), text.size(), flags);
  if (!packet || enet_peer_send(peer, fast ? FAST_CHANNEL : RELIABLE_CHANNEL, packet) == 0) return;
  // ENet owns a packet only after a successful send, so a refused one has to be freed here. A peer
  // that is not connected refuses messages as a matter of course, hence no log line for it.
  enet_packet_destroy(packet);
  if (peer->state == ENET_PEER_STATE_CONNECTED)
    log_often(LogLevel::ERROR, "net", "a message of %d bytes cannot be sent", {text.size()});
}

}  // namespace kelbrin
