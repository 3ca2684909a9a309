// Troops at home, training batches, the hospital and the choice of a squad.
#pragma once

#include <string_view>

#include "game/command_result.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace ArmyRules {

// How many there are in a troop id → count.
int64_t size_of(const View<>& troops);

int64_t count(const GameCore& core, std::string_view troop);
// Negative to take; an entry that reaches 0 is removed.
void add(GameCore& core, std::string_view troop, int64_t amount);
// Troops at home, of all classes or of one.
int64_t total(const GameCore& core, std::string_view troop_class = {});
int64_t wounded(const GameCore& core, std::string_view troop);
int64_t wounded_total(const GameCore& core);
int64_t hospital_capacity(const GameCore& core);
int64_t hospital_capacity(const GameCore& core, int64_t level);
// Whoever comes home wounded dies where there is no hospital.
bool has_hospital(const GameCore& core);
// Free beds once all wounded of the squads under way are there; below 0 when some will find none.
int64_t beds_left(const GameCore& core);

struct Casualties {
  int64_t wounded = 0;
  int64_t dead = 0;
};
// Takes lost troops from home; as many as the hospital has room for become wounded, the first
// entries first.
Casualties take_losses(GameCore& core, const View<>& losses);

int64_t highest_tier(const GameCore& core, std::string_view troop_class);
// The building's training job, empty when idle.
View<Job> training(const GameCore& core, std::string_view building);
double train_seconds(const GameCore& core, std::string_view troop, int64_t amount);
CommandResult train(GameCore& core, std::string_view troop, int64_t amount);

double heal_seconds(const GameCore& core);
Dict heal_cost(const GameCore& core);
CommandResult heal(GameCore& core);

void tick(GameCore& core);
// Moves a job's end earlier ("hospital" for healing); false without such a job.
bool speed(GameCore& core, std::string_view building, double seconds);
// Power of the troops at home and on marches.
int64_t power(const GameCore& core);

// An automatic squad of at most that many troops: the best of each class in equal shares, then
// whatever is left at home.
Dict best_army(const GameCore& core, int64_t limit);
int64_t march_limit(const GameCore& core);
int64_t march_limit(const GameCore& core, int64_t command_level);

}  // namespace ArmyRules
}  // namespace kelbrin
