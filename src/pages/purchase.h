// Buying goods that then lie in the backpack, alike on every page that sells them.
#pragma once

#include <string>

#include "core/task.h"
#include "game/command_names.h"
#include "game/records.h"

namespace kelbrin {

class Page;
class PageBody;

// The page looks much the same afterwards, so the player is told.
Task<> buy(CommandName command, Edit<CommandArgs> offer, std::string item);
// A button to where purchases lie.
void lead_to_backpack(Page& page, PageBody& body);

}  // namespace kelbrin
