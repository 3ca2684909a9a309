// How much the buildings of a duel map withstand, and what each kind of shot does to them
// ("duel/balance.json").
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kelbrin::DuelTable {

struct Charge {
  std::string id, delivery;
  double buildings = 1;  // factor on damage
  bool complete = true;  // the table gives a usable factor
  bool pierce = false;   // beams go on behind buildings of a pierced material
  bool ignites = false;  // jets set burnable buildings alight
};
struct Material {
  std::string id;
  double hp = 1;
  bool pierced = false;
  double burn = 0;  // seconds in which fire destroys a whole building; 0 = does not burn
};

// Names that the table lacks give plain defaults.
const Charge& charge(std::string_view name);
const Material& material_of(std::string_view object);
std::string material_name(std::string_view object);
double hp(std::string_view object);  // 0 = cannot be destroyed
std::vector<std::string> buildings();

// What is wrong with the table, line by line.
std::vector<std::string> problems();

}  // namespace kelbrin::DuelTable
