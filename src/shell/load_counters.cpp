#include "shell/load_counters.h"

#include <algorithm>

#include "core/format.h"
#include "core/projection.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "kit/dev_mode.h"
#include "kit/ui_kit.h"
#include "shell/client.h"

namespace kelbrin {

LoadCounters::LoadCounters() : Label({}, 16, UiKit::TEXT) {
  font_size(16)->outline(3, Chrome::PAGE)->pointer(Pointer::IGNORE)->visible(false);
  align(TextAlign::LEFT, Fit::BEGIN);
}

void LoadCounters::on_ready() {
  DevMode* switches = DevMode::find();
  if (!DEBUG_BUILD || !switches) return;
  switches->display_changed.connect(this, &LoadCounters::apply_switches);
  switches->changed.connect(*this, [this](bool) { apply_switches(); });
  apply_switches();
}

void LoadCounters::apply_switches() {
  const DevMode& switches = *DevMode::find();
  const bool on = switches.show_stats() || (switches.enabled() && switches.show_coordinates());
  visible(on);
  frame_steps(on);
  if (!on) {
    stats_.reset();
  } else if (!stats_) {
    stats_.emplace(*tree());
  }
}

void LoadCounters::on_frame(double) {
  constexpr double EVERY = 0.5;  // seconds
  time_ += tree()->time().real;
  if (const auto stats = net().session.link_stats()) {
    worst_ping_ = std::max<double>(worst_ping_, stats->rtt);
  }
  if (time_ < EVERY) return;
  write();
  time_ = worst_ping_ = 0;
}

void LoadCounters::write() {
  const DevMode& switches = *DevMode::find();
  std::string lines;
  if (switches.show_stats()) {
    lines = frames_line(stats_->read()) + "\n" + memory_line() + "\n" + link_line(worst_ping_);
  }
  if (switches.enabled() && switches.show_coordinates()) {
    if (!lines.empty()) lines += "\n";
    lines += camera_line();
  }
  text(lines);
}

std::string LoadCounters::frames_line(const FrameStats::Reading& frames) {
  const DevMode& switches = *DevMode::find();
  App* app = App::current();
  const auto on = [](bool value) { return value ? "on" : "OFF"; };
  return kelbrin::fill("%d fps · worst %.0f ms · gpu %.1f ms · calls %d · glass %s · water %s",
                       {frames.rate(), frames.worst * 1000, card_time() * 1000,
                        app ? app->screen().renderer().counts().draw_calls : 0,
                        on(switches.show_glass()), on(switches.show_water())});
}

std::string LoadCounters::memory_line() {
  constexpr double MIB = 1048576;
  App* app = App::current();
  const uint32_t in_tree = Tree::current().counts().elements;
  return kelbrin::fill("%s · video %.0f · memory %.0f MB · nodes %d · orphans %d",
                       {app ? app->screen().adapter() : "", double(Texture::bytes_on_card()) / MIB,
                        heap_in_use() / MIB, in_tree, Element::alive() - in_tree});
}

std::string LoadCounters::camera_line() const {
  const Camera* camera = tree()->camera();
  if (!camera) return "no camera";
  const Cell cell = Cell::of(IsoV2Math::unproject(camera->position()));
  return kelbrin::fill("cell %d, %d · zoom %.2f", {cell.x, cell.y, camera->zoom()});
}

std::string LoadCounters::link_line(double worst_ping) {
  Session& session = net().session;
  if (session.transport().empty()) return "net: нет связи";
  std::string line = "net: " + session.transport();
  if (const auto stats = session.link_stats()) {
    line += kelbrin::fill(" · ping %d ms · worst %d · jitter %d · loss %.1f%%",
                          {stats->rtt, worst_ping, stats->jitter, stats->loss});
  } else {
    line += kelbrin::fill(" · ping %d ms", {session.ping_ms});
  }
  const DuelClient::SnapStats snaps = net().duels.snap_stats();
  if (snaps.got > 0) {
    line += kelbrin::fill(" · snap gap %d ms lost %d/%d",
                          {snaps.gap, snaps.lost, snaps.got + snaps.lost});
  }
  return line + kelbrin::fill(" · silence %.1f s", {session.silence()});
}

}  // namespace kelbrin
