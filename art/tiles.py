"""Pictures of single things for the interface: resources, items, troops, signs of the HUD.

Every tile is one model centred in a clear square, lit and outlined like the field. Its key is the
path of the picture in the asset tree.
"""

from functools import partial
from pathlib import Path
from typing import Callable, NamedTuple

import numpy as np

import stage
from emitters import add_glints, add_glow
from grade import bleed, grade_picture, resize, save_png
from models import armour, diamonds, emblem, gunnery, items, people, signals
from models.busts import bust
from models.events import EVENTS
from models.studio import studio_sign
from models.tanks import DUEL_TANKS, duel_tank
from models.troops import INFANTRY
from palette import PAINTS
from parts import Model
from solids import OUTLINE_WIDTH

HUD_PX, LAMP_PX = 128, 160
OUTLINE_PX = 3
FRONT_LIGHT = ((-0.3, -1, 0.9), 1.2, (1.0, 1.0, 1.0), 0)  # for what faces the viewer
GLOW_PX = {"energy": 30, "beacon": 34}
GLOW_COLOURS = {"energy": (0.45, 0.80, 1.0), "beacon": (1.0, 0.30, 0.20)}


class Tile(NamedTuple):
    draw: Callable
    glints: tuple = ()  # (x, y, radius) in px of a 256 px picture
    fill: float = 0.86  # share of the square that the model spans
    shaded: bool = True  # False: the model brings its own light and shade
    repaint: dict = {}  # other paints for some of the model's
    size: tuple = (256, 256)  # px of the render
    ground: str = ""  # paint of an opaque background; without it the picture is clear
    drop: float = 0.0  # how far the model sinks, as a share of the height
    samples: int = 140  # more would not show


# drawn at up to 64 units: single density
HUD_TILES = {
    "ui/hud_icons/resource_gold": Tile(
        items.ore, ((118, 62, 20), (186, 146, 12), (60, 136, 10)), fill=0.92
    ),
    "ui/hud_icons/resource_silver": Tile(items.steel_beams, fill=0.92),
    "ui/hud_icons/resource_oil": Tile(items.oil_drum, fill=0.92),
    "ui/hud_icons/resource_diamonds": Tile(
        items.gem, ((78, 76, 24), (196, 92, 13)), fill=0.90, shaded=False
    ),
    "ui/hud_icons/rewards": Tile(signals.gift_box, ((92, 108, 14),), fill=0.92),
    "ui/hud_icons/quests": Tile(signals.clipboard, fill=0.92),
    "ui/hud_icons/chat": Tile(signals.speech_bubble, fill=0.92),
    "ui/hud_icons_actions/alarm": Tile(signals.siren, fill=0.92),
    "ui/hud_icons_actions/activity": Tile(signals.crossed_flags, fill=0.92),
    "ui/hud_icons_actions/events": Tile(signals.calendar, fill=0.92),
    "ui/hud_icons_actions/offers": Tile(signals.shop_bag, fill=0.92),
    "ui/hud_icons_actions/dev": Tile(signals.wrench, fill=0.92),
    "ui/hud_icons_tasks/construction": Tile(signals.crane_hook, fill=0.92),
    "ui/hud_icons_tasks/research": Tile(signals.flask, fill=0.92),
}
LOGO = "ui/logo"
LAMP, DEVELOPER_SIGN = "ui/hud_icons_actions/lamp", "ui/hud_icons_actions/dev"

# drawn larger: double density
ITEMS = {
    "speed": Tile(items.stopwatch, ((84, 62, 14),)),
    "build": Tile(items.build_speedup, ((84, 62, 14),)),
    "research": Tile(items.research_speedup, ((84, 62, 14),)),
    "train": Tile(items.train_speedup, ((84, 62, 14),)),
    "heal": Tile(items.heal_speedup, ((84, 62, 14),)),
    "xp": Tile(items.field_book),
    "vip_100": Tile(items.one_chevron, ((86, 50, 13),)),
    "vip_1000": Tile(items.three_chevrons, ((86, 60, 15), (176, 44, 11))),
    "builder_48h": Tile(items.hard_hat),
    "rename": Tile(items.name_tag),
    "boost_prod": Tile(items.order_gear),
    "boost_attack": Tile(items.order_attack),
    "boost_train": Tile(items.order_train),
    "boost_gather": Tile(items.order_gather),
    "shield_8h": Tile(items.camouflage_net),
    "recruit_token": Tile(items.steel_tags),
    "recruit_elite": Tile(items.dog_tags, ((70, 84, 15),)),
    "chest_common": Tile(items.supply_crate),
    "chest_rare": Tile(items.steel_chest),
    "chest_hero": Tile(items.chest, ((150, 66, 14),)),
}
# packs of diamonds in the shop, by the names of their products
DIAMOND_PACKS = {
    "d_100": Tile(diamonds.one_diamond, ((89, 87, 20), (182, 100, 14)), fill=0.70, shaded=False),
    "d_550": Tile(diamonds.three_diamonds, ((218, 94, 16), (104, 82, 13)), shaded=False),
    "d_1200": Tile(diamonds.six_diamonds, ((152, 66, 13), (216, 152, 14)), fill=0.88, shaded=False),
    "d_2600": Tile(diamonds.crate_of_diamonds, ((172, 50, 14), (108, 38, 11)), fill=0.84),
    "d_6800": Tile(diamonds.steel_chest_of_diamonds, ((146, 104, 14), (38, 126, 12)), fill=0.90),
    "d_14000": Tile(
        diamonds.gold_chest_of_diamonds, ((122, 16, 14), (152, 98, 12), (38, 190, 11)), fill=0.96
    ),
}
# what vehicles wear by rank: olive, sand, sand with brown, steel, white with gold
OLIVE = {"tank_paint": "olive", "tank_paint_dark": "olive_dark", "tank_paint_light": "olive_light"}
BROWN = {"tank_paint_dark": "wood", "tank_paint_light": "amber"}
STEEL = {"tank_paint": "steel", "tank_paint_dark": "roof", "tank_paint_light": "white"}
PARADE = {"tank_paint": "white_plaster", "tank_paint_dark": "steel", "tank_paint_light": "gold"}
RANK_PAINTS = (OLIVE, OLIVE, OLIVE, {}, BROWN, BROWN, STEEL, STEEL, PARADE, PARADE)

TROOPS = {
    f"inf_{tier}": Tile(partial(bust, person=person)) for tier, person in enumerate(INFANTRY, 1)
}
for kind, ranks in (("tank", armour.RANKS), ("art", gunnery.RANKS)):
    for tier, (draw, paints) in enumerate(zip(ranks, RANK_PAINTS), 1):
        TROOPS[f"{kind}_{tier}"] = Tile(draw, fill=0.86 + 0.004 * tier, repaint=paints)
TROOPS["tank_2"] = TROOPS["tank_2"]._replace(fill=0.74)  # a light tank among heavier ones
HEROES = {
    f"heroes/{name}/portrait": Tile(partial(bust, person=who))
    for name, who in people.HEROES.items()
}
AVATARS = {
    f"ui/avatars/{name}": Tile(
        partial(bust, person=who, turn=0.32), fill=1.10, size=(320, 320), drop=0.085,
        ground=people.AVATAR_GROUNDS[name],
    )
    for name, who in people.AVATARS.items()
}  # fmt: skip
LARGE_TILES = {
    f"items/{name}/icon": tile._replace(samples=200)
    for name, tile in {**ITEMS, **DIAMOND_PACKS}.items()
}
LARGE_TILES.update({f"units/troops/{name}/icon": tile for name, tile in TROOPS.items()})
LARGE_TILES.update(HEROES)
LARGE_TILES.update({f"events/{name}/icon": Tile(draw) for name, draw in EVENTS.items()})
LARGE_TILES.update(
    {f"units/tanks/{name}/icon": Tile(partial(duel_tank, name=name)) for name in DUEL_TANKS}
)
EXACT_TILES = {  # baked at their own size
    **AVATARS,
    LOGO: Tile(
        emblem.logo, ((612, 92, 30), (300, 300, 26)), fill=0.97, size=(1024, 512), samples=200
    ),
    "ui/studio": Tile(studio_sign, fill=0.62, size=(1080, 1080)),
    "ui/emblem/storm_gear": Tile(signals.storm_gear, ((92, 70, 16),), fill=0.96),
}
TILES = {**HUD_TILES, **LARGE_TILES, **EXACT_TILES, LAMP: Tile(signals.lamp_dome, fill=0.92)}


def bake_tile(name, out, samples):
    """Every tile whose path begins with `name`, for example "ui/hud_icons"; returns the last."""
    paths = [path for path in TILES if path.startswith(name)]
    return [_bake(path, out, samples) for path in paths][-1]


def _bake(path, out, samples):
    tile = TILES[path]
    frame = _fit(tile)
    outline = OUTLINE_PX / (frame.density * stage.UNIT_PX) / OUTLINE_WIDTH
    model = Model(outline_scale=outline, repaint=tile.repaint)
    tile.draw(model)
    stage.set_up(min(samples, tile.samples))
    stage.add_sun(*FRONT_LIGHT)
    model.add_to_scene(path)
    stage.aim(frame)
    pixels = grade_picture(stage.render())
    if tile.shaded:
        pixels[..., :3] *= _light_from_upper_left(*tile.size)
    pixels = add_glints(pixels, tile.glints)
    for kind, spot in model.emitters:
        if kind in GLOW_PX:
            spot = stage.project(spot, frame)
            pixels = add_glow(pixels, spot, GLOW_PX[kind], GLOW_COLOURS[kind])
    if tile.ground:
        pixels = _before_disc(pixels, tile.ground)
    return _write(path, pixels, out)


def _write(path, pixels, out):
    """Under the name and at the size that the game expects."""
    if path in LARGE_TILES:
        return _save(pixels, out, f"{path}@2x")
    if path in EXACT_TILES:
        return _save(pixels, out, path)
    pixels = resize(pixels, LAMP_PX if path == LAMP else HUD_PX)
    if path == DEVELOPER_SIGN:  # a button of its own with three states
        _save(_tinted(pixels, 1.0, (1.25, 1.05, 0.60)), out, f"{path}_pressed")
        _save(_tinted(pixels, 0.2, (0.55, 0.62, 0.72)), out, f"{path}_disabled")
    return _save(pixels, out, path)


def _save(pixels, out, path):
    file = Path(out) / f"{path}.png"
    save_png(file, bleed(pixels))
    return file


def _tinted(pixels, colourful, tint):
    """The picture with part of its colour taken away, times a tint."""
    grey = pixels[..., :3].mean(-1, keepdims=True)
    rgb = (grey + (pixels[..., :3] - grey) * colourful) * tint
    return np.concatenate([np.clip(rgb, 0, 1), pixels[..., 3:]], -1)


def _fit(tile):
    """The frame in which the model stands in the middle and spans the wanted share."""
    probe = Model(outline_scale=0)
    tile.draw(probe)
    x, y, z = np.array(probe.points).T
    across, down = (x + y) * 32, (x - y) * 16 - z * stage.RISE_PX  # y is Blender's here
    width, height = tile.size
    density = tile.fill * min(width / np.ptp(across), height / np.ptp(down))
    left, top = ((v.max() + v.min()) / 2 * density for v in (across, down))
    return stage.Frame(width, height, (width / 2 - left, height * (0.5 + tile.drop) - top), density)


def _light_from_upper_left(width, height):
    down, across = np.mgrid[0:height, 0:width] / max(width, height)
    return (1.10 - 0.20 * (across * 0.45 + down * 0.75))[..., None]


def _before_disc(pixels, paint):
    """The picture on an opaque ground: a lit disc in a dark tone of the same colour."""
    height, width, _ = pixels.shape
    down, across = np.mgrid[0:height, 0:width] / height
    colour = np.array([int(PAINTS[paint].hex[i : i + 2], 16) / 255 for i in (0, 2, 4)])
    glow = np.clip(1 - np.hypot(across - 0.46, down - 0.42) / 0.72, 0, 1)[..., None] ** 0.9
    disc = np.clip((0.44 - np.hypot(across - 0.5, down - 0.50)) * height, 0, 1)[..., None]
    ground = colour * (0.16 + 0.62 * glow + 0.10 * disc) + np.array([0.01, 0.03, 0.06])
    cover = pixels[..., 3:]
    mixed = ground * (1 - cover) + pixels[..., :3] * cover
    return np.concatenate([mixed, np.ones_like(cover)], -1)
