#include "transport/message_pack.h"

#include <algorithm>

#include <zlib.h>

#include "core/text.h"

namespace kelbrin {

namespace {

constexpr int WINDOW = -15;  // raw, and as large as there is
// Every message ends in an empty block, whose last bytes are not sent.
constexpr std::string_view END{"\x00\x00\xFF\xFF", 4};

// A quarter of a megabyte each: one serves all links. What many are told is packed once.
struct Packer : z_stream {
  Packer() : z_stream{} {
    deflateInit2(this, Z_BEST_SPEED, Z_DEFLATED, WINDOW, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY);
  }
  ~Packer() { deflateEnd(this); }
  std::string text, packed;  // the last ones
};
struct Unpacker : z_stream {
  Unpacker() : z_stream{} { inflateInit2(this, WINDOW); }
  ~Unpacker() { inflateEnd(this); }
};

void give(z_stream& stream, std::string_view bytes) {
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  stream.avail_in = static_cast<uInt>(bytes.size());
}
void take(z_stream& stream, char* place, size_t size) {
  stream.next_out = reinterpret_cast<Bytef*>(place);
  stream.avail_out = static_cast<uInt>(size);
}

}  // namespace

bool offers_packing(std::string_view extensions) {
  return std::ranges::any_of(split(extensions, ','), [](const std::string& offer) {
    const auto words = split(offer, ';');
    if (words.empty() || trimmed(words[0]) != "permessage-deflate") return false;
    return std::ranges::none_of(words, [](const std::string& word) {
      return trimmed(word).starts_with("server_max_window_bits");
    });
  });
}

std::string_view pack_message(std::string_view text) {
  thread_local Packer packer;
  std::string& packed = packer.packed;
  if (text == packer.text) return packed;
  packer.text = text;
  deflateReset(&packer);
  packed.resize(text.size());
  give(packer, text);
  take(packer, packed.data(), packed.size());
  // Full before its end: it would be longer than the text.
  const bool shorter = deflate(&packer, Z_SYNC_FLUSH) == Z_OK && packer.avail_out > 0;
  packed.resize(shorter ? packer.total_out - END.size() : 0);
  return packed;
}

std::optional<std::string> unpack_message(std::string_view packed, size_t most) {
  thread_local Unpacker unpacker;
  inflateReset(&unpacker);
  std::string text;
  for (const std::string_view bytes : {packed, END}) {
    give(unpacker, bytes);
    do {
      char room[16 << 10];
      take(unpacker, room, sizeof(room));
      const int result = inflate(&unpacker, Z_SYNC_FLUSH);
      // Nothing left to do is no fault.
      if (result != Z_OK && result != Z_BUF_ERROR && result != Z_STREAM_END) return {};
      text.append(room, sizeof(room) - unpacker.avail_out);
      if (text.size() > most) return {};
      if (result == Z_STREAM_END) return text;
    } while (unpacker.avail_out == 0);
  }
  return text;
}

}  // namespace kelbrin
