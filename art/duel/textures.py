"""The three tiling ground textures of the duel, plain data for the shader.

    python3 duel/textures.py FOLDER

ground_layers.png  512², 8 × 8 cells: red grass, green sand, blue earth; 0.5 is the layer's own colour
water.png          256²: red, green slope of the waves (0.5 = flat), blue foam
blotch.png         256², 28 cells: red large soft spots, green finer ones

The camera never turns, so "up on the screen" is one direction of the map: toward -x and -y. Blades of
grass are drawn along it and stand upright in the game.
"""

import math
import sys
from pathlib import Path

import numpy as np
from PIL import Image, ImageDraw
from scipy import ndimage

sys.path.append(str(Path(__file__).resolve().parent.parent))

from grade import save_webp  # noqa: E402

SIZE, CELL = 512, 64  # px of the ground texture, px a cell
FINER = 2
BLADES = 120  # a cell


def noise(size, scale, seed, octaves=4, fall=0.5):
    """Tiling noise, about 0 to 1; `scale` = px of its largest spots."""
    rng, total, weight = np.random.default_rng(seed), 0, 0
    for octave in range(octaves):
        spots = ndimage.gaussian_filter(
            rng.standard_normal((size, size)), scale / 2**octave / 2.5, mode="wrap"
        )
        total = total + fall**octave * spots / spots.std()
        weight += fall ** (2 * octave)
    return 0.5 + total / math.sqrt(weight) / 5


def grass(seed=5):
    """Soft mottle under upright blades: dark at the foot, light at the tip."""
    size, rng = SIZE * FINER, np.random.default_rng(seed)
    mottle = noise(size, 150, 1, 3)
    base = 0.475 + 0.10 * (mottle - 0.5) + 0.05 * (noise(size, 14, 2, 2) - 0.5)
    picture = Image.fromarray((base * 255).astype(np.uint8))
    draw = ImageDraw.Draw(picture)
    count = BLADES * (SIZE // CELL) ** 2
    clumps = noise(size, 60, 9, 2)
    spots = rng.random((count * 2, 2)) * size
    keep = clumps[spots[:, 1].astype(int), spots[:, 0].astype(int)] > 0.30 + 0.4 * rng.random(count * 2)
    spots = spots[keep][:count]
    spots = spots[np.argsort(spots.sum(1))]  # those nearer to the viewer last
    unit = CELL * FINER
    for x, y in spots:
        high = unit * rng.uniform(0.10, 0.25)  # along the diagonal of the map
        wide = unit * rng.uniform(0.018, 0.034)
        lean = rng.normal(0, 0.22) * high
        tone = base[int(y), int(x)] + rng.normal(0.015, 0.03)
        foot = [(x - wide, y + wide), (x + wide, y - wide)]
        tip = (x - high + lean, y - high - lean)
        middle = [(a * 0.55 + tip[0] * 0.45, b * 0.55 + tip[1] * 0.45) for a, b in foot]
        for shape, light in (([*foot, middle[1], middle[0]], tone - 0.07), ([*middle, tip], tone + 0.075)):
            for dx in (0, size) if min(p[0] for p in shape) < 0 else (0,):
                for dy in (0, size) if min(p[1] for p in shape) < 0 else (0,):
                    draw.polygon([(a + dx, b + dy) for a, b in shape], fill=int(np.clip(light, 0, 1) * 255))
    for _ in range(26):  # flowers, in a few clusters; the shader knows them by their brightness
        x, y = rng.random(2) * size
        for _ in range(rng.integers(2, 8)):
            a, b = (v + rng.normal(0, 0.16) * unit for v in (x, y))
            r = unit * rng.uniform(0.012, 0.022)
            draw.ellipse((a - r, b - r, a + r, b + r), fill=255)
    return np.asarray(picture, np.float32) / 255


def stones(size, count, radius, seed, light=0.16):
    """Small lit lumps: light toward the upper left of the screen, dark below."""
    rng, picture = np.random.default_rng(seed), np.zeros((size, size), np.float32)
    v, u = np.mgrid[0:size, 0:size].astype(np.float32)
    for _ in range(count):
        x, y = rng.random(2) * size
        r = radius * rng.uniform(0.5, 1.3)
        span = int(r * 2.2) + 2
        rows, columns = (np.arange(int(c) - span, int(c) + span) for c in (y, x))
        b, a = (rows[:, None] - y) / r, (columns[None] - x) / r
        far = np.sqrt(a * a + b * b) * (1 + 0.15 * np.sin(3 * np.arctan2(b, a) + x))
        body = np.clip((1 - far) * r * 0.6, 0, 1)
        shade = light * (-(a * 0.25 + b * 0.75)) * 1.2 + 0.05
        under = np.clip((1 - np.hypot(a - 0.35, b - 0.35)) * r * 0.4, 0, 1) * -0.16
        index = np.ix_(rows % size, columns % size)
        picture[index] = (
            picture[index] * (1 - body) + np.where(body > 0, shade, 0) * body + under * (1 - body)
        )
    return picture


def sand(seed=21):
    size = SIZE * FINER
    ripples = np.sin(
        (np.add.outer(np.arange(size), np.arange(size)) / size * 2 * np.pi * 20)
        + 9 * noise(size, 170, seed, 2)
    )
    base = 0.5 + 0.09 * (noise(size, 120, seed + 1, 3) - 0.5) + 0.03 * (noise(size, 5, seed + 2, 2) - 0.5)
    return base + 0.010 * ripples + stones(size, 260, 5, seed + 3)


def earth(seed=31):
    size = SIZE * FINER
    clods = noise(size, 34, seed, 3)
    base = 0.5 + 0.16 * (clods - 0.5) + 0.05 * (noise(size, 6, seed + 1, 2) - 0.5)
    return base + stones(size, 520, 6, seed + 2, 0.2)


def shrink(picture):
    n = len(picture) // FINER
    return np.clip(picture, 0, 1).reshape(n, FINER, n, FINER).mean((1, 3))


def water(size=256, seed=41):
    """Waves as slopes; foam as a net of thin, broken lines."""
    height = 0.7 * noise(size, 40, seed, 3) + 0.3 * noise(size, 16, seed + 5, 2)
    across = (np.roll(height, -1, 1) - np.roll(height, 1, 1)) * 9
    down = (np.roll(height, -1, 0) - np.roll(height, 1, 0)) * 9
    rng = np.random.default_rng(seed)
    points = rng.random((46, 2)) * size
    tiled = np.concatenate([points + (a, b) for a in (-size, 0, size) for b in (-size, 0, size)])
    v, u = np.mgrid[0:size, 0:size]
    bend = 16 * (noise(size, 50, seed + 2, 2) - 0.5), 16 * (noise(size, 50, seed + 3, 2) - 0.5)
    far = np.sort(
        np.hypot(
            u[..., None] + bend[0][..., None] - tiled[:, 0], v[..., None] + bend[1][..., None] - tiled[:, 1]
        ),
        -1,
    )
    net = 1 - np.clip((far[..., 1] - far[..., 0]) / 7, 0, 1)
    return np.stack(
        [0.5 + across, 0.5 + down, net * np.clip(noise(size, 60, seed + 4, 2) * 1.6 - 0.2, 0, 1)], -1
    )


def main(folder):
    folder = Path(folder)
    save_webp(folder / "ground_layers.png", np.stack([shrink(layer) for layer in (grass(), sand(), earth())], -1))
    save_webp(folder / "water.png", water())
    soft = np.stack([noise(256, 90, 51, 2), noise(256, 34, 52, 2), noise(256, 22, 53, 1)], -1)
    save_webp(folder / "blotch.png", 0.5 + (soft - 0.5) * 1.5)


if __name__ == "__main__":
    main(sys.argv[1])
