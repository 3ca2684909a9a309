"""What the busts hold: guns lie across the chest and point to the right, with both fists on them.

A weapon is drawn on a sheet before the chest: x runs right along the barrel, y up, z to the viewer.
"""

import math
from contextlib import contextmanager

from solids import PLAIN, SIDES, in_front


@contextmanager
def _held(m, person, fists=(-0.16, 0.26), roll=0.30, at=(0.02, 0.10)):
    """The sheet of a weapon, with two gloved fists at places along its barrel."""
    with m.facing(in_front(*at, 0.62), turn=-0.25, lean=0.12, roll=roll):
        yield
        for x in fists:
            m.block((x, -0.03, -0.02), (0.15, 0.15, 0.13), "wood_dark", 0.04, outline=0.8)
            for i in range(3):
                m.block(
                    (x - 0.045 + i * 0.045, -0.01, 0.09),
                    (0.04, 0.12, 0.035),
                    "wood",
                    0.012,
                    outline=0.3,
                )
        low = -0.10 / math.cos(roll)
        near, far = fists
        m.rod(
            (near, -0.05, -0.02),
            (near - 0.24, low - 0.06, -0.26),
            0.085,
            person.pads,
            0.125,
            sides=12,
            bevel=0.02,
        )
        m.rod(
            (far, -0.06, -0.02),
            (far + 0.17, low - 0.16, -0.30),
            0.08,
            person.pads,
            0.12,
            sides=12,
            bevel=0.02,
        )


def rifle(m, person):
    """Wooden infantry rifle."""
    with _held(m, person):
        m.box((-0.62, -0.13, -0.045), (-0.22, 0.03, 0.045), "wood", 0.03)
        m.box((-0.24, -0.06, -0.05), (0.12, 0.06, 0.05), "iron", 0.02)
        m.box((0.05, -0.05, -0.045), (0.50, 0.04, 0.045), "wood", 0.02)
        m.rod((0.10, 0.035, 0), (0.86, 0.035, 0), 0.030, "steel_dark", sides=10)
        m.box((0.78, 0.05, -0.015), (0.82, 0.11, 0.015), "iron", 0.006, outline=0.5)
        m.box((-0.10, -0.20, -0.035), (0.02, -0.05, 0.035), "iron", 0.015, outline=0.8)


def machine_gun(m, person):
    """Machine gun with cooling jacket and drum."""
    with _held(m, person, fists=(-0.22, 0.20)):
        m.box((-0.62, -0.12, -0.05), (-0.30, 0.05, 0.05), "wood", 0.03)
        m.box((-0.34, -0.08, -0.07), (0.22, 0.09, 0.07), "iron", 0.025)
        m.rod((0.20, 0.02, 0), (0.74, 0.02, 0), 0.075, "steel_dark", sides=14, bevel=0.01)
        for i in range(4):
            m.rod(
                (0.28 + i * 0.11, 0.02, 0.05),
                (0.28 + i * 0.11, 0.02, 0.085),
                0.030,
                "black",
                sides=10,
                outline=0,
            )
        m.rod((0.74, 0.02, 0), (0.92, 0.02, 0), 0.035, "iron", sides=10)
        m.rod((0.88, 0.02, 0), (0.96, 0.02, 0), 0.055, "iron", sides=12, bevel=0.01)
        with m.moved((0.02, -0.14, 0)):
            m.rod((0, 0, -0.07), (0, 0, 0.12), 0.155, "uniform_dark", sides=18, bevel=0.02)
            m.rod((0, 0, 0.115), (0, 0, 0.13), 0.07, "steel", sides=14, outline=0)


def launcher(m, person):
    """Shoulder launcher with a red warhead."""
    with _held(m, person, fists=(-0.10, 0.24), at=(0.0, 0.16)):
        m.rod((-0.70, 0.02, 0), (-0.60, 0.02, 0), 0.14, "iron", 0.09, sides=16, bevel=0.01)
        m.rod((-0.62, 0.02, 0), (0.46, 0.02, 0), 0.085, "uniform_dark", sides=16, bevel=0.01)
        m.rod((-0.22, 0.02, 0), (0.10, 0.02, 0), 0.105, "wood", sides=16, bevel=0.015, outline=0.6)
        m.rod((0.44, 0.02, 0), (0.54, 0.02, 0), 0.06, "steel", sides=14)
        m.rod((0.52, 0.02, 0), (0.70, 0.02, 0), 0.07, "red", 0.135, sides=16, bevel=0.01)
        m.rod((0.695, 0.02, 0), (0.96, 0.02, 0), 0.135, "red", 0.02, sides=16)
        m.box((0.10, 0.10, -0.03), (0.20, 0.22, 0.03), "iron", 0.015, outline=0.7)


def storm_carbine(m, person):
    """Short carbine with a straight magazine and a lamp."""
    with _held(m, person, fists=(-0.22, 0.26)):
        m.box((-0.56, -0.09, -0.045), (-0.30, 0.05, 0.045), "rubber", 0.025)
        m.box((-0.32, -0.08, -0.06), (0.34, 0.07, 0.06), "iron", 0.025)
        m.box((0.32, -0.05, -0.05), (0.54, 0.05, 0.05), "steel_dark", 0.015)
        m.rod((0.52, 0, 0), (0.80, 0, 0), 0.045, "iron", sides=12, bevel=0.01)
        m.box((0.00, -0.32, -0.045), (0.13, -0.06, 0.045), "steel_dark", 0.02)
        m.box((-0.12, 0.06, -0.03), (0.16, 0.14, 0.03), "steel_dark", 0.015, outline=0.7)
        m.rod((0.16, 0.10, 0), (0.18, 0.10, 0), 0.035, "signal_light", sides=10, outline=0)
        m.box((-0.30, -0.02, 0.055), (0.30, 0.02, 0.068), "red", 0.005, outline=0)


def flamethrower(m, person):
    """Tanks on the back and a lance with a pilot flame."""
    for side in SIDES:
        with m.moved(in_front(side * 0.17 - 0.30, 0.62, -0.42), roll=0.0):
            m.cylinder((0, 0), (-0.34, 0.34), 0.155, "red", sides=18, bevel=0.03)
            m.lathe((0, 0), [(0.15, 0.33), (0.11, 0.42), (0.02, 0.44)], "red_dark", 18, 0.01)
            m.cylinder((0, 0), (0.10, 0.17), 0.165, "steel", sides=18, bevel=0.01, outline=0.5)
            m.cylinder((0, 0), (0.43, 0.50), 0.045, "steel_dark", sides=10)
    with _held(m, person, fists=(-0.20, 0.22)):
        m.box((-0.40, -0.07, -0.06), (0.10, 0.07, 0.06), "iron", 0.025)
        m.rod((0.05, 0, 0), (0.66, 0, 0), 0.05, "steel_dark", sides=12)
        m.rod((0.38, 0, 0), (0.56, 0, 0), 0.075, "amber", sides=14, bevel=0.01)
        m.rod((0.64, 0, 0), (0.78, 0, 0), 0.055, "iron", 0.10, sides=14, bevel=0.01)
        for length, width, paint in (
            (0.34, 0.105, "furnace"),
            (0.24, 0.070, "furnace_pale"),
            (0.15, 0.04, "lamp_light"),
        ):
            m.rod(
                (0.77, 0, 0.02),
                (0.77 + length * 0.45, 0.02, 0.04),
                width * 0.6,
                paint,
                width,
                sides=12,
                outline=0.5 if paint == "furnace" else 0,
            )
            m.rod(
                (0.765 + length * 0.45, 0.02, 0.04),
                (0.77 + length, 0.06, 0.05),
                width,
                paint,
                0.008,
                sides=12,
                outline=0.5 if paint == "furnace" else 0,
            )


def guard_rifle(m, person):
    """White and gold rifle with a bayonet."""
    with _held(m, person, fists=(-0.18, 0.28)):
        m.box((-0.64, -0.13, -0.05), (-0.24, 0.04, 0.05), "white", 0.03)
        m.box((-0.28, -0.07, -0.06), (0.20, 0.08, 0.06), "navy", 0.02)
        m.box((0.16, -0.05, -0.05), (0.56, 0.05, 0.05), "white", 0.02)
        for x in (-0.26, 0.16, 0.52):
            m.box((x, -0.075, -0.07), (x + 0.05, 0.085, 0.07), "gold", 0.012, outline=0.6)
        m.rod((0.54, 0.02, 0), (0.80, 0.02, 0), 0.036, "steel_dark", sides=10)
        m.prism(
            "z",
            [(0.72, -0.05), (0.74, 0.0), (1.06, 0.01), (0.98, -0.05)],
            (-0.012, 0.02),
            "steel",
            0.008,
            outline=0.7,
        )


def coil_gun(m, person, coils=4, tip=0.10):
    """Gun that throws lightning: copper coils and a bright tip."""
    with _held(m, person, fists=(-0.22, 0.14)):
        m.box((-0.56, -0.11, -0.06), (-0.28, 0.06, 0.06), "roof_dark", 0.03)
        m.box((-0.32, -0.09, -0.08), (0.24, 0.09, 0.08), "steel", 0.03)
        m.box((-0.20, -0.03, 0.075), (0.16, 0.03, 0.095), "energy", **PLAIN)
        m.rod((0.20, 0, 0), (0.80, 0, 0), 0.045, "iron", sides=12)
        for i in range(coils):
            with m.moved((0.32 + i * 0.42 / coils, 0, 0), pitch=math.pi / 2):
                m.torus((0, 0, 0), (0.095, 0.034), "copper", (18, 8), outline=0.7)
        m.ball((0.84, 0, 0), tip, "energy_pale", 14, outline=0.7)
        m.emitter("energy", (0.84, 0, 0))


def heavy_coil_gun(m, person):
    coil_gun(m, person, coils=6, tip=0.13)
