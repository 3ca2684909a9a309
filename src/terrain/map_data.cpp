#include "terrain/map_data.h"

#include <algorithm>

#include "core/command_line.h"
#include "core/digest.h"
#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "terrain/cell_grid.h"

namespace kelbrin {

int GridLayer::longest_row() const {
  size_t longest = 0;
  for (const std::string& row : mask) longest = std::max(longest, row.size());
  return int(longest);
}

namespace {

// A layer as large as the whole world has 80 squares a side, and a forest 160 marks. Whatever lies
// further out is never seen, and must not cost memory.
constexpr size_t MAX_SIDE = 256;
constexpr double FARTHEST = 1024;  // cells

GridLayer layer_of(const View<>& from) {
  GridLayer layer;
  const Views<> origin = from.list("origin");
  const auto near = [](double v) { return std::clamp(v, -FARTHEST, FARTHEST); };
  layer.origin = Cell::of({near(origin[0].num()), near(origin[1].num())});
  for (const Value& row : from.list("mask")) {
    if (layer.mask.size() == MAX_SIDE) break;
    layer.mask.emplace_back(row.view().substr(0, MAX_SIDE));
  }
  return layer;
}

IsoV2MapData::Row row_of(const Views<>& from) {
  return {.cell = Cell::of({from[0].num(-1), from[1].num(-1)}),
          .name = from[2].text(),
          .numbers = {from[2].finite(), from[3].finite()},
          .flag = from[3].flag()};
}

// Null when there is nothing of that name.
const auto* find(const auto& named, std::string_view key) {
  const auto found = named.find(key);
  return found == named.end() ? nullptr : &found->second;
}

}  // namespace

std::string IsoV2MapData::file_path() {
  const std::string chosen = command_line().first_value("map-file");
  return chosen.empty() ? packaged_files().full_path(PATH) : chosen;
}

IsoV2MapData IsoV2MapData::read(const std::string& path) {
  const Result<std::string> text = Folder(".").read(path);
  Result<Dict> entries = text ? parse_json_dict(*text) : Result<Dict>(text.failure());
  if (!entries) log_warning("terrain", entries.failure().about(path).reason());
  return IsoV2MapData(std::move(entries).value_or(Dict()));
}

IsoV2MapData::IsoV2MapData(const View<>& entries)
    : from_cells_(entries.view("source") == "cells"), digest_(md5_of_text(to_json(entries))) {
  for (const auto& [id, cell] : entries.dict("slots")) {
    slots_.emplace(id, row_of(cell.list()).cell);
  }
  for (const auto& [tile, picture] : entries.dict("edges")) edges_.emplace(tile, picture.text());
  for (const auto& [key, value] : entries) {
    if (value.is_dict()) {
      if (!value.dict().empty()) layers_.emplace(key, layer_of(value.dict()));
      continue;
    }
    std::vector<Row>& rows = lists_[std::string(key)];
    for (const Value& row : value.list()) rows.push_back(row_of(row.list()));
  }
}

const GridLayer* IsoV2MapData::grid(std::string_view key) const {
  return find(layers_, key);
}

std::span<const IsoV2MapData::Row> IsoV2MapData::list(std::string_view key) const {
  const std::vector<Row>* rows = find(lists_, key);
  return rows ? *rows : std::span<const Row>();
}

std::vector<Cell> IsoV2MapData::marks(char kind) const {
  std::vector<Cell> cells;
  for (const Row& row : list("marks")) {
    const bool wanted = row.name == std::string_view(&kind, 1);
    if (wanted && GENERATED_WORLD.contains(row.cell)) cells.push_back(row.cell);
  }
  return cells;
}

std::optional<Cell> IsoV2MapData::slot(std::string_view id) const {
  const Cell* cell = find(slots_, id);
  return cell ? std::optional(*cell) : std::nullopt;
}

std::string_view IsoV2MapData::edge(std::string_view tile_key) const {
  const std::string* picture = find(edges_, tile_key);
  return picture ? *picture : std::string_view();
}

IsoV2MapData IsoV2MapData::with_plateau(GridLayer plateau) const {
  IsoV2MapData map = *this;
  for (const char* layer : {"plateau2", "plateau3", "ridge"}) map.layers_.erase(layer);
  map.layers_["plateau"] = std::move(plateau);
  return map;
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

std::vector<std::string> sorted_keys(const View<>& dict) {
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
  const View<> dict = value.dict();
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

Failure IsoV2MapData::save(const View<>& entries, const std::string& path) {
  const View<> map = with_whole_numbers(entries).dict();
  std::vector<std::string> written;
  for (const std::string& key : sorted_keys(map)) {
    written.push_back(in_quotes(key) + ": " + entry(key, map[key]));
  }
  return Folder(".").write(path, "{\n" + lines(written, "  ") + "}\n");
}

}  // namespace kelbrin
