// The table that ties the theme to the kit's sizes.
#include "kit/tokens.h"

#include <cmath>

#include "core/format.h"
#include "core/log.h"
#include "engine/theme.h"

namespace kelbrin::UiKit {

namespace {

constexpr int MISSING = -9999;

BoxRef box_of(const Theme& theme, const TokenSlot& slot) {
  const std::string_view item = slot.kind == TokenSlot::Kind::PANEL ? "panel" : slot.item;
  const Look* look = theme.find(slot.look);
  BoxRef box = look ? look->box(item) : nullptr;
  if (!box) {
    log_error("kit", "UiKit: в теме нет стиля " + std::string(slot.look) + "/" + std::string(item));
  }
  return box;
}

float& side_of(Edges& edges, std::string_view side) {
  return side == "left"    ? edges.left
         : side == "top"   ? edges.top
         : side == "right" ? edges.right
                           : edges.bottom;
}

int read_back(const Theme& theme, const TokenSlot& slot) {
  if (slot.kind == TokenSlot::Kind::CONSTANT) {
    const Look* look = theme.find(slot.look);
    const int* value = look ? look->constant(slot.item) : nullptr;
    return value ? *value : MISSING;
  }
  const BoxRef box = box_of(theme, slot);
  if (!box) return MISSING;
  const float width = slot.kind == TokenSlot::Kind::WIDTH ? box->margin.left + box->margin.right
                                                          : side_of(box->margin, slot.item);
  return static_cast<int>(std::lround(width));
}

}  // namespace

std::vector<TokenSlot> token_slots() {
  using enum TokenSlot::Kind;
  return {
      {"UiColumn", CONSTANT, "separation", GAP},
      {"UiBlocks", CONSTANT, "separation", GAP_BLOCK},
      {"UiField", CONSTANT, "separation", GAP_TIGHT},
      {"UiRow", CONSTANT, "separation", GAP},
      {"UiGrid", CONSTANT, "h_separation", GAP},
      {"UiGrid", CONSTANT, "v_separation", GAP},
      {"UiFlow", CONSTANT, "h_separation", GAP},
      {"UiFlow", CONSTANT, "v_separation", GAP},
      {"UiGridList", CONSTANT, "h_separation", GAP_LIST},
      {"UiGridList", CONSTANT, "v_separation", GAP_LIST},
      {"OverlayPage", PANEL, "left", PAD},
      {"OverlayPage", PANEL, "right", PAD},
      {"OverlayPage", PANEL, "bottom", PAD},
      // A page's scroll area reaches over the padding, so that its bar runs along the page's edge.
      {"PageScrollEdge", CONSTANT, "margin_right", -PAD},
      {"ScrollArea", CONSTANT, "scrollbar_h_separation", GAP_TIGHT},
      {"ScrollBar", WIDTH, "scroll", SCROLLBAR},
      {"ScrollBar", WIDTH, "grabber", SCROLLBAR},
      {"ScrollBar", WIDTH, "grabber_highlight", SCROLLBAR},
      {"ScrollBar", WIDTH, "grabber_pressed", SCROLLBAR},
      {"ModalPanel", PANEL, "left", PAD},
      {"ModalPanel", PANEL, "top", PAD},
      {"ModalPanel", PANEL, "right", PAD},
      {"ModalPanel", PANEL, "bottom", PAD},
      {"ModalPanelGold", PANEL, "left", PAD},
      {"ModalPanelGold", PANEL, "top", PAD},
      {"ModalPanelGold", PANEL, "right", PAD},
      {"ModalPanelGold", PANEL, "bottom", PAD},
  };
}

void apply_tokens(Theme& theme) {
  for (const TokenSlot& slot : token_slots()) {
    if (slot.kind == TokenSlot::Kind::CONSTANT) {
      theme.look(slot.look).constant(slot.item, slot.value);
      continue;
    }
    const BoxRef box = box_of(theme, slot);
    if (!box) continue;
    if (slot.kind == TokenSlot::Kind::WIDTH) {
      box->margin.left = box->margin.right = static_cast<float>(slot.value) / 2;
    } else {
      side_of(box->margin, slot.item) = static_cast<float>(slot.value);
    }
  }
  theme.changed();
}

std::vector<std::string> token_drift(const Theme& theme) {
  std::vector<std::string> lines;
  for (const TokenSlot& slot : token_slots()) {
    const int found = read_back(theme, slot);
    if (found == slot.value) continue;
    lines.push_back(fill("%s.%s: в теме %d, токен %d", {slot.look, slot.item, found, slot.value}));
  }
  return lines;
}

}  // namespace kelbrin::UiKit
