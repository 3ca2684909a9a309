"""The ore field: lumps that lie on its cells and the drill in its middle."""

import math
import random

from palette import ORE_MIX
from solids import PLAIN, SIDES

CRUMBS, LUMPS, BOULDERS = {1: 5, 2: 6, 3: 4}, {1: 4, 2: 8, 3: 12}, {1: 0, 2: 1, 3: 3}  # by density


def ore_cell(m, density, variant):
    """Lumps on one cell, largest first; whole fields of them join without a seam."""
    rng = random.Random(density * 10 + variant)
    sizes = [rng.uniform(0.13, 0.17) for _ in range(BOULDERS[density])]
    sizes += sorted((rng.uniform(0.055, 0.115) for _ in range(LUMPS[density])), reverse=True)
    sizes += [rng.uniform(0.020, 0.035) for _ in range(CRUMBS[density])]
    taken = []
    for size in sizes:
        x, y = _free_spot(rng, size, taken)
        taken.append((x, y, size))
        if size > 0.12:
            m.boulder((x, y, 0), size * 1.2, rng.random(), "ore", flatness=0.9, bevel=0.035)
        else:
            outline = 0.8 if size > 0.05 else 0.4
            m.stone((x, y, size * 0.45), size, rng.choice(("ore", *ORE_MIX)), rng, outline=outline)


def _free_spot(rng, size, taken):
    """A point of the cell that keeps clear of larger lumps, if there is one."""
    margin = 0.08 + size
    for _ in range(60):
        x, y = rng.uniform(margin, 1 - margin), rng.uniform(margin, 1 - margin)
        if all(math.hypot(x - a, y - b) > (size + s) * 1.05 for a, b, s in taken):
            break
    return x, y


BORE = (1.0, 1.0)  # axis of the drill
COLUMN = 0.60  # the columns stand so far from it, left and right on the screen
HEAD = 1.42


def ore_drill(m, phase):
    """Drill rig: a great turning bit between two amber columns, ore all around it."""
    _rig(m)
    _slide_and_bit(m, phase)
    _drill_engine(m, phase)
    _thrown_ore(m)


def _rig(m):
    """Feet, two columns with guide rails, and the head that joins them."""
    x, y = BORE
    for side in SIDES:
        a, b = x + side * COLUMN, y - side * COLUMN
        m.block((a, b, 0), (0.46, 0.46, 0.10), "steel_dark", 0.03)
        m.block((a, b, 0.09), (0.32, 0.32, 0.12), "iron", 0.025)
        m.tapered_box(
            (a - 0.13, b - 0.13, 0.18), (a + 0.13, b + 0.13, HEAD), "amber", inset=(0.02, 0.02)
        )
        for i in range(3):
            low = 0.42 + i * 0.34
            m.block((a, b, low), (0.275, 0.275, 0.06), "iron", 0.01, outline=0.3)
        rail = (x + side * (COLUMN - 0.15), y - side * (COLUMN - 0.15))
        m.rod((*rail, 0.2), (*rail, HEAD), 0.035, "steel", sides=10, outline=0.7)
    with m.moved((x, y, 0), yaw=-math.pi / 4):
        m.box((-0.98, -0.17, HEAD), (0.98, 0.17, HEAD + 0.20), "white", 0.04)
        m.box((-0.99, -0.18, HEAD + 0.03), (0.99, 0.18, HEAD + 0.10), "red", 0.01, outline=0.3)
        m.box((-0.26, -0.22, HEAD + 0.17), (0.26, 0.22, HEAD + 0.38), "steel_dark", 0.035)
        m.cylinder((0.0, 0.0), (HEAD + 0.36, HEAD + 0.44), 0.13, "iron", sides=14, bevel=0.015)
    m.beacon((x + 0.52, y - 0.52, HEAD + 0.25))


def _slide_and_bit(m, phase):
    """The motor slides down and up once a cycle while the bit makes one turn."""
    x, y = BORE
    sink = 0.07 * math.cos(2 * math.pi * phase)
    with m.moved((x, y, sink), yaw=-math.pi / 4):
        m.box((-0.60, -0.11, 0.93), (0.60, 0.11, 1.07), "steel_dark", 0.03)
        for side in SIDES:
            clamp = (side * (COLUMN - 0.15) * math.sqrt(2), 0, 0.88)
            m.block(clamp, (0.17, 0.24, 0.24), "amber", 0.03)
        m.cylinder((0, 0), (0.86, 1.16), 0.24, "steel", sides=20, bevel=0.03)
        m.cylinder((0, 0), (1.00, 1.07), 0.25, "red", sides=20, bevel=0.01, outline=0.3)
        m.cylinder((0, 0), (1.14, HEAD + 0.1), 0.07, "steel", sides=12)
    with m.moved((x, y, sink), yaw=2 * math.pi * phase):
        m.lathe((0, 0), [(0.02, 0.02), (0.30, 0.74), (0.30, 0.88)], "steel_dark", 22, 0.02)
        _thread(m)


def _thread(m):
    """Pale screw thread round the cone."""
    turns, steps, loops = 3.0, 72, []
    for i in range(steps + 1):
        t = i / steps
        a, radius, z = turns * 2 * math.pi * t, 0.05 + 0.26 * t, 0.06 + 0.70 * t
        c, s = math.cos(a), math.sin(a)
        section = ((-0.05, 0.0), (0.05, 0.0), (0.05, 0.035), (-0.05, 0.06))
        loops.append([((radius + r) * c, (radius + r) * s, z + h) for r, h in section])
    m.loft(loops, "gold", 0.0, outline=0.6, smooth=True)


def _drill_engine(m, phase):
    """Diesel set on skids beside the tower, with a turning wheel and an exhaust."""
    x, y = 0.98, 1.70
    m.box((x - 0.34, y - 0.20, 0.02), (x + 0.34, y + 0.20, 0.10), "iron", 0.02)
    m.box((x - 0.30, y - 0.17, 0.09), (x + 0.30, y + 0.17, 0.40), "steel", 0.035)
    m.box((x - 0.31, y - 0.18, 0.30), (x + 0.31, y + 0.18, 0.35), "red", 0.01, outline=0.3)
    for i in range(4):
        slot = (x - 0.20 + i * 0.10, x - 0.15 + i * 0.10), (0.14, 0.27), (-0.01, 0.012)
        m.wall_box("y", y + 0.17, *slot, "iron", **PLAIN)
    m.rod((x - 0.16, y, 0.38), (x - 0.16, y, 0.62), 0.035, "iron")
    with m.moved((x + 0.335, y, 0.24), pitch=math.pi / 2):
        m.cylinder((0, 0), (0, 0.05), 0.13, "iron", sides=16, bevel=0.01)
        for spoke in range(2):
            with m.moved((0, 0, 0.05), yaw=2 * math.pi * phase + spoke * math.pi / 2):
                m.block((0, 0, 0), (0.20, 0.035, 0.015), "amber", **PLAIN)


def _thrown_ore(m):
    """Rim of ore round the bore, and lumps that rolled away."""
    rng, (x, y) = random.Random(21), BORE
    ring = [(0.52, 0.0), (0.40, 0.11), (0.24, 0.10), (0.16, 0.02)]
    m.lathe(BORE, ring, "ore_dark", 18, 0, smooth=False, outline=0.7)
    for i in range(60):
        angle, out = rng.uniform(0, 2 * math.pi), rng.uniform(0.26, 0.90)
        a, b = x + math.cos(angle) * out, y + math.sin(angle) * out
        on_foot = min(
            abs(a - x - COLUMN) + abs(b - y + COLUMN), abs(a - x + COLUMN) + abs(b - y - COLUMN)
        )
        if not (0.12 < a < 1.88 and 0.12 < b < 1.88) or on_foot < 0.42 or b > 1.50 and a < 1.36:
            continue
        size = rng.uniform(0.05, 0.12) * (1.25 - 0.4 * out)
        lift = 0.10 if out < 0.42 else 0
        m.stone((a, b, size * 0.4 + lift), size, rng.choice(("ore", *ORE_MIX)), rng)
    for a, b, size, seed in ((1.66, 1.40, 0.17, 3), (1.50, 1.72, 0.14, 5)):
        m.boulder((a, b, 0), size, seed, "ore", flatness=0.85)
