"""Paints one upright strip of the base picture: ground, light, grass, shadows, props, grade."""

import math
from functools import lru_cache
from pathlib import Path

import numpy as np
from PIL import Image, ImageDraw
from scipy import ndimage

from grade import grade, load_png
from ground import PAVED_AREAS, WATER_LEVEL, Ground, Shapes, near, paint_water, to_rectangle
from ground_field import RISE_PX, Field, step
from ground_props import PROPS, frame_of
from ground_scatter import ORIGIN, Standing
from plan import AMBER_PLOTS, PLOTS

DENSITY = 2
MARGIN = 24  # px of the file: grass and slopes need neighbours

# from where (x, y, up), strength, colour: the light of all baked art, here for matt ground
LAMPS = (
    ((-4, 2, 9), 2.58 / math.pi, (1.04, 1.00, 0.93)),
    ((-1, 3, 1.5), 0.365 / math.pi, (1.0, 1.0, 1.0)),
)
SKY = 0.214 * np.array((0.92, 0.97, 1.08), np.float32)
FULL_SHADE = 0.74  # share of the light that the sun gives
SHADE_TINT = np.array((1.02, 1.00, 0.955), np.float32)  # shade is a little blue
BUMP_STRENGTH = 0.75

PLOT_SHADE = 0.42
PLOT_SHADE_RUN = (0.56, -0.28)  # cells: shadow of something 1.25 units high

GLOW_PX = 30
GLOW = np.array((0.95, 0.66, 0.30), np.float32)
LAMP_HEADS = {"lamp_x": (13, -70), "lamp_y": (-13, -70)}  # px from the foot

BLADES = 300  # a cell
GRASS_GAPS = 0.10  # how much darker the ground between the blades is
CELL_PX = 64 * 32 / 2 * DENSITY**2
BLADE_PX = (2.6, 5.0, 5.0, 15.0)  # narrowest, widest, lowest, highest at this density
FINER = 2  # grass is drawn so much larger, for soft edges
PEBBLES = 22  # a cell, where it is stony
GOLD = (214, 160, 52)
FLOWERS = ((244, 240, 220), (240, 200, 74))


def to_srgb(linear):
    linear = np.clip(linear, 0, 1)
    return np.where(linear < 0.0031308, linear * 12.92, 1.055 * linear ** (1 / 2.4) - 0.055)


def to_linear_light(srgb):
    return np.where(srgb < 0.04045, srgb / 12.92, ((srgb + 0.055) / 1.055) ** 2.4)


@lru_cache(None)
def load_prop(folder, name):
    """Picture, shadow and anchor of a prop."""
    shadow = load_png(Path(folder) / f"{name}_shadow.png")[..., 0]
    return load_png(Path(folder) / f"{name}.png"), shadow, frame_of(PROPS[name])[2]


def place_prop(thing, anchor):
    """Px of the whole picture where the prop's own picture begins."""
    x = ((thing.x - thing.y) * 32 - ORIGIN[0]) * DENSITY - anchor[0]
    y = ((thing.x + thing.y) * 16 - RISE_PX * thing.height - ORIGIN[1]) * DENSITY - anchor[1]
    return round(x), round(y)


class Strip:
    """Part of the picture in px of the file; `pixels` is finished RGB, 0 to 1."""

    def __init__(self, left, top, width, height, survey, things, folder):
        self.survey, self.folder = survey, folder
        self.left, self.top = left - MARGIN, top - MARGIN
        self.field = f = Field(
            ORIGIN[0] + self.left / DENSITY, ORIGIN[1] + self.top / DENSITY,
            width + 2 * MARGIN, height + 2 * MARGIN, 1 / DENSITY,
        )  # fmt: skip
        height = Shapes(f).height()
        surface = np.maximum(height, WATER_LEVEL)
        slopes = f.slopes(surface)
        f.raise_ground(surface)
        self.slopes = [f.see(slope) for slope in slopes]
        self.water = step(WATER_LEVEL - f.see(height), -0.004, 0.012)
        self.ground = Ground(f)

        things = [thing for thing in things if self._shows(thing)]
        picture = self._draw_grass(to_srgb(self._albedo()))
        light, shade = self._light(things)
        picture = to_srgb(to_linear_light(picture) * light)
        self._lay_pads(picture, shade)
        picture = self._soften_silhouettes(picture)
        for thing in things:
            self._draw(thing, picture)
        inner = slice(MARGIN, -MARGIN)
        self.pixels = grade(picture[inner, inner])

    # ground

    def _albedo(self):
        colour = self.ground.colour
        if self.water.any():
            water = paint_water(self.field, self.ground.to_water)
            colour = colour + (water - colour) * self.water[..., None]
        return colour

    def _draw_grass(self, picture):
        """Blades coloured by the ground they stand on, back to front."""
        rows, columns = picture.shape[:2]
        rng = np.random.default_rng((self.left + 10**6, self.top + 10**6))
        count = int(rows * columns / CELL_PX * BLADES)
        y, x = np.sort(rng.uniform(0, rows, count)), rng.uniform(0, columns, count)
        spot = y.astype(int), x.astype(int)
        tufts = step(self.field.noise(0.55, 31, 3), 0.40, 0.66)[spot]
        keep = rng.random(count) < self.ground.grass[spot] * (0.35 + 0.65 * tufts)
        x, y, tufts, spot = x[keep], y[keep], tufts[keep], (spot[0][keep], spot[1][keep])

        count, (thin, wide, low, high) = len(x), BLADE_PX
        half = rng.uniform(thin, wide, count) / 2
        tall = (low + (high - low) * rng.random(count) ** 1.5) * (0.5 + 0.7 * tufts)
        lean = rng.normal(0, 0.30, count) * tall
        tone = 1 + rng.normal(0, 0.06, count) + 0.08 * (tufts - 0.4)
        foot = picture[spot] * tone[:, None] * 255
        tip = np.clip(foot * (1.09, 1.09, 1.02), 0, 255).astype(int).tolist()
        foot = np.clip(foot * 0.985, 0, 255).astype(int).tolist()

        picture = picture * (1 - GRASS_GAPS * self.ground.grass[..., None])
        canvas = Image.fromarray((picture * 255 + 0.5).astype(np.uint8))
        canvas = canvas.resize((columns * FINER, rows * FINER), Image.BILINEAR)
        draw = ImageDraw.Draw(canvas)
        ends = (x - half, x + half, x + lean, y, y - tall)
        ends = (FINER * np.stack(ends, 1)).tolist()
        for (x0, x1, x2, y0, y1), low_tone, high_tone in zip(ends, foot, tip):
            middle = (y0 + y1) / 2
            a, b = (x0 + x2) / 2, (x1 + x2) / 2
            draw.polygon((x0, y0, x1, y0, b, middle, a, middle), tuple(low_tone))
            draw.polygon((a, middle, b, middle, x2, y1), tuple(high_tone))
        self._draw_pebbles(draw, rng, picture)
        self._draw_flowers(draw, rng, x, y - tall, spot)
        return np.asarray(canvas.reduce(FINER), np.float32) / 255

    def _draw_flowers(self, draw, rng, x, y, spot):
        """A few on the tips of some blades, only in clusters."""
        clusters = step(self.field.noise(2.6, 77, 3)[spot], 0.64, 0.76)
        for i in np.flatnonzero(rng.random(len(x)) < 0.012 * clusters):
            left, top = x[i] * FINER, y[i] * FINER
            draw.ellipse((left - 3, top - 2, left + 3, top + 2), FLOWERS[int(rng.random() > 0.6)])

    def _draw_pebbles(self, draw, rng, picture):
        """Small stones on bare earth, most along its rim; golden ones on the ore ground."""
        rows, columns = picture.shape[:2]
        count = int(rows * columns / CELL_PX * PEBBLES)
        y, x = np.sort(rng.uniform(0, rows, count)), rng.uniform(0, columns, count)
        spot = y.astype(int), x.astype(int)
        ground, ore = self.ground, self.ground.ore[spot]
        bare = np.maximum(ground.earth, ground.ore)[spot] * (ground.to_water[spot] > 0.05)
        rim = bare * (1 - step(-ground.to_earth[spot], 0.1, 0.5))
        chance = np.maximum(0.10 * bare + 0.8 * rim * (1 - ore), 0.8 * ore)
        for i in np.flatnonzero(rng.random(count) < chance):
            size = FINER * rng.uniform(1.2, 3.0)
            tone = picture[spot[0][i], spot[1][i]] * 255
            gold = ore[i] > 0.5 and rng.random() < 0.5
            body = np.array(GOLD) if gold else tone * rng.uniform(0.95, 1.25) * 0.8 + 22
            a, b = x[i] * FINER, y[i] * FINER
            for dx, dy, grow, colour in (
                (0.6, 0.5, 1.0, tone * 0.62),
                (0, 0, 1.0, body * 0.82),
                (-0.2, -0.3, 0.62, body * 1.15),
            ):
                left, top, half = a + dx * size, b + dy * size, size * grow
                box = (left - half, top - half * 0.7, left + half, top + half * 0.7)
                draw.ellipse(box, tuple(np.clip(colour, 0, 255).astype(int).tolist()))

    def _soften_silhouettes(self, picture):
        """Where near ground hides far ground the picture has hard steps: blend and darken them."""
        row = self.field.hit[0].astype(np.int32)
        edge = np.zeros(row.shape, np.float32)
        edge[:, 1:] = np.abs(np.diff(row, axis=1)) > 5
        edge[1:] = np.maximum(edge[1:], np.diff(row, axis=0) > 5)
        if not edge.any():
            return picture
        edge = np.clip(ndimage.gaussian_filter(edge, 0.8) * 2.2, 0, 1)[..., None]
        soft = ndimage.gaussian_filter(picture, (0.8, 0.8, 0))
        rim = np.where(self.ground.to_water < 1.5, 0.62, 0.92)[..., None]  # only banks get a line
        return picture + (soft * rim - picture) * edge

    # light

    def _light(self, things):
        """Lamps and sky on slopes and small bumps, less where something throws a shadow."""
        down, across = np.gradient(self.ground.bumps * (1 - self.water) * BUMP_STRENGTH)
        down, across = down * 16 * DENSITY, across * 32 * DENSITY
        x, y = self.slopes[0] + down + across, self.slopes[1] + down - across
        length = np.sqrt(1 + x * x + y * y)
        light = (0.5 + 0.5 / length)[..., None] * SKY
        for (sx, sy, sz), strength, colour in LAMPS:
            lit = np.maximum(sz - x * sx - y * sy, 0) / length
            lit *= strength / math.hypot(sx, sy, sz)
            light = light + lit[..., None] * np.array(colour, np.float32)
        shade = FULL_SHADE * self.survey.smooth_at(self.survey.shadow, self.field.x, self.field.y)
        shade = np.maximum(shade, self._plot_shade())
        for thing in things:
            _, shadow, anchor = load_prop(self.folder, thing.name)
            part, own = self._overlap(thing, anchor, shadow.shape)
            shade[part] = np.maximum(shade[part], shadow[own])
        shade = 1 - shade[..., None] * SHADE_TINT
        return light * shade, shade

    def _plot_shade(self):
        """Plots darken the ground round them, most at the right, as if something stood on them."""
        f, shade = self.field, np.zeros_like(self.field.x)
        for area in PAVED_AREAS.values():
            part = near(f, area, 1.0)
            if part is None:
                continue
            x, y = f.x[part], f.y[part]
            thrown = [
                to_rectangle(x - PLOT_SHADE_RUN[0] * t, y - PLOT_SHADE_RUN[1] * t, area, 0.1)
                for t in (0, 0.25, 0.5, 0.75, 1)
            ]
            foot = np.exp(-np.maximum(thrown[0], 0) / 0.14) * 0.7
            dark = np.maximum(step(-np.minimum.reduce(thrown), -0.08, 0.04), foot)
            shade[part] = np.maximum(shade[part], dark * step(thrown[0], -0.25, 0) * PLOT_SHADE)
        return shade

    # props

    def _lay_pads(self, picture, shade):
        """Paving under the plots; shadows fall on it as well."""
        for name in PAVED_AREAS:
            x, y, side = PLOTS[name]
            paint = "amber" if name in AMBER_PLOTS else "white"
            pad = Standing(f"pad_{side}_{paint}", x + side / 2, y + side / 2, 0, 0)
            if self._shows(pad):
                pixels, _, anchor = load_prop(self.folder, pad.name)
                part, own = self._overlap(pad, anchor, pixels.shape)
                colours = to_srgb(to_linear_light(pixels[own][..., :3]) * shade[part])
                picture[part] += (colours - picture[part]) * pixels[own][..., 3:]

    def _shows(self, thing):
        width, height, anchor = frame_of(PROPS[thing.name])
        x, y = place_prop(thing, anchor)
        rows, columns = self.field.rows, self.field.columns
        return -width < x - self.left < columns and -height < y - self.top < rows

    def _overlap(self, thing, anchor, shape):
        """Where a prop's picture lies in the strip and which part of it that is."""
        x, y = place_prop(thing, anchor)
        part, own = [], []
        for first, size, limit in (
            (y - self.top, shape[0], self.field.rows),
            (x - self.left, shape[1], self.field.columns),
        ):
            low, high = max(first, 0), min(first + size, limit)
            part.append(slice(low, max(low, high)))
            own.append(slice(low - first, max(low, high) - first))
        return tuple(part), tuple(own)

    def _draw(self, thing, picture):
        pixels, _, anchor = load_prop(self.folder, thing.name)
        part, own = self._overlap(thing, anchor, pixels.shape)
        alpha = pixels[own][..., 3:]
        picture[part] += (pixels[own][..., :3] - picture[part]) * alpha
        if thing.name in LAMP_HEADS:
            self._glow(thing, picture)

    def _glow(self, thing, picture):
        """Warm light round a lamp's head."""
        head = LAMP_HEADS[thing.name]
        x = ((thing.x - thing.y) * 32 - ORIGIN[0]) * DENSITY - self.left + head[0]
        y = ((thing.x + thing.y) * 16 - ORIGIN[1]) * DENSITY - self.top + head[1]
        rows, columns = (np.arange(side, dtype=np.float32) for side in picture.shape[:2])
        rows, columns = (np.abs(a - b) < GLOW_PX for a, b in ((rows, y), (columns, x)))
        part = np.ix_(rows, columns)
        distance = (
            np.hypot(np.flatnonzero(rows)[:, None] - y, np.flatnonzero(columns) - x) / GLOW_PX
        )
        glow = np.clip(1 - distance, 0, 1)[..., None] ** 2.2 * GLOW
        picture[part] = 1 - (1 - picture[part]) * (1 - glow)
