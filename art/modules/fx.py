"""Numbers and file names of visual effects. The pictures lie beside the written module.json."""

import json
import pathlib

# By sheet, see duel/fire.py.
OUTLINES = json.loads((pathlib.Path(__file__).parents[1] / "duel/fire_outlines.json").read_text())


def jet(colors, **numbers):
    """Streams that a tank leaves behind; without a size, a dome from the first colour to the second."""
    return dict(amount=14, life=0.7, jets=1, speed=60.0, rise=-40.0, size=0.5, grow=1.5, gap=0.0, top=False,
                colors=colors) | numbers


def part(x, y, width, height, side):
    """What a sheet keeps of a square picture, see KEPT in duel/fire.py."""
    return [x / side, y / side, width / side, height / side]


def boom_sheet(file, size, span=(0, 1)):
    """`size` is the rectangle on the field, in px from the foot point."""
    return dict(file=file, grid=[8, 8], gmax=1.0, rect=list(size), span=list(span),
                outlines=OUTLINES[file.removesuffix(".png")])


FX = {
    "fire": dict(
        flame=dict(element="fire",
                   sheets=dict(tank="tank.png", ground="ground.png", wreck="wreck.png"),
                   gain=dict(tank=1.0, ground=1.0, wreck=1.0),
                   parts=dict(tank=part(40, 16, 120, 164, 200), ground=part(24, 56, 152, 144, 200),
                              wreck=part(48, 20, 100, 156, 200), jet=part(14, 30, 92, 86, 128)),
                   outlines={use: OUTLINES[use] for use in ("tank", "ground", "wreck", "jet")},
                   loop_grid=[8, 4], loop=1.3, jet_sheet="jet.png", grid=[8, 4]),
        jet=jet([[1.0, 0.85, 0.4, 0.9], [0.9, 0.35, 0.1, 0.6], [0.2, 0.18, 0.17, 0.0]], amount=18, rise=-70.0,
                top=True),
        boom=dict(sheets=dict(frag=boom_sheet("boom_frag.png", (-48, -84, 96, 80)),
                              hit=boom_sheet("boom_hit.png", (-84, -98, 156, 120)),
                              death=boom_sheet("boom_death.png", (-175, -260, 325, 300)),
                              nuke=boom_sheet("boom_nuke.png", (-360, -620, 720, 720))),
                  bright=4.0),
    ),
    "collapse": dict(
        collapse=dict(sheet="dust.png", grid=[8, 4], cell=[256, 192], frames=32, foot=192, dust_size=1.2,
                      dust_y=0.1, origin_y=0.8, tint=[1.0, 0.98, 0.94], lead=0.15, time=1.1, dust_len=2.0,
                      dust_grow=0.7, depth=1.13, shift=4, tilt=3, shake=3, distort=1),
    ),
    "boost": dict(jet=jet([[0.5, 0.8, 1.0, 0.9], [0.3, 0.65, 1.0, 0.9], [0.1, 0.25, 0.8, 0.0]], jets=2, amount=26,
                          gap=22.0, speed=270.0, rise=0.0, life=0.42, size=0.45, grow=0.3, glow=True)),
    "curtain": dict(jet=jet([[1.0, 0.45, 0.38, 0.0], [1.0, 0.3, 0.24, 0.55]], size=0.0, top=True)),
    "acid": dict(jet=jet([[0.85, 1.0, 0.5, 0.0], [0.55, 0.95, 0.2, 0.7], [0.3, 0.6, 0.1, 0.0]], jets=3, amount=7,
                         gap=22.0, speed=40.0, rise=-70.0, life=0.9, size=0.28, grow=1.6, top=True)),
}
