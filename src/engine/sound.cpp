// Sounds from WAV files: 16 bit, any rate and number of channels, brought to one channel.
#include <algorithm>
#include <cstring>

#include "core/files.h"
#include "core/log.h"
#include "draw/resource_cache.h"
#include "engine/audio.h"

namespace kelbrin {

namespace {

// Reads the lowest byte first, as WAV stores its numbers: the bytes 0x44 0xAC give 0xAC44, which
// is 44100. Bytes beyond the end count as zero, so a header that is cut short is not read past its
// end.
uint32_t number(std::span<const uint8_t> file, size_t at, int bytes) {
  uint32_t value = 0;
  for (int i = 0; i < bytes && at + i < file.size(); ++i)
    value |= uint32_t(file[at + i]) << (8 * i);
  return value;
}

bool is(std::span<const uint8_t> file, size_t at, const char* name) {
  return at + 4 <= file.size() && std::memcmp(&file[at], name, 4) == 0;
}

struct Layout {
  uint32_t kind = 0, channels = 0, rate = 0, bits = 0;
};

}  // namespace

SoundRef Sound::from_wav(std::span<const uint8_t> file, std::string* error) {
  auto refuse = [&](const char* reason) {
    if (error) *error = reason;
    return nullptr;
  };
  // Bytes 4 to 7 hold a total size, which is not looked at: the walk below goes by the real length
  // of the file.
  if (!is(file, 0, "RIFF") || !is(file, 8, "WAVE")) return refuse("no WAV file");
  Layout layout;
  std::span<const uint8_t> data;
  for (size_t at = 12; at + 8 <= file.size();) {
    // A chunk that claims more than the file has is cut to what is there. This also keeps the next
    // step from leaping past the end or overflowing.
    const size_t size = number(file, at + 4, 4), inside = std::min(size, file.size() - at - 8);
    if (is(file, at, "fmt ")) {
      layout = {number(file, at + 8, 2), number(file, at + 10, 2), number(file, at + 12, 4),
                number(file, at + 22, 2)};
    }
    if (is(file, at, "data")) data = file.subspan(at + 8, inside);
    // Chunks begin at even places, so an odd one is followed by a filling byte: a size of 5 moves
    // on by 8 + 5 + 1 = 14.
    at += 8 + inside + (inside & 1);
  }
  // Without a "fmt " chunk the layout is still all zero and is refused here, before anything is
  // divided by its channels.
  if (layout.kind != 1 || layout.bits != 16) return refuse("not 16 bit without compression");
  if (layout.channels < 1 || layout.channels > 8 || layout.rate < 4000 || layout.rate > 192000) {
    return refuse("impossible layout");
  }
  // Whole frames only: a rest too short for all channels is dropped.
  const size_t frames = data.size() / (2 * layout.channels);
  if (frames == 0) return refuse("no samples");

  std::vector<float> mono(frames);
  for (size_t i = 0; i < frames; ++i) {
    for (uint32_t c = 0; c < layout.channels; ++c) {
      // The cast brings the sign back: 0xFFFF becomes -1.
      const auto sample = int16_t(number(data, (i * layout.channels + c) * 2, 2));
      // The mean of the channels, from -1 to below 1: 16384 on the left and 0 on the right give
      // 0.25.
      mono[i] += float(sample) / (32768.0f * float(layout.channels));
    }
  }
  return from_samples(std::move(mono), int(layout.rate));
}

SoundRef Sound::from_samples(std::vector<float> samples, int rate) {
  auto sound = std::make_shared<Sound>();
  sound->samples_ = std::move(samples);
  sound->rate_ = rate;
  return sound;
}

SoundRef Sound::load(std::string_view path) {
  static ResourceCache<const Sound> cache;
  return cache.get(path, [&]() -> SoundRef {
    const auto file = packaged_files().read(path);
    // Stays as the reason when there is no file, as from_wav() is not called then.
    std::string error = "missing";
    SoundRef sound;
    if (file)
      sound = from_wav({reinterpret_cast<const uint8_t*>(file->data()), file->size()}, &error);
    if (!sound) log_error("sound", std::string(path) + ": " + error + "; it stays silent");
    return sound;
  });
}

}  // namespace kelbrin
