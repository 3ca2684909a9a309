"""Packs the pictures of the relief world: python3 world/relief.py ROOT

world/relief/things@2x.png holds every tree, rock and crag that stands in its land, so that hundreds
of them are few draw calls; things.json says where each lies and which px stands on the ground.

world/relief/stones.png is bare rock of cut stones. It repeats and holds numbers. Red: light on the
stone, green: way to its edge, blue: its own tone, alpha: way to its bevel.
"""

import json
import sys
from pathlib import Path

import numpy as np
from PIL import Image

WIDTH, GAP = 1024, 6  # px of the sheet
GROUPS = ("trees", "rocks", "crags", "shore")
SIDE = 512  # px of the stones' picture
STONES, CHIPS, BENDS = 8, 19, 18  # a side
LIGHT = np.array([-0.93, 0.36])  # where it comes from, on the map


# things


def thing_pictures(root):
    art = root / "iso_v2/art"
    props = json.loads((art / "props.json").read_text())
    for name, prop in sorted(props.items()):
        if prop.get("group") not in GROUPS:
            continue
        assert prop["scale"] == 0.5, name + " has another density"
        yield name, prop, Image.open(art / prop["file"]).convert("RGBA")


def pack_things(root):
    """In rows, the tallest first."""
    things = sorted(thing_pictures(root), key=lambda thing: -thing[2].height)
    same, places, x, y, row = {}, {}, GAP, GAP, 0
    for name, prop, picture in things:
        pixels = picture.tobytes()
        if pixels not in same:
            if x + picture.width + GAP > WIDTH:
                x, y, row = GAP, y + row + GAP, 0
            same[pixels] = (x, y)
            x, row = x + picture.width + GAP, max(row, picture.height)
        places[name] = (same[pixels], picture, prop)
    sheet = Image.new("RGBA", (WIDTH, (y + row + GAP + 3) // 4 * 4))
    table = {}
    for name, (place, picture, prop) in sorted(places.items()):
        sheet.paste(picture, place)
        # Rocks are told by the north corner of their cell, all others by their middle.
        anchor = np.array(prop["anchor"]) + ((0, 32) if prop["group"] == "rocks" else (0, 0))
        table[name] = {
            "group": prop.get("kind") or prop["group"],
            "area": [v / 2 for v in (*place, *picture.size)],
            "foot": [float(v) / 2 for v in anchor],
        }
    return sheet, table


# stones


def soft_noise(points, grid, rng):
    """Smooth values from 0 to 1 with so many spots a side."""
    values, cell = rng.random((grid, grid)), np.floor(points).astype(int)
    t = points - cell
    t = t * t * (3 - 2 * t)
    at = lambda dx, dy: values[(cell[..., 1] + dy) % grid, (cell[..., 0] + dx) % grid]
    top = at(0, 0) * (1 - t[..., 0]) + at(1, 0) * t[..., 0]
    low = at(0, 1) * (1 - t[..., 0]) + at(1, 1) * t[..., 0]
    return top * (1 - t[..., 1]) + low * t[..., 1]


def cut_stones(points, grid, rng):
    """Stones with a flat top and a side toward each neighbour: light, edge, tone, bevel."""
    bevel_width = 0.20
    middles = 0.15 + 0.7 * rng.random((grid, grid, 2))
    tops, tones = rng.random((grid, grid)), rng.random((grid, grid))

    def middle(cell):
        return cell + middles[cell[..., 1] % grid, cell[..., 0] % grid]

    cell = np.floor(points).astype(int)
    own, least = cell.copy(), np.full(points.shape[:2], 9.0)
    for step in np.ndindex(3, 3):
        other = cell + np.array(step) - 1
        away = np.linalg.norm(middle(other) - points, axis=-1)
        nearer = away < least
        least[nearer], own[nearer] = away[nearer], other[nearer]
    edge, facing = np.full(points.shape[:2], 9.0), np.zeros(points.shape)
    nearest = middle(own)
    for step in np.ndindex(5, 5):
        if step == (2, 2):
            continue
        other = middle(own + np.array(step) - 2)
        way = other - nearest
        way /= np.linalg.norm(way, axis=-1, keepdims=True)
        away = (((other + nearest) / 2 - points) * way).sum(axis=-1)
        closer = away < edge
        edge[closer], facing[closer] = away[closer], way[closer]
    i, j = own[..., 1] % grid, own[..., 0] % grid
    light = np.where(edge > bevel_width, 0.62 + 0.16 * tops[i, j], 0.5 + 0.42 * facing @ LIGHT)
    return light, edge, tones[i, j], np.abs(edge - bevel_width)


def paint_stones():
    rng = np.random.default_rng(4)
    along = (np.arange(SIDE) + 0.5) / SIDE
    points = np.stack(np.meshgrid(along, along), axis=-1)
    bend = np.stack([soft_noise(points * BENDS, BENDS, rng) - 0.5 for _ in range(2)], axis=-1)
    light, edge, tone, bevel = cut_stones(points * STONES + bend * 0.34, STONES, rng)
    chip_light, chip_edge, _, _ = cut_stones(points * CHIPS + bend * 0.4, CHIPS, rng)
    crack = np.clip((0.09 - chip_edge) / 0.07, 0, 1)
    channels = (
        (light + 0.33 * (chip_light - 0.5)) * (1 - 0.13 * crack),
        (edge - 0.025 * soft_noise(points * 40, 40, rng)) * 2,
        tone,
        bevel * 4,
    )
    return Image.fromarray((np.clip(np.stack(channels, axis=-1), 0, 1) * 255).round().astype(np.uint8))


if __name__ == "__main__":
    root = Path(sys.argv[1])
    out = root / "world/relief"
    out.mkdir(parents=True, exist_ok=True)
    sheet, table = pack_things(root)
    sheet.save(out / "things@2x.png", optimize=True)
    rows = (f'  "{name}": {json.dumps(entry)}' for name, entry in table.items())
    (out / "things.json").write_text("{\n" + ",\n".join(rows) + "\n}\n")
    paint_stones().save(out / "stones.png", optimize=True)
