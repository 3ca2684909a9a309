"""Writes what the living water of the base needs: where it is, how it flows, what it mirrors.

Pictures lie over the whole base picture at a quarter of its size, directions are those of the
screen (x right, y down) as 0.5 + 0.5 × direction. There are no falls, so fall_map.png stays away.
"""

import numpy as np
from PIL import Image
from scipy import ndimage

import plan
from grade import grade, save_png
from ground import LIGHT_ON_FLAT, WATER_LEVEL, Shapes, along_path, paint_water, rounded
from ground_cells import COVER_PIXEL
from ground_field import Field, step
from ground_scatter import ORIGIN, PICTURE

QUARTER = 4  # field px of one px
BLOCK = 32  # field px: water is listed in such squares
DEEP = 4.0  # cells from the bank at which the distance ends
TILING = 256  # px of the repeating pictures


def write_water(folder, picture, cover, table):
    """`picture` is the finished base at any size, `cover` hides water under reeds and boats."""
    f = Field(*ORIGIN, PICTURE[0] // QUARTER, PICTURE[1] // QUARTER, QUARTER)
    height = Shapes(f).height()
    f.raise_ground(np.maximum(height, WATER_LEVEL))
    water = step(WATER_LEVEL - f.see(height), -0.004, 0.012)
    to_water = Shapes(f).to_water
    share = QUARTER // COVER_PIXEL
    hidden = cover.reshape(f.rows, share, f.columns, share).mean((1, 3))
    free = water * (1 - hidden)

    flow = 0.5 + 0.5 * _flow(f)
    map_layers = np.clip(-to_water / DEEP, 0, 1), flow[..., 0], flow[..., 1], free
    save_png(folder / "water_map.png", np.stack(map_layers, -1))
    still = paint_water(f, to_water, still=True) * LIGHT_ON_FLAT
    still = np.where(still < 0.0031308, still * 12.92, 1.055 * still ** (1 / 2.4) - 0.055)
    save_png(folder / "water_clean.png", grade(still) * (water > 0)[..., None])
    small = np.asarray(Image.fromarray(picture).resize((f.columns, f.rows), Image.BOX)) / 255
    save_png(folder / "reflection.png", _mirrored(small, water > 0.5))
    save_png(folder / "ripple.png", _ripple())
    save_png(folder / "mist.png", _clouds(5, 3)[..., None] * np.ones(3))
    return {"rects": _blocks(free > 0.3, table)}


def _flow(f):
    """Direction of rivers on the screen, zero on lakes."""
    flow = np.zeros((f.rows, f.columns, 2), np.float32)
    for points, width in plan.RIVERS:
        side, way = along_path(f, rounded(points), width / 2 + 1)
        down, across = np.gradient(way)
        length = np.hypot(across, down) + 1e-6
        inside = step(-np.abs(side), -width / 2 - 0.6, -width / 2 + 0.2) * (length < 1)
        flow += np.stack([across, down], -1) * (inside / length)[..., None]
    return np.clip(ndimage.gaussian_filter(flow, (5, 5, 0)), -1, 1)  # calms down in lakes


def _mirrored(picture, water):
    """What stands at the far bank, upside down below it and fading with the distance."""
    rows = np.arange(len(water))[:, None]
    bank = np.maximum.accumulate(np.where(water, -1, rows), 0)  # last land above each px
    source = np.clip(2 * bank - rows, 0, None)
    mirrored = np.take_along_axis(picture, source[..., None], 0)
    seen = water * (bank >= 0) * np.clip(1 - (rows - bank) / 26, 0, 1)
    return np.concatenate([mirrored * (seen > 0)[..., None], seen[..., None]], -1)


def _clouds(seed, octaves, first=4):
    """Repeating soft noise, 0 to 1."""
    rng, frequency = np.random.default_rng(seed), np.fft.fftfreq(TILING) * TILING
    radius = np.hypot(frequency[:, None], frequency)
    band = (radius >= first) * (radius < first * 2**octaves) / np.maximum(radius, 1) ** 1.4
    waves = np.fft.ifft2(np.fft.fft2(rng.normal(size=(TILING, TILING))) * band).real
    return np.clip(0.5 + waves / waves.std() * 0.18, 0, 1)


def _ripple():
    """Slope of small waves in red and green, 0.5 = level."""
    waves = _clouds(3, 2, first=5)
    slopes = [np.roll(waves, -1, axis) - np.roll(waves, 1, axis) for axis in (1, 0)]
    slopes = [0.5 + slope / np.abs(slope).max() * 0.5 for slope in slopes]
    return np.stack([*slopes, np.zeros_like(waves)], -1)


def _blocks(water, table):
    """Squares that hold water, joined in rows and cut at the borders of the tiles."""
    size, rects = BLOCK // QUARTER, []
    rows, columns = water.shape[0] // size, water.shape[1] // size
    wet = water[: rows * size, : columns * size].reshape(rows, size, columns, size).any((1, 3))
    for row, (top, bottom) in enumerate(zip(table["ys"], table["ys"][1:])):
        for column, (left, right) in enumerate(zip(table["xs"], table["xs"][1:])):
            for y in range(top // BLOCK, -(-bottom // BLOCK)):
                line = np.flatnonzero(wet[y, left // BLOCK : right // BLOCK]) if y < rows else ()
                for run in (
                    np.split(line, np.flatnonzero(np.diff(line) > 1) + 1) if len(line) else ()
                ):
                    x, high = left + int(run[0]) * BLOCK, max(y * BLOCK, top)
                    low = min(y * BLOCK + BLOCK, bottom)
                    rects.append([row, column, x, high, len(run) * BLOCK, low - high, 0])
    return rects
