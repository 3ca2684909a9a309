#include "content/modules.h"

#include <algorithm>

#include "core/files.h"
#include "core/format.h"
#include "core/json_file.h"
#include "core/log.h"

namespace kelbrin {

namespace {

constexpr const char* INDEX_PATH = "data/modules_index.json";
constexpr int64_t DEFAULT_ORDER = 1000;

// Kind, check of its data, packaged folder.
struct KindRow {
  std::string_view name;
  Failure (*validate)(const View<>&);
  std::string_view folder;
};
constexpr KindRow KINDS[] = {
    {"fx", Fx::validate, "fx"},
    {"elements", Elements::validate, "elements"},
    {"effects", Effects::validate, "effects"},
    {"tanks", Tanks::validate, "units/tanks"},
    {"events", Events::validate, "events"},
};

const KindRow* kind_row(std::string_view name) {
  for (const KindRow& row : KINDS) {
    if (row.name == name) return &row;
  }
  return nullptr;
}

std::string_view kind_of_key(std::string_view key) {
  return key.substr(0, key.find('/'));
}
std::string_view id_of_key(std::string_view key) {
  const size_t slash = key.find('/');
  return slash == std::string_view::npos ? std::string_view() : key.substr(slash + 1);
}

// Where a module could come from; a download takes the place of the packaged one.
struct Candidate {
  std::string root, hash;
  bool packaged;
};

class Scan {
 public:
  std::shared_ptr<const Content> run(int64_t generation) {
    content_->generation = generation;
    list_packaged();
    const View<> state = read_json_dict(user_files(), Modules::STATE_PATH).value_or({});
    list_downloaded(state);
    drop_inactive(state);
    for (const auto& [key, candidate] : candidates_) add(key, candidate);
    sort();
    make_tables();
    return content_;
  }

 private:
  void put(std::string_view key, Candidate candidate) {
    if (!Modules::key_is_safe(key)) return log_warning("modules", fill("unusable key: %s", {key}));
    const auto found =
        std::ranges::find(candidates_, key, &std::pair<std::string, Candidate>::first);
    if (found != candidates_.end()) {
      found->second = std::move(candidate);
    } else {
      candidates_.emplace_back(key, std::move(candidate));
    }
  }
  void list_packaged() {
    const View<> hashes = Modules::builtin_hashes();
    for (const auto& [key, hash] : hashes)
      put(key, {Modules::builtin_root(key), hash.text(), true});
  }
  void list_downloaded(const View<>& state) {
    for (const Value& key : state.list("need_update")) content_->need_update.push_back(key.text());
    const View<> downloaded = state.dict("downloaded");
    for (const auto& [key, hash] : downloaded)
      put(key, {"modules/" + std::string(key), hash.text(), false});
  }
  // A kind that the content host lists at all is exactly as listed; the others stay as they are.
  void drop_inactive(const View<>& state) {
    if (!state["active"].is_list()) return;
    const Views<> active = state.list("active");
    const auto listed_kind = [&](std::string_view kind) {
      return std::ranges::any_of(active,
                                 [&](const Value& key) { return kind_of_key(key.view()) == kind; });
    };
    std::erase_if(candidates_, [&](const auto& entry) {
      return listed_kind(kind_of_key(entry.first)) && !active.contains(entry.first);
    });
  }

  void add(const std::string& key, const Candidate& candidate) {
    const Folder& files = candidate.packaged ? packaged_files() : user_files();
    const Result<Dict> data = read_json_dict(files, candidate.root + "/module.json");
    if (!data) {
      content_->errors.push_back(data.failure().reason());
      return;
    }
    const int64_t framework = data->whole("framework", 1);
    if (framework > Modules::FRAMEWORK) {
      content_->need_update.push_back(key);
      return;
    }
    const KindRow* kind = kind_row(kind_of_key(key));
    const Failure problem = kind ? kind->validate(*data)
                                 : Failure(fill("unknown module kind \"%s\"", {kind_of_key(key)}));
    if (problem) {
      content_->errors.push_back(problem.about(key).reason());
      log_warning("modules", content_->errors.back());
      return;
    }
    content_->modules.push_back({.key = key,
                                 .kind = std::string(kind_of_key(key)),
                                 .id = std::string(id_of_key(key)),
                                 .root = candidate.root,
                                 .packaged = candidate.packaged,
                                 .hash = candidate.hash,
                                 .version = data->whole("version", 1),
                                 .framework = framework,
                                 .order = data->whole("order", DEFAULT_ORDER),
                                 .data = *data});
  }

  void sort() {
    const auto rank = [](const ModuleRecord& module) { return kind_row(module.kind) - KINDS; };
    std::ranges::sort(content_->modules, [&](const ModuleRecord& a, const ModuleRecord& b) {
      if (rank(a) != rank(b)) return rank(a) < rank(b);
      return a.order != b.order ? a.order < b.order : a.id < b.id;
    });
  }
  std::vector<const ModuleRecord*> of(std::string_view kind) const {
    std::vector<const ModuleRecord*> found;
    for (const ModuleRecord& module : content_->modules) {
      if (module.kind == kind) found.push_back(&module);
    }
    return found;
  }
  void make_tables() {
    content_->fx = Fx::make_table(of("fx"));
    content_->elements = Elements::make_table(of("elements"));
    content_->effects = Effects::make_table(of("effects"));
    content_->tanks = Tanks::make_table(of("tanks"));
    content_->events = Events::make_table(of("events"));
  }

  std::shared_ptr<Content> content_ = std::make_shared<Content>();
  std::vector<std::pair<std::string, Candidate>> candidates_;
};

// The content of this program; empty until somebody asks.
std::shared_ptr<const Content>& current() {
  static std::shared_ptr<const Content> content;
  return content;
}

}  // namespace

const ModuleRecord* Content::find(std::string_view kind, std::string_view id) const {
  for (const ModuleRecord& module : modules) {
    if (module.kind == kind && module.id == id) return &module;
  }
  return nullptr;
}

namespace Modules {

const std::shared_ptr<const Content>& content() {
  if (!current()) rescan();
  return current();
}

void rescan() {
  current() = Scan().run(current() ? current()->generation + 1 : 1);
}

std::vector<const ModuleRecord*> of(std::string_view kind) {
  std::vector<const ModuleRecord*> found;
  for (const ModuleRecord& module : content()->modules) {
    if (module.kind == kind) found.push_back(&module);
  }
  return found;
}

const ModuleRecord* find(std::string_view kind, std::string_view id) {
  return content()->find(kind, id);
}

Dict hashes() {
  Dict result;
  for (const ModuleRecord& module : content()->modules) result.set(module.key, module.hash);
  return result;
}

int64_t generation() {
  return current() ? current()->generation : 0;
}

std::string builtin_root(std::string_view key) {
  const KindRow* kind = kind_row(kind_of_key(key));
  return std::string(kind ? kind->folder : kind_of_key(key)) + "/" + std::string(id_of_key(key));
}

Dict builtin_hashes() {
  Dict result;
  const View<> modules = read_json_dict(packaged_files(), INDEX_PATH).value_or({}).dict("modules");
  for (const auto& [key, entry] : modules) result.set(key, entry.dict().text("hash"));
  return result;
}

ModuleFile file(const ModuleRecord* module, std::string_view name) {
  if (!module || name.empty() || !is_safe_path(name)) return {};
  return {module->root + "/" + std::string(name), module->packaged};
}

bool key_is_safe(std::string_view key) {
  return is_safe_path(key) && std::ranges::count(key, '/') == 1 &&
         key.find('.') == std::string_view::npos;
}

}  // namespace Modules
}  // namespace kelbrin
