"""What stands on a duel map: footprint in cells, height in levels, what it blocks, how it breaks.

A building breaks in two steps: damaged (at 60 % of its hit points) and ruined; the ruin lies flat and
blocks nothing. Its hit points are size × base shot: the shots it takes from the heavy tank's first gun.
"""

from dataclasses import dataclass

RUIN_HEIGHT = 0.3


@dataclass(frozen=True)
class Object:
    size: tuple
    height: float
    material: str = ""  # empty: cannot be destroyed
    shots: int = 0
    corner: int = 0  # depth of the cut at each corner: tanks and shots pass a little closer
    steps: int = 2  # damaged and ruined, or ruined only
    crater: float = 0.0
    fire: bool = True
    blast: str = "fire"


OBJECTS = {
    "izba": Object((3, 3), 1.6, "wood", 2, corner=1, crater=2.0),
    "barn": Object((4, 3), 1.8, "wood", 2, corner=1, crater=2.0),
    "lhouse": Object((5, 3), 1.6, "brick", 4, corner=1, crater=3.0),
    "tower": Object((2, 2), 3.0, "concrete", 4, corner=1, crater=3.0),
    "rock_a": Object((2, 2), 1.2, corner=2, fire=False, blast="rock"),
    "rock_b": Object((3, 2), 1.2, "stone", 6, corner=2, steps=1, fire=False, blast="rock"),
}

# Flat decks between two plateaus. Their ends lie one cell inside each top.
DECKS = {"bridge": (8, 4), "bridge_y": (4, 8)}
RAILING = 1.0  # levels above the deck

# Decor blocks nothing: height in levels.
STANDING = {"stone_big": 0.7, "scree": 0.4, "stones_pair": 0.5, "bush_big": 0.8, "bush_small": 0.5,
            "tuft_dry": 0.4, "rim_grass": 0.3}
FLAT = ("tuft", "pebbles")
# Groups of trees of the painted base, by their names there: woods on the land round the lake.
GROVES = ("pines_0", "pines_2", "pines_4", "mixed_1", "mixed_3")
GROVE_REACH, GROVE_HEIGHT = 1.65, 2.1  # cells, levels

MATERIALS = {
    "wood": dict(hp=1, pierced=True, burn=14.0),
    "brick": dict(hp=1),
    "concrete": dict(hp=1),
    "stone": dict(hp=1),
}

# What a weapon's hit does to buildings. The weakest burst must still ruin the strongest house at once.
CHARGES = {
    "shell": dict(delivery="shell", buildings=1.0),
    "frag": dict(delivery="shell", buildings=0.8),
    "bomb": dict(delivery="shell", buildings=4.0),
    "ray": dict(delivery="beam", buildings=0.8),
    "pierce": dict(delivery="beam", buildings=0.8, pierce=True),
    "fire": dict(delivery="jet", buildings=0.08, ignites=True),
    "acid": dict(delivery="jet", buildings=0.09),
}

LEVEL = 2  # height of the plateaus, in levels

# Cliffs: widths in cells. Beyond a top come its slope, a foot with stones, and a clear strip.
EDGE_BANDS = dict(slope=0.5, foot=0.5, safe=0.25, rim=1, round=1.5)
# Convex corners of raised ground lose a triangle with legs of one cell.
RELIEF_CUTS = [[0, 0, 2]]
