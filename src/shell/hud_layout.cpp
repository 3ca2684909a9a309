#include "shell/hud_layout.h"

#include "game/catalogue/features.h"
#include "kit/view_shape.h"

namespace kelbrin {

namespace {

// Each edge lies at anchor × size of the view + offset. What reaches an edge of the view fills it.
struct Spot {
  Edges anchors, offsets;
};

constexpr Edges ACROSS_TOP{0, 0, 1, 0}, ACROSS_BOTTOM{0, 1, 1, 1}, LEFT_TOP{0, 0, 0, 0},
    RIGHT_TOP{1, 0, 1, 0}, LEFT_BOTTOM{0, 1, 0, 1}, RIGHT_BOTTOM{1, 1, 1, 1}, LEFT_SIDE{0, 0, 0, 1};

// By part, then by shape.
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
    // HANDLE
    {{LEFT_TOP, {0, 430, 44, 522}}, {LEFT_TOP, {0, 272, 44, 364}}, {LEFT_TOP, {0, 272, 44, 364}}},
    // DRAWER
    {{LEFT_SIDE, {0, 300, 356, -286}},
     {LEFT_SIDE, {0, 143, 356, -194}},
     {LEFT_SIDE, {0, 143, 452, -172}}},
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
    {{ACROSS_TOP, {122, 66, -106, 166}},
     {ACROSS_TOP, {122, 66, -106, 130}},
     {LEFT_TOP, {122, 12, 622, 135}}},
    // HINT
    {{ACROSS_TOP, {122, 172, -106, 272}},
     {ACROSS_TOP, {406, 138, -106, 238}},
     {ACROSS_TOP, {630, 84, -106, 184}}},
    // TOAST: as far beside the buttons under a building as leaves room for words
    {{ACROSS_BOTTOM, {12, -416, -12, -286}},
     {{0.867, 1, 1, 1}, {-218, -324, -12, -194}},
     {{0.5, 1, 0.5, 1}, {140, -302, 613, -172}}},
    // TOAST_ASIDE
    {{ACROSS_BOTTOM, {406, -416, -12, -286}},
     {{0.867, 1, 1, 1}, {-218, -324, -12, -194}},
     {{0.5, 1, 0.5, 1}, {140, -302, 613, -172}}},
    // PAGE_NEWS
    {{ACROSS_TOP, {76, 6, -76, 58}},
     {{0.5, 0, 1, 0}, {4, 6, -76, 58}},
     {RIGHT_TOP, {-536, 6, -76, 58}}},
    // PAGE_TOAST
    {{ACROSS_BOTTOM, {12, -440, -12, -310}},
     {ACROSS_BOTTOM, {12, -276, -12, -146}},
     {ACROSS_BOTTOM, {12, -276, -12, -146}}},
};

constexpr double TWO_COLUMNS = 960;
constexpr float VIP_PLATE = 27;  // a second one below the face, and in low views above the drawer

}  // namespace

Rect hud_room(HudPart part, Vec2 view, const Edges& safe) {
  const double width = view.x - safe.left - safe.right;
  ViewShape shape = view_shape({width, view.y});
  // Pages of one column have a foot as high as on phones.
  if (part == HudPart::PAGE_TOAST && width < TWO_COLUMNS) shape = ViewShape::UPRIGHT;
  auto [anchors, offsets] = SPOTS[size_t(part)][size_t(shape)];
  if (Features::on("vip")) {
    if (part == HudPart::FACE) offsets.bottom += VIP_PLATE;
    if (part == HudPart::DRAWER && shape != ViewShape::UPRIGHT) offsets.top += VIP_PLATE;
  }
  const auto across = [&](float anchor, float offset) {
    return safe.left + anchor * width + offset;
  };
  const auto down = [&](float anchor, float offset) {
    return anchor > 0 ? view.y + offset : safe.top + offset;
  };
  Vec2 begin{across(anchors.left, offsets.left), down(anchors.top, offsets.top)},
      end{across(anchors.right, offsets.right), down(anchors.bottom, offsets.bottom)};
  // Bars fill the view up to its edges; their content keeps away by itself.
  if (part == HudPart::HEADER) begin = {};
  if (part == HudPart::FOOTER && anchors.left == 0) begin.x = 0;
  if (part == HudPart::HEADER || part == HudPart::FOOTER) end.x = view.x;
  return Rect::between(begin, end);
}

}  // namespace kelbrin
