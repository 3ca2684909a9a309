"""Plan of the map "isles": plateaus in a lake, joined by bridges. Only half of everything is written
down; the other half is the same turned by 180° about the centre, so both sides fight on equal ground."""

import math
import random

from objects import DECKS, EDGE_BANDS, GROVES, LEVEL, OBJECTS

SIZE, MARGIN, RIM = 64, 36, 1
SHORE = EDGE_BANDS["slope"] + EDGE_BANDS["foot"] + EDGE_BANDS["safe"] + 0.25  # land around each top

# Sides and bridges lie on even cells, bridges two cells away from the corners: cliff pieces are 4 or 2 cells long.
WEST, NORTH, MIDDLE = (4, 8, 18, 56), (24, 4, 40, 16), (24, 22, 40, 42)

BEACH, GROVE_GAP = 5.5, 2.3  # cells
SEEN = (920, 580), (480, 990)  # px from a tank to the view's edge and a grove beyond, wide and upright

SPAWN = (8.5, 43.5)

PLACED = [
    # West to middle, west to north, north to east, north to middle.
    ("bridge", 17, 26), ("bridge", 17, 36), ("bridge", 17, 10), ("bridge", 39, 10), ("bridge_y", 30, 15),
    # Everything stands flush to a rim or a neighbour: a lane two cells wide would hide a tank from bots, around
    # one of three cells they chase each other for ever.
    # West: houses between the bridges; the long western shore stays open.
    ("barn", 13, 19), ("lhouse", 12, 31), ("izba", 14, 44), ("tower", 5, 9), ("izba", 5, 52), ("rock_a", 8, 53),
    # North: a farm between the bridges.
    ("izba", 25, 5), ("rock_b", 36, 5),
    # Middle: two corners of cover around an open square.
    ("barn", 35, 27), ("tower", 25, 32),
]

ITEM_SPOTS = [(14.5, 12.5), (7.5, 31.5), (15.5, 39.5), (32, 9.5), (28.5, 26.5), (32, 32)]

DECOR = (("stone_big", 1), ("stones_pair", 2), ("bush_big", 2), ("bush_small", 3), ("tuft_dry", 4), ("tuft", 8),
         ("pebbles", 6))


def twin_area(area):
    x0, y0, x1, y1 = area
    return SIZE - x1, SIZE - y1, SIZE - x0, SIZE - y0


def with_twins(areas):
    """Areas that lie on the centre are their own twins."""
    return [list(a) for a in dict.fromkeys(b for area in areas for b in (area, twin_area(area)))]


def size_of(id):
    return DECKS[id] if id in DECKS else OBJECTS[id].size


def placed_rows():
    rows = []
    for id, x, y in PLACED:
        w, h = size_of(id)
        rows += [[id, x, y, 0], [id, SIZE - x - w, SIZE - y - h, 180]]
    return rows


def decor(rows):
    """Plants and stones on the plateaus, away from objects."""
    taken = set()
    for id, x, y, _ in rows:
        w, h = size_of(id)
        taken |= {(x + i, y + j) for i in range(-1, w + 1) for j in range(-1, h + 1)}
    roll = random.Random(7)
    ids, weights = zip(*DECOR)
    items = []
    for x0, y0, x1, y1 in (WEST, NORTH, MIDDLE):
        for y in range(y0 + 1, y1 - 1):
            for x in range(x0 + 1, x1 - 1):
                if (x, y) in taken or (SIZE - 1 - x, SIZE - 1 - y) in taken or roll.random() > 0.07:
                    continue
                id, tint = roll.choices(ids, weights)[0], roll.randrange(4)
                items += [[x, y, id, tint], [SIZE - 1 - x, SIZE - 1 - y, id, tint]]
                taken |= {(x, y), (SIZE - 1 - x, SIZE - 1 - y)}
    return items


def can_be_seen(x, y):
    """From a tank on a plateau, on phones held either way."""
    across, down = 32 * (x - y), 16 * (x + y)
    for x0, y0, x1, y1 in with_twins([WEST, NORTH, MIDDLE]):
        left, right, top, bottom = 32 * (x0 - y1), 32 * (x1 - y0), 16 * (x0 + y0), 16 * (x1 + y1)
        aside, away = max(left - across, across - right), max(top - down, down - bottom)
        if any(aside < w and away < h for w, h in SEEN):
            return True
    return False


def woods():
    """Groves in patches on the land round the lake, the far ones first."""
    roll, spots = random.Random(7), []
    for _ in range(30000):
        x, y = roll.uniform(-MARGIN, SIZE / 2), roll.uniform(-MARGIN, SIZE + MARGIN)
        away = max(-x, -y, x - SIZE, y - SIZE)
        patch = math.sin(0.21 * x + 1.3) * math.sin(0.19 * y - 0.4) + 0.35 * math.sin(0.33 * (x + y))
        if away < BEACH or patch + 0.03 * away < 0.3 or not can_be_seen(x, y):
            continue
        if all(math.dist((x, y), other) > GROVE_GAP for other in spots):
            spots += [(x, y), (SIZE - x, SIZE - y)]
    return [[round(x), round(y), roll.choice(GROVES), 0] for x, y in sorted(spots, key=sum)]


def build():
    rows = placed_rows()
    tops = with_twins([WEST, NORTH, MIDDLE])
    land = [[x0 - SHORE, y0 - SHORE, x1 + SHORE, y1 + SHORE] for x0, y0, x1, y1 in tops]
    spots = [list(p) for p in dict.fromkeys(q for x, y in ITEM_SPOTS for q in ((x, y), (SIZE - x, SIZE - y)))]
    return dict(size=SIZE, level=LEVEL, rim=RIM, margin=MARGIN, lake=[0, 0, SIZE, SIZE], land=land, tops=tops,
                spawn=[list(SPAWN), [SIZE - SPAWN[0], SIZE - SPAWN[1]]], item_spots=spots,
                placed=rows), decor(rows) + woods()
