"""Hats, helmets and hoods of the busts, in head coordinates (see busts.py)."""

import math

from models.busts import soft_loop
from solids import PLAIN, SIDES


def helmet(m, paint="uniform", rim="uniform_dark", strap="wood_dark", lenses="energy", worn=True):
    """Steel helmet with rim and strap, and goggles on it if it has lenses."""
    dome = [(0.285, 0.4), (0.292, 0.5), (0.262, 0.63), (0.16, 0.73), (0.01, 0.755)]
    edge = [(0.28, 0.385), (0.318, 0.385), (0.318, 0.43), (0.28, 0.455)]
    band = [(0.302, 0.475), (0.298, 0.525), (0.28, 0.525), (0.28, 0.475)]
    m.lathe((-0.01, 0), dome, paint, 28, 0)
    m.lathe((0.01, 0), edge, rim, 28, 0.01)
    m.lathe((-0.01, 0), band, strap, 28, 0, outline=0.4)
    if lenses:
        goggles(m, 0.46, lenses)
    for side in SIDES if worn else ():
        chin_strap = (0.02, side * 0.222, 0.42), (0.13, side * 0.125, 0.06)
        m.beam(*chin_strap, (0.035, 0.02), strap, 0, outline=0.3)


def goggles(m, z, lens="energy", forward=0.0):
    """Goggles whose lower edge lies at z."""
    for side in SIDES:
        y = side * 0.1
        m.box(
            (0.24 + forward, y - 0.085, z),
            (0.328 + forward, y + 0.085, z + 0.105),
            "iron",
            0.025,
            outline=0.7,
        )
        m.box(
            (0.31 + forward, y - 0.062, z + 0.02),
            (0.335 + forward, y + 0.062, z + 0.085),
            lens,
            **PLAIN
        )


def plain_helmet(m):
    """Helmet without goggles, a leafy net over it."""
    helmet(m, lenses=None)
    rng = m.random
    for _ in range(26):
        a, height = rng.uniform(-1.9, 1.9), rng.uniform(0.48, 0.68)
        r = 0.30 - max(0, height - 0.52) * 0.55
        with m.moved(
            (r * math.cos(a), r * math.sin(a), height), yaw=a, pitch=0.5, roll=rng.uniform(-1, 1)
        ):
            leaf = [(-0.05, 0), (0, 0.03), (0.06, 0), (0, -0.03)]
            m.prism(
                "x",
                leaf,
                (0, 0.02),
                rng.choice(("canvas", "uniform_dark", "green")),
                0,
                outline=0.4,
            )


def side_cap(m, paint="uniform", trim="uniform_dark"):
    """Folded field cap, worn aslant."""
    with m.moved((0, 0.03, 0), roll=-0.10):
        low = soft_loop(0.48, 0.54, 0.40, 0.6)
        m.loft([low, soft_loop(0.49, 0.55, 0.50, 0.6)], trim, 0.015)
        m.loft(
            [
                soft_loop(0.45, 0.51, 0.48, 0.6),
                soft_loop(0.30, 0.50, 0.62, 0.6),
                soft_loop(0.05, 0.42, 0.70, 0.6),
            ],
            paint,
            0.02,
        )
    with m.moved((0.275, 0.02, 0.47), pitch=math.pi / 2):
        m.cylinder((0, 0), (-0.01, 0.025), 0.035, "gold", sides=12, bevel=0.008, outline=0.4)


def peaked_cap(m, crown="uniform", band="red", peak="black", badge="gold"):
    """Officer's cap with a wide crown."""
    m.lathe((-0.01, 0), [(0.268, 0.39), (0.275, 0.50), (0.26, 0.52)], band, 28, 0.01)
    with m.moved((0, 0, 0.50), pitch=-0.14):
        m.lathe(
            (0, 0),
            [(0.27, 0), (0.37, 0.09), (0.375, 0.13), (0.30, 0.17), (0.02, 0.185)],
            crown,
            28,
            0.01,
        )
    brim = [(0.10, 0.255), (0.24, 0.235), (0.34, 0.16), (0.385, 0.06)]
    brim += [(x, -y) for x, y in reversed(brim)]
    with m.moved((0.0, 0, 0.40), pitch=0.22):
        m.prism("z", brim, (0.02, 0.055), peak, 0.012)
    for side in SIDES:
        m.beam(
            (0.285, 0, 0.425), (0.12, side * 0.255, 0.425), (0.03, 0.03), badge, 0.006, outline=0.3
        )
    with m.moved((0.275, 0, 0.54), pitch=math.pi / 2 - 0.3):
        m.cylinder((0, 0), (-0.02, 0.035), 0.062, badge, sides=14, bevel=0.012, outline=0.6)
        m.cylinder((0, 0), (0.03, 0.045), 0.03, "red", sides=10, **PLAIN)


def beret(m, paint="red_dark", badge="gold"):
    """Soft cap pulled to one side."""
    m.lathe((-0.01, 0), [(0.262, 0.40), (0.266, 0.46), (0.25, 0.47)], "black", 26, 0)
    with m.moved((-0.02, -0.05, 0.46), roll=0.24):
        m.lathe(
            (0, 0),
            [(0.25, -0.02), (0.34, 0.05), (0.33, 0.11), (0.20, 0.165), (0.01, 0.175)],
            paint,
            26,
            0,
        )
    with m.moved((0.255, 0.09, 0.51), pitch=math.pi / 2 - 0.2):
        m.cylinder((0, 0), (-0.02, 0.03), 0.052, badge, sides=12, bevel=0.01, outline=0.5)


def padded_helmet(m, paint="rubber", lens="energy"):
    """Tank driver's padded helmet with ear flaps."""
    m.lathe(
        (-0.015, 0),
        [(0.262, 0.36), (0.27, 0.48), (0.235, 0.60), (0.13, 0.68), (0.01, 0.70)],
        paint,
        26,
        0,
    )
    for y in (-0.14, 0, 0.14):
        loops = []
        for i in range(11):
            a = 0.12 + (math.pi - 0.24) * i / 10
            r, w = 0.285 - abs(y) * 0.22, 0.045
            x, z = (r + 0.015) * math.cos(a), 0.42 + (r + 0.02) * math.sin(a)
            xi, zi = r * 0.8 * math.cos(a), 0.42 + r * 0.8 * math.sin(a)
            loops.append([(x, y - w, z), (x, y + w, z), (xi, y + w, zi), (xi, y - w, zi)])
        m.loft(loops, "iron", 0.02, outline=0.6)
    for side in SIDES:
        flap = [(-0.14, 0.42), (0.10, 0.42), (0.12, 0.16), (0.02, 0.04), (-0.12, 0.14)]
        m.prism("y", flap, sorted((side * 0.20, side * 0.27)), paint, 0.025)
        with m.moved((-0.02, side * 0.25, 0.25), roll=-side * math.pi / 2):
            m.cylinder((0, 0), (0, 0.07), 0.085, "iron", sides=16, bevel=0.02, outline=0.7)
    m.lathe(
        (-0.01, 0),
        [(0.29, 0.455), (0.29, 0.50), (0.27, 0.50), (0.27, 0.455)],
        "wood_dark",
        26,
        0,
        outline=0.4,
    )
    goggles(m, 0.43, lens, forward=-0.02)


def hard_shell(m, paint="canvas", lens="energy"):
    """Tank commander's light helmet with a headset."""
    m.lathe(
        (-0.015, 0),
        [(0.275, 0.38), (0.28, 0.50), (0.235, 0.63), (0.13, 0.70), (0.01, 0.715)],
        paint,
        26,
        0,
    )
    m.lathe(
        (-0.01, 0),
        [(0.27, 0.36), (0.295, 0.37), (0.295, 0.41), (0.27, 0.42)],
        "wood_dark",
        26,
        0.008,
    )
    for side in SIDES:
        with m.moved((-0.02, side * 0.225, 0.27), roll=-side * math.pi / 2):
            m.cylinder((0, 0), (0, 0.08), 0.115, "iron", sides=18, bevel=0.025)
            m.cylinder((0, 0), (0.075, 0.09), 0.07, "steel_dark", sides=16, **PLAIN)
    m.pipe(
        [(0.0, 0.27, 0.22), (0.20, 0.24, 0.08), (0.27, 0.10, 0.07)], 0.016, "iron", 8, outline=0.6
    )
    m.ball((0.275, 0.085, 0.075), 0.035, "black", 10, outline=0.5)
    goggles(m, 0.46, lens, forward=-0.02)


def hood(m, paint="canvas_dark", lining="uniform"):
    """Wide hood, open before the face."""

    def ring(x, size, drop=0.0):
        angles = [2 * math.pi * i / 22 for i in range(22)]
        return [
            (x, 0.315 * size * math.sin(a), 0.29 - drop + 0.40 * size * math.cos(a)) for a in angles
        ]

    shell = [
        ring(-0.40, 0.25, 0.06),
        ring(-0.34, 0.62, 0.04),
        ring(-0.20, 0.92, 0.02),
        ring(0.02, 1.0),
        ring(0.20, 0.97),
    ]
    m.loft([*shell, ring(0.20, 0.80), ring(0.0, 0.78)], paint, 0.015, smooth=True, sharp=0.7)
    m.loft(
        [ring(0.15, 1.03), ring(0.225, 1.0), ring(0.225, 0.80), ring(0.15, 0.77)],
        lining,
        0.015,
        closed=True,
        outline=0.7,
    )


def fur_hat(m, paint="wood", fur="wood_dark"):
    """Warm hat with ear flaps tied up."""
    m.lathe((-0.01, 0), [(0.25, 0.40), (0.26, 0.58), (0.20, 0.66), (0.01, 0.68)], paint, 24, 0.02)
    m.lathe(
        (0, 0),
        [(0.27, 0.40), (0.325, 0.41), (0.335, 0.50), (0.30, 0.56), (0.26, 0.55)],
        fur,
        18,
        0.02,
    )
    with m.moved((0.315, 0, 0.485), pitch=math.pi / 2):
        m.cylinder((0, 0), (-0.02, 0.03), 0.05, "gold", sides=12, bevel=0.01, outline=0.5)


def crested_helmet(m, paint="navy", trim="gold", crest="red"):
    """Parade helmet of the guard."""
    helmet(m, paint, trim, trim, lenses=None)
    comb = []
    for i in range(13):
        a = 0.30 + 2.45 * i / 12
        for_r = (0.305, 0.42 + 0.05 * math.sin(a))
        comb.append(
            [
                (r * math.cos(a), y, 0.46 + r * math.sin(a))
                for r, y in (
                    (for_r[0], -0.045),
                    (for_r[1], -0.055),
                    (for_r[1], 0.055),
                    (for_r[0], 0.045),
                )
            ]
        )
    m.loft(comb, crest, 0.015)
    with m.moved((0.30, 0, 0.55), pitch=math.pi / 2 - 0.25):
        m.cylinder((0, 0), (-0.03, 0.03), 0.075, trim, sides=8, bevel=0.012, outline=0.6)
        m.cylinder((0, 0), (0.025, 0.04), 0.036, "energy", sides=10, **PLAIN)


def storm_helmet(m, paint="steel", trim="blue", light="energy_pale"):
    """Closed helmet with one glowing slit."""
    shell = (
        (0.34, 0.38, -0.03, 0.55, 0.05),
        (0.48, 0.54, 0.12, 0.55, 0.02),
        (0.53, 0.58, 0.34, 0.55, 0),
        (0.48, 0.52, 0.52, 0.55, -0.02),
        (0.26, 0.30, 0.64, 0.55, -0.03),
    )
    m.loft([soft_loop(*loop) for loop in shell], paint, 0.03)
    slit = [(-0.20, 0.31), (-0.17, 0.235), (0, 0.205), (0.17, 0.235), (0.20, 0.31), (0, 0.295)]
    m.prism(
        "x",
        [(y * 1.14, 0.26 + (z - 0.26) * 1.7) for y, z in slit],
        (0.20, 0.305),
        "black",
        0.01,
        outline=0,
    )
    m.prism("x", slit, (0.25, 0.318), light, **PLAIN)
    m.box((-0.22, -0.05, 0.52), (0.24, 0.05, 0.665), trim, 0.025, outline=0.7)
    for side in SIDES:
        with m.moved((0.0, side * 0.25, 0.24), roll=-side * math.pi / 2):
            m.cylinder((0, 0), (0, 0.06), 0.095, trim, sides=16, bevel=0.02, outline=0.7)
        m.beam((0.28, side * 0.05, 0.05), (0.22, side * 0.15, 0.11), (0.03, 0.04), "iron", **PLAIN)
