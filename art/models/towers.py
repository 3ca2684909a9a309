"""Tall buildings that watch, talk and defend: radar, signal mast, storm tower."""

import math

from solids import PLAIN


def radar(m):
    """Radar post: cabin with a broad curved aerial on a turntable."""
    m.cut_block((0.07, 0.07, 1.93, 1.93), (0, 0.10), "concrete_dark", cut=0.18, bevel=0.03)
    m.cut_block((0.28, 0.24, 1.50, 1.30), (0.08, 0.74), "wall", cut=0.16, lean=0.05, bevel=0.04)
    m.cut_block((0.29, 0.25, 1.49, 1.29), (0.60, 0.70), "red", cut=0.15, bevel=0.012)
    m.cut_block((0.22, 0.18, 1.56, 1.36), (0.70, 0.80), "white", cut=0.18, bevel=0.03)
    m.cut_block((0.32, 0.28, 1.46, 1.26), (0.79, 0.815), "roof", cut=0.14, **PLAIN)
    m.window_slit("y", 1.27, (0.48, 0.92), 0.34, 0.13, "energy")
    m.window("x", 1.47, (0.66, 0.30), (0.26, 0.18), "energy")
    m.wall_box("y", 1.27, (1.08, 1.30), (0.10, 0.50), (-0.05, 0.04), "steel_dark", outline=0.5)
    m.mast((0.38, 1.08, 0.80), 0.95 + 0.15 * m.tier)
    m.cooler((1.28, 0.48, 0.81), (0.26, 0.24, 0.14))
    _radar_aerial(m, (0.86, 0.74))
    _scanner_mast(m)

    m.crate((1.66, 1.58, 0.1), 0.24, 0.2, "canvas_dark", "canvas")
    m.cover((0.30 if m.tier < 2 else 0.86, 1.72), (1.25, 1.72), z=0.1)
    if m.tier:
        m.radome((0.50, 0.46, 0.80), 0.20)
        m.plates("y", 1.28, (0.40, 0.98), (0.10, 0.28), count=2)
        m.plates("x", 1.48, (0.40, 1.08), (0.10, 0.26), count=2)
    if m.tier == 2:
        _radome_tower(m, (0.44, 1.50))
        m.gun_dome((1.62, 1.30, 0.10), 0.55)
        m.light_post((1.80, 1.80, 0.10), 0.14)


def _radome_tower(m, centre):
    """Armoured tower whose large white ball stands clear of the cabin."""
    x, y = centre
    area = (x - 0.27, y - 0.27, x + 0.27, y + 0.27)
    m.cut_block(area, (0.08, 0.66), "wall", cut=0.11, lean=0.05)
    m.light_line("y", y + 0.25, (x - 0.11, x + 0.11), 0.40)
    m.cut_block((x - 0.29, y - 0.29, x + 0.29, y + 0.29), (0.64, 0.73), "white", cut=0.12)
    m.radome((x, y, 0.71), 0.35)


SCANNER = (1.68, 0.36, 1.16)  # axis and foot of the turning search aerial


def _scanner_mast(m):
    """Post of the search aerial, with a lit cabinet at its foot."""
    x, y, top = SCANNER
    m.lattice((x - 0.13, y - 0.13, x + 0.13, y + 0.13), (0.10, top - 0.06), 0.45, "steel", floors=4)
    m.block((x, y, top - 0.07), (0.20, 0.20, 0.07), "steel_dark", 0.02)
    m.block((x + 0.06, y + 0.36, 0.1), (0.22, 0.30, 0.32), "steel_dark", 0.03)
    m.wall_box("x", x + 0.17, (y + 0.28, y + 0.44), (0.24, 0.34), (0, 0.015), "energy", **PLAIN)


def radar_scanner(m, phase):
    """Small curved bar that turns all the time; `phase` 1 is a full turn."""
    with m.moved(SCANNER, yaw=2 * math.pi * phase):
        m.cylinder((0, 0), (0, 0.10), 0.07, "iron", sides=12, bevel=0.01)
        m.block((-0.02, 0, 0.09), (0.13, 0.10, 0.08), "steel_dark", 0.015)
        steps = [i / 4 - 1 for i in range(9)]
        bar = []
        for u in steps:
            depth, across = 0.02 + 0.13 * u * u, u * 0.36
            half = 0.085 * (1 - 0.35 * abs(u) ** 3)
            bar.append([(depth, across, 0.21 - half), (depth, across, 0.21 + half)])
            bar[-1] += [(depth - 0.035, across, 0.21 + half), (depth - 0.035, across, 0.21 - half)]
        m.loft(bar, "white", 0.0, smooth=True)
        m.beam((0.0, 0, 0.14), (0.20, 0, 0.18), (0.03, 0.03), "iron", outline=0.6)
        m.block((0.21, 0, 0.16), (0.05, 0.14, 0.06), "red", 0.01, outline=0.8)


def _radar_aerial(m, centre):
    """Turntable, curved mirror with wires in front and ribs behind, red feed."""
    x, y = centre
    yaw = math.pi / 4 + 0.45
    m.cylinder(centre, (0.80, 0.98), 0.26, "steel_dark", sides=20, bevel=0.03)
    m.cylinder(centre, (0.96, 1.10), 0.17, "iron", bevel=0.02)
    with m.moved((x, y, 1.08), yaw=yaw):
        m.box((-0.14, -0.16, 0), (0.10, 0.16, 0.20), "steel_dark", 0.03)

    def mirror(u, v, behind=0.0):
        """Point of the mirror; u, v run from -1 to 1 across and up."""
        depth = -0.10 + 0.34 * u * u + 0.17 * v * v - behind
        return (depth, u * 0.80 * (1 - 0.10 * v * v), 0.50 + v * 0.40)

    steps = [i / 5 - 1 for i in range(11)]
    rows = []
    for v in (i / 3 - 1 for i in range(7)):
        half = 1 - 0.35 * abs(v) ** 3
        front = [mirror(u * half, v) for u in steps]
        rows.append(front + [mirror(-u * half, v, 0.05) for u in steps])
    with m.moved((x - 0.02, y - 0.02, 1.12), yaw=yaw, pitch=-0.62):
        m.loft(rows, "white", 0, smooth=True)
        for u in (-0.66, -0.33, 0, 0.33, 0.66):
            rib = [mirror(u, v, 0.06) for v in (-0.92, -0.4, 0.1, 0.55, 0.92)]
            m.pipe(rib, 0.018, "steel_dark", 6, outline=0)
        for v in (-0.5, 0, 0.5):
            m.pipe([mirror(u * 0.9, v, 0.062) for u in steps], 0.018, "steel_dark", 6, outline=0)
        for u in (-0.55, 0, 0.55):
            wire = [mirror(u, v, -0.004) for v in (-0.9, -0.45, 0, 0.45, 0.9)]
            m.pipe(wire, 0.011, "steel", 5, outline=0)
        m.pipe([mirror(u * 0.9, 0, -0.004) for u in steps], 0.011, "steel", 5, outline=0)
        m.beam((0, 0, 0.12), (0.52, 0, 0.42), (0.06, 0.06), "iron")
        m.block((0.54, 0, 0.38), (0.14, 0.20, 0.14), "red", 0.025)
        if m.tier == 2:
            for v in (-0.97, 0.97):
                rim = [mirror(u * 0.66, v, -0.012) for u in steps]
                m.pipe(rim, 0.024, "energy", 6, outline=0)


def tesla(m):
    """Storm tower: copper coil under a glowing ball, held by four fins."""
    m.cut_block((0.07, 0.07, 1.93, 1.93), (0, 0.14), "concrete_dark", cut=0.30, lean=0.03)
    m.cut_block((0.22, 0.22, 1.78, 1.78), (0.12, 0.46), "wall", cut=0.36, lean=0.14, bevel=0.045)
    m.cut_block((0.335, 0.335, 1.665, 1.665), (0.36, 0.45), "red", cut=0.34, bevel=0.01)
    m.cut_block((0.34, 0.34, 1.66, 1.66), (0.44, 0.56), "white", cut=0.34, lean=0.02, bevel=0.03)
    for side in ("x", "y"):
        m.window_slit(side, 1.69, (0.80, 1.20), 0.20, 0.11, "energy")
    fin = ((0.30, 0.54), (0.72, 0.54), (0.64, 0.74), (0.36, 1.20), (0.26, 1.22))
    for i in range(4):
        with m.moved((1, 1, 0), yaw=math.pi / 2 * i + math.pi / 4):
            m.prism("y", fin, (-0.06, 0.06), "steel_dark", 0.025)
            m.block((0.66, 0, 0.54), (0.16, 0.22, 0.14), "iron", 0.025)
            m.block((0.50, 0, 0.86), (0.05, 0.13, 0.10), "energy", **PLAIN)
    _coil(m, (1, 1))
    for x, y in ((0.36, 1.64), (1.64, 1.64), (1.64, 0.36)):
        if m.tier:
            _small_coil(m, (x, y, 0.12), 0.30 + 0.14 * m.tier)
        else:
            m.light_post((x, y, 0.12))


def _small_coil(m, foot, height):
    """Copper coil under a blue ball."""
    x, y, z = foot
    m.cylinder((x, y), (z, z + 0.08), 0.12, "steel_dark", sides=14, bevel=0.015)
    m.cylinder((x, y), (z, z + height), 0.045, "iron", sides=10)
    for i in range(round(height / 0.075) - 1):
        m.torus((x, y, z + 0.12 + i * 0.07), (0.075, 0.028), "copper", (16, 6), outline=0.7)
    m.ball((x, y, z + height + 0.07), 0.085, "energy_pale", 14, outline=0.8)
    m.emitter("energy", (x, y, z + height + 0.07))


def _coil(m, centre):
    """Core, six windings, a plate and the ball that throws sparks."""
    m.cylinder(centre, (0.50, 1.95), 0.17, "iron")
    for i in range(m.tier):  # later tiers hold the coil in collars of steel
        z = 0.98 + 0.52 * i
        m.cylinder(centre, (z, z + 0.10), 0.40 - 0.05 * i, "steel", sides=24, bevel=0.02)
        m.cylinder(centre, (z + 0.03, z + 0.07), 0.41 - 0.05 * i, "energy", sides=24, **PLAIN)
    for i in range(6):
        ring = (*centre, 0.70 + i * 0.175)
        m.torus(ring, (0.285 - 0.020 * i, 0.062), "copper", (28, 10), outline=0.8)
    m.cylinder(centre, (1.70, 1.80), 0.24, "steel_dark", sides=18, bevel=0.03)
    m.cylinder(centre, (1.78, 1.96), 0.10, "white", sides=14)
    plate = [(0.12, 1.92), (0.36, 1.95), (0.40, 2.01), (0.36, 2.07), (0.12, 2.10)]
    m.lathe(centre, plate, "steel", 26, 0)
    ball = (*centre, 2.28)
    m.ball(ball, 0.22, "energy_pale", 20)
    m.torus(ball, (0.25, 0.028), "iron", (26, 8), outline=0.5)
    if m.tier == 2:
        with m.moved(ball, roll=0.9):
            m.torus((0, 0, 0), (0.33, 0.026), "steel", (30, 8), outline=0.6)
    m.emitter("sparks", ball)
    m.emitter("blue_glow", ball)


def comms(m):
    """Signal mast: lattice tower with dishes beside a small cabin."""
    m.cut_block((0.07, 0.07, 1.93, 1.93), (0, 0.10), "concrete_dark", cut=0.18, bevel=0.03)
    m.box((0.24, 0.24, 0.08), (1.16, 1.16, 0.22), "concrete")
    m.lattice((0.32, 0.32, 1.08, 1.08), (0.20, 1.90), 0.70, "red", floors=4, leg=0.07, brace=0.045)
    m.block((0.70, 0.70, 1.88), (0.40, 0.40, 0.07), "white", 0.02)
    if m.tier == 2:
        m.cylinder((0.70, 0.70), (1.94, 2.02), 0.22, "energy", sides=18, **PLAIN)
        m.cylinder((0.70, 0.70), (2.00, 2.08), 0.26, "white", sides=18, bevel=0.02)
        m.radome((0.70, 0.70, 2.06), 0.20)
        m.mast((0.70, 0.70, 2.45), 0.34)
    else:
        m.mast((0.70, 0.70, 1.95), 0.50 + 0.15 * m.tier)
    dishes = ((0.98, 0.72, 1.28, 0.2, 0.27), (0.72, 0.98, 0.92, 1.4, 0.24))
    for x, y, z, yaw, radius in dishes[m.tier // 2 :]:  # the large one takes the first one's place
        m.block((x - 0.04, y - 0.04, z - 0.05), (0.26, 0.26, 0.06), "steel_dark", 0.02)
        m.dish((x, y, z), radius, yaw=yaw, tilt=1.15, post=0.10)

    m.box((1.14, 1.18, 0.08), (1.80, 1.76, 0.50), "wall", 0.04)
    m.box((1.11, 1.15, 0.40), (1.83, 1.79, 0.48), "red", 0.012)
    m.box((1.08, 1.12, 0.48), (1.86, 1.82, 0.57), "white", 0.03)
    m.box((1.18, 1.22, 0.56), (1.76, 1.72, 0.58), "roof", **PLAIN)
    m.window("x", 1.80, (1.47, 0.18), (0.26, 0.15), "energy")
    m.wall_box("y", 1.76, (1.34, 1.58), (0.10, 0.38), (-0.05, 0.03), "steel_dark", outline=0.5)
    m.cooler((1.48, 1.46, 0.58), (0.30, 0.26, 0.14))
    if m.tier:
        _drum_aerials(m)
        m.cover((0.26, 1.70), (0.96, 1.70), z=0.10)
        m.plates("y", 1.77, (1.16, 1.32), (0.10, 0.28), count=1)
    else:
        m.barrel((0.42, 1.56, 0.10), 0.11, 0.28)
        m.crate((0.76, 1.62, 0.10), 0.24, yaw=0.2)
    if m.tier == 2:
        _dish_tower(m, (1.48, 0.52))
        m.light_post((0.22, 1.40, 0.10), 0.20)


def _dish_tower(m, centre):
    """Second tower, lower than the first, under one large dish."""
    x, y = centre
    area = (x - 0.30, y - 0.30, x + 0.30, y + 0.30)
    m.lattice(area, (0.10, 1.20), 0.55, "red", floors=3, leg=0.065, brace=0.04)
    m.block((x, y, 1.18), (0.36, 0.36, 0.07), "white", 0.02)
    m.dish((x, y, 1.24), 0.42, yaw=0.55, tilt=1.0, post=0.16)


def _drum_aerials(m):
    """Closed drums on the tower's other corners."""
    spots = ((1.02, 0.44, 0.86, 0.0), (0.46, 0.96, 1.42, math.pi / 2))
    for x, y, z, yaw in spots[m.tier // 2 :]:
        with m.moved((x, y, z), yaw=yaw):
            m.rod((-0.10, 0, 0), (0.02, 0, 0), 0.035, "iron", outline=0.5)
            m.rod((0.0, 0, 0), (0.10, 0, 0), 0.15, "white", sides=18, bevel=0.015)
            m.rod((0.095, 0, 0), (0.11, 0, 0), 0.07, "red", sides=12, outline=0)
