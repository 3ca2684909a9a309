"""The ten ranks of artillery on tile pictures, from the mortar to the ballistic rocket."""

import math

from models.armour import (
    BODY,
    DARK,
    PALE,
    aerial,
    barrel,
    hatch,
    hull,
    machine_gun,
    stowage,
)
from models.vehicles import howitzer, rocket_truck, wheel
from solids import PLAIN, SIDES, at_height


def _round(m, foot, height=0.34, radius=0.07, tip="red", lying=False):
    """One shell, standing or lying along y."""
    with m.moved(foot, roll=math.pi / 2 if lying else 0):
        m.cylinder((0, 0), (0, height * 0.6), radius, "gold", sides=14, bevel=0.008)
        m.cylinder(
            (0, 0),
            (height * 0.58, height * 0.68),
            radius * 1.02,
            tip,
            sides=14,
            bevel=0,
            outline=0.6,
        )
        m.cylinder(
            (0, 0),
            (height * 0.66, height),
            radius * 0.95,
            "steel_dark",
            top_radius=0.012,
            sides=14,
            bevel=0,
        )


def mortar(m):
    """Mortar on two legs, with its base plate and a box of rounds."""
    m.cylinder((-0.34, 0), (0, 0.07), 0.36, "iron", sides=20, bevel=0.02)
    with m.moved((-0.34, 0, 0.09), pitch=-math.radians(56)):
        m.ball((0, 0, 0), 0.12, "iron", 14)
        m.rod((0, 0, 0), (1.22, 0, 0), 0.115, "steel_dark", sides=18, bevel=0.01)
        m.rod((0.02, 0, 0), (0.34, 0, 0), 0.15, BODY, 0.125, sides=18, bevel=0.02)
        m.rod((0.62, 0, 0), (0.78, 0, 0), 0.15, DARK, sides=18, bevel=0.02)
        m.rod((1.14, 0, 0), (1.26, 0, 0), 0.145, BODY, sides=18, bevel=0.015)
        m.rod((1.25, 0, 0), (1.268, 0, 0), 0.09, "black", sides=16, outline=0)
    for side in SIDES:
        m.rod((0.06, side * 0.04, 0.68), (0.52, side * 0.42, 0.02), 0.045, DARK, sides=10)
        m.block((0.53, side * 0.43, 0), (0.16, 0.12, 0.05), "iron", 0.015)
    m.rod((0.30, -0.23, 0.34), (0.30, 0.23, 0.34), 0.03, "steel", sides=8)
    m.crate((0.02, 0.72, 0), 0.36, yaw=0.1)
    for i, (x, y) in enumerate(((0.42, 0.74), (0.58, 0.82), (0.46, 0.94))):
        _round(m, (x, y, 0), 0.36, 0.075)


def field_gun(m):
    """Light gun: long thin barrel, low shield and tall wheels."""
    for side in SIDES:
        m.beam((-0.05, side * 0.10, 0.34), (-1.0, side * 0.20, 0.08), (0.11, 0.10), BODY)
        m.block((-1.02, side * 0.20, 0), (0.12, 0.16, 0.18), "iron", 0.02)
        wheel(m, (0.0, side * 0.44, 0.36), 0.36, 0.12, side, tyre="rubber", hub="wood")
        for i in range(6):
            a = i * math.pi / 6
            reach = (0.28 * math.cos(a), 0.28 * math.sin(a))
            m.rod(
                (-reach[0], side * 0.50, 0.36 - reach[1]),
                (reach[0], side * 0.50, 0.36 + reach[1]),
                0.024,
                "wood_light",
                sides=6,
                outline=0.5,
            )
    shield = [(0.14, 0.24), (0.21, 0.24), (0.09, 0.86), (0.02, 0.86)]
    for side in SIDES:
        m.prism("y", shield, sorted((side * 0.09, side * 0.40)), BODY, 0.02)
    m.box((-0.30, -0.11, 0.38), (0.20, 0.11, 0.52), DARK, 0.03)
    with m.moved((0, 0, 0.62), pitch=-0.16):
        m.box((-0.44, -0.10, -0.10), (-0.14, 0.10, 0.10), "iron", 0.025)
        m.box((-0.16, -0.09, -0.13), (0.50, 0.09, -0.03), DARK, 0.02)
        barrel(m, (-0.02, 0, 0.03), 1.44, 0.052, brake=1.7, sleeve=False)


def rumble(m):
    """Self-propelled gun: a tall box at the back and a long raised barrel."""
    hull(m, reach=1.10, half=0.62, deck=0.50, skirts=5)
    low = [(-1.04, -0.54), (0.22, -0.54), (0.22, 0.54), (-1.04, 0.54)]
    high = [(-0.98, -0.46), (0.04, -0.46), (0.04, 0.46), (-0.98, 0.46)]
    m.loft([at_height(low, 0.50), at_height(high, 1.00)], BODY, 0.045)
    m.box((-0.92, -0.40, 0.98), (-0.06, 0.40, 1.03), DARK, 0.02, outline=0.6)
    m.wall_box("y", 0.49, (-0.76, -0.42), (0.62, 0.84), (0.0, 0.05), DARK, 0.02, outline=0.6)
    m.wall_box("y", 0.49, (-0.30, -0.08), (0.66, 0.82), (0.0, 0.05), "amber", 0.02, outline=0.6)
    m.ball((0.14, 0, 0.78), 0.22, DARK, 18)
    barrel(m, (0.20, 0, 0.80), 1.30, 0.088, lift=0.36, brake=1.5)
    hatch(m, (-0.62, -0.14, 1.03), 0.14)
    machine_gun(m, (-0.40, 0.20, 1.09))
    aerial(m, (-0.92, -0.38, 1.0), 0.6)


def _missile(m, start, length, radius, paint="white", band="red"):
    """Rocket along +x with four fins."""
    x, y, z = start
    m.rod(start, (x + length * 0.76, y, z), radius, paint, sides=18)
    m.rod((x + length * 0.755, y, z), (x + length, y, z), radius, band, 0.012, sides=18)
    m.rod(
        (x + length * 0.30, y, z),
        (x + length * 0.36, y, z),
        radius * 1.04,
        band,
        sides=18,
        outline=0.3,
    )
    m.rod((x - 0.05, y, z), (x + 0.01, y, z), radius * 0.8, "iron", sides=14)
    for turn in range(4):
        with m.moved((x, y, z), roll=math.pi / 4 + turn * math.pi / 2):
            fin = [
                (0, radius * 0.8),
                (0.26 * length, radius * 0.8),
                (0.10 * length, radius * 2.0),
                (-0.02, radius * 2.1),
            ]
            m.prism("y", fin, (-0.014, 0.014), band, 0.006, outline=0.6)


def flash(m):
    """Missile system: four slim rockets on rails over a tracked carrier, with its radar."""
    hull(m, reach=1.00, half=0.58, deck=0.46, wheels=5, skirts=4)
    m.cut_block((0.20, -0.46, 0.84, 0.46), (0.44, 0.74), BODY, cut=0.12, lean=0.05)
    m.wall_box("x", 0.80, (-0.28, 0.28), (0.56, 0.68), (-0.03, 0.02), "glass", **PLAIN)
    m.cylinder((-0.40, 0), (0.46, 0.66), 0.30, "iron", sides=22)
    m.box((-0.62, -0.34, 0.62), (-0.18, 0.34, 0.80), DARK, 0.03)
    with m.moved((-0.52, 0, 0.86), pitch=-0.44):
        for y in (-0.36, -0.12, 0.12, 0.36):
            m.box((-0.30, y - 0.04, -0.06), (0.86, y + 0.04, 0.0), "steel_dark", 0.012)
            _missile(m, (-0.32, y, 0.09), 1.42, 0.078)
        for x in (-0.10, 0.52):
            m.box((x, -0.42, -0.12), (x + 0.10, 0.42, -0.05), DARK, 0.015)
    m.dish((0.52, -0.22, 0.74), 0.20, yaw=0.5, tilt=1.0, post=0.16)


def squall(m):
    """Heavy launcher: six wide tubes in an armoured box on tracks."""
    hull(m, reach=1.14, half=0.66, deck=0.52)
    m.cut_block((0.36, -0.54, 1.00, 0.54), (0.50, 0.86), BODY, cut=0.12, lean=0.05)
    m.wall_box("x", 0.95, (-0.36, 0.36), (0.66, 0.78), (-0.03, 0.02), "energy", **PLAIN)
    m.cylinder((-0.44, 0), (0.52, 0.68), 0.36, "iron", sides=22)
    with m.moved((-0.98, 0, 0.76), pitch=-0.40):
        m.box((-0.04, -0.56, -0.04), (1.22, 0.56, 0.80), DARK, 0.04)
        for row in range(2):
            for column in range(3):
                y, z = -0.36 + column * 0.36, 0.19 + row * 0.38
                m.rod((1.16, y, z), (1.34, y, z), 0.165, BODY, sides=20, bevel=0.012)
                m.rod((1.32, y, z), (1.348, y, z), 0.135, "black", sides=20, outline=0)
                m.rod((1.28, y, z), (1.46, y, z), 0.105, "blue", 0.02, sides=18, outline=0.5)
        for x in (0.10, 0.92):
            m.box((x, -0.60, -0.07), (x + 0.12, 0.60, 0.84), BODY, 0.025, outline=0.8)
        m.box((0.28, 0.555, 0.20), (0.86, 0.59, 0.56), "blue", 0.015, outline=0.5)
    hatch(m, (0.62, 0.22, 0.86), 0.13)
    aerial(m, (0.42, -0.42, 0.84), 0.55)


def blaze(m):
    """Long-range gun whose braced barrel reaches far over its bow; hot vents behind."""
    hull(m, reach=1.20, half=0.66, deck=0.52)
    m.cut_block((-1.06, -0.52, 0.30, 0.52), (0.52, 0.80), BODY, cut=0.16, lean=0.05)
    for i in range(4):
        x = -0.86 + i * 0.20
        m.wall_box("y", 0.49, (x, x + 0.12), (0.60, 0.72), (-0.02, 0.03), "furnace", 0, outline=0.3)
    for side in SIDES:
        cheek = [(-0.56, 0.78), (0.10, 0.78), (-0.06, 1.20), (-0.36, 1.20)]
        m.prism("y", cheek, sorted((side * 0.20, side * 0.34)), DARK, 0.03)
    with m.moved((-0.24, 0, 1.02), pitch=-0.30):
        m.box((-0.56, -0.19, -0.17), (0.30, 0.19, 0.18), BODY, 0.04)
        m.box((-0.74, -0.14, -0.12), (-0.52, 0.14, 0.13), "iron", 0.03)
        m.rod((0.24, 0, 0), (2.02, 0, 0), 0.095, "steel_dark", sides=18)
        m.rod((0.28, 0, 0), (0.90, 0, 0), 0.135, DARK, 0.115, sides=18, bevel=0.01)
        for x in (0.96, 1.28, 1.60):
            m.rod((x, 0, 0), (x + 0.07, 0, 0), 0.128, "copper", sides=18, bevel=0.01, outline=0.7)
        m.rod((1.82, 0, 0), (2.10, 0, 0), 0.15, "iron", sides=18, bevel=0.015)
        m.rod((1.88, 0, 0), (1.94, 0, 0), 0.156, "furnace", sides=18, outline=0)
        m.rod((2.09, 0, 0), (2.108, 0, 0), 0.095, "furnace_pale", sides=16, outline=0)
        m.beam((0.20, 0, 0.17), (0.62, 0, 0.34), (0.05, 0.06), "steel", 0.01)
        m.beam((0.62, 0, 0.34), (1.50, 0, 0.10), (0.035, 0.04), "steel", 0.008)
    hatch(m, (-0.84, 0.20, 0.80), 0.13)
    stowage(m, (0.50, 0.0, 0.52), 3, 0.7)


def thunder(m):
    """Storm cannon: a barrel of coils between two rails, with capacitors behind."""
    hull(m, reach=1.20, half=0.70, deck=0.54)
    m.cut_block((-1.08, -0.56, 0.40, 0.56), (0.54, 0.82), BODY, cut=0.18, lean=0.05)
    m.wall_box("y", 0.535, (-0.80, 0.16), (0.64, 0.71), (-0.03, 0.025), "energy", **PLAIN)
    for x in (-0.92, -0.66):
        for side in SIDES:
            spot = (x, side * 0.34)
            m.cylinder(spot, (0.80, 1.10), 0.105, "steel_dark", sides=16, bevel=0.015)
            m.cylinder(spot, (0.88, 0.93), 0.115, "gold", sides=16, bevel=0.008, outline=0.5)
            m.cylinder(spot, (1.10, 1.17), 0.06, "energy_pale", sides=12, bevel=0.01, outline=0.7)
    with m.moved((-0.20, 0, 1.04), pitch=-0.27):
        m.box((-0.44, -0.26, -0.20), (0.28, 0.26, 0.24), BODY, 0.045)
        m.box((-0.36, -0.10, 0.23), (0.16, 0.10, 0.28), "energy", 0, outline=0.4)
        m.rod((0.2, 0, 0), (1.62, 0, 0), 0.07, "iron", sides=16)
        for side in SIDES:
            m.beam((0.22, side * 0.21, 0), (1.64, side * 0.17, 0), (0.07, 0.13), PALE, 0.015)
        for i in range(7):
            with m.moved((0.38 + i * 0.175, 0, 0), pitch=math.pi / 2):
                m.torus((0, 0, 0), (0.135, 0.045), "copper", (20, 8), outline=0.8)
        m.ball((1.74, 0, 0), 0.155, "energy_pale", 18)
        m.emitter("energy", (1.74, 0, 0))
    hatch(m, (0.16, 0.34, 0.82), 0.12)


def dawn(m):
    """Ballistic system: one great rocket that rises over its carrier."""
    for x in (1.06, 0.66, -0.34, -0.74, -1.14):
        for side in SIDES:
            wheel(m, (x, side * 0.46, 0.22), 0.22, 0.22, side)
    m.box((-1.38, -0.34, 0.24), (1.28, 0.34, 0.40), "iron", 0.03)
    m.box((-1.38, -0.54, 0.42), (0.50, 0.54, 0.54), BODY, 0.03)
    m.box((-1.36, 0.52, 0.44), (0.48, 0.56, 0.50), "gold", 0.01, outline=0.4)
    side_view = [(0.58, 0.36), (1.34, 0.36), (1.40, 0.58), (1.26, 0.70), (1.16, 0.98), (0.58, 1.00)]
    m.prism("y", side_view, (-0.54, 0.54), BODY, 0.04)
    m.prism(
        "y",
        [(1.275, 0.70), (1.19, 0.92), (1.215, 0.92), (1.30, 0.70)],
        (-0.46, 0.46),
        "glass",
        **PLAIN
    )
    m.wall_box("y", 0.54, (0.74, 1.06), (0.70, 0.88), (-0.02, 0.015), "glass", **PLAIN)
    m.wall_box("y", 0.54, (0.60, 1.30), (0.52, 0.58), (-0.02, 0.02), "gold", 0.01, outline=0.4)
    m.box((1.32, -0.56, 0.24), (1.44, 0.56, 0.40), "iron", 0.025)
    for side in SIDES:
        m.block((1.38, side * 0.36, 0.44), (0.08, 0.16, 0.09), "lamp_light", **PLAIN)
        m.rod((-0.30, side * 0.22, 0.52), (-0.02, side * 0.20, 1.12), 0.065, "steel", sides=12)
    with m.moved((-1.16, 0, 0.74), pitch=-0.60):
        m.box((-0.12, -0.24, -0.20), (1.90, 0.24, -0.12), DARK, 0.025)
        for x in (0.10, 0.80, 1.50):
            m.box((x, -0.30, -0.16), (x + 0.14, 0.30, 0.06), "gold", 0.02)
        _missile(m, (-0.06, 0, 0.13), 2.50, 0.235, "white_plaster", "red")
        m.rod((1.05, 0, 0.13), (1.16, 0, 0.13), 0.242, "gold", sides=18, outline=0.3)


RANKS = (mortar, field_gun, howitzer, rocket_truck, rumble, flash, squall, blaze, thunder, dawn)
