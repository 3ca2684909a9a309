// The conversations and players that the chat page lists, read from the online client.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "game/wire.h"
#include "kit/ui_items.h"

namespace kelbrin::ChatTalks {

// The chat with the game admin has no channel; this id stands for it.
inline constexpr std::string_view ADMIN = "admin";

// The other player of a private channel; empty for all others.
std::string partner_of(std::string_view channel);
std::string title_of(std::string_view channel);
// The player's choice of a face; the game admin has one that does not change with the language.
int64_t avatar_of(std::string_view player);
// By name and choice; groups have none.
TextureRef face_of(std::string_view player, std::string_view name);
// "HQ 12 · online"; empty for somebody unknown.
std::string about(std::string_view player);
// For game admins: the thread with that player, or an empty record.
View<Wire::SupportThread> support_thread(std::string_view player);

// Whose names contain the text, in order of names; all when it is empty. Members of the channel are
// left out.
std::vector<TileRow> players(std::string_view name, std::string_view channel = {});

// What "all", "private" or "group" lists, newest first. A game admin searches in his support
// threads.
std::vector<TileRow> talks(std::string_view filter, std::string_view search,
                           const std::set<std::string>& banned);

}  // namespace kelbrin::ChatTalks
