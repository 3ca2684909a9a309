"""Many small pictures at once: turning sheets of vehicles, frames of moving parts, props.

Copies of the models stand so far apart on the ground that each fills its own cell of one rendering.
"""

import json
import math
import re
from pathlib import Path
from typing import NamedTuple

from scipy import ndimage

import stage
from catalogue import PROPS, VEHICLES
from grade import bleed, grade_picture, save_png, save_small
from packing import crop_cells, pack
from parts import Model

SAMPLES = 128  # small pictures show no grain
SHEET_COLUMNS = 8
SHADOW_SHARE = 4  # shadows are so many times smaller than what throws them
SHADOW_ROOM = 24, 12  # px of the shadow's picture round the vehicle's own frame
SHADOW_BLUR, SHADOW_STRENGTH, SHADOW_COLOUR = 0.9, 0.6, (0.02, 0.05, 0.09)
PROP_FOLDER = "iso_v2/art"


class Picture(NamedTuple):
    """One cell of a sheet: a model, turned by `yaw` radians."""

    model: Model
    yaw: float = 0.0


def render_grid(pictures, cell, anchor, columns, samples, density=stage.DENSITY, shadows=False):
    """All pictures, row by row, in cells of (width, height) px; `anchor` is the same px in each.
    With `shadows` only what they throw on the ground."""
    width, height = cell
    rows = math.ceil(len(pictures) / columns)
    stage.set_up(samples)
    meshes = {}
    for index, (model, yaw) in enumerate(pictures):
        row, column = divmod(index, columns)
        across, down = column * width / density, row * height / density
        if id(model) not in meshes:
            meshes[id(model)] = model.add_to_scene(str(index))
        stage.place_copies(meshes[id(model)], stage.map_offset(across, down), yaw)
    for originals in meshes.values():
        stage.remove(originals)
    stage.aim(stage.Frame(width * columns, height * rows, anchor, density))
    if shadows:
        stage.keep_shadows_only()
    return stage.render()


def warn_if_cut(name, *edges):
    """Say so when a model reaches the edge of its frame."""
    if any(edge.max() > 0.5 for edge in edges):
        print(f"WARNING {name}: the model touches the edge of its frame")


def save_json(path, record):
    """Indented, but with the innermost lists and objects on one line each."""
    text = json.dumps(record, indent=1)
    text = re.sub(r"[\[{][^\[\]{}]+[\]}]", lambda part: re.sub(r"\s*\n\s*", " ", part[0]), text)
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text(text + "\n")
    return path


# vehicles


def bake_vehicle(name, headings, out, samples):
    """Sheets of all headings, one for each part, with their JSON file."""
    vehicle = VEHICLES[name]
    folder = Path(out) / vehicle.folder
    record = {"steps": headings, "scale": 1 / stage.DENSITY}
    parts = {}
    for part, draws in vehicle.sheets.items():
        file = f"{name}_{part}.png" if part else f"{name}.png"
        pictures = []
        for draw in draws:
            model = Model()
            draw(model)
            pictures += [Picture(model, 2 * math.pi * step / headings) for step in range(headings)]
        limit = min(samples, SAMPLES)
        pixels = render_grid(pictures, vehicle.frame, vehicle.pivot, SHEET_COLUMNS, limit)
        width, height = vehicle.frame
        warn_if_cut(file, pixels[:, ::width, 3], pixels[::height, :, 3])
        sheet = bleed(grade_picture(pixels))
        grid = vehicle.frame, vehicle.pivot, SHEET_COLUMNS, len(pictures)
        if part:
            sheet, frames = pack(sheet, *grid)
            parts[part] = {"file": file, "frames": frames}
        else:  # a single sheet in even cells
            sheet, cell, pivot = crop_cells(sheet, *grid)
            cells = {"cell": list(cell), "columns": SHEET_COLUMNS, "pivot": list(pivot)}
            record = {"file": file, **cells, **record}
        save_small(folder / file, sheet)
    shadow = bake_shadow(name, headings, folder, min(samples, SAMPLES))
    if parts:
        parts["shadow"] = shadow
        record |= {"slopes": [0], "size": 1, "parts": parts, "mount": {}}
    else:
        record["shadow"] = shadow
    return save_json(folder / f"{name}.json", record)


def bake_shadow(name, headings, folder, samples):
    """Soft shadow of the whole vehicle in the same headings, a quarter of their size."""
    vehicle, model = VEHICLES[name], Model()
    for draws in vehicle.sheets.values():
        draws[-1](model)
    pictures = [Picture(model, 2 * math.pi * step / headings) for step in range(headings)]
    cell, pivot = (
        [size // SHADOW_SHARE + room * k for size, room in zip(sizes, SHADOW_ROOM)]
        for sizes, k in ((vehicle.frame, 2), (vehicle.pivot, 1))
    )
    density = stage.DENSITY / SHADOW_SHARE
    pixels = render_grid(pictures, cell, pivot, SHEET_COLUMNS, samples, density, shadows=True)
    pixels[..., :3] = SHADOW_COLOUR
    pixels[..., 3] = SHADOW_STRENGTH * ndimage.gaussian_filter(pixels[..., 3], SHADOW_BLUR)
    file = f"{name}_shadow.png"
    grid = cell, pivot, SHEET_COLUMNS, len(pictures)
    if "" in vehicle.sheets:
        sheet, cell, pivot = crop_cells(pixels, *grid)
        record = {"cell": list(cell), "columns": SHEET_COLUMNS, "pivot": list(pivot)}
    else:
        sheet, frames = pack(pixels, *grid, width=512)
        record = {"frames": frames}
    save_png(folder / file, sheet)
    return {"file": file, "scale": 1 / density, **record}


# props of the field


def bake_prop(family, out, samples):
    """All pictures of one family of props, each in a file of its own."""
    prop = PROPS[family]
    pictures = []
    for draw in prop.pictures.values():
        model = Model()
        draw(model)
        pictures.append(Picture(model))
    frame = prop_frame(prop)
    columns = min(len(pictures), SHEET_COLUMNS)
    cell = (frame.width, frame.height)
    pixels = render_grid(pictures, cell, frame.anchor, columns, min(samples, SAMPLES))
    pixels = bleed(grade_picture(pixels))
    for index, name in enumerate(prop.pictures):
        row, column = divmod(index, columns)
        left, top = column * frame.width, row * frame.height
        picture = pixels[top : top + frame.height, left : left + frame.width]
        warn_if_cut(name, picture[:, [0, -1], 3], picture[[0, -1], :, 3])
        save_png(Path(out) / PROP_FOLDER / f"{name}.png", picture)
    return f"{len(pictures)} pictures of {family}"


def prop_frame(prop):
    """Frame of a square prop: its footprint and the room above it, anchor on the north corner."""
    height = round(64 * prop.cells + 64 * prop.levels)
    return stage.Frame(128 * prop.cells, height, (64 * prop.cells, round(64 * prop.levels)))


def write_props(out):
    """props.json: file, anchor and footprint of every prop; what terrain/props.py adds stays."""
    path, entries = Path(out) / PROP_FOLDER / "props.json", {}
    for prop in PROPS.values():
        anchor = list(prop_frame(prop).anchor)
        for name in prop.pictures:
            entries[name] = {
                "file": f"{name}.png",
                "scale": 1 / stage.DENSITY,
                "anchor": anchor,
                "footprint": [prop.cells, prop.cells],
                "group": prop.group,
            }
    if path.exists():
        others = json.loads(path.read_text()).items()
        entries |= {name: row for name, row in others if row["file"].startswith("props/")}
    lines = ",\n ".join(f'"{name}": {json.dumps(row)}' for name, row in entries.items())
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text("{\n " + lines + "\n}\n", encoding="utf-8")
    return path
