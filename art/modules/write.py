"""Writes every module.json below the asset tree, from the tables beside this file."""

import json
import pathlib
import sys

from effects import EFFECTS
from elements import ELEMENTS
from events import EVENTS
from fx import FX
from tanks import TANKS

FOLDERS = {"units/tanks": TANKS, "elements": ELEMENTS, "effects": EFFECTS, "fx": FX, "events": EVENTS}
HEAD = dict(framework=1, version=1)


def main():
    root = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else pathlib.Path(__file__).parents[2] / "assets")
    for folder, modules in FOLDERS.items():
        for id, data in modules.items():
            path = root / folder / id / "module.json"
            path.parent.mkdir(parents=True, exist_ok=True)
            path.write_text(json.dumps(HEAD | data, indent=1, ensure_ascii=False) + "\n", encoding="utf-8")


if __name__ == "__main__":
    main()
