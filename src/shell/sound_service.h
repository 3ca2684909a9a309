// Sound effects by name. They are listed, with their recordings, in "sound/sounds.json":
//
//   "duel.shot": {"files": ["shot_1.wav", "shot_2.wav"], "db": -4, "pitch": [0.95, 1.05]}
//   "duel.engine": {"files": ["engine.wav"], "loop": true, "level_db": [-16, -8]}
//
// A name that the list lacks is cut at its last point until it is found: "duel" can serve every
// "duel.…". Missing sounds, a missing device and a player who wants silence are ordinary cases:
// callers never ask.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/audio.h"
#include "engine/element.h"

namespace kelbrin {

class SoundService : public Element {
 public:
  // Seconds that a loop goes on after it was last asked for, and at least until the next frame.
  static constexpr double HOLD = 0.2;
  static constexpr double EASE = 8;  // share a second by which loops follow what is asked

  SoundService();
  std::string_view kind() const override { return "SoundService"; }
  // Null when the program runs without one.
  static SoundService* find();

  // Starts a sound. Distances are those of the duel's map.
  void play(std::string_view name, double distance = 0) { play(name, distance, 0); }
  // Keeps a loop sounding at a level of 0 to 1; its owner asks for it every frame, and ends it at
  // once with 0. `key` tells two of the same name apart.
  void hold(std::string_view key, std::string_view name, double level, double distance = 0);

  // The player's choice, kept between runs.
  bool is_on() const { return on_; }
  void set_on(bool on);
  Signal<bool> changed;

 protected:
  void on_enter() override;
  void on_frame(double seconds) override;

 private:
  struct Entry {
    std::vector<std::string> names;  // of recordings that are still to be loaded
    std::vector<SoundRef> files;
    bool loop = false;
    double db = 0;
    std::array<double, 2> pitch = {1, 1}, level_db = {0, 0}, level_pitch = {1, 1};
    int most = 2;
    double gap = 0.05;  // seconds between two starts
    std::vector<std::string> with;
    double started = -1e9;
    size_t last = 0;  // of the files

    const SoundRef& any();  // not the same twice in a row
  };
  struct Voice {
    explicit Voice(std::string_view bus) : player(bus) {}
    SoundPlayer player;
    const Entry* entry = nullptr;  // that it last played
  };
  struct Loop {
    explicit Loop(std::string_view bus) : player(bus) {}
    SoundPlayer player;
    Entry* entry = nullptr;
    double wanted = 0, level = 0;  // as asked, and following that
    double fade = 0;
    double distance = 0;  // 0 near to 1 far
    double asked = 0;     // when, on the tree's clock
    bool fresh = false;   // asked for since the last frame, however long that took
  };

  void read_table();
  void read_entry(const std::string& name, const View<>& row);
  static void load_files(const std::string& name, Entry& entry);
  // With its recordings: they are loaded when the sound is first wanted, not while the game starts.
  Entry* find_entry(std::string_view name);
  void play(std::string_view name, double distance, int depth);
  Voice& free_voice();
  double far_share(double distance) const;
  bool run(Loop& loop, double now, double step);
  double now() const;

  std::map<std::string, Entry, std::less<>> entries_;
  std::vector<std::unique_ptr<Voice>> voices_;
  std::map<std::string, Loop, std::less<>> loops_;
  std::string bus_ = "SFX";
  double near_ = 0, far_ = 1, far_db_ = 0;
  size_t next_taken_ = 0;
  bool on_ = true;
};

}  // namespace kelbrin
