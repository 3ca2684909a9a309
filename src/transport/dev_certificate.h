// Self-signed certificates for development and tests.
#pragma once

#include <string>

#include "transport/secure_sockets.h"

namespace kelbrin {

// A new key with a certificate for one server name, valid for ten years.
ServerCertificate make_certificate(const std::string& name);

}  // namespace kelbrin
