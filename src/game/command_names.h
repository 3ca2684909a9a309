// What a player can order and what is said with it: the server's vocabulary.
#pragma once

#include "core/name.h"
#include "core/record.h"

namespace kelbrin {

// In the order of their table in commands.cpp.
inline constexpr std::string_view COMMAND_NAMES[] = {
    // Base
    "build",
    "build_free",
    "build_diamonds",
    "build_instant",
    "collect",
    "collect_all",
    // Troops, research, heroes
    "train",
    "heal",
    "research",
    "recruit",
    "hero_xp",
    "hero_star",
    "hero_unlock",
    "squad",
    "arena_tank",
    // Items
    "use_item",
    "speed_item",
    "finish_diamonds",
    "buy_lack",
    // Conquest, quests
    "conquest_fight",
    "conquest_collect",
    "quest_claim",
    "daily_claim",
    "daily_chest",
    // Alliance
    "alliance_join",
    "alliance_leave",
    "alliance_create",
    "alliance_accept",
    "alliance_reject",
    "alliance_kick",
    "alliance_rank",
    "alliance_transfer",
    "alliance_open",
    "alliance_cancel",
    "alliance_help_request",
    "alliance_help_all",
    "alliance_donate",
    "alliance_gifts",
    "alliance_store",
    // Store, events, hints
    "purchase",
    "supply_buy",
    "merchant_buy",
    "merchant_refresh",
    "vip_chest",
    "event_claim",
    "login_claim",
    "tip_seen",
    // Mail, marches, profile
    "mail_read",
    "mail_claim",
    "mail_claim_all",
    "mail_delete",
    "mail_delete_all",
    "march",
    "march_recall",
    "rename",
    "avatar",
    // Developers
    "dev_grant",
    "dev_finish",
    "dev_attack",
    "dev_mail",
    "dev_rally",
    "dev_arena",
    "dev_preset",
    "dev_balance",
};
using CommandName = Name<COMMAND_NAMES>;

// The table says which of these a command wants.
struct CommandArgs : Record {
  static constexpr Member MEMBERS[] = {
      {"quiet", FLAG},  // a refusal is not shown
      {"id",
       ANY},  // number of a letter or a march; else the text that names a mission, hint or player
      {"index", NUMBER},  // place in a list
      {"count", NUMBER},
      {"slot", TEXT},
      {"timer", TEXT},
      {"node", TEXT},  // of research
      {"troop", TEXT},
      {"troops", MAP},  // troop → count
      {"hero", TEXT},
      {"heroes", LIST},
      {"mode", TEXT},  // of recruiting
      {"times", NUMBER},
      {"tank", TEXT},
      {"item", TEXT},
      {"price", NUMBER},  // that the player has seen
      {"target", TEXT},   // of the item: a timer or a hero
      {"lack", MAP},      // resource → amount
      {"product", TEXT},
      {"event", TEXT},
      {"archive", FLAG},  // only archived letters
      {"site", TEXT},
      {"rally", NUMBER},
      {"name", TEXT},
      // Of alliances.
      {"tag", TEXT},
      {"rank", NUMBER},
      {"open", FLAG},  // also of the arena
      {"tech", TEXT},
      // Of developers.
      {"items", MAP},  // a reward
      {"travel", NUMBER},
      {"bot", NUMBER},
      {"preset", TEXT},
      {"balance", MAP},
  };
};

}  // namespace kelbrin
