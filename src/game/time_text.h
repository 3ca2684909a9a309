// How times are written: "2h 5m", "01:02:05".
#pragma once

#include <string>

namespace kelbrin {

// The two largest units, translated; rounded up to whole seconds.
std::string duration_text(double seconds);
// A countdown: hours, minutes and seconds below a day, the duration text above.
std::string clock_text(double seconds);

}  // namespace kelbrin
