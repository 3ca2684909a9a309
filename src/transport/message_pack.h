// Single messages made smaller for WebSockets, as "permessage-deflate" has it when no end keeps
// anything from one message to the next (RFC 7692).
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace kelbrin {

// What both ends say about it in their requests and answers.
inline constexpr std::string_view PACKING =
    "permessage-deflate; server_no_context_takeover; client_no_context_takeover";
// Does one of the offers in a header suit us? It may not limit the window of what the server packs.
bool offers_packing(std::string_view extensions);

// Stays valid until the next call. Empty when it would not get smaller.
std::string_view pack_message(std::string_view text);
// Nothing when the bytes are broken or the text would be longer than that.
std::optional<std::string> unpack_message(std::string_view packed, size_t most);

}  // namespace kelbrin
