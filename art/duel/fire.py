"""The fire, blast and dust sheets of the module "fx/fire" and "fx/collapse".

    python3 duel/fire.py FOLDER [NAME …]

Everything is a heap of balls (see puffs.py) whose ways, sizes and heat are written here. Times run from
0 to 1 over a sheet; loops end where they begin.
"""

import json
import math
import random
import sys
from pathlib import Path

import numpy as np
from PIL import Image
from scipy import ndimage

sys.path.append(str(Path(__file__).resolve().parent.parent))

from grade import save_webp  # noqa: E402
from outline import outline  # noqa: E402
from puffs import Puff, Tongue, flames, frame, sheet  # noqa: E402


def ease(t, power=3):
    return 1 - (1 - min(1, max(0, t))) ** power


def step(t, low, high):
    t = min(1, max(0, (t - low) / (high - low)))
    return t * t * (3 - 2 * t)


# Rings of a burst, from the hot middle in front to the sooty rim behind: number of balls, how far out,
# how large (all in radii of the burst), by how much earlier they cool.
RINGS = ((6, 0.26, 0.44, 0.0), (10, 0.60, 0.36, 0.10), (14, 0.92, 0.27, 0.20))


def blast(t, size, foot, radius, seed, rise=0.45, streamers=7, air=False):
    """A burst: white at once, then a yellow heart in orange lumps with a red and black rim, then smoke
    that is eaten away. On the ground the lower half is flat."""
    rng, puffs = random.Random(seed), []
    x0, y0 = foot
    centre = y0 - (0 if air else radius * 0.36)
    flat = 0.85 if air else 0.36
    for ring, (count, far, large, early) in enumerate(RINGS):
        for i in range(count):
            angle = 2 * math.pi * (i + 0.5 * ring + rng.uniform(-0.3, 0.3)) / count
            own = rng.uniform(0.82, 1.18)
            out = radius * far * own * (0.25 + 0.75 * ease(t * 2.6))
            up = math.sin(angle)
            lift = radius * rise * max(0, t - 0.12) * (1.1 + 0.5 * up)
            x = x0 + math.cos(angle) * out * 1.08
            y = centre - up * out * (1 if up > 0 else flat) - lift
            r = radius * large * own * (0.45 + 0.55 * ease(t * 3.4)) * (1 - 0.25 * step(t, 0.6, 1))
            s = t + early * rng.uniform(0.7, 1.3)
            heat = 1.12 - 0.30 * step(s, 0.05, 0.24) - 0.38 * step(s, 0.24, 0.52) - 0.50 * step(s, 0.46, 0.74)
            heat += rng.uniform(-0.16, 0.12) * step(t, 0.20, 0.50)
            gone = step(t, 0.52 - early * 0.4 + 0.10 * rng.random(), 0.97)
            puffs.append(
                Puff(
                    x,
                    y,
                    radius * (0.55 - 0.6 * far) - up * 4,
                    r,
                    heat,
                    gone,
                    seed * 50 + ring * 20 + i,
                    t * 26,
                )
            )
    for i in range(streamers):  # burning pieces that draw a tail of balls behind them
        angle = math.pi * ((i + rng.uniform(0.2, 0.8)) / streamers * (2 if air else 1))
        speed, fall = rng.uniform(1.35, 1.75), rng.uniform(0.5, 0.9)
        for k in range(8):
            s = t * 1.5 - k * 0.030
            if not 0 < s < 0.95:
                continue
            way = radius * speed * ease(s, 2)
            x = x0 + math.cos(angle) * way
            y = centre - math.sin(angle) * way * 0.9 + radius * fall * 1.5 * s * s
            r = radius * (0.15 - 0.014 * k) * (1 - step(s, 0.55, 0.95))
            puffs.append(
                Puff(x, min(y, y0 + radius * 0.3), -5, r, 1.05 - 0.10 * k - 0.5 * s, 0, seed + i * 9 + k)
            )
    return frame(puffs, size)


def mushroom(t, size, foot, radius, seed):
    """The big blast: a ring along the ground, a stem, a cap that rolls outwards and up."""
    rng, puffs = random.Random(seed), []
    x0, y0 = foot
    top = y0 - radius * (0.35 + 2.05 * ease(t * 1.25, 2))
    wide = radius * (0.42 + 0.62 * ease(t * 1.5, 2))
    cooling = 1.1 - 0.30 * step(t, 0.08, 0.3) - 0.45 * step(t, 0.25, 0.65) - 0.35 * step(t, 0.6, 0.95)
    for ring, count, share in ((1.0, 15, 0), (0.55, 9, 0.34), (0.0, 1, 0.5)):
        for i in range(count):
            angle = 2 * math.pi * (i + rng.uniform(-0.3, 0.3)) / count
            own = rng.uniform(0.88, 1.12)
            x = x0 + math.cos(angle) * wide * ring
            y = top + math.sin(angle) * wide * ring * 0.36 - radius * share * own
            z = math.sin(angle) * wide * ring * 0.8 + radius * share * 0.4
            r = radius * own * (0.28 + 0.20 * ease(t * 2))
            heat = cooling + (0.16 if ring == 1.0 and math.sin(angle) > -0.3 else -0.08)
            gone = step(t, 0.66 + 0.1 * rng.random(), 0.99)
            puffs.append(Puff(x, y, z, r, heat, gone, i + int(ring * 99), t * 70))
    for i in range(12):  # stem
        s = i / 11
        y = y0 - radius * 0.1 + (top - y0 + radius * 0.1) * s
        r = radius * (0.34 - 0.12 * math.sin(s * math.pi)) * min(1, t * 6)
        x = x0 + math.sin(i * 2.4) * radius * 0.10
        gone = step(t, 0.62 + 0.1 * rng.random(), 0.97)
        puffs.append(Puff(x, y, -10 + (i % 3) * 8, r, cooling + 0.10 - 0.15 * s, gone, 40 + i, t * 90))
    for i in range(18):  # along the ground
        angle = 2 * math.pi * (i + rng.uniform(-0.3, 0.3)) / 18
        out = radius * (0.35 + 1.20 * ease(t * 1.8))
        x, y = x0 + math.cos(angle) * out, y0 + math.sin(angle) * out * 0.22 - radius * 0.10
        r = radius * rng.uniform(0.15, 0.24) * (1 - 0.5 * step(t, 0.4, 0.9))
        heat = 0.95 - 1.0 * step(t, 0.05, 0.40)
        puffs.append(Puff(x, y, math.sin(angle) * out, r, heat, step(t, 0.42, 0.85), 70 + i, t * 20))
    if t < 0.34:  # the dome of the first moments
        large = radius * (0.30 + 0.85 * ease(t * 4.5)) * (1 - step(t, 0.16, 0.34)) ** 0.6
        for i in range(13):
            angle, out = 2.4 * i, large * math.sqrt(i / 13)
            x, y = x0 + math.cos(angle) * out, y0 - large * 0.80 + math.sin(angle) * out * 0.62
            heat = 1.16 - 0.30 * math.sqrt(i / 13) - 0.9 * max(0, t - 0.12)
            r = large * (0.62 - 0.2 * i / 13)
            puffs.append(Puff(x, y, radius * 1.4 - out * 0.5, r, heat, 0, i, t * 60))
    return frame(puffs, size)


def burning(t, size, foot, width, height, count, seed):
    """A fire that burns on one spot and loops: tall tongues in the middle, low ones in front."""
    rng, shapes, turn = random.Random(seed), [], 2 * math.pi
    for i in range(count):
        place = (i + 0.5) / count * 2 - 1 + rng.uniform(-0.12, 0.12)
        phase, pace, own = rng.uniform(0, turn), rng.choice((1, 2)), rng.uniform(0.8, 1.15)
        front = i % 2  # every second one stands nearer and is lower
        tall = height * own * (1 - 0.62 * abs(place) ** 1.4) * (0.58 if front else 1)
        tall *= 0.84 + 0.16 * math.sin(turn * t * pace + phase)
        wide = width / count * 2.1 * own * (1 - 0.2 * abs(place))
        spot = foot[0] + place * width * 0.82, foot[1] - 7 + 8 * front * (1 - abs(place))
        bend = height * 0.12 * rng.uniform(0.7, 1.3)
        shapes.append(Tongue(*spot, wide, tall, turn * t * pace + phase, bend, 1.0 if front else 0.94))
    return flames(shapes, size, t * 256 * 3)


def rolling(t, size, centre, radius, seed):
    """One ball of a flame thrower: small and white, then broad, torn and red."""
    rng, puffs = random.Random(seed), []
    grow = 0.62 + 0.38 * ease(t * 1.4, 2)
    for i in range(9):
        angle = 2 * math.pi * i / 9 + t * 2.2 + rng.uniform(-0.3, 0.3)
        own = rng.uniform(0.8, 1.2)
        out = radius * 0.50 * grow * (own if i else 0)
        heat = 1.12 - 0.52 * t - 0.55 * step(t, 0.55, 1) + 0.10 * math.cos(angle) - 0.06 * own
        r = radius * own * (0.40 + 0.10 * math.sin(t * 6 + i)) * grow
        gone = step(t, 0.42 + 0.12 * rng.random(), 1.02)
        x = centre[0] + math.cos(angle) * out
        y = centre[1] + math.sin(angle) * out * 0.85 - t * radius * 0.15
        puffs.append(Puff(x, y, math.sin(i * 2.1) * 8, r, heat, gone, seed + i, t * 46))
    return frame(puffs, size)


def dust(t, size, foot, width, seed=3):
    """Cloud of a falling house: a ring that rolls outwards along the ground, then thins."""
    rng, puffs = random.Random(seed), []
    x0, y0 = foot
    for ring, count in ((1.0, 17), (0.62, 9)):
        for i in range(count):
            angle = 2 * math.pi * (i + rng.uniform(-0.35, 0.35)) / count
            own = rng.uniform(0.7, 1.3)
            out = width * ring * (0.62 + 0.42 * ease(t * 1.6)) * own**0.25
            x = x0 + math.cos(angle) * out
            y = y0 + math.sin(angle) * out * 0.47 - width * (0.03 + 0.16 * t) * own * ease(t * 3)
            r = width * own * (0.07 + 0.16 * ease(t * 1.7)) * (1 - 0.25 * step(t, 0.6, 1))
            gone = step(t, 0.30 + 0.2 * rng.random(), 0.97)
            puffs.append(Puff(x, y, math.sin(angle) * out * 0.9, r, 0.0, gone, i + int(ring * 70), t * 40))
    return soft(frame(puffs, size, relief=0.6), 3.2)


def soft(picture, px):
    """Without hard edges and creases: dust must not look like stones."""
    cover = picture[..., 3:]
    blurred = ndimage.gaussian_filter(np.concatenate([picture[..., :3] * cover, cover], -1), (px, px, 0))
    blurred[..., :3] /= np.maximum(blurred[..., 3:], 1e-3)
    return blurred * (blurred[..., 3:] > 0.01)


SHEETS = {  # file: columns, frames, function of the time, whether the last frame leads to the first
    "boom_frag": (8, 64, lambda t: blast(t, (96, 96), (48, 48), 19, 5, 0.2, 9, air=True), False),
    "boom_hit": (8, 64, lambda t: blast(t, (160, 160), (80, 116), 38, 15), False),
    "boom_death": (8, 64, lambda t: blast(t, (192, 192), (96, 149), 48, 21, 0.8, 10), False),
    "boom_nuke": (8, 64, lambda t: mushroom(t, (256, 256), (128, 220), 62, 31), False),
    "ground": (8, 32, lambda t: burning(t, (200, 200), (100, 165), 74, 104, 9, 3), True),
    "tank": (8, 32, lambda t: burning(t, (200, 200), (100, 165), 56, 138, 7, 8), True),
    "wreck": (8, 32, lambda t: burning(t, (200, 200), (100, 165), 42, 150, 5, 14), True),
    "jet": (8, 32, lambda t: rolling(t, (128, 128), (64, 77), 42, 17), False),
    "dust": (8, 32, lambda t: dust(t, (256, 192), (128, 138), 88), False),
    "new_boom": (8, 64, lambda t: blast(t, (128, 128), (64, 98), 32, 27, 0.6, 12), False),
}
PLACES = {"dust": "collapse/dust.png", "new_boom": "../probes/explosion/boom_sheet.png"}  # others: in "fire"
# What every frame keeps of its picture, in px: x, y, width, height. Beyond it hardly anything ever shows. The
# numbers in modules/fx.py follow from it.
KEPT = {
    "boom_frag": (12, 15, 72, 60),
    "boom_hit": (10, 35, 130, 100),
    "boom_death": (12, 24, 156, 144),
    "ground": (24, 56, 152, 144),
    "tank": (40, 16, 120, 164),
    "wreck": (48, 20, 100, 156),
    "jet": (14, 30, 92, 86),
}


def kept(name, picture):
    x, y, width, height = KEPT.get(name, (0, 0, picture.shape[1], picture.shape[0]))
    return picture[y : y + height, x : x + width]


# Light on the ground round the foot of its flames, see fx/flame.glsl: middle and half axes in shares of a frame.
LIGHT = (0.5, 0.72, 0.5, 0.28)
OUTLINES = Path(__file__).with_name("fire_outlines.json")
LEAST = 0.38  # the soft edge that shaders still show


def outlines(name, folder):
    """What has to be painted of each frame: corners x, y, x, y … in thousandths of it. Shaders mix a frame with the
    next one, so an outline stands for both; the frames of a loop share one."""
    columns, count, _, loops = SHEETS[name]
    cover = np.asarray(Image.open(Path(folder) / f"fire/{name}.png"))[..., 3] / 255
    height, width = cover.shape[0] * columns // count, cover.shape[1] // columns
    frames = cover.reshape(-1, height, columns, width).swapaxes(1, 2).reshape(-1, height, width).copy()
    if name == "ground":
        y, x = (np.mgrid[:height, :width] + 0.5) / np.array([height, width]).reshape(2, 1, 1)
        frames[0][((x - LIGHT[0]) / LIGHT[2]) ** 2 + ((y - LIGHT[1]) / LIGHT[3]) ** 2 < 1] = 1
    groups = [frames] if loops else [frames[i : i + 2] for i in range(count)]
    return [
        [round(2000 * place / side) for corner in outline(group.max(0), LEAST) for place, side in zip(corner, (width, height))]
        for group in groups
    ]


def main(folder, *names):
    for name in names or SHEETS:
        columns, count, draw, loops = SHEETS[name]
        frames = [kept(name, draw(i / (count if loops else count - 1))) for i in range(count)]
        path = Path(folder) / PLACES.get(name, f"fire/{name}.png")
        save_webp(path, sheet(frames, columns))
        print("wrote", path, flush=True)
    found = {name: outlines(name, folder) for name in SHEETS if name not in PLACES}
    OUTLINES.write_text(json.dumps(found) + "\n")


if __name__ == "__main__":
    main(*sys.argv[1:])
