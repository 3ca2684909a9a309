"""Buildings that serve the base: power plant, warehouse, research centre."""

import math

from models.props import container
from solids import PLAIN, SIDES


def power(m):
    """Power plant: cooling tower, turbine hall with blue-lit windows, transformers."""
    m.cut_block((0.07, 0.07, 2.93, 2.93), (0, 0.08), "concrete_dark", cut=0.2, bevel=0.03)
    _cooling_tower(m, (1.02, 1.02))
    _turbine_hall(m)
    for x, y in ((0.62, 2.38), (1.30, 2.38), (1.98, 2.46)):
        _transformer(m, x, y)
    m.pipe([(1.75, 1.35, 0.45), (1.98, 1.35, 0.45)], 0.10, "steel")
    m.pipe([(1.62, 1.70, 0.22), (1.98, 1.85, 0.22)], 0.08, "copper")
    if m.tier < 2:
        m.railing([(0.18, 2.80), (2.80, 2.80), (2.80, 2.2)], 0.07, 0.22, spacing=0.44)
    else:
        m.cover((0.22, 2.80), (2.78, 2.80), z=0.07)
        m.light_post((2.78, 2.24, 0.07))
    if m.tier:
        _power_mast(m)


def _power_mast(m):
    """Pylon on the hall's near end whose arms carry insulators."""
    x, y, z, height = 2.35, 1.86, 0.80, 0.75 + 0.20 * m.tier
    m.lattice((x - 0.13, y - 0.13, x + 0.13, y + 0.13), (z, z + height), 0.5, "steel", floors=4)
    for level in range(m.tier + 1):
        top = z + height - level * 0.24
        m.beam((x - 0.30, y + 0.30, top), (x + 0.30, y - 0.30, top), (0.05, 0.05), "steel")
        for side in SIDES:
            spot = (x + side * 0.26, y - side * 0.26)
            m.cylinder(spot, (top - 0.13, top - 0.02), 0.035, "white", sides=10, outline=0.6)
            m.ball((*spot, top - 0.16), 0.04, "energy", 10, outline=0.5)


def _cooling_tower(m, centre):
    """Waisted tower on slanted feet, red band under the rim."""
    x, y = centre
    waist, shell = 0.7, []  # narrowest at 70 % of the height
    for i in range(11):
        t = i / 10
        flare = 0.30 * (1 - t / waist) ** 2 if t < waist else 0.10 * ((t - waist) / 0.3) ** 2
        shell.append((0.56 + flare, 0.20 + t * 1.78))
    for i in range(16):
        a, b = i * math.pi / 8, i * math.pi / 8 + 0.19
        low = (x + 0.90 * math.cos(a), y + 0.90 * math.sin(a), 0.06)
        high = (x + 0.82 * math.cos(b), y + 0.82 * math.sin(b), 0.24)
        m.beam(low, high, (0.05, 0.05), "concrete", outline=0.5)
    radius, top = shell[-1]
    inside = [(radius - 0.05, top), (radius - 0.14, top - 0.50)]
    m.lathe(centre, shell + inside, "white", 32, 0)
    m.cylinder(centre, (top - 0.52, top - 0.47), radius - 0.145, "black", sides=28, **PLAIN)
    (low, z0), (high, z1) = shell[8], shell[9]
    band = ((low, z0, 0.018), (high, z1, 0.02), (high, z1, -0.02), (low, z0, -0.02))
    loops = [(r + out, z - 0.02) for r, z, out in band]
    m.lathe(centre, loops, "red", 32, 0, closed=True, outline=0.3)
    for i in range(2 * m.tier):  # hoops: steel, lit in the last tier
        hoop_radius, z = shell[2 + i]
        m.cylinder(centre, (z - 0.03, z + 0.03), hoop_radius + 0.03, "steel", sides=32, bevel=0.01)
        if m.tier == 2:
            m.cylinder(
                centre, (z - 0.015, z + 0.015), hoop_radius + 0.04, "energy", sides=32, **PLAIN
            )
    rim = ((0.035, -0.09), (0.045, 0.02), (-0.06, 0.02), (-0.07, -0.05))
    m.lathe(centre, [(radius + r, top + h) for r, h in rim], "white", 32, 0.01, closed=True)
    m.emitter("steam", (x, y, top))
    m.emitter("blue_glow", (1.30, 2.38, 0.60))


def _turbine_hall(m):
    """Low hall with three turbines on its roof."""
    m.box((1.98, 0.30, 0.06), (2.72, 2.02, 0.74), "wall", 0.04)
    m.box((1.95, 0.27, 0.62), (2.75, 2.05, 0.71), "red", 0.012)
    m.box((1.92, 0.24, 0.71), (2.78, 2.08, 0.80), "white", 0.03)
    m.box((2.02, 0.34, 0.79), (2.68, 1.98, 0.82), "roof", **PLAIN)
    m.bare_bricks("x", 2.72, (0.35, 1.95), (0.10, 0.58), 7)
    for y in (0.62, 1.16, 1.70):
        with m.moved((2.35, y, 0.86), pitch=math.pi / 2):
            m.cylinder((0, 0), (-0.28, 0.28), 0.17, "steel", bevel=0.03)
            m.cylinder((0, 0), (-0.06, 0.06), 0.185, "blue", bevel=0.01, outline=0.3)
        m.window("x", 2.72, (y, 0.34), (0.32, 0.16), "energy")
    m.window("y", 2.02, (2.35, 0.32), (0.34, 0.18), "energy")


def _transformer(m, x, y):
    """Ribbed block with two insulators that end in blue lights."""
    m.block((x, y, 0.07), (0.46, 0.40, 0.34), "steel_dark", 0.04)
    for i in range(4):
        left = x - 0.17 + i * 0.10
        rib = (left, left + 0.05), (0.11, 0.36), (-0.01, 0.05)
        m.wall_box("y", y + 0.20, *rib, "steel", 0.01, outline=0)
    for top in (x - 0.13, x + 0.13):
        for i in range(3):
            disc = (0.40 + i * 0.075, 0.445 + i * 0.075)
            m.cylinder((top, y), disc, 0.062, "white", sides=10, bevel=0.01, outline=0.4)
        m.ball((top, y, 0.66), 0.05, "energy", 10, outline=0.6)
        m.emitter("energy", (top, y, 0.66))


def depot(m):
    """Warehouse: vaulted store with a roller gate, containers and crates beside it."""
    m.cut_block((0.07, 0.07, 2.93, 2.93), (0, 0.08), "concrete_dark", cut=0.2, bevel=0.03)
    m.box((0.30, 0.30, 0.06), (2.70, 1.70, 0.56), "wall", 0.045)
    m.box((0.27, 0.27, 0.44), (2.73, 1.73, 0.54), "red", 0.015)
    angles = [math.pi * i / 10 for i in range(11)]
    vault = [(1.0 - 0.78 * math.cos(a), 0.54 + 0.42 * math.sin(a)) for a in angles]
    m.prism("x", vault, (0.22, 2.78), "roof", 0.03)
    for x in (0.30, 0.90, 1.50, 2.10, 2.70):
        m.prism("x", [(y, z + 0.03) for y, z in vault], (x - 0.03, x + 0.03), "roof_rib", 0.012)
    m.prism("x", [(y, z - 0.08) for y, z in vault[2:-2]], (2.70, 2.80), "white", 0.015)
    m.roller_gate("y", 1.70, (1.05, 1.95), (0.08, 0.36))
    m.window("x", 2.70, (0.66, 0.20))
    m.window("x", 2.70, (1.34, 0.20))
    container(m, (0.80, 2.42, 0.08), paint="blue")
    container(m, (2.30, 2.36, 0.08), yaw=0.12, paint="rust", size=(0.9, 0.45, 0.45))
    m.crate((1.56, 2.62, 0.08), 0.28, yaw=0.2)
    m.lamp_post((0.24, 2.80, 0.08), reach=(0.16, 0))
    if m.tier:
        container(m, (0.72, 2.40, 0.59), yaw=-0.05, paint="white", size=(0.9, 0.46, 0.42))
        _loading_crane(m)
    if m.tier == 2:
        m.plates("x", 2.71, (0.34, 1.66), (0.08, 0.19), count=4)
        for x in (0.60, 1.20, 1.80, 2.40):  # lit seams over the vault
            seam = [(y, z + 0.036) for y, z in vault] + [(y, z + 0.0) for y, z in reversed(vault)]
            m.prism("x", seam, (x - 0.022, x + 0.022), "energy", **PLAIN)
        m.light_post((2.80, 2.80, 0.08), 0.18)


def _loading_crane(m):
    """Amber jib that stands among the containers."""
    x, y = 1.52, 2.20
    m.block((x, y, 0.07), (0.30, 0.30, 0.12), "iron", 0.025)
    m.cylinder((x, y), (0.18, 1.36), 0.075, "amber", sides=12)
    tip = (x - 0.62, y + 0.28, 1.46)
    m.beam((x + 0.16, y - 0.07, 1.34), tip, (0.10, 0.10), "amber")
    m.block((x + 0.18, y - 0.08, 1.24), (0.18, 0.18, 0.16), "concrete_dark", 0.02)
    m.rod(tip, (*tip[:2], 1.16), 0.018, "iron", outline=0.5)
    m.block((*tip[:2], 1.08), (0.12, 0.12, 0.09), "red", 0.02)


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
    for u in (0.72, 1.14, 1.56):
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
