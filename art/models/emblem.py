"""The game's sign: its name in stencilled armour letters before a storm gear and two guns."""

from shapes import BOLT, disc, gear, moved
from solids import SIDES

STROKE = 24
STEM = "0 0  24 0  24 100  0 100"
LETTERS = {  # width and outlines [x y …] in hundredths of the height; counters open to the stem
    "K": (82, STEM, "26.2 50  53 100  82 100  56 50  82 0  53 0"),
    "E": (
        62,
        "0 0  62 0  62 21  24 21  24 39.5  55 39.5  55 60.5  24 60.5  24 79  62 79  62 100  0 100",
    ),
    "L": (60, "0 0  60 0  60 22  24 22  24 100  0 100"),
    "B": (
        76,
        STEM,
        "26.2 0  63 0  76 13  76 40  68 50  76 60  76 87  63 100  26.2 100"
        "  26.2 79  52 79  52 61  26.2 61  26.2 39  52 39  52 21  26.2 21",
    ),
    "R": (
        80,
        STEM,
        "26.2 100  63 100  76 87  76 55  66 44  80 0  54 0  42 38  26.2 38"
        "  26.2 59  52 59  52 79  26.2 79",
    ),
    "I": (STROKE, STEM),
    "N": (80, "0 0  24 0  24 52  54 0  80 0  80 100  56 100  56 48  26 100  0 100"),
}
NAME, GAP = "KELBRIN", 0.11


def logo(m):
    """Gear, bolt and guns behind a long armour plate with the name."""
    length = sum(LETTERS[sign][0] for sign in NAME) / 100 + GAP * (len(NAME) - 1)
    with m.facing(lean=-0.10):
        for side in SIDES:
            with m.moved((side * 0.15, 0.96, -0.42), yaw=side * 0.62):
                reach = (0, 0, 0), (side * 2.30, 0, 0)
                m.rod(*reach, 0.125, "steel_dark", sides=18)
                m.rod((side * 0.6, 0, 0), (side * 1.45, 0, 0), 0.175, "roof", sides=18, bevel=0.02)
                m.rod(
                    (side * 2.02, 0, 0),
                    (side * 2.42, 0, 0),
                    0.20,
                    "roof_light",
                    sides=18,
                    bevel=0.03,
                )
                m.rod(
                    (side * 2.12, 0, 0),
                    (side * 2.20, 0, 0),
                    0.212,
                    "amber",
                    sides=18,
                    bevel=0.01,
                    outline=0.4,
                )
        m.prism("z", moved(gear(1.34, 12, 0.15), (0, 1.10)), (-0.34, -0.10), "steel", 0.05)
        m.prism("z", disc(0.98, (0, 1.10), 40), (-0.12, -0.02), "gold", 0.04, outline=0.6)
        m.prism("z", disc(0.86, (0, 1.10), 40), (-0.04, 0.0), "navy", 0.015, outline=0.5)
        bolt = moved(BOLT, (0.02, 1.34), 1.95)
        m.prism("z", bolt, (-0.02, 0.14), "gold", 0.05)
        w, foot, top = length / 2 + 0.30, -0.76, 0.62
        plate = [
            (-w - 0.26, (foot + top) / 2),
            (-w, top),
            (w, top),
            (w + 0.26, (foot + top) / 2),
            (w, foot),
            (-w, foot),
        ]
        m.prism("z", plate, (0.02, 0.22), "gold", 0.05)
        inner = [(x * 0.972, -0.07 + (y + 0.07) * 0.855) for x, y in plate]
        m.prism("z", inner, (0.20, 0.26), "navy", 0.02, outline=0.4)
        for side in SIDES:
            m.prism(
                "z",
                disc(0.055, (side * (w + 0.09), -0.07), 12),
                (0.24, 0.30),
                "steel",
                0.015,
                outline=0.5,
            )
        x = -length / 2
        for sign in NAME:
            width, *outlines = LETTERS[sign]
            for text in outlines:
                corners = [float(number) / 100 for number in text.split()]
                outline = [(x + a, b - 0.57) for a, b in zip(corners[::2], corners[1::2])]
                m.prism("z", outline, (0.24, 0.46), "white_plaster", 0.045)
            x += width / 100 + GAP
