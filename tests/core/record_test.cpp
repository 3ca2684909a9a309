// Records read and write the dictionary behind them, under the names that are stored.
#include "core/record.h"

#include <gtest/gtest.h>

#include "core/json.h"

namespace kelbrin {
namespace {

struct Wheel : Record {
  static constexpr Member MEMBERS[] = {
      {"size", NUMBER},
      {"spare", FLAG},
  };
};
struct Car : Record {
  static constexpr Member MEMBERS[] = {
      {"owner", TEXT, {}, "who"},  // older saves call it so
      {"wheels", LIST, Wheel::MEMBERS},   {"rented", MAP, Wheel::MEMBERS},
      {"engine", RECORD, Wheel::MEMBERS}, {"note", ANY},
  };
};

// What reads never becomes what writes, not even as a copy.
template <class Writer, class... Readers>
constexpr bool NEVER_BECOMES = (!std::is_constructible_v<Writer, Readers> && ...);
static_assert(NEVER_BECOMES<Dict, View<>, View<Car>, const Dict&, const Edit<Car>&, const Value&>);
static_assert(NEVER_BECOMES<List, Views<>, Views<Wheel>, const List&, const Edits<Wheel>&>);
static_assert(NEVER_BECOMES<Edit<Car>, View<>, View<Car>, const Dict&, const Edit<Car>&, Value&>);
static_assert(NEVER_BECOMES<Edits<Wheel>, Views<>, Views<Wheel>, const Edits<Wheel>&>);
static_assert(NEVER_BECOMES<EditMap<Wheel>, View<>, ViewMap<Wheel>, const EditMap<Wheel>&>);
// Who may write hands that on.
static_assert(std::is_constructible_v<Dict, Dict&> && std::is_constructible_v<Edit<Car>, Dict&> &&
              std::is_constructible_v<Edit<Car>, Edit<Car>&> &&
              std::is_constructible_v<List, List&>);

TEST(Records, write_what_is_saved) {
  Edit<Car> car{{"owner", "Ann"}, {"note", 5}};
  car.own_records<Wheel>("wheels").add(Edit<Wheel>{{"size", 17}});
  car.own_map<Wheel>("rented").own("left").set("spare", true);
  for (Edit<Wheel> wheel : car.own_records<Wheel>("wheels")) wheel.add("size", 1);
  for (auto [id, wheel] : car.own_map<Wheel>("rented")) wheel.set("size", 3);
  EXPECT_EQ(to_json(car), R"({"who":"Ann","note":5,"wheels":[{"size":18}],)"
                          R"("rented":{"left":{"spare":true,"size":3}}})");
  EXPECT_TRUE(car.own_map<Wheel>("rented").remove("left"));
  EXPECT_FALSE(car.remove("engine"));
}

TEST(Records, read_anything) {
  const View<> saved = *parse_json_dict(
      R"({"who":7,"wheels":[{"size":"big"},3],"rented":[],"engine":{"size":2},"unknown":1})");
  const View<Car> car = saved;
  EXPECT_EQ(car.text("owner", "nobody"), "nobody");
  EXPECT_EQ(car.record<Wheel>("engine").whole("size"), 2);
  EXPECT_TRUE(car.map<Wheel>("rented")["left"].empty());
  double sum = 0;
  for (const View<Wheel> wheel : car.records<Wheel>("wheels")) sum += wheel.num("size", 1);
  EXPECT_EQ(sum, 2);
  EXPECT_EQ(car, saved);
}

}  // namespace
}  // namespace kelbrin
