#!/usr/bin/env python3
"""Checks the pictures, manifests and tables of the packaged data tree. Needs nothing but Python.

    python3 check_assets.py [ASSETS]

Prints every fault and ends with 1 if there is one; else prints what the base scene takes on the
graphics card and how large the art is on disk. Picture sizes are read from the files' headers.
"""

import json
import math
import re
import struct
import subprocess
import sys
import tempfile
from collections import deque
from functools import lru_cache
from pathlib import Path

import plan

MAX_SIDE = 4096  # px
MAX_ART_BYTES = 80e6
MAX_BASE_BYTES = 120e6  # textures of the base field that are loaded together
GENERATED = (  # in iso_v2/art: only the generated base loads these, and no painted ground
    "cliff_fill.png",
    "fall_v3",
    "ground",
    "plateau_set",
    "props",
    "water_bed",
    "water_shore",
)
WIDEST_VIEW = (1250, 2432)  # field px: a 1440 px wide phone where single density starts to blur
PICTURES = (".png", ".jpg", ".webp")

SOURCES = Path(__file__).parent.parent / "src"
NAMED_FILE = re.compile(
    r'"((?:[a-z0-9_]+/)+[a-z0-9_]+\.(?:png|jpg|svg|json|glb|glsl|ttf|wav|cfg|txt))"'
)
FROM_BUILD = ("data/", "fonts/")  # the build fills them, and the check may run before it
MAY_MISS = {
    "modules/state.json",  # the player's own file
}

WRITERS = ("modules/write.py", "duel/write.py")  # whose tables are the source of what they write

OPEN_TYPES = "gzbd"
SAMPLES = ((0.5, 0.5), (0.2, 0.2), (0.8, 0.2), (0.8, 0.8), (0.2, 0.8))

faults = []


def fault(path, text):
    faults.append(f"{path}: {text}")


# picture headers


@lru_cache(None)
def picture_size(path):
    """Width and height in px of the file, or nothing if it is no PNG, JPEG or WebP."""
    with open(path, "rb") as file:
        head = file.read(32)
        if head.startswith(b"\x89PNG\r\n\x1a\n"):
            return struct.unpack(">II", head[16:24])
        if head[:4] == b"RIFF" and head[8:12] == b"WEBP":
            return _webp_size(head)
        if head.startswith(b"\xff\xd8"):
            return _jpeg_size(file)
    return None


def _webp_size(head):
    kind = head[12:16]
    if kind == b"VP8 ":
        width, height = struct.unpack("<HH", head[26:30])
        return width & 0x3FFF, height & 0x3FFF
    if kind == b"VP8L":
        bits = struct.unpack("<I", head[21:25])[0]
        return (bits & 0x3FFF) + 1, (bits >> 14 & 0x3FFF) + 1
    if kind == b"VP8X":
        return tuple(int.from_bytes(head[i : i + 3], "little") + 1 for i in (24, 27))
    return None


def _jpeg_size(file):
    file.seek(2)
    while marker := file.read(4):
        if len(marker) < 4 or marker[0] != 0xFF:
            return None
        length = struct.unpack(">H", marker[2:])[0]
        if marker[1] in (*range(0xC0, 0xC4), *range(0xC5, 0xC8), *range(0xC9, 0xCC)):
            height, width = struct.unpack(">xHH", file.read(5))
            return width, height
        file.seek(length - 2, 1)
    return None


def logical_size(path):
    """Size as the game reports it: NAME@2x.png stands for NAME.png at half its px."""
    double = path.with_name(f"{path.stem}@2x{path.suffix}")
    found = double if double.exists() else path
    size = picture_size(found) if found.exists() else None
    return size and tuple(side / (2 if found == double else 1) for side in size)


# manifests


def load(path):
    """The parsed text of a manifest that exists, else nothing."""
    if not path.exists():
        return None
    try:
        return json.loads(path.read_text())
    except ValueError as error:
        fault(path, f"does not parse: {error}")
        return None


def check_picture(manifest, name, point=None, area=None):
    """A picture named in a manifest exists and holds a point (x, y) or an area (x, y, w, h)."""
    path = manifest.parent / name
    size = logical_size(path)
    if size is None:
        fault(manifest, f"{name} is missing or no picture")
        return
    if point and not (0 <= point[0] <= size[0] and 0 <= point[1] <= size[1]):
        fault(manifest, f"point {point} lies outside {name} {size}")
    if area:
        x, y, w, h = area
        if min(x, y) < 0 or min(w, h) <= 0 or x + w > size[0] or y + h > size[1]:
            fault(manifest, f"area {area} lies outside {name} {size}")


def check_buildings(path):
    for kind, entry in (load(path) or {}).items():
        tiers = entry["tiers"]
        for tier in tiers:
            check_picture(path, tier["file"], point=tier["anchor"])
        for part in entry.get("parts", []) + entry.get("foreign", []):
            check_picture(path, part["file"])
        for emitter in entry.get("emitters", ()):
            tier = tiers[min(emitter.get("tier", 0), len(tiers) - 1)]
            check_picture(path, tier["file"], point=emitter["at"])


def check_sheet(path):
    """Vehicles: even cells of one sheet, or listed frames for each part."""
    record = load(path)
    if not record:
        return
    if "file" in record:
        (w, h), columns = record["cell"], record["columns"]
        last = 2 * record["steps"] - 1
        check_picture(path, record["file"], area=(last % columns * w, last // columns * h, w, h))
        if shadow := record.get("shadow"):  # one picture a heading
            (w, h), columns, last = shadow["cell"], shadow["columns"], record["steps"] - 1
            place = last % columns * w, last // columns * h, w, h
            check_picture(path, shadow["file"], area=place)
    for part in record.get("parts", {}).values():
        for x, y, w, h, *_ in part["frames"]:
            check_picture(path, part["file"], area=(x, y, w, h))


def check_props(path):
    for entry in (load(path) or {}).values():
        check_picture(path, entry["file"], point=entry.get("anchor"))


# the battlefield


def check_battlefield(folder):
    """Every frame of the duel's sheets lies on its picture."""
    atlas, shadows = load(folder / "atlas.json") or {}, load(folder / "shadows.json") or {}
    frames = [*atlas.get("edge", {}).values()]
    for key, frame in atlas.items():
        if key not in ("edge", "edge_bands", "relief_cuts"):
            frames += [frame, frame.get("turned", {}), *frame.get("parts", ())]
    for frame in frames:
        if "region" in frame:
            check_picture(folder / "atlas.json", "atlas.png", area=frame["region"])
    for key, frame in shadows.get("frames", {}).items():
        check_picture(folder / "shadows.json", "shadows.png", area=frame["region"])
        if key.partition("/")[0] not in atlas:
            fault(folder / "shadows.json", f"{key} is no frame of the atlas")


# the painted base


def check_tiles(path):
    """Both sets of tiles; returns the texture bytes that the widest view takes. A set is let go as
    soon as the other one fills the view."""
    table = load(path)
    if not table:
        fault(path, "the base needs it")
        return 0
    in_view = _check_grid(path, table, table["size"], "tile_{}_{}.png") * 4 // 3  # smaller copies
    check_picture(path, "whole.png")
    if "fine" in table:
        fine = _check_grid(path, table["fine"], table["size"], "fine_{}_{}.png")
        in_view = max(in_view, fine)
    return in_view


def _check_grid(path, grid, picture, pattern):
    """Every tile exists and holds its core; returns the bytes of as many as a view can touch."""
    xs, ys, pad, largest = grid["xs"], grid["ys"], grid["pad"], 0
    if (len(xs), len(ys)) != (grid["cols"] + 1, grid["rows"] + 1) or [xs[-1], ys[-1]] != picture:
        fault(path, f"borders do not fit the grid of {pattern}")
        return 0
    for row in range(grid["rows"]):
        for column in range(grid["cols"]):
            name = pattern.format(row, column)
            left, top = max(xs[column] - pad, 0), max(ys[row] - pad, 0)
            core = (
                xs[column] - left,
                ys[row] - top,
                xs[column + 1] - xs[column],
                ys[row + 1] - ys[row],
            )
            check_picture(path, name, area=core)
            largest = max(largest, texture_bytes(path.parent / name))
    in_view = (
        min(len(borders) - 1, side // (borders[1] - borders[0]) + 2)
        for side, borders in zip(WIDEST_VIEW, (xs, ys))
    )
    return largest * math.prod(in_view)


def texture_bytes(path):
    """RGBA on the graphics card."""
    double = path.with_name(f"{path.stem}@2x{path.suffix}")
    found = double if double.exists() else path
    size = picture_size(found) if found.exists() else None
    return size[0] * size[1] * 4 if size else 0


def check_water(path, tiles):
    table, water = load(tiles), load(path)
    for row, column, x, y, w, h, *_ in (water or {}).get("rects", ()) if table else ():
        xs, ys = table["xs"], table["ys"]
        if not (
            xs[column] <= x and x + w <= xs[column + 1] and ys[row] <= y and y + h <= ys[row + 1]
        ):
            fault(path, f"water at {x}, {y} leaves tile {row}, {column}")


def check_cells(folder):
    cells, layout = load(folder / "cells.json"), load(folder / "layout.json")
    if not cells or not layout:
        fault(folder, "the base needs cells.json and layout.json")
        return
    for key in ("types", "levels", "decor"):
        if len(cells[key]) != cells["w"] * cells["h"]:
            fault(folder / "cells.json", f"{key} does not hold a letter for each cell")
            return
    for text in closed_places(cells, layout):
        fault(folder / "cells.json", text)


def closed_places(cells, layout):
    """Plots, roads, ore, tank and home must stand on open cells that hang together; the rest."""
    wanted = {f"road {road}": _area(*road) for road in plan.ROAD_CELLS}
    for name, (*_, side) in plan.PLOTS.items():
        wanted[name] = _area(*layout["slots"].get(name, (-9, -9)), side, side)
    for x, y, radius in layout["ore"]:
        reach = int(radius) + 1
        near = _area(int(x) - reach, int(y) - reach, 2 * reach + 1, 2 * reach + 1)
        inside = [(a, b) for a, b in near if (a + 0.5 - x) ** 2 + (b + 0.5 - y) ** 2 < radius**2]
        wanted[f"ore {x}, {y}"] = inside
    for name in ("tank", "home"):
        wanted[name] = [tuple(int(v) for v in layout[name])]
    joined = reached(open_cells(cells), wanted["home"][0])
    found = []
    for name, spots in wanted.items():
        if shut := [spot for spot in spots if spot not in joined]:
            found.append(f"{name} is closed or cut off at {shut[:5]}")
    return found


def _area(x, y, w, h):
    return [(a, b) for b in range(y, y + h) for a in range(x, x + w)]


def open_cells(cells):
    """The game's rule: five sights a cell; rock and banks also close the cells around them."""
    w, h, types, decor = cells["w"], cells["h"], cells["types"], cells["decor"]
    levels = [int(digit) - 3 for digit in cells["levels"]]
    per_level, top = cells.get("level_px", 24) / 32, max(0, *levels)
    stride = 0.125 / per_level

    def seen(x, y):
        z, before = top, None
        while z >= -3.5:
            cell = a, b = int((x + z * per_level) // 1), int((y + z * per_level) // 1)
            if 0 <= a < w and 0 <= b < h and levels[b * w + a] >= z:
                if cell != before and levels[b * w + a] >= z + stride:
                    return "|"
                return "#" if decor[b * w + a] != "." else types[b * w + a]
            before, z = cell, z - stride
        return "w"

    free, closed = set(), set()
    for x, y in _area(0, 0, w, h):
        sights = {seen(x + a, y + b) for a, b in SAMPLES}
        if sights <= set(OPEN_TYPES):
            free.add((x, y))
        if sights & {"|", "r"}:
            closed.update(_area(x - 1, y - 1, 3, 3))
    return free - closed


def reached(free, start):
    """The cells of `free` that hang together with the first one."""
    joined, queue = set(), deque([start])
    while queue:
        x, y = spot = queue.popleft()
        if spot in free and spot not in joined:
            joined.add(spot)
            queue.extend(((x + 1, y), (x - 1, y), (x, y + 1), (x, y - 1)))
    return joined


# the tree


def check_named_files(root):
    """Every packaged file that the code asks for by its whole name is there."""
    for source in sorted((*SOURCES.rglob("*.cpp"), *SOURCES.rglob("*.h"))):
        for name in set(NAMED_FILE.findall(source.read_text())) - MAY_MISS:
            path = root / name
            if name.startswith(FROM_BUILD):
                continue
            if not (path.exists() or path.with_name(f"{path.stem}@2x{path.suffix}").exists()):
                fault(path, f"is missing, {source.name} reads it")


def check_written(root):
    """Tables say what is packaged: running a writer changes only what is meant."""
    made = set()
    for writer in WRITERS:
        with tempfile.TemporaryDirectory() as folder:
            subprocess.run([sys.executable, Path(__file__).parent / writer, folder], check=True)
            for path in sorted(Path(folder).rglob("*.json")):
                name = path.relative_to(folder)
                made.add(root / name)
                if not (root / name).exists() or path.read_bytes() != (root / name).read_bytes():
                    fault(root / name, f"is not what art/{writer} writes")
    for path in sorted(set(root.rglob("module.json")) - made):
        fault(path, f"is in no table of art/{WRITERS[0]}")


def check_files(root):
    """Every picture is one and fits on every graphics card; returns the bytes of all art."""
    total = 0
    for path in sorted(root.rglob("*")):
        if path.suffix == ".json":
            load(path)
        if path.suffix not in (*PICTURES, ".svg", ".glb"):
            continue
        total += path.stat().st_size
        if path.suffix in (".svg", ".glb"):
            continue
        size = picture_size(path)
        if not size:
            fault(path, "is no PNG, JPEG or WebP")
        elif max(size) > MAX_SIDE:
            fault(path, f"is {size[0]} x {size[1]} px, more than {MAX_SIDE}")
    return total


def main():
    root = Path(sys.argv[1]) if len(sys.argv) > 1 else Path(__file__).parent.parent / "assets"
    buildings, base = root / "base/art/buildings", root / "iso_v2/base_map"
    art_bytes = check_files(root)
    check_named_files(root)
    check_written(root)
    check_buildings(buildings / "manifest.json")
    check_sheet(root / "base/art/harvester.json")
    for path in sorted((root / "iso_v2/art/vehicles").glob("*.json")):
        check_sheet(path)
    check_props(root / "iso_v2/art/props.json")
    check_battlefield(root / "world3d")
    check_cells(base)
    check_water(base / "art/water.json", base / "art/tiles.json")

    ground = check_tiles(base / "art/tiles.json")
    others = [*buildings.glob("*_t0.png"), *(root / "base/art").glob("*.png")]
    art = root / "iso_v2/art"
    things = [*art.rglob("*.png")]
    generated = [path for path in things if path.relative_to(art).parts[0] in GENERATED]
    others += [path for path in things if path not in generated]
    standing, land = (sum(map(texture_bytes, paths)) for paths in (others, generated))
    print(f"base scene: {ground / 1e6:.0f} MB ground, {standing / 1e6:.0f} MB things; ", end="")
    print(f"generated one: {(standing + land) / 1e6:.0f} MB; ", end="")
    print(f"art on disk: {art_bytes / 1e6:.1f} MB")
    if standing + max(ground, land) > MAX_BASE_BYTES:
        fault(base, f"the base takes over {MAX_BASE_BYTES / 1e6:.0f} MB of textures")
    if art_bytes > MAX_ART_BYTES:
        fault(root, f"art takes over {MAX_ART_BYTES / 1e6:.0f} MB")
    print("\n".join(faults) or "assets are sound")
    return 1 if faults else 0


if __name__ == "__main__":
    sys.exit(main())
