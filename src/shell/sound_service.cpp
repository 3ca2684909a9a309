#include "shell/sound_service.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "core/files.h"
#include "core/format.h"
#include "core/json_file.h"
#include "core/log.h"
#include "core/page.h"
#include "core/settings_file.h"
#include "core/side_files.h"
#include "engine/tree.h"

namespace kelbrin {

namespace {

constexpr std::string_view NAME = "Sound", TABLE = "sound/sounds.json", FILES = "sound/sfx/",
                           SETTINGS = "sound.cfg";

double random_between(double from, double to) {
  static std::minstd_rand dice(std::random_device{}());
  return std::uniform_real_distribution<double>(0, 1)(dice) * (to - from) + from;
}

std::array<double, 2> read_pair(const View<>& row, std::string_view key, double otherwise) {
  const Views<> pair = row.list(key);
  return {pair[0].num(otherwise), pair[1].num(otherwise)};
}

double between(const std::array<double, 2>& ends, double share) {
  return ends[0] + (ends[1] - ends[0]) * share;
}

}  // namespace

SoundService::SoundService() {
  name(NAME);
  pause(Pause::RUNS);
}

const SoundRef& SoundService::Entry::any() {
  const size_t others = files.size() - 1;
  if (others > 0) {
    const auto step = size_t(random_between(0, double(others)));
    last = (last + 1 + std::min(step, others - 1)) % files.size();
  }
  return files[last];
}

SoundService* SoundService::find() {
  return Tree::running() ? Tree::current().root().child<SoundService>(NAME) : nullptr;
}

// ── The table ───────────────────────────────────────────────────────────────────────────────────

void SoundService::on_enter() {
  read_table();
  if (entries_.empty()) return;
  SideFiles::finish();
  on_ = SettingsFile::read(user_files(), SETTINGS).flag("sound", "on", true);
  Audio::set_muted(bus_, !on_);
  constexpr double REVIVE_STEP = 3;
  every(REVIVE_STEP, &Audio::revive);
}

void SoundService::read_table() {
  const Result<Dict> table = read_json_dict(packaged_files(), TABLE);
  if (!table) {
    log_error("sound", fill("Sound: нет или сломан %s", {TABLE}));
    return;
  }
  const View<>&head = *table, falloff = head.dict("falloff");
  bus_ = head.text("bus", "SFX");
  near_ = falloff.num("near", 0);
  far_ = std::max(falloff.num("far", 1), near_ + 0.01);
  far_db_ = falloff.num("db", 0);
  for (const auto& [name, row] : head.dict("sounds")) read_entry(std::string(name), row.dict());
  constexpr int64_t MOST_VOICES = 64;
  const auto voices = size_t(std::clamp<int64_t>(head.whole("voices", 8), 1, MOST_VOICES));
  for (size_t i = 0; i < voices; ++i) voices_.push_back(std::make_unique<Voice>(bus_));
}

void SoundService::read_entry(const std::string& name, const View<>& row) {
  Entry entry;
  for (const Value& file : row.list("files")) entry.names.push_back(file.text());
  entry.loop = row.flag("loop");
  entry.db = row.num("db", 0);
  entry.pitch = read_pair(row, "pitch", 1);
  entry.level_db = read_pair(row, "level_db", 0);
  entry.level_pitch = read_pair(row, "level_pitch", 1);
  entry.most = static_cast<int>(std::clamp<int64_t>(row.whole("max", 2), 0, 1000));
  entry.gap = row.num("gap", 0.05);
  for (const Value& other : row.list("with")) entry.with.push_back(other.text());
  entries_.emplace(name, std::move(entry));
}

void SoundService::load_files(const std::string& name, Entry& entry) {
  // In browsers sounds come when they are first wanted; until then there is silence.
  const auto comes = [](const std::string& file) { return !is_at_hand(std::string(FILES) + file); };
  if (std::ranges::count_if(entry.names, comes) > 0) return;
  for (const std::string& file : std::exchange(entry.names, {})) {
    if (SoundRef sound = Sound::load(std::string(FILES) + file)) {
      entry.files.push_back(std::move(sound));
    } else {
      log_error("sound", fill("Sound: у звука %s нет файла %s", {name, file}));
    }
  }
}

SoundService::Entry* SoundService::find_entry(std::string_view name) {
  for (;;) {
    const auto found = entries_.find(name);
    if (found != entries_.end()) {
      load_files(found->first, found->second);
      return &found->second;
    }
    const size_t point = name.rfind('.');
    if (point == std::string_view::npos) return nullptr;
    name = name.substr(0, point);
  }
}

double SoundService::far_share(double distance) const {
  return clamp01((distance - near_) / (far_ - near_));
}

double SoundService::now() const {
  return tree()->time().now;
}

// ── Sounds that end by themselves ───────────────────────────────────────────────────────────────

void SoundService::play(std::string_view name, double distance, int depth) {
  constexpr int DEEPEST = 4;  // sounds that start each other would never end
  Entry* entry = on_ ? find_entry(name) : nullptr;
  if (!entry || entry->loop || depth > DEEPEST) return;
  const auto playing = std::ranges::count_if(voices_, [entry](const auto& voice) {
    return voice->entry == entry && voice->player.playing();
  });
  if (now() - entry->started < entry->gap || playing >= entry->most) return;
  entry->started = now();
  if (!entry->files.empty()) {
    Voice& voice = free_voice();
    voice.entry = entry;
    voice.player.set_pitch(random_between(entry->pitch[0], entry->pitch[1]));
    voice.player.set_gain(Audio::decibels_to_gain(entry->db + far_db_ * far_share(distance)));
    voice.player.play(entry->any());
  }
  for (const std::string& other : entry->with) play(other, distance, depth + 1);
}

// When all are busy, they are taken over in turn.
SoundService::Voice& SoundService::free_voice() {
  const auto idle =
      std::ranges::find_if(voices_, [](const auto& voice) { return !voice->player.playing(); });
  if (idle != voices_.end()) return **idle;
  return *voices_[next_taken_++ % voices_.size()];
}

// ── Loops ───────────────────────────────────────────────────────────────────────────────────────

void SoundService::hold(std::string_view key, std::string_view name, double level,
                        double distance) {
  Entry* entry = on_ ? find_entry(name) : nullptr;
  if (!entry || !entry->loop || entry->files.empty()) return;
  auto found = loops_.find(key);
  if (found == loops_.end()) {
    if (!(level > 0)) return;
    found = loops_.try_emplace(std::string(key), bus_).first;
    found->second.level = clamp01(level);
  }
  Loop& loop = found->second;
  loop.entry = entry;
  loop.wanted = clamp01(level);
  loop.distance = far_share(distance);
  loop.asked = now();
  loop.fresh = true;
  frame_steps(true);
}

void SoundService::on_frame(double seconds) {
  const double step = std::min(1.0, EASE * seconds);
  bool any = false;
  for (auto& [key, loop] : loops_) any |= run(loop, now(), step);
  frame_steps(any);
}

// Answers whether it is still to be heard.
bool SoundService::run(Loop& loop, double now, double step) {
  constexpr double SILENT = 0.01;
  const bool asked = std::exchange(loop.fresh, false) || now - loop.asked < HOLD;
  const bool wanted = loop.wanted > 0 && asked;
  loop.fade += ((wanted ? 1 : 0) - loop.fade) * step;
  if (wanted) loop.level += (loop.wanted - loop.level) * step;
  if (!wanted && loop.fade < SILENT) {
    loop.player.stop();
    return false;
  }
  Entry& entry = *loop.entry;
  loop.player.set_gain(loop.fade * Audio::decibels_to_gain(between(entry.level_db, loop.level) +
                                                           far_db_ * loop.distance));
  loop.player.set_pitch(between(entry.level_pitch, loop.level));
  if (!loop.player.playing()) {
    const SoundRef& sound = entry.any();
    loop.player.play(sound, true, random_between(0, sound->length()));
  }
  return true;
}

// ── The player's choice ─────────────────────────────────────────────────────────────────────────

void SoundService::set_on(bool on) {
  if (on == on_) return;
  on_ = on;
  Audio::set_muted(bus_, !on);
  if (!on) {
    for (auto& [key, loop] : loops_) {
      loop.player.stop();
      loop.fade = 0;
      loop.wanted = 0;
    }
  }
  SettingsFile file = SettingsFile::read(user_files(), SETTINGS);
  file.set("sound", "on", on);
  SideFiles::write(SETTINGS, file.written());
  changed(on);
}

}  // namespace kelbrin
