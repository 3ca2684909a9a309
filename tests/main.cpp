// The start of every test program: each test has the packaged files of this source tree, and an
// empty folder for the user's. All of them play on the same day, whenever and wherever they run.
#include "fast_clock.h"
#include "own_files.h"

namespace kelbrin {
namespace {

class FreshFiles : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { files_.emplace(); }
  void OnTestEnd(const testing::TestInfo&) override { files_.reset(); }
  std::optional<OwnFiles> files_;
};

}  // namespace
}  // namespace kelbrin

int main(int count, char** words) {
  testing::InitGoogleTest(&count, words);
  testing::UnitTest::GetInstance()->listeners().Append(new kelbrin::FreshFiles);
  static kelbrin::FastClock time;
  static const kelbrin::ClockInUse in_use(time);
  return RUN_ALL_TESTS();
}
