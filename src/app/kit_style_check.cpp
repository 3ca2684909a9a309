// links: kit
// Checks that the wear of the interface's boxes differs where it should and only there.
#include <cstdio>

#include "kit/kit_style.h"

using kelbrin::KitStyle;

int main() {
  bool good = true;
  const auto check = [&good](bool passed, const char* report) {
    if (!passed) std::fprintf(stderr, "%s\n", report);
    good = good && passed;
  };
  check(KitStyle::wear_shift("Button#7", 3) == KitStyle::wear_shift("Button#4711", 3),
        "wear_shift: номер автоимени меняет узор");
  check(KitStyle::wear_shift("Upgrade") != KitStyle::wear_shift("Close"),
        "wear_shift: разные имена дали один узор");
  check(KitStyle::wear_shift("Button#1", 1) != KitStyle::wear_shift("Button#1", 2),
        "wear_shift: строки списка повторяют узор");
  std::printf("kit_style_check: %s\n", good ? "ok" : "FAIL");
  return good ? 0 : 1;
}
