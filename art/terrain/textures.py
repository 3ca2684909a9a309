"""Tiling pictures of the ground, data for the shaders.

    python3 terrain/textures.py ASSETS

layers.png  512 x 512 field px: red blades of grass, green sand, blue earth; 0.5 is the layer's own
            colour. Painted as seen on the screen, not laid on the map: blades stay sharp
spots.png   soft spots: red large, green and blue finer
ripple.png  16 x 16 cells: red, green slope of the waves, blue strokes of light
mist.png    red: how dense the mist is
cliff_fill  turf, for the soft outer rim that the game lays behind the far edges
"""

import sys
from pathlib import Path

HERE = Path(__file__).resolve().parent
sys.path[:0] = [str(HERE), str(HERE.parent)]

import numpy as np  # noqa: E402
from PIL import Image, ImageDraw  # noqa: E402

from duel.textures import noise, stones  # noqa: E402
from grade import save_webp  # noqa: E402

SIZE, FINER = 1024, 2  # px of layers.png: 512 x 512 field px
PX = 2 * FINER  # drawn px for one field px
BLADES = 76000
GRASS, RIM_TINT = np.array([0.430, 0.515, 0.228]), np.array(
    [0.86, 0.84, 0.78]
)  # the game tints the rim


def grass(seed=5):
    """Fine upright blades in tufts: dark between them, light at their tips."""
    size, rng = SIZE * FINER, np.random.default_rng(seed)
    base = 0.455 + 0.07 * (noise(size, 300, 1, 2) - 0.5) + 0.03 * (noise(size, 30, 2, 2) - 0.5)
    picture = Image.fromarray((base * 255).astype(np.uint8))
    draw = ImageDraw.Draw(picture)
    tufts = noise(size, 110, 9, 3)
    spots = rng.random((BLADES, 2)) * size
    for x, y in spots[np.argsort(spots[:, 1])]:  # those nearer to the viewer last
        tuft = np.clip(tufts[int(y), int(x)], 0.34, 1)  # nowhere bald
        if tuft < 0.10 + 0.42 * rng.random():
            continue
        high, half = PX * rng.uniform(2.4, 6.0) * (0.5 + 1.0 * tuft), PX * rng.uniform(0.40, 0.72)
        lean, tone = rng.normal(0, 0.28) * high, base[int(y), int(x)] * rng.normal(1.0, 0.07)
        middle = y - high * 0.5, x + lean * 0.35
        for dx in (0, size) if x < high else (0,):
            for dy in (0, size) if y < high else (0,):
                foot, bend, tip = (
                    (x + dx, y + dy),
                    (middle[1] + dx, middle[0] + dy),
                    (x + lean + dx, y - high + dy),
                )
                low = [
                    (foot[0] - half, foot[1]),
                    (foot[0] + half, foot[1]),
                    (bend[0] + half * 0.8, bend[1]),
                    (bend[0] - half * 0.8, bend[1]),
                ]
                draw.polygon(low, fill=int(np.clip(tone * 0.90, 0, 0.6) * 255))
                draw.polygon([low[3], low[2], tip], fill=int(np.clip(tone * 1.22, 0, 0.66) * 255))
    for _ in range(34):  # flowers, in a few clusters; the shader knows them by their brightness
        x, y = rng.random(2) * size
        for _ in range(rng.integers(1, 6)):
            a, b, r = (
                x + rng.normal(0, 14 * PX),
                y + rng.normal(0, 7 * PX),
                PX * rng.uniform(0.45, 0.7),
            )
            draw.ellipse((a - r, b - r, a + r, b + r), fill=255)
    return np.asarray(picture, np.float32) / 255


def sand(seed=21):
    size = SIZE * FINER
    base = (
        0.5
        + 0.08 * (noise(size, 260, seed + 1, 3) - 0.5)
        + 0.05 * (noise(size, 7, seed + 2, 2) - 0.5)
    )
    return base + stones(size, 420, 7, seed + 3)


def earth(seed=31):
    size = SIZE * FINER
    base = (
        0.5 + 0.16 * (noise(size, 110, seed, 4) - 0.5) + 0.05 * (noise(size, 9, seed + 1, 2) - 0.5)
    )
    return base + stones(size, 620, 5.5, seed + 2, 0.26)


def shrink(picture):
    n = len(picture) // FINER
    return np.clip(picture, 0, 1).reshape(n, FINER, n, FINER).mean((1, 3))


def ripples(size=512, seed=41):
    """Slopes of waves, and long strokes of light that lie across the screen."""
    height = 0.7 * noise(size, 44, seed, 3) + 0.3 * noise(size, 16, seed + 5, 2)
    across, down = ((np.roll(height, -1, axis) - np.roll(height, 1, axis)) * 9 for axis in (1, 0))
    rng, finer = np.random.default_rng(seed), 4
    picture = Image.new("L", (size * finer, size * finer))
    draw, cell = ImageDraw.Draw(picture), size * finer / 16
    for _ in range(90):
        x, y = rng.random(2) * size * finer
        long, bend, thick = (
            cell * rng.uniform(0.5, 1.5),
            rng.uniform(-0.16, 0.16),
            cell * rng.uniform(0.030, 0.055),
        )
        line = []
        for t in np.linspace(-1, 1, 25):
            out = bend * (1 - t * t) * cell * 1.6 + 0.05 * cell * np.sin(4 * t + x)
            line.append((x + t * long / 2 + out, y - t * long / 2 + out, thick * (1 - t * t)))
        shape = [(a + w, b + w) for a, b, w in line] + [
            (a - w, b - w) for a, b, w in reversed(line)
        ]
        for dx in (-size * finer, 0, size * finer):
            for dy in (-size * finer, 0, size * finer):
                draw.polygon([(a + dx, b + dy) for a, b in shape], fill=255)
    strokes = np.asarray(picture.resize((size, size), Image.LANCZOS), np.float32) / 255
    return np.stack([0.5 + across, 0.5 + down, strokes], -1)


def main(assets):
    art = Path(assets) / "iso_v2/art"
    blades = shrink(grass())
    save_webp(art / "ground/layers.png", np.stack([blades, shrink(sand()), shrink(earth())], -1))
    turf = (GRASS / RIM_TINT)[None, None] * (0.10 + 1.80 * np.minimum(blades[:512, :512], 0.68))[
        ..., None
    ]
    save_webp(art / "cliff_fill.png", turf)
    mist = noise(256, 60, 61, 4)
    save_webp(art / "water_shore/tex/mist.png", np.stack([mist, mist, mist], -1))
    soft = np.stack([noise(256, 90, 51, 2), noise(256, 34, 52, 2), noise(256, 22, 53, 1)], -1)
    save_webp(art / "ground/spots.png", 0.5 + (soft - 0.5) * 1.5)
    save_webp(art / "water_shore/tex/ripple.png", ripples())


if __name__ == "__main__":
    main(sys.argv[1])
