"""Bakes the cliff set: raw rocks with Blender, then turf, grade and set.json.

    blender -b -P terrain/cliffs.py -- RAW SAMPLES [NAME …]   raw pictures
    python3 terrain/cliffs.py RAW ASSETS                      the set that the game reads
"""

import json
import sys
from pathlib import Path

HERE = Path(__file__).resolve().parent
sys.path[:0] = [str(HERE), str(HERE.parent)]

import numpy as np  # noqa: E402
from scipy import ndimage  # noqa: E402

from blades import OUTLINE, dropped, lay, tips  # noqa: E402
from grade import bleed, grade_picture, load_png, save_png, save_webp  # noqa: E402
from model import CASES, MIDS  # noqa: E402

DENSITY = 2
SIZE, ANCHOR = (392, 452), (196, 252)  # px of a raw picture; the anchor is the tile's origin
LEVELS = 3
RIM = 0.30  # cells by which the turf stands out over the border
ROUND = 0.70
WET = "wx"  # variants for the waterside: no stones at their foot
BUSHY = "d"
HEAPS = "be"  # where a part of the wall has come down
# Corners stand in diagonal rows, where the game takes every piece in turn only of five.
VARIANTS = {
    1: "abcdew", 11: "abcdew", 3: "abcdwx", 9: "abcdwx", 6: "ab", 12: "ab", 4: "a", 14: "a",
}  # fmt: skip; others: "aw"
FAR = (4, 6, 12, 14)  # nothing but turf is seen of these
TAILS = {3: "ab", 9: "ab", 1: "ab"}  # a line of cliffs can stop at either end of these
NORMALS = {3: (0, 1), 9: (1, 0), 6: (-1, 0), 12: (0, -1)}
CORNER = {1: (1, 1), 2: (-1, 1), 4: (-1, -1), 8: (1, -1)}  # outward, of the one high corner
GRASS = np.array([0.430, 0.515, 0.228], np.float32)  # as in iso_v2/cliff_water.glsl
CRACK = np.array([0.035, 0.055, 0.080], np.float32)
JOINTS = {9: (-1,), 8: (-1,), 3: (1,), 2: (1,), 11: (-1, 1)}  # where a piece is cut: left, right
RIM_SHADE = np.array([0.12, 0.13, 0.05], np.float32)


def names():
    pieces = {f"c{case:02}{v}": case for case in CASES for v in VARIANTS.get(case, "aw")}
    return pieces | {f"tail{case:02}{end}": case for case, ends in TAILS.items() for end in ends}


def low_end(name):
    """The end at which a line of cliffs stops with this piece."""
    return name[-1] if name.startswith("tail") else ""


def normal(case):
    """From the high side to the low side."""
    if case in NORMALS:
        return NORMALS[case]
    x, y = CORNER[case] if case in CORNER else (-v for v in CORNER[15 - case])
    return round(x * 0.5**0.5, 4), round(y * 0.5**0.5, 4)


# raw pictures


def render(name, case, folder, samples):
    import bpy

    import stage
    from models import cliffs
    from models.plants import BUSH, forget_plants, plant
    from parts import Model

    stage.set_up(samples)
    forget_plants()
    seed, low = sum(map(ord, name)) * 7, low_end(name)
    model = Model(seed=seed)
    if low:
        cliffs.tail(model, case, low)
    else:
        cliffs.cliff(model, case, scree=name[-1] not in WET, heap=name[-1] in HEAPS)
    if not model.points:
        return
    model.add_to_scene("rocks")
    for spot, number, scale in cliffs.bushes(case, seed) if name[-1] in BUSHY else ():
        plant(BUSH, spot, number, scale)
    for low, high in _high_ground(case, low):  # throws its shadow, is not seen
        _block(low, high, 2.2).visible_camera = False
    if case in (7, 13):  # here the plateau comes forward and hides the end of its own wall
        low, high = ((-9, 1.03), (9, 9)) if case == 13 else ((1.03, -9), (9, 9))
        front = _block(low, high, cliffs.TOP)
        front.is_holdout, front.visible_shadow = True, False
    for near, far in cliffs.neighbour(case) if low_end(name) != "b" else ():
        count = len(near)
        sides = [(i, (i + 1) % count, (i + 1) % count + count, i + count) for i in range(count)]
        mesh = bpy.data.meshes.new("neighbour")
        points = [(x, -y, z) for x, y, z in near + far]
        mesh.from_pydata(points, [], [*sides, tuple(range(count)), tuple(range(count, 2 * count))])
        body = bpy.data.objects.new("neighbour", mesh)
        bpy.context.scene.collection.objects.link(body)
        body.is_holdout, body.visible_shadow, body.visible_diffuse = True, False, False
    bpy.ops.mesh.primitive_plane_add(size=60, location=(0, 0, -0.012))
    ground = bpy.context.object
    ground.visible_shadow = ground.visible_diffuse = False
    ground.is_shadow_catcher = True
    stage.aim(stage.Frame(*SIZE, ANCHOR, DENSITY))
    save_png(Path(folder) / f"{name}.png", stage.render())


def _block(low, high, height):
    import bpy

    middle = [(a + b) / 2 for a, b in zip(low, high)]
    bpy.ops.mesh.primitive_cube_add(size=1, location=(middle[0], -middle[1], height / 2))
    block = bpy.context.object
    block.scale = (high[0] - low[0], high[1] - low[1], height)
    block.visible_diffuse = False
    return block


def _high_ground(case, stops=""):
    """What lies behind the border, a little inside it, as if it went on for ever."""
    near, far, inset = 1, 9, 0.12
    if stops:  # only behind the rocks that still have their full height
        (x0, x1), (y0, y1) = {
            (3, "a"): ((1.2, far), (-far, 0.9)), (3, "b"): ((-far, 0.8), (-far, 0.9)),
            (9, "a"): ((-far, 0.9), (1.2, far)), (9, "b"): ((-far, 0.9), (-far, 0.8)),
            (1, "a"): ((-far, 0.5), (-far, 0.9)), (1, "b"): ((-far, 0.9), (-far, 0.5)),
        }[case, stops]  # fmt: skip
        yield (x0, y0), (x1, y1)
        return
    quarters = {1: (-1, -1), 2: (1, -1), 4: (1, 1), 8: (-1, 1)}
    for bit, (x, y) in quarters.items():
        if case & bit:
            spans = []
            for sign, joined in ((x, case & _across(bit, 0)), (y, case & _across(bit, 1))):
                edge = near if joined else near + sign * inset
                spans.append(sorted((edge, near + sign * far)))
            yield [s[0] for s in spans], [s[1] for s in spans]


def _across(bit, axis):
    """The corner beside another one, along x or y."""
    return {1: (2, 8), 2: (1, 4), 4: (8, 2), 8: (4, 1)}[bit][axis]


# finished pictures


def map_points(level):
    """Map position of every px, if it lay at this level."""
    v, u = np.mgrid[0 : SIZE[1], 0 : SIZE[0]].astype(np.float32) + 0.5
    across = (u - ANCHOR[0]) / DENSITY / 32
    down = ((v - ANCHOR[1]) / DENSITY + 32 * level) / 16
    return (down + across) / 2, (down - across) / 2


def outside(case, x, y):
    """Distance to the rim of the turf, negative on it; corners are round."""
    u, v = x - 1, y - 1
    if case in NORMALS:
        nx, ny = NORMALS[case]
        return u * nx + v * ny - RIM
    if case in CORNER:
        sx, sy = CORNER[case]
        a, b = u * sx + ROUND, v * sy + ROUND
        inner = np.minimum(np.maximum(a, b), 0)
        return np.hypot(np.maximum(a, 0), np.maximum(b, 0)) + inner - ROUND - RIM
    sx, sy = CORNER[15 - case]  # the one low corner looks the other way
    a, b = -u * sx - RIM - ROUND, -v * sy - RIM - ROUND
    hollow = np.hypot(np.minimum(a, 0), np.minimum(b, 0))
    return np.where((a < 0) & (b < 0), ROUND - hollow, np.minimum(a, b) + ROUND)


def standing(case, low, x, y):
    """1 where the plateau keeps its height, 0 past the place where a last piece breaks off."""
    if not low:
        return np.ones_like(x)
    inside = {
        (3, "a"): x - 1.15, (3, "b"): 0.85 - x, (9, "a"): y - 1.15, (9, "b"): 0.85 - y,
        (1, "a"): 0.4 - x, (1, "b"): 0.4 - y,
    }[case, low]  # fmt: skip
    return np.clip(inside * 5, 0, 1)


def within(case, x, y, lap=0.0):
    """The piece's own share: it ends where the border leaves the tile."""
    ends = CASES[case].split()
    mask = np.ones(x.shape, bool)
    for end, value in (("top", y), ("left", x), ("bottom", 2 - y), ("right", 2 - x)):
        if end in ends:
            mask &= value > -lap
    return mask


def rocks(case, low, pixels):
    """The raw picture with its light evened out, without what the plateau or its neighbours hide."""
    colour, alpha = pixels[..., :3], pixels[..., 3]
    shade = (colour.max(-1) < 0.02) & (alpha < 0.98)
    x, y = map_points(0)
    low_ground = within(case, x, y) & (outside(case, x, y) > -RIM) & (np.maximum(x, y) < 3.4)
    low_ground &= {2: y > 1, 8: x > 1}.get(case, True)  # not behind the plateau
    thrown = np.clip(alpha - 0.14, 0, 1) * 0.60 * low_ground  # the open sky's shade is not wanted
    alpha = np.where(shade, thrown, alpha)
    x, y = map_points(LEVELS)
    on_top = outside(case, x, y) < np.where(within(case, x, y, 1 / 32), -RIM - 0.06, 0)
    right = _looks_right(case, *map_points(LEVELS / 2))[..., None]
    lift = np.array([1.42, 1.34, 1.24]) * right + np.array([1.08, 1.05, 1.0]) * (1 - right)
    red, green, blue = np.moveaxis(colour, -1, 0)
    leaves = green > np.maximum(red * 1.12, blue)  # bright enough as they are
    lift = np.where(leaves[..., None], 1.05, lift)
    alpha = np.where(on_top, 0, alpha)
    solid = np.where(shade, 0, alpha)
    for side in JOINTS.get(case, ()) if low != "b" else ():  # a dark crack where the next piece begins
        for px in range(1, 5):
            crack = np.roll(solid, side * px, 1) * (1 - solid) * ~on_top
            colour = np.where(crack[..., None] > 0.5, CRACK, colour)
            alpha = np.maximum(alpha, crack)
    return np.dstack([colour * lift, alpha]).astype(np.float32)


def finish(name, case, raw, blades):
    file, low = raw / f"{name}.png", low_end(name)
    if file.exists():
        pixels = grade_picture(rocks(case, low, load_png(file)))
    else:  # nothing but turf is seen of the far sides
        pixels = np.zeros((SIZE[1], SIZE[0], 4), np.float32)
    paint_turf(pixels, case, blades, sum(map(ord, name)), low)
    return bleed(pixels)


def _looks_right(case, x, y):
    """1 where a face looks toward +x, 0 toward +y."""
    if case in (9, 8, 13):
        return np.ones_like(x)
    if case in (3, 2, 7):
        return np.zeros_like(x)
    turn = np.clip((x - y) * 1.2 + 0.5, 0, 1)
    return turn if case == 1 else 1 - turn


def wave(t, seed):
    """Uneven line that crosses 0 at every whole cell, so that pieces meet."""
    parts = ((1, 0.4), (2, 0.6), (5, 0.7), (9, 0.5))
    return sum(a * np.sin(np.pi * k * t) * np.cos(seed * 2.1 + k) for k, a in parts)


def paint_turf(picture, case, blades, seed, low=""):
    """A strip of grass along the rim, with a dark lip below; its blades end unevenly on the plateau."""
    x, y = map_points(LEVELS)
    away = sum(normal(case)) < -0.01
    out = outside(case, x, y)
    along = x if case in (3, 12) else y if case in (6, 9) else (x + 0.37 * y)
    out = out - 0.020 * wave(along, seed)
    own = within(case, x, y, 1 / 32) * standing(case, low, x, y)
    rows, columns = (np.arange(side) + seed * 37 for side in SIZE[::-1])
    detail = blades[np.ix_(rows % len(blades), columns % len(blades))]
    colour = GRASS * (0.10 + 1.80 * np.minimum(detail, 0.68))[..., None]
    rim = np.clip(1 + out / 0.11, 0, 1) * np.clip(1 - out / 0.01, 0, 1)
    shade = 0.26 * np.clip(-out / 0.5, 0, 1)[..., None]  # meets the shade inside the border
    colour = colour * (1 + 0.30 * rim**2)[..., None] * (1 - shade) + RIM_SHADE * shade
    fray = (np.minimum(detail, 0.62) - 0.48) * 1.6
    inner = np.clip((out + (0.40 if away else 0.58) + fray) * 9, 0, 1)
    cover = np.clip(0.5 - out * 32, 0, 1) * inner * own
    lip = np.clip(0.5 - out * 32, 0, 1) * np.clip((out + 0.2) * 20, 0, 1) * own
    if away:
        lip = np.maximum(lip, tips(out, along, seed) * np.clip((out + 0.2) * 20, 0, 1) * own)
        cover = np.maximum(cover, lip)
    thick = dropped(lip, 8) if not away else lip
    line = ndimage.grey_dilation(np.maximum(lip, thick), 5 if not away else 3)
    line = line * (out > -0.06) * own
    lay(picture, OUTLINE, line)
    lay(picture, GRASS * 0.50, thick * (out > -0.04))
    lay(picture, colour, cover)


def cut(pixels, side, above):
    """The picture with so many clear px round it, and the anchor in it."""
    rows, columns = (np.flatnonzero(pixels[..., 3].max(axis) > 0.01) for axis in (1, 0))
    top, left = max(0, rows[0] - above), max(0, columns[0] - side)
    part = pixels[top : rows[-1] + 3, left : columns[-1] + 1 + side]
    return part, [int(ANCHOR[0] - left), int(ANCHOR[1] - top)]


def write_set(raw, assets):
    folder = assets / "iso_v2/art/plateau_set"
    blades = load_png(assets / "iso_v2/art/ground/layers.png")[..., 0]
    before = json.loads((folder / "set.json").read_text())["edges"]
    edges = {}
    for name, case in names().items():
        low, variant = low_end(name), name[-1]
        bent = case in (3, 9) and not low  # the game lets these run on a little
        if case not in FAR and name in before and not (raw / f"{name}.png").exists():
            anchor = before[name]["anchor"]  # was not baked this time
        else:
            pixels, anchor = cut(finish(name, case, raw, blades), *((84, 44) if bent else (2, 2)))
            save_webp(folder / f"{name}.png", pixels)
        a, b = (MIDS[end] for end in CASES[case].split())
        edges[name] = {
            "case": case, "file": f"{name}.png", "anchor": anchor, "foot": [1, 1],
            "normal": normal(case), "a": a, "b": b, "h2": "c",
        }  # fmt: skip
        if low:
            edges[name] |= {"tail": True, "low": low}
        elif variant in WET:
            edges[name]["water"] = True
        elif variant in BUSHY:
            edges[name] |= {"bush": True, "end": True}  # not beside ramps, where pieces are bent
    rows = ",\n  ".join(f'"{name}": {json.dumps(edge)}' for name, edge in edges.items())
    (folder / "set.json").write_text(
        f'{{\n "scale": 0.5,\n "edges": {{\n  {rows}\n }}\n}}\n', encoding="utf-8"
    )


if __name__ == "__main__":
    if "--" in sys.argv:
        folder, samples, *chosen = sys.argv[sys.argv.index("--") + 1 :]
        for name, case in names().items():
            if not chosen or name in chosen:
                render(name, case, folder, int(samples))
                print("baked", name, flush=True)
    else:
        write_set(*map(Path, sys.argv[1:]))
