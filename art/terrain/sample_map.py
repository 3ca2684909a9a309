"""Writes the map file of the sample world: three tiers, a stream with two falls, a lake, a bridge.

    python3 terrain/sample_map.py ASSETS

Plots, roads, ore and decor stay those of the tables in the code; trees and rocks are listed, so that
woods stand denser than hashes would place them. Rectangles are (x, y, end x, end y) in cells; all
corners are odd, as the layers share one lattice of 2 x 2 cells.
"""

import json
import math
import sys
from pathlib import Path

import model
from model import hash01

ORIGIN, CELLS = (57, 33), (28, 42)  # of all layers: map cell, coarse cells
TIERS = {
    "plateau": [
        (63, 53, 81, 55), (61, 55, 81, 57), (59, 57, 81, 61), (57, 61, 83, 77),
        (59, 77, 83, 79), (63, 79, 83, 81), (67, 81, 83, 83),  # round the headquarters
        (77, 35, 93, 53), (77, 53, 91, 55), (79, 33, 91, 35), (93, 37, 95, 49),  # behind, to the right
    ],
    "plateau2": [(79, 37, 91, 47), (81, 47, 89, 49), (81, 35, 89, 37)],
    "plateau3": [(81, 37, 87, 41), (81, 41, 85, 43)],
}  # fmt: skip
RAMPS = {  # cut into the first tier where the roads leave it; rocks close two cells at each side
    "n": (69, 53, 77, 59), "w": (57, 63, 63, 71), "s": (71, 77, 79, 83), "e": (77, 67, 83, 75),
}  # fmt: skip
STREAMS = {
    "plateau": (83, 49, 87, 55),
    "plateau2": (83, 43, 87, 49),
}  # each runs over its tier's edge
WATER = [
    (83, 55, 87, 81), (83, 81, 93, 83), (83, 83, 97, 87), (83, 87, 101, 91), (83, 91, 103, 97),
    (85, 97, 107, 101), (89, 101, 111, 105), (89, 105, 109, 111), (91, 111, 105, 113),
]  # fmt: skip
BRIDGE = (83, 69, 89, 73)
WOODS = (  # x, y, radius, density, plants from the edge inward
    (40, 56, 7, 0.9, "pine pines"), (54, 45, 6, 0.9, "pine pines"), (64, 39, 5, 0.9, "pine pines"),
    (48, 68, 3, 0.6, "leaf mixed"), (53, 82, 6, 0.9, "leaf mixed"), (59, 90, 5, 0.9, "leaf mixed"),
    (62, 101, 6, 0.9, "pine pines"), (76, 102, 6, 0.9, "leaf mixed"), (84, 106, 5, 0.9, "pine pines"),
    (99, 54, 4.5, 0.9, "pine pines"), (106, 60, 4.5, 0.9, "pine pines"), (101, 63, 2.6, 0.7, "leaf mixed"),
    (112, 79, 6, 0.9, "leaf mixed"), (104, 79, 3.5, 0.8, "pine pines"), (117, 62, 4, 0.9, "leaf mixed"),
    (110, 90, 6, 0.9, "pine pines"), (84, 38, 3, 0.8, "pine pine"), (90, 51, 3, 0.7, "pine mixed"),
    (62, 58, 3.4, 0.7, "leaf mixed"), (60, 75, 3, 0.6, "leaf mixed"), (79, 57, 2.6, 0.6, "pine pines"),
    (69, 80, 2.5, 0.5, "bush leaf"), (80, 77, 2.0, 0.5, "bush leaf"), (88, 60, 2, 0.3, "bush bush"),
)  # fmt: skip
CRAGS = [  # in the woods' edges, listed with the trees: they close their cells like these
    [51, 48, "crag_2"], [59, 42, "crag_1"], [68, 37, "crag_0"], [103, 55, "crag_3"], [111, 64, "crag_1"],
    [97, 84, "crag_0"], [107, 82, "crag_2"], [73, 104, "crag_3"], [55, 86, "crag_1"], [42, 62, "crag_3"],
]  # fmt: skip
ROCKS = [  # x, y, kind
    [102, 53, 4], [105, 67, 6], [97, 61, 1], [58, 84, 5], [47, 63, 7], [66, 42, 4], [101, 81, 7], [64, 77, 0],
    [60, 62, 1], [86, 36, 5], [93, 48, 4], [113, 74, 6], [72, 99, 5], [80, 100, 2], [90, 62, 0], [108, 84, 4],
]  # fmt: skip


def layer(parts, letters="X"):
    """Rows of a layer; later parts win."""
    rows = [["."] * CELLS[0] for _ in range(CELLS[1])]
    for (x0, y0, x1, y1), letter in parts:
        for j in range((y0 - ORIGIN[1]) // 2, (y1 - ORIGIN[1]) // 2):
            for i in range((x0 - ORIGIN[0]) // 2, (x1 - ORIGIN[0]) // 2):
                rows[j][i] = letter
    return {"origin": list(ORIGIN), "mask": ["".join(row) for row in rows]}


def foot(stream):
    """Where a stream lands: the cells below the edge that it runs over."""
    x0, _, x1, end = stream
    return x0, end, x1, end + 2


def world():
    result = {}
    for name, areas in TIERS.items():
        parts = [(area, "X") for area in areas]
        if name == "plateau":
            parts += [(area, letter) for letter, area in RAMPS.items()]
        if name in STREAMS:
            parts.append((foot(STREAMS[name]), "#"))
        result[name] = layer(parts)
    result["water"] = layer([(area, "W") for area in (*WATER, *STREAMS.values())])
    result["falls"] = layer([(foot(stream), "F") for stream in STREAMS.values()])
    result["bridge"] = layer([(BRIDGE, "B")])
    return result


def trees(assets):
    """Woods with a dense heart, and a few single plants between them."""
    props = json.loads((assets / "iso_v2/art/props.json").read_text())
    placed = model.Placement(model.World(assets), props)
    kinds = {}
    for name in placed.names("trees"):
        kinds.setdefault(name.split("_")[1], []).append(name)
    result = [
        crag
        for crag in CRAGS
        if all(placed.tree_ground(*c) for c in placed.cells(crag[2], *crag[:2]))
    ]
    taken = {cell for x, y, name in result for cell in placed.cells(name, x, y)}
    for y in range(30, 125):
        for x in range(30, 130):
            chance, plants, heart = 0.012, ("bush", "leaf"), 0.0
            for a, b, radius, density, names in WOODS:
                near = 1 - math.hypot(x + 0.5 - a, y + 0.5 - b) / radius
                if near > 0 and density * min(1, near * 2.5) > chance:
                    chance, plants, heart = density * min(1, near * 2.5), names.split(), near
            if hash01(x, y, 1) >= chance:
                continue
            names = kinds[plants[heart + 0.25 * hash01(x, y, 3) > 0.35]]
            name = names[int(hash01(x, y, 2) * len(names))]
            cells = placed.cells(name, x, y)
            if not taken & set(cells) and all(placed.tree_ground(*cell) for cell in cells):
                taken |= set(cells)
                result.append([x, y, name])
    return result


def write(path, data):
    """The game's own layout: one row of a layer on a line."""
    entries = []
    for key, value in sorted(data.items()):
        if isinstance(value, list):
            lines = ",\n".join(f"    {json.dumps(row, separators=(',', ':'))}" for row in value)
            entries.append(f'  "{key}": [\n{lines}\n  ]')
            continue
        rows = ",\n".join(f'      "{row}"' for row in value["mask"])
        entries.append(
            f'  "{key}": {{\n    "origin": {json.dumps(value["origin"], separators=(",", ":"))},\n    "mask": [\n{rows}\n    ]\n  }}'
        )
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text("{\n" + ",\n".join(entries) + "\n}\n", encoding="utf-8")


if __name__ == "__main__":
    assets = Path(sys.argv[1])
    file, data = assets / "iso_v2/map/base_world.json", world()
    write(file, data | {"rocks": ROCKS})
    write(file, data | {"rocks": ROCKS, "trees": trees(assets)})
