#include "game/rules/research_rules.h"

#include <algorithm>

#include "core/message_id.h"
#include "game/catalogue/research.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/base_rules.h"
#include "game/rules/bonus.h"
#include "game/rules/refusals.h"

namespace kelbrin::ResearchRules {

int64_t level(const GameCore& core, std::string_view node) {
  return core.section<ResearchRecord>("research").dict("levels").whole(node);
}

View<Job> active(const GameCore& core) {
  return core.section<ResearchRecord>("research").record<Job>("active");
}

bool row_open(const GameCore& core, std::string_view branch, int64_t row) {
  if (row < 0 || row >= static_cast<int64_t>(Research::LAB_ROW.size())) return false;
  if (BaseRules::level(core, "lab") < Research::LAB_ROW[row]) return false;
  if (row == 0) return true;
  for (const ResearchNode& node : Research::in_branch(branch)) {
    if (node.row == row - 1 && level(core, node.id) >= Research::ROW_GATE) return true;
  }
  return false;
}

CommandResult check(const GameCore& core, std::string_view node) {
  const ResearchNode* row = Research::node(node);
  if (!row) return CommandResult::refused("No such tech"_t);
  const int64_t lab = BaseRules::level(core, "lab");
  if (lab <= 0) return CommandResult::refused("Build the Research Center first"_t);
  if (lab < Research::LAB_ROW[row->row]) {
    return I18n::err("Requires Research Center Lv. %d"_t, {Research::LAB_ROW[row->row]});
  }
  if (!row_open(core, row->branch, row->row)) {
    return I18n::err("Research a node in the row above to Lv. %d"_t, {Research::ROW_GATE});
  }
  if (level(core, node) >= row->max) return CommandResult::refused("Fully researched"_t);
  if (!active(core).empty()) return CommandResult::refused("The center is busy"_t);
  return CommandResult::done();
}

bool can_start(const GameCore& core) {
  return std::ranges::any_of(
      Research::NODES, [&core](const ResearchNode& node) { return check(core, node.id).ok(); });
}

std::string block_reason(const GameCore& core, std::string_view node) {
  return I18n::show(check(core, node).record());
}

double seconds(const GameCore& core, std::string_view node, int64_t level) {
  return Bonus::duration(core, "research_speed",
                         static_cast<double>(Research::seconds(node, level)));
}

bool anything_to_research(const GameCore& core) {
  return std::ranges::any_of(Research::NODES, [&core](const ResearchNode& node) {
    return level(core, node.id) < node.max;
  });
}

CommandResult start(GameCore& core, std::string_view node) {
  if (CommandResult allowed = check(core, node); !allowed) return allowed;
  const int64_t target = level(core, node) + 1;
  const ResourceCost cost = Research::cost(node, target);
  if (!core.pay(cost)) return Refusals::resources_short(core, cost);
  const double time = seconds(core, node, target);
  core.section<ResearchRecord>("research")
      .set("active", Edit<Job>{{"node", node},
                               {"to", target},
                               {"start", core.now()},
                               {"end", core.now() + time},
                               {"total", time}});
  core.touch(ChangeTopic::RESEARCH);
  return CommandResult::done();
}

bool speed(GameCore& core, double seconds) {
  if (active(core).empty()) return false;
  Edit<Job> job = core.section<ResearchRecord>("research").own_record<Job>("active");
  job.add("end", -seconds);
  core.touch(ChangeTopic::RESEARCH);
  return true;
}

void tick(GameCore& core) {
  Edit<ResearchRecord> research = core.section<ResearchRecord>("research");
  const View<Job> job = research.own_record<Job>("active");
  if (job.empty() || job.num("end") > core.now()) return;

  research.set("active", Dict());
  const std::string id = job.text("node");
  const ResearchNode* node = Research::node(id);
  if (!node) return;
  research.own_dict("levels").set(id, job.whole("to"));
  core.count("research_done");
  core.notify(
      I18n::note("Researched: %s, Lv. %d"_t, {MessageArg::message(node->name), job.whole("to")}));
  core.touch(ChangeTopic::RESEARCH);
  core.touch(ChangeTopic::POWER);
  core.touch(ChangeTopic::SLOTS);
}

int64_t power(const GameCore& core) {
  int64_t sum = 0;
  for (auto [id, level] : core.section<ResearchRecord>("research").dict("levels")) {
    sum += Research::power(level.whole());
  }
  return sum;
}

}  // namespace kelbrin::ResearchRules
