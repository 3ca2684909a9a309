// What every test has without asking, read once a build.
#include <gtest/gtest.h>

#include "std_headers.h"

extern const char* const TEST_ASSETS;    // the packaged tree
extern const char* const TEST_PICTURES;  // where tests leave pictures to be looked at
