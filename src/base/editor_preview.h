// For those who draw the map of the generated base: the world with every building on its plot, the
// ore and the tank, all standing still, as a picture. No game runs behind it.
#pragma once

#include <string_view>

#include "engine/element.h"

namespace kelbrin {
class Scenery;
}

namespace kelbrin::BaseEditorPreview {

inline constexpr int64_t LEVEL = 10;                         // of the buildings shown
inline constexpr std::string_view PREFIX = "EditorPreview";  // of the names of all that it adds

// Puts the still base on a generated world, in place of an earlier one.
void build_now(Element& world, Scenery& scenery);
void clear(Element& world);

// Builds the world, saves its picture as PNG and answers the program's exit code.
int save_picture(std::string_view path);

}  // namespace kelbrin::BaseEditorPreview
