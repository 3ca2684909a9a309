"""The outline of a picture: a few corners around all that it shows, so that the game does not paint its clear parts."""

import itertools

import numpy as np

MARGIN = 1  # px that smaller copies of the picture blur beyond its edge
CORNERS = 8


def _hull(points):
    """The convex hull, clockwise as seen on the screen."""

    def half(points):
        chain = []
        for p in points:
            while len(chain) > 1 and _cross(chain[-2], chain[-1], p) <= 0:
                chain.pop()
            chain.append(p)
        return chain[:-1]

    points = sorted(points)
    return half(points) + half(points[::-1])


def _cross(a, b, c):
    return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])


def _meet(a, b, c, d):
    """Where the line through a and b, beyond b, meets that through d and c, beyond c; None if it does not."""
    (ux, uy), (vx, vy) = (b[0] - a[0], b[1] - a[1]), (c[0] - d[0], c[1] - d[1])
    turn = ux * vy - uy * vx
    if abs(turn) < 1e-9:
        return None
    along = ((c[0] - b[0]) * vy - (c[1] - b[1]) * vx) / turn
    back = ((c[0] - b[0]) * uy - (c[1] - b[1]) * ux) / turn
    return (b[0] + along * ux, b[1] + along * uy) if along >= 0 and back >= 0 else None


def outline(alpha, least):
    """Corners [x, y] in px of single density for a picture of double density."""
    height, width = alpha.shape[0] // 2, alpha.shape[1] // 2
    points = set()
    for row in np.flatnonzero(alpha.max(1) > least):
        columns = np.flatnonzero(alpha[row] > least)
        for x, y in itertools.product((columns[0] / 2 - MARGIN, (columns[-1] + 1) / 2 + MARGIN),
                                      (row / 2 - MARGIN, (row + 1) / 2 + MARGIN)):
            points.add((min(max(x, 0), width), min(max(y, 0), height)))
    corners = _hull(points)
    # One side after the other gives way to its neighbours, the cheapest first.
    while len(corners) > CORNERS:
        n, cheapest = len(corners), None
        for i in range(n):
            a, b, c, d = (corners[(i + k) % n] for k in range(4))
            meet = _meet(a, b, c, d)
            if meet and 0 <= meet[0] <= width and 0 <= meet[1] <= height:
                cost = abs(_cross(b, meet, c))
                if not cheapest or cost < cheapest[0]:
                    cheapest = cost, i, meet
        if not cheapest:
            break
        _, i, meet = cheapest
        rest = [corners[(i + 3 + k) % n] for k in range(n - 2)]
        corners = [meet, *rest]
    return [[round(x, 1), round(y, 1)] for x, y in corners]
