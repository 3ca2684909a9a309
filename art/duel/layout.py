"""Where every picture of the battlefield lies on the sheet, and where it hangs on the field.

A map point (x, y) at height h is drawn at ((x - y) * 32, (x + y) * 16 - 32 * h). A picture covers a box of
ground and heights around its base point, with a margin of 2 px; that fixes its size and its offset. The sheet
holds only the part of it that shows something.
"""

import json
import math
from pathlib import Path

from objects import (DECKS, EDGE_BANDS, FLAT, GROVE_HEIGHT, GROVE_REACH, GROVES, LEVEL, OBJECTS, RAILING,
                     RUIN_HEIGHT, STANDING)

SHEET_WIDTH = 1792  # the width that leaves the least room free
MARGIN, GAP = 2, 2
# name → [x, y, w, h] in its picture, and the outline inside of what is painted with the ground; sheet.py measures them
SEEN = Path(__file__).with_name("seen.json")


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
    far = GROVE_REACH + 0.4 * GROVE_HEIGHT  # shadows fall to the right
    for id in GROVES:
        result[id] = box((-GROVE_REACH, -far, far, GROVE_REACH), 0, GROVE_HEIGHT)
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
    """Name → {"region", "offset", maybe "outline"}: tallest first, each as high up as it fits. Answers the sheet's height too."""
    boxes, seen = pictures(), json.loads(SEEN.read_text())
    frames, filled = {}, [0] * (SHEET_WIDTH + GAP)  # how far down each column is taken
    for name, (left, top, w, h, *outline) in sorted(seen.items(), key=lambda item: (-item[1][3], -item[1][2], item[0])):
        steps = [x for x in range(1, len(filled)) if filled[x] != filled[x - 1]]
        starts = [x for x in {0, *steps, *(x - w - GAP for x in steps)} if 0 <= x <= SHEET_WIDTH - w]

        def place(x):
            below = filled[x : x + w + GAP]
            return max(below), max(below) * len(below) - sum(below), x

        y, _, x = min(map(place, starts))
        filled[x : x + w + GAP] = [y + h + GAP] * (w + GAP)
        offset = boxes[name][0]
        frames[name] = dict(region=[x, y, w, h], offset=[offset[0] + left, offset[1] + top])
        if outline:
            frames[name]["outline"] = outline[0]
    return frames, max(filled) - GAP
