"""The plan of the home base: the one text from which picture, cells and layout follow.

Map cells, x right-down and y left-down on the screen. The inner 72 × 72 cells can be played on,
what lies outside only fills the corners of the picture.
"""

CELLS = 72

PLOTS = {  # north corner of the footprint and its side
    "hq": (32, 29, 5),
    "recruit": (40, 31, 2),
    "tesla_1": (40, 26, 2),
    "tesla_2": (31, 18, 2),
    "lab": (17, 26, 3),
    "comms": (52, 21, 2),
    "radar": (52, 25, 2),
    "command": (26, 48, 3),
    "barracks": (32, 49, 3),
    "factory": (39, 49, 4),
    "depot": (32, 53, 3),
    "artillery": (39, 54, 3),
    "hospital": (32, 58, 3),
    "refinery_1": (24, 25, 4),
    "steel_1": (30, 10, 3),
    "power": (52, 29, 3),
    "derrick_1": (52, 47, 2),  # a row across the screen: their signs hang side by side
    "derrick_2": (55, 44, 2),
    "derrick_3": (58, 41, 2),
}
MEADOWS = ("lab", "recruit")  # plots without paving: their buildings are switched off in the game
AMBER_PLOTS = ("factory", "refinery_1", "steel_1", "depot", "derrick_1", "derrick_2", "derrick_3")
TANK = (31.6, 34.9)
HOME = (34.5, 31.5)
ORE = ((25.4, 38.4, 4.4), (22, 41.6, 2.4))  # x, y, radius
OIL = ((56, 45, 3.0), (53, 48, 2.0), (59, 42, 2.0))
YARDS = ((30, 27, 39, 36),)  # x0, y0, x1, y1: bare, rolled ground

ROADS = (  # points, width
    (((35, 31), (35, 0), (34, -10), (30, -20), (31, -60)), 2.0),
    (((35, 35), (72, 35), (81, 35), (90, 28), (100, 17), (130, 8)), 2.0),
    (((37, 32), (37, 72), (36, 82), (40, 92), (39, 130)), 2.0),
    (((34, 31), (0, 31), (-10, 32), (-20, 28), (-60, 29)), 2.0),
)
TRAILS = (
    (((33.2, 11.6), (34.8, 11.6)), 1.3),
    (((32.8, 19.0), (34.6, 19.2)), 1.0),
    (((40.2, 27.6), (38.6, 28.4)), 1.0),
    (((53.1, 23.0), (53.0, 25.2)), 0.9),
    (((53.1, 27.0), (53.4, 29.2)), 0.9),
    (((53.6, 32.0), (53.6, 34.5)), 1.3),
    (((56.4, 35.5), (57.0, 38.5), (56.6, 41.5), (56.3, 44.2)), 1.3),
    (((29.2, 49.6), (30.6, 50.2), (32.2, 50.5)), 1.1),
    (((35, 50.5), (36.6, 50.5)), 1.3),
    (((39, 51), (37.4, 51)), 1.6),
    (((35, 54.5), (36.6, 54.5)), 1.3),
    (((39, 55.5), (37.4, 55.5)), 1.3),
    (((35, 59.5), (36.6, 59.5)), 1.3),
    (((26, 29), (26, 31)), 1.8),
    (((26, 31), (25.6, 33), (25.8, 35.5)), 1.9),
    (((44.6, 35.4), (45.2, 37.6), (45.9, 39.4)), 0.9),  # to the pier
)

LAKES = (  # x, y, radius along and across, turn in radians
    (47.2, 42.8, 3.0, 2.2, 0.5),
    (57.5, 57.5, 7.5, 4.8, 0.5),
    (64, 62, 5.0, 4.2, 0),
    (14, 60, 5.0, 3.4, -0.6),
    (63, 9, 4.2, 3.0, 0.4),
    (112, 42, 24, 17, 0.2),
    (53.05, 52.95, 0.8, 0.8, 0),  # where a scrap of the bank would stand in the water
)
RIVERS = (  # points, width
    (((64, 62), (72, 60), (80, 56), (88, 50), (100, 45)), 3.0),
    (((63, 9), (70, 6), (78, 8), (90, 2), (120, 4)), 1.6),
    (((14, 60), (6, 64), (-4, 72), (-14, 74), (-40, 78)), 1.8),
)

PEAKS = ((3.5, 3.5, 5.6, 4.6),)  # x, y, radius, height in levels of the picture
CLEARINGS = (  # x, y, radius: kept free of woods
    (35, 32, 9.5),
    (37, 54, 9),
    (55, 28, 7),
    (57, 41, 6),
    (56, 46, 5.5),
    (24, 28, 8),
    (25, 40, 7.5),
    (47, 42, 6),
    (31, 13, 5),
    (32, 19, 3.5),
)

FIELDS = (  # x0, y0, x1, y1, crop, furrows along y; outside the cells
    (21, 77, 28, 83, "wheat", True),
    (21, 84, 28, 91, "green", False),
    (13, 76, 20, 82, "earth", True),
    (12, 83, 20, 90, "wheat", False),
    (29, 79, 34, 86, "green", True),
    (28, 92, 34, 99, "earth", False),
    (20, 92, 27, 99, "wheat", True),
    (78, 24, 85, 31, "wheat", False),
    (78, 16, 85, 23, "green", True),
    (86, 14, 92, 21, "earth", True),
)

PROPS = (  # name, x, y
    ("crag_5", 3.6, 3.2),
    ("crag_3", 1.2, 5.6),
    ("crag_2", 6.2, 1.2),
    ("pier", 45.9, 40.1),
    ("boat", 48.6, 42.0),
    ("fence_x", 43.2, 37.4),
    ("fence_x", 41.2, 37.4),
    ("fence_y", 31.0, 45.2),
    ("fence_y", 31.0, 43.2),
    ("containers", 22.0, 26.4),
    ("stores", 44.4, 49.0),
    ("stores", 57.4, 30.2),
    ("traps", 69.0, 32.8),
    ("traps", 69.0, 37.3),
    ("checkpoint", 66.0, 33.0),
    ("checkpoint", 66.0, 37.0),
    ("checkpoint", 34.9, 67.6),
    ("checkpoint", 39.1, 67.6),
    ("checkpoint", 33.0, 4.6),
    ("checkpoint", 5.0, 33.2),
    ("watchtower", 67.6, 32.7),
    ("watchtower", 34.6, 69.4),
    ("watchtower", 39.0, 3.4),
    ("watchtower", 3.0, 28.6),
    ("guard_y", 65.2, 33.3),
    ("guard_x", 35.5, 66.6),
    ("guard_y", 33.9, 34.9),
    ("guard_y", 35.4, 34.8),
    ("guard_x", 37.8, 30.6),
    ("platoon", 28.5, 33.1),
    ("platoon", 43.4, 31.6),
    ("motor_pool", 33.0, 41.2),
    ("tents", 28.4, 54.8),
    ("tents", 23.6, 51.6),
    ("barn", 29.8, 88.6),
    ("barn", 11.6, 91.4),
    ("barn", 86.8, 23.4),
    ("lamp_x", 33.4, 24.6),
    ("lamp_x", 33.4, 15.8),
    ("lamp_y", 43.6, 33.4),
    ("lamp_y", 49.8, 33.4),
    ("lamp_x", 35.4, 40.4),
    ("lamp_x", 35.4, 46.4),
    ("lamp_y", 22.4, 29.4),
    ("lamp_y", 14.8, 29.4),
)
WORN_GROUND = {  # cells of bare earth round some of them
    "motor_pool": 2.1,
    "platoon": 1.0,
    "tents": 1.25,
    "containers": 1.0,
    "watchtower": 0.75,
    "checkpoint": 0.75,
    "stores": 0.65,
    "barn": 1.5,
}

ROAD_CELLS = ((34, 0, 2, 27), (39, 34, 33, 2), (36, 36, 2, 36), (0, 30, 30, 2))  # x, y, w, h
