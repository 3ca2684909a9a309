"""Where every picture of the battlefield lies on the sheet, and where it hangs on the field.

A map point (x, y) at height h is drawn at ((x - y) * 32, (x + y) * 16 - 32 * h). A picture covers a box of
ground and heights around its base point, with a margin of 2 px; that fixes its size and its offset.
"""

import math

from objects import DECKS, EDGE_BANDS, FLAT, LEVEL, OBJECTS, RAILING, RUIN_HEIGHT, STANDING

SHEET_WIDTH = 2048
MARGIN, GAP = 2, 2


def box(area, low, high):
    """Offset and size in px of a picture of a ground area (x0, y0, x1, y1) between two heights."""
    x0, y0, x1, y1 = area
    left, right = (x0 - y1) * 32, (x1 - y0) * 32
    top, bottom = (x0 + y0) * 16 - 32 * high, (x1 + y1) * 16 - 32 * low
    left, top = math.floor(left) - MARGIN, math.floor(top) - MARGIN
    return [left, top], [math.ceil(right) + MARGIN - left, math.ceil(bottom) + MARGIN - top]


def pictures():
    """Name → (offset, size) of everything on the sheet."""
    result = {}
    for id, thing in OBJECTS.items():
        w, h = thing.size
        for stage in range(thing.steps + 1 if thing.material else 1):
            ruined = stage == thing.steps and stage > 0
            drawn = box((0, 0, w, h), 0, RUIN_HEIGHT if ruined else thing.height)
            name = f"{id}_{stage}" if stage else id
            result[name] = drawn
            if thing.steps == 2 and thing.material:
                result[f"{name}/turned"] = drawn
    for id, (w, h) in DECKS.items():
        result[f"{id}/low"] = box((0, 0, w, h), 0, LEVEL)
        result[f"{id}/high"] = box((0, 0, w, h), LEVEL, LEVEL + RAILING)
    for id, height in STANDING.items():
        result[id] = box((0, 0, 1, 1), 0, height)
    for id in FLAT:
        result[id] = box((0, 0, 1, 1), 0, 0)
    result["crater"] = [-128, 0], [256, 128]
    result |= {f"edge/{name}": box(*area) for name, area in edges().items()}
    return result


def edges():
    """Cliff pieces around their base points. Front sides show the slope, back sides only the rim."""
    out = EDGE_BANDS["slope"] + EDGE_BANDS["foot"]
    grass = LEVEL + 0.25
    pieces = {}
    for length in (4, 2):
        for view in range(3 if length == 4 else 1):
            pieces[f"se{length}_{view}"] = ((-1, 0, out, length), 0, grass)
            pieces[f"sw{length}_{view}"] = ((0, -1, length, out), 0, grass)
        pieces[f"ne{length}_0"] = ((0, 0, length, 1), LEVEL, grass)
        pieces[f"nw{length}_0"] = ((0, 0, 1, length), LEVEL, grass)
    pieces["cn_0"] = ((0, 0, 2, 2), LEVEL, grass)
    pieces["ce_0"] = ((-2, 0, out, 2), 0, grass)
    pieces["cw_0"] = ((0, -2, 2, out), 0, grass)
    pieces["cs_0"] = ((-2, -2, out, out), 0, grass)
    return pieces


def pack():
    """Name → {"region", "offset"}: tallest first, in rows. Answers the sheet's height too."""
    frames, x, y, row = {}, 0, 0, 0
    for name, (offset, (w, h)) in sorted(pictures().items(), key=lambda item: (-item[1][1][1], item[0])):
        if x + w > SHEET_WIDTH:
            x, y, row = 0, y + row + GAP, 0
        frames[name] = dict(region=[x, y, w, h], offset=offset)
        x, row = x + w + GAP, max(row, h)
    return frames, y + row
