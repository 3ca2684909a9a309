"""What the map and its pictures need of the generated base world's rules, in short: tiers, cliffs,
distances, where things may stand. The game's own are in src/terrain.
"""

import json
import math

import numpy as np

STEPS = {"n": (0, -1), "e": (1, 0), "s": (0, 1), "w": (-1, 0)}
CORNERS = ((0, 0), (1, 0), (1, 1), (0, 1))
MIDS = {"top": (1, 0), "right": (2, 1), "bottom": (1, 2), "left": (0, 1)}
CASES = {
    1: "top left", 2: "top right", 4: "right bottom", 8: "bottom left", 3: "left right",
    6: "top bottom", 12: "left right", 9: "top bottom", 7: "bottom left", 11: "right bottom",
    13: "top right", 14: "top left",
}  # fmt: skip
STRAIGHT = (3, 6, 9, 12)


def hash01(x, y, salt):
    def signed(v):
        v &= 2**64 - 1
        return v - 2**64 if v >> 63 else v

    h = signed(x * 73856093) ^ signed(y * 19349663) ^ signed(salt * 83492791)
    h = signed((h ^ (h >> 13)) * 1274126177)
    return abs(h ^ (h >> 16)) % 100003 / 100003


class Layer:
    """A mask of 2 x 2 cells."""

    def __init__(self, data):
        self.origin, self.mask = data["origin"], data["mask"]

    def at(self, i, j):
        inside = 0 <= j < len(self.mask) and 0 <= i < len(self.mask[j])
        return self.mask[j][i] if inside else "."

    def cell(self, x, y):
        return math.floor((x - self.origin[0]) / 2), math.floor((y - self.origin[1]) / 2)

    def under(self, x, y):
        return self.at(*self.cell(x, y))

    def corner(self, i, j):
        return self.origin[0] + 2 * i, self.origin[1] + 2 * j

    def cells(self, letter):
        return [(i, j) for j, row in enumerate(self.mask) for i, c in enumerate(row) if c == letter]


class Tier(Layer):
    def __init__(self, data, level):
        super().__init__(data)
        self.level, self.base, self.top = level, 3 * (level - 1), 3 * level
        self.ramps = {}  # cell -> (direction, u0, u1, v0, v1)
        for letter, step in STEPS.items():  # one ramp of each letter is enough here
            cells = self.cells(letter)
            if cells:
                centres = [[v + 1 for v in self.corner(*cell)] for cell in cells]
                along = [x * step[0] + y * step[1] for x, y in centres]
                across = [-x * step[1] + y * step[0] for x, y in centres]
                ramp = step, min(along) - 1, max(along) + 1, min(across) - 1, max(across) + 1
                self.ramps |= dict.fromkeys(cells, ramp)
        self.tiles = self._tiles()

    def ramp_floor(self, ramp, x, y):
        (dx, dy), u0, u1, *_ = ramp
        return self.base + 3 * min(1, max(0, (u1 - x * dx - y * dy) / (u1 - u0)))

    def surface(self, cell, x, y):
        if self.at(*cell) == "X":
            return self.top
        return self.ramp_floor(self.ramps[cell], x, y) if cell in self.ramps else self.base

    def _tiles(self):
        tiles = {}
        for j in range(-1, len(self.mask)):
            for i in range(-1, len(self.mask[0])):
                cells = [(i + a, j + b) for a, b in CORNERS]
                case = sum(1 << k for k, cell in enumerate(cells) if self.at(*cell) == "X")
                if not case:
                    continue
                x, y = (v + 1 for v in self.corner(i, j))
                tile = {"case": case, "origin": (x, y), "part": "none"}
                if case in CASES:
                    a, b = ((x + MIDS[e][0], y + MIDS[e][1]) for e in CASES[case].split())
                    samples = []
                    for px, py in (a, ((a[0] + b[0]) / 2, (a[1] + b[1]) / 2), b):
                        low = [
                            self.surface(c, px, py)
                            for k, c in enumerate(cells)
                            if not case >> k & 1
                        ]
                        samples.append(max(0, self.top - max(low)))
                    tile |= {"a": a, "b": b, "cliff": samples}
                    tile["part"] = (
                        "full" if min(samples) > 2.95 else "end" if max(samples) > 0.05 else "none"
                    )
                tiles[i, j] = tile
        return tiles

class World:
    def __init__(self, assets):
        data = json.loads((assets / "iso_v2/map/base_world.json").read_text())
        self.tiers = [
            Tier(data[f"plateau{n}"], int(n or 1)) for n in ("", "2", "3") if f"plateau{n}" in data
        ]
        self.water, self.falls, self.bridge = (Layer(data[k]) for k in ("water", "falls", "bridge"))
        self.rocks = data.get("rocks", ROCKS)
        self.edge_points = self._edge_points()

    def _edge_points(self):
        points = []
        for tier in self.tiers:
            for tile in tier.tiles.values():
                if tile["part"] != "none":
                    x, y = tile["origin"]
                    path = [tile["a"], tile["b"]]
                    if tile["case"] not in STRAIGHT:
                        path.insert(1, (x + 1, y + 1))
                    for (ax, ay), (bx, by) in zip(path, path[1:]):
                        points += [
                            (ax + (bx - ax) * t / 4, ay + (by - ay) * t / 4) for t in range(5)
                        ]
        return np.array(points)

    def to_cliff(self, x, y):
        """Signed distance to the nearest cliff, negative on a top."""
        distance = np.hypot(self.edge_points[:, 0] - x, self.edge_points[:, 1] - y).min()
        return -distance if any(t.under(x, y) == "X" for t in self.tiers) else distance


# land use: the tables of the generated world

SLOTS = {
    "hq": (70, 65, 5), "recruit": (65, 72, 2), "tesla_1": (78, 62, 2), "tesla_2": (65, 60, 2),
    "lab": (59, 49, 3), "comms": (90, 57, 2), "radar": (90, 61, 2), "command": (64, 84, 3),
    "barracks": (70, 85, 3), "factory": (77, 85, 4), "depot": (70, 89, 3), "artillery": (77, 90, 3),
    "hospital": (70, 94, 3), "refinery_1": (49, 61, 4), "steel_1": (68, 46, 3), "power": (90, 65, 3),
    "derrick_1": (92, 74, 2), "derrick_2": (96, 74, 2), "derrick_3": (94, 77, 2),
}  # fmt: skip
ROADS = ((72, 0, 2, 63), (77, 70, 83, 2), (74, 72, 2, 88), (0, 66, 68, 2))
PLAZAS = ((68, 63, 9, 9),)
ORE = (((46, 75), 4.4), ((49, 79), 2.4))
OIL = (((95, 76), 3.6), ((92, 78), 2.0))
ZONES = {
    "gravel": (((50, 67), (9.0, 8.5)), ((74, 45), (7.5, 5.5)), ((94, 74), (6.5, 5.0)), ((75, 90), (7.5, 7.5))),
    "meadow": (((60, 100), (9.0, 7.0)), ((104, 60), (8.0, 7.0)), ((86, 100), (6.0, 5.0)), ((48, 89), (6.0, 5.0))),
}  # fmt: skip
ROCKS = (
    (102, 53, 0),
    (101, 84, 4),
    (43, 58, 5),
    (88, 97, 0),
    (114, 74, 2),
    (63, 98, 7),
    (58, 90, 5),
)
DECOR = (
    ("flag", 67, 62), ("flag", 76, 62), ("sandbags_y", 70, 62), ("hedgehog", 70, 51), ("hedgehog", 77, 51),
    ("hedgehog", 88, 67), ("hedgehog", 89, 73), ("hedgehog", 72, 82), ("hedgehog", 78, 82), ("hedgehog", 55, 73),
    ("truck_y", 68, 87), ("truck_y", 67, 91), ("container_olive_x", 82, 86), ("container_olive_y", 82, 91),
    ("crates_0", 68, 98), ("crates_1", 78, 95), ("barrels_1", 81, 94), ("barrels_0", 55, 60),
    ("container_red_x", 43, 59), ("barrels_1", 49, 71), ("container_blue_y", 66, 41), ("container_red_y", 66, 46),
    ("container_blue_x", 77, 41), ("crates_0", 80, 47), ("barrels_0", 99, 74), ("barrels_1", 89, 76),
    ("truck_x", 94, 66),
)  # fmt: skip
PYLONS = [("pylon_x", x, 67) for x in (96, 101, 106, 111, 116)]
FENCES = [("fence_x", x, 100) for x in range(67, 82)] + [("fence_x", x, 81) for x in range(89, 101)]
FENCES += [("fence_y", 42, y) for y in range(59, 65)]
PAD, SIDEWALK = 0.45, 1.0


def to_box(x, y, box):
    x0, y0, w, h = box
    qx, qy = abs(x - x0 - w / 2) - w / 2, abs(y - y0 - h / 2) - h / 2
    return np.hypot(np.maximum(qx, 0), np.maximum(qy, 0)) + np.minimum(np.maximum(qx, qy), 0)


def to_blobs(x, y, discs, wobble):
    result = None
    for (cx, cy), radius in discs:
        s = np.hypot(x - cx, y - cy) - radius
        if result is None:
            result = s
        else:
            h = np.clip(0.5 + 0.5 * (s - result) / 2, 0, 1)
            result = s + (result - s) * h - 2 * h * (1 - h)
    wave = np.sin(0.83 * x + 0.37 * y) + 0.7 * np.sin(0.71 * y - 0.29 * x + 0.9)
    return result + wobble * wave


def to_zone(x, y, kind):
    parts = [
        (np.hypot((x - cx) / a, (y - cy) / b) - 1) * min(a, b) for (cx, cy), (a, b) in ZONES[kind]
    ]
    wave = 0.6 * np.sin(0.53 * x + 0.41 * y) + 0.45 * np.sin(0.67 * y - 0.37 * x + 2.1)
    return np.minimum.reduce(parts) + wave


def to_road(x, y):
    return np.minimum.reduce([to_box(x, y, road) for road in ROADS])


def to_paved(x, y):
    return np.minimum.reduce([to_road(x, y) - SIDEWALK, *(to_box(x, y, plaza) for plaza in PLAZAS)])


def to_slot(x, y, margin=PAD):
    return np.minimum.reduce([to_box(x, y, (a, b, n, n)) for a, b, n in SLOTS.values()]) - margin


class Placement:
    """What the game's own tables put on the ground, and where trees may stand beside it."""

    def __init__(self, world, props):
        self.world, self.props = world, props
        self.busy = {(x, y) for x, y, _ in world.rocks}
        self.decor = self._decor()

    def names(self, group, kind=None):
        return sorted(
            n
            for n, p in self.props.items()
            if p.get("group") == group and kind in (None, p.get("kind"))
        )

    def cells(self, name, x, y):
        w, h = self.props[name]["footprint"]
        return [(x + a, y + b) for b in range(h) for a in range(w)]

    def depth(self, x, y):
        """Signed distance to the shore, in the sense of the water layer: positive in water."""
        water, best = self.world.water, 6.0
        i, j = water.cell(x, y)
        wet = water.at(i, j) == "W"
        for b in range(j - 3, j + 4):
            for a in range(i - 3, i + 4):
                if (water.at(a, b) == "W") != wet:
                    x0, y0 = water.corner(a, b)
                    best = min(
                        best, math.hypot(max(x0 - x, 0, x - x0 - 2), max(y0 - y, 0, y - y0 - 2))
                    )
        return best if wet else -best

    def blocked(self, x, y):
        """Zones along the cliffs, in short."""
        return abs(self.world.to_cliff(x, y)) < 2 or any(
            t.cell(x, y) in t.ramps for t in self.world.tiers
        )

    def _decor(self):
        result = []
        roads = [("lamp", road) for road in ROADS]
        for name, x, y in [*DECOR, *PYLONS, *FENCES]:
            if name in self.props:
                cells = self.cells(name, x, y)
                if all(self._decor_ground(*cell) for cell in cells) and not self.busy & set(cells):
                    self.busy |= set(cells)
                    result.append((name, x, y))
        for _, (x, y, w, h) in roads:
            along = w >= h
            for i in range(2, max(w, h) - 1, 5):
                spots = (("lamp_yp", x + i, y - 1), ("lamp_yn", x + i, y + h))
                if not along:
                    spots = (("lamp_xp", x - 1, y + i), ("lamp_xn", x + w, y + i))
                for name, a, b in spots:
                    near = any(
                        to_box(a + 0.5, b + 0.5, r) < 1.5 for r in ROADS if r != (x, y, w, h)
                    )
                    near |= to_box(a + 0.5, b + 0.5, PLAZAS[0]) < 1
                    if (
                        name in self.props
                        and not near
                        and (a, b) not in self.busy
                        and self._decor_ground(a, b, True)
                    ):
                        self.busy.add((a, b))
                        result.append((name, a, b))
        return result

    def _decor_ground(self, x, y, sidewalk=False):
        x, y = x + 0.5, y + 0.5
        if self.depth(x, y) > -1.8 or to_road(x, y) < 0 or (not sidewalk and to_paved(x, y) < 0):
            return False
        if to_slot(x, y) < 0.1 or to_blobs(x, y, ORE, 0.45) < 0.4 or to_blobs(x, y, OIL, 0.3) < 0.2:
            return False
        return not -3 < self.world.to_cliff(x, y) < 2.2 and not self.blocked(x, y)

    def tree_ground(self, x, y):
        if any((x + a, y + b) in self.busy for a in (-1, 0, 1) for b in (-1, 0, 1)):
            return False
        x, y = x + 0.5, y + 0.5
        if self.depth(x, y) > -2.6 or to_paved(x, y) < 1.2 or to_slot(x, y, 0) < 1.75:
            return False
        if (
            to_blobs(x, y, ORE, 0.45) < 1.5
            or to_blobs(x, y, OIL, 0.3) < 1.5
            or to_zone(x, y, "gravel") < 0.5
        ):
            return False
        return not -1.6 <= self.world.to_cliff(x, y) <= 2.6 and not self.blocked(x, y)
