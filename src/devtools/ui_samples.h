// Working samples of the interface kit, by family, for looking at the theme while it is changed.
#pragma once

#include <functional>

#include "engine/containers.h"

namespace kelbrin {

class DevSheet;

namespace UiSamples {

void buttons(Column& box);
void headings(Column& box);
void cards(Column& box);
void tabs(Column& box);
void chat(Column& box);
void windows(Column& box, DevSheet& sheet);

}  // namespace UiSamples
}  // namespace kelbrin
