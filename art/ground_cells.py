"""Reads off the finished ground which cells are open, and writes cells.json and layout.json.

The game looks at the same picture through its own rule: a cell is closed when any of five points in
it shows something else than open ground, and rock or a bank also closes the cells around. That rule
is repeated here, so that the painter can prove its plan before anything is written.
"""

import json
from collections import deque

import numpy as np

import plan
from ground import LEVEL, PLOT_AREAS
from ground_field import RISE_PX
from ground_scatter import ORIGIN, PICTURE

SIZE = plan.CELLS
LEVEL_PX = 24
LOWEST, HIGHEST = -3, 4
OPEN_TYPES = "gzbd"
SAMPLES = ((0.5, 0.5), (0.2, 0.2), (0.8, 0.2), (0.8, 0.8), (0.2, 0.8))
SIGHT_STEP = 0.125  # cells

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
        x, y = int(thing.x), int(thing.y)
        if 0 <= x < SIZE and 0 <= y < SIZE and types[y * SIZE + x] in OPEN_TYPES:
            decor[y][x] = DECOR.get(thing.name.rsplit("_", 1)[0], STONE)
    return {
        "w": SIZE, "h": SIZE, "level_px": LEVEL_PX,
        "types": "".join(types), "levels": "".join(levels), "decor": "".join(sum(decor, [])),
    }  # fmt: skip


def close_pockets(cells):
    """Clearings that no road reaches count as forest, so that all open cells hang together."""
    is_open = open_cells(cells)
    joined = _reached(is_open, tuple(int(v) for v in plan.HOME))
    types = list(cells["types"])
    for y, x in np.argwhere(is_open & ~joined):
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


# the game's rule


def seen_at(cells, x, y):
    """What the picture shows at a ground point: a letter, "#" decor, "|" a side, "~" a fall."""
    per_level = cells["level_px"] / 32
    stride = SIGHT_STEP / per_level
    top = max(0, max(int(digit) + LOWEST for digit in cells["levels"]))
    z, before = top, None
    while z >= -3.5:
        cell = int(np.floor(x + z * per_level)), int(np.floor(y + z * per_level))
        if 0 <= cell[0] < cells["w"] and 0 <= cell[1] < cells["h"]:
            index = cell[1] * cells["w"] + cell[0]
            level, letter = int(cells["levels"][index]) + LOWEST, cells["types"][index]
            if level >= z:
                if cell == before or level < z + stride:
                    return "#" if cells["decor"][index] != "." else letter
                return "~" if letter == "w" else "|"
        before, z = cell, z - stride
    return "w"


def open_cells(cells):
    """Rows of True for every open cell."""
    w, h = cells["w"], cells["h"]
    is_open, stony = np.ones((h, w), bool), []
    for y in range(h):
        for x in range(w):
            seen = [seen_at(cells, x + a, y + b) for a, b in SAMPLES]
            is_open[y, x] = all(letter in OPEN_TYPES for letter in seen)
            if "|" in seen or "r" in seen:
                stony.append((x, y))
    for x, y in stony:
        is_open[max(0, y - 1) : y + 2, max(0, x - 1) : x + 2] = False
    return is_open


def faults(is_open, layout, plots=PLOT_AREAS, roads=plan.ROAD_CELLS):
    """Everything of the plan that is closed or cut off, as lines of text."""
    wanted = {name: _cells_of(area) for name, area in plots.items()}
    for x, y, width, height in roads:
        wanted[f"road {x} {y}"] = _cells_of((x, y, x + width, y + height))
    for x, y, radius in layout["ore"]:
        reach = range(-int(radius) - 1, int(radius) + 2)
        wanted[f"ore {x} {y}"] = [
            (int(x) + a, int(y) + b)
            for a in reach
            for b in reach
            if np.hypot(int(x) + a + 0.5 - x, int(y) + b + 0.5 - y) < radius
        ]
    for name in ("tank", "home"):
        wanted[name] = [tuple(int(v) for v in layout[name])]
    joined = _reached(is_open, wanted["home"][0])
    found = []
    for name, spots in wanted.items():
        shut = [(x, y) for x, y in spots if not (0 <= x < SIZE and 0 <= y < SIZE and joined[y, x])]
        if shut:
            found.append(f"{name}: closed or cut off at {shut[:6]}")
    return found


def _cells_of(area):
    x0, y0, x1, y1 = area
    return [(x, y) for y in range(y0, y1) for x in range(x0, x1)]


def _reached(is_open, start):
    reached, queue = np.zeros_like(is_open), deque([start])
    while queue:
        x, y = queue.popleft()
        inside = 0 <= x < is_open.shape[1] and 0 <= y < is_open.shape[0]
        if inside and is_open[y, x] and not reached[y, x]:
            reached[y, x] = True
            queue.extend(((x + 1, y), (x - 1, y), (x, y + 1), (x, y - 1)))
    return reached


def save_json(path, record):
    """One entry a line, so that changes can be read."""
    lines = [f"  {json.dumps(key)}: {json.dumps(value)}" for key, value in record.items()]
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text("{\n" + ",\n".join(lines) + "\n}\n")
