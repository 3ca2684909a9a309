// Parts that exist in two forms: one for mouse and keys, one for fingers. Each is registered like a
// scene, under MODULE/pc/FILE and MODULE/mobile/FILE.
#pragma once

#include <memory>
#include <string_view>

#include "core/command_line.h"
#include "engine/element.h"

namespace kelbrin::PlatformVariant {

// "pc" or "mobile". "--touch" and "--shot=…" ask for the form for fingers, "--desk" for the other.
std::string_view pick(bool desktop_browser, bool browser, bool desktop, const CommandLine& line);
// That of this run.
std::string_view folder();
// Null when the chosen form does not exist; the caller goes without.
std::unique_ptr<Element> make(std::string_view module, std::string_view file);

}  // namespace kelbrin::PlatformVariant
