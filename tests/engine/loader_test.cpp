// Work beside the main thread.
#include "engine/loader.h"

#include <thread>

#include "draw/texture.h"
#include "draw/with_screen.h"

namespace kelbrin {
namespace {

void poll_until(const std::function<bool()>& met) {
  for (int i = 0; i < 2000 && !met(); ++i) {
    Loader::poll();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_TRUE(met());
}

TEST(Loader, tasks_publish_what_they_wrote_and_end_on_the_main_thread) {
  Owner owner;
  std::vector<int> numbers(1000);
  const auto main_thread = std::this_thread::get_id();
  int finished = 0;
  auto task = Loader::run("fill", [&numbers](BackgroundTask& self) {
    for (size_t i = 0; i < numbers.size(); ++i) numbers[i] = int(i);
    self.set_progress(0.5);
  });
  task->finished.connect(owner, [&] {
    ++finished;
    EXPECT_EQ(std::this_thread::get_id(), main_thread);
    EXPECT_EQ(numbers[999], 999);
  });
  poll_until([&] { return finished > 0; });
  Loader::poll();
  EXPECT_EQ(finished, 1);
  EXPECT_EQ(task->progress(), 1);

  // Joining does the work at once, and only once.
  int runs = 0;
  auto joined = Loader::run("join", [&runs](BackgroundTask&) { ++runs; });
  joined->join();
  EXPECT_EQ(runs, 1);
  Loader::stop();
  EXPECT_EQ(runs, 1);
}

TEST(Loader, lists_hold_what_they_loaded_and_name_what_failed) {
  set_file_roots(TEST_ASSETS, "/tmp");
  LogCatcher log;
  std::string path;
  for (const std::string& name : packaged_files().list("ui/icons")) {
    if (name.ends_with(".svg")) path = "ui/icons/" + name;
  }
  ASSERT_FALSE(path.empty());
  Owner owner;
  bool told = false;
  LoadingRef loading = Loader::load({path, "no/such.png", "no/such.glb", "no/such.wav"});
  loading->finished.connect(owner, [&told] { told = true; });
  EXPECT_LT(loading->progress(), 1);
  poll_until([&] { return loading->done(); });
  EXPECT_TRUE(told);
  EXPECT_EQ(loading->failed().size(), 3u);
  const std::weak_ptr<Texture> texture = Texture::load(path);
  EXPECT_FALSE(texture.expired());
  loading.reset();
  poll_until([&] { return texture.expired(); });
  Loader::stop();
}

}  // namespace
}  // namespace kelbrin
