"""One kit for all busts: troops, avatars and heroes. They look to +x, the shoulders run along y.

Heads are a fifth larger than life and as flat and simple as the rest of the world. Headgear is in
headgear.py, what hands hold in weapons.py.
"""

import math
from typing import Callable, NamedTuple

from solids import PLAIN, SIDES

HEAD_SCALE = 1.22
BUILDS = {"slim": 0.88, "even": 1.0, "broad": 1.14}


class Person(NamedTuple):
    """What tells one bust from another. The functions take the model."""

    build: str = "even"
    coat: str = "uniform"
    pads: str = "uniform_dark"  # shoulders and sleeves
    collar: str = "green"
    skin: str = "skin"
    hair: str = "wood_dark"
    hat: Callable | None = None  # drawn round the head
    face: tuple = ()  # beards, glasses, masks: drawn round the head too
    gear: tuple = ()  # vests, belts, medals: drawn on the chest
    weapon: Callable | None = None
    soft: bool = False  # softer brows, lashes and lips


def soft_loop(width, depth, z, corner=0.35, shift=0.0):
    """Level loop with rounded corners: `width` along y, `depth` along x."""
    a, b = depth / 2, width / 2
    q = min(a, b) * corner
    quarter = [(a - q, b), (a - q * 0.3, b - q * 0.3), (a, b - q)]
    right = quarter + [(x, -y) for x, y in reversed(quarter)]
    return [(shift + x, y, z) for x, y in right + [(-x, -y) for x, y in right]]


def bust(m, person, turn=0.50):
    """A person from the chest up; `turn` = how far he looks to the viewer's right (radians)."""
    width = BUILDS[person.build]
    with m.moved(yaw=math.pi / 4 - turn, pitch=-0.42):
        _torso(m, person, width)
        for draw in person.gear:
            draw(m, width)
        with m.moved((0.03, 0, 0.56), scale=HEAD_SCALE):
            _face(m, person)
            for draw in person.face:
                draw(m)
            if person.hat:
                person.hat(m)
    if person.weapon:
        person.weapon(m, person)


def _torso(m, person, width):
    """Chest, shoulder pads and a collar."""
    chest = (
        (0.86, 0.46, -0.16),
        (0.98, 0.52, 0.06),
        (1.06, 0.56, 0.28),
        (0.92, 0.5, 0.43),
        (0.5, 0.36, 0.54),
    )
    loops = [soft_loop(w * width, d, z) for w, d, z in chest]
    m.loft(loops, person.coat, 0.02, smooth=True)
    pad = ((0.26, 0.46, 0.16), (0.3, 0.46, 0.36), (0.18, 0.3, 0.47))
    for side in SIDES:
        with m.moved((0, side * 0.47 * width, 0)):
            m.loft([soft_loop(*loop, 0.5) for loop in pad], person.pads, 0.02)
    collar = ((0.36, 0.36, 0.42), (0.42, 0.42, 0.5), (0.34, 0.34, 0.6))
    m.loft([soft_loop(*loop, 0.5) for loop in collar], person.collar, 0.02)


def _face(m, person):
    """Head with eyes, brows, ears, nose and mouth."""
    skin, shade = person.skin, SKIN_SHADES[person.skin]
    narrow = 0.93 if person.soft else 1.0
    jaw = [soft_loop(0.24 * narrow, 0.26, 0.0, 0.5, 0.05)]
    jaw += [soft_loop(0.35 * narrow, 0.39, 0.1, 0.5, 0.03)]
    m.loft(jaw + [soft_loop(0.42, 0.44, z, 0.5) for z in (0.24, 0.46)], skin, 0.03, smooth=True)
    eye = [(-0.026, -0.035), (0.026, -0.035), (0.032, 0), (0.026, 0.035), (-0.026, 0.035)]
    eye.append((-0.032, 0))
    for side in SIDES:
        with m.moved((0, side * 0.098, 0.262)):
            m.prism("x", eye, (0.19, 0.232), "black", **PLAIN)
            m.box((0.225, -0.012, 0.01), (0.236, 0.004, 0.026), "white", **PLAIN)
            if person.soft:
                m.box((0.19, -0.042, 0.036), (0.240, 0.042, 0.050), "black", **PLAIN)
        thick = 0.020 if person.soft else 0.036
        brow = (0.226, side * 0.04, 0.328), (0.214, side * 0.16, 0.345)
        m.beam(*brow, (0.035, thick), person.hair, **PLAIN)
        m.block((-0.01, side * 0.215, 0.2), (0.08, 0.04, 0.12), shade, 0.015, outline=0.5)
    foot, top = 0.034 * narrow, 0.018
    nose = [
        [(0.2, -foot, 0.165), (0.2, foot, 0.165), (0.268, 0.028, 0.17), (0.268, -0.028, 0.17)],
        [(0.2, -top, 0.27), (0.2, top, 0.27), (0.225, 0.014, 0.27), (0.225, -0.014, 0.27)],
    ]
    m.loft(nose, shade, 0.008, outline=0)
    if person.soft:
        m.box((0.19, -0.046, 0.094), (0.226, 0.050, 0.120), "red_dark", **PLAIN)
    else:
        m.box((0.19, -0.062, 0.098), (0.224, 0.075, 0.118), "brick_dark", **PLAIN)


SKIN_SHADES = {"skin": "skin_dark", "skin_tan": "skin_deep", "skin_brown": "skin_deep"}


# hair and faces, in head coordinates: chin at z = 0, eyes at 0.26, crown at 0.46


def short_hair(m, paint="wood_dark", fringe=True):
    """Short cut with a parting; under a hat without the fringe."""
    cap = [soft_loop(0.455, 0.40, z, 0.5, -0.05) for z in (0.22, 0.40)]
    m.loft([*cap, soft_loop(0.47, 0.50, 0.44, 0.5), soft_loop(0.36, 0.38, 0.545, 0.5)], paint, 0.03)
    if fringe:
        m.box((0.10, -0.22, 0.42), (0.26, 0.10, 0.50), paint, 0.03, outline=0.5)


def long_hair(m, paint="wood"):
    """Hair down to the shoulders, swept aside in front."""
    back = (
        (0.44, 0.26, -0.16, 0.5, -0.12),
        (0.54, 0.36, 0.10, 0.5, -0.08),
        (0.52, 0.36, 0.40, 0.5, -0.06),
    )
    m.loft([soft_loop(*loop) for loop in back], paint, 0.03)
    top = (
        (0.50, 0.50, 0.40, 0.5, -0.01),
        (0.46, 0.46, 0.50, 0.5, -0.01),
        (0.30, 0.32, 0.56, 0.5, -0.02),
    )
    m.loft([soft_loop(*loop) for loop in top], paint, 0.03)
    for side in SIDES:
        lock = [(0.10, side * 0.215, 0.46), (0.12, side * 0.235, 0.26), (0.07, side * 0.225, 0.06)]
        m.rod(lock[0], lock[1], 0.055, paint, 0.060, outline=0.6)
        m.rod(lock[1], lock[2], 0.060, paint, 0.020, outline=0.6)
    m.beam((0.235, 0.08, 0.47), (0.215, -0.20, 0.37), (0.05, 0.10), paint, 0.02, outline=0.4)


def beard(m, paint="wood_dark"):
    """Full beard with a moustache."""
    jaw = [soft_loop(0.22, 0.24, -0.05, 0.5, 0.08), soft_loop(0.37, 0.40, 0.06, 0.5, 0.04)]
    m.loft([*jaw, soft_loop(0.435, 0.34, 0.17, 0.5, -0.02)], paint, 0.02, outline=0.7)
    moustache(m, paint)
    m.box((0.22, -0.04, 0.085), (0.262, 0.05, 0.102), "brick_dark", **PLAIN)


def moustache(m, paint="wood_dark"):
    """Moustache under the nose."""
    for side in SIDES:
        start, end = (0.238, 0, 0.148), (0.205, side * 0.125, 0.112)
        m.beam(start, end, (0.05, 0.046), paint, 0.012, outline=0.3)


def sunglasses(m):
    """Dark glasses with a gold bridge."""
    for side in SIDES:
        lens = [(0.155, 0.305), (0.15, 0.225), (0.10, 0.200), (0.045, 0.225), (0.035, 0.305)]
        lens = [(side * y, z) for y, z in lens]
        m.prism("x", lens, (0.225, 0.255), "black", 0.006, outline=0.6)
        m.prism(
            "x",
            [(y * 0.9 + side * 0.005, z * 0.25 + 0.215) for y, z in lens],
            (0.25, 0.259),
            "roof_light",
            **PLAIN
        )
        m.beam(
            (0.24, side * 0.15, 0.29), (0.0, side * 0.225, 0.28), (0.02, 0.022), "ore_dark", **PLAIN
        )
    m.box((0.235, -0.045, 0.285), (0.26, 0.045, 0.302), "gold", **PLAIN)


def scarf_mask(m, paint="black"):
    """Cloth over mouth and nose."""
    loops = [soft_loop(0.28, 0.30, -0.04, 0.5, 0.06), soft_loop(0.40, 0.44, 0.10, 0.5, 0.04)]
    m.loft([*loops, soft_loop(0.445, 0.50, 0.205, 0.5, 0.03)], paint, 0.02, outline=0.7)


def gas_mask(m, lens="furnace_pale"):
    """Rubber mask with round lenses and a filter."""
    loops = [soft_loop(0.26, 0.30, -0.03, 0.5, 0.06), soft_loop(0.41, 0.45, 0.10, 0.5, 0.05)]
    m.loft(
        [*loops, soft_loop(0.46, 0.49, 0.24, 0.5, 0.02), soft_loop(0.46, 0.49, 0.40, 0.5, 0.01)],
        "rubber",
        0.02,
    )
    for side in SIDES:
        with m.moved((0.24, side * 0.105, 0.265), pitch=math.pi / 2, yaw=side * 0.2):
            m.cylinder((0, 0), (-0.03, 0.045), 0.088, "iron", sides=20, bevel=0.015, outline=0.6)
            m.cylinder((0, 0), (0.04, 0.055), 0.064, lens, sides=20, **PLAIN)
    with m.moved((0.22, 0, 0.085), pitch=math.pi / 2 + 0.35):
        m.cylinder((0, 0), (0, 0.15), 0.095, "steel_dark", sides=18, bevel=0.02)
        m.cylinder((0, 0), (0.145, 0.158), 0.065, "black", sides=18, **PLAIN)


# gear on the chest


def vest(m, width, paint="tank_paint_dark", pouch="tank_paint"):
    """Vest with two pouches and straps."""
    rows = ((0.60, 0.56, -0.14), (0.66, 0.64, 0.24), (0.5, 0.52, 0.42))
    m.loft([soft_loop(w * width, d, z, 0.4) for w, d, z in rows], paint, 0.025)
    for side in SIDES:
        y = side * 0.17 * width
        m.box((0.27, y - 0.11, 0.02), (0.4, y + 0.11, 0.2), pouch, 0.03)
        m.box((0.28, y - 0.12, 0.15), (0.415, y + 0.12, 0.21), paint, 0.02, outline=0.5)
        strap = (0.3, side * 0.2, 0.22), (0.1, side * 0.22, 0.47)
        m.beam(*strap, (0.09, 0.05), "wood_dark", 0.01, outline=0.6)


def harness(m, width, paint="wood_dark"):
    """Two leather straps with buckles."""
    for side in SIDES:
        strap = [
            (0.262, side * 0.15, -0.10),
            (0.300, side * 0.17, 0.28),
            (0.255, side * 0.20, 0.44),
            (0.05, side * 0.21, 0.56),
        ]
        for start, end in zip(strap, strap[1:]):
            m.beam(start, end, (0.085, 0.05), paint, 0.01, outline=0.6)
        m.block((0.315, side * 0.165, 0.17), (0.03, 0.11, 0.08), "ore_dark", 0.01, outline=0.5)


def medals(m, width):
    """Rows of ribbons on his left breast with two medals."""
    paints = ("red", "amber", "blue", "white", "green", "red")
    for i, paint in enumerate(paints):
        row, column = divmod(i, 3)
        y, z = 0.16 + column * 0.085, 0.28 - row * 0.055
        m.box((0.26, y - 0.038, z), (0.315, y + 0.038, z + 0.042), paint, 0.006, outline=0.3)
    for y in (0.19, 0.31):
        with m.moved((0.30, y, 0.14), pitch=math.pi / 2):
            m.cylinder((0, 0), (0, 0.03), 0.045, "gold", sides=12, bevel=0.008, outline=0.5)


def epaulettes(m, width, paint="gold"):
    """Stiff shoulder boards with a fringe."""
    for side in SIDES:
        with m.moved((0.0, side * 0.42 * width, 0.47), roll=-side * 0.20):
            m.block((0, 0, 0), (0.22, 0.40, 0.05), paint, 0.02, outline=0.8)
            m.block((0, 0, 0.04), (0.08, 0.30, 0.02), "red", 0.008, outline=0)
            for i in range(5):
                m.block(
                    (-0.10 + i * 0.05, side * 0.20, -0.07),
                    (0.035, 0.05, 0.10),
                    "ore",
                    0.01,
                    outline=0.4,
                )


def lapels(m, width, paint="uniform_dark"):
    """Open coat with shirt and tie."""
    shirt = [(-0.11, 0.44), (0.11, 0.44), (0, 0.06)]
    m.prism("x", shirt, (0.20, 0.300), "white", 0.01, outline=0)
    m.prism(
        "x",
        [(-0.03, 0.42), (0.03, 0.42), (0.042, 0.16), (0, 0.09), (-0.042, 0.16)],
        (0.27, 0.312),
        "black",
        0.006,
        outline=0,
    )
    for side in SIDES:
        flap = [(side * y, z) for y, z in ((0.10, 0.48), (0.25, 0.43), (0.23, 0.27), (0.0, 0.02))]
        m.prism("x", flap, (0.22, 0.325), paint, 0.012, outline=0.6)


def ammo_belt(m, width):
    """Belt of cartridges over the chest."""
    for i in range(10):
        t = i / 9
        y, z = (0.40 - 0.80 * t) * width, 0.44 - 0.42 * t
        x = 0.285 + 0.05 * math.sin(math.pi * t)
        with m.moved((x, y, z), roll=-0.50):
            m.block((0, 0, -0.06), (0.05, 0.075, 0.10), "wood_dark", 0.01, outline=0.4)
            m.cylinder((0.03, 0), (-0.10, 0.07), 0.030, "gold", sides=8, bevel=0.006, outline=0.5)
            m.cylinder(
                (0.03, 0),
                (0.07, 0.115),
                0.028,
                "copper",
                top_radius=0.008,
                sides=8,
                bevel=0,
                outline=0.3,
            )


def grenades(m, width):
    """Three hand grenades on a belt."""
    for i, y in enumerate((-0.25, 0, 0.25)):
        x = 0.36 - 0.05 * abs(i - 1)
        m.ball((x, y * width, 0.15), 0.10, "uniform_dark", 14)
        m.cylinder((x, y * width), (0.23, 0.29), 0.045, "steel", sides=10, bevel=0.01, outline=0.6)
        m.beam(
            (x + 0.03, y * width, 0.28),
            (x + 0.11, y * width, 0.16),
            (0.035, 0.02),
            "steel",
            0.006,
            outline=0.4,
        )


def plate(m, width, paint="roof", trim="red", core=None):
    """Breastplate with a coloured line, and a glowing core for the storm troops."""
    rows = ((0.62, 0.58, -0.14), (0.78, 0.70, 0.25), (0.56, 0.56, 0.45))
    m.loft([soft_loop(w * width, d, z, 0.45) for w, d, z in rows], paint, 0.03)
    m.box((0.325, -0.30 * width, 0.25), (0.362, 0.30 * width, 0.30), trim, 0.01, outline=0.4)
    if core:
        with m.moved((0.33, 0, 0.13), pitch=math.pi / 2):
            m.cylinder(
                (0, 0), (-0.02, 0.05), 0.115, "steel_dark", sides=20, bevel=0.02, outline=0.7
            )
            m.cylinder((0, 0), (0.045, 0.06), 0.080, core, sides=20, **PLAIN)


def big_pads(m, width, paint="roof", trim="red", size=1.0):
    """Armoured shoulders with a coloured edge."""
    for side in SIDES:
        with m.moved((0, side * 0.52 * width, 0.30), roll=-side * 0.25, scale=size):
            shell = [(0.24, -0.16), (0.27, 0.0), (0.22, 0.14), (0.10, 0.21), (0.01, 0.22)]
            m.lathe((0, 0), shell, paint, 20, 0.015)
            m.lathe(
                (0, 0),
                [(0.25, -0.18), (0.28, -0.17), (0.285, -0.10), (0.26, -0.09)],
                trim,
                20,
                0.01,
                outline=0.6,
            )
