"""Buildings: body pictures, frames of their moving parts, and the manifest that joins them."""

import math
from pathlib import Path

import numpy as np
from PIL import Image

import stage
from catalogue import BUILDINGS, TIER_PAINTS
from emitters import MANIFEST_KINDS
from flags import flag_records
from grade import bleed, grade_picture, save_png
from parts import Model
from sheets import Picture, render_grid, save_json, warn_if_cut

BUILDING_FOLDER = "base/art/buildings"
SAMPLES = 208
PART_COLUMNS = 8
PART_MARGIN = 3  # px round the widest reach of a moving part


def draw_building(kind, tier):
    """The finished model of a building in one of its tiers."""
    model = Model(tier=tier, repaint=TIER_PAINTS[tier])
    BUILDINGS[kind].draw(model)
    return model


def bake_building(kind, tier, out, samples):
    """Body with clear ground, without its moving parts."""
    building = BUILDINGS[kind]
    stage.set_up(min(samples, SAMPLES))
    draw_building(kind, tier).add_to_scene(kind)
    stage.aim(stage.building_frame(building.cells, building.levels))
    pixels = stage.render()
    warn_if_cut(kind, pixels[:, [0, -1], 3], pixels[[0, -1], :, 3])
    path = Path(out) / BUILDING_FOLDER / f"{kind}_t{tier}.png"
    save_png(path, bleed(grade_picture(pixels)))
    return path


def bake_motions(kind, tier, out, samples):
    """A sheet of frames for each moving part of a building."""
    building = BUILDINGS[kind]
    anchor = stage.building_frame(building.cells, building.levels).anchor
    for name in building.motions:
        models, cell, (left, top) = _pose(kind, tier, name)
        pictures = [Picture(model) for model in models]
        spot = (anchor[0] - left, anchor[1] - top)
        pixels = render_grid(pictures, cell, spot, PART_COLUMNS, min(samples, SAMPLES))
        path = Path(out) / BUILDING_FOLDER / f"{kind}_t{tier}_{name}.png"
        save_png(path, bleed(grade_picture(pixels)))
    return f"{len(building.motions)} moving parts of {kind}"


def _pose(kind, tier, name):
    """Models of all frames, the size of a cell that holds each, and its corner on the body."""
    building = BUILDINGS[kind]
    motion = building.motions[name]
    last = motion.frames - 1 if motion.pingpong else motion.frames
    models = []
    for index in range(motion.frames):
        model = Model(tier=tier, repaint=TIER_PAINTS[tier])
        motion.draw(model, index / last)
        models.append(model)
    frame = stage.building_frame(building.cells, building.levels)
    points = [stage.project((x, -y, z), frame) for m in models for x, y, z in m.shell_points]
    low, high = np.min(points, 0) - PART_MARGIN, np.max(points, 0) + PART_MARGIN
    corner = [math.floor(v) for v in low]
    cell = [math.ceil(v) - c for v, c in zip(high, corner)]
    return models, cell, corner


def write_manifest(out):
    """manifest.json: pictures and anchors, moving parts and emitters of every tier."""
    entries = {}
    for kind, building in BUILDINGS.items():
        frame = stage.building_frame(building.cells, building.levels)
        anchor = [round(v, 2) for v in frame.anchor]
        tiers, parts, emitters = [], [], []
        for tier in range(building.tiers):
            file = f"{kind}_t{tier}.png"
            tiers.append({"file": file, "anchor": anchor, "top": _top_row(out, file)})
            parts += [_part_record(kind, tier, name) for name in building.motions]
            for name, spot in draw_building(kind, tier).emitters:
                if name in MANIFEST_KINDS:
                    at = [round(v) for v in stage.project(spot, frame)]
                    emitters.append({"tier": tier, **MANIFEST_KINDS[name], "at": at})
        entries[kind] = {"tiers": tiers, "parts": parts, "emitters": emitters}
        if flags := flag_records(kind):  # laid over the body where the base is not the player's own
            entries[kind]["foreign"] = flags
    return save_json(Path(out) / BUILDING_FOLDER / "manifest.json", entries)


def _top_row(out, file):
    """The highest row with anything to see: signs stand above it."""
    with Image.open(Path(out) / BUILDING_FOLDER / file) as picture:
        return picture.getchannel("A").point(lambda a: 255 * (a > 76)).getbbox()[1]


def _part_record(kind, tier, name):
    motion = BUILDINGS[kind].motions[name]
    _, _, corner = _pose(kind, tier, name)
    return {
        "tier": tier,
        "file": f"{kind}_t{tier}_{name}.png",
        "cols": PART_COLUMNS,
        "count": motion.frames,
        "fps": motion.speed,
        "pingpong": motion.pingpong,
        "offset": corner,
    }
