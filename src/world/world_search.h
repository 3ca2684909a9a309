// Finds other players' bases by name: a button over the map, and a dialog with a name field and
// the players that fit.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/value.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/layer.h"
#include "game/records.h"

namespace kelbrin {

class Panel;
class TextField;

struct SearchMatch {
  std::string key;  // as the map chooses it
  std::string name;
  View<OtherPlayer> player;  // empty for the player's own base
};

namespace PlayerSearch {
inline constexpr size_t LIMIT = 20;
// Names that begin with the query come before those that contain it. Without one: who is online,
// bots left out.
std::vector<SearchMatch> matches(std::string_view query, const ViewMap<OtherPlayer>& players,
                                 std::string_view own_name);
}  // namespace PlayerSearch

class WorldSearch : public Element {
 public:
  WorldSearch();
  std::string_view kind() const override { return "WorldSearch"; }
  void open();
  void close();

  Signal<std::string> picked;  // key

 protected:
  void on_ready() override;

 private:
  void place();
  void fill();

  Control* button_;
  Layer* dialog_;
  Control* shade_;
  Panel* panel_;
  TextField* field_;
  Label* message_;
  Column* rows_;
};

}  // namespace kelbrin
