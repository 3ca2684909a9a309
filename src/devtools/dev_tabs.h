// The tabs of the developer sheet. Each is a table of rows (dev_rows.h), in a file of its own.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/value.h"
#include "devtools/dev_rows.h"

namespace kelbrin {

class CommandResult;
class DevSheet;

// A part of a tab, chosen by a button at its top. Its rows are made when it is first seen.
struct DevChip {
  std::string title;
  std::function<std::vector<DevRow>()> rows;
};

// What a tab's report carries, and how many changes that are.
struct DevPayload {
  Dict tune;
  int64_t count = 0;
};

struct DevTab {
  std::string_view id, label;
  // One without a title stands alone, without buttons.
  std::vector<DevChip> (*chips)(DevSheet& sheet);
  DevPayload (*payload)() = [] { return DevPayload(); };
  std::vector<DevRow> (*closing)(DevSheet& sheet) = nullptr;  // below every chip
  void (*opened)() = nullptr;                                 // with every opening of the sheet
};
std::span<const DevTab> dev_tabs();

namespace DevTabs {

std::vector<DevChip> go(DevSheet& sheet);
std::vector<DevChip> view(DevSheet& sheet);
std::vector<DevChip> water(DevSheet& sheet);
std::vector<DevRow> water_closing(DevSheet& sheet);
std::vector<DevChip> falls(DevSheet& sheet);
std::vector<DevChip> item(DevSheet& sheet);
std::vector<DevChip> game(DevSheet& sheet);
std::vector<DevChip> balance(DevSheet& sheet);
std::vector<DevChip> ui(DevSheet& sheet);
std::vector<DevRow> ui_closing(DevSheet& sheet);
std::vector<DevChip> service(DevSheet& sheet);

// Takes over the numbers that the server plays with.
void adopt_balance();
// Sends a change set to the server and tells how that went.
Task<> send_balance(DevSheet& sheet, Dict changes);
// Why a server took nothing.
std::string reason_of(const CommandResult& refusal);

}  // namespace DevTabs
}  // namespace kelbrin
