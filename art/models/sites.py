"""Construction sites: scaffolds, a crane with a moving hook, stores.

The game draws a site over the building that rises inside it, so nothing stands in its middle or at
its back, and it has no floor.
"""

import math

from solids import PLAIN, SIDES

NEAR = 0.14  # units from the footprint's edge to the outermost poles
DECK_HEIGHT = 0.44
SCAFFOLD_DEPTH = 0.28
BAY = 0.60  # width of one bay


def construction_site(m, cells):
    """Scaffolds on the two seen sides, crane in the right corner, stores in the near one."""
    far, bays = cells - NEAR, round(cells * 0.95) - 1
    decks = 2 if cells == 2 else 3
    _scaffold(m, "y", far, NEAR + 0.05, bays, decks)
    right = cells * 0.30 + 0.16  # leaves room for the crane
    _scaffold(m, "x", far, right, max(1, bays - 1), decks - 1)
    _crane(m, cells)
    _barriers(m, NEAR + 0.15 + bays * BAY, far)
    _stores(m, far, cells)


def _scaffold(m, side, plane, start, bays, decks):
    """Steel frame along a seen side: poles, plank decks, rails, braces, ladders, canvas sheets."""
    bay, inner, top = BAY, plane - SCAFFOLD_DEPTH, decks * DECK_HEIGHT + 0.20

    def spot(along, across, z):
        return (along, across, z) if side == "y" else (across, along, z)

    for i in range(bays + 1):
        along = start + i * bay
        for across in (inner, plane):
            m.rod(
                spot(along, across, 0),
                spot(along, across, top),
                0.024,
                "steel",
                sides=7,
                outline=0.7,
            )
            m.block(spot(along, across, 0), (0.10, 0.10, 0.04), "steel_dark", 0.01, outline=0.5)
        m.beam(
            spot(along, inner, top - 0.05), spot(along, plane, top - 0.05),
            (0.035, 0.035), "steel", outline=0.4,
        )  # fmt: skip
    end = start + bay * bays
    for deck in range(1, decks + 1):
        z = deck * DECK_HEIGHT
        for i in range(3):
            across = inner + 0.02 + i * 0.093
            low, high = spot(start - 0.06, across, z), spot(end + 0.06, across + 0.085, z + 0.04)
            m.box(low, high, "wood_light" if i % 2 else "wood", 0.01, outline=0.5)
        rail = spot(start, plane, z + 0.17), spot(end, plane, z + 0.17)
        m.beam(*rail, (0.032, 0.032), "amber", outline=0.5)
    for i in range(bays):
        low, high = start + i * bay, start + (i + 1) * bay
        for deck in range(decks):
            level = deck * DECK_HEIGHT
            if (i + deck) % 3 == 0:
                hidden = deck == 0 and decks > 2
                foot = level + (0.10 if hidden else 0.06)
                _sheet(m, spot, low + 0.03, high - 0.03, plane, foot)
            elif (i + deck) % 3 == 1:
                brace = spot(low, plane, level + 0.05), spot(high, plane, level + DECK_HEIGHT)
                m.beam(*brace, (0.030, 0.030), "steel", outline=0.5)
            else:
                _ladder(m, spot, (low + high) / 2, plane - 0.05, level)


def _ladder(m, spot, along, plane, foot):
    """Wooden ladder from one deck to the next."""
    for side in SIDES:
        shift = along + side * 0.075
        rail = spot(shift - 0.08, plane, foot), spot(shift + 0.08, plane, foot + DECK_HEIGHT + 0.10)
        m.beam(*rail, (0.030, 0.030), "wood_light", 0.006, outline=0.5)
    for i in range(4):
        t = (i + 0.6) / 4
        middle, z = along - 0.08 + 0.16 * t, foot + (DECK_HEIGHT + 0.10) * t
        rung = spot(middle - 0.075, plane, z), spot(middle + 0.075, plane, z)
        m.beam(*rung, (0.024, 0.024), "wood_light", 0, outline=0.3)


def _sheet(m, spot, start, end, plane, foot):
    """Canvas hung over the outer poles of one bay, in soft folds."""
    cloth, steps = [], 8
    for i in range(steps + 1):
        t = i / steps
        along = start + (end - start) * t
        out = plane + 0.035 + 0.012 * math.sin(t * 15)
        low, high = foot + 0.015 * math.sin(t * 9), foot + DECK_HEIGHT - 0.03
        cloth.append([spot(along, out, low), spot(along, out, high)])
        cloth[-1] += [spot(along, out + 0.02, high), spot(along, out + 0.02, low)]
    m.loft(cloth, "canvas_light", 0.0, smooth=True, outline=0.7)


def crane_height(cells):
    """Height of the jib over the ground."""
    return 1.50 + 0.20 * cells


def _jib_end(cells):
    """Foot of the mast, and how far the jib runs toward -x and +y."""
    return (cells - 0.50, 0.50), cells * 0.30


def _crane(m, cells):
    """Lattice mast, cab, counterweight and a jib toward the left of the screen."""
    (x, y), reach = _jib_end(cells)
    top = crane_height(cells)
    m.block((x, y, 0), (0.52, 0.52, 0.14), "concrete", 0.03)
    for a in SIDES:
        m.block((x + a * 0.17, y + 0.17, 0.13), (0.12, 0.12, 0.10), "concrete_dark", 0.02)
    floors = round(top / 0.27)
    m.lattice(
        (x - 0.12, y - 0.12, x + 0.12, y + 0.12),
        (0.10, top),
        0,
        floors=floors,
        leg=0.05,
        brace=0.035,
    )
    m.block((x, y, top - 0.02), (0.34, 0.34, 0.08), "iron", 0.02)
    m.block((x + 0.10, y + 0.22, top - 0.26), (0.24, 0.20, 0.24), "white", 0.03)
    m.block((x + 0.10, y + 0.325, top - 0.17), (0.17, 0.02, 0.11), "glass", **PLAIN)
    m.block((x + 0.225, y + 0.22, top - 0.17), (0.02, 0.13, 0.11), "glass", **PLAIN)

    tip = (x - reach - 0.12, y + reach + 0.12, top + 0.12)
    tail = (x + 0.26, y - 0.26, top + 0.12)
    m.beam(tail, tip, (0.11, 0.10), "amber", 0.015)
    m.block((x + 0.20, y - 0.20, top - 0.10), (0.20, 0.20, 0.20), "concrete_dark", 0.03)
    peak = (x, y, top + 0.46)
    m.rod((x, y, top), peak, 0.045, "amber")
    for end in (tip, tail):
        m.beam(peak, end, (0.03, 0.03), "steel_dark", outline=0.5)
    m.beacon((x, y, top + 0.50))
    hook_x, hook_y, _ = _trolley(cells)
    m.block((hook_x, hook_y, top + 0.02), (0.15, 0.15, 0.07), "iron", 0.015, outline=0.7)


def _trolley(cells):
    """Where the cable leaves the jib."""
    (x, y), reach = _jib_end(cells)
    return x - reach, y + reach, crane_height(cells) + 0.02


def crane_hook(m, phase, cells):
    """Cable, hook block and a bundle of beams; `phase` 0 is up, 1 is down."""
    x, y, top = _trolley(cells)
    lift = (1 - math.cos(math.pi * phase)) / 2  # eases in and out at both ends
    hook = top - 0.34 - 0.42 * lift
    m.rod((x, y, top), (x, y, hook), 0.018, "iron", outline=0.5)
    m.block((x, y, hook - 0.10), (0.12, 0.12, 0.11), "red", 0.02)
    for along in (-0.17, 0.17):
        m.rod((x, y, hook - 0.09), (x + along, y, hook - 0.27), 0.013, "iron", outline=0.4)
    for row, across in ((0, -0.07), (0, 0.07), (1, 0.0)):
        m.block((x, y + across, hook - 0.38 + row * 0.07), (0.56, 0.12, 0.065), "steel", 0.012)


def _barriers(m, start, far):
    """Striped boards between the left scaffold and the near corner."""
    run = far - 0.58 - start
    if run < 0.35:
        return
    count = max(1, round(run / 0.62))
    for i in range(count):
        x = start + run * (i + 0.5) / count
        _striped_board(m, (x, far), min(0.50, run / count - 0.06))


def _striped_board(m, centre, length):
    """Red and white board on two feet, with an amber lamp."""
    x, y = centre
    for end in SIDES:
        m.block(
            (x + end * length * 0.36, y, 0), (0.05, 0.16, 0.24), "steel_dark", 0.01, outline=0.6
        )
    for i in range(5):
        left = x - length / 2 + length * i / 5
        low, high = (left, y - 0.025, 0.15), (left + length / 5, y + 0.025, 0.27)
        m.box(low, high, "white" if i % 2 else "red", 0.0, outline=0.8)
    m.block((x + length * 0.36, y, 0.24), (0.06, 0.05, 0.07), "lamp_light", **PLAIN)


def _stores(m, far, cells):
    """Bricks, sand, crates and a mixer in the near corner."""
    m.crate((far - 0.16, far - 0.16, 0), 0.28, yaw=0.2)
    m.crate((far - 0.47, far - 0.12, 0), 0.21, yaw=-0.2)
    if cells == 2:
        return
    _brick_pallet(m, (far - 0.15, far - 0.52, 0))
    if cells > 3:
        _mixer(m, (far - 0.85, far - 0.18, 0))


def _brick_pallet(m, foot):
    x, y, z = foot
    m.block(foot, (0.30, 0.34, 0.05), "wood", 0.01, outline=0.6)
    for row in range(3):
        for i in range(3):
            paint = "brick" if (row + i) % 3 else "brick_dark"
            brick = (x, y - 0.105 + i * 0.105, z + 0.05 + row * 0.075)
            m.block(brick, (0.27, 0.095, 0.07), paint, 0.012, outline=0.5)


def _mixer(m, foot):
    """Concrete mixer: amber drum on a frame with two wheels."""
    x, y, z = foot
    for side in SIDES:
        m.beam((x - 0.16, y + side * 0.1, z), (x, y + side * 0.1, z + 0.24), (0.04, 0.04), "iron")
        m.beam((x + 0.16, y + side * 0.1, z), (x, y + side * 0.1, z + 0.24), (0.04, 0.04), "iron")
    with m.moved((x, y, z + 0.30), pitch=0.6, yaw=0.7):
        drum = [(0.07, -0.16), (0.17, -0.07), (0.17, 0.05), (0.09, 0.20)]
        m.lathe((0, 0), drum, "amber", 14, 0.012)
        m.cylinder((0, 0), (0.19, 0.205), 0.07, "black", sides=12, **PLAIN)
