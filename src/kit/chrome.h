// The interface's colours, faces and small movements.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "core/geometry.h"
#include "core/grouped_number.h"
#include "core/value.h"
#include "draw/texture.h"
#include "engine/animation.h"
#include "game/records.h"

namespace kelbrin::Chrome {

inline constexpr Color PAGE{0.004f, 0.063f, 0.11f};
inline constexpr Color PANEL{0.027f, 0.098f, 0.157f};
inline constexpr Color CARD{0.027f, 0.11f, 0.18f};
inline constexpr Color CARD_TOP{0.043f, 0.133f, 0.208f};
inline constexpr Color LINE{0.753f, 0.804f, 0.882f};
inline constexpr Color LINE_DIM{0.306f, 0.369f, 0.447f};
inline constexpr Color RED{0.69f, 0.051f, 0.071f};
inline constexpr Color RED_DEEP{0.502f, 0.031f, 0.063f};
inline constexpr Color RED_GLOW{0.745f, 0.039f, 0.071f};
inline constexpr Color RED_EDGE{0.894f, 0.259f, 0.227f};
inline constexpr Color BLUE{0.09f, 0.502f, 0.875f};
inline constexpr Color BLUE_DEEP{0.024f, 0.384f, 0.804f};
inline constexpr Color BLUE_EDGE{0.275f, 0.647f, 0.91f};
inline constexpr Color AMBER{0.859f, 0.498f, 0.161f};
inline constexpr Color AMBER_EDGE{0.961f, 0.655f, 0.306f};
inline constexpr Color GREEN{0.263f, 0.627f, 0.188f};
inline constexpr Color GREEN_BRIGHT{0.369f, 0.812f, 0.31f};
inline constexpr Color TEXT{0.973f, 0.98f, 0.988f};
inline constexpr Color TEXT_DIM{0.624f, 0.69f, 0.753f};
inline constexpr Color GOLD{0.949f, 0.765f, 0.247f};
inline constexpr Color DEV{0.55f, 0.72f, 0.95f};

// Grounds of item tiles: without a picture, and with one.
inline constexpr std::array<Color, 6> TILE_TINTS = {{{0.078f, 0.161f, 0.239f},
                                                     {0.114f, 0.227f, 0.306f},
                                                     {0.141f, 0.204f, 0.278f},
                                                     {0.071f, 0.208f, 0.224f},
                                                     {0.118f, 0.165f, 0.275f},
                                                     {0.165f, 0.208f, 0.251f}}};
inline constexpr Color TILE_NEUTRAL{0.055f, 0.125f, 0.196f};

// A profile keeps the number of its face, counted from 1; 0 is none chosen.
inline constexpr std::array<std::string_view, 7> AVATARS = {
    "general",    "tanker_ussr", "tanker_usa",   "gunner_ussr",
    "gunner_usa", "officer_usa", "rifleman_ussr"};

inline constexpr double SLIDE_PX = 24;
inline constexpr double SLIDE_SEC = 0.22;

// The same on every client for the same item.
Color tile_tint(std::string_view item_id);
// Up to two capital letters that stand for an item without a picture: "Iron ore" → "IO".
std::string tile_letters(std::string_view title);

// Position in AVATARS. Who has chosen none gets one by his name, the same on every client.
int avatar_index(std::string_view nick, int64_t choice = 0);
TextureRef avatar(std::string_view nick, int64_t choice = 0);
// The player's own, by the profile section of his game.
TextureRef my_avatar(const View<Profile>& profile);

using kelbrin::grouped_number;
// "1 100 ◆".
std::string diamonds(int64_t price);

// A panel slides SLIDE_PX to its rest offsets while it appears, and away from them while it goes.
// `stop()` of the answer ends the movement; then `done` never runs. Hiding the panel afterwards is
// up to `done`. A host on its way out is out of the pointer's reach.
Animation slide_fade_in(Element* host, Control* panel, double rest_top, double rest_bottom,
                        bool from_below);
Animation slide_fade_out(Element* host, Control* panel, double rest_top, double rest_bottom,
                         bool downwards, std::function<void()> done);

}  // namespace kelbrin::Chrome
