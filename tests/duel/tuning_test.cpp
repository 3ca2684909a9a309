// Tuned numbers and formulas: what is let in, and what it changes.
#include "duel/duel_numbers.h"
#include "duel_fixture.h"

namespace kelbrin {
namespace {

class TuningTest : public DuelTest {
 protected:
  static std::string formula_problem(const char* id, const std::string& text) {
    return DuelBalance::problem({{"formulas", Dict{{"text", Dict{{id, text}}}}}});
  }
};

TEST_F(TuningTest, a_change_set_applies_and_resets) {
  const auto before = DuelBalance::tables();
  DuelBalance::set_value("tanks", "heavy", "hp", 300);
  DuelBalance::set_value("weapons", "flame_jet", "jet.near", 0.5);
  DuelBalance::set_value("elements", "fire", "2.dps", 9);
  DuelBalance::set_value("tanks", "heavy", "wings", 2);  // there is no such number
  EXPECT_EQ(DuelBalance::value("tanks", "heavy", "wings"), 0);
  EXPECT_EQ(DuelBalance::count(), 3);
  const View<> changes = DuelBalance::diff();
  const auto tuned = DuelBalance::tables();
  EXPECT_EQ(tuned->hp(tuned->tank_index("heavy"), 1), 300);
  EXPECT_EQ(tuned->elements[tuned->element_slot("fire")].at(3).dps, 9);
  EXPECT_NE(before->hp(0, 1), 300) << "who holds the old tables keeps them";

  DuelBalance::apply({});
  EXPECT_EQ(DuelBalance::count(), 0);
  DuelBalance::apply(changes);
  EXPECT_EQ(DuelBalance::diff(), changes);
  EXPECT_EQ(DuelBalance::effective(changes), changes);

  // New content brings its own numbers; those of the program stay tuned.
  DuelBalance::set_value("base", "move", "speed", 7);
  Modules::rescan();
  EXPECT_EQ(DuelBalance::diff(), (Dict{{"base", Dict{{"move", Dict{{"speed", 7}}}}}}));
}

TEST_F(TuningTest, refused_sets) {
  const auto problem = [](const char* section, const char* row, const char* key,
                          const Value& value) {
    return DuelBalance::problem({{section, Dict{{row, Dict{{key, value}}}}}});
  };
  EXPECT_EQ(problem("tanks", "heavy", "hp", 0), "tanks.heavy.hp: must be from 1 to 5000");
  EXPECT_EQ(problem("tanks", "heavy", "hp", 10.5), "tanks.heavy.hp: must be a whole number");
  EXPECT_EQ(problem("tanks", "heavy", "hp", "many"), "tanks.heavy.hp: not a number");
  EXPECT_NE(problem("base", "move", "speed", 40), "");
  EXPECT_EQ(problem("base", "shell", "speed", 40), "");
  EXPECT_EQ(problem("bots", "regular", "from", 0),
            "bots: from must grow along the ladder (regular)");
  EXPECT_EQ(problem("wings", "heavy", "hp", 1), "unknown section wings");
  EXPECT_EQ(problem("tanks", "tractor", "hp", 1), "unknown row tanks.tractor");
  EXPECT_EQ(problem("effects", "burn", "dps", 1), "no limits for effects.burn.dps");
}

TEST_F(TuningTest, formulas_are_read_like_they_are_written) {
  EXPECT_EQ(formula_problem("hp", "tank.hp * 2"), "");
  EXPECT_EQ(formula_problem("hp", "min(tank.hp * star,\n  4000, 5000)"), "");
  const std::pair<std::string, std::string> cases[] = {
      {"tank.speed * 2", "неизвестная переменная: tank.speed"},
      {"round", "неизвестная переменная: round"},
      {"star(2)", "неизвестная функция: star"},
      {"1.5.2", "лишний знак: ."},
      {"tank.hp $ 2", "лишний знак: $"},
      {std::string(201, '1'), "длиннее 200 знаков"},
      {"  ", "формула пустая"},
      {"(tank.hp", "ошибка в записи"},
      {"max(1)", "ошибка в записи"},
  };
  for (const auto& [text, reason] : cases)
    EXPECT_EQ(formula_problem("hp", text), "формула hp: " + reason) << text;
  EXPECT_NE(formula_problem("hp", "tank.hp * 100").find("вне границ 1…5000"), std::string::npos);
  EXPECT_EQ(formula_problem("hp", "tank.hp / (star - 1)"), "формула hp: итог не число");
}

TEST_F(TuningTest, custom_formulas_in_use) {
  const View<> block{{"text", Dict{{"hp", "tank.hp / (star - 1) * extra"}}},
                     {"vars", Dict{{"extra", 100}}}};
  DuelBalance::apply({{"formulas", block}});
  const auto now = DuelBalance::tables();
  EXPECT_EQ(now->hp(0, 1), tables->hp(0, 1)) << "no number: the default serves";
  EXPECT_EQ(now->hp(0, 2), 5000) << "stops at its limit";
  EXPECT_EQ(DuelBalance::count(), 2);
  const auto vars = [](const View<>& values) {
    return DuelFormulas::shape_problem(Dict{{"vars", values}});
  };
  for (const char* name : {"star", "max", "a.b", ""}) EXPECT_NE(vars({{name, 1}}), "") << name;
  EXPECT_NE(vars({{"big", 100001}}), "");
  Dict many;
  for (int i = 0; i < 21; ++i) many.set("v" + std::to_string(i), i);
  EXPECT_NE(vars(many), "");
}

}  // namespace
}  // namespace kelbrin
