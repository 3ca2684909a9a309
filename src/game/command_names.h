// The names of all commands, which are the server's vocabulary, in the order of their table.
#pragma once

#include "core/name.h"

namespace kelbrin {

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

}  // namespace kelbrin
