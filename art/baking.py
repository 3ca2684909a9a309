"""One function for each kind of picture: build the model, render, grade, write files."""

import json
import math
import re
from pathlib import Path

import stage
from catalogue import BUILDINGS, TIER_PAINTS, VEHICLES
from emitters import MANIFEST_KINDS
from grade import bleed, grade_picture, save_png
from parts import Model

BUILDING_FOLDER = "base/art/buildings"
SHEET_COLUMNS = 8


def draw_building(kind, tier):
    """The finished model of a building in one of its tiers."""
    model = Model(tier=tier, repaint=TIER_PAINTS[tier])
    BUILDINGS[kind].draw(model)
    return model


def bake_building(kind, tier, out, samples):
    """Sprite with clear ground."""
    building = BUILDINGS[kind]
    stage.set_up(samples)
    draw_building(kind, tier).add_to_scene(kind)
    stage.aim(stage.building_frame(building.cells, building.levels))
    pixels = stage.render()
    _warn_if_cut(kind, pixels[:, [0, -1], 3], pixels[[0, -1], :, 3])
    path = Path(out) / BUILDING_FOLDER / f"{kind}_t{tier}.png"
    save_png(path, bleed(grade_picture(pixels)))
    return path


def _warn_if_cut(name, *edges):
    if any(edge.max() > 0.5 for edge in edges):
        print(f"WARNING {name}: the model touches the edge of its frame")


def write_manifest(out):
    """manifest.json of all buildings: pictures, anchors and emitters of every tier."""
    entries = {}
    for kind, building in BUILDINGS.items():
        frame = stage.building_frame(building.cells, building.levels)
        anchor = [round(v, 2) for v in frame.anchor]
        tiers, emitters = [], []
        for tier in range(building.tiers):
            tiers.append({"file": f"{kind}_t{tier}.png", "anchor": anchor})
            for name, spot in draw_building(kind, tier).emitters:
                at = [round(v) for v in stage.project(spot, frame)]
                emitters.append({"tier": tier, **MANIFEST_KINDS[name], "at": at})
        entries[kind] = {"tiers": tiers, "parts": [], "emitters": emitters}
    return _save_json(Path(out) / BUILDING_FOLDER / "manifest.json", entries)


def _save_json(path, record):
    """Indented, but with the innermost lists and objects on one line each."""
    text = json.dumps(record, indent=1)
    text = re.sub(r"[\[{][^\[\]{}]+[\]}]", lambda part: re.sub(r"\s*\n\s*", " ", part[0]), text)
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text(text + "\n")
    return path


def bake_vehicle(name, headings, out, samples):
    """Sheets of all headings, one for each part, with their JSON file."""
    vehicle = VEHICLES[name]
    folder = Path(out) / vehicle.folder
    files = {}
    for part, pictures in vehicle.sheets.items():
        file = f"{name}_{part}.png" if part else f"{name}.png"
        pixels = _render_headings(pictures, headings, vehicle, samples)
        width, height = vehicle.frame
        _warn_if_cut(file, pixels[:, ::width, 3], pixels[::height, :, 3])
        save_png(folder / file, bleed(grade_picture(pixels)))
        files[part] = file
    return _save_json(folder / f"{name}.json", _sheet_record(vehicle, files, headings))


def _render_headings(pictures, headings, vehicle, samples):
    """All frames in one go: copies stand so far apart that each fills its own cell of the sheet."""
    (width, height), pivot = vehicle.frame, vehicle.pivot
    rows = math.ceil(len(pictures) * headings / SHEET_COLUMNS)
    stage.set_up(samples)
    for index, draw in enumerate(pictures):
        model = Model()
        draw(model)
        objects = model.add_to_scene(str(index))
        for step in range(headings):
            row, column = divmod(index * headings + step, SHEET_COLUMNS)
            across, down = column * width / stage.DENSITY, row * height / stage.DENSITY
            position = stage.map_offset(across, down)
            stage.place_copies(objects, position, yaw=2 * math.pi * step / headings)
        stage.remove(objects)
    stage.aim(stage.Frame(width * SHEET_COLUMNS, height * rows, pivot))
    return stage.render()


def _sheet_record(vehicle, files, headings):
    (width, height), pivot = vehicle.frame, vehicle.pivot
    record = {"steps": headings, "scale": 1 / stage.DENSITY}
    if "" in files:  # a single sheet in even cells
        cells = {"cell": [width, height], "columns": SHEET_COLUMNS, "pivot": list(pivot)}
        return {"file": files[""], **cells, **record}
    frames = []
    for step in range(headings):
        row, column = divmod(step, SHEET_COLUMNS)
        frames.append([column * width, row * height, width, height, *pivot])
    parts = {part: {"file": file, "frames": frames} for part, file in files.items()}
    return {**record, "slopes": [0], "size": 1, "parts": parts, "mount": {}}
