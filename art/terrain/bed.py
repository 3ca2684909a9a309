"""Paints the lake bed: one piece for each way water can lie round a corner of the water grid.

    python3 terrain/bed.py ASSETS

A piece shows the 2 x 2 cells round its corner, at double density. The digits of its name tell which
quarters are water: above, right, below, left of the corner on the screen.
"""

import json
import sys
from pathlib import Path

HERE = Path(__file__).resolve().parent
sys.path[:0] = [str(HERE), str(HERE.parent)]

import numpy as np  # noqa: E402
from scipy import ndimage  # noqa: E402

from duel.textures import noise  # noqa: E402
from grade import save_webp  # noqa: E402

SIZE, ANCHOR = (328, 168), (164, 84)  # px; the corner lies in the middle
MUD, SAND = np.array([0.36, 0.47, 0.42]), np.array([0.74, 0.71, 0.55])
STONE, WEED = np.array([0.62, 0.66, 0.62]), np.array([0.26, 0.46, 0.28])
VARIANTS = 2


def piece(kind, variant):
    """Light sand with stones toward the land, darker mud with weed where all is water."""
    rng = np.random.default_rng(int(kind, 2) * 10 + variant)
    v, u = np.mgrid[0 : SIZE[1], 0 : SIZE[0]].astype(np.float32) + 0.5
    across, down = (u - ANCHOR[0]) / 64, (v - ANCHOR[1]) / 32
    x, y = (down + across) / 2, (down - across) / 2
    quarters = {(-1, -1): kind[0], (1, -1): kind[1], (1, 1): kind[2], (-1, 1): kind[3]}
    wet = np.zeros_like(x)
    for (sx, sy), digit in quarters.items():
        wet += (digit == "1") * (x * sx > 0) * (y * sy > 0)
    wet = ndimage.gaussian_filter(wet, 9, mode="nearest")
    edge = np.maximum(np.abs(x), np.abs(y))
    cover = np.clip((1.22 - edge) / 0.40, 0, 1) * np.clip(wet * 3, 0, 1)
    mottle = noise(512, 60, 71 + variant, 3)[: SIZE[1], : SIZE[0]]
    deep = np.clip((wet - 0.55) * 2.6 + (mottle - 0.5) * 0.3, 0, 1)[..., None]
    colour = SAND * (1 - deep) + MUD * deep
    colour = colour * (0.90 + 0.2 * noise(512, 14, 5 + variant, 2)[: SIZE[1], : SIZE[0]])[..., None]
    for _ in range(16 if kind != "1111" else 7):
        a, b = rng.uniform(-1, 1, 2)
        px, py, r = ANCHOR[0] + (a - b) * 64, ANCHOR[1] + (a + b) * 32, rng.uniform(2.5, 8)
        tone = STONE * rng.uniform(0.75, 1.1)
        for scale, shade in ((1.22, 0.45), (1.0, 0.86), (0.72, 1.12)):
            shift = np.hypot(
                (u - px + r * 0.16 * (1.22 - scale) * 4) / r,
                (v - py + r * 0.16 * (1.22 - scale) * 4) / r / 0.62,
            )
            share = np.clip((scale - shift) * r * 0.8, 0, 1)[..., None]
            colour = colour * (1 - share) + tone * shade * share
    for _ in range(3 if "0" not in kind else 1):
        a, b = rng.uniform(-0.7, 0.7, 2)
        px, py = ANCHOR[0] + (a - b) * 64, ANCHOR[1] + (a + b) * 32
        far = np.hypot((u - px) / 20, (v - py) / 11) + 0.55 * (
            noise(512, 9, 90 + variant, 2)[: SIZE[1], : SIZE[0]] - 0.5
        )
        share = np.clip((0.85 - far) * 5, 0, 1)[..., None] * 0.6
        colour = colour * (1 - share) + WEED * share
    return np.dstack([np.clip(colour, 0, 1), cover]).astype(np.float32)


def write(folder):
    pieces = {}
    for number in range(1, 16):
        kind = f"{number:04b}"
        pieces[f"bed_{kind}"] = [f"bed_{kind}_{variant}.png" for variant in range(VARIANTS)]
        for variant, file in enumerate(pieces[f"bed_{kind}"]):
            save_webp(folder / file, piece(kind, variant))
    rows = ",\n  ".join(f'"{kind}": {json.dumps(files)}' for kind, files in pieces.items())
    text = f'{{\n "scale": 0.5,\n "anchor": {list(ANCHOR)},\n "pieces": {{\n  {rows}\n }}\n}}\n'
    (folder / "set.json").write_text(text, encoding="utf-8")


if __name__ == "__main__":
    write(Path(sys.argv[1]) / "iso_v2/art/water_bed")
