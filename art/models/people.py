"""Players' avatars and the heroes: the same kit of busts, each with a face of his own."""

import math
from functools import partial

from models import busts, headgear
from models.busts import Person
from shapes import BOLT, moved
from solids import PLAIN, SIDES


def bolt_badge(m, width):
    """Round blue badge with a golden bolt."""
    with m.moved((0.33, -0.17 * width, 0.16), pitch=math.pi / 2):
        m.cylinder((0, 0), (-0.02, 0.035), 0.12, "blue", sides=20, bevel=0.015, outline=0.8)
        bolt = [(-y, x) for x, y in moved(BOLT, scale=0.19)]
        m.prism("z", bolt, (0.03, 0.06), "gold", 0.008, outline=0.4)


def rangefinder(m):
    """Long spotting glass before the eyes."""
    m.rod((0.36, -0.34, 0.27), (0.36, 0.34, 0.27), 0.075, "uniform_dark", sides=16, bevel=0.015)
    for side in SIDES:
        m.rod(
            (0.36, side * 0.34, 0.27),
            (0.36, side * 0.42, 0.27),
            0.095,
            "iron",
            sides=16,
            bevel=0.015,
        )
        with m.moved((0.42, side * 0.30, 0.27), pitch=math.pi / 2):
            m.cylinder((0, 0), (0, 0.05), 0.070, "iron", sides=16, bevel=0.01, outline=0.7)
            m.cylinder((0, 0), (0.045, 0.058), 0.050, "energy", sides=16, **PLAIN)
        m.rod((0.22, side * 0.10, 0.27), (0.34, side * 0.10, 0.27), 0.06, "rubber", sides=12)
        m.block((0.38, side * 0.16, 0.15), (0.13, 0.12, 0.15), "wood_dark", 0.035, outline=0.8)


def builder_hat(m):
    """Amber hard hat with welding goggles."""
    m.lathe(
        (-0.01, 0),
        [(0.285, 0.40), (0.29, 0.50), (0.25, 0.63), (0.14, 0.71), (0.01, 0.73)],
        "amber",
        28,
        0,
    )
    m.lathe(
        (0.02, 0), [(0.28, 0.385), (0.335, 0.385), (0.335, 0.42), (0.28, 0.44)], "amber", 28, 0.01
    )
    m.box((-0.26, -0.045, 0.56), (0.24, 0.045, 0.745), "gold", 0.03, outline=0.6)
    headgear.goggles(m, 0.44, "furnace_pale")


def round_glasses(m):
    """Wire glasses."""
    for side in SIDES:
        with m.moved((0.245, side * 0.10, 0.265), pitch=math.pi / 2):
            m.torus((0, 0, 0), (0.070, 0.013), "ore_dark", (20, 6), outline=0.5)
        m.beam(
            (0.24, side * 0.165, 0.28), (0, side * 0.225, 0.28), (0.018, 0.018), "ore_dark", **PLAIN
        )
    m.beam((0.25, -0.035, 0.28), (0.25, 0.035, 0.28), (0.016, 0.018), "ore_dark", **PLAIN)


def fur_collar(m, width):
    """Warm collar round the neck."""
    for i in range(14):
        a = 2 * math.pi * i / 14
        m.ball((0.24 * math.cos(a), 0.27 * math.sin(a), 0.50), 0.105, "white", 10, outline=0.8)


def _hair(draw, paint):
    return partial(draw, paint=paint)


AVATARS = {
    "general": Person(
        coat="navy",
        pads="navy",
        collar="red",
        hair="hair_grey",
        build="broad",
        hat=partial(headgear.peaked_cap, crown="navy", band="red"),
        face=(_hair(busts.moustache, "hair_grey"),),
        gear=(partial(busts.lapels, paint="blue_dark"), busts.epaulettes, busts.medals),
    ),
    "tanker_ussr": Person(
        coat="roof_dark",
        pads="roof_dark",
        collar="iron",
        skin="skin",
        hair="hair_black",
        hat=headgear.padded_helmet,
        gear=(busts.harness,),
    ),
    "tanker_usa": Person(
        coat="sandbag",
        pads="sandbag_dark",
        collar="blue",
        skin="skin_tan",
        hair="hair_black",
        soft=True,
        hat=partial(headgear.hard_shell, paint="canvas"),
        face=(_hair(busts.long_hair, "hair_black"),),
        gear=(partial(busts.vest, paint="wood_dark", pouch="wood"),),
    ),
    "gunner_ussr": Person(
        coat="canvas",
        pads="canvas_dark",
        collar="amber",
        hair="hair_red",
        build="broad",
        hat=partial(headgear.side_cap, paint="canvas_dark", trim="canvas"),
        face=(_hair(busts.beard, "hair_red"),),
        gear=(busts.harness, busts.ammo_belt),
    ),
    "gunner_usa": Person(
        coat="uniform",
        pads="uniform_dark",
        collar="amber",
        skin="skin_brown",
        hair="hair_black",
        build="broad",
        hat=headgear.plain_helmet,
        face=(_hair(busts.moustache, "hair_black"),),
        gear=(busts.vest,),
    ),
    "officer_usa": Person(
        coat="tank_paint_dark",
        pads="tank_paint_dark",
        collar="white",
        hair="hair_blond",
        hat=partial(
            headgear.peaked_cap, crown="tank_paint_dark", band="wood_dark", peak="wood_dark"
        ),
        face=(busts.sunglasses,),
        gear=(partial(busts.lapels, paint="tank_paint"), busts.medals),
    ),
    "rifleman_ussr": Person(
        coat="uniform",
        pads="uniform_dark",
        collar="green",
        hair="hair_blond",
        build="slim",
        hat=partial(headgear.helmet, lenses=None),
        gear=(busts.vest,),
    ),
}
AVATAR_GROUNDS = {  # by branch: infantry green, tanks blue, artillery amber, staff red
    "general": "red",
    "tanker_ussr": "blue",
    "tanker_usa": "blue",
    "gunner_ussr": "amber",
    "gunner_usa": "amber",
    "officer_usa": "red",
    "rifleman_ussr": "green",
}

HEROES = {
    "grach": Person(
        coat="uniform",
        pads="uniform_dark",
        collar="green",
        hair="hair_black",
        build="broad",
        hat=partial(headgear.peaked_cap, crown="uniform", band="green"),
        face=(_hair(busts.beard, "hair_black"),),
        gear=(busts.harness, busts.medals),
    ),
    "sokol": Person(
        coat="wood_dark",
        pads="wood_dark",
        collar="white",
        hair="hair_blond",
        hat=partial(headgear.padded_helmet, paint="wood"),
        face=(partial(headgear.goggles, z=0.21, forward=-0.06),),
        gear=(fur_collar, busts.harness),
    ),
    "bury": Person(
        coat="wood",
        pads="wood_dark",
        collar="amber",
        hair="wood",
        build="broad",
        hat=headgear.fur_hat,
        face=(_hair(busts.beard, "wood"),),
        gear=(partial(busts.vest, paint="wood_dark", pouch="amber"),),
    ),
    "shkval": Person(
        coat="roof_dark",
        pads="roof_dark",
        collar="red",
        hair="hair_black",
        hat=partial(
            headgear.helmet, paint="roof", rim="roof_dark", strap="red", lenses="signal_light"
        ),
        face=(partial(busts.scarf_mask, paint="red_dark"),),
        gear=(busts.plate, busts.big_pads),
    ),
    "zorina": Person(
        coat="canvas_dark",
        pads="uniform_dark",
        collar="uniform_dark",
        hair="hair_red",
        soft=True,
        build="slim",
        face=(_hair(busts.long_hair, "hair_red"),),
        hat=headgear.hood,
        gear=(busts.harness,),
    ),
    "taranov": Person(
        coat="navy",
        pads="navy",
        collar="red",
        skin="skin_tan",
        hair="hair_black",
        hat=partial(headgear.hard_shell, paint="blue_dark"),
        face=(_hair(busts.moustache, "hair_black"),),
        gear=(partial(busts.plate, paint="roof", trim="gold"), busts.medals),
    ),
    "gromova": Person(
        coat="amber",
        pads="roof",
        collar="white",
        hair="wood_dark",
        soft=True,
        build="slim",
        face=(_hair(busts.long_hair, "wood_dark"),),
        hat=builder_hat,
        gear=(partial(busts.vest, paint="roof", pouch="steel_dark"),),
    ),
    "gulko": Person(
        coat="uniform_dark",
        pads="wood_dark",
        collar="amber",
        hair="hair_blond",
        build="slim",
        hat=partial(headgear.beret, paint="amber"),
        face=(round_glasses, partial(busts.short_hair, paint="hair_blond", fringe=False)),
        gear=(busts.ammo_belt,),
    ),
    "klyuch": Person(
        coat="canvas",
        pads="canvas_dark",
        collar="amber",
        skin="skin_brown",
        hair="hair_black",
        hat=headgear.plain_helmet,
        face=(rangefinder,),
        gear=(busts.harness,),
    ),
    "stuzhin": Person(
        coat="steel",
        pads="white",
        collar="blue",
        hair="hair_grey",
        build="broad",
        hat=partial(headgear.fur_hat, paint="white", fur="steel"),
        face=(_hair(busts.moustache, "hair_grey"),),
        gear=(
            partial(busts.plate, paint="white_plaster", trim="blue", core="energy_pale"),
            partial(busts.big_pads, paint="white_plaster", trim="blue"),
            fur_collar,
        ),
    ),
    "voltova": Person(
        coat="navy",
        pads="blue_dark",
        collar="energy",
        hair="hair_black",
        soft=True,
        build="slim",
        face=(_hair(busts.long_hair, "hair_black"),),
        hat=partial(headgear.beret, paint="blue_dark"),
        gear=(partial(busts.plate, paint="roof", trim="roof_light"), bolt_badge),
    ),
    "orudin": Person(
        coat="navy",
        pads="navy",
        collar="gold",
        hair="hair_grey",
        build="broad",
        face=(_hair(busts.short_hair, "hair_grey"), _hair(busts.moustache, "hair_grey")),
        gear=(partial(busts.lapels, paint="red_dark"), busts.epaulettes, busts.medals),
    ),
}
