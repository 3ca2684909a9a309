"""What stands on the field: what can be baked, how large it is and where its file lies in the asset tree."""

from functools import partial
from typing import Callable, NamedTuple

from models import army, industry, vehicles


class Building(NamedTuple):
    draw: Callable
    cells: int  # side of the square footprint
    levels: float  # height of the body; masts and chimneys may rise above it
    tiers: int = 3


BUILDINGS = {
    "hq": Building(army.hq, 5, 2.4),
    "refinery": Building(industry.refinery, 4, 1.6),
    "factory": Building(industry.factory, 4, 1.6),
    "steel": Building(industry.steel, 3, 1.8),
    "barracks": Building(army.barracks, 3, 1.2),
    "artillery": Building(army.artillery, 3, 1.1),
    "hospital": Building(army.hospital, 3, 1.3),
    "command": Building(army.command, 3, 1.4),
    "depot": Building(industry.depot, 3, 1.1),
    "power": Building(industry.power, 3, 2.0),
    "radar": Building(army.radar, 2, 1.8),
    "derrick": Building(industry.derrick, 2, 2.2),
    "tesla": Building(army.tesla, 2, 2.6),
    "comms": Building(army.comms, 2, 2.6),
}
for side in (2, 3, 4, 5):  # one site for every size of building
    draw = partial(industry.construction_site, cells=side)
    BUILDINGS[f"site_{side}"] = Building(draw, side, 1.6, tiers=1)

# What every building wears in its later tiers, on top of what its own function adds.
_STEEL = {"concrete": "steel_dark", "wall_dark": "steel", "brick_pale": "wall_dark"}
_ARMOUR = {
    **_STEEL,
    "wall": "steel",
    "brick_pale": "steel_dark",
    "brick_dusty": "steel_dark",
    "roof": "roof_dark",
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
        {"": [lambda m: vehicles.ore_truck(m, loaded=False), vehicles.ore_truck]},
    ),
}
