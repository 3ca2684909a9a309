// Work beside the main thread.
#include "engine/loader.h"

#include <thread>

#include "draw/texture.h"
#include "draw/with_screen.h"
#include "wait.h"

namespace kelbrin {
namespace {

// Signals of finished tasks reach this thread through Loader::poll(), so the wait has to poll by
// itself or it would never see them. The sleep of 1 ms gives the workers room to run. If the
// condition is not met in time the test fails but goes on.
void poll_until(const std::function<bool()>& met) {
  EXPECT_TRUE(wait_until(met, [] {
    Loader::poll();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }));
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
  // The task may have run to its end before this line. Connecting late still misses nothing,
  // because no poll has come in between.
  task->finished.connect(owner, [&] {
    ++finished;
    EXPECT_EQ(std::this_thread::get_id(), main_thread);
    EXPECT_EQ(numbers[999], 999);
  });
  poll_until([&] { return finished > 0; });
  // One more poll would raise the count to 2 if an ended task were told again.
  Loader::poll();
  EXPECT_EQ(finished, 1);
  // The task itself stopped at 0.5, so the 1 comes from its ending.
  EXPECT_EQ(task->progress(), 1);

  // Joining does the work at once, and only once.
  int runs = 0;
  auto joined = Loader::run("join", [&runs](BackgroundTask&) { ++runs; });
  joined->join();
  EXPECT_EQ(runs, 1);
  Loader::stop();
  EXPECT_EQ(runs, 1);
}

TEST(Loader, tasks_may_begin_others) {
  constexpr int COUNT = 3000;
  Owner owner;
  // The inner tasks count from worker threads and need an atomic, while `finished` changes in
  // signals on the main thread and can be a plain int.
  std::atomic<int> done = 0;
  int finished = 0;
  for (int i = 0; i < COUNT; ++i) {
    auto outer = Loader::run("outer", [&done](BackgroundTask&) {
      // Waiting inside a worker would hang once enough outer tasks held the threads, unless join()
      // does the inner work itself.
      Loader::run("inner", [&done](BackgroundTask&) { ++done; }, true)->join();
    });
    outer->finished.connect(owner, [&finished] { ++finished; });
    Loader::poll();
  }
  poll_until([&] { return finished == COUNT; });
  EXPECT_EQ(done, COUNT);
  Loader::stop();
}

TEST(Loader, lists_hold_what_they_loaded_and_name_what_failed) {
  LogCatcher log;
  const std::string path = "ui/splash_wide.jpg";  // small ones are kept a while longer
  ASSERT_TRUE(Texture::exists(path));
  Owner owner;
  bool told = false;
  LoadingRef loading = Loader::load({path, "no/such.png", "no/such.glb", "no/such.wav"});
  loading->finished.connect(owner, [&told] { told = true; });
  EXPECT_LT(loading->progress(), 1);
  poll_until([&] { return loading->done(); });
  EXPECT_TRUE(told);
  EXPECT_EQ(loading->failed().size(), 3u);
  // The reference that load() returns dies with this statement, so the weak one stays valid only
  // because `loading` still holds the texture. Once that is reset, polling lets it go.
  const std::weak_ptr<Texture> texture = Texture::load(path);
  EXPECT_FALSE(texture.expired());
  loading.reset();
  poll_until([&] { return texture.expired(); });
  Loader::stop();
}

class LoaderWithScreen : public WithScreen {};

TEST_F(LoaderWithScreen, what_has_come_is_ready_to_draw) {
  const std::string path = "ui/logo.png";
  ASSERT_TRUE(Texture::exists(path));
  const size_t before = Texture::bytes_on_card();
  const LoadingRef loading =
      Loader::load({{path, PictureUse::TAPPED}, "ui/glass_baked.glsl", "no/such.glsl"});
  while (!loading->done()) Loader::poll(0);  // a step at a time
  EXPECT_EQ(loading->failed(), std::vector<std::string>{"no/such.glsl"});
  const TextureRef picture = Texture::load(path);
  EXPECT_FALSE(picture->upload_part()) << "something is left for the first drawing";
  const size_t texels = size_t(picture->pixel_width()) * picture->pixel_height();
  // Four bytes a texel, and a third more for the chain of smaller levels, as 1 + 1/4 + 1/16 and so
  // on approaches 4/3. With 300 texels that is 300 * 4 * 4 / 3 = 1600 bytes.
  EXPECT_EQ(Texture::bytes_on_card() - before, texels * 4 * 4 / 3);
  EXPECT_FALSE(picture->opaque_at({0, 0}));
  EXPECT_TRUE(picture->opaque_at(picture->size() / 2));
  Loader::stop();
}

}  // namespace
}  // namespace kelbrin
