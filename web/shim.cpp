// Stands between libc++-NN-dev-wasm32 (built for WASI's C library) and emscripten's C library.
#include <chrono>
#include <ctime>

#include <emscripten.h>
#include <emscripten/html5.h>

extern "C" {
// WASI's errno is a plain variable; let emscripten's C library use the same one.
int shim_errno __asm__("errno");
int* __errno_location(void) {
  return &shim_errno;
}
int* ___errno_location(void) {
  return &shim_errno;
}

// Newer clangs lower setjmp to these two (FreeType and libpng use setjmp); emscripten 3.1.6 has
// only their predecessors. A jump buffer remembers the call of the function that set it, and the
// place in it.
struct ShimJump {
  void* call;
  unsigned place;
};
void __wasm_setjmp(ShimJump* j, unsigned place, void* call) {
  j->call = call;
  j->place = place;
}
unsigned __wasm_setjmp_test(ShimJump* j, void* call) {
  return j->call == call ? j->place : 0;
}

// Newer clangs name main(int, char**) so; emscripten 3.1.6 looks for "main". (int main() works by
// itself.)
int __main_argc_argv(int, char**) __attribute__((weak));
__attribute__((weak)) int shim_main(int n, char** v) __asm__("main");
int shim_main(int n, char** v) {
  return __main_argc_argv(n, v);
}
}

// The clocks, which replace libc++.a(chrono.cpp.o): WASI has another time_t and clockid_t.
_LIBCPP_BEGIN_NAMESPACE_STD
namespace chrono {
system_clock::time_point system_clock::now() noexcept {
  return time_point(
      duration_cast<duration>(std::chrono::duration<double, std::milli>(emscripten_date_now())));
}
time_t system_clock::to_time_t(const time_point& t) noexcept {
  return time_t(duration_cast<seconds>(t.time_since_epoch()).count());
}
system_clock::time_point system_clock::from_time_t(time_t t) noexcept {
  return time_point(seconds(t));
}
steady_clock::time_point steady_clock::now() noexcept {
  return time_point(
      duration_cast<duration>(std::chrono::duration<double, std::milli>(emscripten_get_now())));
}
}  // namespace chrono
_LIBCPP_END_NAMESPACE_STD
