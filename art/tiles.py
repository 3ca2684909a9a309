"""Tile pictures of the interface: resources, items and troops, one model centred in a square."""

from pathlib import Path
from typing import Callable, NamedTuple

import numpy as np

import stage
from emitters import add_glints, add_glow
from grade import bleed, grade_picture, save_png
from models import items, soldiers, vehicles
from parts import Model
from solids import OUTLINE_WIDTH

TILE_PX = 256
TILE_FILL = 0.80  # share of the tile that the model spans
TILE_OUTLINE_PX = 3


class Tile(NamedTuple):
    draw: Callable
    path: str
    glints: tuple = ()  # (x, y, radius) in px of a 256 px picture


TILES = {
    "ore": Tile(
        items.ore, "ui/hud_icons/resource_gold", ((118, 62, 20), (186, 146, 12), (60, 136, 10))
    ),
    "steel": Tile(items.steel_beams, "ui/hud_icons/resource_silver"),
    "oil": Tile(items.oil_drum, "ui/hud_icons/resource_oil"),
    "gem": Tile(items.gem, "ui/hud_icons/resource_diamonds", ((78, 76, 24), (196, 92, 13))),
    "chest": Tile(items.chest, "items/chest_hero/icon", ((150, 66, 14),)),
    "watch": Tile(items.build_speedup, "items/build/icon", ((84, 62, 14),)),
    "tag": Tile(items.dog_tags, "items/recruit_elite/icon", ((70, 84, 15),)),
    "book": Tile(items.field_book, "items/xp/icon"),
    "medkit": Tile(items.medkit, "items/heal/icon"),
    "hardhat": Tile(items.hard_hat, "items/builder_48h/icon"),
    "soldier": Tile(soldiers.bust, "units/troops/inf_1/icon"),
    "tank": Tile(vehicles.tank, "units/troops/tank_4/icon"),
    "storm": Tile(vehicles.storm_tank, "units/troops/tank_8/icon"),
    "howitzer": Tile(vehicles.howitzer, "units/troops/art_3/icon"),
    "rocket": Tile(vehicles.rocket_truck, "units/troops/art_4/icon"),
}


def bake_tile(name, out, samples):
    """Tile picture: the model centred on clear ground, with glints and glow."""
    tile = TILES[name]
    probe = Model(outline_scale=0)
    tile.draw(probe)
    x, y, z = np.array(probe.points).T
    across, down = (x + y) * 32, (x - y) * 16 - z * stage.RISE_PX  # y is Blender's here
    density = TILE_FILL * TILE_PX / max(np.ptp(across), np.ptp(down))
    centre = [(v.max() + v.min()) / 2 * density for v in (across, down)]
    anchor = tuple(TILE_PX / 2 - v for v in centre)
    frame = stage.Frame(TILE_PX, TILE_PX, anchor, density)

    model = Model(outline_scale=TILE_OUTLINE_PX / (density * stage.UNIT_PX) / OUTLINE_WIDTH)
    tile.draw(model)
    stage.set_up(samples)
    model.add_to_scene(name)
    stage.aim(frame)
    pixels = grade_picture(stage.render())
    if name != "gem":  # its facets are already lit by hand
        pixels[..., :3] *= _light_from_upper_left()
    pixels = add_glints(pixels, tile.glints)
    for kind, spot in model.emitters:
        if kind == "energy":
            pixels = add_glow(pixels, stage.project(spot, frame), radius=30)
    path = Path(out) / f"{tile.path}@2x.png"
    save_png(path, bleed(pixels))
    return path


def _light_from_upper_left():
    down, across = np.mgrid[0:TILE_PX, 0:TILE_PX] / TILE_PX
    return (1.10 - 0.20 * (across * 0.45 + down * 0.75))[..., None]
