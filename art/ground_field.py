"""Grids over the screen on which the ground is painted: map positions, noise, relief.

A `Field` covers a rectangle of the picture with even pixels. Once it is told the heights of the
ground, everything asked from it is what the camera sees there, hills in front of what they hide.
Lengths are in cells, heights in units (1 unit = one cell's side), screen sizes in field px.
"""

import math
from functools import lru_cache

import numpy as np
from scipy import ndimage, sparse

RISE_PX = 32 / math.cos(math.radians(45)) * math.cos(math.radians(30))  # px of one unit upward
LATTICE = 384  # random values a side; noise repeats after so many of its spots
CUBIC_OCTAVES = 3  # finer ones are small enough for straight lines
HIGHEST, DEEPEST = 5.0, 1.2  # units


def step(values, low, high):
    """Smooth step from 0 at `low` to 1 at `high`."""
    t = np.clip((values - low) / (high - low), 0, 1)
    return t * t * (3 - 2 * t)


def line(values, centre, width):
    """Soft line where the values pass a centre."""
    return np.exp(-(((values - centre) / width) ** 2))


@lru_cache(64)
def _lattice(seed, octave):
    values = np.random.default_rng((seed, octave)).random((LATTICE, LATTICE), np.float32)
    if octave < CUBIC_OCTAVES:
        values = ndimage.spline_filter(values, 3, np.float32, mode="grid-wrap")
    return values


def _spread(axis, scale, cubic):
    """Sparse weights that stretch a row of lattice values over positions in cells."""
    place = axis / scale + 7 * LATTICE
    first, t = np.floor(place).astype(np.int64), (place % 1).astype(np.float32)
    if cubic:  # uniform B-spline
        first -= 1
        weights = (
            (1 - t) ** 3,
            3 * t**3 - 6 * t**2 + 4,
            -3 * t**3 + 3 * t**2 + 3 * t + 1,
            t**3,
        )
        weights = [w / 6 for w in weights]
    else:
        weights = [1 - t, t]
    columns = np.stack([first + i for i in range(len(weights))]) % LATTICE
    rows = np.broadcast_to(np.arange(len(axis)), columns.shape)
    cells = (np.stack(weights).ravel(), (rows.ravel(), columns.ravel()))
    return sparse.csr_matrix(cells, shape=(len(axis), LATTICE), dtype=np.float32)


class Field:
    """`columns` × `rows` pixels of `pixel` field px each from the screen point (left, top)."""

    def __init__(self, left, top, columns, rows, pixel):
        self.left, self.top, self.columns, self.rows, self.pixel = left, top, columns, rows, pixel
        self.above, below = math.ceil(DEEPEST * RISE_PX / pixel), math.ceil(
            HIGHEST * RISE_PX / pixel
        )
        self.across = (left + (np.arange(columns) + 0.5) * pixel) / 32  # x - y
        count = self.above + rows + below
        self.down = (top + (np.arange(count) - self.above + 0.5) * pixel) / 16  # x + y if flat
        self.hit = None
        self._place()

    def _place(self):
        down = self.see(np.repeat(self.down.astype(np.float32)[:, None], self.columns, 1))
        across = self.across.astype(np.float32)
        self.x, self.y = (down + across) / 2, (down - across) / 2

    def see(self, layer):
        """Bring a layer of the map onto the screen; before `raise_ground` it stays as it is."""
        if self.hit is None:
            return layer
        row, t = self.hit
        return _pick(layer, row) * (1 - t) + _pick(layer, row + 1) * t

    def noise(self, scale, seed, octaves=4):
        """Smooth noise 0 to 1 whose largest spots measure `scale` cells."""
        total, weight = 0, 0
        for octave in range(octaves):
            cubic, size = octave < CUBIC_OCTAVES, scale / 2**octave * math.sqrt(2)
            values = _lattice(seed, octave)
            over_columns = np.ascontiguousarray((_spread(self.across, size, cubic) @ values).T)
            total = total + 0.5**octave * (_spread(self.down, size, cubic) @ over_columns)
            weight += 0.5**octave
        return self.see(np.clip((total / weight - 0.5) * 1.55 + 0.5, 0, 1))

    def slopes(self, height):
        """Rise per cell along x and y of heights that lie on this grid."""
        down, across = np.gradient(height)
        down, across = down * (16 / self.pixel), across * (32 / self.pixel)
        return down + across, down - across

    def raise_ground(self, height):
        """Give every flat pixel its height; from now on the field is the camera's view."""
        count = len(self.down)
        place = np.arange(count, dtype=np.float32)[:, None] - self.above
        place = place - height * (RISE_PX / self.pixel)  # screen row of every ground point
        nearest = np.minimum.accumulate(place[::-1])[::-1]
        wanted, steps = np.arange(self.rows, dtype=np.float32), np.arange(count, dtype=np.float32)
        hit = np.empty((self.rows, self.columns), np.float32)
        for column in range(self.columns):
            hit[:, column] = np.interp(wanted, nearest[:, column], steps)
        row = np.minimum(hit.astype(np.int32), count - 2)
        self.hit = row, hit - row
        self._place()

    def at(self, layer, x, y):
        """Values of a flat layer at map points."""
        column = ((np.asarray(x) - y) * 32 - self.left) / self.pixel
        row = ((np.asarray(x) + y) * 16 - self.top) / self.pixel + self.above
        rows, columns = layer.shape[:2]
        return layer[
            np.clip(row, 0, rows - 1).astype(int), np.clip(column, 0, columns - 1).astype(int)
        ]


def _pick(layer, row):
    if layer.ndim == 3:
        return np.take_along_axis(layer, row[..., None], 0)
    return np.take_along_axis(layer, row, 0)
