"""Writes what server and client read of the battlefield: atlas.json, the object templates, balance.json
and the map "isles". The sheet's picture is painted into the same regions (see layout.py)."""

import json
import pathlib
import sys

HERE = pathlib.Path(__file__).parent
sys.path += [str(HERE.parent / "modules")]

import isles  # noqa: E402
from layout import pack  # noqa: E402
from objects import (CHARGES, DECKS, EDGE_BANDS, FLAT, GROVES, LEVEL, MATERIALS, OBJECTS,  # noqa: E402
                     RELIEF_CUTS, STANDING)
from tanks import TANKS  # noqa: E402


def corner_cuts(size, depth):
    w, h = size
    return [[0, 0, 0, depth], [w - 1, 0, 1, depth], [w - 1, h - 1, 2, depth], [0, h - 1, 3, depth]]


def atlas():
    pictures, height = pack()
    assert height <= 2048, f"the sheet is {height} px high"
    frames = {}
    for id, thing in OBJECTS.items():
        extra = dict(size=list(thing.size))
        if thing.corner:
            cuts = corner_cuts(thing.size, thing.corner)
            extra |= dict(cuts=cuts, shot_cuts=cuts)
        for name in [n for n in pictures if n == id or n.startswith(f"{id}_") and n[len(id) + 1:].isdigit()]:
            frames[name] = pictures[name] | extra
            if f"{name}/turned" in pictures:
                frames[name]["turned"] = pictures[f"{name}/turned"] | extra
    for id, size in DECKS.items():
        parts = [pictures[f"{id}/low"] | dict(low=0, high=LEVEL),
                 pictures[f"{id}/high"] | dict(low=LEVEL, high=LEVEL + 1)]
        frames[id] = dict(size=list(size), surface=dict(top=LEVEL, lip=1), parts=parts)
    for id in (*STANDING, *FLAT, *GROVES):
        frames[id] = pictures[id]
    frames["crater"] = pictures["crater"] | dict(size=[4, 4])
    frames["edge"] = {name[5:]: frame for name, frame in pictures.items() if name.startswith("edge/")}
    return frames | dict(edge_bands=EDGE_BANDS, relief_cuts=RELIEF_CUTS)


def template(id):
    """What an object blocks, and how it breaks."""
    thing = OBJECTS.get(id)
    if not thing:
        return dict(block={}, fire=False)
    data = dict(block=dict(move=True, shot=True))
    if thing.material:
        ruin = dict(share=0, frame=f"{id}_{thing.steps}", block=dict(move=False, shot=False))
        data["stages"] = [dict(share=0.6, frame=f"{id}_1"), ruin] if thing.steps == 2 else [ruin]
    return data | dict(fire=thing.fire, blast=thing.blast, crater=thing.crater)


def balance():
    gun = TANKS["heavy"]["weapons"][0]
    base_shot = gun["params"]["dmg"] * CHARGES[gun["charge"]]["buildings"]
    burst = TANKS["heavy"]["weapons"][4]
    weakest = burst["params"]["edge"] * CHARGES[burst["charge"]]["buildings"]
    strongest = max(thing.shots for thing in OBJECTS.values() if thing.steps == 2)
    assert weakest >= strongest * base_shot, "the largest burst must ruin every house at once"
    buildings = {id: dict(size=thing.shots, material=thing.material) for id, thing in OBJECTS.items()
                 if thing.material}
    return dict(base_shot=base_shot, charges=CHARGES, buildings=buildings, materials=MATERIALS)


def rows(data):
    """JSON with one short line for each member or list entry of the top level."""
    parts = data.items() if isinstance(data, dict) else ((None, entry) for entry in data)
    lines = [(f"{json.dumps(key)}: " if key is not None else "") + json.dumps(value) for key, value in parts]
    return ("{%s}" if isinstance(data, dict) else "[%s]") % ("\n " + ",\n ".join(lines) + "\n")


def main():
    root = pathlib.Path(sys.argv[1]) if len(sys.argv) > 1 else HERE.parents[1] / "assets"
    plan, decor = isles.build()
    files = {"world3d/atlas.json": atlas(), "duel/balance.json": balance(), "maps/isles/map.json": plan,
             "maps/isles/objects.json": decor}
    files |= {f"world3d/objects/{id}/object.json": template(id)
              for id in (*OBJECTS, *DECKS, *STANDING, *FLAT, *GROVES)}
    for name, data in files.items():
        path = root / name
        path.parent.mkdir(parents=True, exist_ok=True)
        path.write_text(rows(data) + "\n", encoding="utf-8")


if __name__ == "__main__":
    main()
