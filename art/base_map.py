"""Paints the home base: picture tiles, cells and layout, all from plan.py in one run.

    python3 base_map.py [--out ../assets] [--work /tmp/base_map] [--samples 128] [--jobs 4]

Props are baked into the work folder once and reused; delete it after changing models or materials.
The rest takes about three minutes on four cores.
"""

import argparse
import subprocess
import sys
import time
from concurrent.futures import ThreadPoolExecutor
from functools import partial
from multiprocessing import Pool
from pathlib import Path

import numpy as np
from PIL import Image

import ground_cells
import plan
from check_assets import closed_places
from ground_painter import DENSITY, Strip, load_prop, place_prop
from ground_props import PROPS
from ground_scatter import ORIGIN, PICTURE, Scatter, Survey
from ground_water import write_water

FOLDER = "iso_v2/base_map"
WORK = "/tmp/base_map"
SAMPLES = 128  # of a prop
STRIP = 464  # px of the file
GRID, PAD = (3, 5), 8  # rows and columns at single density; field px that a tile has round its core
FINE_GRID, FINE_PAD = (8, 16), 2  # at double density: small, so that few lie outside the view
QUALITY = {1: 86, DENSITY: 80}
WHOLE = 4  # field px of a px in the small picture of all
PAVED = {2: "tesla_2", 3: "hospital"}  # by side: plots where nothing leans over the paving
PAD_REACH, PAD_CUT, PAD_FADE = 0.42, 0.45, 0.2  # cells past the plot, at its corners, and of the rim


def bake_props(folder, samples, jobs):
    """One Blender a job, each with a share of the props that are still missing."""
    missing = [name for name in PROPS if not (folder / f"{name}_shadow.png").exists()]
    script = Path(__file__).with_name("ground_props.py")

    def bake(names):
        command = ["blender", "-b", "-t", "1", "-P", str(script), "--", str(folder), str(samples)]
        subprocess.run(command + names, check=True, stdout=subprocess.DEVNULL)

    folder.mkdir(parents=True, exist_ok=True)
    with ThreadPoolExecutor(jobs) as pool:
        list(pool.map(bake, [missing[i : i + 4] for i in range(0, len(missing), 4)]))


def paint_picture(survey, things, props, work, jobs):
    """The whole picture at double density, strip by strip, in a file that all jobs share."""
    width, height = (side * DENSITY for side in PICTURE)
    path = work / "picture.npy"
    shape = (height, width, 3)
    picture = np.lib.format.open_memmap(path, "w+", np.uint8, shape)
    paint = partial(_paint_strip, path, survey, things, props)
    with Pool(jobs) as pool:
        pool.map(paint, range(0, width, STRIP), chunksize=1)
    return picture


def _paint_strip(path, survey, things, props, left):
    picture = np.load(path, mmap_mode="r+")
    height, width = picture.shape[:2]
    strip = Strip(left, 0, min(STRIP, width - left), height, survey, things, str(props))
    picture[:, left : left + STRIP] = (strip.pixels * 255 + 0.5).astype(np.uint8)
    picture.flush()


def borders(length, count):
    return [-(-length * i // count) for i in range(count + 1)]


def write_tiles(picture, folder):
    """Both densities, the whole as a small picture, and the table that describes the tiles."""
    image = Image.fromarray(picture)
    folder.mkdir(parents=True, exist_ok=True)
    image.reduce(DENSITY * WHOLE).save(folder / "whole.png", "WEBP", quality=80, method=6)
    table = {
        "size": list(PICTURE),
        **_cut(image.reduce(DENSITY), 1, GRID, PAD, folder / "tile_{}_{}.png"),
    }
    table["fine"] = _cut(image, DENSITY, FINE_GRID, FINE_PAD, folder / "fine_{}_{}@2x.png")
    ground_cells.save_json(folder / "tiles.json", table)
    return table


def hidden_by(things, props, left, top, width, height):
    """Share of each px of the picture that standing things hide."""
    hidden = np.zeros((height, width, 1), np.float32)
    for thing in things:
        pixels, _, anchor = load_prop(props, thing.name)
        x, y = place_prop(thing, anchor)
        x, y = x - left, y - top
        rows, columns = (slice(max(a, 0), max(a + n, 0)) for a, n in zip((y, x), pixels.shape))
        part = hidden[rows, columns]
        own = pixels[max(-y, 0) :, max(-x, 0) :, 3:][: part.shape[0], : part.shape[1]]
        np.maximum(part, own, out=part)
    return hidden


def write_pads(picture, hidden, folder):
    """Paving for the plots without one: the game lays it when their buildings are switched on."""
    for name in plan.MEADOWS:
        side = plan.PLOTS[name][2]
        width, height = (side + 1) * 32 * DENSITY, (side + 1) * 16 * DENSITY  # of one half

        def corner(plot):
            x, y, _ = plan.PLOTS[plot]
            middle = (x - y) * 32 - ORIGIN[0], (x + y + side) * 16 - ORIGIN[1]
            return round(middle[0] * DENSITY) - width, round(middle[1] * DENSITY) - height

        left, top = corner(PAVED[side])
        part = picture[top : top + 2 * height, left : left + 2 * width]
        down, across = np.mgrid[-height:height, -width:width] + 0.5
        down, across = down / 32 / DENSITY, across / 64 / DENSITY
        u, v, reach = np.abs(down + across), np.abs(down - across), side / 2 + PAD_REACH
        past = np.maximum.reduce([u - reach, v - reach, (u + v + PAD_CUT) / 2 - reach])
        cover = np.clip(1 - past / PAD_FADE, 0, 1)[..., None]
        cover = cover * (1 - hidden(*corner(name), 2 * width, 2 * height)) * 255
        pad = Image.fromarray(np.concatenate([part, cover], -1).astype(np.uint8))
        pad.save(folder / f"pad_{name}.png", "WEBP", quality=QUALITY[DENSITY], method=6)


def _cut(image, density, grid, pad, pattern):
    """WebP under the ending that the game asks for; it tells formats by their first bytes."""
    rows, columns = grid
    xs, ys = borders(PICTURE[0], columns), borders(PICTURE[1], rows)

    def save(spot):
        row, column = spot
        box = xs[column] - pad, ys[row] - pad, xs[column + 1] + pad, ys[row + 1] + pad
        limits = 0, 0, *PICTURE
        box = [max(v, low) for v, low in zip(box[:2], limits)] + [
            min(v, high) for v, high in zip(box[2:], limits[2:])
        ]
        tile = image.crop([v * density for v in box])
        tile.save(str(pattern).format(row, column), "WEBP", quality=QUALITY[density], method=6)

    pattern.parent.mkdir(parents=True, exist_ok=True)
    with ThreadPoolExecutor(4) as pool:
        list(pool.map(save, [(row, column) for row in range(rows) for column in range(columns)]))
    return {"rows": rows, "cols": columns, "xs": xs, "ys": ys, "pad": pad}


def paint_base(out, samples, work=WORK, jobs=4):
    """Everything in one run; nothing is written unless the plan holds."""
    start, folder, props = time.time(), Path(out) / FOLDER, Path(work) / "props"

    def report(text):
        print(f"{time.time() - start:6.0f} s  {text}", flush=True)

    bake_props(props, min(samples, SAMPLES), jobs)
    report("props baked")
    survey = Survey()
    things = Scatter(survey).things
    cover = ground_cells.cover_mask(things, partial(load_prop, str(props)))
    cells = ground_cells.close_pockets(ground_cells.draw_cells(survey, things, cover))
    layout = ground_cells.layout()
    faults = closed_places(cells, layout)
    if faults:
        sys.exit("\n".join(faults))
    report(f"plan holds, {len(things)} things stand on it")
    picture = paint_picture(survey, things, props, Path(work), jobs)
    report("picture painted")
    ground_cells.save_json(folder / "cells.json", cells)
    ground_cells.save_json(folder / "layout.json", layout)
    table = write_tiles(picture, folder / "art")
    write_pads(picture, partial(hidden_by, things, str(props)), folder / "art")
    water = write_water(folder / "art", picture, cover, table)
    ground_cells.save_json(folder / "art/water.json", water)
    report("all written")
    return folder


if __name__ == "__main__":
    parser = argparse.ArgumentParser(
        description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter
    )
    parser.add_argument("--out", default=Path(__file__).parent.parent / "assets")
    parser.add_argument("--work", default=WORK, help="where baked props are kept")
    parser.add_argument("--samples", type=int, default=SAMPLES)
    parser.add_argument("--jobs", type=int, default=4)
    paint_base(**vars(parser.parse_args()))
