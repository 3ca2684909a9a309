"""The base as a player meets it: ground tiles with all buildings on their plots, to judge by eye.

    python3 base_preview.py PICTURE.png [X Y WIDTH HEIGHT] [--tier 0] [--assets ../assets]

X, Y is the cell in the middle, WIDTH and HEIGHT are px at double density; without them the whole
picture is written at half size.
"""

import argparse
import json
from pathlib import Path

from PIL import Image

DENSITY = 2
TILE_FOLDER = "iso_v2/base_map"


def load_ground(folder):
    """The fine tiles put together again."""
    table = json.loads((folder / "art/tiles.json").read_text())
    fine, picture = table["fine"], Image.new("RGB", [side * DENSITY for side in table["size"]])
    for row in range(fine["rows"]):
        for column in range(fine["cols"]):
            x, y = fine["xs"][column], fine["ys"][row]
            tile = Image.open(folder / f"art/fine_{row}_{column}@2x.png")
            left, top = (min(v, fine["pad"]) * DENSITY for v in (x, y))
            picture.paste(tile.crop((left, top, *tile.size)), (x * DENSITY, y * DENSITY))
    return picture


def assembled_base(assets, tier=0):
    """The whole base at double density, and the field px of its upper left corner."""
    folder = assets / TILE_FOLDER
    cells = json.loads((folder / "cells.json").read_text())
    highest = max(0, max(int(digit) - 3 for digit in cells["levels"]))
    origin = (-cells["h"] * 32 - 16, -highest * cells["level_px"] - 16)
    picture = load_ground(folder)
    add_buildings(picture, assets, origin, tier)
    return picture, origin


def add_buildings(picture, assets, origin, tier):
    folder = assets / "base/art/buildings"
    manifest = json.loads((folder / "manifest.json").read_text())
    slots = json.loads((assets / TILE_FOLDER / "layout.json").read_text())["slots"]
    for slot, (x, y) in sorted(slots.items(), key=lambda entry: sum(entry[1])):
        kind = slot.rstrip("_123")
        if kind not in manifest:
            continue
        tiers = manifest[kind]["tiers"]
        entry = tiers[min(tier, len(tiers) - 1)]
        sprite = Image.open(folder / entry["file"]).convert("RGBA")
        left = ((x - y) * 32 - origin[0]) * DENSITY - entry["anchor"][0]
        top = ((x + y) * 16 - origin[1]) * DENSITY - entry["anchor"][1]
        picture.paste(sprite, (round(left), round(top)), sprite)


def main():
    parser = argparse.ArgumentParser(
        description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter
    )
    parser.add_argument("picture")
    parser.add_argument("view", nargs="*", type=float, metavar="X Y WIDTH HEIGHT")
    parser.add_argument("--tier", type=int, default=0)
    parser.add_argument("--assets", type=Path, default=Path(__file__).parent.parent / "assets")
    options = parser.parse_args()

    picture, origin = assembled_base(options.assets, options.tier)
    if options.view:
        x, y, width, height = options.view
        left = ((x - y) * 32 - origin[0]) * DENSITY - width / 2
        top = ((x + y) * 16 - origin[1]) * DENSITY - height / 2
        picture = picture.crop([round(v) for v in (left, top, left + width, top + height)])
    else:
        picture = picture.reduce(2 * DENSITY)
    picture.save(options.picture)


if __name__ == "__main__":
    main()
