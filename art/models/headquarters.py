"""Where the base is led from: headquarters and staff bunker."""

import math

from solids import PLAIN


def hq(m):
    """Headquarters: three armoured steps, command cabin with a dish, flag and gun post."""
    _hq_ground_floor(m)
    _hq_entrances(m)
    _hq_middle_floor(m)
    _hq_command_cabin(m)
    _hq_roof_gear(m)
    _hq_terrace(m)
    if m.tier >= 1:
        _hq_armour(m)
        _hq_tower(m, (4.14, 0.86))
    if m.tier == 2:
        _hq_tower(m, (0.86, 4.14))
        _hq_lights(m)


def _hq_ground_floor(m):
    """Plinth and lower hall with cut corners, buttresses and gun slits."""
    m.cut_block(
        (0.10, 0.10, 4.90, 4.90), (0, 0.16), "concrete_dark", cut=0.55, lean=0.05, bevel=0.04
    )
    m.cut_block((0.32, 0.32, 4.68, 4.68), (0.14, 0.86), "wall", cut=0.62, lean=0.10, bevel=0.045)
    m.cut_block((0.36, 0.36, 4.64, 4.64), (0.72, 0.84), "red", cut=0.60, bevel=0.02)
    m.cut_block((0.30, 0.30, 4.70, 4.70), (0.84, 0.97), "wall_dark", cut=0.62)
    m.parapet((0.30, 0.30, 4.70, 4.70), (0.95, 1.06), "white", cut=0.62, width=0.16)
    m.cut_block((0.46, 0.46, 4.54, 4.54), (0.95, 0.985), "roof", cut=0.56, **PLAIN)
    m.roof_ribs((0.70, 0.55, 4.40, 4.45), 0.985, 11, paint="roof_light")
    for u in (1.05, 1.75, 3.25, 3.95):
        options = {"paint": "wall_dark", "bevel": 0.03}
        m.tapered_box((u - 0.1, 4.5, 0.14), (u + 0.1, 4.84, 0.74), inset=(0.02, 0.06), **options)
        m.tapered_box((4.5, u - 0.1, 0.14), (4.84, u + 0.1, 0.74), inset=(0.06, 0.02), **options)
    for along in ((0.95, 1.7), (3.3, 4.0)):
        m.bare_bricks("y", 4.60, along, (0.2, 0.62), 5)
        m.bare_bricks("x", 4.60, along, (0.2, 0.62), 5)
    for u in (1.40, 3.60):
        m.window_slit("y", 4.61, (u - 0.13, u + 0.13), 0.42)
        m.window_slit("x", 4.61, (u - 0.13, u + 0.13), 0.42)
    with _near_corner(m):
        m.window_slit("x", 0, (-0.24, 0.24), 0.42)


def _near_corner(m):
    """Frame on the cut corner that looks to the viewer: its "x" wall lies at 0."""
    return m.moved((4.32, 4.32, 0), yaw=math.pi / 4)


def _hq_entrances(m):
    """Double door under a canopy toward +y, roller gate toward +x."""
    m.box((1.95, 4.40, 0.14), (3.05, 4.86, 0.80), "wall_dark", 0.05)
    m.wall_box("y", 4.86, (2.12, 2.88), (0.14, 0.62), (-0.06, 0.02), "iron", outline=0)
    for u in (2.16, 2.52):
        m.wall_box("y", 4.86, (u, u + 0.32), (0.14, 0.57), (0, 0.045), "steel_dark", outline=0)
        pane = (u + 0.07, u + 0.25), (0.34, 0.46), (0.03, 0.055)
        m.wall_box("y", 4.86, *pane, "window_light", **PLAIN)
    m.wall_box("y", 4.86, (1.88, 3.12), (0.70, 0.80), (-0.3, 0.14), "red")
    m.wall_box("y", 4.86, (1.84, 3.16), (0.79, 0.87), (-0.3, 0.17), "white")
    for x in (1.70, 3.30):
        m.block((x, 4.88, 0), (0.2, 0.2, 0.40), "concrete", 0.03)
        m.ball((x, 4.88, 0.46), 0.075, "lamp_light", 12, outline=0.7)
        m.emitter("lamp", (x, 4.88, 0.46))

    m.box((4.40, 1.95, 0.14), (4.84, 3.05, 0.78), "wall_dark", 0.05)
    m.roller_gate("x", 4.84, (2.10, 2.90), (0.10, 0.60))
    m.wall_box("x", 4.84, (1.88, 3.12), (0.74, 0.84), (-0.3, 0.10), "white")


def _hq_middle_floor(m):
    """Second step with lit windows and a landing mark on its roof."""
    m.cut_block((0.72, 0.62, 4.02, 3.92), (0.97, 1.46), "wall", cut=0.66, lean=0.06, bevel=0.045)
    m.cut_block((0.77, 0.67, 3.97, 3.87), (1.34, 1.44), "red", cut=0.64, bevel=0.02)
    m.cut_block((0.69, 0.59, 4.05, 3.95), (1.43, 1.54), "wall_dark", cut=0.66, bevel=0.03)
    m.parapet((0.69, 0.59, 4.05, 3.95), (1.52, 1.62), "white", cut=0.66, width=0.14)
    m.cut_block((0.83, 0.73, 3.91, 3.81), (1.52, 1.55), "roof", cut=0.60, **PLAIN)
    for i in range(4):
        m.window("y", 3.89, (1.60 + i * 0.52, 1.09), (0.30, 0.17))
        m.window("x", 3.99, (1.42 + i * 0.52, 1.09), (0.30, 0.17))
    m.bare_bricks("y", 3.87, (1.3, 3.5), (1.0, 1.3), 7)
    m.bare_bricks("x", 3.97, (1.2, 3.3), (1.0, 1.3), 7)
    m.roof_patches((1.0, 2.9, 2.2, 3.7), 1.55, 3)

    ring = [(0.40, 1.545), (0.40, 1.565), (0.33, 1.565), (0.33, 1.545)]
    m.lathe((3.22, 3.10), ring, "white", 28, **PLAIN)
    m.cylinder((3.22, 3.10), (1.545, 1.560), 0.20, "amber", sides=24, **PLAIN)
    m.cylinder((3.22, 3.10), (1.550, 1.568), 0.13, "roof", sides=24, **PLAIN)


def _hq_command_cabin(m):
    """Cabin with a band of blue glass; dish and masts on top."""
    m.cut_block((1.10, 0.92, 2.88, 2.70), (1.52, 1.74), "wall_dark", cut=0.38, lean=0.02)
    m.cut_block((1.07, 0.89, 2.91, 2.73), (1.72, 1.98), "iron", cut=0.38, lean=-0.05, bevel=0.02)
    m.cut_block((1.04, 0.86, 2.94, 2.76), (1.77, 1.93), "energy", cut=0.40, lean=-0.035, **PLAIN)
    for side, plane, first in (("y", 2.76, 1.55), ("x", 2.94, 1.37)):
        for u in (first, first + 0.44, first + 0.88):
            bar = (u - 0.03, u + 0.03), (1.72, 1.98), (-0.03, 0.07)
            m.wall_box(side, plane, *bar, "iron", **PLAIN)
    m.cut_block((0.92, 0.74, 3.06, 2.88), (1.97, 2.09), "white", cut=0.46, lean=0.03)
    m.cut_block((1.05, 0.87, 2.93, 2.75), (2.08, 2.12), "roof", cut=0.42, bevel=0.01, outline=0)
    m.dish((2.36, 2.16, 2.11), 0.52, yaw=2.2, tilt=0.75, post=0.2)
    if m.tier == 0:
        m.mast((1.32, 1.15, 2.11), 1.0)
        m.rod((1.72, 1.05, 2.11), (1.72, 1.05, 2.72), 0.028, "steel", outline=0.7)
        m.rod((1.95, 1.02, 2.11), (1.95, 1.02, 2.52), 0.028, "steel", outline=0.7)
    else:
        m.lattice_mast((1.36, 1.20, 2.11), 0.55 + 0.40 * m.tier, dishes=m.tier)
    if m.tier == 2:
        m.radome((1.46, 2.24, 2.10), 0.24)
    else:
        m.cooler((1.38, 2.30, 2.11), (0.30, 0.26, 0.16))
    m.box((1.70, 1.25, 2.11), (2.20, 1.55, 2.22), "steel", 0.03)


def _hq_roof_gear(m):
    """Coolers, vents, a skylight and pipes on the middle roof."""
    m.cooler((3.42, 1.25, 1.55), (0.44, 0.38, 0.26))
    m.cooler((3.42, 1.80, 1.55), (0.44, 0.38, 0.26))
    m.cooler((1.30, 3.25, 1.55), (0.44, 0.36, 0.24))
    for x, y in ((3.52, 2.26), (1.78, 3.30)):
        m.vent((x, y, 1.55))
    m.vent((2.04, 3.30, 1.55), 0.075, 0.20)
    m.box((2.24, 3.12, 1.54), (2.72, 3.55, 1.62), "white", 0.02, outline=0.6)
    m.box((2.29, 3.17, 1.60), (2.67, 3.50, 1.635), "window_light", **PLAIN)
    m.box((2.465, 3.17, 1.60), (2.495, 3.50, 1.65), "iron", **PLAIN)
    for y, paint in ((1.20, "steel"), (1.42, "copper")):
        m.pipe([(4.02, y, 1.2), (4.28, y, 1.2), (4.28, y, 0.98)], 0.06, paint)


def _hq_terrace(m):
    """Gun dome on the near corner, flag and stores."""
    m.gun_dome((4.12, 4.12, 0.98), 1.0 + 0.08 * m.tier)
    if m.tier < 2:
        m.flag((0.66, 4.22, 0.98), 1.75)
        m.crate((1.22, 4.20, 0.98), 0.24, yaw=0.2)
        m.crate((1.50, 4.24, 0.98), 0.20, yaw=-0.1)
    m.cover((3.0, 4.34), (3.62, 4.34), z=0.98)
    if m.tier:
        m.cover((4.34, 3.0), (4.34, 3.62), z=0.98)


def _hq_armour(m):
    """Bolted plates under the gun slits; the last tier has them on the second step too."""
    for side in ("x", "y"):
        for u in (1.40, 3.60):
            m.plates(side, 4.63, (u - 0.24, u + 0.24), (0.17, 0.37), count=1)
    with _near_corner(m):
        m.plates("x", 0.03, (-0.32, 0.32), (0.17, 0.37), count=2)
    if m.tier == 2:
        m.plates("y", 3.90, (1.30, 3.48), (0.99, 1.06), count=4)
        m.plates("x", 4.00, (1.12, 3.30), (0.99, 1.06), count=4)


def _hq_tower(m, centre):
    """Eight-sided corner tower; the last tier mounts guns on one and the flag on the other."""
    x, y = centre

    def area(half):
        return (x - half, y - half, x + half, y + half)

    top = 1.62 + 0.12 * m.tier
    m.cut_block(area(0.40), (0.95, top), "wall", cut=0.22, lean=0.05, bevel=0.04)
    m.cut_block(area(0.385), (top - 0.42, top - 0.33), "red", cut=0.21, bevel=0.012)
    m.cut_block(area(0.40), (top - 0.27, top - 0.06), "iron", cut=0.22, bevel=0.015)
    m.cut_block(area(0.412), (top - 0.22, top - 0.11), "energy", cut=0.225, **PLAIN)
    m.cut_block(area(0.48), (top - 0.04, top + 0.07), "white", cut=0.26, lean=0.02, bevel=0.03)
    m.cut_block(area(0.38), (top + 0.06, top + 0.09), "roof", cut=0.20, **PLAIN)
    if m.tier == 2 and x < y:
        m.flag((x, y, top + 0.08), 1.05)
    elif m.tier == 2:
        m.gun_dome((x, y, top + 0.07), 0.85)
    else:
        m.dish((x, y, top + 0.08), 0.24, yaw=0.9, tilt=0.9, post=0.12)


def _hq_lights(m):
    """Blue lines under the lower rim and posts at the cut corners."""
    for side in ("x", "y"):
        m.light_line(side, 4.70, (0.98, 1.78), 0.885)
        m.light_line(side, 4.70, (3.22, 4.02), 0.885)
    for x, y in ((0.78, 4.70), (4.70, 0.78), (4.42, 4.78), (4.78, 4.42)):
        m.light_post((x, y, 0.14), 0.18)


def command(m):
    """Staff bunker: sloped walls, a lit map room under glass, aerials."""
    m.cut_block((0.07, 0.07, 2.93, 2.93), (0, 0.08), "concrete_dark", cut=0.3, bevel=0.03)
    m.cut_block((0.24, 0.24, 2.76, 2.30), (0.06, 0.60), "wall", cut=0.5, lean=0.12, bevel=0.045)
    m.cut_block((0.35, 0.35, 2.65, 2.19), (0.50, 0.60), "red", cut=0.45, bevel=0.015)
    m.cut_block((0.30, 0.30, 2.70, 2.24), (0.60, 0.70), "white", cut=0.48, bevel=0.03)
    m.cut_block((0.42, 0.42, 2.58, 2.12), (0.69, 0.715), "roof", cut=0.42, **PLAIN)
    for u in (0.86, 2.14):
        m.window_slit("y", 2.24, (u - 0.16, u + 0.16), 0.28)
    for u in (1.00, 1.58):
        m.window_slit("x", 2.70, (u - 0.16, u + 0.16), 0.28)
    _command_entrance(m)
    _map_room(m, (1.62, 1.30))
    if m.tier:
        m.lattice_mast((0.72, 0.72, 0.70), 0.80 + 0.35 * m.tier, dishes=m.tier)
    else:
        m.mast((0.66, 0.66, 0.70), 1.10)
    for x, y, height in ((0.66, 1.10, 0.80), (1.02, 0.62, 0.65)):
        m.mast((x, y, 0.70), height)
    if m.tier < 2:
        m.dish((0.90, 1.66, 0.70), 0.30, yaw=1.2, tilt=0.8, post=0.14)
    m.crate((2.50, 2.62, 0.08), 0.26, 0.3, "canvas_dark", "canvas")
    m.lamp_post((0.42, 2.66, 0.08), 0.85)
    if m.tier:
        m.radome((2.28, 0.62, 0.70), 0.24)
        m.plates("x", 2.73, (0.66, 1.90), (0.08, 0.25), count=4)
    if m.tier == 2:
        m.gun_dome((0.98, 1.98, 0.70), 0.55)
        m.gun_dome((2.42, 1.86, 0.70), 0.55)
        for x, y in ((0.20, 2.30), (2.80, 2.52)):
            m.light_post((x, y, 0.08), 0.18)


def _command_entrance(m):
    """Steel door between sandbags."""
    m.box((1.16, 2.00, 0.06), (1.84, 2.44, 0.56), "wall_dark", 0.045)
    m.wall_box("y", 2.44, (1.28, 1.72), (0.08, 0.46), (-0.02, 0.03), "steel_dark", outline=0.5)
    m.wall_box("y", 2.44, (1.10, 1.90), (0.50, 0.58), (-0.2, 0.12), "white")
    for x in (1.02, 1.98):
        m.cover((x, 2.30), (x, 2.86), z=0.08, rows=3)


def _map_room(m, centre):
    """Raised octagon of blue glass."""
    x, y = centre

    def area(half):
        return (x - half, y - half, x + half, y + half)

    m.cut_block(area(0.58), (0.70, 0.80), "wall_dark", cut=0.3)
    m.cut_block(area(0.50), (0.80, 1.00), "iron", cut=0.28, bevel=0.02)
    m.cut_block(area(0.515), (0.84, 0.96), "energy", cut=0.285, **PLAIN)
    m.cut_block(area(0.58), (1.00, 1.09), "white", cut=0.32, bevel=0.03)
    m.cut_block(area(0.40), (1.08, 1.11), "energy", cut=0.22, bevel=0.01, outline=0)
    for shift in (-0.14, 0.14):
        m.block((x + shift, y, 1.08), (0.03, 0.80, 0.045), "iron", **PLAIN)
        m.block((x, y + shift, 1.08), (0.80, 0.03, 0.045), "iron", **PLAIN)
