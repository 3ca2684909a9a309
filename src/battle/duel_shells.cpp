#include "battle/duel_shells.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace kelbrin {

namespace {

using Shell = DuelShells::Shell;

constexpr double LATEST = 0.8;  // seconds in which the host tells of an own shot
constexpr double SLOWER = 0.5;  // share of its speed by which a shell waits for the host's account
constexpr double SAME_WAY = 0.95;  // cosine; the gun may have turned before the host fired
constexpr double BESIDE = 1;       // cells between the line of an own shell and the host's
constexpr double UNEVEN = 1.2;     // cells that a shell may be off after a late snapshot
constexpr double ANOTHER = std::numeric_limits<double>::infinity();

// How little is a shown shell like one that the host tells of?
double unlike(const Shell& shown, const Shell& told) {
  if (shown.side != told.side || shown.star != told.star) return ANOTHER;
  if (shown.way.dot(told.way) < SAME_WAY) return ANOTHER;
  if (!shown.foreseen) {
    const double gap = shown.told.distance(told.told);
    return gap < UNEVEN ? gap : ANOTHER;
  }
  const Vec2 gap = told.told - shown.at;
  const double beside = std::abs(gap.x * shown.way.y - gap.y * shown.way.x);
  return beside < BESIDE ? beside : ANOTHER;
}

}  // namespace

void DuelShells::foresee(Shell shell, double room) {
  shell.foreseen = true;
  shell.room = room;
  shells_.push_back(shell);
}

void DuelShells::take(std::vector<Shell> told) {
  std::vector<Shell> shown = std::exchange(shells_, std::move(told));
  for (Shell& shell : shells_) {
    shell.told = shell.at;
    const auto alike = [&shell](const Shell& other) { return unlike(other, shell); };
    const auto same = std::ranges::min_element(shown, {}, alike);
    if (same == shown.end() || alike(*same) == ANOTHER) continue;
    shell.at = same->at;
    shown.erase(same);
  }
  std::ranges::copy_if(shown, std::back_inserter(shells_), &Shell::foreseen);
}

void DuelShells::step(double seconds) {
  for (Shell& shell : shells_) {
    const double way = shell.speed * seconds;
    if (shell.foreseen) {
      shell.age += seconds;
      shell.at += shell.way * (way * (1 - SLOWER));
      shell.room -= way * (1 - SLOWER);
      continue;
    }
    const Vec2 off = shell.at - shell.told;
    shell.told += shell.way * way;
    shell.at = shell.told + off.normalized() * std::max(0.0, off.length() - SLOWER * way);
  }
  std::erase_if(shells_, [](const Shell& shell) {
    return shell.foreseen && (shell.room <= 0 || shell.age > LATEST);
  });
}

}  // namespace kelbrin
