"""Bakes the pictures of the world map and their manifest: blender -b -P world/bake.py -- camp_t0 …
"""

import argparse
import sys
from functools import partial
from pathlib import Path
from typing import NamedTuple

sys.path[:0] = [str(Path(__file__).resolve().parent.parent)]

import bpy
import numpy as np
from scipy import ndimage

import stage
from emitters import MANIFEST_KINDS
from grade import bleed, grade_picture, save_png
from models import raiders, wilds
from parts import Model
from sheets import save_json, warn_if_cut

FOLDER = "world/art"
SAMPLES = 208
MARGIN = 4  # px round the frame
SHADOW = 0.55  # how dark a thing's shadow lies on the ground
SOFT = 2.0  # px
FAINT = 0.05  # less shade than this is none
FADE = 30  # px over which it ends before the edge of the frame
DARK = np.array([0.043, 0.086, 0.133], np.float32)


class Thing(NamedTuple):
    draw: object
    cells: int
    levels: float
    repaint: dict = {}


THINGS = {
    **{f"ore_{c}": Thing(partial(wilds.outcrop, variant=i), 1, 0.9) for i, c in enumerate("abc")},
    "scrap_t0": Thing(partial(wilds.scrapyard, crane=False), 3, 1.0),
    "scrap_t1": Thing(partial(wilds.scrapyard, crane=True), 3, 1.5),
    "camp_t0": Thing(raiders.camp_small, 4, 1.5),
    "camp_t1": Thing(raiders.camp_middle, 4, 1.9),
    "camp_t2": Thing(raiders.camp_large, 4, 2.3),
    "ruin_a": Thing(wilds.ruin_house, 2, 1.2),
    "ruin_b": Thing(wilds.ruin_works, 2, 1.2),
    "wreck": Thing(wilds.wreck, 1, 0.6, wilds.BURNT),
}


def frame_of(thing):
    """The footprint's diamond with the height above it, at double size."""
    width = 128 * thing.cells + 2 * MARGIN
    top = round(64 * thing.levels) + MARGIN
    return stage.Frame(width, top + 64 * thing.cells + MARGIN, (64 * thing.cells + MARGIN, top))


def draw(name):
    thing = THINGS[name]
    model = Model(repaint=thing.repaint)
    thing.draw(model)
    return model


def shadow_of(objects, cells):
    """How much of the ground's light a thing takes away, 0 to 1, without the thing itself."""
    mesh, far = bpy.data.meshes.new("floor"), cells + 1
    mesh.from_pydata([(-1, 1, 0), (far, 1, 0), (far, -far, 0), (-1, -far, 0)], [], [(0, 1, 2, 3)])
    floor = bpy.data.objects.new("floor", mesh)
    floor.is_shadow_catcher = True
    bpy.context.scene.collection.objects.link(floor)
    for thing in objects:
        thing.visible_camera = False
    shade = ndimage.gaussian_filter(stage.render()[..., 3], SOFT)
    height, width = shade.shape
    down, across = np.ogrid[0:height, 0:width]
    edge = np.minimum(np.minimum(across, width - 1 - across), height - 1 - down)
    return np.clip((shade - FAINT) / (1 - FAINT), 0, 1) * np.clip(edge / FADE, 0, 1)


def over(above, below):
    """A picture on a soft dark one; straight alpha."""
    cover, rest = above[..., 3:], below * (1 - above[..., 3])
    whole = cover + rest[..., None]
    rgb = (above[..., :3] * cover + DARK * rest[..., None]) / np.maximum(whole, 1e-4)
    return np.concatenate([rgb, whole], -1)


def bake(name, out, samples):
    thing, frame = THINGS[name], frame_of(THINGS[name])
    stage.set_up(min(samples, SAMPLES))
    objects = draw(name).add_to_scene(name)
    stage.aim(frame)
    pixels = grade_picture(stage.render())
    warn_if_cut(name, pixels[:, [0, -1], 3], pixels[[0, -1], :, 3])
    pixels = over(pixels, SHADOW * shadow_of(objects, thing.cells))
    path = Path(out) / FOLDER / f"{name}@2x.png"
    save_png(path, bleed(pixels))
    return path


def write_manifest(out):
    """manifest.json: file, anchor, footprint and emitters in px at zoom 1."""
    entries = {}
    for name, thing in THINGS.items():
        frame = frame_of(thing)
        emitters = [
            {**MANIFEST_KINDS[kind], "at": [round(v / 2) for v in stage.project(spot, frame)]}
            for kind, spot in draw(name).emitters
            if kind in MANIFEST_KINDS
        ]
        entries[name] = {
            "file": f"{name}.png",
            "anchor": [v / 2 for v in frame.anchor],
            "footprint": [thing.cells, thing.cells],
            "emitters": emitters,
        }
    return save_json(Path(out) / FOLDER / "manifest.json", entries)


if __name__ == "__main__":
    parser = argparse.ArgumentParser(prog="bake.py")
    parser.add_argument("names", nargs="*", help=f"{', '.join(THINGS)}, manifest; none: all")
    parser.add_argument("--out", default="../assets")
    parser.add_argument("--samples", type=int, default=SAMPLES)
    options = parser.parse_args(sys.argv[sys.argv.index("--") + 1 :])
    for name in options.names or [*THINGS, "manifest"]:
        if name == "manifest":
            print("wrote", write_manifest(options.out), flush=True)
        else:
            print("wrote", bake(name, options.out, options.samples), flush=True)
