#include "terrain/map_data.h"

#include <algorithm>
#include <map>

#include "core/command_line.h"
#include "core/digest.h"
#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "terrain/grid_plateau.h"
#include "terrain/terrain.h"

namespace kelbrin {

int GridLayer::longest_row() const {
  size_t longest = 0;
  for (const std::string& row : mask) longest = std::max(longest, row.size());
  return int(longest);
}

namespace IsoV2MapData {

std::string override;
bool generating = false;

namespace {

// A layer as large as the whole world has 80 squares a side, and a forest 160 marks. Whatever lies
// further out is never seen, and must not cost memory.
constexpr size_t MAX_SIDE = 256;
constexpr double FARTHEST = 1024;  // cells
constexpr std::string_view LAND[] = {"plateau", "plateau2", "plateau3", "ridge", "water",
                                     "falls",   "bridge",   "beach",    "edges", "pieces"};

struct Map {
  bool loaded = false;
  Dict data;
  std::string digest;
  std::map<std::string, GridLayer, std::less<>> layers;
  std::string land;  // text of its layers at the last reset
} map;

GridLayer layer_of(const Dict& from) {
  GridLayer layer;
  const List origin = from.list("origin");
  const auto near = [](double v) { return std::clamp(v, -FARTHEST, FARTHEST); };
  layer.origin = Cell::of({near(origin[0].num()), near(origin[1].num())});
  for (const Value& row : from.list("mask")) {
    if (layer.mask.size() == MAX_SIDE) break;
    layer.mask.emplace_back(row.view().substr(0, MAX_SIDE));
  }
  return layer;
}

void take(Dict data) {
  map.loaded = true;
  map.data = std::move(data);
  map.digest = md5_of_text(to_json(map.data));
  map.layers.clear();
  for (const auto& [key, value] : map.data) {
    if (key != "slots" && key != "edges" && value.is_dict() && !value.dict().empty()) {
      map.layers.emplace(key, layer_of(value.dict()));
    }
  }
}

void load() {
  const std::string path = file_path();
  if (generating || !packaged_files().exists(path)) return take({});
  const Result<std::string> text = packaged_files().read(path);
  const Result<Dict> read = text ? parse_json_dict(*text) : Result<Dict>(text.failure());
  if (!read) log_warning("terrain", read.failure().about(path).reason());
  take(read.value_or(Dict{}));
}

}  // namespace

std::string file_path() {
  if (!override.empty()) return override;
  const std::string chosen = command_line().first_value("map-file");
  return chosen.empty() ? std::string(PATH) : chosen;
}

const Dict& data() {
  if (!map.loaded) load();
  return map.data;
}

bool has(std::string_view key) {
  return data().has(key);
}

List list(std::string_view key) {
  return data().list(key);
}

Cell cell_of(const List& row) {
  return Cell::of({row[0].num(-1), row[1].num(-1)});
}

const GridLayer* grid(std::string_view key) {
  if (!map.loaded) load();
  const auto found = map.layers.find(key);
  return found == map.layers.end() ? nullptr : &found->second;
}

const std::string& digest() {
  if (!map.loaded) load();
  return map.digest;
}

std::string_view edge(std::string_view tile_key) {
  return data().dict("edges").view(tile_key);
}

void replace(Dict data) {
  take(std::move(data));
}

void refresh(bool from_disk) {
  if (from_disk) {
    map.loaded = false;
    map.land.clear();
  }
  reset_caches();
}

void reset_caches() {
  List layers;
  for (const std::string_view key : LAND) layers.add(data()[key]);
  std::string land = to_json(layers);
  if (land != map.land) {
    map.land = std::move(land);
    IsoV2GridPlateau::read_map();
  }
  IsoV2Terrain::changed();
}

// ── Writing ──────────────────────────────────────────────────────────────────────────────────────

namespace {

Value with_whole_numbers(const Value& value) {
  if (value.is_list()) {
    List list;
    for (const Value& item : value.list()) list.add(with_whole_numbers(item));
    return list;
  }
  if (value.is_dict()) {
    Dict dict;
    for (const auto& [key, item] : value.dict()) dict.set(key, with_whole_numbers(item));
    return dict;
  }
  const double number = value.num(0.5);  // a fraction stays as it is
  return std::abs(number - std::round(number)) < 1e-6 ? Value(to_nearest(number)) : value;
}

std::string in_quotes(std::string_view text) {
  return to_json(Value(text));
}

// Texts one a line, with commas between them.
std::string lines(const std::vector<std::string>& texts, std::string_view indent) {
  std::string all;
  for (const std::string& text : texts) {
    if (!all.empty()) all += ",\n";
    all.append(indent).append(text);
  }
  return all.empty() ? all : all + "\n";
}

std::vector<std::string> sorted_keys(const Dict& dict) {
  std::vector<std::string> keys = dict.keys();
  std::ranges::sort(keys);
  return keys;
}

std::string entry(const std::string& key, const Value& value) {
  std::vector<std::string> items;
  if (value.is_list()) {
    for (const Value& item : value.list()) items.push_back(to_json(item));
    return "[\n" + lines(items, "    ") + "  ]";
  }
  const Dict dict = value.dict();
  if (key == "edges" && value.is_dict()) {
    for (const std::string& tile : sorted_keys(dict)) {
      items.push_back(in_quotes(tile) + ": " + to_json(dict[tile]));
    }
    return "{\n" + lines(items, "    ") + "  }";
  }
  if (!dict.has("mask")) return to_json(value);
  for (const Value& row : dict.list("mask")) items.push_back(in_quotes(row.view()));
  const Value origin = dict.has("origin") ? dict["origin"] : Value(List{0, 0});
  return "{\n    \"origin\": " + to_json(origin) + ",\n    \"mask\": [\n" + lines(items, "      ") +
         "    ]\n  }";
}

}  // namespace

Failure save(std::string_view path) {
  take(with_whole_numbers(data()).dict());
  std::vector<std::string> entries;
  for (const std::string& key : sorted_keys(map.data)) {
    entries.push_back(in_quotes(key) + ": " + entry(key, map.data[key]));
  }
  const std::string target = path.empty() ? file_path() : std::string(path);
  return packaged_files().write(target, "{\n" + lines(entries, "  ") + "}\n");
}

}  // namespace IsoV2MapData

}  // namespace kelbrin
