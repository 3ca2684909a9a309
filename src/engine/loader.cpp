// Worker threads, and lists of resources loaded by them.
#include "engine/loader.h"

#include <algorithm>
#include <deque>

#include <SDL_timer.h>

#include "core/page.h"
#include "draw/late_picture.h"
#include "draw/model_view.h"
#include "draw/shader.h"
#include "engine/audio.h"

#ifndef __EMSCRIPTEN__
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#endif
#ifdef __GLIBC__
#include <malloc.h>
#endif

namespace kelbrin {

// What a worker has made of one file. Results travel back to the main thread, so that no worker
// ever destroys something that the graphics card knows.
struct Arrival {
  std::string path;
  std::shared_ptr<const void> held;
  enum class Step { WAITS, MORE, LAST };
  // Does one step of its way to the graphics card.
  std::function<Step()> prepare;
  LoadingRef loading;
};

struct LoaderWork {
  static bool take(BackgroundTask& task) { return !task.taken_.exchange(true); }
  static void run(BackgroundTask& task) {
    task.work_(task);
    task.done_.store(true, std::memory_order_release);
  }
  static bool can_begin(const BackgroundTask& task) {
    return task.file_.empty() || is_at_hand(task.file_);
  }
  static void forget_work(BackgroundTask& task) { task.work_ = nullptr; }
  static BackgroundTaskRef make(std::string name, std::function<void(BackgroundTask&)> work,
                                std::string_view file) {
    auto task = std::make_shared<BackgroundTask>();
    task->name_ = std::move(name);
    task->work_ = std::move(work);
    task->file_ = file;
    return task;
  }
  static LoadingRef make_loading(size_t count) {
    auto loading = std::make_shared<Loading>();
    loading->total_ = loading->left_ = count;
    return loading;
  }
  static void finish(Arrival arrival) {
    Loading& loading = *arrival.loading;
    if (!arrival.held) loading.failed_.push_back(std::move(arrival.path));
    loading.held_.push_back(std::move(arrival.held));
    if (--loading.left_ == 0) loading.finished.raise();
  }
};

namespace {

using Step = Arrival::Step;

template <class T, class Prepare>
void deliver(Arrival& arrival, const std::shared_ptr<T>& made, Prepare prepare) {
  arrival.held = made;
  if (made) arrival.prepare = [made, prepare] { return prepare(*made); };
}

Step send_part(const Texture& texture) {
  if (is_coming(texture)) return Step::WAITS;
  return texture.upload_part() ? Step::MORE : Step::LAST;
}

void load_one(const Resource& resource, Arrival& arrival) {
  const std::string& path = resource.path;
  constexpr std::string_view SHADER = ".glsl";
  if (path.ends_with(".glb")) {
    deliver(arrival, Model::load(path), [](const Model& model) {
      return ModelView::compile() || model.upload_part() ? Step::MORE : Step::LAST;
    });
  } else if (path.ends_with(".wav")) {
    arrival.held = Sound::load(path);
  } else if (path.ends_with(".json")) {
    arrival.held = std::make_shared<std::string>(path);  // whoever needs it reads it
  } else if (path.ends_with(SHADER)) {
    deliver(arrival, Shader::load(path.substr(0, path.size() - SHADER.size())),
            [](const Shader& shader) { return shader.compile(), Step::LAST; });
  } else {
    deliver(arrival, Texture::load(path, resource.use), send_part);
  }
}

#ifndef __EMSCRIPTEN__
// Decoding leaves tens of megabytes behind in the calling thread's own heap. It shrinks only from
// its end, when something large goes while little may be kept.
void give_memory_back() {
#ifdef __GLIBC__
  constexpr int KEPT = 32 << 20;  // usually
  static std::mutex one_at_a_time;
  const std::lock_guard hold(one_at_a_time);
  void* volatile large = std::malloc(100 << 10);  // or compilers leave it out
  mallopt(M_TRIM_THRESHOLD, 0);
  std::free(large);
  mallopt(M_TRIM_THRESHOLD, KEPT);
  malloc_trim(4 << 20);  // the game itself soon needs some again
#endif
}
#endif

struct Queue {
  std::deque<BackgroundTaskRef> waiting;
  std::vector<BackgroundTaskRef> running;         // and waiting: all whose end was not told yet
  std::deque<std::shared_ptr<Arrival>> arrivals;  // on their way to the graphics card
#ifndef __EMSCRIPTEN__
  std::mutex lock;
  std::condition_variable news;
  std::vector<std::thread> threads;
  std::vector<BackgroundTaskRef> returned;  // tasks are destroyed on the main thread only
  bool ending = false;

  void work() {
    constexpr std::chrono::seconds REST(1);
    std::unique_lock hold(lock);
    const auto called = [this] { return ending || !waiting.empty(); };
    while (true) {
      if (!news.wait_for(hold, REST, called)) {
        hold.unlock();
        give_memory_back();
        hold.lock();
        news.wait(hold, called);
      }
      if (ending) return;
      BackgroundTaskRef task = std::move(waiting.front());
      waiting.pop_front();
      hold.unlock();
      if (LoaderWork::take(*task)) LoaderWork::run(*task);
      hold.lock();
      returned.push_back(std::move(task));
    }
  }
  ~Queue() { stop(); }
#endif

  // From any thread: tasks may begin others.
  void add(const BackgroundTaskRef& task, bool urgent) {
#ifndef __EMSCRIPTEN__
    {
      std::lock_guard hold(lock);
      running.push_back(task);
      if (threads.empty()) {
        // The main thread keeps a processor for itself.
        const unsigned count = std::clamp(std::thread::hardware_concurrency(), 2u, 9u) - 1;
        for (unsigned i = 0; i < count; ++i) threads.emplace_back([this] { work(); });
      }
      urgent ? waiting.push_front(task) : waiting.push_back(task);
    }
    news.notify_one();
#else
    running.push_back(task);
    urgent ? waiting.push_front(task) : waiting.push_back(task);
#endif
  }

  // Those whose end is now to be told.
  std::vector<BackgroundTaskRef> take_done() {
#ifndef __EMSCRIPTEN__
    std::vector<BackgroundTaskRef> gone;  // they go after the lock
    std::lock_guard hold(lock);
    gone.swap(returned);
#endif
    std::vector<BackgroundTaskRef> done;
    std::erase_if(running, [&done](const BackgroundTaskRef& task) {
      if (!task->done()) return false;
      done.push_back(task);
      return true;
    });
    return done;
  }

  void stop() {
#ifndef __EMSCRIPTEN__
    {
      std::lock_guard hold(lock);
      ending = true;
      waiting.clear();
    }
    news.notify_all();
    for (std::thread& thread : threads) thread.join();
    threads.clear();
    ending = false;
    returned.clear();
#endif
    waiting.clear();
    running.clear();
    arrivals.clear();
  }
};

Queue& queue() {
  static Queue made;
  return made;
}

double seconds_now() {
  return double(SDL_GetPerformanceCounter()) / double(SDL_GetPerformanceFrequency());
}

}  // namespace

void BackgroundTask::join() {
  if (LoaderWork::take(*this)) LoaderWork::run(*this);
#ifndef __EMSCRIPTEN__
  while (!done()) std::this_thread::yield();
#endif
}

namespace Loader {

BackgroundTaskRef run(std::string name, std::function<void(BackgroundTask&)> work, bool urgent,
                      std::string_view file) {
  auto task = LoaderWork::make(std::move(name), std::move(work), file);
  if (!file.empty()) is_at_hand(file);  // it travels from now on
  queue().add(task, urgent);
  return task;
}

LoadingRef load(const Resources& resources) {
  LoadingRef loading = LoaderWork::make_loading(resources.size());
  for (const Resource& resource : resources) {
    auto arrival = std::make_shared<Arrival>();
    arrival->path = resource.path;
    arrival->loading = loading;
    const auto work = [resource, arrival](BackgroundTask&) { load_one(resource, *arrival); };
    auto task = run("load " + resource.path, work, false, resource.path);
    task->finished.once(*task, [arrival] { queue().arrivals.push_back(arrival); });
  }
  return loading;
}

void poll(double seconds) {
  const double end = seconds_now() + (Rush::on() ? Rush::FRAME : seconds);
  Queue& all = queue();
#ifdef __EMSCRIPTEN__
  for (size_t next = 0; next < all.waiting.size() && seconds_now() < end;) {
    if (!LoaderWork::can_begin(*all.waiting[next])) {
      ++next;
      continue;
    }
    const BackgroundTaskRef task = std::move(all.waiting[next]);
    all.waiting.erase(all.waiting.begin() + std::ptrdiff_t(next));
    if (LoaderWork::take(*task)) LoaderWork::run(*task);
  }
#endif
  // In the order of asking; receivers may ask for more.
  const std::vector<BackgroundTaskRef> done = all.take_done();
  for (const BackgroundTaskRef& task : done) {
    LoaderWork::forget_work(*task);
    task->finished.raise();
  }
  // At least one step a frame, however long the rest took.
  for (size_t i = 0; i < all.arrivals.size();) {
    const std::shared_ptr<Arrival> next = all.arrivals[i];
    const Step step = next->prepare ? next->prepare() : Step::LAST;
    if (step == Step::WAITS) {
      ++i;
      continue;
    }
    if (step == Step::LAST) {
      all.arrivals.erase(all.arrivals.begin() + std::ptrdiff_t(i));
      LoaderWork::finish(std::move(*next));
    }
    if (seconds_now() >= end) break;
  }
}

void stop() {
  queue().stop();
}

}  // namespace Loader

}  // namespace kelbrin
