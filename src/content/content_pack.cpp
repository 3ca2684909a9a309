#include "content/content_pack.h"

#include <algorithm>
#include <set>

#include "content/build_info.h"
#include "content/modules.h"
#include "core/build_facts.h"
#include "core/clock.h"
#include "core/digest.h"
#include "core/files.h"
#include "core/format.h"
#include "core/json.h"
#include "core/json_file.h"
#include "core/log.h"
#include "core/message_id.h"
#include "core/messages.h"
#include "core/settings_file.h"
#include "core/text.h"
#include "core/zip.h"

namespace kelbrin {

namespace {

constexpr const char* ZIP_TMP = "modules/_download.zip";
constexpr double CHECK_TIMEOUT = 6, DOWNLOAD_TIMEOUT = 300;  // seconds
constexpr int PATIENCE = 5;                                  // seconds without news
constexpr int64_t LIST_BYTES = 4 << 20, MOST_ARCHIVE_BYTES = 64 << 20, SPARE_BYTES = 1 << 20;
constexpr size_t HISTORY_LIMIT = 60;
constexpr std::string_view ENDINGS[] = {"json", "png", "webp", "jpg", "ogg", "wav", "glb"};
// Stands among the changed keys when the host lists others than before.
constexpr const char* LIST_CHANGED = "список";
// Of builds whose packaged configuration names no host.
constexpr const char* DEFAULT_HOST = "";

std::string folder_of(std::string_view key) {
  return "modules/" + std::string(key);
}

std::string without_slashes(std::string url) {
  while (url.ends_with('/')) url.pop_back();
  return url;
}

bool is_unpacked(std::string_view name) {
  const size_t point = name.rfind('.');
  if (point == std::string_view::npos) return false;
  return std::ranges::find(ENDINGS, to_lower(name.substr(point + 1))) != std::end(ENDINGS);
}

void report(const Failure& failure) {
  if (failure) log_warning("modules", failure.reason());
}

std::set<std::string> keys_of(const Views<>& list) {
  std::set<std::string> keys;
  for (const Value& key : list) keys.insert(key.text());
  return keys;
}

}  // namespace

// What one comparison with the host's list leads to.
struct ContentPack::Plan {
  Dict downloaded;  // key → hash
  List active, need_update;
  std::vector<Listed> queue;
  std::vector<std::string> changes;
  int64_t total = 0;

  void drop(const std::string& key) {
    report(user_files().remove_tree(folder_of(key)).about(key));
    downloaded.remove(key);
    changes.push_back(key);
  }
};

ContentPack::ContentPack(const CommandLine& line) {
  BuildInfo::capture();
  const bool named = line.has("modules-host");
  host_ = named ? without_slashes(line.value("modules-host")) : dev_host();
  // Who works on the program uses what lies in the source tree.
  if (!named && DEBUG_BUILD) host_.clear();
  boot_done_ = host_.empty();
  if (!boot_done_) start(boot());
}

void ContentPack::frame() {
  http_.poll();
  if (phase_ != Phase::DOWNLOADING) return;
  progress(received_ + (transfer_ ? transfer_->received() : 0), total_);
}

std::string ContentPack::dev_host() {
  const std::string url = SettingsFile::read(packaged_files(), CONFIG_PATH).text("host", "url");
  return without_slashes(url.starts_with("http") ? url : DEFAULT_HOST);
}

// ── Syncing ─────────────────────────────────────────────────────────────────────────────────────

Task<void> ContentPack::boot() {
  const Result<int64_t> changes = co_await sync();
  boot_done_ = true;
  boot_finished(changes.value_or(0) > 0);
}

void ContentPack::check_now() {
  if (host_.empty()) return notice("Module download is off"_t);
  if (phase_ != Phase::IDLE) return notice("Already checking"_t);
  start(check());
}

Task<void> ContentPack::check() {
  notice("Checking for updates…"_t);
  const Result<int64_t> changes = co_await sync();
  if (!changes) {
    notice(MessageId::from_data(changes.failure().reason()));
  } else if (*changes == 0) {
    notice("No updates"_t);
  } else {
    reload_wanted();
  }
}

Task<Result<int64_t>> ContentPack::sync() {
  phase_ = Phase::CHECKING;
  pending_bytes_ = 0;
  const std::string body = co_await request(host_ + "/modules.json", CHECK_TIMEOUT, LIST_BYTES);
  const auto list = parse_json_dict(body);
  if (!list || !(*list)["modules"].is_dict()) {
    if (!body.empty())
      log_warning("modules", fill("список модулей не разобрался: %d байт", {body.size()}));
    phase_ = Phase::IDLE;
    check_finished(0);
    co_return Failure("The site is not responding"_t.id());
  }
  Plan plan = compare(list->dict("modules"));
  pending_bytes_ = total_ = plan.total;
  check_finished(plan.total);

  if (!plan.queue.empty()) {
    phase_ = Phase::DOWNLOADING;
    received_ = 0;
    notice(
        fill(messages().text("Updating %.1f MB…"_t), {static_cast<double>(plan.total) / 1048576}));
    for (const Listed& module : plan.queue) {
      if (co_await fetch(module)) {
        plan.downloaded.set(module.key, module.hash);
        plan.changes.push_back(module.key);
      }
      received_ += module.size;
      // Nobody waits for the same silence again and again: the next check asks for the rest.
      if (host_is_silent_) break;
    }
  }
  phase_ = Phase::IDLE;
  const View<> state{
      {"downloaded", plan.downloaded}, {"active", plan.active}, {"need_update", plan.need_update}};
  const Failure unsaved =
      user_files().write(Modules::STATE_PATH, to_json(state)).about(Modules::STATE_PATH);
  Modules::rescan();
  if (unsaved) {
    report(unsaved);
    co_return Failure("The update could not be saved"_t.id());
  }
  newer_game = !plan.need_update.empty();
  if (plan.changes.empty()) co_return 0;
  write_history(plan.total, plan.changes);
  log_info("modules", fill("updated: %s", {join(plan.changes, ", ")}));
  co_return static_cast<int64_t>(plan.changes.size());
}

// Decides for each module whether the packaged copy, the kept download or a new one is wanted, and
// deletes what nobody wants any more.
ContentPack::Plan ContentPack::compare(const View<>& modules) {
  const View<> state = read_json_dict(user_files(), Modules::STATE_PATH).value_or({});
  const View<> packaged = Modules::builtin_hashes();
  Plan plan;
  const View<> kept = state.dict("downloaded");
  for (const auto& [key, hash] : kept) {
    if (Modules::key_is_safe(key)) plan.downloaded.set(key, hash);
  }
  for (const auto& [name, value] : modules) {
    const std::string key(name);
    const View<> entry = value.dict();
    if (!Modules::key_is_safe(key)) {
      log_warning("modules", fill("unusable key: %s", {key}));
      continue;
    }
    if (entry.whole("framework", 1) > Modules::FRAMEWORK) {
      plan.need_update.add(key);
      continue;
    }
    plan.active.add(key);
    const std::string wanted = entry.text("hash");
    // A stop in the middle of an exchange leaves a key without its folder.
    if (plan.downloaded.has(key) && plan.downloaded.text(key) == wanted &&
        user_files().exists(folder_of(key) + "/module.json"))
      continue;
    if (packaged.text(key) == wanted) {
      if (plan.downloaded.has(key)) plan.drop(key);
      continue;
    }
    const int64_t size = std::clamp<int64_t>(entry.whole("size"), 0, MOST_ARCHIVE_BYTES);
    plan.queue.push_back({key, wanted, entry.text("sha256"), size});
    plan.total += size;
  }
  for (const std::string& key : plan.downloaded.keys()) {
    if (!modules.has(key)) plan.drop(key);
  }
  if (!state["active"].is_list() || keys_of(state.list("active")) != keys_of(plan.active)) {
    plan.changes.push_back(LIST_CHANGED);
  }
  return plan;
}

// ── Archives ────────────────────────────────────────────────────────────────────────────────────

Task<bool> ContentPack::fetch(Listed module) {
  const std::string url = fill("%s/modules/%s.zip", {host_, module.key});
  // The list may leave the size out.
  const int64_t most = module.size > 0 ? std::min(module.size + SPARE_BYTES, MOST_ARCHIVE_BYTES)
                                       : MOST_ARCHIVE_BYTES;
  const std::string archive = co_await request(url, DOWNLOAD_TIMEOUT, most);
  if (archive.empty() || sha256(archive) != module.sha256) {
    log_warning("modules", fill("%s failed to download or is corrupted", {module.key}));
    co_return false;
  }
  const Failure failure = unpack(module, archive);
  report(failure.about(module.key));
  co_return !failure;
}

Failure ContentPack::unpack(const Listed& module, const std::string& archive) const {
  const Folder& files = user_files();
  if (Failure failure = files.write(ZIP_TMP, archive)) return failure;
  const std::string fresh = folder_of(module.key) + ".new", old = folder_of(module.key);
  if (Failure failure = files.remove_tree(fresh)) return failure;
  Failure failure = read_zip(
      archive,
      [&](std::string_view name, std::string_view bytes) {
        return is_unpacked(name) ? files.write(fresh + "/" + std::string(name), bytes) : Failure();
      },
      {.skip_unsafe = true});
  report(files.remove(ZIP_TMP));
  if (!failure && !files.exists(fresh + "/module.json")) failure = Failure("no module.json");
  if (!failure) failure = files.remove_tree(old);
  if (!failure) failure = files.rename(fresh, old);
  if (failure) report(files.remove_tree(fresh));
  return failure;
}

Task<std::string> ContentPack::request(std::string url, double timeout, int64_t most_bytes) {
  transfer_ = http_.get(url, {.timeout = timeout, .patience = PATIENCE, .most_bytes = most_bytes});
  const HttpAnswer answer = co_await transfer_->answer;
  transfer_ = nullptr;
  host_is_silent_ = answer.result == HttpAnswer::SILENCE;
  if (answer.not_started) {
    log_warning("modules", fill("%s: запрос не ушёл, ошибка %d", {url, answer.not_started}));
  } else if (!answer.ok()) {
    log_warning("modules", fill("%s: результат %d, код %d", {url, answer.result, answer.status}));
  }
  co_return answer.ok() ? answer.body : std::string();
}

// ── What has been updated ───────────────────────────────────────────────────────────────────────

Views<PackUpdate> ContentPack::history() {
  return read_json(user_files(), HISTORY_PATH).value_or({});
}

void ContentPack::write_history(int64_t size, const std::vector<std::string>& changes) const {
  const double now = clock().unix_time();
  const CalendarTime local = calendar_time(now + clock().zone_offset(now));
  List entries{Edit<PackUpdate>{
      {"time", fill("%02d-%02d %02d:%02d", {local.month, local.day, local.hour, local.minute})},
      {"sha", current_pack_sha()},
      {"size", size},
      {"note", fill(messages().text("Modules: %s"_t), {join(changes, ", ")})}}};
  for (const View<PackUpdate> entry : history()) {
    if (entries.size() < HISTORY_LIMIT && !entry.empty()) entries.add(entry);
  }
  report(user_files().write(HISTORY_PATH, to_json(entries)).about(HISTORY_PATH));
}

std::string ContentPack::current_pack_sha() {
  const View<> hashes = Modules::hashes();
  std::vector<std::string> keys = hashes.keys();
  std::ranges::sort(keys);
  std::string lines;
  for (const std::string& key : keys) lines += key + "=" + hashes.text(key) + "\n";
  return sha256(lines).substr(0, 8);
}

}  // namespace kelbrin
