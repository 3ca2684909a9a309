// What the kit needs to run beside the scenes.
#pragma once

namespace kelbrin {

class Tree;

// Loads the theme and adds the kit's services to the root, before the first scene is built. False
// when the theme is missing: nothing can be shown then.
bool start_kit(Tree& tree);

}  // namespace kelbrin
