"""Reads off the finished ground which cells are open, and writes cells.json and layout.json.

The game then looks at the same picture through its own rule, which check_assets.py repeats.
"""

import json

import numpy as np

import plan
from check_assets import OPEN_TYPES, open_cells, reached
from ground import LEVEL, PLOT_AREAS
from ground_field import RISE_PX
from ground_scatter import ORIGIN, PICTURE

SIZE = plan.CELLS
LEVEL_PX = 24
LOWEST, HIGHEST = -3, 4

COVER_PIXEL = 2  # field px of one px of the cover mask
COVERED = 0.16  # a cell is closed from this share of hidden ground on
DECOR = {"pine": "t", "pines": "t", "mixed": "t", "leaf": "t", "bush": "u", "reeds": "c"}
STONE = "s"  # any other prop


def cover_mask(things, load_prop):
    """How much of the flat ground standing things hide, on the screen."""
    mask = np.zeros((PICTURE[1] // COVER_PIXEL, PICTURE[0] // COVER_PIXEL), np.float32)
    for thing in things:
        pixels, _, anchor = load_prop(thing.name)
        block = COVER_PIXEL * 2  # props have double density
        rows, columns = (side // block * block for side in pixels.shape[:2])
        small = pixels[:rows, :columns, 3].reshape(rows // block, block, -1, block).mean((1, 3))
        x, y = (thing.x - thing.y) * 32 - ORIGIN[0], (thing.x + thing.y) * 16 - ORIGIN[1]
        y -= thing.height * RISE_PX
        left = round(x / COVER_PIXEL - anchor[0] / block)
        top = round(y / COVER_PIXEL - anchor[1] / block)
        r0, c0 = max(top, 0), max(left, 0)
        part = mask[r0 : max(0, top + small.shape[0]), c0 : max(0, left + small.shape[1])]
        own = small[r0 - top :, c0 - left :][: part.shape[0], : part.shape[1]]
        np.maximum(part, own, out=part)
    return mask


def draw_cells(survey, things, cover):
    """Letters, levels and decor of all cells, from what lies and stands there."""
    ground, at = survey.ground, survey.at
    types, levels, decor = [], [], [["."] * SIZE for _ in range(SIZE)]
    inner = np.linspace(0.1, 0.9, 7)
    dx, dy = np.meshgrid(inner, inner)
    for y in range(SIZE):
        for x in range(SIZE):
            spots = x + dx, y + dy
            height = at(survey.height, *spots).mean() / LEVEL
            to_water = at(ground.to_water, *spots)
            column = ((spots[0] - spots[1]) * 32 - ORIGIN[0]) / COVER_PIXEL
            row = ((spots[0] + spots[1]) * 16 - ORIGIN[1]) / COVER_PIXEL
            hidden = cover[row.astype(int), column.astype(int)].mean()
            level = 0
            if (to_water < 0).mean() > 0.5:
                letter, level = "w", -1
            elif height > 0.2:
                letter, level = "r", int(np.clip(round(height), 0, HIGHEST))
            elif (to_water < 0.3).mean() > 0.25:
                letter = "k"  # bank
            elif hidden > COVERED:
                letter = "f"
            elif _on_plot(x, y):
                letter = "b"
            elif at(np.maximum(ground.earth, ground.ore), *spots).mean() > 0.5:
                letter = "d"
            else:
                letter = "z" if at(ground.dry, *spots).mean() > 0.5 else "g"
            types.append(letter)
            levels.append(str(level - LOWEST))
    for thing in things:
        x, y = int(thing.x // 1), int(thing.y // 1)
        if 0 <= x < SIZE and 0 <= y < SIZE and types[y * SIZE + x] in OPEN_TYPES:
            decor[y][x] = DECOR.get(thing.name.rsplit("_", 1)[0], STONE)
    return {
        "w": SIZE, "h": SIZE, "level_px": LEVEL_PX,
        "types": "".join(types), "levels": "".join(levels), "decor": "".join(sum(decor, [])),
    }  # fmt: skip


def close_pockets(cells):
    """Clearings that no road reaches count as forest, so that all open cells hang together."""
    free, types = open_cells(cells), list(cells["types"])
    for x, y in free - reached(free, tuple(int(v) for v in plan.HOME)):
        types[y * SIZE + x] = "f"
    return {**cells, "types": "".join(types)}


def _on_plot(x, y):
    return any(x0 <= x < x1 and y0 <= y < y1 for x0, y0, x1, y1 in PLOT_AREAS.values())


def layout():
    """The start layout as the game reads it."""
    return {
        "slots": {name: [x, y] for name, (x, y, _) in plan.PLOTS.items()},
        "ore": [list(spot) for spot in plan.ORE],
        "tank": list(plan.TANK),
        "home": list(plan.HOME),
    }


def save_json(path, record):
    """One entry a line, so that changes can be read."""
    lines = [f"  {json.dumps(key)}: {json.dumps(value)}" for key, value in record.items()]
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text("{\n" + ",\n".join(lines) + "\n}\n")
