// How much of the view the device takes: notch, rounded corners and system bars at the edges, the
// on-screen keyboard at the bottom.
#pragma once

#include "draw/canvas.h"

namespace kelbrin {

class Tree;

namespace SafeInsets {
// In view units, never below 0. Ask again whenever the view is resized. "--notch=40" forces a top
// margin.
Edges margins(const Tree* tree);
Edges margins();  // of the running tree
}  // namespace SafeInsets

namespace UiKit {
// In view units from the bottom of a view of that height; -1 when the device has no such keyboard,
// which browsers never tell.
double keyboard_height(double view_height);
}  // namespace UiKit

}  // namespace kelbrin
