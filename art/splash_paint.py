"""Paints sky, fog, lightning and glowing lights over the render of the loading art."""

import numpy as np
from PIL import Image, ImageDraw
from scipy import ndimage

from grade import grade
from palette import to_linear


class Lights(list):
    """Lights of the scene as (kind, world point, size)."""

    def add(self, kind, point, scale):
        self.append((kind, point, scale))


GLOWS = {  # kind: (radius in units, colour, strength)
    "headlight": (0.30, "FFD9A0", 0.85),
    "lamp": (0.34, "FFB860", 0.70),
    "beacon": (0.40, "FF3A28", 0.90),
    "furnace": (0.60, "FF8A30", 0.60),
    "energy": (0.42, "46A5E8", 0.80),
    "sparks": (1.90, "3C9CF0", 0.85),
    "flame": (0.60, "FF9A3C", 0.90),
}
ZENITH, HIGH, MIDDLE, LOW, GLOW = (
    np.array(to_linear(c)) for c in ("0A1626", "16304C", "43566E", "C8683A", "FFB45A")
)
CLOUD_DARK, CLOUD_LIT, CLOUD_RIM = (np.array(to_linear(c)) for c in ("0C1828", "44566C", "F08A48"))
FOG_WARM, FOG_COOL = (np.array(to_linear(c)) for c in ("A86A44", "34496A"))


def _linear(values):
    return np.where(values <= 0.04045, values / 12.92, ((values + 0.055) / 1.055) ** 2.4)


def _srgb(values):
    curve = 1.055 * np.clip(values, 1e-9, None) ** (1 / 2.4) - 0.055
    return np.where(values <= 0.0031308, values * 12.92, curve)


def _screen(below, light):
    return 1 - (1 - np.clip(below, 0, 1)) * (1 - np.clip(light, 0, 1))


def paint(picture, distance, horizon, lights, wide):
    """RGBA render and distances in units → the finished picture, sRGB without alpha."""
    rng = np.random.default_rng(21)
    height, width = distance.shape
    down, across = np.mgrid[0:height, 0:width].astype(np.float32)
    level = horizon * height
    unit = max(width, height) / 2400  # px of the full picture
    sun = (0.16 * width, level - 40 * unit)
    sky = _sky(rng, down, across, level, sun, unit)

    towers = sorted((spot, size) for kind, spot, size, _ in lights if kind == "sparks")
    for index, (spot, size) in enumerate(towers):
        sky = _strike(sky, rng, spot, level, unit, index)

    cover = picture[..., 3:]
    scene = _linear(calm(picture[..., :3]))
    side = np.clip(np.hypot((across - sun[0]) / width, (down - sun[1]) / height) * 1.2, 0, 1)[
        ..., None
    ]
    fog_colour = FOG_WARM * (1 - side) + FOG_COOL * side
    drift = _noise(rng, (height, width), 90 * unit, 4)
    thick = 1 - np.exp(-np.clip(distance - 7.5, 0, None) / 26)
    ground_mist = (
        np.exp(-np.clip((down - level) / (150 * unit), 0, None) ** 2)
        * np.clip(distance - 6, 0, 6)
        / 6
    )
    fog = np.clip(thick * 0.50 + ground_mist * (0.10 + 0.45 * drift), 0, 0.92)[..., None]
    scene = scene * (1 - fog) + fog_colour * fog
    light = sky * (1 - cover) + scene * cover

    for kind, spot, size, away in lights:
        if kind in GLOWS and not _hidden(distance, spot, away):
            radius, colour, strength = GLOWS[kind]
            fade = strength * np.exp(-max(0, away - 8) / 30)
            _glow(light, spot, radius * size, colour, fade)
    for spot, size in towers:
        _sparks(light, rng, spot, size)
    _embers(light, rng, level, unit)
    light = light + 0.22 * ndimage.gaussian_filter(
        np.clip(light - 0.62, 0, 1), (16 * unit, 16 * unit, 0)
    )
    light = light * _frame(down / height, across / width, wide)[..., None]
    return grade(np.clip(_srgb(light), 0, 1))


def calm(rgb, reach=3, strength=0.055):
    """Take the grain out of a render: mean of near px whose surroundings look alike."""
    total, weights = np.zeros_like(rgb), np.zeros(rgb.shape[:2], np.float32)
    for down in range(-reach, reach + 1):
        for across in range(-reach, reach + 1):
            other = np.roll(rgb, (down, across), (0, 1))
            unlike = ndimage.uniform_filter(((rgb - other) ** 2).mean(-1), 5)
            weight = np.exp(-unlike / strength**2)
            total += other * weight[..., None]
            weights += weight
    return total / weights[..., None]


def _hidden(distance, spot, away):
    """Something stands between the eye and a light."""
    height, width = distance.shape
    x, y = (int(v) for v in spot)
    return 0 <= x < width and 0 <= y < height and distance[y, x] < away - 0.6


def _noise(rng, shape, size, octaves, stretch=1.0):
    """Soft noise, 0 to 1; `size` = px of the largest spots."""
    height, width = shape
    total, weight = np.zeros(shape, np.float32), 1.0
    for octave in range(octaves):
        cell = max(1.5, size / 2**octave)
        grid = (int(height / cell * stretch) + 4, int(width / cell) + 4)
        small = rng.random(grid).astype(np.float32)
        zoom = Image.fromarray(small).resize(
            (width, height), Image.BICUBIC, box=(1, 1, grid[1] - 1, grid[0] - 1)
        )
        total += weight * np.asarray(zoom)
        weight *= 0.52
    low, high = np.percentile(total, (0.5, 99.5))
    return np.clip((total - low) / (high - low), 0, 1)


def _sky(rng, down, across, level, sun, unit):
    """Afterglow under a lid of storm clouds that run toward the horizon."""
    height, width = down.shape
    up = np.clip((level - down) / level, 0, 1)[..., None]  # 0 at the horizon, 1 at the top
    sky = np.where(
        up < 0.10,
        LOW + (MIDDLE - LOW) * up / 0.10,
        MIDDLE + (HIGH - MIDDLE) * np.clip((up - 0.10) / 0.35, 0, 1),
    )
    sky = np.where(up > 0.45, HIGH + (ZENITH - HIGH) * np.clip((up - 0.45) / 0.55, 0, 1), sky)
    near_sun = np.exp(
        -(((across - sun[0]) / (594 * unit)) ** 2 + ((down - sun[1]) / (300 * unit)) ** 2)
    )
    sky = sky + (GLOW - sky) * (near_sun * 0.85)[..., None]

    # clouds lie on a ceiling: sample flat noise through the perspective
    texture = _noise(rng, (1400, 1400), 210, 7)
    lift = np.maximum(level - down, 1) / (300 * unit) + 0.06
    v = 160 / lift
    u = (across - width * 0.5) / (300 * unit) / lift * 160 + 700
    density = _sample(texture, u * 0.9, v * 1.15)
    lower = _sample(texture, u * 0.9 + 10 * (across - sun[0]) / width, v * 1.15 + 16)
    cover = np.clip((density - 0.36) / 0.24, 0, 1)
    cover = cover * cover * (3 - 2 * cover) * np.clip(lift * 1.5 - 0.10, 0, 1)
    edge = np.clip((density - lower) * 3.4 + 0.32, 0, 1)[..., None]
    body = CLOUD_DARK + (CLOUD_LIT - CLOUD_DARK) * edge
    warm = np.clip(
        1.1 - np.hypot((across - sun[0]) / (1026 * unit), (down - sun[1]) / (760 * unit)), 0, 1
    )[..., None]
    body = body + CLOUD_RIM * (edge**2 * warm * 0.75)
    return sky * (1 - cover[..., None]) + body * cover[..., None]


def _sample(texture, u, v):
    return ndimage.map_coordinates(texture, [v, u], order=1, mode="grid-wrap").astype(np.float32)


def _strike(sky, rng, foot, level, unit, index):
    """A bolt from the clouds into a tower, and the clouds it lights."""
    height, width, _ = sky.shape
    top = (foot[0] + rng.uniform(-120, 120) * unit, -20 * unit)
    for start, end, wide in [(top, foot, 5.0)]:
        line = _jagged(rng, start, end, 0.13)
        _draw_bolt(sky, line, wide * unit)
        for _ in range(5):
            at = rng.integers(len(line) // 6, len(line) * 3 // 4)
            reach = rng.uniform(90, 260) * unit
            angle = rng.uniform(0.5, 1.2) * rng.choice((-1, 1))
            tip = (line[at][0] + np.sin(angle) * reach, line[at][1] + np.cos(angle) * reach)
            _draw_bolt(sky, _jagged(rng, line[at], tip, 0.16), wide * 0.42 * unit)
    down, across = np.mgrid[0:height, 0:width].astype(np.float32)
    lit = np.exp(-np.hypot((across - top[0]) / (330 * unit), (down - top[1]) / (260 * unit)) ** 1.3)
    return np.clip(sky * (1 + 2.4 * lit[..., None] * np.array([0.55, 0.85, 1.35])), 0, 1)


def _jagged(rng, start, end, bend):
    """Line broken again and again at its middle."""
    points = [np.array(start, float), np.array(end, float)]
    for _ in range(6):
        finer = [points[0]]
        for a, b in zip(points, points[1:]):
            run = b - a
            shift = np.array([-run[1], run[0]]) * rng.normal(0, bend)
            finer += [(a + b) / 2 + shift, b]
        points = finer
    return points


def _draw_bolt(light, line, width):
    """White core in a blue halo."""
    height, size, _ = light.shape
    reach = 37 * width  # as far as the widest blur
    corners = np.array(line)
    left, top = (int(max(0, v)) for v in corners.min(0) - reach)
    right, foot = (int(max(0, v)) for v in np.minimum(corners.max(0) + reach, (size, height)))
    if left >= right or top >= foot:
        return
    mask = Image.new("L", ((right - left) * 2, (foot - top) * 2))
    draw = ImageDraw.Draw(mask)
    count = len(line)
    for i, (a, b) in enumerate(zip(line, line[1:])):
        thick = max(1, int(round(width * 2 * (1 - 0.45 * i / count))))
        draw.line([*((a - (left, top)) * 2), *((b - (left, top)) * 2)], fill=255, width=thick)
    core = np.asarray(mask.resize((right - left, foot - top), Image.BOX), np.float32) / 255
    part = light[top:foot, left:right]
    for blur, colour, strength in (
        (width * 9, "2F7FE0", 3.4),
        (width * 2.6, "6FC0FF", 1.7),
        (0, "F2FAFF", 1.0),
    ):
        layer = ndimage.gaussian_filter(core, blur) if blur else core
        part[:] = _screen(part, layer[..., None] * strength * np.array(to_linear(colour)))


def _glow(light, spot, radius, colour, strength):
    height, width, _ = light.shape
    (x, y), r = spot, max(2.0, radius)
    rows = slice(int(max(0, y - r)), int(min(height, max(0, y + r + 1))))
    columns = slice(int(max(0, x - r)), int(min(width, max(0, x + r + 1))))
    if rows.start >= rows.stop or columns.start >= columns.stop:
        return
    down, across = np.mgrid[rows, columns]
    falloff = np.clip(1 - np.hypot((across - x) / r, (down - y) / r), 0, 1) ** 2.2 * strength
    light[rows, columns] = _screen(
        light[rows, columns], falloff[..., None] * np.array(to_linear(colour))
    )


def _sparks(light, rng, spot, size):
    """Short arcs round the head of a tower."""
    for _ in range(7):
        angle, reach = rng.uniform(0, 2 * np.pi), rng.uniform(0.45, 1.0) * size
        tip = (spot[0] + np.cos(angle) * reach, spot[1] + np.sin(angle) * reach * 0.9)
        _draw_bolt(light, _jagged(rng, spot, tip, 0.15), max(0.8, size * 0.016))


def _embers(light, rng, level, unit):
    height, width, _ = light.shape
    for _ in range(90):
        spot = rng.uniform(0, width), rng.uniform(level - 260 * unit, height * 0.97)
        size = rng.uniform(3, 9) * unit * (1.9 if rng.random() < 0.12 else 1)
        _glow(light, spot, size, "FF9A40", rng.uniform(0.5, 1.0))


def _frame(y, x, wide):
    """Darker edges; the upright picture also grows calm where the game's sign and the bar lie."""
    edge = 1 - 0.42 * np.clip(np.abs(x - 0.5) * 2, 0, 1) ** 2.6
    top = 1 - 0.30 * np.clip(1 - y / 0.10, 0, 1)
    if wide:
        return edge * top * (1 - 0.55 * np.clip((y - 0.78) / 0.22, 0, 1))
    return edge * top * (1 - 0.62 * np.clip((y - 0.56) / 0.16, 0, 1) ** 1.2)
