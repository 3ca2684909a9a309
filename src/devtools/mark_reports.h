// Sends reports of developers and testers to the developer host: one JSON object with a picture of
// the screen. What finds no host waits in the player's folder and goes first the next time.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/task.h"
#include "draw/pixels.h"
#include "engine/element.h"
#include "transport/http.h"

namespace kelbrin {

class MarkReports : public Element {
 public:
  static constexpr const char* QUEUE_DIR = "marks";
  static constexpr int SHOT_WIDTH = 1080;  // px; wider pictures are scaled down
  static constexpr float QUALITY = 0.85f;
  static constexpr double TIMEOUT = 40;  // seconds

  // The one of the running tree; it stays, so that a report is finished when its writer closes.
  static MarkReports& get();
  std::string_view kind() const override { return "MarkReports"; }

  // "time", "build", "pack" and "device" of a report that is written now.
  static Dict head();
  static std::string body(const View<>& report, const Pixels& shot);
  // The next picture without these controls.
  static Task<Pixels> shoot(std::vector<Element*> hidden);

  enum class Outcome : uint8_t {
    SENT,
    QUEUED,  // no host took it: it waits on this device
    LOST,    // and could not be kept either
  };
  // One after the other; those that wait go before.
  Answer<Outcome> send(std::string host, std::string body);
  // Only those that wait. True when all of them went.
  Answer<bool> flush(std::string host);
  static size_t waiting();

 protected:
  void on_frame(double seconds) override;

 private:
  Task<> deliver(std::string host, std::string body, Answer<Outcome> outcome);
  Task<> clear_queue(std::string host, Answer<bool> done);
  Task<> take_turn();
  void end_turn();
  Task<bool> send_waiting(std::string host);
  Task<bool> post(std::string host, std::string body);
  static bool keep(const std::string& body);

  HttpClient http_;
  int begun_ = 0;  // deliveries that have not ended
  bool busy_ = false;
};

}  // namespace kelbrin
