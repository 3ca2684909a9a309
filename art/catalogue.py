"""What stands on the field: what can be baked, how large it is and where its file lies."""

from functools import partial
from typing import Callable, NamedTuple

from models import army, headquarters, industry, mining, sites, towers, vehicles, works


class Motion(NamedTuple):
    """A part of a building that moves; `draw` takes the model and the share of the way, 0 to 1."""

    draw: Callable
    frames: int
    speed: float = 7.5  # frames a second; each stays equally long at 30, 60, 90 and 120 pictures
    pingpong: bool = False


class Building(NamedTuple):
    draw: Callable
    cells: int  # side of the square footprint
    levels: float  # height of the body; masts and chimneys may rise above it
    tiers: int = 3
    motions: dict = {}


BUILDINGS = {
    "hq": Building(headquarters.hq, 5, 2.4),
    "refinery": Building(
        industry.refinery, 4, 1.6, motions={"belt": Motion(industry.ore_belt, 12)}
    ),
    "factory": Building(industry.factory, 4, 1.6),
    "steel": Building(industry.steel, 3, 1.8),
    "barracks": Building(army.barracks, 3, 1.2),
    "artillery": Building(army.artillery, 3, 1.1),
    "hospital": Building(army.hospital, 3, 1.3),
    "command": Building(headquarters.command, 3, 1.4),
    "depot": Building(works.depot, 3, 1.1),
    "power": Building(works.power, 3, 2.0),
    "lab": Building(works.lab, 3, 1.6),
    "radar": Building(
        towers.radar, 2, 1.8, motions={"scanner": Motion(towers.radar_scanner, 24, 10)}
    ),
    "derrick": Building(
        industry.derrick, 2, 2.2, motions={"pump": Motion(industry.pump, 10, pingpong=True)}
    ),
    "comms": Building(towers.comms, 2, 2.6),
    "tesla": Building(towers.tesla, 2, 2.6),
    "recruit": Building(army.recruit, 2, 1.1),
}
for side in (2, 3, 4, 5):  # one site for every size of building
    hook = Motion(partial(sites.crane_hook, cells=side), 16, pingpong=True)
    draw = partial(sites.construction_site, cells=side)
    BUILDINGS[f"site_{side}"] = Building(draw, side, 1.6, tiers=1, motions={"hook": hook})

# What every building wears in its later tiers, on top of what its own function adds.
_STEEL = {
    "roof": "roof_blue",
    "roof_rib": "roof_blue_rib",
    "roof_dark": "roof_blue_dark",
    "roof_light": "roof_blue_rib",
    "brick_pale": "wall_dark",
}
_ARMOUR = {
    "wall": "armour",
    "wall_dark": "armour_dark",
    "brick_pale": "armour_dark",
    "brick_dusty": "armour_light",
    "concrete": "armour_dark",
    "brick": "armour_dark",
    "roof": "roof_sky",
    "roof_rib": "roof_sky_rib",
    "roof_dark": "roof_sky",
    "roof_light": "roof_sky_rib",
    "window_light": "energy",
}
TIER_PAINTS = ({}, _STEEL, _ARMOUR)


class Vehicle(NamedTuple):
    folder: str
    frame: tuple  # px of one frame
    pivot: tuple  # px: ground point under the vehicle's centre
    sheets: dict  # name of the sheet → pictures in it, each turned through all headings


VEHICLES = {
    "tank_heavy": Vehicle(
        "iso_v2/art/vehicles",
        (256, 200),
        (128, 136),
        {"body": [vehicles.tank_hull], "turret": [vehicles.field_turret]},
    ),
    "harvester": Vehicle(
        "base/art",
        (224, 192),
        (112, 136),
        {"": [partial(vehicles.ore_truck, loaded=False), vehicles.ore_truck]},
    ),
}


class Prop(NamedTuple):
    group: str
    cells: int
    levels: float
    pictures: dict  # file name → function that draws it


DRILL_FRAMES = 16
PROPS = {
    "ore": Prop(
        "ore",
        1,
        0.5,
        {
            f"ore_{density}_{variant}": partial(mining.ore_cell, density=density, variant=variant)
            for density in (1, 2, 3)
            for variant in range(4)
        },
    ),
    "drill": Prop(
        "drill",
        2,
        1.75,
        {
            f"drill_gold_f{i}": partial(mining.ore_drill, phase=i / DRILL_FRAMES)
            for i in range(DRILL_FRAMES)
        },
    ),
}
