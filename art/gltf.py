"""Models that the game draws live: one glTF 2.0 binary file, no textures, few materials.

Forward is +x and up +y; the groups "hull_root" and "turret_root" stand side by side. The dark
outline is part of the model: a shell turned inside out, of which only the far side is drawn.
"""

import json
import math
import struct
from pathlib import Path

import bpy
from mathutils import Vector
from mathutils.bvhtree import BVHTree

from models.tanks import DUEL_TANKS
from palette import OUTLINE, PAINTS, to_linear
from parts import Model

TANK_FOLDER = "units/tanks"
MOST_TRIANGLES = 8000
SKY_RAYS, SKY_REACH, DARKEST = 64, 0.45, 0.42  # what is farther away shades nothing


class Surface:
    """Welded triangles of one material."""

    def __init__(self):
        self.corners, self.points, self.normals, self.open, self.indices = {}, [], [], [], []

    def add(self, point, normal):
        key = (*(round(v, 4) for v in point), *(round(v, 2) for v in normal))
        if key not in self.corners:
            self.corners[key] = len(self.points)
            self.points.append(key[:3])
            self.normals.append(normal)
        self.indices.append(self.corners[key])


SUNLIT = 1.45  # light on a face that looks up; colours are divided by it, to be seen as named
MATERIALS = {  # colour, metallic, roughness, share of its colour that glows
    "paint": ("D0A850", 0.0, 0.9, 0.0),
    "edge": ("F3E0A8", 0.0, 0.9, 0.0),
    "dark": ("30363E", 0.0, 0.9, 0.0),
    "steel": ("8793A0", 0.0, 0.7, 0.0),
    "accent": ("", 0.0, 0.8, 0.15),
    "outline": (OUTLINE, 0.0, 1.0, 1.0),
}
ACCENTS = {"heavy": "F0861E", "laser": "2E9BF2", "flame": "D4151A", "acid": "4FC62F"}
MATERIAL_OF = {  # paints that are not named here are accents
    "tank_paint": "paint",
    "tank_paint_dark": "paint",
    "rubber": "dark",
    "iron": "dark",
    "steel_dark": "steel",
    "track": "steel",
    "steel": "steel",
    "white": "edge",
}
PAINT_NAMES = list(PAINTS)


def export_tank(name, out):
    """model.glb of one duel tank."""
    groups = {}
    for group, draw in zip(("hull", "turret"), DUEL_TANKS[name]):
        model = Model(lean=True)
        draw(model)
        groups[group] = _surfaces(model)
    _look_at_sky([s for group in groups.values() for s in group.items()])
    triangles = sum(len(s.indices) // 3 for group in groups.values() for s in group.values())
    if triangles > MOST_TRIANGLES:
        raise SystemExit(f"{name}: {triangles} triangles, at most {MOST_TRIANGLES}")
    path = Path(out) / TANK_FOLDER / name / "model.glb"
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_bytes(_binary(groups, ACCENTS[name]))
    return f"{path}, {triangles} triangles"


def _surfaces(model):
    """The triangles of a model, sorted by material."""
    surfaces = {}
    for thing in model.add_to_scene("part"):
        mesh = thing.data
        mesh.calc_normals_split()
        mesh.calc_loop_triangles()
        for triangle in mesh.loop_triangles:
            if thing.name.startswith("part_outline"):
                material = "outline"
            else:
                paint, edge = divmod(mesh.polygons[triangle.polygon_index].material_index, 2)
                material = MATERIAL_OF.get(PAINT_NAMES[paint], "accent")
                material = "edge" if edge and material == "paint" else material
            surface = surfaces.setdefault(material, Surface())
            for vertex, loop in zip(triangle.vertices, triangle.loops):
                surface.add(_upright(mesh.vertices[vertex].co), _upright(mesh.loops[loop].normal))
        bpy.data.objects.remove(thing)
    return surfaces


def _look_at_sky(surfaces):
    """How much of the sky each vertex sees past the rest of the tank: crevices become dark."""
    solid = [surface for name, surface in surfaces if name != "outline"]
    points, triangles = [], []
    for surface in solid:
        corners = [i + len(points) for i in surface.indices]
        triangles += zip(corners[::3], corners[1::3], corners[2::3])
        points += surface.points
    tree = BVHTree.FromPolygons(points, triangles)
    for surface in solid:
        for point, normal in zip(surface.points, surface.normals):
            up = Vector(normal).normalized()
            aside = up.orthogonal().normalized()
            along, start, shade = up.cross(aside), Vector(point) + 0.01 * up, 0.0
            for i in range(SKY_RAYS):  # evenly over a disc, so more of them near the normal
                out, turn = math.sqrt((i + 0.5) / SKY_RAYS), 2.39996 * i
                way = out * (math.cos(turn) * aside + math.sin(turn) * along)
                way += math.sqrt(1 - out * out) * up
                distance = tree.ray_cast(start, way, SKY_REACH)[3]
                shade += 0 if distance is None else 1 - distance / SKY_REACH
            surface.open.append(round(255 * (1 - (1 - DARKEST) * min(1, 1.3 * shade / SKY_RAYS))))


def _upright(vector):
    """Blender's axes to those of the file."""
    x, y, z = vector
    return (x, z, -y)


def _material(name, accent):
    colour, metallic, roughness, glow = MATERIALS[name]
    light = to_linear(colour or accent)
    shaded = [round(c * (1 - glow) / SUNLIT, 5) for c in light]
    record = {
        "name": name,
        "pbrMetallicRoughness": {
            "baseColorFactor": [*shaded, 1],
            "metallicFactor": metallic,
            "roughnessFactor": roughness,
        },
    }
    if glow:
        record["emissiveFactor"] = [round(c * glow, 5) for c in light]
    return record


def _binary(groups, accent):
    """The file: header, JSON, buffer."""
    buffer, views, accessors, meshes = bytearray(), [], [], []

    def store(numbers, code, kind, target):
        """One accessor with a view of its own; returns its index."""
        width = {"VEC3": 3, "SCALAR": 1}[kind]
        views.append({"buffer": 0, "byteOffset": len(buffer), "target": target})
        data = struct.pack(f"<{len(numbers)}{code}", *numbers)
        views[-1]["byteLength"] = len(data)
        buffer.extend(data + bytes(-len(data) % 4))
        component = {"f": 5126, "H": 5123, "B": 5121}[code]
        accessors.append(
            {"bufferView": len(views) - 1, "componentType": component,
             "count": len(numbers) // width, "type": kind}
        )  # fmt: skip
        return len(accessors) - 1

    names = list(MATERIALS)
    for group, surfaces in groups.items():
        primitives = []
        for material in names:
            if material not in surfaces:
                continue
            surface = surfaces[material]
            points = store([v for p in surface.points for v in p], "f", "VEC3", 34962)
            accessors[points]["min"] = [min(p[i] for p in surface.points) for i in range(3)]
            accessors[points]["max"] = [max(p[i] for p in surface.points) for i in range(3)]
            normals = store([v for n in surface.normals for v in n], "f", "VEC3", 34962)
            indices = store(surface.indices, "H", "SCALAR", 34963)
            attributes = {"POSITION": points, "NORMAL": normals}
            if surface.open:
                attributes["_OPEN"] = store(surface.open, "B", "SCALAR", 34962)
            primitives.append(
                {"attributes": attributes, "indices": indices, "material": names.index(material)}
            )
        meshes.append({"name": group, "primitives": primitives})
    nodes = [{"name": group, "mesh": i} for i, group in enumerate(groups)]
    nodes += [{"name": f"{group}_root", "children": [i]} for i, group in enumerate(groups)]
    record = {
        "asset": {"version": "2.0"},
        "scene": 0,
        "scenes": [{"nodes": [2, 3]}],
        "nodes": nodes,
        "meshes": meshes,
        "materials": [_material(name, accent) for name in names],
        "accessors": accessors,
        "bufferViews": views,
        "buffers": [{"byteLength": len(buffer)}],
    }
    text = json.dumps(record, separators=(",", ":")).encode()
    text += b" " * (-len(text) % 4)
    size = 12 + 8 + len(text) + 8 + len(buffer)
    return b"".join(
        (struct.pack("<4sII", b"glTF", 2, size), struct.pack("<I4s", len(text), b"JSON"), text,
         struct.pack("<I4s", len(buffer), b"BIN\0"), buffer)
    )  # fmt: skip
