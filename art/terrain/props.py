"""Small things of the generated base: trees, rocks, shore and decor, with their rows of props.json.

    blender -b -P terrain/props.py -- RAW SAMPLES [NAME …]   raw pictures and shadows
    python3 terrain/props.py RAW ASSETS                      finished pictures, rows put into props.json
"""

import json
import math
import sys
from pathlib import Path

HERE = Path(__file__).resolve().parent
sys.path[:0] = [str(HERE), str(HERE.parent)]

import numpy as np  # noqa: E402

import ground_props  # noqa: E402
from grade import bleed, grade_picture, load_png, save_webp  # noqa: E402
from ground_props import Prop  # noqa: E402

SHADOW = np.array([0.043, 0.086, 0.133], np.float32)  # the outline's colour
HALF = math.pi / 2
LAMP_HIGH, GLOW = 1.05, np.array([1.0, 0.84, 0.47], np.float32)  # units
LAMPS = {"lamp_xp": (0.2, 0), "lamp_xn": (-0.2, 0), "lamp_yp": (0, 0.2), "lamp_yn": (0, -0.2)}


def _container(paint, yaw):
    def draw(m, rng):
        from models import props

        props.container(m, (0, 0, 0), yaw, paint, (1.7, 0.74, 0.72))

    return draw


def _crates(seed):
    def draw(m, rng):
        spots = (
            (-0.18, -0.16, 0, 0.36),
            (0.2, -0.1, 0, 0.32),
            (0.05, 0.24, 0, 0.28),
            (-0.12, -0.12, 0.36, 0.26),
        )
        for x, y, z, side in spots[: 4 - seed]:
            m.crate((x, y, z), side, yaw=rng.uniform(-0.2, 0.2))

    return draw


def _barrels(paint):
    def draw(m, rng):
        for x, y in ((-0.18, -0.12), (0.12, -0.2), (0.0, 0.16), (0.28, 0.1)):
            m.barrel((x, y, 0), 0.13, 0.34, paint, "iron")

    return draw


def _hedgehog(m, rng):
    from models import props

    props.tank_trap(m, (0, 0, 0), 0.36)


def _truck(yaw):
    def draw(m, rng):
        from models import vehicles

        with m.moved((0, 0, 0), yaw=yaw, scale=0.92):
            vehicles.ore_truck(m, loaded=False)

    return draw


def _pylon(m, rng):
    """The game hangs its three wires at 3.35 levels, 0.42 cells apart along y."""
    top = 3.35 * 0.8165
    m.lattice((-0.2, -0.2, 0.2, 0.2), (0, top - 0.15), 0.13, "steel", 6, 0.05, 0.035)
    m.beam((0, -0.5, top - 0.15), (0, 0.5, top - 0.15), (0.08, 0.07), "steel", 0.012)
    for y in (-0.42, 0, 0.42):
        m.rod((0, y, top - 0.12), (0, y, top + 0.02), 0.04, "white", end_radius=0.025)


def _fence(dx, dy):
    def draw(m, rng):
        from models import props

        props.fence(m, [(-dx, -dy), (dx, dy)])

    return draw


def _pebbles(m, rng):
    for _ in range(11):
        spot = rng.gauss(0, 0.2), rng.gauss(0, 0.2), 0.0
        m.stone(
            spot,
            rng.uniform(0.03, 0.065),
            rng.choice(("rock", "rock_dark", "pebble")),
            rng,
            outline=0.5,
        )


def _lamp(dx, dy):
    return lambda m, rng: m.lamp_post((0, 0, 0), LAMP_HIGH, (dx, dy))


def _flag(m, rng):
    m.block((0, 0, 0), (0.3, 0.3, 0.1), "concrete", 0.03)
    m.flag((0, 0, 0.08), 1.5)


def _sandbags(m, rng):
    m.sandbag_wall((0, -0.95), (0, 0.95))


OWN = {  # name -> model, footprint
    "flag": (Prop(_flag, 0.9, 1.8), (1, 1)),
    "sandbags_y": (Prop(_sandbags, 1.1, 0.5), (1, 2)),
    "hedgehog": (Prop(_hedgehog, 0.5, 0.6), (1, 1)),
    "truck_x": (Prop(_truck(0), 1.3, 1.0), (2, 1)),
    "truck_y": (Prop(_truck(HALF), 1.3, 1.0), (1, 2)),
    "crates_0": (Prop(_crates(0), 0.6, 0.7), (1, 1)),
    "crates_1": (Prop(_crates(1), 0.6, 0.5, 4), (1, 1)),
    "barrels_0": (Prop(_barrels("red"), 0.5, 0.5), (1, 1)),
    "barrels_1": (Prop(_barrels("steel_dark"), 0.5, 0.5), (1, 1)),
    "pylon_x": (Prop(_pylon, 0.8, 3.0), (1, 1)),
    "fence_x": (Prop(_fence(0.5, 0), 0.6, 0.5), (1, 1)),
    "fence_y": (Prop(_fence(0, 0.5), 0.6, 0.5), (1, 1)),
    "pebbles_0": (Prop(_pebbles, 0.6, 0.2, 3), (1, 1)),
    "pebbles_1": (Prop(_pebbles, 0.6, 0.2, 8), (1, 1)),
}
for name, reach in LAMPS.items():
    OWN[name] = Prop(_lamp(*reach), 0.4, 1.3), (1, 1)
for colour, paint in (("olive", "olive"), ("red", "rust"), ("blue", "roof_blue")):
    OWN[f"container_{colour}_x"] = Prop(_container(paint, 0), 1.1, 0.9), (2, 1)
    OWN[f"container_{colour}_y"] = Prop(_container(paint, HALF), 1.1, 0.9), (1, 2)

TREES = [
    "bush_1", "bush_2", "leaf_0", "leaf_1", "leaf_2", "leaf_3", "mixed_0", "mixed_1", "mixed_2",
    "pine_0", "pine_1", "pine_2", "pine_3", "pines_0", "pines_1", "pines_2", "pines_3",
]  # fmt: skip
ROCKS = ["rock_1", "rock_2", "rock_4", "rock_5", "rocks_0", "rocks_1", "rocks_2", "rocks_3"]
SHORE = {
    "rock": ["rock_0", "rock_1", "rock_3", "rock_5"], "boulder": ["rocks_1", "rocks_3"],
    "bush": ["bush_0", "bush_1", "bush_2", "bush_3"], "reed": ["reeds_0", "reeds_1", "reeds_2"],
    "pebbles": ["pebbles_0", "pebbles_1"],
}  # fmt: skip


def table():
    """Name in props.json -> raw picture and row; the anchor is added when the picture is cut."""
    rows = {
        name: (name, {"footprint": list(size), "group": "decor"})
        for name, (_, size) in OWN.items()
        if "pebbles" not in name
    }
    for raw in TREES:
        side = 2 if raw[:5] in ("pines", "mixed") else 1
        rows[f"tree_{raw}"] = raw, {"footprint": [side, side], "group": "trees"}
    for i in range(4):  # named only by map files: too large for places chosen by hashes
        rows[f"crag_{i}"] = f"crag_{i}", {"footprint": [3, 3], "group": "crags"}
    for i, raw in enumerate(ROCKS):
        rows[f"rock_{i}"] = raw, {"footprint": [1, 1], "group": "rocks"}
    for kind, raws in SHORE.items():
        for i, raw in enumerate(raws):
            side = 2 if kind == "boulder" else 1
            rows[f"shore_{kind}_{i}"] = raw, {
                "footprint": [side, side],
                "group": "shore",
                "kind": kind,
            }
    return rows


def glow(picture, anchor, x, y):
    """Warm light behind a lamp's head: a sprite cannot add light, so it shines round the lamp only."""
    rows, columns = np.mgrid[0 : picture.shape[0], 0 : picture.shape[1]]
    across, down = anchor[0] + (x - y) * 64, anchor[1] + (x + y) * 32 - (LAMP_HIGH - 0.05) * 78.4
    near = np.clip(1 - np.hypot(columns - across, rows - down) / 34, 0, 1)
    light, cover = np.minimum(1.4 * near[..., None] ** 2, 0.95), picture[..., 3:].copy()
    alpha = cover + light * (1 - cover)
    lit = picture[..., :3] * cover + GLOW * light * (1 - cover)
    picture[..., :3], picture[..., 3:] = lit / np.maximum(alpha, 1e-4), alpha


def hanging_point(row):
    """From the ground point to the px that the game puts in place: decor and rocks hang on a corner."""
    w, h = row["footprint"]
    return (-(w - h) * 32, -(w + h) * 16) if row["group"] in ("decor", "rocks") else (0, 0)


def finish(raw, folder, points):
    """The thing on its own soft shadow, cut to what is seen and to its points; its ground point in px."""
    prop = OWN[raw][0] if raw in OWN else ground_props.PROPS[raw]
    _, _, anchor = ground_props.frame_of(prop)
    thing = grade_picture(load_png(folder / f"{raw}.png"))
    shade = 0.62 * load_png(folder / f"{raw}_shadow.png")[..., :1]
    cover = thing[..., 3:]
    alpha = cover + shade * (1 - cover)
    colour = (thing[..., :3] * cover + SHADOW * shade * (1 - cover)) / np.maximum(alpha, 1e-4)
    picture = bleed(np.concatenate([colour, alpha], -1).astype(np.float32))
    if raw in LAMPS:
        glow(picture, anchor, *LAMPS[raw])
    spans = []
    for axis in (0, 1):
        seen = np.flatnonzero(picture[..., 3].max(axis) > 0.02)
        kept = [seen[0], seen[-1], *(anchor[axis] + point[axis] for point in points)]
        spans.append((max(0, min(kept) - 2), max(kept) + 3))
    (left, right), (top, bottom) = spans
    return picture[top:bottom, left:right], (anchor[0] - left, anchor[1] - top)


def write(folder, assets):
    art, rows = assets / "iso_v2/art", table()
    known, done = json.loads((art / "props.json").read_text()), {}
    known = {name: row for name, row in known.items() if not row["file"].startswith("props/")}
    for name, (raw, row) in rows.items():
        if raw not in done:
            points = [hanging_point(other) for source, other in rows.values() if source == raw]
            picture, done[raw] = finish(raw, folder, points)
            save_webp(art / f"props/{raw}.png", picture)
        anchor = [int(a + b) for a, b in zip(done[raw], hanging_point(row))]
        known[name] = {"file": f"props/{raw}.png", "scale": 0.5, "anchor": anchor} | row
    lines = ",\n ".join(f'"{name}": {json.dumps(row)}' for name, row in known.items())
    (art / "props.json").write_text("{\n " + lines + "\n}\n", encoding="utf-8")


if __name__ == "__main__":
    if "--" in sys.argv:
        folder, samples, *names = sys.argv[sys.argv.index("--") + 1 :]
        ground_props.PROPS |= {name: prop for name, (prop, _) in OWN.items()}
        for name in names or sorted({raw for raw, _ in table().values()}):
            ground_props.bake(name, folder, int(samples))
            print("baked", name, flush=True)
    else:
        write(*map(Path, sys.argv[1:]))
