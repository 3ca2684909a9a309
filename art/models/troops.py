"""The ten ranks of infantry, from the recruit to the armoured exo-trooper."""

from functools import partial

from models import busts, headgear, weapons
from models.busts import Person


def _storm_pylons(m, width, height=0.30, size=1.0):
    """Coils on both shoulders with a bright ball on top."""
    for side in (-1, 1):
        spot = (-0.12, side * 0.55 * width)
        m.cylinder(spot, (0.40, 0.62 + height), 0.05, "iron", sides=12)
        for i in range(3):
            m.torus(
                (*spot, 0.60 + i * 0.10), (0.105 - 0.012 * i, 0.036), "copper", (18, 8), outline=0.7
            )
        top = (*spot, 0.68 + height)
        m.ball(top, 0.085 * size, "energy_pale", 14, outline=0.8)
        m.emitter("energy", top)


def _exo_frame(m, width):
    """Powered frame: steel beams round the shoulders and pipes to the back."""
    for side in (-1, 1):
        m.beam(
            (-0.26, side * 0.40, 0.10), (-0.26, side * 0.46, 0.78), (0.13, 0.13), "steel_dark", 0.02
        )
        m.beam((-0.26, side * 0.46, 0.72), (0.02, side * 0.60, 0.56), (0.10, 0.10), "gold", 0.02)
        m.pipe(
            [(0.28, side * 0.30, 0.06), (0.36, side * 0.44, 0.20), (0.16, side * 0.56, 0.40)],
            0.04,
            "copper",
        )
        top = (-0.26, side * 0.46, 0.84)
        m.ball(top, 0.08, "energy_pale", 14, outline=0.8)
        m.emitter("energy", top)


INFANTRY = (
    Person(
        coat="canvas",
        pads="canvas_dark",
        collar="canvas_dark",
        build="slim",
        hat=partial(headgear.side_cap, paint="canvas_dark", trim="canvas"),
        gear=(busts.harness,),
        weapon=weapons.rifle,
    ),
    Person(hat=headgear.helmet, gear=(busts.vest,), weapon=weapons.rifle),
    Person(
        hat=headgear.plain_helmet,
        gear=(busts.harness, busts.ammo_belt),
        build="broad",
        face=(partial(busts.moustache, paint="wood_dark"),),
        collar="sandbag",
        weapon=weapons.machine_gun,
    ),
    Person(
        coat="uniform_dark",
        pads="uniform",
        collar="amber",
        hair="hair_red",
        build="broad",
        hat=partial(headgear.helmet, paint="uniform_dark", rim="uniform", lenses="furnace_pale"),
        face=(partial(busts.beard, paint="hair_red"),),
        gear=(partial(busts.vest, paint="wood_dark", pouch="wood"), busts.grenades),
        weapon=weapons.launcher,
    ),
    Person(
        coat="roof_dark",
        pads="roof_dark",
        collar="red",
        hair="hair_black",
        hat=partial(
            headgear.helmet, paint="roof", rim="roof_dark", strap="red", lenses="signal_light"
        ),
        face=(partial(busts.scarf_mask, paint="black"),),
        gear=(busts.plate, busts.big_pads),
        weapon=weapons.storm_carbine,
    ),
    Person(
        coat="brick_dark",
        pads="brick",
        collar="iron",
        build="broad",
        hat=partial(headgear.helmet, paint="brick", rim="iron", strap="iron", lenses=None),
        face=(busts.gas_mask,),
        gear=(partial(busts.plate, paint="iron", trim="amber"),),
        weapon=weapons.flamethrower,
    ),
    Person(
        coat="navy",
        pads="navy",
        collar="gold",
        hair="hair_blond",
        hat=headgear.crested_helmet,
        gear=(
            partial(busts.plate, paint="white", trim="gold"),
            partial(busts.big_pads, paint="blue_dark", trim="gold"),
            busts.epaulettes,
        ),
        weapon=weapons.guard_rifle,
    ),
    Person(
        coat="blue_dark",
        pads="roof",
        collar="blue",
        hat=partial(
            headgear.helmet, paint="steel", rim="steel_dark", strap="blue", lenses="energy_pale"
        ),
        face=(partial(busts.scarf_mask, paint="navy"),),
        gear=(
            partial(busts.plate, paint="steel", trim="blue", core="energy_pale"),
            partial(busts.big_pads, paint="steel", trim="blue"),
        ),
        weapon=weapons.coil_gun,
    ),
    Person(
        coat="navy",
        pads="navy",
        collar="blue_dark",
        build="broad",
        hat=partial(headgear.storm_helmet, paint="roof_light"),
        gear=(
            partial(busts.plate, paint="roof_light", trim="copper", core="energy_pale"),
            partial(busts.big_pads, paint="roof_light", trim="copper", size=1.08),
            _storm_pylons,
        ),
        weapon=weapons.heavy_coil_gun,
    ),
    Person(
        coat="navy",
        pads="navy",
        collar="gold",
        build="broad",
        hat=partial(headgear.storm_helmet, paint="white_plaster", trim="gold"),
        gear=(
            partial(busts.plate, paint="white_plaster", trim="gold", core="energy_pale"),
            partial(busts.big_pads, paint="white_plaster", trim="gold", size=1.22),
            _exo_frame,
        ),
        weapon=weapons.heavy_coil_gun,
    ),
)
