"""Decides where trees, rocks and other props stand on the painted ground."""

import math
import random
from typing import NamedTuple

import numpy as np
from scipy import ndimage

import plan
from ground import PLOT_AREAS, WATER_LEVEL, Ground, Shapes, to_rectangle
from ground_field import Field, step

PICTURE = (4640, 2432)  # field px
ORIGIN = (-2320, -112)  # field px of its top left corner
SURVEY_PIXEL = 4
SUN_STEP = (-64 / 3, -32 / 9)  # field px towards the sun for each unit of height


class Standing(NamedTuple):
    """A prop on the map; `depth` orders the drawing."""

    name: str
    x: float
    y: float
    height: float
    depth: float


class Survey:
    """The whole ground seen from straight above, coarse: for decisions and for hill shadows."""

    def __init__(self):
        self.field = f = Field(
            ORIGIN[0] - 160, ORIGIN[1] - 64, (PICTURE[0] + 320) // SURVEY_PIXEL,
            (PICTURE[1] + 128) // SURVEY_PIXEL, SURVEY_PIXEL,
        )  # fmt: skip
        self.ground = Ground(f)
        self.height = np.maximum(Shapes(f).height(), WATER_LEVEL)
        self.shadow = self._hill_shadows()
        shore = step(-self.ground.to_water, -0.5, -0.3)
        bare = (self.ground.earth, self.ground.ore, self.ground.oil, shore)
        meadows = [step(-to_rectangle(f.x, f.y, PLOT_AREAS[n]), -0.4, 0) for n in plan.MEADOWS]
        self.used = np.maximum.reduce([*bare, *meadows])  # what no tree may hide

    def at(self, layer, x, y):
        return self.field.at(layer, x, y)

    def smooth_at(self, layer, x, y):
        """Like `at`, without steps between the coarse pixels."""
        f = self.field
        column = ((x - y) * 32 - f.left) / f.pixel - 0.5
        row = ((x + y) * 16 - f.top) / f.pixel + f.above - 0.5
        return ndimage.map_coordinates(layer, (row, column), order=1, mode="nearest")

    def _hill_shadows(self):
        """Share of the sun that higher ground takes away."""
        shadow = np.zeros_like(self.height)
        for rise in np.arange(0.1, 4.2, 0.14):
            shift = [-v * rise / SURVEY_PIXEL for v in reversed(SUN_STEP)]
            before = ndimage.shift(self.height, shift, order=1, mode="nearest")
            shadow = np.maximum(shadow, step(before - self.height - rise, -0.02, 0.16))
        return ndimage.gaussian_filter(shadow, 0.8)


class Scatter:
    """Fills the map with props, back to front in `things`."""

    SPACE = {"pines": 1.28, "mixed": 1.28, "pine": 0.5, "leaf": 0.55, "bush": 0.42}
    SPACE |= {"rock": 0.35, "rocks": 1.0, "crag": 1.9, "reeds": 0.3}
    HIDES = {"pines": 2.9, "mixed": 2.5, "pine": 1.8, "leaf": 1.4, "crag": 3.2, "rocks": 1.4}
    VARIANTS = {"rocks": 4, "crag": 6, "reeds": 4}

    def __init__(self, survey):
        self.survey, self.random, self.things = survey, random.Random(17), []
        self.taken = {}  # coarse cell → [(x, y, space)]
        self._add_fixed()
        self._add_crags()
        self._add_woods()
        self._add_single_plants()
        self._add_shore()
        self.things.sort(key=lambda thing: thing.depth)

    def _put(self, kind, x, y, numbered=True):
        variant = f"_{self.random.randrange(self.VARIANTS.get(kind, 7))}" if numbered else ""
        height = float(self.survey.at(self.survey.height, x, y))
        self.things.append(Standing(kind + variant, x, y, height, x + y))
        self.taken.setdefault((int(x // 4), int(y // 4)), []).append(
            (x, y, self.SPACE.get(kind, 0.9))
        )

    def _crowded(self, x, y, space):
        a, b = int(x // 4), int(y // 4)
        near = (self.taken.get((i, j), ()) for i in (a - 1, a, a + 1) for j in (b - 1, b, b + 1))
        return any(math.hypot(x - u, y - v) < space + s for some in near for u, v, s in some)

    def _spots(self, count):
        """Random map points spread evenly over the screen and a little beyond."""
        for _ in range(count):
            across = self.random.uniform(-74, 74)
            down = self.random.uniform(-8, 158)
            yield (down + across) / 2, (down - across) / 2

    def _hides_something(self, kind, x, y):
        """True when roads, plots, ore or water lie behind the thing on the screen."""
        behind = np.arange(-0.3, self.HIDES.get(kind, 0.4), 0.25)
        side = self.SPACE[kind] * 0.7
        return any(
            self.survey.at(self.survey.used, x - behind + a, y - behind - a).max() > 0.3
            for a in (0, side, -side)
        )

    def _add_fixed(self):
        for name, x, y in plan.PROPS:
            self._put(name, x, y, numbered=False)

    def _add_crags(self):
        """Ridges of rock in the woods and hills, single rocks between them."""
        survey, woods = self.survey, self.survey.ground.woods
        ridges = survey.field.noise(10, 65, 2) + 0.10 * step(survey.height, 0.5, 2.5)
        for x, y in self._spots(9000):
            if survey.at(woods, x, y) < 0.7:
                continue
            ridge = survey.at(ridges, x, y) > 0.66 and survey.at(survey.ground.outside, x, y) > -18
            if not ridge and self.random.random() > 0.03:
                continue
            kind = "crag" if ridge else "rocks"
            if not self._crowded(x, y, self.SPACE[kind] * 0.5):
                if not self._hides_something(kind, x, y):
                    self._put(kind, x, y)

    def _add_woods(self):
        survey, woods = self.survey, self.survey.ground.woods
        conifers = survey.field.noise(9, 61, 2)
        for x, y in self._spots(42000):
            if survey.at(woods, x, y) < 0.55:
                continue
            pines = survey.at(conifers, x, y) + self.random.uniform(-0.1, 0.1) > 0.47
            kind = "pines" if pines else "mixed"
            if not self._crowded(x, y, self.SPACE[kind] * 0.62):
                if not self._hides_something(kind, x, y):
                    self._put(kind, x, y)

    def _add_single_plants(self):
        survey, ground = self.survey, self.survey.ground
        for x, y in self._spots(16000):
            wood, grass = survey.at(ground.woods, x, y), survey.at(ground.grass, x, y)
            chance = 0.9 if wood > 0.15 else 0.035
            if grass < 0.9 or self.random.random() > chance:
                continue
            kinds = (
                ("pine", "leaf", "leaf", "bush", "bush")
                if wood > 0.15
                else ("bush", "rock", "leaf")
            )
            kind = self.random.choice(kinds)
            if not self._crowded(x, y, self.SPACE[kind]) and not self._hides_something(kind, x, y):
                self._put(kind, x, y)

    def _add_shore(self):
        """Rocks at the water's edge and reeds in front of them."""
        to_water = self.survey.ground.to_water
        for x, y in self._spots(60000):
            distance = self.survey.at(to_water, x, y)
            if not -0.25 < distance < 0.05:
                continue
            kind = "rock" if distance > -0.1 else "reeds"
            near_side = self.survey.at(to_water, x + 0.5, y + 0.5) > distance + 0.2
            if kind == "reeds" and not near_side:  # at the far bank they would float before it
                continue
            if self.random.random() < 0.35 and not self._crowded(x, y, 0.25):
                self._put(kind, x, y)
