#include "shell/hud_layout.h"

#include "kit/view_shape.h"

namespace kelbrin {

namespace {

struct Spot {
  Edges anchors, offsets;
};

constexpr Edges ACROSS_TOP{0, 0, 1, 0}, ACROSS_BOTTOM{0, 1, 1, 1}, LEFT_TOP{0, 0, 0, 0},
    RIGHT_TOP{1, 0, 1, 0}, LEFT_BOTTOM{0, 1, 0, 1}, RIGHT_BOTTOM{1, 1, 1, 1};

// By part, then by shape. A part whose two edges coincide is as large as its content.
constexpr Spot SPOTS[][3] = {
    // HEADER
    {{ACROSS_TOP, {0, 0, 0, 130}}, {ACROSS_TOP, {0, 0, 0, 130}}, {ACROSS_TOP, {0, 0, 0, 130}}},
    // RESOURCES
    {{ACROSS_TOP, {130, 14, -12, 58}},
     {RIGHT_TOP, {-590, 14, -12, 58}},
     {RIGHT_TOP, {-612, 14, -12, 58}}},
    // FACE
    {{LEFT_TOP, {12, 12, 108, 135}},
     {LEFT_TOP, {12, 12, 108, 135}},
     {LEFT_TOP, {12, 12, 108, 135}}},
    // RAIL
    {{RIGHT_TOP, {-96, 152, -12, 152}},
     {RIGHT_TOP, {-96, 80, -12, 80}},
     {RIGHT_TOP, {-96, 92, -12, 92}}},
    // DRAWER
    {{LEFT_TOP, {0, 430, 0, 522}}, {LEFT_TOP, {0, 272, 0, 364}}, {LEFT_TOP, {0, 272, 0, 364}}},
    // QUEST
    {{ACROSS_BOTTOM, {12, -266, -12, -196}},
     {{0, 1, 0.5, 1}, {12, -186, -6, -116}},
     {LEFT_BOTTOM, {12, -164, 512, -94}}},
    // CHAT
    {{ACROSS_BOTTOM, {12, -186, -94, -116}},
     {{0.5, 1, 1, 1}, {6, -186, -94, -116}},
     {LEFT_BOTTOM, {12, -82, 430, -12}}},
    // MAIL
    {{RIGHT_BOTTOM, {-82, -186, -12, -116}},
     {RIGHT_BOTTOM, {-82, -186, -12, -116}},
     {LEFT_BOTTOM, {442, -82, 512, -12}}},
    // FOOTER
    {{ACROSS_BOTTOM, {0, -104, 0, 0}},
     {ACROSS_BOTTOM, {0, -104, 0, 0}},
     {RIGHT_BOTTOM, {-720, -92, 0, 0}}},
    // NEWS
    {{ACROSS_TOP, {122, 66, -108, 66}},
     {LEFT_TOP, {122, 66, 506, 66}},
     {{0.5, 0, 0.5, 0}, {-460, 12, -40, 12}}},
    // PAGE_NEWS
    {{ACROSS_TOP, {76, 6, -76, 6}}, {RIGHT_TOP, {-476, 6, -76, 6}}, {RIGHT_TOP, {-536, 6, -76, 6}}},
    // TOAST
    {{{0.5, 1, 0.5, 1}, {0, -286, 0, -286}},
     {LEFT_BOTTOM, {12, -198, 12, -198}},
     {LEFT_BOTTOM, {12, -176, 12, -176}}},
    // PAGE_TOAST
    {{{0.5, 1, 0.5, 1}, {0, -310, 0, -310}},
     {LEFT_TOP, {76, 10, 76, 10}},
     {LEFT_TOP, {76, 10, 76, 10}}},
};

}  // namespace

void place_hud_part(HudPart part, Control* control, Vec2 view, const Edges& safe) {
  const Spot& spot = SPOTS[size_t(part)][size_t(view_shape(view))];
  Edges offsets = spot.offsets;
  // Bars that reach an edge of the view fill it; their content keeps away by itself.
  if (part != HudPart::FOOTER && part != HudPart::HEADER) {
    offsets.left += spot.anchors.left < 0.5f   ? safe.left
                    : spot.anchors.left > 0.5f ? -safe.right
                                               : 0;
    offsets.right += spot.anchors.right < 0.5f   ? safe.left
                     : spot.anchors.right > 0.5f ? -safe.right
                                                 : 0;
  }
  const float down = spot.anchors.top < 0.5f ? safe.top : 0;
  if (part != HudPart::HEADER) offsets.top += down;
  offsets.bottom += down;
  control->anchors(spot.anchors)->offsets(offsets);
}

}  // namespace kelbrin
