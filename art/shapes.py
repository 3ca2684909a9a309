"""Flat outlines [(x, y), …] to pull into prisms: x runs right, y up."""

import math


def disc(radius, centre=(0, 0), sides=28):
    """Circle as a polygon."""
    x, y = centre
    angles = [2 * math.pi * i / sides for i in range(sides)]
    return [(x + radius * math.cos(a), y + radius * math.sin(a)) for a in angles]


def slab(width, height, corner, centre=(0, 0), steps=4):
    """Rectangle with round corners."""
    (cx, cy), outline = centre, []
    for i, (sx, sy) in enumerate(((1, 1), (-1, 1), (-1, -1), (1, -1))):
        x, y = cx + sx * (width / 2 - corner), cy + sy * (height / 2 - corner)
        for step in range(steps + 1):
            a = math.pi / 2 * (i + step / steps)
            outline.append((x + corner * math.cos(a), y + corner * math.sin(a)))
    return outline


def star(radius, inner=0.48, points=5, centre=(0, 0), turn=0.0):
    """Star with a point on top; `inner` = radius of the notches as a share."""
    (x, y), outline = centre, []
    for i in range(points * 2):
        r, a = radius * (inner if i % 2 else 1), math.pi * (0.5 + i / points) + turn
        outline.append((x + r * math.cos(a), y + r * math.sin(a)))
    return outline


def gear(radius, teeth=10, depth=0.16, centre=(0, 0)):
    """Cogwheel with sloped teeth."""
    (x, y), outline = centre, []
    for i in range(teeth):
        for at, high in ((-0.30, 0), (-0.19, 1), (0.19, 1), (0.30, 0)):
            r, a = radius * (1 if high else 1 - depth), 2 * math.pi * (i + at) / teeth + math.pi / 2
            outline.append((x + r * math.cos(a), y + r * math.sin(a)))
    return outline


def moved(outline, shift=(0, 0), scale=1.0, turn=0.0):
    """An outline scaled, turned anticlockwise and shifted."""
    c, s = math.cos(turn) * scale, math.sin(turn) * scale
    return [(shift[0] + x * c - y * s, shift[1] + x * s + y * c) for x, y in outline]


def arc(radius, start, end, steps=12, centre=(0, 0)):
    """Points on a circle from one angle to another."""
    angles = [start + (end - start) * i / steps for i in range(steps + 1)]
    return [(centre[0] + radius * math.cos(a), centre[1] + radius * math.sin(a)) for a in angles]


def band(radii, start, end, steps=12, centre=(0, 0)):
    """Part of a ring between two radii."""
    inner, outer = (arc(r, start, end, steps, centre) for r in radii)
    return inner + outer[::-1]


def speech(width, height, corner, tail, centre=(0, 0)):
    """Round box whose tail, three points from left to right, hangs from its lower edge."""
    outline = slab(width, height, corner, centre)
    cut = len(outline) * 3 // 4  # after the lower left corner
    return outline[:cut] + tail + outline[cut:]


def tube(path, radius, sides=10):
    """Loops of a round bar along a flat path; `radius` is one number or a list, one a point."""
    loops, last = [], len(path) - 1
    for i, (x, y) in enumerate(path):
        (ax, ay), (bx, by) = path[max(0, i - 1)], path[min(last, i + 1)]
        length = math.hypot(bx - ax, by - ay)
        nx, ny = (ay - by) / length, (bx - ax) / length
        r, loop = radius[i] if isinstance(radius, list) else radius, []
        for k in range(sides):
            a = 2 * math.pi * k / sides
            loop.append((x + nx * r * math.cos(a), y + ny * r * math.cos(a), r * math.sin(a)))
        loops.append(loop)
    return loops


BOLT = [(0.10, 0.50), (-0.30, -0.08), (-0.05, -0.08), (-0.16, -0.50), (0.30, 0.12), (0.05, 0.12),
        (0.26, 0.50)]  # fmt: skip
CHECK = [(-0.42, 0.02), (-0.28, 0.16), (-0.10, -0.04), (0.30, 0.36), (0.44, 0.22), (-0.10, -0.32)]
