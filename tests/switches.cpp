// Each test begins with the features that this build has. With KELBRIN_ALL_FEATURES set it has all
// of them, as on the day when somebody switches them on.
#include <cstdlib>

#include <gtest/gtest.h>

#include "game/catalogue/features.h"

namespace kelbrin {
namespace {

class BuildsSwitches : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override {
    Features::reveal_all(std::getenv("KELBRIN_ALL_FEATURES") != nullptr);
  }
};

const bool listening = [] {
  testing::UnitTest::GetInstance()->listeners().Append(new BuildsSwitches);
  return true;
}();

}  // namespace
}  // namespace kelbrin
