"""Buildings where people work with paper and glass: research centre and recruiting booth."""

import math

from solids import PLAIN, SIDES


def lab(m):
    """Research centre: L-shaped hall under a glass dome, test tanks and a telescope."""
    m.cut_block((0.07, 0.07, 2.93, 2.93), (0, 0.08), "concrete_dark", cut=0.2, bevel=0.03)
    _lab_hall(m)
    _glass_dome(m, (1.14, 1.10), 0.60)
    _lab_entrance(m)
    _telescope(m, (2.36, 0.66, 0.86))
    for x in (2.05, 2.50):
        _test_tank(m, (x, 2.52))
    m.pipe([(2.05, 2.30, 0.20), (2.05, 2.10, 0.20)], 0.05, "copper")
    m.pipe([(2.50, 2.30, 0.20), (2.50, 2.10, 0.20)], 0.05, "copper")
    m.crate((0.42, 2.62, 0.08), 0.24, 0.2, "white", "blue")
    m.lamp_post((0.28, 2.20, 0.08), 0.85)
    if m.tier:
        m.radome((2.36, 1.46, 0.84), 0.27)
        m.plates("x", 2.72, (0.36, 1.86), (0.10, 0.27), count=5)
    else:
        m.cooler((2.34, 1.46, 0.84), (0.40, 0.34, 0.22))
    if m.tier == 2:
        _field_rings(m, (1.14, 1.10, 1.34))
        m.light_line("x", 2.76, (0.50, 1.80), 0.745)
        m.light_post((2.80, 2.78, 0.08), 0.18)


def _field_rings(m, centre):
    """Two tilted hoops round the dome."""
    for roll, pitch in ((0.45, 0.35), (-0.45, 0.35)):
        with m.moved(centre, roll=roll, pitch=pitch):
            m.torus((0, 0, 0), (0.80, 0.035), "steel", (40, 8), outline=0.7)
            m.torus((0, 0, 0.022), (0.80, 0.022), "energy", (40, 6), outline=0)


def _lab_hall(m):
    """Main hall with rounded corners and a red band, low wing in front."""
    m.cut_block((0.26, 0.26, 2.74, 1.98), (0.06, 0.74), "wall", cut=0.22, lean=0.04, bevel=0.045)
    m.cut_block((0.23, 0.23, 2.77, 2.01), (0.06, 0.20), "concrete", cut=0.22)
    m.cut_block((0.27, 0.27, 2.73, 1.97), (0.62, 0.72), "red", cut=0.21, bevel=0.015)
    m.cut_block((0.21, 0.21, 2.79, 2.03), (0.72, 0.82), "white", cut=0.24, bevel=0.03)
    m.parapet((0.21, 0.21, 2.79, 2.03), (0.81, 0.88), "white", cut=0.24, width=0.11)
    m.cut_block((0.32, 0.32, 2.68, 1.92), (0.81, 0.84), "roof", cut=0.20, **PLAIN)
    m.roof_patches((1.85, 1.05, 2.6, 1.8), 0.84, 2)
    for u in (0.62, 1.10, 1.58):
        m.window("x", 2.70, (u, 0.34), (0.28, 0.20), "energy")
    for u in (2.02, 2.42):
        m.window("y", 1.94, (u, 0.34), (0.24, 0.20), "energy")
    m.bare_bricks("x", 2.70, (0.4, 1.8), (0.20, 0.60), 6)


def _glass_dome(m, centre, radius):
    """Glass half-ball with white ribs on a lit drum; something glows inside."""
    x, y = centre
    m.cylinder(centre, (0.80, 0.98), radius * 1.10, "wall_dark", sides=28, bevel=0.03)
    m.cylinder(centre, (0.86, 0.93), radius * 1.115, "energy", sides=28, **PLAIN)
    m.cylinder(centre, (0.97, 1.04), radius * 1.16, "white", sides=28, bevel=0.02)
    steps = [math.pi / 2 * i / 7 for i in range(8)]
    shell = [(max(0.02, radius * math.cos(a)), 1.03 + radius * 0.92 * math.sin(a)) for a in steps]
    m.lathe(centre, shell, "glass_blue", 28, 0)
    for i in range(6):
        a = math.pi * i / 6 + 0.13
        for side in SIDES:
            rib = [
                (x + side * (r + 0.01) * math.cos(a), y + side * (r + 0.01) * math.sin(a), z + 0.01)
                for r, z in shell
            ]
            m.pipe(rib, 0.018, "white", 6, outline=0)
    ring_radius, ring_z = shell[3]
    m.torus((x, y, ring_z), (ring_radius + 0.01, 0.018), "white", (28, 6), outline=0)
    top = shell[-1][1]
    m.cylinder(centre, (top - 0.03, top + 0.05), 0.10, "white", sides=14, bevel=0.015)
    m.rod((x, y, top + 0.04), (x, y, top + 0.24), 0.022, "steel", outline=0.7)
    m.ball((x, y, top + 0.27), 0.05, "energy_pale", 12, outline=0.7)
    m.emitter("blue_glow", (x, y, 1.25))


def _lab_entrance(m):
    """Glass doors under a canopy on blue posts."""
    m.box((0.78, 1.90, 0.06), (1.56, 2.30, 0.56), "wall", 0.045)
    m.box((0.74, 1.90, 0.54), (1.60, 2.36, 0.64), "white", 0.03)
    m.box((0.82, 1.96, 0.63), (1.52, 2.30, 0.66), "roof", **PLAIN)
    m.wall_box("y", 2.30, (0.94, 1.40), (0.08, 0.46), (-0.02, 0.02), "iron", outline=0)
    for u in (0.97, 1.18):
        m.wall_box("y", 2.30, (u, u + 0.19), (0.10, 0.43), (0, 0.035), "energy", **PLAIN)
    m.window("x", 1.56, (2.10, 0.24), (0.20, 0.16), "energy")
    for x in (0.80, 1.54):
        m.block((x, 2.44, 0.08), (0.14, 0.14, 0.20), "concrete", 0.02)
        m.ball((x, 2.44, 0.33), 0.06, "energy", 12, outline=0.7)
        m.emitter("energy", (x, 2.44, 0.33))


def _telescope(m, foot):
    """White tube on a fork mount that looks up and to the left."""
    x, y, z = foot
    m.cylinder((x, y), (z - 0.03, z + 0.10), 0.24, "steel_dark", sides=20, bevel=0.02)
    for side in SIDES:
        m.block((x + side * 0.13, y - side * 0.13, z + 0.08), (0.08, 0.08, 0.30), "steel", 0.015)
    with m.moved((x, y, z + 0.34), yaw=2.30, pitch=-0.85):
        m.rod((-0.26, 0, 0), (0.42, 0, 0), 0.115, "white", sides=18, bevel=0.015)
        m.rod((0.02, 0, 0), (0.09, 0, 0), 0.125, "blue", sides=18, outline=0.3)
        m.rod((0.36, 0, 0), (0.46, 0, 0), 0.135, "steel_dark", sides=18, bevel=0.015)
        m.rod((0.455, 0, 0), (0.47, 0, 0), 0.10, "energy_pale", sides=18, outline=0)
        m.rod((-0.40, 0, 0), (-0.24, 0, 0), 0.06, "iron", sides=12)


def _test_tank(m, spot):
    """Upright glass tank of glowing liquid between steel caps."""
    m.cylinder(spot, (0.08, 0.20), 0.20, "steel_dark", sides=18, bevel=0.02)
    m.cylinder(spot, (0.19, 0.56), 0.145, "energy", sides=18, bevel=0, outline=0.8)
    for i in range(3):
        a = 2 * math.pi * i / 3 + 0.4
        x, y = spot[0] + 0.16 * math.cos(a), spot[1] + 0.16 * math.sin(a)
        m.rod((x, y, 0.18), (x, y, 0.58), 0.022, "steel", outline=0.5)
    m.cylinder(spot, (0.55, 0.65), 0.19, "white", sides=18, bevel=0.02)
    m.cylinder(spot, (0.64, 0.72), 0.08, "steel_dark", sides=12, bevel=0.01)
    m.emitter("energy", (*spot, 0.40))


def recruit(m):
    """Recruiting booth: counter under a striped awning, notice board, flag."""
    _recruit_floor(m)
    _booth(m)
    _notice_board(m, (1.42, 1.66))
    m.flag((1.66, 0.36, 0.07), 1.50, (0.40, 0.28))
    m.crate((0.36, 1.62, 0.08), 0.24, yaw=0.15)
    m.cover((0.46, 1.78), (0.98, 1.78), z=0.07)
    if m.tier:
        m.mast((0.40, 0.40, 0.72), 0.55 + 0.2 * m.tier)
        m.plates("x", 1.45, (0.30, 1.00), (0.08, 0.20), count=3)
    if m.tier == 2:
        m.radome((0.78, 0.62, 0.72), 0.17)
        m.light_post((1.80, 1.80, 0.07), 0.16)
    m.lamp_post((0.20, 1.28, 0.07), 0.80, reach=(0, 0.14))


def _recruit_floor(m):
    if m.tier:
        m.cut_block((0.08, 0.08, 1.92, 1.92), (0, 0.075), "concrete_dark", cut=0.2, bevel=0.03)
        return
    m.cut_block((0.08, 0.08, 1.92, 1.92), (0, 0.05), "wood_dark", cut=0.2, bevel=0.02)
    for i in range(9):
        x, paint = 0.12 + i * 0.197, "wood" if i % 3 else "wood_light"
        m.box((x, 0.14, 0.03), (x + 0.175, 1.86, 0.075), paint, 0.012, outline=0)


def _booth(m):
    """Hut with a red band, a counter toward +y and a striped awning."""
    m.box((0.28, 0.26, 0.07), (1.44, 1.04, 0.66), "wall", 0.04)
    m.box((0.25, 0.23, 0.52), (1.47, 1.07, 0.62), "red", 0.012)
    m.box((0.21, 0.19, 0.62), (1.51, 1.11, 0.71), "white", 0.03)
    m.box((0.30, 0.28, 0.70), (1.42, 1.02, 0.73), "roof", **PLAIN)
    m.wall_box("y", 1.04, (0.42, 1.24), (0.26, 0.52), (-0.02, 0.015), "black", **PLAIN)
    m.wall_box("y", 1.04, (0.46, 1.20), (0.42, 0.50), (-0.01, 0.02), "window_light", **PLAIN)
    m.wall_box("y", 1.04, (0.36, 1.30), (0.20, 0.27), (-0.02, 0.16), "wood_light", 0.015)
    m.window("x", 1.44, (0.62, 0.26), (0.24, 0.18))
    for i in range(7):
        left = 0.32 + i * 0.146
        strip = [(1.02, 0.66), (1.46, 0.50), (1.46, 0.455), (1.02, 0.615)]
        m.prism("x", strip, (left, left + 0.146), "white" if i % 2 else "blue", 0.0, outline=0.8)
    for x in (0.36, 1.30):
        m.rod((x, 1.42, 0.07), (x, 1.42, 0.50), 0.022, "steel", outline=0.7)
    m.cooler((1.12, 0.56, 0.73), (0.28, 0.24, 0.14))
    m.vent((0.52, 0.50, 0.73), 0.06, 0.18)


def _notice_board(m, centre):
    """Roofed board with sheets of paper that looks to +y."""
    x, y = centre
    for side in SIDES:
        m.block((x + side * 0.34, y, 0.07), (0.06, 0.06, 0.70), "wood_dark", 0.012)
    m.box((x - 0.36, y - 0.03, 0.24), (x + 0.36, y + 0.03, 0.74), "wood_light", 0.015)
    papers = ((-0.29, 0.47, 0.17, 0.20, "paper"), (-0.07, 0.44, 0.15, 0.23, "white"),
              (0.12, 0.49, 0.17, 0.18, "amber"), (-0.28, 0.29, 0.15, 0.14, "blue"),
              (0.11, 0.29, 0.17, 0.16, "paper"))  # fmt: skip
    for u, z, width, height, paint in papers:
        low, high = (x + u, y + 0.02, z), (x + u + width, y + 0.042, z + height)
        m.box(low, high, paint, **PLAIN)
    for u in (-0.02, 0.20):
        m.box((x + u - 0.005, y + 0.03, 0.52), (x + u + 0.05, y + 0.05, 0.62), "red", **PLAIN)
    roof = [(y - 0.09, 0.74), (y + 0.09, 0.74), (y + 0.09, 0.79), (y, 0.84), (y - 0.09, 0.79)]
    m.prism("x", roof, (x - 0.42, x + 0.42), "roof", 0.012)
