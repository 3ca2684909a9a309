"""Paints the waterfall that the game cuts and stretches along every edge facing the viewer.

    python3 terrain/falls.py ASSETS

kit@2x.png is at double density: all numbers in kit.json are field px. The crest slopes like a cell's
side. Slices are laid over each other, so all is opaque or clear: half-clear parts would show as stripes. The three maps lie over the same
area at a quarter of its size, in the form of the painted base: where water is and how it flows, where
it falls, and how it looks without streaks.
"""

import json
import sys
from pathlib import Path

HERE = Path(__file__).resolve().parent
sys.path[:0] = [str(HERE), str(HERE.parent)]

import numpy as np  # noqa: E402
from scipy import ndimage  # noqa: E402

from grade import bleed, save_webp  # noqa: E402

DENSITY, SLOPE = 2, 0.5
WIDE, SIDE = 320, 40  # the curtain, whose middle third repeats, and the room beside it
ABOVE, BELOW, HIGH = 40, 310, 118.4  # rows over and under the crest; the curtain's own height
WATER = np.array(
    [
        (0.090, 0.330, 0.470),
        (0.200, 0.520, 0.640),
        (0.420, 0.740, 0.810),
        (0.720, 0.915, 0.940),
        (0.965, 0.990, 0.985),
    ],
    np.float32,
)
OUTLINE = np.array([0.055, 0.170, 0.240], np.float32)


def noise(shape, spots, seed):
    rows = ndimage.gaussian_filter(np.random.default_rng(seed).standard_normal(shape), spots)
    return rows / rows.std()


def tones(value, steps=(-0.9, 0.0, 0.75, 1.5), soft=0.10):
    """Flat colours with clear borders."""
    colour = np.broadcast_to(WATER[0], (*value.shape, 3)).copy()
    for step, tone in zip(steps, WATER[1:]):
        share = np.clip((value - step) / soft + 0.5, 0, 1)[..., None]
        colour = colour * (1 - share) + tone * share
    return colour


def lay(picture, colour, cover):
    cover = np.clip(cover, 0, 1)[..., None]
    alpha = cover + picture[..., 3:] * (1 - cover)
    below = picture[..., :3] * picture[..., 3:] * (1 - cover)
    picture[..., :3] = (colour * cover + below) / np.maximum(alpha, 1e-4)
    picture[..., 3:] = alpha


def balls(shape, spots):
    """Heap of balls seen from the front: cover, light on the form."""
    rows, columns = np.mgrid[0 : shape[0], 0 : shape[1]].astype(np.float32)
    height = np.full(shape, -1e3, np.float32)
    for x, y, radius, lift in spots:
        inside = radius**2 - (columns - x) ** 2 - (rows - y) ** 2
        height = np.maximum(
            height, np.where(inside > 0, np.sqrt(np.maximum(inside, 0)) + lift, -1e3)
        )
    cover = height > -500
    solid = np.where(cover, height, 0)
    down, across = np.gradient(ndimage.gaussian_filter(solid, 1.0))
    light = (-across * 0.55 - down * 0.9) / np.sqrt(1 + across**2 + down**2) * -1
    return ndimage.gaussian_filter(cover.astype(np.float32), 0.7), light


def paint(seed=5):
    """The upright picture: row = way below the crest, column = way along it."""
    k = DENSITY
    shape = (ABOVE + BELOW) * k, (WIDE + 2 * SIDE) * k
    rows, columns = np.mgrid[0 : shape[0], 0 : shape[1]].astype(np.float32)
    down, along = (rows + 0.5) / k - ABOVE, (columns + 0.5) / k - SIDE
    rng = np.random.default_rng(seed)
    picture = np.zeros((*shape, 4), np.float32)

    # streaks, long in the fall, bent a little; smooth and bright where the water tips over
    long, short = noise(shape, (34 * k, 1.7 * k), seed), noise(shape, (13 * k, 0.8 * k), seed + 1)
    wide = noise(shape, (60 * k, 6 * k), seed + 2)
    value = (
        0.25 + 0.55 * long + 0.40 * short + 0.35 * wide + 0.9 * np.clip(down / HIGH - 0.62, 0, 1)
    )
    lip = np.exp(-(((down - 3) / 7) ** 2))
    value = value * (1 - 0.75 * lip) + 1.5 * lip
    bend = (
        2.2
        * np.clip(down / 25, 0, 1)
        * noise((shape[0], 2), (9 * k, 0), seed + 3).repeat(shape[1] // 2, 1)
    )
    wide_foot = 1 + 3.5 * np.clip(down / HIGH, 0, 1)
    inside = np.minimum(along, WIDE - along) + wide_foot + bend  # px to the nearer side
    foot = HIGH + 2 - down + 3 * noise((1, shape[1]), (0, 4 * k), seed + 4)
    top = down + 2.5
    sheet = np.clip(np.minimum(np.minimum(inside, foot), top) * k * 0.6 + 0.5, 0, 1)
    line = np.clip(np.minimum(np.minimum(inside + 1.4, foot), top) * k * 0.6 + 0.5, 0, 1)
    lay(picture, OUTLINE, line * 0.85)
    lay(picture, tones(value - 0.7 * np.clip(1 - inside / 5, 0, 1)), sheet)

    # the pool: rings of foam on the water, then heaps of spray in front of the curtain's foot
    out = np.clip(down - HIGH, 0, None)
    lying = along + out  # on the ground the way out of the fall leads to the left
    ends = np.clip(np.abs(lying - WIDE / 2) - WIDE / 2 + 44, 0, None) / 60  # round at both ends
    far = np.hypot(ends, (down - HIGH - 4) / 30) + 0.05 * noise(shape, 5 * k, seed + 7)
    below = (down > HIGH - 12) & (lying < WIDE + 6)  # there a bank begins
    for radius, width, gaps in ((1.02, 0.040, 0.2), (1.28, 0.028, 0.7)):
        broken = np.clip((noise(shape, 4 * k, seed + int(radius * 50)) + 0.5 - gaps) * 6, 0, 1)
        lay(picture, WATER[4], np.clip((width - np.abs(far - radius)) * 40, 0, 1) * below * broken)
    white = np.clip((0.97 - far) * 14, 0, 1) * below
    churned = 0.35 + 0.75 * noise(shape, (2.2 * k, 6 * k), seed + 8)
    churned += 0.9 * np.clip(1 - out / 12, 0, 1)
    lay(picture, tones(churned, soft=0.2), white)
    spots = []
    for layer, (count, rise, size) in enumerate(((38, 1, 9.5), (33, 8, 8.0), (36, 14, 6.0))):
        for i in range(count):
            x = SIDE - 6 - rise + (WIDE + 12) * (i + rng.uniform(0.1, 0.9)) / count
            y = ABOVE + HIGH - 5 + rise + rng.normal(0, 2.6)
            spots.append((x * k, y * k, size * k * rng.uniform(0.65, 1.15), layer * 4 * k))
    cover, light = balls(shape, spots)
    lay(picture, OUTLINE * 1.9, ndimage.grey_dilation(cover, 3) * 0.55)
    lay(picture, tones(1.55 + 1.7 * light, soft=0.25), cover)
    still = np.dstack([np.broadcast_to(WATER[2], picture.shape[:2] + (3,)), sheet])
    pool, none = white * (1 - sheet), np.zeros(shape, np.float32)
    # Mist rises where the way down ends: round the foot, and nowhere else.
    near = np.clip(1 - (down - HIGH - 8) / 36, 0, 1) * np.clip(inside / 24 + 0.5, 0, 1)
    falling = np.dstack([sheet, np.clip(down / HIGH, 0, 1) * near, none, none + 1])
    flowing = np.dstack(
        [np.clip(inside / 256, 0, 1), none + 0.5, 0.5 + 0.5 * sheet, np.maximum(sheet, pool)]
    )
    return picture, {"fall_map": falling, "water_map": flowing, "water_clean": still}


def sheared(pixels):
    """The crest slopes by half a px a px."""
    fall = int(np.ceil(pixels.shape[1] * SLOPE))
    result = np.zeros((pixels.shape[0] + fall, *pixels.shape[1:]), np.float32)
    for x in range(pixels.shape[1]):
        shift = int((x + 0.5) * SLOPE)
        result[shift : shift + pixels.shape[0], x] = pixels[:, x]
    return result


def write(folder):
    picture, maps = paint()
    picture = sheared(picture)
    save_webp(folder / "kit@2x.png", bleed(picture))
    for name, layers in maps.items():
        save_webp(folder / f"{name}.png", sheared(layers)[:: 4 * DENSITY, :: 4 * DENSITY])
    high, wide = (side / DENSITY for side in picture.shape[:2])
    data = {
        "rect": [0, 0, int(wide), int(high)], "crest": [SIDE, ABOVE + SIDE * SLOPE], "slope": SLOPE,
        "curtain_x": [SIDE, SIDE + WIDE], "curtain_h": HIGH,
    }  # fmt: skip
    (folder / "kit.json").write_text(json.dumps(data) + "\n", encoding="utf-8")


if __name__ == "__main__":
    write(Path(sys.argv[1]) / "iso_v2/art/fall_v3")
