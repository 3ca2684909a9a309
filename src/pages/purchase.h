// Buying goods that then lie in the backpack, alike on every page that sells them.
#pragma once

#include <string>

#include "core/task.h"
#include "game/command_names.h"
#include "game/records.h"

namespace kelbrin {

class Page;
class PageBody;

class Purchases {
 public:
  explicit Purchases(Page& page) : page_(page) {}
  // The page looks much the same afterwards, so the player is told.
  void buy(CommandName command, View<CommandArgs> offer, std::string_view item);
  // A button to where purchases lie: to the last one at once.
  void lead_to_backpack(PageBody& body);

 private:
  Task<> request(CommandName command, View<CommandArgs> offer, std::string item);

  Page& page_;  // the owner
  std::string last_;
};

}  // namespace kelbrin
