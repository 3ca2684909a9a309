"""Packs of diamonds in the shop, from a single stone to a gold chest that runs over."""

import math

from models.items import gem, open_chest
from solids import PLAIN, SIDES, in_front


def _stone(m, foot, scale=1.0, lean=0.0):
    """Stone on its tip, leaning to the viewer's right by `lean` radians."""
    with m.moved(foot, yaw=math.pi / 4, roll=lean, scale=scale):
        with m.moved(yaw=-math.pi / 4):  # light and dark facets stay where they are
            gem(m)


def one_diamond(m):
    gem(m)


def three_diamonds(m):
    for right, up, near, lean in ((-0.50, 0.34, 0, -0.20), (0.50, 0.34, 0, 0.20), (0, 0, 1.4, 0)):
        _stone(m, in_front(right, up, near), lean=lean)


def six_diamonds(m):
    """Pyramid of stones, the widest row in front."""
    for row in range(3):
        for i in range(3 - row):
            right = 0.82 * (i - (2 - row) / 2)
            _stone(m, in_front(right, 0.60 * row, 2.8 - 1.4 * row), lean=0.16 * right)


def _heap(m, height):
    """Stones in layers that rise out of a box whose rim lies at `height`."""
    layers = (
        (-0.12, ((-0.42, 0.22), (-0.14, 0.26), (0.14, 0.22), (0.42, 0.26), (0.44, -0.04))),
        (-0.06, ((-0.42, -0.18), (-0.14, -0.22), (0.16, -0.22), (0.42, -0.26))),
        (0.06, ((-0.26, 0.06), (0.04, 0.08), (0.30, 0.04))),
        (0.20, ((-0.10, -0.06), (0.16, -0.04))),
    )
    for lift, spots in layers:
        for i, (x, y) in enumerate(spots):
            _stone(m, (x, y, height + lift), 0.36, lean=0.3 * (x - y) + 0.12 * (-1) ** i)


def crate_of_diamonds(m):
    """Wooden crate without its lid."""
    m.block((0, 0, 0), (1.16, 0.82, 0.62), "wood", 0.02)
    for z in (0.02, 0.22, 0.42):
        for side, plane, reach in (("y", 0.41, 0.57), ("x", 0.58, 0.40)):
            board = (-reach, reach), (z, z + 0.17), (-0.01, 0.022)
            m.wall_box(side, plane, *board, "wood_light", 0.014, outline=0.4)
    for side in SIDES:
        m.block((0, side * 0.42, 0.58), (1.26, 0.09, 0.09), "wood_light", 0.02)
        m.block((side * 0.585, 0, 0.58), (0.09, 0.93, 0.09), "wood_light", 0.02)
        for end in SIDES:
            corner = (side * 0.56, end * 0.39, 0), (0.15, 0.15, 0.69)
            m.block(*corner, "steel_dark", 0.02, outline=0.7)
    m.box((-0.54, -0.38, 0.60), (0.54, 0.38, 0.63), "wood_dark", **PLAIN)
    _heap(m, 0.62)


def steel_chest_of_diamonds(m):
    open_chest(m, "roof", "steel", lining="navy")
    _heap(m, 0.52)


def gold_chest_of_diamonds(m):
    """The largest pack: stones lie before the chest, too."""
    open_chest(m, "navy", "gold", lining="brick_dark")
    _heap(m, 0.56)
    for x, y, lean in ((-0.34, 0.62, -0.4), (0.34, 0.66, 0.3), (0.80, 0.30, 0.4)):
        _stone(m, (x, y, 0), 0.36, lean)
