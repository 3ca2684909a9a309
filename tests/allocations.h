// Counts what a test allocates, without the threads that work beside it. Include it in one file of
// the program.
#pragma once

#include <cstdlib>
#include <new>

static thread_local size_t allocations = 0;

// Sanitizers have their own.
#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)
void* operator new(size_t size) {
  ++allocations;
  if (void* memory = std::malloc(size)) return memory;
  std::abort();
}
void operator delete(void* memory) noexcept {
  std::free(memory);
}
void operator delete(void* memory, size_t) noexcept {
  std::free(memory);
}
#endif
