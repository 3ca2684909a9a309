"""The ten ranks of tanks on tile pictures, from the armoured car to the rolling fortress.

Forward is +x. Colours of the ranks come from the tile's repaint, so all are drawn in tank paint.
"""

import math

from models.vehicles import storm_tank, tank, track, wheel
from solids import PLAIN, SIDES, at_height

BODY, DARK, PALE = "tank_paint", "tank_paint_dark", "tank_paint_light"


def hull(m, reach=1.05, half=0.62, deck=0.56, wheels=6, skirts=5, nose=0.0):
    """Tracks, sloped body, mudguards, lamps; `reach` = half its length, `half` = half its width."""
    gauge = half - 0.135
    for side in SIDES:
        y = side * gauge
        track(m, y, side, length=2 * reach + 0.04, wheels=wheels, height=deck * 0.72)
        m.box((-reach - 0.02, y - 0.17, deck - 0.19), (reach, y + 0.17, deck - 0.13), BODY, 0.02)
        for i in range(skirts):
            x = (2 * reach - 0.15) * ((i + 0.5) / skirts - 0.5)
            size = ((2 * reach - 0.15) / skirts - 0.03, 0.04, deck * 0.42)
            m.block(
                (x, side * (gauge + 0.17), deck * 0.36),
                size,
                DARK if i % 2 else BODY,
                0.018,
                outline=0.5,
            )
        m.block(
            (reach - 0.09, side * (gauge - 0.05), deck - 0.14),
            (0.08, 0.12, 0.10),
            "iron",
            0.015,
            outline=0.5,
        )
        m.block(
            (reach - 0.05, side * (gauge - 0.05), deck - 0.12),
            (0.04, 0.09, 0.06),
            "lamp_light",
            **PLAIN
        )
        m.rod(
            (-reach + 0.06, side * 0.3, deck),
            (-reach - 0.12, side * 0.3, deck),
            0.055,
            "iron",
            sides=10,
            outline=0.7,
        )
    side_view = [(-reach + 0.06, 0.16), (reach - 0.2, 0.14), (reach + 0.04 + nose, deck * 0.6)]
    side_view += [(reach * 0.58, deck - 0.02), (-reach + 0.14, deck - 0.02), (-reach, deck * 0.78)]
    m.prism("y", side_view, (-gauge + 0.12, gauge - 0.12), BODY, 0.04)
    plate = [
        (-reach + 0.1, deck - 0.14),
        (reach * 0.72, deck - 0.14),
        (reach * 0.58, deck),
        (-reach + 0.12, deck),
    ]
    m.prism("y", plate, (-half + 0.05, half - 0.05), BODY, 0.03)
    for i in range(4):
        x = -reach + 0.17 + i * 0.085
        m.box(
            (x, -gauge * 0.62, deck - 0.01),
            (x + 0.05, gauge * 0.62, deck + 0.035),
            "iron",
            0.008,
            outline=0,
        )


def turret(m, at=(0, 0, 0.56), size=(0.60, 0.50, 0.30), slope=0.80, paint=BODY, cheeks=None):
    """Faceted turret on a ring; size = half length, half width, height."""
    (length, width, height) = size
    half = [(-1.0, -0.62), (-0.72, -1), (0.34, -1), (0.95, -0.48)]
    outline = [(x * length, y * width) for x, y in half]
    outline += [(x, -y) for x, y in reversed(outline)]
    top = [(x * slope - 0.04 * length, y * slope) for x, y in outline]
    with m.moved(at):
        m.cylinder(
            (0, 0),
            (-0.03, 0.05),
            min(length, width) * 0.84,
            "iron",
            sides=24,
            bevel=0.01,
            outline=0.5,
        )
        foot = [(x * 0.95, y * 0.95) for x, y in outline]
        m.loft(
            [at_height(foot, 0.04), at_height(outline, height * 0.48), at_height(top, height)],
            paint,
        )
        if cheeks:
            for side in SIDES:
                low = [(0.24, 1.02), (1.00, 0.46), (1.04, 0.52), (0.30, 1.10)]
                high = [(0.20, 0.92), (0.84, 0.42), (0.92, 0.46), (0.26, 1.02)]
                rows = ((low, height * 0.16), (high, height * 0.80))
                loops = [[(x * length, side * y * width, z) for x, y in row] for row, z in rows]
                m.loft(loops, cheeks, 0.02, outline=0.7)


def barrel(m, start, length, radius, lift=0.0, brake=1.5, sleeve=True, paint="steel_dark"):
    """Gun that points forward from its mantlet, raised by `lift` radians."""
    with m.moved(start, pitch=-lift):
        m.box((-0.12, -radius * 2.4, -radius * 1.7), (0.10, radius * 2.4, radius * 1.7), DARK, 0.03)
        m.rod((0, 0, 0), (length, 0, 0), radius, paint, sides=16)
        if sleeve:
            m.rod((0.08, 0, 0), (length * 0.40, 0, 0), radius * 1.35, DARK, sides=16, bevel=0.01)
            m.rod(
                (length * 0.62, 0, 0),
                (length * 0.72, 0, 0),
                radius * 1.35,
                paint,
                sides=14,
                bevel=0.01,
            )
        tip = length - radius * 2.2
        m.rod((tip, 0, 0), (length, 0, 0), radius * brake, "iron", sides=16, bevel=0.012)
        m.rod(
            (length - 0.005, 0, 0),
            (length + 0.008, 0, 0),
            radius * 0.85,
            "black",
            sides=14,
            outline=0,
        )


def hatch(m, at, radius=0.14):
    """Commander's cupola with lit vision blocks."""
    x, y, z = at
    m.cylinder((x, y), (z - 0.02, z + 0.08), radius, DARK, bevel=0.02)
    m.cylinder((x, y), (z + 0.07, z + 0.105), radius * 0.7, PALE, bevel=0.015, outline=0.4)
    for i in range(6):
        a = i * math.pi / 3
        spot = (x + radius * 1.02 * math.cos(a), y + radius * 1.02 * math.sin(a), z + 0.015)
        m.block(spot, (0.05, 0.05, 0.04), "energy", **PLAIN)


def machine_gun(m, at, length=0.34):
    x, y, z = at
    m.block((x, y, z - 0.04), (0.18, 0.09, 0.10), "iron", 0.015, outline=0.7)
    m.rod((x, y, z + 0.03), (x + length, y, z + 0.05), 0.026, "iron", outline=0.7)


def aerial(m, at, height=0.6):
    x, y, z = at
    m.rod(at, (x - 0.06, y, z + height), 0.018, "iron", outline=0.6)


def stowage(m, at, bags=3, width=0.5):
    """Basket with rolled canvas behind a turret."""
    x, y, z = at
    m.box((x - 0.12, y - width / 2, z), (x + 0.12, y + width / 2, z + 0.14), DARK, 0.03)
    for i in range(bags):
        m.sandbag(
            (x, y + width * ((i + 0.5) / bags - 0.5), z + 0.12),
            math.pi / 2,
            (width / bags * 0.95, 0.19, 0.11),
            "sandbag",
        )


def hedgehog(m):
    """Armoured car with wire-cutter spikes round its nose."""
    for x in (0.56, -0.56):
        for side in SIDES:
            wheel(m, (x, side * 0.44, 0.24), 0.24, 0.20, side, hub=DARK)
            m.prism(
                "y",
                [(x - 0.30, 0.34), (x - 0.22, 0.50), (x + 0.22, 0.50), (x + 0.30, 0.34)],
                sorted((side * 0.34, side * 0.56)),
                DARK,
                0.02,
            )
    side_view = [
        (-0.90, 0.26),
        (0.80, 0.24),
        (1.00, 0.42),
        (0.42, 0.74),
        (-0.72, 0.74),
        (-0.96, 0.52),
    ]
    m.prism("y", side_view, (-0.36, 0.36), BODY, 0.04)
    for side in SIDES:
        m.wall_box("y", 0.36, (0.24, 0.40), (0.56, 0.64), (-0.02, 0.02), "black", **PLAIN)
        m.block((0.86, side * 0.26, 0.36), (0.10, 0.12, 0.10), "lamp_light", 0.015, outline=0.6)
    m.prism(
        "y",
        [(0.52, 0.63), (0.70, 0.535), (0.74, 0.57), (0.56, 0.67)],
        (-0.24, 0.24),
        "glass",
        0.01,
        outline=0.4,
    )
    for i in range(7):
        y = -0.42 + i * 0.14
        m.rod((0.84, y, 0.30), (1.24, y * 1.25, 0.50), 0.045, "white", 0.006, sides=8, outline=0.8)
    turret(m, (-0.12, 0, 0.76), (0.36, 0.31, 0.26))
    barrel(m, (0.16, 0, 0.90), 0.62, 0.035, brake=1.3, sleeve=False)
    hatch(m, (-0.20, 0.0, 1.02), 0.11)
    aerial(m, (-0.62, -0.26, 0.74), 0.62)
    m.block((-0.70, 0.0, 0.74), (0.24, 0.44, 0.10), "sandbag", 0.04, outline=0.8)


def _light_hull(m, reach=0.80, deck=0.46):
    """Narrow body between tracks without guards: large wheels with bright hubs stand free."""
    for side in SIDES:
        track(m, side * 0.36, side, length=2 * reach, width=0.22, wheels=2)
        for i in range(4):
            wheel(m, (0.40 * i - 0.60, side * 0.48, 0.20), 0.19, 0.10, side, hub=PALE)
        lamp = (reach - 0.06, side * 0.19, 0.30), (0.09, 0.09, 0.08)
        m.block(*lamp, "lamp_light", 0.015, outline=0.6)
    side_view = [(-reach + 0.04, 0.16), (reach - 0.14, 0.14), (reach + 0.10, 0.30)]
    side_view += [(0.40, deck), (-reach + 0.10, deck), (-reach, 0.36)]
    m.prism("y", side_view, (-0.27, 0.27), BODY, 0.04)
    m.box((-0.62, -0.40, deck - 0.06), (0.34, 0.40, deck + 0.02), BODY, 0.025)


def lynx(m):
    """Light tank: small, narrow, on four large bare wheels; a thin gun and two tufted aerials."""
    _light_hull(m)
    turret(m, (-0.06, 0, 0.48), (0.44, 0.36, 0.25), slope=0.70)
    barrel(m, (0.30, 0, 0.62), 0.78, 0.038, brake=1.4, sleeve=False)
    hatch(m, (-0.12, 0.06, 0.73), 0.12)
    for side in SIDES:
        aerial(m, (-0.36, side * 0.26, 0.64), 0.58)
        m.rod(
            (-0.41, side * 0.26, 1.14),
            (-0.425, side * 0.26, 1.26),
            0.04,
            "red",
            0.008,
            sides=8,
            outline=0.7,
        )
    m.box((-0.84, -0.26, 0.47), (-0.62, 0.26, 0.58), "sandbag", 0.04)


def wolf(m):
    """Medium tank with a low wedge of a turret."""
    hull(m, reach=0.98, half=0.58, deck=0.52, wheels=5, skirts=0, nose=0.10)
    turret(m, (0.10, 0, 0.52), (0.62, 0.46, 0.32), slope=0.62, cheeks="sandbag")
    barrel(m, (0.62, 0, 0.68), 0.84, 0.060, brake=1.6)
    hatch(m, (0.00, 0.12, 0.84), 0.13)
    machine_gun(m, (0.04, -0.14, 0.89))
    stowage(m, (-0.68, 0, 0.56), 3, 0.5)
    aerial(m, (-0.48, -0.28, 0.72), 0.58)


def skirted_wolf(m):
    """The same for icons, where it has to stand out from the lynx: long side skirts."""
    wolf(m)
    for side in SIDES:
        skirt = [(-0.96, 0.16), (0.80, 0.16), (0.98, 0.30), (0.98, 0.42), (-0.96, 0.42)]
        m.prism("y", skirt, sorted((side * 0.60, side * 0.66)), DARK, 0.02)
        for x in (-0.62, -0.10, 0.42):
            m.block((x, side * 0.67, 0.20), (0.34, 0.04, 0.17), "sandbag", 0.02, outline=0.6)


def boar(m):
    """Assault tank: casemate, short thick gun and two ram tusks."""
    hull(m, reach=1.02, half=0.62, deck=0.54, skirts=4)
    low = [(-0.72, -0.50), (0.62, -0.50), (0.62, 0.50), (-0.72, 0.50)]
    high = [(-0.58, -0.38), (0.26, -0.38), (0.26, 0.38), (-0.58, 0.38)]
    m.loft([at_height(low, 0.52), at_height(high, 0.98)], BODY, 0.045)
    m.prism(
        "y",
        [(0.58, 0.56), (0.66, 0.56), (0.34, 0.94), (0.26, 0.94)],
        (-0.34, 0.34),
        "amber",
        0.02,
        outline=0.7,
    )
    with m.moved((0.50, 0, 0.74)):
        m.ball((0, 0, 0), 0.21, DARK, 18)
    barrel(m, (0.58, 0, 0.74), 0.52, 0.115, brake=1.22, sleeve=False)
    for side in SIDES:
        m.prism(
            "y",
            [(0.94, 0.10), (1.14, 0.10), (1.40, 0.44), (1.06, 0.34)],
            sorted((side * 0.34, side * 0.46)),
            "steel",
            0.025,
        )
        m.block((-0.12, side * 0.44, 0.66), (0.34, 0.07, 0.18), DARK, 0.02, outline=0.6)
    m.box((0.96, -0.50, 0.12), (1.08, 0.50, 0.30), "steel_dark", 0.025)
    hatch(m, (-0.26, 0.14, 0.97), 0.13)
    machine_gun(m, (-0.16, -0.18, 1.03))
    aerial(m, (-0.54, -0.30, 0.94), 0.5)
    stowage(m, (-0.82, 0, 0.55), 3, 0.6)


def hammer(m):
    """Broad turret with two barrels side by side."""
    hull(m, reach=1.08, half=0.66, deck=0.56)
    turret(m, (-0.04, 0, 0.56), (0.66, 0.56, 0.31), cheeks="amber")
    m.box((0.46, -0.36, 0.62), (0.74, 0.36, 0.84), DARK, 0.04)
    for side in SIDES:
        barrel(m, (0.66, side * 0.185, 0.74), 0.92, 0.062, brake=1.5)
    hatch(m, (-0.16, 0.24, 0.87), 0.15)
    hatch(m, (-0.16, -0.22, 0.87), 0.12)
    machine_gun(m, (0.02, -0.22, 1.0))
    stowage(m, (-0.80, 0, 0.64), 4, 0.72)
    aerial(m, (-0.56, -0.38, 0.80), 0.62)


def high_hammer(m):
    """The same for icons, where it has to stand out: a high dark turret, longer barrels."""
    hull(m, reach=1.08, half=0.66, deck=0.56)
    m.cut_block((-0.62, -0.50, 0.50, 0.50), (0.54, 0.76), BODY, cut=0.18, lean=0.04)
    turret(m, (-0.04, 0, 0.76), (0.68, 0.56, 0.42), paint=DARK, cheeks="amber")
    m.box((0.44, -0.38, 0.86), (0.72, 0.38, 1.12), BODY, 0.04)
    for side in SIDES:
        barrel(m, (0.66, side * 0.21, 0.99), 1.12, 0.070, lift=0.17, brake=1.6)
    hatch(m, (-0.16, 0.24, 1.18), 0.15)
    hatch(m, (-0.16, -0.22, 1.18), 0.12)
    stowage(m, (-0.80, 0, 0.86), 4, 0.72)
    aerial(m, (-0.56, -0.38, 1.02), 0.62)


def bastion(m):
    """Siege tank: a tall armoured tower with a huge mortar and a blade in front."""
    hull(m, reach=1.12, half=0.68, deck=0.58)
    blade = [(1.10, 0.06), (1.26, 0.02), (1.34, 0.20), (1.28, 0.42), (1.18, 0.42), (1.22, 0.20)]
    m.prism("y", blade, (-0.70, 0.70), "steel", 0.025)
    for side in SIDES:
        m.beam((0.86, side * 0.5, 0.30), (1.16, side * 0.5, 0.24), (0.09, 0.09), "iron", 0.015)
    m.cut_block((-0.70, -0.56, 0.52, 0.56), (0.58, 0.86), BODY, cut=0.18, lean=0.05)
    m.cut_block((-0.62, -0.46, 0.40, 0.46), (0.86, 1.16), BODY, cut=0.16, lean=0.07)
    m.cut_block((-0.72, -0.58, 0.54, 0.58), (0.82, 0.89), DARK, cut=0.18, bevel=0.02)
    for y in (-0.20, 0.20):
        m.wall_box("y", 0.42, (-0.42, -0.18), (0.97, 1.04), (-0.04, 0.03), "energy", **PLAIN)
        m.wall_box(
            "x",
            0.34,
            (y * 1.5 - 0.06, y * 1.5 + 0.06),
            (0.98, 1.04),
            (-0.04, 0.04),
            "energy",
            **PLAIN
        )
    with m.moved((0.30, 0, 0.96)):
        m.ball((0, 0, 0), 0.24, DARK, 18)
    barrel(m, (0.38, 0, 0.98), 0.74, 0.155, lift=0.46, brake=1.22, sleeve=False)
    for side in SIDES:
        m.rod((0.34, side * 0.30, 0.82), (0.80, side * 0.16, 1.10), 0.045, "steel", sides=10)
    hatch(m, (-0.34, 0.16, 1.16), 0.15)
    m.dish((-0.38, -0.24, 1.14), 0.15, yaw=0.2, tilt=0.9, post=0.12)
    stowage(m, (-0.86, 0, 0.58), 4, 0.8)


def _two_tracks(m, side, place, **size):
    """One behind the other on one side of a giant."""
    for x in (-place[0], place[0]):
        with m.moved((x, side * place[1], 0)):
            track(m, 0, side, wheels=4, **size)


def cliff(m):
    """Super-heavy tank on four tracks with a second turret on its bow."""
    for side in SIDES:
        _two_tracks(m, side, (0.74, 0.60), length=1.34, width=0.34, height=0.48)
        m.box((-1.46, side * 0.60 - 0.20, 0.46), (1.46, side * 0.60 + 0.20, 0.54), BODY, 0.025)
        for i in range(6):
            m.block(
                (-1.16 + i * 0.465, side * 0.80, 0.26),
                (0.42, 0.05, 0.28),
                BODY if i % 2 else DARK,
                0.02,
                outline=0.6,
            )
        m.block((1.36, side * 0.52, 0.52), (0.10, 0.14, 0.10), "lamp_light", 0.015, outline=0.6)
    m.prism(
        "y",
        [(-1.36, 0.2), (1.28, 0.18), (1.52, 0.44), (1.20, 0.70), (-1.30, 0.70), (-1.46, 0.56)],
        (-0.46, 0.46),
        BODY,
        0.045,
    )
    m.cut_block((-1.26, -0.70, 1.04, 0.70), (0.52, 0.74), BODY, cut=0.16, lean=0.04)
    turret(m, (-0.34, 0, 0.74), (0.78, 0.62, 0.38), cheeks="gold")
    barrel(m, (0.30, 0, 0.95), 1.22, 0.095, brake=1.5)
    turret(m, (0.82, 0, 0.72), (0.28, 0.24, 0.18))
    barrel(m, (1.02, 0, 0.81), 0.42, 0.035, brake=1.3, sleeve=False)
    m.cut_block((-0.86, -0.34, -0.10, 0.34), (1.10, 1.26), "blue_dark", cut=0.12, lean=0.04)
    hatch(m, (-0.34, 0.12, 1.26), 0.14)
    machine_gun(m, (-0.30, -0.20, 1.32), 0.36)
    for side in SIDES:
        m.block((-0.92, side * 0.46, 0.74), (0.44, 0.26, 0.14), DARK, 0.03)
    aerial(m, (-0.98, -0.4, 1.0), 0.7)
    stowage(m, (-1.20, 0, 0.82), 4, 0.8)


def titan(m):
    """Fortress tank: stepped citadel with three gun turrets, storm coil and flag."""
    for side in SIDES:
        _two_tracks(m, side, (0.80, 0.74), length=1.48, width=0.40, height=0.52)
        m.box((-1.60, side * 0.74 - 0.24, 0.50), (1.60, side * 0.74 + 0.24, 0.60), DARK, 0.03)
        for i in range(6):
            m.block(
                (-1.30 + i * 0.52, side * 0.975, 0.24), (0.47, 0.06, 0.34), BODY, 0.025, outline=0.7
            )
            m.block(
                (-1.30 + i * 0.52, side * 1.0, 0.46), (0.47, 0.05, 0.05), "gold", 0.012, outline=0.4
            )
    m.cut_block((-1.56, -0.92, 1.46, 0.92), (0.44, 0.82), BODY, cut=0.34, lean=0.06, bevel=0.045)
    m.parapet((-1.53, -0.89, 1.43, 0.89), (0.80, 0.92), PALE, cut=0.33, width=0.09)
    m.cut_block((-1.20, -0.62, 0.42, 0.62), (0.80, 1.22), BODY, cut=0.24, lean=0.07, bevel=0.04)
    m.parapet((-1.15, -0.57, 0.37, 0.57), (1.20, 1.30), PALE, cut=0.22, width=0.08)
    m.wall_box("y", 0.575, (-0.86, 0.02), (0.98, 1.07), (-0.04, 0.03), "energy", **PLAIN)
    m.wall_box("x", 0.365, (-0.30, 0.30), (0.98, 1.07), (-0.04, 0.03), "energy", **PLAIN)
    turret(m, (-0.34, 0, 1.22), (0.56, 0.44, 0.34), cheeks="gold")
    for side in SIDES:
        barrel(m, (0.14, side * 0.13, 1.40), 1.10, 0.070, lift=0.05, brake=1.5)
        turret(m, (0.92, side * 0.46, 0.82), (0.33, 0.27, 0.22))
        barrel(m, (1.14, side * 0.46, 0.94), 0.62, 0.045, brake=1.4)
    tower = (-0.98, 0.0)
    m.cylinder(tower, (1.20, 1.48), 0.17, DARK, sides=18, bevel=0.02)
    m.cylinder(tower, (1.44, 1.86), 0.065, "iron", sides=12)
    for i in range(4):
        m.torus(
            (*tower, 1.54 + i * 0.085), (0.145 - 0.018 * i, 0.036), "copper", (20, 8), outline=0.8
        )
    m.ball((*tower, 1.94), 0.115, "energy_pale", 16)
    m.emitter("energy", (*tower, 1.94))
    hatch(m, (-0.42, 0.14, 1.56), 0.13)


RANKS = (
    hedgehog, lynx, skirted_wolf, tank, boar, high_hammer, storm_tank, bastion, cliff, titan,
)  # fmt: skip
