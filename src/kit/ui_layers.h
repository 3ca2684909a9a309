// Which overlay lies above which: numbers for `Layer`. Scenes lie below all of them.
#pragma once

namespace kelbrin::UiLayers {

inline constexpr int FIELD_CARD = 5;  // of what is chosen in a field
inline constexpr int HUD = 10;
inline constexpr int HUD_MODAL = 11;
inline constexpr int DUEL_HUD = 20;
inline constexpr int TRANSITION = 50;
inline constexpr int CLOUDS = 60;  // while the field changes
inline constexpr int SEARCH = 60;
inline constexpr int DEV_TOOLS = 70;
inline constexpr int DEV_SHEET = 80;
inline constexpr int ADMIN_CARD = 80;
inline constexpr int CURTAIN = 90;  // while the scene changes
inline constexpr int SPLASH = 100;
inline constexpr int FORM = 110;
inline constexpr int NET_STATUS = 110;
inline constexpr int LANG = 111;
inline constexpr int DIALOG = 120;

}  // namespace kelbrin::UiLayers
