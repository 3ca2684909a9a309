"""Pictures of the water: lake fields, ripples, mist, lake bed.

    python3 terrain/lake.py ASSETS

A field holds in red the distance to the shore: 0.5 is the waterline, 1 lies 4 cells out in the water.
Everything follows from the map file: change that, run this.
"""

import json
import sys
from pathlib import Path

HERE = Path(__file__).resolve().parent
sys.path[:0] = [str(HERE), str(HERE.parent)]

import numpy as np  # noqa: E402
from scipy import ndimage  # noqa: E402

import model  # noqa: E402
from grade import save_webp  # noqa: E402

PX, RANGE, MARGIN = 8, 4, 4  # px a cell; cells to either side of the shore; cells round the water
SOFT = 0.62  # cells by which corners are rounded


def noise(shape, spot, seed):
    spots = ndimage.gaussian_filter(np.random.default_rng(seed).standard_normal(shape), spot * PX)
    return spots / spots.std()


def field(world, level):
    """Lake field of the ground (0) or of a tier's top, and the rectangle that it covers."""
    water, tier = world.water, world.tiers[level - 1] if level else None
    own = []
    for i, j in water.cells("W"):
        x, y = water.corner(i, j)
        top = sum(t.under(x + 1, y + 1) == "X" for t in world.tiers)
        if top == level:
            own.append((x, y))
    if not own:
        return None
    low = np.min(own, 0) - MARGIN
    size = np.max(own, 0) + 2 + MARGIN - low
    wet = np.zeros(size[::-1] * PX, bool)
    high = np.zeros_like(
        wet
    )  # where the shore must not be seen: under the next tier, beyond the edge
    for j in range(size[1]):
        for i in range(size[0]):
            x, y = low[0] + i + 0.5, low[1] + j + 0.5
            part = np.s_[j * PX : (j + 1) * PX, i * PX : (i + 1) * PX]
            above = any(t.under(x, y) == "X" for t in world.tiers[level:])
            high[part] = above or (tier and tier.under(x, y) != "X")
            wet[part] = (int(x), int(y)) in {
                (a + c, b + d) for a, b in own for c in (0, 1) for d in (0, 1)
            }
    nearest = ndimage.distance_transform_edt(high, return_distances=False, return_indices=True)
    wet = np.where(high, wet[tuple(nearest)], wet)
    soft = ndimage.gaussian_filter(wet.astype(float), SOFT * PX) - 0.5
    shore = (
        soft + 0.10 * noise(wet.shape, 0.9, 7 + level) + 0.03 * noise(wet.shape, 0.3, 17 + level)
    )
    inside = shore > 0
    distance = ndimage.distance_transform_edt(inside) - ndimage.distance_transform_edt(~inside)
    distance = ndimage.gaussian_filter(distance / PX, 0.16 * PX)
    return np.clip(0.5 + distance / RANGE / 2, 0, 1), low, size


def write_fields(folder, world):
    folder.mkdir(parents=True, exist_ok=True)
    for level in range(4):
        found = field(world, level) if level <= len(world.tiers) else None
        if found:
            numbers, low, size = found
            name = f"lake_field{f'_{level}' if level else ''}"
            save_webp(folder / f"{name}.png", numbers)
            place = {"origin": [int(v) for v in low], "size": [int(v) for v in size]}
            (folder / f"{name}.json").write_text(json.dumps(place) + "\n", encoding="utf-8")


if __name__ == "__main__":
    assets = Path(sys.argv[1])
    write_fields(assets / "iso_v2/art/water_shore", model.World(assets))
