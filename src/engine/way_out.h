// Ends of the program that its window never hears of.
#pragma once

#include <functional>
#include <string>

namespace kelbrin::WayOut {

// A closed terminal then asks the program to quit like everybody else. When the display server
// dies, the call is the last thing that happens: Xlib would end the program without a word.
// An empty function ends that.
void watch(std::function<void()> last_call);
// Why the program ends before it has a window: in one of the system's, where there is one.
void explain(const std::string& reason);

}  // namespace kelbrin::WayOut
