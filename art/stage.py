"""The one camera and light of all baked pictures, and the frames of the pictures.

Terms: density k = px of the file per px on the field; the anchor is the px on which the model's
origin lands. Field px and map are joined by (x - y) * 32, (x + y) * 16 - 32 * level.
"""

import math
import tempfile
from pathlib import Path
from typing import NamedTuple

import bpy
from mathutils import Vector

from grade import load_png

UNIT_PX = 32 / math.cos(math.radians(45))  # field px of one unit across the view: 45.2548
RISE_PX = UNIT_PX * math.cos(math.radians(30))  # field px of one unit upward: 39.19
CAMERA_DISTANCE = 100  # units
DENSITY = 2  # sprites are made at double size

# from where (X, Y, Z), strength, colour, width in degrees (0 = no shadows)
SUN = ((-4, -2, 9), 2.58, (1.04, 1.00, 0.93), 3)
FILL = ((-1, -3, 1.5), 0.365, (1.0, 1.0, 1.0), 0)
SKY = ((0.92, 0.97, 1.08, 1.0), 0.214)


class Frame(NamedTuple):
    """Picture size and anchor in px of the file."""

    width: int
    height: int
    anchor: tuple
    density: float = DENSITY


def building_frame(cells, levels):
    """Frame of a building; the free band above the roof is part of it."""
    height = 64 * levels + 96 * cells
    return Frame(128 * cells, round(height), (64 * cells, 64 * levels + 32 * cells))


def project(point, frame):
    """Map point (x, y, z in units) to px of the picture."""
    x, y, z = point
    across, down = (x - y) * 32, (x + y) * 16 - z * RISE_PX
    return frame.anchor[0] + across * frame.density, frame.anchor[1] + down * frame.density


def map_offset(across, down):
    """Step on the ground (x, y) that moves a thing by so many field px on the screen."""
    return (down / 16 + across / 32) / 2, (down / 16 - across / 32) / 2


def remove(objects):
    for thing in objects:
        bpy.data.objects.remove(thing)


def place_copies(objects, position, yaw):
    """Put twins of some objects on another map point; they share the heavy mesh."""
    for thing in objects:
        twin = thing.copy()
        twin.location = (position[0], -position[1], 0)
        twin.rotation_euler = (0, 0, -yaw)
        bpy.context.scene.collection.objects.link(twin)


def set_up(samples):
    """Empty scene with the fixed light and the renderer's settings."""
    remove(list(bpy.data.objects))
    _set_renderer(bpy.context.scene, samples)
    for lamp in (SUN, FILL):
        add_sun(*lamp)
    world = bpy.data.worlds.new("sky")
    world.use_nodes = True
    background = world.node_tree.nodes["Background"]
    background.inputs["Color"].default_value, background.inputs["Strength"].default_value = SKY
    bpy.context.scene.world = world


def _set_renderer(scene, samples):
    scene.render.engine = "CYCLES"
    scene.render.film_transparent = True
    scene.render.image_settings.file_format = "PNG"
    scene.render.image_settings.color_mode = "RGBA"
    scene.view_settings.view_transform = "Standard"
    settings = {
        "device": "CPU",
        "samples": samples,
        "use_denoising": False,
        "use_adaptive_sampling": True,
        "adaptive_threshold": 0.004 if samples > 200 else 0.012,  # more leaves grain on walls
        "adaptive_min_samples": min(samples, 24),
        "max_bounces": 4,
        "diffuse_bounces": 2,
        "glossy_bounces": 1,
        "transmission_bounces": 0,
        "transparent_max_bounces": 16,
        "sample_clamp_direct": 6,
        "sample_clamp_indirect": 1.5,
        "caustics_reflective": False,
        "caustics_refractive": False,
        "pixel_filter_type": "BLACKMAN_HARRIS",
        "filter_width": 1.3,
    }
    for name, value in settings.items():
        setattr(scene.cycles, name, value)


def add_sun(origin, strength, colour, width):
    lamp = bpy.data.lights.new("sun", "SUN")
    lamp.energy, lamp.color, lamp.angle = strength, colour, math.radians(width)
    lamp.cycles.cast_shadow = width > 0
    thing = bpy.data.objects.new("sun", lamp)
    thing.rotation_euler = Vector(origin).to_track_quat("Z", "Y").to_euler()
    bpy.context.scene.collection.objects.link(thing)


def aim(frame):
    """Put the camera so that the map's origin lands exactly on the frame's anchor."""
    scene, k = bpy.context.scene, frame.density
    across, down = frame.width / 2 - frame.anchor[0], frame.height / 2 - frame.anchor[1]
    x, y = map_offset(across / k, down / k)
    camera = bpy.data.cameras.new("camera")
    camera.type = "ORTHO"
    camera.ortho_scale = max(frame.width, frame.height) / (UNIT_PX * k)
    camera.clip_end = 4 * CAMERA_DISTANCE
    thing = bpy.data.objects.new("camera", camera)
    thing.rotation_euler = (math.radians(60), 0, math.radians(45))
    back = thing.rotation_euler.to_matrix() @ Vector((0, 0, CAMERA_DISTANCE))
    thing.location = Vector((x, -y, 0)) + back
    scene.collection.objects.link(thing)
    scene.camera = thing
    scene.render.resolution_x, scene.render.resolution_y = frame.width, frame.height


def keep_shadows_only():
    """Leave nothing to see but the shadows that the sun throws on flat ground."""
    bpy.context.scene.world = None  # the sky's shade reaches far
    for thing in bpy.context.scene.objects:
        if thing.type == "MESH":
            thing.visible_camera = False
    bpy.ops.mesh.primitive_plane_add(size=2 * CAMERA_DISTANCE)
    bpy.context.object.is_shadow_catcher = True


def render():
    """The picture as numbers 0 to 1, (height, width, RGBA), straight alpha, not yet graded."""
    with tempfile.TemporaryDirectory() as folder:
        path = Path(folder) / "raw.png"
        bpy.context.scene.render.filepath = str(path)
        bpy.ops.render.render(write_still=True)
        return load_png(path)
