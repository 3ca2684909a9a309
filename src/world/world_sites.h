// What stands on the world map: sites, the player's own base and those of others, ruins. Everything
// is there from the start, so that no panning outruns it; what lies beyond the view rests.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/element.h"
#include "engine/loader.h"
#include "game/records.h"
#include "world/home_pictures.h"
#include "world/world_scenery.h"

namespace kelbrin {

class GameCore;
class WorldPlate;
struct WorldSite;

class WorldSites : public Element {
 public:
  // Plates become children of `plates`.
  explicit WorldSites(Element& plates);
  std::string_view kind() const override { return "WorldSites"; }

  // Brings everything in step with the game and the other players.
  void refresh(const GameCore& core, const ViewMap<OtherPlayer>& players);
  // Ruins go where a base stands now.
  void clear_ground(const std::vector<Cell>& homes);
  void set_level(WorldLevel level);
  void set_zoom(double zoom);
  // In field px.
  void show_only(const Rect& seen);

  // Cells of level ground that nobody sees for all the bases on them.
  const std::vector<Cell>& hidden_ground() const { return hidden_ground_; }

  bool has(std::string_view key) const { return things_.find(key) != things_.end(); }
  const WorldPlate* plate(std::string_view key) const;

  // What a tap at a point of the field means, by key (world_cards.h); empty: nothing.
  std::string plate_at(Vec2 point) const;
  // What is seen there or marked when it is chosen, else the nearest within a finger's reach.
  std::string thing_at(Vec2 point) const;
  // Half the side of the square that is marked around a thing, in cells.
  static double mark_reach(std::string_view key);

  // The pictures of everything that can stand here, to load them ahead.
  static Resources resources();

 private:
  struct Thing {
    Element* group = nullptr;
    WorldPlate* plate = nullptr;  // null for ruins
    Vec2 ground;                  // its middle on level ground, in field px
    Vec2 rise;                    // from there to the hill that it stands on
    int tier = 0;
    int rank = 0;  // of its plate: the lowest is shown for sure
    // Bases of players have one of the two.
    Element* buildings = nullptr;
    HomePicture* picture = nullptr;
    bool others = false;  // another player's
  };
  void drop(std::string_view key);
  Thing& make(std::string_view key, Vec2 centre, WorldPlate* plate, double lift);
  void refresh_site(const GameCore& core, const WorldSite& site, double power);
  void build_site(const WorldSite& site);
  Thing& refresh_base(std::string_view key, Vec2 centre, int64_t level, bool own);
  void build_base(Thing& base);
  void show_homes();
  void hide_covered_homes();
  void add_decor();
  void thin_plates();

  void add_prop(Element& group, std::string_view name, Vec2 centre);
  void add_building(Element& group, std::string_view type, int tier, double scale, Vec2 centre,
                    bool own);

  Element& plates_;
  std::map<std::string, Thing, std::less<>> things_;
  std::vector<Weak<Element>> effects_;
  WorldScenery* scenery_;
  HomePictures home_pictures_;
  bool homes_changed_ = false;  // of those shown as pictures
  std::vector<Cell> hidden_ground_;
  WorldLevel level_ = WorldLevel::NEAR;
  double zoom_ = 1;
  Rect seen_;
};

}  // namespace kelbrin
