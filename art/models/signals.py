"""Pictures of the HUD: alarm, rally, calendar, shop, tools, gift, research, lists and chat."""

import math

from shapes import BOLT, CHECK, arc, disc, gear, moved, slab, speech, star, tube
from solids import PLAIN, SIDES


def _dome(m, rays):
    """Red beacon on a steel foot, with an amber collar."""
    centre = (0, 0)
    m.lathe(centre, [(0.62, 0), (0.66, 0.05), (0.62, 0.16), (0.54, 0.20)], "steel_dark", 36, 0.02)
    m.lathe(centre, [(0.50, 0.18), (0.53, 0.22), (0.50, 0.30)], "steel", 36, 0.015, outline=0.7)
    glass = [(0.44, 0.28), (0.455, 0.55), (0.43, 0.74), (0.34, 0.90), (0.18, 0.99), (0.01, 1.01)]
    m.lathe(centre, glass, "red", 36, 0)
    for turn in (0.10, 1.47):  # bright reflector behind the glass
        with m.moved(yaw=turn):
            pane = [
                (0.452, -0.10, 0.36),
                (0.452, 0.10, 0.36),
                (0.44, 0.10, 0.72),
                (0.44, -0.10, 0.72),
            ]
            m.loft([pane, [(x + 0.03, y, z) for x, y, z in pane]], "signal_light", **PLAIN)
    if rays:
        with m.facing((0, 0, 0.62)):
            for side in SIDES:
                for angle in (0.75, 0.20, -0.35):
                    a = (side * math.cos(angle), math.sin(angle))
                    start, end = ((a[0] * r, a[1] * r + 0.06, 0) for r in (0.72, 0.98))
                    m.rod(start, end, 0.058, "amber", sides=10, bevel=0.02)


def siren(m):
    """Raid alarm: a red beacon that flashes."""
    _dome(m, rays=True)
    m.emitter("beacon", (0.3, 0.3, 0.62))


def lamp_dome(m):
    """The beacon alone; the game tints it and lets it turn."""
    _dome(m, rays=False)


def crossed_flags(m):
    """Two crossed flags: a rally."""
    for side, cloth, shade in ((1, "blue", "blue_dark"), (-1, "red", "red_dark")):
        with m.facing((0, 0, 0.1 * side), roll=-side * 0.52):
            m.rod((0, -0.86, side * 0.06), (0, 0.86, side * 0.06), 0.055, "white", sides=10)
            m.ball((0, 0.90, side * 0.06), 0.10, "gold", 14)
            steps, loops = 10, []
            for i in range(steps + 1):
                t = i / steps
                wave = 0.05 * math.sin(t * 6.0)
                x, top = side * (0.04 + 0.80 * t), 0.80 + wave
                z = side * 0.06 + 0.05 * math.sin(t * 6.0 + 1.0)
                loops.append(
                    [(x, top, z), (x, top - 0.64, z), (x, top - 0.64, z + 0.04), (x, top, z + 0.04)]
                )
            m.loft(loops, cloth, 0, smooth=True)
            fold = [
                [(x, y + d, z + 0.004) for (x, y, z), d in zip(loop, (-0.01, 0.01, 0.01, -0.01))]
                for loop in loops[4:7]
            ]
            m.loft(fold, shade, **PLAIN)


def calendar(m):
    """Tear-off calendar with one marked day."""
    with m.facing(turn=0.30, lean=0.16):
        m.prism("z", slab(1.30, 1.26, 0.10), (-0.10, 0.06), "steel_dark", 0.02)
        m.prism("z", slab(1.22, 1.16, 0.07, (0, -0.02)), (0.05, 0.11), "paper", 0.015, outline=0.5)
        m.prism("z", slab(1.32, 0.36, 0.09, (0, 0.48)), (0.04, 0.16), "red", 0.025, outline=0.7)
        for x in (-0.36, 0.36):
            m.prism("z", disc(0.075, (x, 0.50)), (0.15, 0.17), "black", **PLAIN)
            m.rod((x, 0.50, 0.16), (x, 0.78, 0.13), 0.048, "steel", sides=10, bevel=0.015)
        for row in range(3):
            for column in range(4):
                spot = (-0.42 + column * 0.28, 0.12 - row * 0.27)
                if (row, column) != (1, 2):
                    m.prism("z", slab(0.19, 0.18, 0.03, spot), (0.10, 0.13), "steel", **PLAIN)
        m.prism(
            "z", slab(0.34, 0.33, 0.05, (0.14, -0.15)), (0.10, 0.17), "amber", 0.02, outline=0.7
        )
        m.prism("z", star(0.13, centre=(0.14, -0.15)), (0.16, 0.19), "white", **PLAIN)


def shop_bag(m):
    """Paper bag with a cut stone on it."""
    with m.facing(turn=0.42, lean=0.20):
        low, high = slab(1.16, 0.62, 0.04), slab(1.02, 0.50, 0.04)
        loops = [[(x, y, z) for x, z in shape] for shape, y in ((low, -0.66), (high, 0.40))]
        m.loft(loops, "amber", 0.03)
        m.box((-0.53, 0.28, -0.27), (0.53, 0.42, 0.27), "red", 0.02, outline=0.6)
        handle = [(-0.26, 0.30), *arc(0.26, math.pi, 0, 12, (0, 0.50)), (0.26, 0.30)]
        for z in (-0.16, 0.22):
            with m.moved((0, 0, z)):
                m.loft(tube(handle, 0.045), "white", 0, smooth=True)
        with m.moved((0, -0.16, 0.315), roll=-0.06):
            stone = [(-0.30, 0.08), (-0.17, 0.24), (0.17, 0.24), (0.30, 0.08), (0, -0.28)]
            m.prism("z", stone, (-0.06, 0.03), "gem_3", 0, outline=0.8)
            for paint, facet in (
                ("gem_1", [(-0.17, 0.24), (0.17, 0.24), (0.10, 0.08), (-0.10, 0.08)]),
                ("gem_2", [(-0.30, 0.08), (-0.17, 0.24), (-0.10, 0.08)]),
                ("gem_4", [(0.30, 0.08), (0.10, 0.08), (0, -0.28)]),
                ("gem_2", [(-0.10, 0.08), (0.10, 0.08), (0, -0.28)]),
            ):
                m.prism("z", facet, (0, 0.04), paint, **PLAIN)


def wrench(m):
    """Open spanner with a red grip."""
    with m.facing(turn=0.25, lean=0.2, roll=-0.78):
        m.prism("z", slab(0.24, 1.25, 0.05, (0, -0.14)), (-0.07, 0.07), "steel", 0.03)
        m.prism("z", slab(0.31, 0.62, 0.09, (0, -0.50)), (-0.10, 0.10), "red", 0.035)
        jaw = arc(0.36, math.radians(122), math.radians(418), 22, (0, 0.62))
        jaw += [(0.13, 0.66), (0.08, 0.55), (-0.08, 0.55), (-0.13, 0.66)]
        m.prism("z", jaw, (-0.10, 0.10), "steel", 0.03)
        m.prism("z", disc(0.055, (0, -0.70), 14), (0.09, 0.105), "black", **PLAIN)


def crane_hook(m):
    """Pulley block with its hook, on two ropes."""
    with m.facing(turn=0.35, lean=0.10):
        for x in (-0.16, 0.16):
            m.rod((x, 0.40, 0), (x * 0.8, 0.94, 0), 0.045, "steel", sides=8)
        block = [
            (-0.34, 0.62),
            (0.34, 0.62),
            (0.42, 0.42),
            (0.26, 0.02),
            (-0.26, 0.02),
            (-0.42, 0.42),
        ]
        m.prism("z", block, (-0.18, 0.18), "amber", 0.04)
        stripe = [(-0.30, 0.02), (-0.16, 0.02), (0.16, 0.62), (0.02, 0.62)]
        m.prism("z", stripe, (0.17, 0.19), "black", **PLAIN)
        m.prism("z", disc(0.17, (0, 0.36)), (0.17, 0.24), "steel", 0.025, outline=0.7)
        m.prism("z", disc(0.06, (0, 0.36)), (0.23, 0.26), "iron", 0.01, outline=0)
        m.rod((0, 0.05, 0), (0, -0.14, 0), 0.11, "steel_dark", sides=14, bevel=0.02)
        sweep = arc(0.30, math.radians(100), math.radians(-200), 16, (0, -0.46))
        thick = [0.085 + 0.05 * math.sin(math.pi * min(1, i / 13)) for i in range(14)]
        m.loft(tube(sweep, [*thick, 0.075, 0.055, 0.02]), "steel", 0, smooth=True)


def flask(m):
    """Glass flask with a glowing blue mixture."""
    with m.facing(lean=0.0):
        glass = [(0.13, 0.86), (0.13, 0.34), (0.56, -0.44), (0.52, -0.62), (0.40, -0.68)]
        outline = glass + [(-x, y) for x, y in reversed(glass)]
        m.prism("z", outline, (-0.12, 0.02), "steel", 0.02)
        m.prism("z", moved(outline, (0, -0.01), 0.90), (0.01, 0.04), "glass", **PLAIN)
        level = [(0.33, -0.02), (0.50, -0.42), (0.47, -0.56), (0.38, -0.61)]
        mixture = level + [(-x, y) for x, y in reversed(level)]
        m.prism("z", mixture, (0.03, 0.07), "gem_3", **PLAIN)
        shade = [
            (0.10, -0.02),
            (0.33, -0.02),
            (0.50, -0.42),
            (0.47, -0.56),
            (0.38, -0.61),
            (0.16, -0.61),
        ]
        m.prism("z", shade, (0.03, 0.075), "gem_4", **PLAIN)
        m.prism("z", slab(0.70, 0.09, 0.04, (0, -0.02)), (0.03, 0.085), "gem_2", **PLAIN)
        gleam = [
            (-0.06, 0.76),
            (-0.02, 0.76),
            (-0.02, 0.32),
            (-0.20, -0.02),
            (-0.26, -0.02),
            (-0.06, 0.34),
        ]
        m.prism("z", gleam, (0.03, 0.06), "gem_2", **PLAIN)
        for x, y, r in (
            (-0.20, -0.30, 0.07),
            (0.02, -0.44, 0.05),
            (0.20, -0.22, 0.055),
            (-0.02, -0.18, 0.035),
        ):
            m.prism("z", disc(r, (x, y), 18), (0.05, 0.095), "gem_1", **PLAIN)
        m.prism("z", slab(0.42, 0.13, 0.05, (0, 0.86)), (-0.16, 0.10), "steel", 0.025)
        m.prism("z", slab(0.24, 0.17, 0.04, (0, 0.99)), (-0.12, 0.06), "amber", 0.02, outline=0.8)


def gift_box(m):
    """Red box with a gold ribbon."""
    m.block((0, 0, 0), (0.98, 0.98, 0.62), "red", 0.03)
    m.block((0, 0, 0.58), (1.12, 1.12, 0.24), "red", 0.035)
    for size in ((0.24, 1.005), (1.005, 0.24)):
        m.block((0, 0, 0.005), (*size, 0.6), "gold", 0.01, outline=0.4)
        m.block((0, 0, 0.575), (*(s * 1.135 for s in size), 0.258), "gold", 0.012, outline=0.4)
    with m.facing((0, 0, 0.94)):
        for side in SIDES:
            bow = [(0, 0), (0.16, 0.20), (0.40, 0.27), (0.50, 0.12), (0.40, -0.05), (0.18, -0.06)]
            m.prism("z", [(side * x, y) for x, y in bow], (-0.08, 0.10), "gold", 0.04)
            hole = [(0.18, 0.07), (0.26, 0.15), (0.38, 0.17), (0.40, 0.09), (0.30, 0.03)]
            m.prism("z", [(side * x, y) for x, y in hole], (0.09, 0.108), "ore_dark", **PLAIN)
        m.ball((0, 0.03, 0.06), 0.12, "gold", 14, outline=0.8)


def clipboard(m):
    """Board with a list of done tasks."""
    with m.facing(turn=0.30, lean=0.14):
        m.prism("z", slab(1.12, 1.48, 0.10), (-0.09, 0.03), "wood", 0.025)
        m.prism("z", slab(0.94, 1.24, 0.03, (0, -0.05)), (0.02, 0.06), "paper", 0.01, outline=0.4)
        m.prism("z", slab(0.50, 0.17, 0.05, (0, 0.66)), (0.02, 0.13), "steel", 0.025)
        m.prism("z", slab(0.24, 0.15, 0.06, (0, 0.78)), (0.0, 0.10), "steel", 0.02, outline=0.8)
        for row in range(3):
            y = 0.32 - row * 0.36
            m.prism("z", slab(0.26, 0.26, 0.04, (-0.27, y)), (0.05, 0.08), "steel", **PLAIN)
            if row < 2:
                mark = moved(CHECK, (-0.26, y + 0.02), 0.46)
                m.prism("z", mark, (0.075, 0.13), "green", 0.012, outline=0.3)
            m.prism("z", slab(0.46, 0.085, 0.03, (0.18, y)), (0.05, 0.075), "navy", **PLAIN)


def speech_bubble(m):
    """White bubble with three dots over a blue one."""
    for centre, size, side, paint, depth in (
        ((0.22, 0.20), (1.05, 0.74), 1, "blue", -0.14),
        ((-0.14, -0.10), (1.16, 0.80), -1, "white_plaster", 0.06),
    ):
        with m.facing(turn=0.22, lean=0.12):
            (x, y), (w, h) = centre, size
            foot = y - h / 2
            tail = [(x + side * a, foot - b) for a, b in ((0.14, 0), (0.46, 0.28), (0.44, 0))]
            outline = speech(w, h, 0.20, tail[::side], centre)
            m.prism("z", outline, (depth, depth + 0.14), paint, 0.04)
            if side < 0:
                for i in (-1, 0, 1):
                    m.prism("z", disc(0.085, (x + i * 0.28, y)), (0.19, 0.225), "navy", **PLAIN)


def storm_gear(m):
    """Gear with a lightning bolt: the emblem of every alliance."""
    with m.facing(turn=0.16, lean=0.10):
        m.prism("z", gear(0.92, 10), (-0.12, 0.10), "steel", 0.035)
        m.prism("z", disc(0.62), (0.08, 0.16), "gold", 0.03, outline=0.7)
        m.prism("z", disc(0.53), (0.15, 0.18), "navy", 0.01, outline=0.5)
        m.prism("z", moved(BOLT, scale=1.06), (0.16, 0.28), "gold", 0.035)
