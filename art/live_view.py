"""Draws a live model the way the game does, slowly and without a graphics card."""

import json
import math
import struct

import numpy as np
from PIL import Image

SLANT = math.cos(math.radians(30)) * math.sqrt(0.5)
BACK = np.array([SLANT, 0.5, SLANT])  # from the model toward the camera
RIGHT = np.array([math.sqrt(0.5), 0, -math.sqrt(0.5)])
UP = np.cross(BACK, RIGHT)
SUN = np.array([-4.0, 9, 2]) / math.hypot(4, 9, 2)
SUN_ENERGY, AMBIENT = 1.25, 0.7 * np.array([0.523, 0.571, 0.693])  # light, not screen values
FINER = 3  # px drawn for one of the picture, along each side


def load_model(path):
    """Surfaces of a .glb of ours: points, normals, triangles, colour, glow."""
    data = path.read_bytes()
    (length,) = struct.unpack_from("<I", data, 12)
    record, buffer = json.loads(data[20 : 20 + length]), data[28 + length :]

    def numbers(index):
        accessor = record["accessors"][index]
        width = {"VEC3": 3, "SCALAR": 1}[accessor["type"]]
        kind = {5126: "<f4", 5123: "<u2"}[accessor["componentType"]]
        start = record["bufferViews"][accessor["bufferView"]]["byteOffset"]
        return np.frombuffer(buffer, kind, accessor["count"] * width, start).reshape(-1, width)

    surfaces = []
    for mesh in record["meshes"]:
        for part in mesh["primitives"]:
            material, attributes = record["materials"][part["material"]], part["attributes"]
            surfaces.append((
                numbers(attributes["POSITION"]),
                numbers(attributes["NORMAL"]),
                numbers(part["indices"]).reshape(-1, 3),
                np.array(material["pbrMetallicRoughness"]["baseColorFactor"][:3]),
                np.array(material.get("emissiveFactor", (0, 0, 0))),
            ))  # fmt: skip
    return surfaces


def picture(surfaces, heading, side, units):
    """Square RGBA picture that spans so many units, as in the duel; heading 0 looks along +x."""
    size = side * FINER
    depth, colour = np.full((size, size), -np.inf), np.zeros((size, size, 4))
    c, s = math.cos(heading), math.sin(heading)
    turn = np.array([[c, 0, s], [0, 1, 0], [-s, 0, c]])  # for row vectors: toward +z
    for points, normals, triangles, base, glow in surfaces:
        points, normals = points @ turn, normals @ turn
        across = points @ RIGHT / units * size + size / 2
        down = size / 2 - (points - (0, 0.35, 0)) @ UP / units * size
        for corners in triangles:
            _fill(depth, colour, (across[corners], down[corners], points[corners] @ BACK),
                  normals[corners], base, glow)  # fmt: skip
    blocks = colour.reshape(side, FINER, side, FINER, 4).mean((1, 3))
    cover = blocks[..., 3:]
    light = blocks[..., :3] / np.maximum(cover, 1e-6)
    screen = np.where(
        light <= 0.0031308, light * 12.92, 1.055 * np.maximum(light, 1e-9) ** (1 / 2.4) - 0.055
    )
    return Image.fromarray((np.concatenate([screen, cover], -1) * 255 + 0.5).astype(np.uint8))


def _fill(depth, colour, corners, normals, base, glow):
    """One triangle; those that look away are left out, as on the graphics card."""
    x, y, near = corners
    area = (x[1] - x[0]) * (y[2] - y[0]) - (x[2] - x[0]) * (y[1] - y[0])
    if area >= 0:  # down runs downward, so what faces the camera turns the other way
        return
    size = len(depth)
    columns = slice(max(int(x.min()), 0), min(int(x.max()) + 2, size))
    rows = slice(max(int(y.min()), 0), min(int(y.max()) + 2, size))
    v, u = np.mgrid[rows, columns] + 0.5
    first = ((x[1] - u) * (y[2] - v) - (x[2] - u) * (y[1] - v)) / area
    second = ((x[2] - u) * (y[0] - v) - (x[0] - u) * (y[2] - v)) / area
    shares = np.stack([first, second, 1 - first - second], -1)
    distance = shares @ near
    seen = (shares >= 0).all(-1) & (distance > depth[rows, columns])
    if not seen.any():
        return
    normal = shares[seen] @ normals
    normal /= np.linalg.norm(normal, axis=-1, keepdims=True) + 1e-9
    light = AMBIENT + SUN_ENERGY * np.clip(normal @ SUN, 0, None)[:, None]
    depth[rows, columns][seen] = distance[seen]
    shaded = np.clip(base * light + glow, 0, 1)
    colour[rows, columns][seen] = np.concatenate([shaded, np.ones((len(shaded), 1))], -1)
