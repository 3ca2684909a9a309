// DTLS below ENet. The ENet library reaches the network only through eight socket functions that
// the dynamic linker resolves; this program defines them itself, so every datagram is encrypted and
// decrypted right there. A socket without a role stays closed to the network: nothing ever travels
// in the clear.
#pragma once

#include <string>
#include <vector>

#include <enet/enet.h>

#include "core/failure.h"
#include "transport/certificate.h"
#include "transport/lobby.h"

namespace kelbrin {

struct ServerTrust {
  std::string name;         // that the server's certificate must carry, whatever address is dialled
  std::string authority;    // PEM text trusted as the only authority; empty: the system's store
  std::string fingerprint;  // when given, of the only certificate that is trusted
};

Failure secure_client(ENetSocket socket, const ServerTrust& trust);
// A host has no more sessions than peers, so that whoever gets one finds a peer as well. Its peers'
// addresses are numbers, and stand for one session each.
Failure secure_server(ENetSocket socket, const ServerCertificate& certificate,
                      size_t most_sessions = ENET_PROTOCOL_MAXIMUM_PEER_ID);
// Where a session comes from; empty when it has ended.
std::string session_household(ENetSocket socket, const ENetAddress& address);
// Sessions begin as strangers'.
void set_standing(ENetSocket socket, const ENetAddress& address, Standing standing);
// Sessions that have ended since the last call: nothing goes there any more.
std::vector<ENetAddress> ended_sessions(ENetSocket socket);

// Why a client's handshake failed; empty while it has not.
std::string security_failure(ENetSocket socket);
// Was it that the server showed a certificate which is not trusted?
bool certificate_refused(ENetSocket socket);

// Does the ENet library really call our functions? Without them it would send in the clear.
bool sockets_are_ours();

}  // namespace kelbrin
