"""The four duel tanks. Forward is +x; the origin lies on the ground under the turret's axis.

They are drawn live in the game, so they are lean: few solids, few sides. Each is told by outline
and accent: heavy broad and amber, laser long and blue, flame with red tanks, acid under a green
dome.
"""

import math

from solids import PLAIN, SIDES, at_height

AXIS = (0, 0)  # of every turret
MUZZLE = 1.33  # units from the axis


def _mirrored(half):
    """Closed outline from its left half."""
    return half + [(x, -y) for x, y in reversed(half)]


def _track(m, y, side, length, width, height, wheels):
    """Rubber loop with raised links on top and at its ends, and road wheels outside."""
    r, loop = height / 2, []
    reach = length / 2 - r
    for end, start in ((1, -math.pi / 2), (-1, math.pi / 2)):
        for i in range(7):
            a = start + math.pi * i / 6
            loop.append((end * reach + r * math.cos(a), r + r * math.sin(a)))
    m.prism("y", loop, (y - width / 2, y + width / 2), "rubber", **{**PLAIN, "outline": 1.0})
    for end in SIDES:
        for a in (-1.05, -0.63, -0.21, 0.21, 0.63, 1.05):
            spot = (end * (reach + r * math.cos(a)), y, r + r * math.sin(a))
            with m.moved(spot, pitch=-a if end > 0 else a):
                m.box((-0.02, -width * 0.52, -0.028), (0.03, width * 0.52, 0.028), "track", **PLAIN)
    for i in range(wheels):
        x = reach * (2 * i / (wheels - 1) - 1)
        near, far = sorted((y + side * width * 0.4, y + side * (width / 2 + 0.03)))
        m.rod(
            (x, near, r * 0.9),
            (x, far, r * 0.9),
            r * 0.70,
            "track",
            sides=12,
            bevel=0.012,
            outline=0,
        )
        m.rod(
            (x, far if side > 0 else near, r * 0.9),
            (x, far + 0.012 if side > 0 else near - 0.012, r * 0.9),
            r * 0.28,
            "iron",
            sides=8,
            outline=0,
        )


def _hull(m, size, nose, deck, skirts):
    """Tracks, armoured body with a sloped front, side skirts, engine slats, lamps.

    `size` = length and width, `nose` = how far the front slope runs back, `deck` = height.
    """
    length, width = size
    half, track = width / 2, 0.26
    for side in SIDES:
        y = side * (half - track / 2 - 0.03)
        _track(m, y, side, length * 0.98, track, 0.38, 5)
        m.box(
            (-length / 2, y - 0.15, 0.36), (length / 2 - 0.05, y + 0.15, 0.42), "tank_paint", 0.02
        )
        step = length * 0.84 / skirts
        for i in range(skirts):
            x = -length * 0.42 + (i + 0.5) * step
            paint = "tank_paint_dark" if i % 2 else "tank_paint"
            m.block((x, side * (half - 0.015), 0.19), (step - 0.02, 0.04, 0.22), paint, 0.015)
        lamp = (length / 2 - 0.13, side * (half - 0.20), 0.41)
        m.block(lamp, (0.10, 0.13, 0.08), "white", 0.015, outline=0.8)
        hook = (length / 2 - 0.07, side * (half - 0.42), 0.22)
        m.block(hook, (0.12, 0.05, 0.09), "iron", 0.012, outline=0.8)
    front, back = length / 2, -length / 2 + 0.03
    body = (
        (back, 0.16),
        (front - 0.20, 0.13),
        (front, 0.32),
        (front - nose, deck),
        (back + 0.12, deck),
        (back, 0.42),
    )
    m.prism("y", body, (-half + track + 0.04, half - track - 0.04), "tank_paint", 0.035)
    hatch = (front - nose - 0.16, 0.0, deck - 0.02)
    m.block(hatch, (0.20, 0.22, 0.045), "tank_paint_dark", 0.015, outline=0.6)
    for i in range(4):  # spare track links on the front slope
        t = 0.42
        spot = (front - nose * t, -0.165 + i * 0.11, 0.32 + (deck - 0.32) * t - 0.03)
        m.block(spot, (0.13, 0.085, 0.05), "iron", 0.012, outline=0)
    m.box(
        (back - 0.02, -0.26, 0.24), (back + 0.04, 0.26, 0.38), "tank_paint_dark", 0.015, outline=0.6
    )
    top = (
        (back + 0.08, 0.40),
        (front - nose + 0.12, 0.40),
        (front - nose - 0.02, deck - 0.01),
        (back + 0.14, deck - 0.01),
    )
    m.prism("y", top, (-half + 0.05, half - 0.05), "tank_paint", 0.03)


def _slats(m, x, half, deck, count=4):
    """Engine grille on the rear deck."""
    for i in range(count):
        left = x + i * 0.095
        m.box((left, -half, deck - 0.02), (left + 0.055, half, deck + 0.035), "iron", **PLAIN)


def _shell(m, half, low, high, top_scale, shift=0.0, paint="tank_paint"):
    """Faceted turret body over the outline whose left half is given."""
    outline = _mirrored(half)
    waist = low + (high - low) * 0.45
    loops = [
        at_height([(x * 0.95, y * 0.95) for x, y in outline], low),
        at_height(outline, waist),
        at_height([(x * top_scale + shift, y * top_scale) for x, y in outline], high),
    ]
    m.loft(loops, paint, 0.03)


def _cupola(m, spot, z, radius=0.14):
    m.cylinder(spot, (z - 0.02, z + 0.07), radius, "tank_paint_dark", sides=14, bevel=0.018)
    m.cylinder(
        spot, (z + 0.06, z + 0.095), radius * 0.62, "tank_paint", sides=12, bevel=0.012, outline=0.5
    )
    for i in range(5):
        a = 2 * math.pi * i / 5 + 0.3
        x, y = spot[0] + radius * math.cos(a), spot[1] + radius * math.sin(a)
        m.block((x, y, z + 0.01), (0.045, 0.045, 0.035), "iron", **PLAIN)


# heavy


def heavy_hull(m):
    """Long and broad, six skirt plates, boxes over the tracks."""
    _hull(m, (2.2, 1.3), nose=0.46, deck=0.55, skirts=5)
    _slats(m, -0.96, 0.30, 0.54)
    for side in SIDES:
        m.block((-0.62, side * 0.50, 0.41), (0.50, 0.20, 0.14), "tank_paint_dark", 0.025)
        m.rod((-1.0, side * 0.40, 0.55), (-1.17, side * 0.40, 0.58), 0.06, "iron", sides=8)


def heavy_turret(m):
    """Broad turret with amber cheeks and a thick gun."""
    m.cylinder(AXIS, (0.53, 0.60), 0.42, "iron", sides=20, **PLAIN)
    _shell(
        m, [(-0.66, -0.36), (-0.46, -0.54), (0.22, -0.55), (0.60, -0.27)], 0.58, 0.88, 0.78, -0.03
    )
    for side in SIDES:
        low = [(0.16, 0.58), (0.66, 0.25), (0.70, 0.28), (0.20, 0.635)]
        high = [(0.10, 0.50), (0.54, 0.20), (0.61, 0.23), (0.16, 0.565)]
        plate = [[(x, side * y, z) for x, y in row] for row, z in ((low, 0.62), (high, 0.84))]
        m.loft(plate, "amber", 0.018)
    m.box((0.48, -0.17, 0.63), (0.76, 0.17, 0.83), "tank_paint_dark", 0.035)
    m.rod((0.70, 0, 0.735), (MUZZLE - 0.12, 0, 0.735), 0.075, "steel_dark", sides=14)
    m.rod((0.74, 0, 0.735), (0.98, 0, 0.735), 0.10, "tank_paint_dark", sides=14)
    m.rod((MUZZLE - 0.19, 0, 0.735), (MUZZLE, 0, 0.735), 0.115, "iron", sides=14)
    m.box((-0.86, -0.36, 0.62), (-0.60, 0.36, 0.78), "tank_paint_dark", 0.03)
    _cupola(m, (-0.16, 0.21), 0.88, 0.16)
    m.cylinder((-0.14, -0.21), (0.86, 0.91), 0.12, "tank_paint_dark", sides=14, bevel=0.015)
    m.rod((-0.16, -0.21, 0.99), (0.36, -0.21, 1.03), 0.030, "iron", sides=6)
    m.block((-0.14, -0.21, 0.90), (0.18, 0.09, 0.10), "iron", 0.012)


# laser


def laser_hull(m):
    """Low wedge with cooling fins at the back."""
    _hull(m, (2.0, 1.1), nose=0.72, deck=0.50, skirts=3)
    for i in range(4):
        x = -0.90 + i * 0.12
        fin = [(x, 0.46), (x + 0.05, 0.46), (x + 0.02, 0.64), (x - 0.03, 0.64)]
        m.prism("y", fin, (-0.34, 0.34), "steel", 0.0, outline=0.8)
    for side in SIDES:
        m.box((-0.60, side * 0.44 - 0.05, 0.41), (0.42, side * 0.44 + 0.05, 0.47), "energy", 0.0)


def laser_turret(m):
    """Narrow arrowhead that carries two rails with blue rings and a lens."""
    m.cylinder(AXIS, (0.48, 0.56), 0.30, "iron", sides=18, **PLAIN)
    _shell(
        m, [(-0.62, -0.16), (-0.34, -0.36), (0.14, -0.32), (0.62, -0.12)], 0.54, 0.80, 0.70, -0.06
    )
    for side in SIDES:
        m.beam(
            (0.28, side * 0.105, 0.70),
            (MUZZLE - 0.10, side * 0.075, 0.71),
            (0.055, 0.10),
            "steel_dark",
        )
        wing = [(-0.62, 0.66), (-0.16, 0.66), (-0.30, 0.96), (-0.62, 0.90)]
        span = sorted((side * 0.235, side * 0.285))
        m.prism("y", wing, span, "blue", 0.012)
    m.rod((0.30, 0, 0.705), (MUZZLE - 0.05, 0, 0.71), 0.05, "energy", sides=10, outline=0)
    for i in range(3):
        x = 0.58 + i * 0.22
        m.rod(
            (x, 0, 0.707), (x + 0.06, 0, 0.707), 0.128 - 0.010 * i, "steel", sides=14, bevel=0.012
        )
    m.rod((MUZZLE - 0.11, 0, 0.71), (MUZZLE - 0.03, 0, 0.71), 0.108, "iron", sides=14)
    m.rod((MUZZLE - 0.04, 0, 0.71), (MUZZLE, 0, 0.71), 0.085, "energy", 0.05, sides=14, bevel=0)
    m.cylinder((-0.22, 0), (0.78, 0.84), 0.16, "steel", sides=14, bevel=0.012)
    m.ball((-0.22, 0, 0.85), 0.115, "energy", 12)


# flame


def flame_hull(m):
    """Short nose, broad rear rack for the fuel."""
    _hull(m, (2.0, 1.2), nose=0.34, deck=0.54, skirts=4)
    m.box((-0.98, -0.42, 0.52), (-0.62, 0.42, 0.60), "iron", 0.02)
    for side in SIDES:
        m.block((0.10, side * 0.47, 0.41), (0.56, 0.17, 0.12), "tank_paint_dark", 0.02)


def flame_turret(m):
    """Stubby turret, three red fuel tanks behind it, wide nozzle."""
    m.cylinder(AXIS, (0.52, 0.60), 0.38, "iron", sides=18, **PLAIN)
    _shell(m, [(-0.30, -0.36), (-0.12, -0.46), (0.26, -0.44), (0.50, -0.22)], 0.58, 0.84, 0.80)
    for y, z, length in ((-0.27, 0.75, 0.62), (0.27, 0.75, 0.62), (0.0, 0.93, 0.56)):
        back, front = -0.92, -0.92 + length
        m.rod((back, y, z), (front, y, z), 0.165, "red", sides=12, bevel=0.035)
        for x in (back + 0.12, front - 0.16):
            m.rod((x, y, z), (x + 0.05, y, z), 0.178, "steel", sides=14, outline=0)
        m.rod((back - 0.05, y, z), (back + 0.01, y, z), 0.06, "steel", sides=10, outline=0.8)
    m.box((0.36, -0.15, 0.62), (0.62, 0.15, 0.82), "tank_paint_dark", 0.03)
    m.rod((0.56, 0, 0.72), (MUZZLE - 0.22, 0, 0.72), 0.085, "steel_dark", sides=14)
    m.rod((0.66, 0, 0.72), (0.76, 0, 0.72), 0.125, "red", sides=14)
    m.rod((MUZZLE - 0.26, 0, 0.72), (MUZZLE, 0, 0.72), 0.10, "iron", end_radius=0.17, sides=14)
    for side in SIDES:
        hose = [(-0.34, side * 0.27, 0.88), (0.10, side * 0.34, 0.88), (0.40, side * 0.12, 0.85)]
        m.pipe([*hose, (0.62, side * 0.08, 0.76)], 0.033, "red", sides=6, outline=0.7)
    _cupola(m, (0.06, 0.0), 0.84, 0.13)


# acid


def acid_hull(m):
    """Rounded flanks with a pair of green canisters on each side."""
    _hull(m, (2.0, 1.16), nose=0.50, deck=0.52, skirts=4)
    _slats(m, -0.90, 0.26, 0.51)
    for side in SIDES:
        m.rod(
            (-0.58, side * 0.47, 0.50),
            (0.10, side * 0.47, 0.50),
            0.085,
            "green",
            sides=14,
            bevel=0.02,
        )


def acid_turret(m):
    """Round turret under a great green dome, with a bell-mouthed sprayer."""
    m.cylinder(AXIS, (0.50, 0.58), 0.44, "iron", sides=20, **PLAIN)
    m.lathe(
        (-0.08, 0),
        [(0.46, 0.56), (0.52, 0.66), (0.44, 0.76)],
        "tank_paint",
        12,
        0.025,
        smooth=False,
    )
    dome = [(0.38, 0.74), (0.38, 0.86), (0.31, 1.02), (0.17, 1.13), (0.03, 1.16)]
    m.lathe((-0.08, 0), dome, "green", 14, 0)
    for yaw in (0.0, math.pi / 2):
        with m.moved((-0.08, 0, 0), yaw=yaw):
            arc = [(r + 0.02, z + 0.01) for r, z in dome[:-1]] + [(0.0, 1.18)]
            arc += [(-r, z) for r, z in reversed(arc[:-1])]
            inner = [(r * 0.86, z - 0.04) for r, z in arc]
            m.prism("y", arc + inner[::-1], (-0.025, 0.025), "steel", 0, outline=0)
    m.cylinder((-0.08, 0), (0.73, 0.79), 0.42, "steel", sides=14, bevel=0)
    m.box((0.30, -0.15, 0.60), (0.58, 0.15, 0.78), "tank_paint_dark", 0.03)
    m.rod((0.54, 0, 0.69), (MUZZLE - 0.20, 0, 0.69), 0.07, "steel_dark", sides=14)
    m.rod((0.70, 0, 0.69), (0.94, 0, 0.69), 0.115, "green", sides=14)
    m.rod((MUZZLE - 0.24, 0, 0.69), (MUZZLE, 0, 0.69), 0.075, "iron", end_radius=0.15, sides=14)


DUEL_TANKS = {
    "heavy": (heavy_hull, heavy_turret),
    "laser": (laser_hull, laser_turret),
    "flame": (flame_hull, flame_turret),
    "acid": (acid_hull, acid_turret),
}


def duel_tank(m, name):
    """The whole tank, for its picture."""
    for draw in DUEL_TANKS[name]:
        draw(m)
