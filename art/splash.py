"""The loading art: the army leaves its base at dusk while the storm towers strike.

Built from the game's own models, seen through a real lens; sky, fog and lights are painted over the
render by splash_paint.py. One scene, two crops: upright for phones, wide for desktops.
"""

import math
import random
from pathlib import Path
from typing import NamedTuple

import bpy
import numpy as np
from bpy_extras.object_utils import world_to_camera_view
from mathutils import Vector
from PIL import Image

import stage
from catalogue import BUILDINGS
from materials import Nodes, rgba
from models import armour, gunnery, items, props, vehicles
from models.soldiers import soldier
from parts import Model
from shapes import BOLT, disc, gear, moved
from splash_paint import Lights, paint

SAMPLES = 72  # the grain that is left is smoothed
VERGE = 1.15  # units from the middle of the road to its grass
FAR = 60.0  # units: depth that the depth picture still tells apart


class Crop(NamedTuple):
    file: str
    width: int
    height: int
    focal: float  # px at full size
    horizon: float  # share of the height at which the horizon lies
    eye: tuple  # x, distance in front of the first tank, height
    verge: float  # the road is nowhere wider than this for each unit of distance from the eye
    places: dict  # thing → (x, distance behind the first tank, scale, turn)
    soldiers: tuple  # (x, distance, turn, step)


# fmt: off
# turn: 0 looks at the viewer, positive to his left
UPRIGHT = Crop(
    "ui/splash.png", 1080, 2400, 2500, 0.335, (0.0, 7.4, 1.85), 0.158,
    {
        "hq": (0.25, 17.0, 1.45, 0.0),
        "tesla_1": (-2.55, 8.6, 1.62, 0.2),
        "tesla_2": (3.15, 11.6, 1.75, -0.2),
        "refinery": (-6.6, 24.0, 1.6, 0.3),
        "power": (6.4, 26.0, 1.7, -0.3),
        "hero": (0.02, 0.0, 1.0, 0.42),
        "storm": (-1.75, 3.4, 1.0, 0.22),
        "hammer": (1.90, 3.1, 1.0, -0.24),
        "cliff": (0.05, 6.6, 1.0, 0.05),
        "wolf": (-3.0, 5.6, 1.0, 0.2),
    },
    ((-1.30, 0.62, 0.10, 0.10), (1.42, 0.95, -0.15, 0.09), (-0.80, 2.75, 0.1, -0.1),
     (1.02, 2.15, -0.1, 0.1), (-1.28, -1.05, 0.25, 0.1), (1.22, -0.95, -0.3, -0.1)),
)
WIDE = Crop(
    "ui/splash_wide.jpg", 2400, 1080, 1750, 0.40, (0.0, 5.2, 1.45), 0.30,
    {
        "hq": (-4.9, 15.0, 1.55, 0.15),
        "tesla_1": (-6.9, 7.4, 1.50, 0.2),
        "tesla_2": (5.0, 7.6, 1.55, -0.2),
        "refinery": (9.6, 16.0, 1.5, -0.3),
        "power": (2.8, 20.0, 1.5, 0.1),
        "hero": (0.1, 0.0, 1.0, 0.42),
        "storm": (-2.35, 1.9, 1.0, 0.30),
        "hammer": (2.45, 1.7, 1.0, -0.25),
        "cliff": (-4.6, 4.0, 1.0, 0.25),
        "wolf": (4.9, 3.9, 1.0, -0.25),
    },
    ((-1.35, 0.35, 0.1, 0.1), (1.42, 0.55, -0.15, 0.09), (-3.2, 0.6, 0.3, -0.1),
     (3.4, 0.5, -0.3, 0.1), (-0.9, 2.4, 0.1, 0.1), (1.0, 2.7, -0.1, -0.1)),
)
# fmt: on
CROPS = {"upright": UPRIGHT, "wide": WIDE}


def bake_splash(name, out, samples, size=1.0):
    """Render and paint one crop; `size` below 1 makes a quick draft."""
    crop = CROPS[name]
    stage.set_up(min(samples, SAMPLES))
    _light()
    lights = Lights()
    _add_ground(crop)
    _add_buildings(crop, lights)
    _add_army(crop, lights)
    camera = _aim(crop, size)
    bpy.context.scene.cycles.diffuse_bounces = 1
    picture, depth = _render()
    lights = _on_picture(lights, camera, picture.shape)
    done = paint(picture, depth * FAR, crop.horizon, lights, crop.width > crop.height)
    file = Path(out) / crop.file
    file.parent.mkdir(parents=True, exist_ok=True)
    image = Image.fromarray((np.clip(done, 0, 1) * 255 + 0.5).astype(np.uint8))
    if file.suffix == ".jpg":
        image.save(file, quality=92, subsampling=0)
    else:
        image.save(file, format="WEBP", quality=95, method=6)
    return file


def _light():
    """A low red sun behind the left shoulder of the column, a cool sky before it."""
    for thing in [t for t in bpy.data.objects if t.type == "LIGHT"]:
        bpy.data.objects.remove(thing)
    stage.add_sun((-5, 3.0, 3.2), 6.0, (1.0, 0.58, 0.28), 2)
    stage.add_sun((3.5, -5, 4.5), 1.15, (0.55, 0.72, 1.0), 0)
    stage.add_sun((-3, -5, 2), 0.45, (1.0, 0.86, 0.72), 0)
    background = bpy.context.scene.world.node_tree.nodes["Background"]
    background.inputs["Color"].default_value = (0.42, 0.56, 0.86, 1)
    background.inputs["Strength"].default_value = 0.30


def _lamp(position, power, colour, radius=0.3):
    data = bpy.data.lights.new("lamp", "POINT")
    data.energy, data.color, data.shadow_soft_size = power, colour, radius
    thing = bpy.data.objects.new("lamp", data)
    thing.location = position
    bpy.context.scene.collection.objects.link(thing)


def _model(crop, place, **options):
    """A model whose dark outline is as wide on the picture wherever it stands."""
    away = place[1] + crop.eye[1]
    return Model(outline_scale=min(1.1, max(0.22, away / 15) / place[2]), **options)


def _stand(model, name, place, centre=(0, 0)):
    """Put a model with its centre on a place; returns a function from model to world points."""
    x, away, scale, turn = place
    yaw = math.pi / 2 + turn
    c, s = math.cos(yaw) * scale, math.sin(yaw) * scale
    shift = (x - centre[0] * c + centre[1] * s, -away - centre[0] * s - centre[1] * c)
    for thing in model.add_to_scene(name, (*shift, 0), yaw):
        thing.scale = (scale, scale, scale)

    def to_world(point):
        a, b, z = point
        return Vector((shift[0] + a * c - b * s, -(shift[1] + a * s + b * c), z * scale))

    return to_world


def _add_buildings(crop, lights):
    for name, (x, away, scale, turn) in crop.places.items():
        kind = name.split("_")[0]
        if kind not in BUILDINGS:
            continue
        building = BUILDINGS[kind]
        model = _model(crop, (x, away, scale))
        building.draw(model)
        middle = building.cells / 2
        # their two good sides look to +x and +y: turn that corner to the viewer
        place = (x, away, scale, turn - math.pi / 4)
        to_world = _stand(model, name, place, (middle, middle))
        for emitter, spot in model.emitters:
            lights.add(emitter, to_world(spot), scale)
            if emitter == "sparks":
                _lamp(to_world(spot), 420 * scale, (0.35, 0.65, 1.0), 0.4)


def _add_army(crop, lights):
    drawn = {
        "hero": vehicles.tank,
        "hammer": armour.hammer,
        "cliff": armour.cliff,
        "storm": vehicles.storm_tank,
        "wolf": armour.wolf,
    }
    for name, draw in drawn.items():
        place = crop.places[name]
        if name == "hero":  # its gun looks past the viewer
            hull, turret = _model(crop, place), _model(crop, place)
            vehicles.tank_hull(hull)
            vehicles.tank_turret(turret)
            _badge(hull)
            _stand(turret, "turret", (*place[:3], place[3] - 0.62))
            model, to_world = hull, _stand(hull, name, place)
        else:
            model = _model(crop, place)
            draw(model)
            to_world = _stand(model, name, place)
        for side in (-1, 1):
            lights.add("headlight", to_world((1.06, side * 0.44, 0.45)), 1.0)
        for emitter, spot in model.emitters:
            lights.add(emitter, to_world(spot), 0.8)
            _lamp(to_world(spot) + Vector((0, -0.2, 0.2)), 14, (0.35, 0.65, 1.0), 0.1)
    for x, away, turn, step in crop.soldiers:
        model = _model(crop, (x, away, 1.22))
        soldier(model, stride=step)
        _stand(model, "soldier", (x, away, 1.22, turn))


def _badge(m):
    """The storm gear on the sloped plate of the bow."""
    with m.moved((0.90, 0, 0.435), pitch=0.42):
        for shape, top, colour in (
            (gear(0.165, 10), 0.022, "steel"),
            (disc(0.118), 0.032, "navy"),
            (moved(BOLT, scale=0.22), 0.050, "gold"),
        ):
            m.prism("z", [(-y, -x) for x, y in shape], (-0.03, top), colour, 0.006, outline=0.7)


def _add_ground(crop):
    """Rutted earth with stones and tufts, hilly toward the edges."""
    rng = random.Random(5)
    reach = [-crop.eye[1] + 0.2 + 0.10 * i for i in range(130)]
    reach += [reach[-1] + 0.5 * i * (1 + i * 0.06) for i in range(1, 60)]
    half = [0.09 * i for i in range(70)]
    half += [half[-1] + 0.35 * i * (1 + i * 0.12) for i in range(1, 36)]
    across = [-x for x in reversed(half[1:])] + half
    points = [(x, y, ground_height(x, y)) for y in reach for x in across]
    n = len(across)
    faces = [
        (j * n + i, j * n + i + 1, (j + 1) * n + i + 1, (j + 1) * n + i)
        for j in range(len(reach) - 1)
        for i in range(n - 1)
    ]
    mesh = bpy.data.meshes.new("ground")
    mesh.from_pydata(points, [], faces)
    mesh.polygons.foreach_set("use_smooth", [True] * len(faces))
    mesh.materials.append(_earth(crop))
    bpy.context.scene.collection.objects.link(bpy.data.objects.new("ground", mesh))
    stones = Model(9, outline_scale=0.35)
    for i in range(420):
        x, away = rng.uniform(-6, 6), rng.uniform(-crop.eye[1] + 0.6, 9)
        if abs(x) < 0.8 and rng.random() < 0.6:
            continue
        size = rng.uniform(0.02, 0.055) * (2.6 if rng.random() < 0.10 else 1)
        z = ground_height(x, away)
        stones.boulder(
            (x, -away, z - size * 0.2),
            size,
            i,
            rng.choice(("rock_dark", "rock", "pebble")),
            outline=0.5,
        )
    _roadside(stones, crop)
    stones.add_to_scene("stones")
    _add_grass(crop, rng)


def _roadside(m, crop):
    """Sandbags and tank traps at both edges of the picture, stores and a mortar in the corners."""
    near = crop.eye[1]

    def edge(distance):
        return crop.width / 2 / crop.focal * distance

    for side in (-1, 1):
        props.tank_trap(m, (side * (edge(5.3) - 0.06), near - 5.3, 0), 0.22)
        with m.moved((side * (edge(4.0) + 0.02), near - 4.0, -0.02), yaw=side * 0.25, scale=0.62):
            m.sandbag_wall((-0.6, 0), (0.6, 0), rows=4)
    left, right = -edge(3.4), edge(3.4)
    with m.moved((left + 0.10, near - 3.42, 0), yaw=1.25, scale=0.27):
        items.supply_crate(m)
    with m.moved((left + 0.12, near - 3.44, 0.21), yaw=1.65, scale=0.16):
        items.supply_crate(m)
    m.barrel((left + 0.31, near - 3.62, 0), 0.075, 0.20, "navy", "steel")
    with m.moved((right - 0.13, near - 3.40, 0), yaw=2.2, scale=0.30):
        gunnery.mortar(m)


def ground_height(x, away):
    """Level road in the middle, ruts under the column, rising land at the sides."""
    bank = max(0.0, abs(x) - 2.3) ** 1.5 * 0.035 * (1 if away < 12 else 1 + (away - 12) * 0.05)
    rough = 0.030 * math.sin(x * 3.1 + away * 1.3) + 0.022 * math.sin(x * 7.7 - away * 4.1)
    rough += 0.010 * math.sin(x * 17 + away * 11) * math.sin(away * 13 - x * 5)
    rut = sum(math.exp(-(((x - r) / 0.15) ** 2)) for r in (-0.52, 0.52)) * 0.045
    tread = rut * 0.35 * (1 if math.sin(away * 26) > 0 else 0)
    return min(bank, 1.6) + rough * min(1, 0.35 + abs(x) * 0.3) - rut + tread


def _earth(crop):
    """Damp earth with dry patches and the tracks of those who left before, grass at the sides."""
    nodes = Nodes("dusk earth")
    coords = nodes.add("NewGeometry")
    place = (coords, "Position")
    split = nodes.add("SeparateXYZ", {0: place})
    coarse = nodes.add(
        "TexNoise", {"Vector": place, "Scale": 0.9, "Detail": 6.0, "Roughness": 0.65}
    )
    fine = nodes.add("TexNoise", {"Vector": place, "Scale": 9.0, "Detail": 5.0, "Roughness": 0.7})
    patches = nodes.add("TexNoise", {"Vector": place, "Scale": 3.2, "Detail": 3.0})
    earth = nodes.mix(nodes.remap(fine, (0.36, 0.66), (0, 1)), rgba("5A4733"), rgba("846C4A"))
    dry = nodes.remap(patches, (0.52, 0.56), (0, 0.45), smooth=True)
    earth = nodes.mix(dry, earth, rgba("A08658"))
    lip, tread = _tracks(nodes, split, fine)
    earth = nodes.mix(lip, earth, rgba("A98F62"))
    earth = nodes.mix(tread, earth, rgba("43362A"))
    side = nodes.add("Math", {0: (split, 0)}, operation="ABSOLUTE")
    distance = nodes.math("ADD", (split, 1), crop.eye[1])
    narrow = nodes.math("DIVIDE", VERGE, nodes.math("MULTIPLY", distance, crop.verge))
    side = nodes.math("MULTIPLY", side, nodes.math("MAXIMUM", narrow, 1.0))
    green = nodes.math("ADD", side, nodes.remap(coarse, (0.3, 0.7), (-1.3, 1.3)))
    green = nodes.remap(green, (1.5, 2.3), (0, 1), smooth=True)
    grass = nodes.mix(nodes.remap(fine, (0.35, 0.65), (0, 1)), rgba("3E4A2A"), rgba("66703C"))
    bump = nodes.add("Bump", {"Strength": 0.55, "Distance": 0.05, "Height": fine})
    colour = nodes.mix(green, earth, grass)
    return nodes.finish(nodes.add("BsdfDiffuse", {0: colour, "Normal": bump}))


def _tracks(nodes, split, worn):
    """Where two winding tracks with bars lie, as shares: their pale lips, their dark tread."""
    bend = nodes.math("SINE", nodes.math("MULTIPLY", (split, 1), 0.9))
    x = nodes.math("SUBTRACT", (split, 0), nodes.math("MULTIPLY", bend, 0.16))
    off = nodes.math("ABSOLUTE", nodes.math("SUBTRACT", nodes.math("ABSOLUTE", x), 0.30))
    bars = nodes.math("SINE", nodes.math("MULTIPLY", (split, 1), 120.0))
    bars = nodes.remap(bars, (-0.15, 0.15), (0.25, 0.75))
    there = nodes.remap(worn, (0.42, 0.54), (0.1, 1))
    inside = nodes.remap(off, (0.070, 0.078), (1, 0))
    around = nodes.remap(off, (0.078, 0.105), (0.6, 0))
    tread = nodes.math("MULTIPLY", nodes.math("MULTIPLY", inside, bars), there)
    return nodes.math("MULTIPLY", around, there), tread


def _add_grass(crop, rng):
    """Tufts of blades, thick at the roadside."""
    points, faces, tones = [], [], []
    for _ in range(5200):
        away = (
            rng.uniform(-crop.eye[1] + 0.5, 10)
            if rng.random() < 0.7
            else rng.uniform(-crop.eye[1] + 0.5, 0)
        )
        verge = min(VERGE, crop.verge * (away + crop.eye[1]))
        x = rng.choice((-1, 1)) * (verge + abs(rng.gauss(0, 1)) * (1.6 + max(0, away) * 0.25))
        z = ground_height(x, away)
        for _ in range(6):
            a, b = x + rng.gauss(0, 0.05), away + rng.gauss(0, 0.05)
            height, lean, width = (
                rng.uniform(0.05, 0.19),
                rng.gauss(0, 0.05),
                rng.uniform(0.006, 0.013),
            )
            first = len(points)
            points += [
                (a - width, b, z - 0.01),
                (a + width, b, z - 0.01),
                (a + lean, b + rng.gauss(0, 0.03), z + height),
            ]
            faces.append((first, first + 1, first + 2))
            tones.append(rng.randrange(3))
    mesh = bpy.data.meshes.new("grass")
    mesh.from_pydata(points, [], faces)
    for tone in ("4F5C30", "6E7840", "8A7F4A"):
        nodes = Nodes("blade " + tone)
        both = nodes.add(
            "AddShader",
            {
                0: nodes.add("BsdfDiffuse", {0: rgba(tone)}),
                1: nodes.add("BsdfTranslucent", {0: rgba(tone)}),
            },
        )
        mesh.materials.append(nodes.finish(both))
    mesh.polygons.foreach_set("material_index", tones)
    bpy.context.scene.collection.objects.link(bpy.data.objects.new("grass", mesh))


def _aim(crop, size):
    """Level lens whose horizon is moved by the pitch."""
    scene = bpy.context.scene
    x, before, height = crop.eye
    data = bpy.data.cameras.new("eye")
    longest = max(crop.width, crop.height)
    data.angle = 2 * math.atan(longest / 2 / crop.focal)
    data.clip_end = 400
    camera = bpy.data.objects.new("eye", data)
    pitch = math.atan((0.5 - crop.horizon) * crop.height / crop.focal)
    camera.location = (x, -before, height)
    camera.rotation_euler = (math.pi / 2 - pitch, 0, 0)
    scene.collection.objects.link(camera)
    scene.camera = camera
    scene.render.resolution_x, scene.render.resolution_y = (
        round(v * size) for v in (crop.width, crop.height)
    )
    scene.render.resolution_percentage = 100
    bpy.context.view_layer.update()
    return camera


def _render():
    """The lit picture, then a cheap one that shows the distance from the eye as grey."""
    picture = stage.render()
    for thing in bpy.data.objects:
        if thing.name.endswith("_outline") or "_outline." in thing.name:
            thing.hide_render = True
    nodes = Nodes("depth")
    far = nodes.math("DIVIDE", (nodes.add("CameraData"), "View Distance"), FAR, clamp=True)
    bpy.context.view_layer.material_override = nodes.finish(nodes.add("Emission", {0: far}))
    bpy.context.scene.cycles.samples = 8
    bpy.context.scene.view_settings.view_transform = "Raw"
    depth = stage.render()
    return picture, np.where(
        depth[..., 3] > 0.5, depth[..., 0] / np.maximum(depth[..., 3], 1e-3), 1.0
    )


def _on_picture(lights, camera, shape):
    """World points to px of the render, with their px per unit."""
    scene, (height, width, _) = bpy.context.scene, shape
    placed = []
    for kind, point, scale in lights:
        x, y, distance = world_to_camera_view(scene, camera, point)
        if distance > 0.5:
            per_unit = max(width, height) / 2 / math.tan(camera.data.angle / 2) / distance
            placed.append((kind, (x * width, (1 - y) * height), per_unit * scale, distance))
    return placed
