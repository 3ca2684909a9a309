#include "game/rules/world_bake.h"

#include "core/files.h"
#include "core/record_file.h"
#include "game/catalogue/resources.h"

namespace kelbrin {

namespace {

uint32_t file_version() {
  return static_cast<uint32_t>(WorldMap::version());
}

// The table's own text: sites hold no copy.
std::string_view mined(std::string_view resource) {
  for (const std::string_view known : Res::MINED) {
    if (known == resource) return known;
  }
  return {};
}

List list_of(const WorldRelief::Grid& grid) {
  List numbers;
  for (int y = 0; y < WorldRelief::Grid::SIDE; ++y) {
    for (int x = 0; x < WorldRelief::Grid::SIDE; ++x) numbers.add(grid.corner(x, y));
  }
  return numbers;
}

std::vector<float> numbers_of(const Views<>& list) {
  std::vector<float> numbers;
  for (const Value& number : list) numbers.push_back(float(number.num()));
  numbers.resize(size_t(WorldRelief::Grid::SIDE) * WorldRelief::Grid::SIDE);
  return numbers;
}

List list_of(const std::vector<WorldRelief::Course>& courses) {
  List baked;
  for (const WorldRelief::Course& course : courses) {
    List points;
    for (const Vec2 point : course.points) {
      points.add(point.x);
      points.add(point.y);
    }
    baked.add(Edit<BakedCourse>{{"points", points}, {"width", course.width}, {"top", course.top}});
  }
  return baked;
}

std::vector<WorldRelief::Course> courses_of(const Views<BakedCourse>& baked) {
  std::vector<WorldRelief::Course> courses;
  for (const View<BakedCourse> row : baked) {
    WorldRelief::Course& course = courses.emplace_back();
    course.width = row.num("width");
    course.top = row.num("top");
    const Views<> points = row.list("points");
    for (int64_t i = 0; i + 1 < int64_t(points.size()); i += 2)
      course.points.push_back({points[i].num(), points[i + 1].num()});
  }
  return courses;
}

}  // namespace

Edit<WorldBake> WorldBake::make(const WorldRelief& relief, const std::vector<WorldSite>& sites) {
  List baked;
  for (const WorldSite& site : sites) {
    baked.add(Edit<BakedSite>{{"id", site.id},
                              {"cell", List{site.cell.x, site.cell.y}},
                              {"kind", static_cast<int>(site.kind)},
                              {"level", site.level},
                              {"res", site.res},
                              {"general", site.general}});
  }
  return {{"version", WorldMap::version()},
          {"size", List{WorldMap::SIZE, WorldMap::SIZE}},
          {"water", list_of(relief.water_)},
          {"road", list_of(relief.roads_near_)},
          {"height", list_of(relief.heights_)},
          {"ridge", list_of(relief.ridge_heights_)},
          {"light", list_of(relief.lights_)},
          {"rivers", list_of(relief.rivers_)},
          {"roads", list_of(relief.roads_)},
          {"ridges", list_of(relief.ridges_)},
          {"sites", baked}};
}

std::string WorldBake::to_file(Edit<WorldBake> record) {
  return pack_record(record.handle(), file_version());
}

std::optional<View<WorldBake>> WorldBake::load_valid() {
  const Result<std::string> bytes = packaged_files().read(FILE);
  if (!bytes) return std::nullopt;
  const std::optional<Dict> record = unpack_record(*bytes, file_version());
  const Views<> size{WorldMap::SIZE, WorldMap::SIZE};
  if (!record || record->whole("version") != WorldMap::version() || record->list("size") != size)
    return std::nullopt;
  return *record;
}

WorldRelief WorldBake::relief(const View<WorldBake>& record) {
  WorldRelief relief(true);
  relief.water_ = WorldRelief::Grid(-99, numbers_of(record.list("water")));
  relief.roads_near_ = WorldRelief::Grid(99, numbers_of(record.list("road")));
  relief.heights_ = WorldRelief::Grid(0, numbers_of(record.list("height")));
  relief.ridge_heights_ = WorldRelief::Grid(0, numbers_of(record.list("ridge")));
  relief.lights_ = WorldRelief::Grid(1, numbers_of(record.list("light")));
  relief.rivers_ = courses_of(record.records<BakedCourse>("rivers"));
  relief.roads_ = courses_of(record.records<BakedCourse>("roads"));
  relief.ridges_ = courses_of(record.records<BakedCourse>("ridges"));
  // Lakes are few numbers, only wanted for finer pictures.
  relief.flat_ = WorldMap::flat();
  if (!relief.flat_) relief.plan_lakes();
  return relief;
}

std::vector<WorldSite> WorldBake::sites(const View<WorldBake>& record) {
  std::vector<WorldSite> sites;
  for (const View<BakedSite> baked : record.records<BakedSite>("sites")) {
    const Views<> cell = baked.list("cell");
    sites.push_back({baked.text("id"),
                     {static_cast<int>(cell[0].whole()), static_cast<int>(cell[1].whole())},
                     static_cast<WorldSite::Kind>(baked.whole("kind")),
                     baked.whole("level"),
                     mined(baked.view("res")),
                     baked.whole("general")});
  }
  return sites;
}

}  // namespace kelbrin
