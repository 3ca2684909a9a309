// The research tree: three branches of five rows.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "core/message_id.h"
#include "game/amounts.h"
#include "game/catalogue/bonuses.h"

namespace kelbrin {

struct ResearchNode {
  std::string_view id;
  MessageId name;
  std::string_view branch;
  int row = 0;
  int col = 0;  // on the page's three-column grid
  int64_t max = 10;
  BonusName key;    // bonus that the node feeds
  double step = 0;  // bonus a level
  std::string_view unit = "%";
};

namespace Research {

inline constexpr std::array<std::string_view, 3> BRANCHES = {"growth", "economy", "war"};
// Level of the Research Center that opens each row.
inline constexpr std::array<int64_t, 5> LAB_ROW = {1, 5, 9, 13, 17};
// Level that some node of the row above must have.
inline constexpr int64_t ROW_GATE = 3;
// Branch by branch, row by row.
extern const std::array<ResearchNode, 28> NODES;

// Empty for an unknown branch.
MessageId branch_name(std::string_view branch);
// Null for an unknown id.
const ResearchNode* node(std::string_view id);
// Empty for an unknown branch.
std::span<const ResearchNode> in_branch(std::string_view branch);
ResourceCost cost(std::string_view node, int64_t level);
// Before any bonus.
int64_t seconds(std::string_view node, int64_t level);
// "+6%", "+200", "+2h".
std::string value_text(std::string_view node, int64_t level);
int64_t power(int64_t level);

}  // namespace Research
}  // namespace kelbrin
