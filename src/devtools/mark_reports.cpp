#include "devtools/mark_reports.h"

#include <cmath>

#include "content/build_info.h"
#include "content/content_pack.h"
#include "core/build_facts.h"
#include "core/clock.h"
#include "core/digest.h"
#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "engine/app.h"
#include "engine/waits.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

// Hides elements for as long as it lives, even when whoever waits meanwhile is gone.
class HiddenWhile {
 public:
  explicit HiddenWhile(const std::vector<Element*>& elements) {
    for (Element* element : elements) {
      if (!element || !element->visible()) continue;
      element->visible(false);
      hidden_.emplace_back(element);
    }
  }
  HiddenWhile(const HiddenWhile&) = delete;
  ~HiddenWhile() {
    for (const Weak<Element>& element : hidden_) {
      if (element) element->visible(true);
    }
  }

 private:
  std::vector<Weak<Element>> hidden_;
};

std::string local_time_text() {
  const double now = clock().unix_time();
  const CalendarTime t = calendar_time(now + clock().zone_offset(now));
  return fill("%04d-%02d-%02d %02d:%02d:%02d",
              {t.year, t.month, t.day, t.hour, t.minute, t.second});
}

std::vector<std::string> waiting_files() {
  std::vector<std::string> names = user_files().list(MarkReports::QUEUE_DIR);
  std::erase_if(names, [](const std::string& name) { return !name.ends_with(".json"); });
  return names;
}

std::string path_of(const std::string& name) {
  return std::string(MarkReports::QUEUE_DIR) + "/" + name;
}

}  // namespace

MarkReports& MarkReports::get() {
  Element& root = Tree::current().root();
  if (auto* present = root.child<MarkReports>("MarkReports")) return *present;
  return *root.add<MarkReports>()->name("MarkReports")->pause(Pause::RUNS);
}

// ── What a report holds ──────────────────────────────────────────────────────────────────────────

Dict MarkReports::head() {
  return {{"time", local_time_text()},
          {"build", BuildInfo::line()},
          {"pack", ContentPack::current_pack_sha()},
          {"device", device_model()}};
}

std::string MarkReports::body(const View<>& report, const Pixels& shot) {
  Pixels scaled;
  const bool wide = shot.width() > SHOT_WIDTH;
  if (wide) {
    const double height = double(shot.height()) * SHOT_WIDTH / shot.width();
    scaled = shot.scaled(SHOT_WIDTH, int(std::lround(height)));
  }
  const std::vector<uint8_t> jpeg = (wide ? scaled : shot).jpeg(QUALITY);
  const std::string_view bytes(reinterpret_cast<const char*>(jpeg.data()), jpeg.size());
  return to_json(Dict{{"report", report}, {"jpg", base64(bytes)}});
}

Task<Pixels> MarkReports::shoot(std::vector<Element*> hidden) {
  const HiddenWhile while_shooting(hidden);
  co_await frame_drawn();
  co_await frame_drawn();
  co_return App::current() ? App::current()->picture() : Pixels();
}

// ── Sending ──────────────────────────────────────────────────────────────────────────────────────

void MarkReports::on_frame(double) {
  http_.poll();
}

Answer<MarkReports::Outcome> MarkReports::send(std::string host, std::string body) {
  Answer<Outcome> outcome;
  start(deliver(std::move(host), std::move(body), outcome));
  return outcome;
}

Answer<bool> MarkReports::flush(std::string host) {
  Answer<bool> done;
  start(clear_queue(std::move(host), done));
  return done;
}

Task<> MarkReports::deliver(std::string host, std::string body, Answer<Outcome> outcome) {
  co_await take_turn();
  const bool sent = co_await send_waiting(host) && co_await post(host, body);
  const bool kept = sent || keep(body);
  end_turn();
  outcome.give(sent ? Outcome::SENT : kept ? Outcome::QUEUED : Outcome::LOST);
}

Task<> MarkReports::clear_queue(std::string host, Answer<bool> done) {
  co_await take_turn();
  const bool all = co_await send_waiting(host);
  end_turn();
  done.give(all);
}

// No two deliveries at a time, or a waiting report would be posted twice.
Task<> MarkReports::take_turn() {
  ++begun_;
  frame_steps(true);
  while (busy_) co_await next_frame();
  busy_ = true;
}

void MarkReports::end_turn() {
  busy_ = false;
  if (--begun_ == 0) frame_steps(false);
}

// The first that does not go holds all later ones.
Task<bool> MarkReports::send_waiting(std::string host) {
  for (const std::string& name : waiting_files()) {
    const Result<std::string> body = user_files().read(path_of(name));
    if (!body || !co_await post(host, *body)) co_return false;
    if (const Failure failure = user_files().remove(path_of(name))) {
      log_warning("mark", failure.about(name).reason());
      co_return false;
    }
  }
  co_return true;
}

Task<bool> MarkReports::post(std::string host, std::string body) {
  if (host.empty()) co_return false;
  HttpOptions options{
      .timeout = TIMEOUT, .most_bytes = 1 << 20, .headers = {{"Content-Type", "application/json"}}};
  const Session& session = net().session;
  if (!session.my_id().empty() && host.starts_with("https://")) {
    options.headers.emplace_back("X-Kelbrin-Id", session.my_id());
    options.headers.emplace_back("X-Kelbrin-Key", session.player_key());
  }
  const auto transfer = http_.post(host + "/mark", std::move(body), std::move(options));
  const HttpAnswer answer = co_await transfer->answer;
  if (answer.status == 401) log_warning("mark", "сервер не признал админа");
  co_return answer.ok();
}

bool MarkReports::keep(const std::string& body) {
  // In the order of their names the reports are sent in the order in which they were made.
  auto moment = int64_t(system_clock().unix_time() * 1000);
  const auto name = [&] { return path_of(fill("%d_%03d.json", {moment / 1000, moment % 1000})); };
  while (user_files().exists(name())) ++moment;
  const Failure failure = user_files().write(name(), body);
  if (failure) log_error("mark", failure.about(name()).reason());
  return !failure;
}

size_t MarkReports::waiting() {
  return waiting_files().size();
}

}  // namespace kelbrin
