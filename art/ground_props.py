"""Bakes what stands on the painted ground: trees, rocks, pads, fences; each with its shadow.

    blender -b -P ground_props.py -- FOLDER SAMPLES NAME …

NAME.png is the thing on clear ground, NAME_shadow.png how much light it takes from flat ground round
it. Both are raw (the painter grades the finished picture) and share one frame, whose anchor follows
from `frame_of`. The painter bakes what is missing by itself.
"""

import math
import random
import sys
from pathlib import Path
from typing import Callable, NamedTuple

sys.path.insert(0, str(Path(__file__).resolve().parent))  # Blender does not add it

DENSITY = 2
SHADOW_SAMPLES = 40


class Prop(NamedTuple):
    draw: Callable  # gets an empty Model and a random generator, the ground point is the origin
    reach: float  # cells round the ground point that the thing covers
    height: float  # units
    seed: int = 1


def frame_of(prop):
    """Width, height and anchor in px: room for the thing and for its shadow to the right."""
    side, depth = 92 * prop.reach + 10, 46 * prop.reach + 10
    width, height = side * 2 + 46 * prop.height, depth * 2 + 80 * prop.height + 6 * prop.height
    return round(width), round(height), (round(side), round(depth + 80 * prop.height))


# plants


def _grove(kinds, count, reach):
    """Several plants that shade each other."""

    def draw(model, rng):
        from models.plants import BUSH, LEAF_TREE, PINE, plant

        names = {"p": PINE, "l": LEAF_TREE, "b": BUSH}
        space = {"p": 0.50, "l": 0.56, "b": 0.34}
        taken = []
        for _ in range(400):
            if len(taken) == count:
                break
            kind = rng.choice(kinds)
            angle, out = rng.uniform(0, 2 * math.pi), reach * math.sqrt(rng.random())
            x, y, r = math.cos(angle) * out, math.sin(angle) * out, space[kind]
            if all(math.hypot(x - a, y - b) > (r + s) * 0.72 for a, b, s in taken):
                taken.append((x, y, r))
                size = rng.uniform(0.85, 1.15)
                plant(names[kind], (x, y), rng.randrange(1, 7), size, rng.uniform(0, 6.28))

    return draw


# rocks


def _boulders(count, reach, size, flatness=0.75):
    """A heap of rocks, large in the middle."""

    def draw(m, rng):
        for i in range(count):
            angle, out = rng.uniform(0, 2 * math.pi), reach * (i / max(1, count - 1)) ** 0.7
            spot = (math.cos(angle) * out, math.sin(angle) * out, -0.02)
            radius = size * (1 - 0.62 * i / count) * rng.uniform(0.8, 1.1)
            paint = rng.choice(("rock", "rock", "rock_dark"))
            m.boulder(spot, radius, rng.randrange(9999), paint, flatness * rng.uniform(0.8, 1.2))

    return draw


def _crag(reach, height):
    """A rocky hill: tall blocks in the middle, steps and rubble round them."""

    def draw(m, rng):
        for ring, (share, count) in enumerate(((0.15, 3), (0.5, 7), (0.82, 11), (1.0, 14))):
            for i in range(count):
                angle = 2 * math.pi * (i + rng.uniform(-0.3, 0.3)) / count
                out = reach * share * rng.uniform(0.85, 1.0) * 0.85
                radius = reach * (0.40, 0.30, 0.19, 0.09)[ring] * rng.uniform(0.8, 1.2)
                tall = height * (1.0, 0.66, 0.34, 0.10)[ring] * rng.uniform(0.8, 1.1)
                paint = rng.choice(("rock", "rock", "rock_dark"))
                spot = (math.cos(angle) * out, math.sin(angle) * out, -0.05)
                m.boulder(spot, radius, rng.randrange(9999), paint, tall / radius, bevel=0.022)

    return draw


def _reeds(m, rng):
    from models import props

    for _ in range(3):
        props.reeds(m, (rng.uniform(-0.2, 0.2), rng.uniform(-0.2, 0.2), 0), rng)


# paved and built things


def _pad(side, paint):
    def draw(m, rng):
        from models import props

        m.random = rng
        props.paved_pad(m, (-side / 2, -side / 2, side / 2, side / 2), line_paint=paint)

    return draw


def _pier(m, rng):
    from models import props

    props.pier(m, (0, 0, 0.02), yaw=0.9, length=2.3)


def _boat(m, rng):
    from models import props

    props.boat(m, (0, 0, 0.02), yaw=1.9)


def _fence(dx, dy):
    def draw(m, rng):
        from models import props

        props.fence(m, [(-dx, -dy), (dx, dy)])

    return draw


def _containers(m, rng):
    from models import props

    props.container(m, (-0.1, -0.45, 0), paint="blue")
    props.container(m, (0.25, 0.35, 0), yaw=0.12, paint="rust")


def _stores(m, rng):
    for x, y in ((-0.25, 0), (0, 0.15), (-0.18, 0.30)):
        m.barrel((x, y, 0), 0.115, 0.30, "red", "iron")
    m.crate((0.35, -0.1, 0), 0.32, yaw=0.2)
    m.crate((0.55, 0.25, 0), 0.24, yaw=0.6)


def _traps(m, rng):
    from models import props

    for x, y in ((-0.5, 0.1), (0.1, -0.12), (0.65, 0.15)):
        props.tank_trap(m, (x, y, 0))


def _checkpoint(m, rng):
    m.sandbag_wall((-0.55, 0.3), (0.55, 0.3))
    m.sandbag_wall((0.55, 0.3), (0.55, -0.5))


def _lamp(m, rng):
    m.lamp_post((0, 0, 0), 1.05, (0, -0.16))


PROPS = {}
for n in range(7):
    PROPS[f"pines_{n}"] = Prop(_grove("pppppb", 7, 1.15), 1.65, 2.1, 10 + n)
    PROPS[f"mixed_{n}"] = Prop(_grove("plllb", 6, 1.15), 1.65, 2.1, 30 + n)
    PROPS[f"pine_{n}"] = Prop(_grove("p", 1, 0.0), 0.65, 2.1, 50 + n)
    PROPS[f"leaf_{n}"] = Prop(_grove("l", 1, 0.0), 0.75, 1.6, 70 + n)
    PROPS[f"bush_{n}"] = Prop(_grove("b", 1 + n % 3, 0.25 * (n % 3)), 0.75, 0.6, 90 + n)
    PROPS[f"rock_{n}"] = Prop(_boulders(1 + n % 3, 0.25, 0.16 + 0.03 * n), 0.75, 0.5, 110 + n)
for n in range(4):
    PROPS[f"rocks_{n}"] = Prop(_boulders(7, 0.8, 0.52, 0.9), 1.5, 0.9, 130 + n)
    PROPS[f"crag_{n}"] = Prop(_crag(1.7 + 0.15 * n, 1.5 + 0.25 * n), 2.7, 3.0, 150 + n)
    PROPS[f"reeds_{n}"] = Prop(_reeds, 0.6, 0.7, 170 + n)
for side in (2, 3, 4, 5):
    for name, paint in (("white", "road_paint"), ("amber", "amber")):
        PROPS[f"pad_{side}_{name}"] = Prop(_pad(side, paint), side * 0.75 + 0.7, 0.1, 190 + side)
PROPS |= {
    "pier": Prop(_pier, 2.6, 0.4),
    "boat": Prop(_boat, 0.9, 0.4),
    "fence_x": Prop(_fence(1.0, 0), 1.1, 0.5),
    "fence_y": Prop(_fence(0, 1.0), 1.1, 0.5),
    "containers": Prop(_containers, 1.0, 0.7),
    "stores": Prop(_stores, 0.9, 0.5),
    "traps": Prop(_traps, 1.1, 0.5),
    "checkpoint": Prop(_checkpoint, 0.9, 0.5),
    "lamp": Prop(_lamp, 0.4, 1.3),
}


def bake(name, folder, samples):
    """Render the thing, then its shadow on a plane that only catches shadows."""
    import bpy

    import stage
    from grade import save_png
    from models import plants
    from parts import Model

    prop = PROPS[name]
    width, height, anchor = frame_of(prop)
    plants._plant.cache_clear()  # the new scene drops the plants of the last one
    stage.set_up(samples)
    model = Model(prop.seed)
    prop.draw(model, random.Random(prop.seed))
    if model.points:
        model.add_to_scene(name)
    stage.aim(stage.Frame(width, height, anchor, DENSITY))
    bpy.ops.mesh.primitive_plane_add(size=40)
    ground = bpy.context.object
    ground.is_holdout, ground.visible_shadow, ground.visible_diffuse = True, False, False
    save_png(Path(folder) / f"{name}.png", stage.render())

    for thing in bpy.data.objects:
        if thing.type == "MESH":
            thing.visible_camera = thing == ground
    ground.is_holdout, ground.is_shadow_catcher = False, True
    bpy.context.scene.cycles.samples = SHADOW_SAMPLES
    save_png(Path(folder) / f"{name}_shadow.png", stage.render()[..., 3])


if __name__ == "__main__":
    folder, samples, *names = sys.argv[sys.argv.index("--") + 1 :]
    for name in names:
        bake(name, folder, int(samples))
        print("baked", name, flush=True)
