// Fills the packaged cache of the generated base world, so that nobody waits while its pictures are
// computed for the first time.
#pragma once

namespace kelbrin::CacheBake {

inline constexpr int WAIT_FRAMES = 900;  // longest for the lake's reflection

// Empties the cache's folder in the packaged tree, has the world built anew and answers the
// program's exit code. Nothing is touched where no frames can be drawn.
int run();

}  // namespace kelbrin::CacheBake
