// What this build is and what it runs on.
#pragma once

#include <string>

namespace kelbrin {

#ifdef KELBRIN_DEBUG
inline constexpr bool DEBUG_BUILD = true;
#else
inline constexpr bool DEBUG_BUILD = false;
#endif

#ifdef __EMSCRIPTEN__
inline constexpr bool BROWSER_BUILD = true;
#else
inline constexpr bool BROWSER_BUILD = false;
#endif

#ifdef __ANDROID__
inline constexpr bool ANDROID_BUILD = true;
#else
inline constexpr bool ANDROID_BUILD = false;
#endif

inline constexpr bool DESKTOP_BUILD = !BROWSER_BUILD && !ANDROID_BUILD;

inline constexpr const char* VERSION_TEXT = KELBRIN_VERSION;
// The name that the game server's certificate must carry, whatever address is dialled.
inline constexpr const char* TLS_NAME = "kelbrin.game";

std::string device_model();  // "PC" where the system does not tell
std::string system_name();   // "Linux 6.1"

}  // namespace kelbrin
