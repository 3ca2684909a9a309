// Marches across the world map: to resource fields, raider camps, generals' bases and into rallies.
#pragma once

#include <string>
#include <string_view>

#include "core/value.h"
#include "game/command_names.h"
#include "game/i18n.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;
struct WorldSite;

namespace MarchRules {

constexpr double CAMP_RESPAWN = 1800;  // seconds until a destroyed camp is back
constexpr double FIGHT_HOLD = 3;       // seconds at a battle site before turning home
constexpr double FIELD_REFILL = 3600;  // seconds until a depleted field is full again

Views<March> marches(const GameCore& core);
inline MarchPhase phase(const View<March>& march) {
  return MarchPhase::find(march.view("phase"));
}
inline MarchKind kind(const View<March>& march) {
  return MarchKind::find(march.view("kind"));
}
// March slots.
int64_t limit(const GameCore& core);
int64_t limit(const GameCore& core, int64_t command_level);
List busy_tanks(const GameCore& core);
List busy_heroes(const GameCore& core);
// Is a march of the player heading to or working at the site?
bool targeted(const GameCore& core, std::string_view site);
int64_t field_left(const GameCore& core, std::string_view site);
// What a squad that sets to work there now gathers in an hour.
double gather_rate(const GameCore& core, const WorldSite& field);
// The squad of another player that gathers there; empty when there is none.
View<FieldHolder> other_at(const GameCore& core, std::string_view field);
// Is it one of the player's alliance, which does not fight him?
bool is_ally(const GameCore& core, const View<FieldHolder>& other);
// Whoever changes the alliance takes the fields along where his squads gather.
void follow_alliance(GameCore& core);
bool camp_ready(const GameCore& core, std::string_view site);
double shield_left(const GameCore& core, std::string_view site);
// When time alone next changes a site: raiders are back, a field is full, a shield has gone.
double next_site_change(const GameCore& core);
double load_of(const GameCore& core, const View<>& troops);
// The kind of which a squad has most; of the wounded where nobody else is left. Lives as long as
// the march.
std::string_view main_troop(const View<March>& march);

// Arguments {site or rally, troops, heroes, tank}.
CommandResult send(GameCore& core, const View<CommandArgs>& args);
CommandResult recall(GameCore& core, int64_t id);
void tick(GameCore& core);
// Takes a state of an older world home: true when it did.
bool migrate_world(GameCore& core);

// After a fight: the survivors stay the squad, the losses wait for the hospital at home.
void take_casualties(Edit<March> march, const View<>& losses);
// What becomes of the wounded whom a squad is bringing home.
enum class Wounded : uint8_t { NONE, FIND_BEDS, TOO_MANY, NO_HOSPITAL };
Wounded wounded_of(const GameCore& core, const View<March>& march);
// What is said about a lost fight, in this order.
using WoundedTexts = MessageId[4];
// A site's absence after a victory: a camp leaves for a while, a base gets its shield.
void site_beaten(GameCore& core, std::string_view site, bool is_base);
// "%d h %d min" from an hour on, else "%d min"; minutes rounded up, at least 1.
Message minutes_text(double seconds);

}  // namespace MarchRules
}  // namespace kelbrin
