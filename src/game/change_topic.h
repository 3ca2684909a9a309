// What a change of the game state touched, so that each view rebuilds only on the topics it lists.
#pragma once

#include <array>
#include <string_view>

namespace kelbrin::ChangeTopic {

inline constexpr std::string_view ALL = "all";  // the whole state was replaced
inline constexpr std::string_view ALLIANCE = "alliance";
inline constexpr std::string_view ARENA = "arena";
inline constexpr std::string_view BOOSTS = "boosts";
inline constexpr std::string_view BUILDS = "builds";
inline constexpr std::string_view CONQUEST = "conquest";
inline constexpr std::string_view EVENTS = "events";
inline constexpr std::string_view HEROES = "heroes";
inline constexpr std::string_view ITEMS = "items";
inline constexpr std::string_view MAIL = "mail";
inline constexpr std::string_view MARCHES = "marches";
inline constexpr std::string_view POWER = "power";
inline constexpr std::string_view PROFILE = "profile";
inline constexpr std::string_view QUESTS = "quests";
inline constexpr std::string_view RESEARCH = "research";
inline constexpr std::string_view RES = "res";
inline constexpr std::string_view SHOP = "shop";
inline constexpr std::string_view SLOTS = "slots";
inline constexpr std::string_view TIME = "time";  // what time alone changes (rules/time_rules.h)
inline constexpr std::string_view TIPS = "tips";
inline constexpr std::string_view TRAINING = "training";
inline constexpr std::string_view TROOPS = "troops";
inline constexpr std::string_view WAR = "war";
inline constexpr std::string_view WORLD = "world";
inline constexpr std::string_view WOUNDED = "wounded";

}  // namespace kelbrin::ChangeTopic
