"""Bakes what stands on the painted ground: trees, rocks, pads, fences; each with its shadow.

    blender -b -P ground_props.py -- FOLDER SAMPLES NAME …

NAME.png is the thing on clear ground, NAME_shadow.png how much light it takes from flat ground
round it. Both are raw (the painter grades the finished picture) and share one frame, whose anchor
follows from `frame_of`. The painter bakes what is missing by itself.
"""

import math
import random
import sys
from pathlib import Path
from typing import Callable, NamedTuple

sys.path.insert(0, str(Path(__file__).resolve().parent))  # Blender does not add it

DENSITY = 2
SHADOW_SAMPLES = 16  # few, as shadows are blurred a little
SHADOW_BLUR_PX = 1.4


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
            tall = flatness * rng.uniform(0.8, 1.2)
            m.boulder(spot, radius, rng.randrange(9999), paint, tall, bevel=0.018)

    return draw


def _block(m, rng, spot, radius, height, paint, grassy):
    """Upright block of rock with a flat, slightly tilted top."""
    x, y = spot
    sides, turn, tilt = rng.randint(6, 8), rng.uniform(0, 6.28), rng.uniform(-0.12, 0.12)
    out = [rng.uniform(0.82, 1.12) for _ in range(sides)]
    loops = []
    for share, grow in ((-0.05, 1.0), (0.55, 0.93), (1.0, 0.74)):
        loop = []
        for i, reach in enumerate(out):
            angle = turn + 2 * math.pi * i / sides
            a, b = math.cos(angle) * radius * reach * grow, math.sin(angle) * radius * reach * grow
            loop.append((x + a, y + b, height * (share + (a / radius * tilt if share == 1 else 0))))
        loops.append(loop)
    m.loft(loops, paint, 0.03, sharp=0.3)
    if grassy:
        cap = [(x + (a - x) * 0.94, y + (b - y) * 0.94, c) for a, b, c in loops[-1]]
        low, high = ([(a, b, c + lift) for a, b, c in cap] for lift in (-0.04, 0.035))
        m.loft([low, high], "moss", 0.02, outline=0)


def _crag(length, height):
    """A broken ridge: tall blocks along its back, steps and rubble at its foot."""

    def draw(m, rng):
        turn = rng.uniform(0, math.pi)
        along, across = (math.cos(turn), math.sin(turn)), (-math.sin(turn), math.cos(turn))
        for width, tall, size, count in (
            (0.10, 1.0, 0.62, 4),
            (0.55, 0.62, 0.50, 7),
            (0.95, 0.30, 0.36, 10),
            (1.2, 0.1, 0.16, 13),
        ):
            for i in range(count):
                t = 2 * math.pi * (i + rng.uniform(-0.3, 0.3)) / count
                a = math.cos(t) * length * (0.55 + 0.35 * width)
                b = math.sin(t) * width * 1.05
                spot = (along[0] * a + across[0] * b, along[1] * a + across[1] * b)
                low = 1 - 0.45 * abs(a) / length
                paint = rng.choice(("rock", "rock", "rock_dark"))
                top = height * tall * low * rng.uniform(0.7, 1.15)
                _block(m, rng, spot, size * rng.uniform(0.7, 1.35), top, paint, tall > 0.5)

    return draw


def _reeds(m, rng):
    for _ in range(16):
        a, b, height = rng.gauss(0, 0.16), rng.gauss(0, 0.16), rng.uniform(0.22, 0.50)
        tip = (a * 1.5, b * 1.5, height)
        m.rod((a, b, 0), tip, 0.016, "reed", end_radius=0.006, sides=5, outline=0)
        if rng.random() < 0.25:
            head = (a * 1.42, b * 1.42, height * 0.80)
            m.rod(head, tip, 0.026, "wood", sides=6, outline=0)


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


def _watchtower(m, rng):
    m.watchtower((0, 0, 0), 1.1)
    m.sandbag_wall((-0.45, 0.5), (0.45, 0.5), rows=2)
    m.crate((0.42, 0.1, 0), 0.22, yaw=0.4)


def _guard(yaw):
    def draw(m, rng):
        from models.soldiers import soldier

        with m.moved((0, 0, 0), yaw=yaw, scale=0.86):
            soldier(m, stride=0)

    return draw


def _tents(m, rng):
    """Two ridge tents, a crate and a fire place."""
    for y in (-0.72, 0.42):
        sides = [(y - 0.42, 0), (y + 0.42, 0), (y + 0.05, 0.58), (y - 0.05, 0.58)]
        m.prism("x", sides, (-0.62, 0.55), "canvas", 0.03)
        flap = [(y - 0.16, 0), (y + 0.16, 0), (y, 0.40)]
        m.prism("x", flap, (0.5, 0.565), "black", bevel=0, outline=0)
        for a, b in ((-0.55, 0.5), (0.5, 0.5)):
            m.rod((a, y + b, 0), (a, y + 0.3, 0.2), 0.012, "wood_light", outline=0)
    m.crate((0.95, -0.62, 0), 0.28, yaw=0.5)
    for i in range(7):
        angle = 2 * math.pi * i / 7
        spot = (1.1 + 0.17 * math.cos(angle), 0.25 + 0.17 * math.sin(angle), 0)
        m.boulder(spot, 0.055, i, "rock_dark", outline=0.5)


def _barn(m, rng):
    """Farmhouse and silo of the far fields."""
    m.box((-0.8, -0.5, 0), (0.7, 0.5, 0.55), "brick", 0.03)
    m.gable_roof((-0.8, -0.5, 0.7, 0.5), 0.55, 0.95, "canvas_dark")
    m.wall_box("y", 0.5, (-0.30, 0.15), (0, 0.40), (-0.02, 0.03), "wood_light", 0.015)
    m.wall_box("x", 0.7, (-0.14, 0.14), (0.2, 0.42), (-0.02, 0.03), "glass", 0.01)
    m.cylinder((1.05, -0.3), (0, 0.95), 0.24, "steel")
    m.lathe((1.05, -0.3), [(0.25, 0.94), (0.2, 1.08), (0.03, 1.16)], "roof", 16)


def _motor_pool(m, rng):
    """Two tanks and a truck, parked side by side."""
    from models import vehicles

    for y in (-1.5, 0.1):
        with m.moved((0, y, 0), yaw=0.0, scale=0.94):
            vehicles.tank(m)
    with m.moved((0.1, 1.6, 0), yaw=0.0, scale=0.94):
        vehicles.ore_truck(m, loaded=False)


def _platoon(m, rng):
    """Six soldiers on parade."""
    from models.soldiers import soldier

    for i in range(3):
        for j in range(2):
            with m.moved((0.55 * i - 0.55, 0.62 * j - 0.31, 0), yaw=1.5, scale=0.86):
                soldier(m, stride=0)


def _lamp(reach):
    return lambda m, rng: m.lamp_post((0, 0, 0), 1.05, reach)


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
    PROPS[f"reeds_{n}"] = Prop(_reeds, 0.6, 0.7, 170 + n)
for n in range(6):
    PROPS[f"crag_{n}"] = Prop(_crag(1.2 + 0.25 * n, 1.1 + 0.14 * n), 2.5 + 0.2 * n, 2.2, 150 + n)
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
    "watchtower": Prop(_watchtower, 0.8, 1.9),
    "guard_x": Prop(_guard(0.1), 0.35, 0.8),
    "guard_y": Prop(_guard(1.5), 0.35, 0.8),
    "motor_pool": Prop(_motor_pool, 2.6, 1.3),
    "platoon": Prop(_platoon, 1.1, 0.8),
    "tents": Prop(_tents, 1.4, 0.8),
    "barn": Prop(_barn, 1.4, 1.3),
    "lamp_x": Prop(_lamp((0.2, 0)), 0.4, 1.3),
    "lamp_y": Prop(_lamp((0, 0.2)), 0.4, 1.3),
}


def bake(name, folder, samples):
    """Render the thing, then its shadow on a plane that only catches shadows."""
    import bpy
    from scipy import ndimage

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
    shadow = ndimage.gaussian_filter(stage.render()[..., 3], SHADOW_BLUR_PX)
    save_png(Path(folder) / f"{name}_shadow.png", shadow)


if __name__ == "__main__":
    folder, samples, *names = sys.argv[sys.argv.index("--") + 1 :]
    for name in names:
        bake(name, folder, int(samples))
        print("baked", name, flush=True)
