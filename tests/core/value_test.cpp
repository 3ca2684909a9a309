// The dynamic value and its JSON form.
#include "core/value.h"

#include <cmath>
#include <limits>
#include <set>

#include <gtest/gtest.h>

#include "core/json.h"
#include "core/record.h"
#include "core/value_blocks.h"

namespace kelbrin {
namespace {

struct Place : Record {
  static constexpr Member MEMBERS[] = {{"x", NUMBER}};
};

TEST(Value, containers_are_shared) {
  Dict state{{"res", Dict{{"gold", 5}}}};
  Dict res = state.own_dict("res");
  res.set("gold", 7);
  EXPECT_EQ(state.dict("res").num("gold"), 7);
  const Value copy = Value(state).deep_copy();
  res.set("gold", 9);
  EXPECT_EQ(copy.at_path("res.gold").num(), 7);
}

// Each of them gets hold of a record through what only reads, and writes as deep as it can.
TEST(Value, who_only_reads_never_writes) {
  using Write = void (*)(const View<>& state);
  const Write writes[] = {
      [](const View<>& state) { state.copy().own_dict("world").own_dict("home").set("x", 9); },
      [](const View<>& state) { state.copy().own_dict("world").own_list("marches").add(9); },
      [](const View<>& state) {
        Dict world = Dict{{"world", state["world"]}}.own_dict("world");
        world.own_list("marches").own_dict(0).set("x", 9);
      },
      [](const View<>& state) {
        Dict mine;
        mine.set("world", state.dict("world"));
        mine.own_dict("world").set("home", 9);
      },
      [](const View<>& state) {
        Dict mine;
        mine.merge(state);
        mine.own_dict("world").own_dict("home").clear();
      },
      [](const View<>& state) {
        List marches = state.dict("world").list("marches").copy();
        marches.own_dict(0).set("x", 9);
      },
      [](const View<>& state) {
        Edits<Place> marches{List{state}};
        marches[0].set("x", 9);
        for (Edit<Place> place : marches) place.set("x", 9);
      },
      [](const View<>& state) { *Value(state).own_at_path("world.marches.0.x") = 9; },
      [](const View<>& state) { Value(state).taken_dict().own_dict("world").set("home", 9); },
  };
  const auto make = [] {
    return Dict{{"world", Dict{{"home", Dict{{"x", 1}}}, {"marches", List{Dict{{"x", 2}}}}}}};
  };
  for (const Write write : writes) {
    const View<> state = make();
    write(state);
    EXPECT_EQ(state, make()) << &write - writes;
  }
}

TEST(Value, who_may_write_shares_what_he_stores) {
  Dict home{{"x", 1}};
  Dict world{{"home", home}};
  Dict state;
  state.set("world", world);
  home.set("x", 2);
  state.own_dict("world").own_dict("home").add("x", 5);
  EXPECT_EQ(home.num("x"), 7);

  Edit<Place> place{{"x", 1}};
  Edits<Place> places{List()};
  places.add(place);
  places[0].add("x", 5);
  place.add("x", 1);
  EXPECT_EQ(places[0].num("x"), 7);
}

TEST(Value, reading_never_fails) {
  const View<> dict{{"text", "abc"},
                    {"flag", true},
                    {"real", 2.9},
                    {"huge", 1e300},
                    {"none", std::numeric_limits<double>::quiet_NaN()}};
  EXPECT_EQ(dict.num("text", 4), 4);
  EXPECT_EQ(dict.num("flag", 4), 4) << "a flag is no number";
  EXPECT_EQ(dict.whole("real"), 2);
  EXPECT_EQ(dict.whole("huge"), std::numeric_limits<int64_t>::max());
  EXPECT_EQ(dict.whole("none", 3), 3);
  EXPECT_EQ(dict.text("real", "x"), "x");
  EXPECT_TRUE(dict.list("missing").empty());
  EXPECT_EQ(to_whole(-1e300), std::numeric_limits<int64_t>::min());
  EXPECT_EQ(to_nearest(-2.5), -3);
}

TEST(Value, wrong_kind_is_replaced_by_own_container) {
  Dict state{{"res", 5}};
  state.own_dict("res").set("gold", 1);
  EXPECT_EQ(state.dict("res").num("gold"), 1);
}

TEST(Value, dictionary_keeps_order_through_changes) {
  Dict dict;
  for (int i = 0; i < 40; ++i) dict.set("key" + std::to_string(i), i);
  dict.set("key3", 300);
  EXPECT_TRUE(dict.remove("key5"));
  EXPECT_FALSE(dict.remove("key5"));
  dict.set("a key longer than fourteen bytes", 1);
  EXPECT_EQ(dict.keys()[3], "key3");
  EXPECT_EQ(dict.num("key3"), 300);
  EXPECT_EQ(dict.keys()[5], "key6");
  EXPECT_EQ(dict.num("key39"), 39);
  EXPECT_EQ(dict.num("a key longer than fourteen bytes"), 1);
  EXPECT_FALSE(dict.has("key5"));
}

// Whoever knows how names are hashed could make them all meet, and each look-up a long walk.
TEST(Value, nobody_chooses_names_that_meet) {
  std::set<uint32_t> beginnings, ends;
  for (int i = 1000; i < 1100; ++i) {
    const std::string other = "1234" + std::to_string(i);
    beginnings.insert(detail::DictBlock::hash("\x05|J\x7f\xb9y7\x9e" + other));
    ends.insert(detail::DictBlock::hash(other + "\x93\xfdYf\xb8\xfe\xe8\xd6"));
  }
  EXPECT_GT(beginnings.size(), 90u);
  EXPECT_GT(ends.size(), 90u);
}

TEST(Value, numbers_compare_as_numbers) {
  EXPECT_EQ(Value(5), Value(5.0));
  EXPECT_FALSE(Value(1) == Value(true));
  EXPECT_TRUE(List({1, "two", 3.0}).contains(3));
  EXPECT_EQ(Value(Dict{{"a", 1}, {"b", 2}}), Value(Dict{{"b", 2.0}, {"a", 1}}));
}

TEST(Value, paths_reach_into_lists) {
  Value value = Dict{{"levels", List{Dict{{"dps", 3}}, Dict{{"dps", 4}}}}};
  EXPECT_EQ(value.at_path("levels.1.dps").num(), 4);
  EXPECT_TRUE(value.at_path("levels.7.dps").is_nothing());
  for (const char* missing : {"levels.x", "levels.-1", "levels.1.dps.0", "", "."}) {
    EXPECT_TRUE(value.at_path(missing).is_nothing()) << missing;
    EXPECT_EQ(value.own_at_path(missing), nullptr) << missing;
  }
  *value.own_at_path("levels.1.dps") = 5;
  EXPECT_EQ(value.at_path("levels.1.dps").num(), 5);
}

TEST(Json, text_survives_both_ways) {
  const std::string text =
      R"({"z":1,"a":[true,null,-0.5,1e+30],"text":"line\n\"Привет\" 😀","deep":{"x":{}}})";
  const auto value = parse_json(text);
  ASSERT_TRUE(value);
  EXPECT_EQ(to_json(*value), text);
  EXPECT_EQ(value->at_path("z").kind(), Value::Kind::REAL);
  EXPECT_EQ(*parse_json(to_json(*value, 1)), *value);
}

TEST(Json, numbers_read_back_exactly) {
  for (const double number : {0.1, 1.0 / 3, 123456789.125, 9007199254740993.0, 1e15, 1e-7, 5e-324,
                              1.7e308, -0.0, 4503599627370497.5, 0.30000000000000004}) {
    const auto back = parse_json(to_json(number));
    ASSERT_TRUE(back);
    EXPECT_EQ(back->num(), number) << to_json(number);
  }
  EXPECT_EQ(to_json(100.0), "100");
  EXPECT_EQ(to_json(std::nan("")), "null");
  constexpr double MOST = std::numeric_limits<double>::max();
  EXPECT_EQ(parse_json("1e999")->num(), MOST);
  EXPECT_EQ(parse_json("-1" + std::string(400, '0') + "e-9")->num(), -MOST);
  EXPECT_EQ(parse_json("0." + std::string(400, '0') + "1")->num(), 0);
}

TEST(Json, a_sealed_record_is_like_any_other) {
  const View<> plain{{"id", 7}, {"title", "A \"long\" enough title"}, {"lines", List{1.5, Dict{}}}};
  const auto fresh = [&] { return sealed(plain); };
  ASSERT_TRUE(is_sealed(fresh()));
  EXPECT_EQ(to_json(List{fresh()}), to_json(List{plain}));
  EXPECT_EQ(to_json(fresh(), 2), to_json(plain, 2));
  EXPECT_EQ(fresh(), Value(plain));
  EXPECT_EQ(fresh().dict().size(), plain.size());
  EXPECT_EQ(fresh().dict().copy(), plain);
  EXPECT_EQ(fresh().at_path("lines.0").num(), 1.5);
  EXPECT_EQ((*fresh().dict().begin()).key, "id");

  Dict holder{{"record", fresh()}};
  Dict open = holder.own_dict("record");
  open.set("id", 8);
  EXPECT_FALSE(is_sealed(holder["record"]));
  EXPECT_EQ(holder.dict("record").whole("id"), 8);
  open = fresh().taken_dict();
  open.clear();
  EXPECT_TRUE(open.empty());
  EXPECT_FALSE(is_sealed(sealed(open)));
}

TEST(Json, escapes_and_surrogates) {
  EXPECT_EQ(parse_json(R"("\u0416\ud83d\ude00\/")")->view(), "Ж😀/");
  EXPECT_FALSE(parse_json(R"("\ud83d")"));
}

TEST(Json, last_of_equal_names_counts) {
  EXPECT_EQ(to_json(*parse_json(R"({"a":1,"b":2,"a":3})")), R"({"a":3,"b":2})");
}

TEST(Json, broken_text_gives_one_error_and_nothing_else) {
  for (const char* text : {"", "{", "[1,]", "{\"a\" 1}", "{\"a\":1,}", "nul", "01", "1.", "-",
                           "\"abc", "[1] x", "{1:2}", "\"\\x\"", "\"a\nb\"", "[1 2]", "'a'"}) {
    const Result<Value> value = parse_json(text);
    EXPECT_FALSE(value) << text;
    EXPECT_TRUE(value.failure()) << text;
  }
  EXPECT_TRUE(parse_json(std::string(100000, '['))
                  .failure()
                  .reason()
                  .starts_with("nested too deeply at byte "));
  EXPECT_FALSE(parse_json_dict("[1]"));
}

}  // namespace
}  // namespace kelbrin
