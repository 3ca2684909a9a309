"""Families of pictures: the jobs that remake each of them, in the words of bake.py."""

WITHOUT_BLENDER = ("signs", "skin", "emoji", "effects", "ground")  # jobs that plain Python does


def family_jobs():
    """Name of the family → its jobs. Imports late: the catalogues need Blender."""
    from catalogue import BUILDINGS, PROPS, VEHICLES
    from models.tanks import DUEL_TANKS
    from tiles import TILES

    buildings = []
    for name, building in BUILDINGS.items():
        for tier in range(building.tiers):
            buildings.append(f"building {name} {tier}")
            if building.motions:
                buildings.append(f"motion {name} {tier}")
    return {
        "buildings": buildings + ["flags", "manifest"],
        "vehicles": [f"vehicle {name}" for name in VEHICLES],
        "props": [f"prop {name}" for name in PROPS] + ["propslist"],
        "tanks": [f"tank {name}" for name in DUEL_TANKS],
        "tiles": [f"tile {name}" for name in TILES],
        "splash": ["splash upright", "splash wide"],
        "signs": ["signs"],
        "skin": ["skin"],
        "emoji": ["emoji"],
        "effects": ["effects"],
        "ground": ["ground"],
    }


def print_jobs():
    """One line a job, "job FAMILY WORDS …", for the process that starts them."""
    for family, jobs in family_jobs().items():
        print(*(f"job {family} {job}" for job in jobs), sep="\n")
    return "nothing, these are the jobs"
